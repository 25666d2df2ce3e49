/*
 * Answers the game's cloud requests within the process and keeps devices, users, settings and
 * profiles in one JSON file. A request first meets scripted answers, then standing ones, then the
 * service's own. The own answer goes to the collectors or the bundles by path, or else through
 * refusal, which checks user, signature, nonce and proof, and then carryOut, which changes data_.
 * Each such answer carries a new nonce, which the device needs for its next request. The public
 * methods and answer take guard_; the private helpers rely on it being held.
 */
#include "service/LocalService.h"

#include <algorithm>
#include <ctime>
#include <filesystem>

#include "engine/core/Environment.h"
#include "engine/core/Errors.h"
#include "engine/resources/Loaders.h"
#include "engine/storage/Codecs.h"
#include "engine/storage/Storage.h"
#include "engine/types/JsonText.h"

namespace service {

using engine::Table;
using engine::Value;
namespace codecs = engine::codecs;

namespace {

// The service constructed last; it is what current() returns, and null when there is none.
LocalService* standing = nullptr;
constexpr std::string_view packageSignature = "desktop", bundlesPath = "/bundles/tillowby/";

// Negative codes are refusals and get an errorInfo in the answer; 0 and 1 both mean success.
enum Code {
  NoErrorAlreadyLatest = 1,
  NoError = 0,
  InvalidUser = -4,
  MissingData = -7,
  NotLatestVersion = -8,
  AuthenticationFailed = -10,
  StaleNonce = -11,
  NotAllowedData = -12,
  InvalidToken = -13,
  NotAllowed = -18,
  ProfileMissing = -19,
  Incompatible = -20,
};

// Weaves the halves of both secrets around the nonce: secret "abcd", shared "wxyz" and nonce "N"
// give "abwxNcdyz". With an odd length the second half is the longer one. Both sides have to build
// the same key, so the order can't be changed here alone.
std::string keyFrom(const std::string& secret, const std::string& shared, const std::string& nonce) {
  auto first = [](const std::string& s) { return s.substr(0, s.size() / 2); };
  auto second = [](const std::string& s) { return s.substr(s.size() / 2); };
  return first(secret) + first(shared) + nonce + second(secret) + second(shared);
}

Value copyOf(const Value& value) {  // of its own: tables are shared otherwise
  if (const Table* table = value.asTable()) {
    Table copy;
    for (const auto& [key, one] : *table) copy.set(key, copyOf(one));
    return copy;
  }
  if (const engine::List* list = value.asList()) {
    engine::List copy;
    for (const Value& one : *list) copy.push_back(copyOf(one));
    return copy;
  }
  // Anything else holds no table or list, so handing on the value is enough.
  return value;
}

// The table that holds the last part of a dotted path; missing ones are made.
Table& holderOf(Table& root, std::string_view path, std::string& last) {
  // For "a.b.c" this walks to the table a.b and leaves "c" in last. A path without a dot gives the
  // root itself.
  Table* at = &root;
  std::size_t dot;
  while ((dot = path.find('.')) != path.npos) {
    std::string_view key = path.substr(0, dot);
    Value* next = at->find(key);
    // A value in the way that isn't a table is replaced by an empty one, and what it held is lost.
    if (!next || !next->isTable()) next = &at->set(key, Table());
    at = next->asTable();
    path.remove_prefix(dot + 1);
  }
  last = path;
  return *at;
}

// Compares numbers, not text: 1.2.9 is older than 1.2.10, and 1.3 counts as 1.3.0. Parts that are
// missing or unreadable stay 0, so an empty version is older than 0.0.1. A fourth part is ignored.
bool isOlder(std::string a, std::string b) {  // versions like 1.2.10
  std::replace(a.begin(), a.end(), '.', ' ');
  std::replace(b.begin(), b.end(), '.', ' ');
  int x[3] = {}, y[3] = {};
  std::sscanf(a.c_str(), "%d %d %d", x, x + 1, x + 2);
  std::sscanf(b.c_str(), "%d %d %d", y, y + 1, y + 2);
  return std::lexicographical_compare(x, x + 3, y, y + 3);
}

}  // namespace

// Lives for the length of one answer and refers to the incoming request, which has to stay in
// place meanwhile.
struct LocalService::Request {
  const Incoming& incoming;
  Value body;
  std::string device, user;      // of the context
  engine::web::Headers headers;  // of the answer

  const std::string& path() const { return incoming.path; }
};

LocalService* LocalService::current() {
  return standing;
}

// The three secrets are new for each instance and aren't saved, so the game has to take them from
// the running service. The users' own secrets are in the file and outlast it.
LocalService::LocalService(const std::string& folder)
    : sharedSecret(codecs::randomGuid()),
      analyticsSecret(codecs::randomGuid()),
      attachmentsSecret(codecs::randomGuid()),
      file_(folder + "/local-service.json"),
      collectors_(analyticsSecret, attachmentsSecret),
      port_([this](const Incoming& incoming) { return answer(incoming); }) {
  // The port exists before this body runs, so data_ is filled under the same guard that answer
  // takes.
  std::lock_guard lock(guard_);
  try {
    if (std::filesystem::exists(file_))
      if (Value read = engine::readJson(engine::resources::readFile(file_), file_); read.isTable())
        data_ = std::move(*read.asTable());
  } catch (const engine::Error& error) {
    // The data stays empty, and the next save replaces the file.
    engine::logWarning(std::string("The local service starts anew: ") + error.what());
  }
  standing = this;
}

LocalService::~LocalService() {
  // A service made later may have taken the place already; then it is left alone.
  if (standing == this) standing = nullptr;
}

// Answers for a path are used up in the order they were added, one for each request, and go ahead
// of a standing one.
void LocalService::next(const std::string& path, Outgoing answer) {
  std::lock_guard lock(guard_);
  next_[path].push_back(std::move(answer));
}

// An empty optional takes the standing answer away, and the service's own is given again.
void LocalService::always(const std::string& path, std::optional<Outgoing> answer) {
  std::lock_guard lock(guard_);
  if (answer)
    always_[path] = std::move(*answer);
  else
    always_.erase(path);
}

// These members are put over the service's own answer as the last step, so they can replace even
// returnCode. Scripted and standing answers don't get them.
void LocalService::layOut(const std::string& path, Table members) {
  std::lock_guard lock(guard_);
  laidOut_[path] = std::move(members);
}

void LocalService::hostBundles(std::string folder) {
  std::lock_guard lock(guard_);
  bundles_ = std::move(folder);
}

// An empty name turns the check off.
void LocalService::setMinCompatibleVersion(std::string versionName) {
  std::lock_guard lock(guard_);
  minCompatibleVersion_ = std::move(versionName);
}

// Switches keeping on as well. Requests that came while it was off aren't found, so a test has to
// call this once before the requests it wants to see.
std::vector<Incoming> LocalService::received(const std::string& path) {
  std::lock_guard lock(guard_);
  keep_ = true;
  std::vector<Incoming> found;
  for (const Incoming& one : received_)
    if (one.path == path) found.push_back(one);
  return found;
}

Collected LocalService::collected() {
  std::lock_guard lock(guard_);
  keep_ = true;
  return collectors_.collected;
}

Value LocalService::data() {
  std::lock_guard lock(guard_);
  // A deep copy, because the caller uses it without the guard while requests go on changing data_.
  return copyOf(data_);
}

Outgoing LocalService::answer(const Incoming& incoming) {
  std::lock_guard lock(guard_);
  // Noted before any answer is chosen, so scripted requests are found too.
  if (keep_) received_.push_back(incoming);
  // The list of a path stays in the map when it is used up, hence the check for an empty one.
  if (auto found = next_.find(incoming.path); found != next_.end() && !found->second.empty()) {
    Outgoing scripted = std::move(found->second.front());
    found->second.erase(found->second.begin());
    return scripted;
  }
  if (auto found = always_.find(incoming.path); found != always_.end()) return found->second;
  return ownAnswer(incoming);
}

Outgoing LocalService::ownAnswer(const Incoming& incoming) {
  // Collectors and bundles have their own formats and signatures, so they branch off before the
  // body is read as a cloud request.
  if (Collectors::standAt(incoming.path)) return collectors_.answer(incoming, keep_);
  if (incoming.path.starts_with(bundlesPath)) return bundle(incoming.path.substr(bundlesPath.size()));
  // If the body can't be read, it stays empty, and so do the device and user taken from it;
  // refusal then deals with the request.
  Request request{incoming, {}, {}, {}, {}};
  try {
    request.body = engine::readJson(incoming.body, incoming.path);
  } catch (const engine::Error&) {
  }
  request.device = request.body["context"]["deviceUid"].text();
  request.user = request.body["context"]["userId"].text();

  Table answer;
  std::int32_t code = refusal(request);
  if (code == NoError) code = carryOut(request, answer);
  answer.set("returnCode", code);
  if (code < 0) answer.set("errorInfo", "The local service refused: " + std::to_string(code));
  Nonces& nonces = nonces_[request.device];
  // Moves on with refused requests too, so a device that was told StaleNonce gets a usable nonce
  // in the same answer. With now at A, the request leaves A in before and a new B in now.
  nonces.before = std::exchange(nonces.now, codecs::randomGuid());
  answer.set("nonce", Table{{"session", request.device}, {"value", nonces.now}});
  answer.set("time", std::int64_t(std::time(nullptr)));
  if (auto laidOut = laidOut_.find(incoming.path); laidOut != laidOut_.end())
    for (const auto& [key, value] : laidOut->second) answer.set(key, copyOf(value));
  return {.body = engine::writeJson(std::move(answer)), .headers = std::move(request.headers)};
}

Outgoing LocalService::bundle(std::string_view name) const {
  // The name comes from the request, so it is checked for leading out of the folder before
  // anything is read.
  const std::string file = bundles_ + "/" + std::string(name);
  if (bundles_.empty() || !engine::resources::staysInside(name) || !engine::resources::fileExists(file))
    return {.status = 404};
  return {.body = engine::resources::readFile(file), .contentType = "application/octet-stream"};
}

// The user comes first because the signature may have to be checked with that user's secret. A
// request without a user isn't refused for that alone; the signature decides.
std::int32_t LocalService::refusal(const Request& request) {
  const Value& context = request.body["context"];
  const Table* user = request.user.empty() ? nullptr : known("users", request.user);
  if (!request.user.empty() && !user) return InvalidUser;

  const std::string& path = request.path();
  // These paths accept the user's secret alone, those of byDevice the device's alone, and the rest
  // either of the two. A path under /users/v1/ therefore needs a known user.
  const bool byUser = path.starts_with("/game/v1/user-settings/") ||
                      path.starts_with("/game/v2/user-settings/") || path.starts_with("/users/v1/");
  const bool byDevice = path == "/devices/v1/create-or-update" || path == "/users/v4/create-or-update" ||
                        path == "/users/v2/delete" || path.starts_with("/profile/v1/");
  const std::string nonce = request.body["nonceValue"].text(),
                    signature = request.incoming.header("x-cloud-signature");
  auto signedWith = [&](const std::string& secret) {
    // The signature covers the path along with the body, so one made for a path doesn't fit
    // another. The nonce is part of the key.
    return codecs::equalInConstantTime(signature,
                                       codecs::toHex(codecs::hmacSha256(keyFrom(secret, sharedSecret, nonce),
                                                                        path + request.incoming.body)));
  };
  // For a device its own id serves as the secret.
  const bool right = (!byUser && signedWith(request.device)) ||
                     (!byDevice && user && signedWith(Value(*user)["authSecret"].text()));
  if (!right) return AuthenticationFailed;

  const Nonces& nonces = nonces_[request.device];
  // The nonce before the current one still counts, so two requests sent with the same A both pass:
  // the first leaves A in before. A third with A is stale, as the second has pushed it out. A new
  // device has two empty nonces, which an empty one would match without the first check.
  if (nonce.empty() || (nonce != nonces.now && nonce != nonces.before)) return StaleNonce;
  // The proof is the first 32 of the 64 hex digits, over the device id followed directly by cnonce
  // as a whole number.
  const std::string proof =
      codecs::toHex(
          codecs::hmacSha256(packageSignature,
                             request.device + std::to_string(std::int64_t(request.body["cnonce"].number()))))
          .substr(0, 32);
  return context["signature"].text() == proof ? NoError : AuthenticationFailed;
}

std::int32_t LocalService::carryOut(Request& request, Table& answer) {
  const std::string& path = request.path();
  // A device that isn't known is taken in: a lost file would lock the player out for a month.
  Table& device = entry("devices", request.device);
  // Runs for each accepted request, whatever its path, so the parts below can count on a device
  // entry. It is saved at once, as many paths save nothing themselves.
  if (!device.has("_id")) {
    device.set("_id", codecs::randomGuid());
    device.set("installId", codecs::randomGuid());
    device.set("countryCode", "US");
    device.set("pushEnabled", true);
    save();
  }
  if (path == "/devices/v1/create-or-update") {
    const Value& sent = request.body["device"];
    // Comes after the device was taken in, so that entry remains although the request is refused.
    if (sent["uid"].text().empty()) return MissingData;
    device.set("pushEnabled", sent["pushEnabled"].truth(true));
    save();
    request.headers.emplace_back("x-quellar-install-id", device.find("installId")->text());
    answer.set("device", copyOf(device));
    return NoError;
  }
  if (path.starts_with("/users/")) return usersPart(request, answer);
  if (path.find("/user-settings/") != path.npos) return settingsPart(request, answer);
  // Inbox paths are left out and fall through to the plain success at the end.
  if (path.starts_with("/profile/v1/") && path.find("/inbox/") == path.npos)
    return profilesPart(request, answer);
  // Says that the game already has the newest, so no content has to be sent along.
  if (path == "/game/v3/configuration/get" || path == "/game/v1/asset-bundles/get")
    return NoErrorAlreadyLatest;
  return NoError;
}

std::int32_t LocalService::usersPart(Request& request, Table& answer) {
  Table& device = entry("devices", request.device);
  if (request.path() == "/users/v4/create-or-update") {
    const Value& sent = request.body["user"];
    if (sent["accessToken"].text().empty()) return InvalidToken;
    const std::string externalId = sent["externalId"].text(), type = sent["accountType"].text();
    if (externalId.empty()) return MissingData;
    // The id is computed from the account, 24 of the 40 hex digits, so the same account gets the
    // same user on each login and on each device.
    const std::string id = codecs::toHex(codecs::sha1(type + "/" + externalId)).substr(0, 24);
    Table& user = entry("users", id);
    // An existing secret is kept on a new login; a fresh one would make the signatures of the
    // user's other devices fail.
    if (!user.has("authSecret")) user.set("authSecret", codecs::randomGuid());
    user.set("_id", id);
    user.set("externalId", externalId);
    user.set("accountType", type);
    user.set("displayName", sent["displayName"].text());
    user.set("pushEnabled", sent["pushEnabled"].truth(true));
    user.set("friendIds", copyOf(sent["friendIds"]));
    // Deleting depends on this: it is compared with the id to be deleted.
    device.set("lastUser", id);
    save();
    answer.set("user", copyOf(user));
  } else if (request.path() == "/users/v1/delete" || request.path() == "/users/v2/delete") {
    // Deleting follows the logout, so it is who was last on the device that may be deleted from it.
    const std::string id =
        request.path() == "/users/v1/delete" ? request.user : request.body["userId"].text();
    if (id.empty()) return MissingData;
    const Value* last = device.find("lastUser");
    if (!last || last->text() != id) return NotAllowedData;
    // The settings go with the user; left behind, they would turn up again at the next login,
    // since the id would be the same.
    for (const char* kind : {"users", "settings"})
      if (Value* all = data_.find(kind)) all->asTable()->erase(id);
    // A repeated delete of the same user on this path is then refused with NotAllowedData.
    device.erase("lastUser");
    save();
  }
  return NoError;
}

std::int32_t LocalService::settingsPart(Request& request, Table& answer) {
  // The part behind the last slash: "patch" for /game/v2/user-settings/patch.
  const std::string operation = request.path().substr(request.path().rfind('/') + 1);
  // Comes before the operation is looked at, so an old version can't even read. The answer names
  // the version that is needed.
  if (!minCompatibleVersion_.empty() &&
      isOlder(request.body["context"]["versionName"].text(), minCompatibleVersion_)) {
    answer.set("minCompatibleVersion", minCompatibleVersion_);
    return Incompatible;
  }
  // Null as long as the user has no document; the operations below treat that differently.
  Table* document = known("settings", request.user);
  // Needs a document. It captures the pointer by reference and so sees the one that create and
  // update assign later.
  auto present = [&](std::int32_t code) {
    answer.set("userSettings", copyOf(*document));
    return code;
  };
  if (operation == "get-friends") {
    engine::List friends, settings;
    // friendIds holds external ids, so they are compared with externalId and not with the keys of
    // the users.
    const Value ids = Value(*known("users", request.user))["friendIds"];
    if (const Value* all = data_.find("users"); all && ids.isList())
      for (const auto& [id, user] : *all->asTable())
        if (std::find(ids.asList()->begin(), ids.asList()->end(), user["externalId"]) !=
            ids.asList()->end()) {
          Value shown = copyOf(user);
          // Others may not see the secret or the friends of a user; the copy is what makes erasing
          // harmless to the stored entry.
          shown.asTable()->erase("authSecret");
          shown.asTable()->erase("friendIds");
          friends.push_back(shown);
          // A friend without settings is missing from that list, so the two lists can't be matched
          // by position.
          if (const Table* theirs = known("settings", id)) {
            Value open = copyOf(*theirs);
            open.asTable()->erase("privateSettings");
            settings.push_back(open);
          }
        }
    answer.set("friends", std::move(friends));
    answer.set("settings", std::move(settings));
    return NoError;
  }
  // Having no document is no error: the answer just lacks userSettings.
  if (operation == "get") return document ? present(NoError) : NoError;
  if (operation == "delete") {
    if (Value* all = data_.find("settings")) all->asTable()->erase(request.user);
    save();
    return NoError;
  }
  if (operation == "create" || operation == "update") {
    const Value& sent = request.body["userSettings"];
    if (!sent.isTable()) return MissingData;
    // The stored document is sent along with the refusal, so the game can compare it with its own.
    if (document && operation == "create") return present(NotLatestVersion);
    const std::int64_t version = document ? std::int64_t(document->find("version")->number()) : 0;
    // With 7 stored, a sent 6 is refused, while 7 or more is taken and stored as 8. A first
    // document becomes version 1, whatever number was sent.
    if (document && std::int64_t(sent["version"].number()) < version) return present(NotLatestVersion);
    document = &entry("settings", request.user);
    *document = *copyOf(sent).asTable();
    // Set after the document was replaced as a whole, so that what the game sent for these three
    // members doesn't count.
    document->set("_id", codecs::randomGuid());
    document->set("userId", request.user);
    document->set("version", version + 1);
  } else if (operation == "patch") {
    if (!document) return MissingData;
    const std::int64_t version = std::int64_t(document->find("version")->number());
    if (std::int64_t(request.body["version"].number()) < version) return present(NotLatestVersion);
    std::string last;
    // Set runs before unset, so a path that is in both ends up removed.
    if (const Table* set = request.body["set"].asTable())
      for (const auto& [path, value] : *set) holderOf(*document, path, last).set(last, copyOf(value));
    // Just the paths matter here; their values aren't looked at.
    if (const Table* unset = request.body["unset"].asTable())
      for (const auto& [path, yes] : *unset) holderOf(*document, path, last).erase(last);
    // Comes last, so a patch to "version" itself has no effect.
    document->set("version", version + 1);
  }
  save();
  return present(NoError);
}

// Profiles belong to the device, not to the user. An operation other than get, create and update
// makes the profile if there is none and changes it otherwise.
std::int32_t LocalService::profilesPart(Request& request, Table& answer) {
  Table* profile = known("profiles", request.device);
  const std::string operation = request.path().substr(request.path().rfind('/') + 1);
  if (operation != "get") {
    if (operation == "create" && profile) return NotAllowed;
    if (operation == "update" && !profile) return ProfileMissing;
    if (!profile) {
      profile = &entry("profiles", request.device);
      profile->set("_id", codecs::randomGuid());
      profile->set("country", "US");
    }
    // Merges into the profile: members that weren't sent keep their values, and so do those sent
    // as null. What belongs to the request itself isn't stored.
    if (const Table* sent = request.body.asTable())
      for (const auto& [key, value] : *sent)
        if (key != "context" && !key.starts_with("nonce") && key != "cnonce" && !value.isNull())
          profile->set(key, copyOf(value));
    save();
  }
  // A get without a profile succeeds and leaves the member out.
  if (profile) answer.set("profile", copyOf(*profile));
  return NoError;
}

// Looks without creating anything, and gives null if the kind, the key or a table under it is
// missing. The pointer leads into data_, so it may be used just while the guard is held.
Table* LocalService::known(const char* kind, const std::string& key) {
  Value* all = data_.find(kind);
  Value* found = all && all->isTable() ? all->asTable()->find(key) : nullptr;
  return found ? found->asTable() : nullptr;
}

// Creates what known doesn't find, the kind included, and replaces a value that isn't a table. It
// doesn't save; the caller does that when its changes are complete.
Table& LocalService::entry(const char* kind, const std::string& key) {
  if (Table* found = known(kind, key)) return *found;
  Value* all = data_.find(kind);
  if (!all || !all->isTable()) all = &data_.set(kind, Table());
  return *all->asTable()->set(key, Table()).asTable();
}

void LocalService::save() {
  try {
    // Writes the whole of data_ each time, so a caller saves once after a group of changes.
    engine::storage::replaceFile(file_, engine::writeJson(copyOf(data_), true));
  } catch (const engine::Error&) {
    // A full disk: it goes on from memory.
  }
}

}  // namespace service
