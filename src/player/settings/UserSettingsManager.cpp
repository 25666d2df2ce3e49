/*
 * Holds the player's records as live objects and moves them between three places: the signed local
 * store, the cloud's document and the copies of friends. Loading and restoring write into the live
 * objects; saving encodes them again into a private and a public table. The cloud's last document
 * is kept beside them as the base for finding local changes and for three-way merges. Before a
 * send, RememberSent stores a numbered copy, by which MergeLocalWithData can recognize this
 * phone's own save; Set then takes over the new document and clears those copies. The console
 * commands at the end work on the manager made last.
 */
#include "player/settings/UserSettingsManager.h"

#include <fmt/format.h>

#include <algorithm>
#include <charconv>
#include <filesystem>
#include <map>

#include "engine/resources/Resources.h"
#include "engine/storage/Codecs.h"
#include "engine/storage/Storage.h"
#include "engine/types/TypeName.h"
#include "foundation/collections/HashtableDifference.h"
#include "foundation/console/Console.h"
#include "foundation/device/SystemInfoHelper.h"
#include "foundation/fibers/FiberCtrl.h"
#include "foundation/json/JsonSerializer.h"
#include "foundation/prefs/QuellarPlayerPrefs.h"

namespace Quellar {
namespace {

using engine::Table;
using engine::Value;
namespace MiniJsonExtensions = QuellarModules::JSON::MiniJsonExtensions;
using Record = std::shared_ptr<IPersistableState<>>;

// The type entry makes the object, so the code here can handle every record without knowing its
// class.
Record newRecord(const SettingsProvider& provider) {
  return engine::types::create<IPersistableState<>>(*provider.type);
}

// None when the value is no table. Throws for a member of the wrong kind.
Record read(const SettingsProvider& provider, const Value& from) {
  if (!from.isTable()) return nullptr;
  Record record = newRecord(provider);
  // A dynamic_cast to void* gives the start of the whole object, wherever the interface lies in
  // it. The fields are written from that address; write and assign do the same.
  JsonSerializer::DecodeValue(dynamic_cast<void*>(record.get()), provider.type->record(), from);
  return record;
}

// As stored or received: what can't be read costs one line and gives a new record.
Record readOrNew(const SettingsProvider& provider, const Value& from) {
  const std::string& key = provider.attribute->Name;
  try {
    // A missing key is normal, for instance after a new record was added to the game, so it gives
    // a new record without a line in the log. A value such as 5 gets one.
    if (from.isNull()) return newRecord(provider);
    if (Record record = read(provider, from)) return record;
    engine::logError("The player's record \"" + key + "\" is no table; a new one takes its place");
  } catch (const engine::Error& error) {
    engine::logError(fmt::format("The player's record \"{}\" can't be read: {}; a new one takes its place",
                                 key, error.what()));
  }
  return newRecord(provider);
}

// As the cloud has it: what can't be read counts as not there.
Record readIfSound(const SettingsProvider& provider, const Value& from) {
  try {
    return read(provider, from);
  } catch (const engine::Error& error) {
    engine::logError(
        fmt::format("The cloud's record \"{}\" can't be read: {}", provider.attribute->Name, error.what()));
    return nullptr;
  }
}

Value write(const SettingsProvider& provider, const Record& record) {
  return JsonSerializer::EncodeRecord(dynamic_cast<void*>(record.get()), *provider.type->info,
                                      &provider.type->record(), false);
}

// Copies the contents and leaves both objects where they are, so pointers handed out by
// GetSettings go on pointing to the current data.
void assign(const SettingsProvider& provider, const Record& to, const Record& from) {
  provider.type->record().assign(dynamic_cast<void*>(to.get()), dynamic_cast<const void*>(from.get()));
}

// Going through JSON text builds separate tables, so a converter that changes the copy in place
// can't change the original.
Value copyOf(const Value& value) {
  return jsonDecode(jsonEncode(value));
}

Value storedTable(std::string_view name) {
  return MiniJsonExtensions::hashtableFromJson(QuellarPlayerPrefs::GetSignedString(name, ""));
}

// The static null makes it possible to return a reference even when the member is missing or no
// table. Otherwise the result points into the document, which must outlive it.
const Value& memberOf(const Value& document, const char* name) {
  static const Value none;
  const Value& member = document[name];
  return member.isTable() ? member : none;
}

// That of this phone's last save in the cloud's document.
const Value& numberIn(const UserSettingsDTO& document) {
  return document.PrivateSettings[SaveMark::KEY][QuellarPlayerPrefs::HashName(SystemInfoHelper::DeviceID())];
}

}  // namespace

UserSettingsManager* UserSettingsManager::Instance = nullptr;

std::vector<SettingsProvider> SettingsProviderUtilities::CollectClassesInAssembly() {
  constexpr std::string_view order[] = {"menuTutorial", "userProgression", "in",      "iap",
                                        "props",        "tasktree",        "episodes"};
  std::vector<SettingsProvider> found;
  for (const engine::TypeEntry* type : engine::types::withAttribute<SettingsProviderAttribute>())
    found.push_back({type, type->attribute<SettingsProviderAttribute>()});
  // A name takes its index in the list as its place: "menuTutorial" 0, "iap" 3. One that isn't
  // listed gets 7, the length of the list, and comes last; the stable sort keeps such records in
  // the order they were found.
  std::stable_sort(found.begin(), found.end(), [&](const SettingsProvider& a, const SettingsProvider& b) {
    auto place = [&](const SettingsProvider& p) {
      return std::find(std::begin(order), std::end(order), p.attribute->Name) - std::begin(order);
    };
    return place(a) < place(b);
  });
  return found;
}

UserSettingsManager::UserSettingsManager(std::int32_t currentDataVersion, IFriendsCache& friendsCache,
                                         IUserSettingsCloudSynchronizer& synchronizer,
                                         UserSettingsInitializationData data)
    : currentDataVersion_(currentDataVersion),
      friendsCache_(friendsCache),
      userSettingsCloudSynchronizer_(synchronizer),
      data_(std::move(data)) {
  // Set first, because the default handler that LoadLocalSettings may call can already ask for
  // Instance.
  Instance = this;
  // The records must exist before LoadLocalSettings, since Fill writes into them and makes none
  // itself.
  for (const SettingsProvider& provider : SettingsProviderUtilities::CollectClassesInAssembly())
    records_.push_back({provider, newRecord(provider)});
  // Read ahead of the local tables, which fall back on this document. If it can't be decoded,
  // cloudSettings_ stays empty and loading goes on.
  if (Value cached = storedTable(PREFS_CACHED_CLOUD_USER_SETTINGS); cached.isTable()) try {
      cloudSettings_ = *JsonSerializer::HashtableToObject<UserSettingsDTO>(cached);
    } catch (const engine::Error& error) {
      engine::logError(std::string("The cloud's last document can't be read: ") + error.what());
    }
  LoadLocalSettings();
  synced_ = synchronizer.SettingsSynced.add([this] { SettingsSynced(); });
}

UserSettingsManager::~UserSettingsManager() {
  // A manager made later may have taken the place already; that one must not be cleared here.
  if (Instance == this) Instance = nullptr;
}

void UserSettingsManager::LoadLocalSettings() {
  Value privateTable = storedTable(PREFS_LOCAL_PRIVATE_USER_SETTINGS),
        publicTable = storedTable(PREFS_LOCAL_PUBLIC_USER_SETTINGS);
  // What was lost to damage is as it was sent to the cloud last, or as the cloud had it: neither a new
  // player's start nor an older game must replace it there.
  if (const engine::List sent = UnansweredSaves(); privateTable.isNull() && !sent.empty())
    privateTable = sent.back()["privateSettings"];
  if (privateTable.isNull() && cloudSettings_) privateTable = copyOf(cloudSettings_->PrivateSettings);
  // Decided after both fallbacks and before the converter, which may put a table where there was
  // none. Default settings are thus given when neither the store, a sent save nor the cloud's
  // document had private data.
  const bool isNew = privateTable.isNull();
  if (!isNew || !publicTable.isNull()) {
    // Has to come before Fill, because the records read just the current form of the tables.
    if (data_.versionConverter) data_.versionConverter(privateTable, publicTable);
    Fill(privateTable, false);
    Fill(publicTable, true);
  }
  if (isNew && data_.defaultSettingsHandler) data_.defaultSettingsHandler(*this);
}

// Into the records that others hold.
void UserSettingsManager::Fill(const Value& table, bool isPublic) {
  // A key that the table lacks sets its record back to a new one; it doesn't keep its former
  // contents.
  for (Entry& entry : records_)
    if (entry.provider.attribute->IsPublic == isPublic)
      assign(entry.provider, entry.live, readOrNew(entry.provider, table[entry.provider.attribute->Name]));
}

// Encodes the live records afresh on each call, so the result holds changes that aren't saved yet,
// and the caller may alter it without touching the records.
Value UserSettingsManager::TableOf(bool isPublic) const {
  Table table;
  for (const Entry& entry : records_)
    if (entry.provider.attribute->IsPublic == isPublic)
      table.set(entry.provider.attribute->Name, write(entry.provider, entry.live));
  table.set(DATA_VERSION_KEY, currentDataVersion_);
  return table;
}

// The records and fields of a table from the cloud that this version has too.
Value UserSettingsManager::Known(const Value& table, bool isPublic) const {
  // Each record is decoded and encoded again, which drops fields its class doesn't have. The
  // version and the save marks aren't records and stay out as well, so two results can be compared
  // for the player's data alone.
  Table known;
  for (const Entry& entry : records_) {
    const SettingsProviderAttribute& attribute = *entry.provider.attribute;
    if (attribute.IsPublic != isPublic) continue;
    if (const Record record = readIfSound(entry.provider, table[attribute.Name]))
      known.set(attribute.Name, write(entry.provider, record));
  }
  return known;
}

// Compares the type_info objects themselves and not their addresses, since one type may have
// several of them.
UserSettingsManager::Entry* UserSettingsManager::Find(const std::type_info& type) {
  for (Entry& entry : records_)
    if (*entry.provider.type->info == type) return &entry;
  return nullptr;
}

// The pointers lead to the live records and hold as long as the manager does. The map sorts by
// name, so the fixed order of records_ is lost here.
std::map<std::string, IPersistableState<>*> UserSettingsManager::GetAllSettings() {
  std::map<std::string, IPersistableState<>*> all;
  for (const Entry& entry : records_) all[entry.provider.attribute->Name] = entry.live.get();
  return all;
}

IPersistableState<>* UserSettingsManager::GetSettings(const std::type_info& type) {
  if (Entry* entry = Find(type)) return entry->live.get();
  engine::logError("UserSettingsManager does not recognize class as settings provider : " +
                   std::string(engine::shortTypeName(type)));
  return nullptr;
}

UserSettingsManager::Record UserSettingsManager::GetFriendSettings(const std::type_info& type,
                                                                   const CloudUser& user) {
  Entry* entry = Find(type);
  if (!entry || !entry->provider.attribute->IsPublic) {
    engine::logError("UserSettingsManager does not recognize class as public settings provider : " +
                     std::string(engine::shortTypeName(type)));
    return nullptr;
  }
  // Decodes a separate copy on each call. It uses read and not readOrNew, so a friend without this
  // record gives null and isn't mistaken for one who has just started.
  for (const auto& friendSettings : friendsCache_.GetFriendsSettings())
    if (friendSettings.CloudId == user.CloudId)
      return read(entry->provider, friendSettings.PublicSettings[entry->provider.attribute->Name]);
  return nullptr;
}

// Changes the live object in place. The store keeps the old contents until the next
// SaveLocalSettings.
void UserSettingsManager::ResetSettings(const std::type_info& type) {
  if (Entry* entry = Find(type)) assign(entry->provider, entry->live, newRecord(entry->provider));
}

UserSettingsManager::Record UserSettingsManager::GetSettingsFromRawData(const std::type_info& type,
                                                                        const std::string& userSettingsJson) {
  // Kept in a local because memberOf returns references into it, which the other overload reads.
  const Value document = MiniJsonExtensions::hashtableFromJson(userSettingsJson);
  return GetSettingsFromRawData(type, memberOf(document, "publicSettings"),
                                memberOf(document, "privateSettings"));
}

UserSettingsManager::Record UserSettingsManager::GetSettingsFromRawData(const std::type_info& type,
                                                                        const Value& publicSettings,
                                                                        const Value& privateSettings) {
  Entry* entry = Find(type);
  // Unlike GetSettings, which logs and returns null, an unknown class throws here. For a known
  // class the result is never null: missing or unreadable data gives a new record. The live
  // records aren't touched.
  if (!entry)
    throw engine::MissingKeyError(std::string(engine::shortTypeName(type)) + " is no record of the player's");
  const SettingsProviderAttribute& attribute = *entry->provider.attribute;
  return readOrNew(entry->provider, (attribute.IsPublic ? publicSettings : privateSettings)[attribute.Name]);
}

void UserSettingsManager::SaveLocalSettings() {
  auto save = [](std::string_view name, const Value& table) {
    std::string text = jsonEncode(table);
    QuellarPlayerPrefs::SetSignedString(name, text);
    engine::logInfo("SAVE: " + text);
  };
  save(PREFS_LOCAL_PRIVATE_USER_SETTINGS, TableOf(false));
  save(PREFS_LOCAL_PUBLIC_USER_SETTINGS, TableOf(true));
  QuellarPlayerPrefs::Save();
  // Raised last, when both tables have been handed to the store.
  SettingsSaved();
}

// Hands the work to the pool without waiting for it, so the caller doesn't learn the result here.
// The variant below runs the same routine as a step of the caller's own fiber.
void UserSettingsManager::SyncUserSettings() {
  FiberCtrl::Pool().Run(userSettingsCloudSynchronizer_.Synchronize({}), false);
}

Step UserSettingsManager::SyncUserSettingsAndWaitForFinish() {
  co_yield userSettingsCloudSynchronizer_.Synchronize({});
}

void UserSettingsManager::UserSettingsToHashTable(Value& privateSettings, Value& publicSettings) {
  privateSettings = TableOf(false);
  publicSettings = TableOf(true);
}

bool UserSettingsManager::Restore(const std::string& userSettingsJson) {
  // Declared outside the try block, because the references passed on below point into it.
  Value document;
  try {
    document = MiniJsonExtensions::hashtableFromJson(userSettingsJson);
  } catch (const engine::Error&) {
    return false;
  }
  return Restore(memberOf(document, "publicSettings"), memberOf(document, "privateSettings"));
}

bool UserSettingsManager::Restore(const Value& publicSettings, const Value& privateSettings) {
  // Works in two passes for each table: first every record is decoded into fresh, then all are
  // assigned. A failure in the first pass leaves the live records of that table as they were.
  auto restore = [this](const Value& table, bool isPublic) {
    if (!table.isTable()) return false;
    std::vector<Record> fresh;
    try {
      for (const Entry& entry : records_) {
        const Value& from = table[entry.provider.attribute->Name];
        if (entry.provider.attribute->IsPublic != isPublic) continue;
        // An absent key means a new record, so text from an older game is accepted. A value that
        // is there but is no table makes read return null, and the table is refused.
        fresh.push_back(from.isNull() ? newRecord(entry.provider) : read(entry.provider, from));
        if (!fresh.back()) return false;
      }
    } catch (const engine::Error&) {
      return false;
    }
    // The second loop filters records_ by the same test as the first, so next meets the new
    // records in the order they were pushed.
    auto next = fresh.begin();
    for (const Entry& entry : records_)
      if (entry.provider.attribute->IsPublic == isPublic) assign(entry.provider, entry.live, *next++);
    return true;
  };
  const bool publicOnes = restore(publicSettings, true), privateOnes = restore(privateSettings, false);
  if (publicOnes && privateOnes) SaveLocalSettings();
  return publicOnes && privateOnes;
}

void UserSettingsManager::Set(std::optional<UserSettingsDTO> document) {
  cloudSettings_ = std::move(document);
  QuellarPlayerPrefs::SetSignedString(PREFS_CACHED_CLOUD_USER_SETTINGS,
                                      cloudSettings_ ? JsonSerializer::Encode(*cloudSettings_) : "");
  // The sent saves are dropped together with the old document: LoadLocalSettings prefers them to
  // the cloud's document and would otherwise bring back a state older than this one.
  QuellarPlayerPrefs::SetSignedString(PREFS_SENT_USER_SETTINGS, "[]");
  QuellarPlayerPrefs::Save();
}

// On the disk before it goes: the game may be killed while the cloud already has it.
SaveMark UserSettingsManager::RememberSent() {
  SaveLocalSettings();
  // Eight random bytes give a number of 16 hex digits, new for each send, so saves with equal
  // contents can still be told apart.
  const SaveMark mark{QuellarPlayerPrefs::HashName(SystemInfoHelper::DeviceID()),
                      engine::codecs::toHex(engine::codecs::randomBytes(8))};
  engine::List sent = UnansweredSaves();
  // The full tables are stored with the number, as a later merge needs them as the state both
  // sides had in common.
  sent.push_back(
      Table{{"number", mark.Number}, {"privateSettings", TableOf(false)}, {"publicSettings", TableOf(true)}});
  // Keeps the latest 20: with the 21st the oldest goes. A save that has been dropped can't be
  // recognized in the cloud's document any more.
  if (sent.size() > 20) sent.erase(sent.begin());
  QuellarPlayerPrefs::SetSignedString(PREFS_SENT_USER_SETTINGS, jsonEncode(sent));
  engine::storage::saveToDisk();
  return mark;
}

// Read from the store each time, oldest save first. Anything but a list counts as no saves.
engine::List UserSettingsManager::UnansweredSaves() {
  const Value stored = jsonDecode(QuellarPlayerPrefs::GetSignedString(PREFS_SENT_USER_SETTINGS, "[]"));
  return stored.isList() ? *stored.asList() : engine::List();
}

// The save that the cloud's document holds though no answer told so; null for none.
Value UserSettingsManager::UnansweredSaveIn(const UserSettingsDTO& document) {
  const Value& number = numberIn(document);
  // The check for text matters when this phone has no mark in the document: null would otherwise
  // equal the missing number of a damaged entry.
  for (const Value& save : UnansweredSaves())
    if (number.isText() && save["number"] == number) return save;
  return {};
}

// A three-way merge: each live record gets the cloud's version and, where it is known, the last
// state both sides shared, from which it can tell what each side has added since.
void UserSettingsManager::MergeLocalWithData(const UserSettingsDTO& settingsFromCloud) {
  const Value save = UnansweredSaveIn(settingsFromCloud);
  auto isAsSaved = [&](const Value& table, const char* name, bool isPublic) {
    return Known(table, isPublic) == Known(save[name], isPublic);
  };
  // The cloud holds exactly what this phone sent, so there is nothing to merge. If progress was 12
  // when sent and is 13 by now, the live record stays at 13 and 12 becomes the base, which leaves
  // the step to 13 as a local change.
  if (save.isTable() && isAsSaved(settingsFromCloud.PrivateSettings, "privateSettings", false) &&
      isAsSaved(settingsFromCloud.PublicSettings, "publicSettings", true))
    return Set(settingsFromCloud);
  // What both sides have in common. Nothing is known of it when the cloud holds a save that this phone has
  // forgotten, for a damaged store is as it was before.
  Value lastPrivate = save["privateSettings"], lastPublic = save["publicSettings"];
  // The cached document serves as the base if this phone's number is the same in both, or missing
  // in both. With "a1" in the cache and an unknown "b2" in the cloud there is no base, and the
  // records get null for it.
  if (save.isNull() && cloudSettings_ && numberIn(*cloudSettings_) == numberIn(settingsFromCloud)) {
    lastPrivate = cloudSettings_->PrivateSettings;
    lastPublic = cloudSettings_->PublicSettings;
  }
  // Copies, because the converter works in place while settingsFromCloud is stored further down as
  // it was received.
  Value privateTable = copyOf(settingsFromCloud.PrivateSettings),
        publicTable = copyOf(settingsFromCloud.PublicSettings);
  if (data_.versionConverter) data_.versionConverter(privateTable, publicTable);
  std::vector<const std::type_info*> merged;
  auto isMerged = [&](const std::type_info* type) {
    return std::any_of(merged.begin(), merged.end(), [&](const std::type_info* m) { return *m == *type; });
  };
  // Goes over the records until all are merged or a pass adds none. If A depends on B and stands
  // before it, the first pass skips A and merges B, the second merges A. The start value 1 differs
  // from the size 0, which lets the first pass run. Records whose dependencies never get merged
  // keep their local state.
  for (std::size_t before = 1; merged.size() != before && merged.size() < records_.size();) {
    before = merged.size();
    for (Entry& entry : records_) {
      const SettingsProviderAttribute& attribute = *entry.provider.attribute;
      const std::type_info* type = entry.provider.type->info;
      if (isMerged(type) ||
          !std::all_of(attribute.MergeDependencies.begin(), attribute.MergeDependencies.end(), isMerged))
        continue;
      engine::logInfo("MergeNewCloudSettings: settingClassType= " + entry.provider.type->name());
      auto recordIn = [&](const Value& publicOnes, const Value& privateOnes) {
        return readIfSound(entry.provider, (attribute.IsPublic ? publicOnes : privateOnes)[attribute.Name]);
      };
      const Record newest = recordIn(publicTable, privateTable), last = recordIn(lastPublic, lastPrivate);
      // If the cloud has no readable version, the local record stays as it is. It still counts as
      // merged, so that those depending on it get their turn.
      if (newest) try {
          entry.live->MergeFromOtherRecord(*newest, last.get());
        } catch (...) {
          engine::logError(
              "Merge from other invocation failed, probably wrong signature of MergeFromOther method : " +
              entry.provider.type->name());
          // Leaves before Set and SaveLocalSettings, so the stored tables and the cached document
          // remain those from before the merge.
          throw;
        }
      merged.push_back(type);
    }
    if (merged.size() == before) break;
  }
  // The base for later comparisons is the document as the cloud has it. What the merge or the
  // converter changed therefore shows up in GetChanges and can be sent.
  Set(settingsFromCloud);
  SaveLocalSettings();
}

bool UserSettingsManager::AnyLocalChanges() {
  // Without a document there is nothing to compare with, so false also comes from a phone that has
  // never received one. HasCachedData tells the two cases apart.
  if (!cloudSettings_) return false;
  Table changed, gone;
  GetChanges(changed, gone);
  const bool modified = !changed.empty() || !gone.empty();
  engine::logInfo(std::string("[USERSETTINGS] LocalSettingsModified = ") + (modified ? "True" : "False"));
  return modified;
}

void UserSettingsManager::GetChanges(Table& valuesToSet, Table& valuesToUnset) {
  auto collect = [&](const Value& cached, bool isPublic, const char* root) {
    const Value live = TableOf(isPublic), copy = copyOf(cached);
    // An older game must not lower the version in the cloud. With 7 there and 5 here the live
    // table takes the 7 and no change appears; with 4 there, the 5 is reported as a new value.
    if (GetDataVersionFromSettingsTable(cached) > currentDataVersion_)
      live.asTable()->set(DATA_VERSION_KEY, cached[DATA_VERSION_KEY]);
    Table ignored;  // what only a newer game knows is not gone
    // New values are found against the whole document, so a field that the cloud lacks is reported
    // too. The save marks, which TableOf doesn't write, end up among the ignored ones.
    HashtableDifference::CollectDiffPaths(copy.isTable() ? *copy.asTable() : Table(), *live.asTable(), root,
                                          valuesToSet, ignored);
    // The second comparison is for what is gone. It starts from Known, so a path can be reported
    // just when this version has a field for it; its new values were collected above and are
    // ignored.
    HashtableDifference::CollectDiffPaths(*Known(copy, isPublic).asTable(), *live.asTable(), root, ignored,
                                          valuesToUnset);
  };
  if (!cloudSettings_) return;
  collect(cloudSettings_->PrivateSettings, false, "privateSettings.");
  collect(cloudSettings_->PublicSettings, true, "publicSettings.");
}

// Takes a number or text: 12 and "12" both give 12. A missing version, or text that doesn't start
// with a number, gives 0 and so counts as older than every positive version.
std::int32_t UserSettingsManager::GetDataVersionFromSettingsTable(const Value& table) {
  const Value& version = table[DATA_VERSION_KEY];
  if (version.isNumber()) return std::int32_t(version.number());
  std::int32_t parsed = 0;
  if (const std::string* text = version.asText())
    std::from_chars(text->data(), text->data() + text->size(), parsed);
  return parsed;
}

// LoadLocalSettings reads these tables in the constructor, so this has to be called before a
// manager is made to have an effect on it. Without the resource the store stays as it is.
void UserSettingsManager::TryInjectTestSettingsIntoLocalStorage() {
  if (!engine::resources::exists("TestSettings")) return;
  auto* asset = engine::resources::load<engine::resources::TextAsset>("TestSettings");
  if (!asset) return;
  const Value document = MiniJsonExtensions::hashtableFromJson(asset->text);
  auto store = [&](const char* member, std::string_view name) {
    const Value& table = memberOf(document, member);
    QuellarPlayerPrefs::SetSignedString(name, table.isTable() ? jsonEncode(table) : "");
  };
  store("privateSettings", PREFS_LOCAL_PRIVATE_USER_SETTINGS);
  store("publicSettings", PREFS_LOCAL_PUBLIC_USER_SETTINGS);
}

// --- commands -------------------------------------------------------------------------------------------

namespace {

// A command can be entered before a manager exists or after it is gone; this turns the null
// pointer into an error with a readable message.
UserSettingsManager& Present() {
  if (!UserSettingsManager::Instance) throw engine::Error("The player's settings are not loaded yet");
  return *UserSettingsManager::Instance;
}

// Writes the live state, saved or not, in the shape of a cloud document with fixed ids. The path
// is relative to the working directory, and a former export is replaced.
void ExportUserSettings() {
  Value privateSettings, publicSettings;
  Present().UserSettingsToHashTable(privateSettings, publicSettings);
  const Table document{{"_id", "5f0000000000000000000001"},
                       {"privateSettings", privateSettings},
                       {"publicSettings", publicSettings},
                       {"user", "5f0000000000000000000002"},
                       {"version", 0},
                       {"__v", 0}};
  std::filesystem::create_directories("[Output]");
  engine::storage::replaceFile("[Output]/UserSettingsExport.json",
                               MiniJsonExtensions::toPrettyJson(document));
}

void RestoreFromString(std::string settings) {
  if (!Present().Restore(settings))
    throw engine::ArgumentError("These are no settings as SettingsToString prints them; nothing is restored");
}

void SettingsToString() {
  Value privateSettings, publicSettings;
  Present().UserSettingsToHashTable(privateSettings, publicSettings);
  // Uses the two member names that Restore looks for, so the printed line can be given to
  // RestoreFromString as it is.
  engine::logInfo(
      jsonEncode(Table{{"privateSettings", privateSettings}, {"publicSettings", publicSettings}}));
}

}  // namespace

// The JSON text is full of double quotes, which is why RestoreFromString asks for single ones
// around it.
CONSOLE_COMMAND("UserSettings.ExportUserSettings", "Export user settings to a file", ExportUserSettings)
CONSOLE_COMMAND("UserSettings.RestoreFromString",
                "Restores user settings from a string: what SettingsToString prints, in single quotes",
                RestoreFromString)
CONSOLE_COMMAND("UserSettings.SettingsToString", "Prints user settings as a string", SettingsToString)

}  // namespace Quellar
