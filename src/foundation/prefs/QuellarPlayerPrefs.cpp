/*
 * Keeps small values in the engine's storage under the MD5 digests of their names, and signs texts
 * on request with an HMAC over value and name. Reading a signed text tries the current version,
 * then the store's version before, then gives the default. Save only raises a flag; the component
 * that Configure creates does the writing, late in a frame or on pause, so Configure has to run
 * first. The secret comes from the build or, where that has none, is made once and kept in the
 * store.
 */
#include "foundation/prefs/QuellarPlayerPrefs.h"

#include <fmt/format.h>

#include <algorithm>
#include <map>
#include <optional>

#include "engine/core/App.h"
#include "engine/core/Environment.h"
#include "engine/resources/Resources.h"
#include "engine/scene/Object.h"
#include "engine/storage/Codecs.h"
#include "engine/storage/Storage.h"
#include "foundation/boot/Constants.h"

namespace storage = engine::storage;

namespace QuellarPlayerPrefs {
namespace {

// An HMAC-SHA256 is 32 bytes long, and each takes two hexadecimal digits.
constexpr std::size_t signatureLength = 64;

// Entries of the store itself. A secret that the installation made stands in the same file as what it signs,
// so neither is ever there without the other. The build's own, which signs all requests, is never stored.
constexpr std::string_view ownSecret = "secret", olderEntries = "signed before the secret";

// Value and salt are joined in this order without a separator. Changing that would make all texts
// signed so far fail their check.
std::string sign(std::string_view secret, std::string_view value, std::string_view salt) {
  return engine::codecs::toHex(engine::codecs::hmacSha256(secret, std::string(value) + std::string(salt)));
}

// A signed text without its signature; none when that is not its own.
std::optional<std::string> verified(std::string_view stored, std::string_view name) {
  // Also keeps the subtraction below from wrapping around. Exactly 64 characters are an empty
  // value with its signature.
  if (stored.size() < signatureLength) return {};
  const std::string_view value = stored.substr(0, stored.size() - signatureLength);
  auto signedWith = [&](const std::string& secret) {
    return engine::codecs::equalInConstantTime(stored.substr(value.size()), sign(secret, value, name));
  };
  if (signedWith(QuellarPrefsExtensions::GetGameSecret())) return std::string(value);
  const std::string before = storage::textBefore(ownSecret);
  if (!Constants::SHARED_GAME_SECRET.empty() || before.empty() || !signedWith(before)) return {};
  // It never changes: a damaged one would cost all that it has signed.
  engine::logError("The secret of the store is damaged; what it was before goes on");
  // GetGameSecret reads this entry, so from the next call on it gives the restored secret again.
  storage::setText(ownSecret, before);
  return std::string(value);
}

// Goes by form alone: a text counts when its last 64 characters are lowercase hexadecimal digits.
// For one of 70 characters the search starts at index 6.
bool holdsSignedEntries() {
  engine::Value all = storage::exportAll();
  return std::any_of(all.asTable()->begin(), all.asTable()->end(), [](const auto& entry) {
    std::string text = entry.second.text();
    return text.size() >= signatureLength &&
           text.find_first_not_of("0123456789abcdef", text.size() - signatureLength) == text.npos;
  });
}

struct Saving {
  bool savePending = false;
  // Starts so far back that the first save asked for doesn't have to wait out the interval.
  double lastLateUpdateSave = -1e9;  // the steady clock: one set back must not stop the writing
  std::int32_t minimumSecondsBetweenSaves = 10;
  std::function<bool()> pauseSave;
} saving;

class QuellarPlayerPrefsLifecycle final : public Component {
 public:
  void late() override {
    // The flag stays up while `pauseSave` holds the writing back, so the request is delayed and
    // not lost.
    if (!saving.savePending || (saving.pauseSave && saving.pauseSave())) return;
    double now = engine::environment().real;
    // With an interval of 10 and a last write at 100, a frame at 110 still waits and one at 110.1
    // writes.
    if (now - saving.lastLateUpdateSave <= saving.minimumSecondsBetweenSaves) return;
    saving.lastLateUpdateSave = now;
    // A failed write keeps the request. As the time was noted before, the next try comes only
    // after another interval.
    saving.savePending = !storage::saveToDisk();
  }
  void paused(bool pause) override {
    if (!pause) return;
    engine::logInfo("QuellarPlayerPrefsLifecycle: the store is saved to disk");
    // Goes ahead whatever the flag, the interval and `pauseSave` say, as the app may not get
    // another frame. The flag isn't cleared, so a pending save is still written later.
    storage::saveToDisk();
  }
};
TYPE(QuellarPlayerPrefsLifecycle)

void forget() {
  saving = {};
}
LOAD_HOOK(Reset, 0, forget)

}  // namespace

const std::string& HashName(std::string_view name) {
  // A map's nodes stay where they are when others are added, so the returned references remain
  // valid. Nothing locks it: calls must not run at the same time on several threads.
  static std::map<std::string, std::string, std::less<>> hashLookup;
  auto found = hashLookup.find(name);
  if (found == hashLookup.end())
    found = hashLookup.emplace(name, engine::codecs::toHex(engine::codecs::md5(name))).first;
  return found->second;
}

bool GetBool(std::string_view name, bool defaultValue) {
  // Stored as a number: 1 is true, and whatever else is found there is false.
  return storage::getInt(HashName(name), defaultValue) == 1;
}
void SetBool(std::string_view name, bool value) {
  storage::setInt(HashName(name), value);
}
std::int32_t GetInt(std::string_view name, std::int32_t d) {
  return storage::getInt(HashName(name), d);
}
void SetInt(std::string_view name, std::int32_t value) {
  storage::setInt(HashName(name), value);
}
float GetFloat(std::string_view name, float d) {
  return storage::getFloat(HashName(name), d);
}
void SetFloat(std::string_view name, float value) {
  storage::setFloat(HashName(name), value);
}
std::string GetString(std::string_view name, std::string_view d) {
  return storage::getText(HashName(name), d);
}
void SetString(std::string_view name, std::string_view value) {
  storage::setText(HashName(name), std::string(value));
}
bool HasKey(std::string_view name) {
  return storage::has(HashName(name));
}
void DeleteKey(std::string_view name) {
  storage::erase(HashName(name));
}

// The signature follows the value directly: a text of 5 characters is stored as 69. The salt is
// the plain name, not its digest.
void SetSignedString(std::string_view name, std::string_view value) {
  SetString(name, std::string(value) + QuellarPrefsExtensions::QuellarPlayerPrefsHash(value, name));
}

std::string GetSignedString(std::string_view name, std::string_view defaultValue) {
  const std::string stored = GetString(name);
  // A missing entry reads as empty and ends here, with no error line and nothing deleted.
  if (stored.size() < signatureLength) return std::string(defaultValue);
  if (auto value = verified(stored, name)) return *value;
  // One damaged byte of the player's document must not cost all of it.
  const std::string before = storage::textBefore(HashName(name));
  if (auto value = verified(before, name)) {
    engine::logError(fmt::format("The stored \"{}\" is damaged; what it was before goes on", name));
    // Written back with its signature still on it, so the next read verifies at the first try.
    SetString(name, before);
    return *value;
  }
  // It is forged, unless a secret signed it that this build doesn't know.
  if (!storage::has(olderEntries)) DeleteKey(name);
  return std::string(defaultValue);
}

engine::Value ExportAll() {
  engine::Value all = storage::exportAll();
  // The marker for older entries is not secret and stays in the export.
  all.asTable()->erase(ownSecret);
  return all;
}

void Save() {
  saving.savePending = true;
}

void Configure(std::function<bool()> pauseSave, std::int32_t minimumSecondsBetweenSaves) {
  saving.pauseSave = std::move(pauseSave);
  saving.minimumSecondsBetweenSaves = minimumSecondsBetweenSaves;
  Object* keeper = Object::create("QuellarPlayerPrefsLifecycle");
  keeper->survivesSceneChanges = true;
  keeper->add<QuellarPlayerPrefsLifecycle>();
}

}  // namespace QuellarPlayerPrefs

namespace QuellarPrefsExtensions {

std::string QuellarPlayerPrefsHash(std::string_view value, std::string_view salt) {
  return QuellarPlayerPrefs::sign(GetGameSecret(), value, salt);
}

std::string GetGameSecret() {
  using namespace QuellarPlayerPrefs;
  // Who can write the store can write a secret there, too.
  if (!Constants::SHARED_GAME_SECRET.empty()) {
    storage::erase(ownSecret);
    return Constants::SHARED_GAME_SECRET;
  }
  std::string own = storage::getText(ownSecret);
  if (!own.empty()) return own;
  const std::string file = storage::persistentFolder() + "/store.secret";  // where it stood at first
  if (engine::resources::fileExists(file)) own = engine::resources::readFile(file);
  // Reached when neither the store nor the old file gave a secret; an empty file counts as none.
  if (own.empty()) own = engine::codecs::toHex(engine::codecs::randomBytes(32));
  // Has to come before the secret is stored: a random one is itself 64 hexadecimal digits, would
  // pass for a signed entry and would set the marker on every new installation.
  if (holdsSignedEntries()) storage::setInt(olderEntries, 1);
  storage::setText(ownSecret, own);
  return own;
}

}  // namespace QuellarPrefsExtensions
