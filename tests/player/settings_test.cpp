/*
 * Checks how a player's settings are kept on the phone and brought together with the cloud's
 * document, without any network: friends and cloud are stubs. The usual path is to make a manager,
 * change its records or merge a document into it, and then read the records or the list of changes
 * that would be sent. Making a second manager in the same test stands for a restart, as it has
 * only what was stored to go by. Counts such as coins are merged by their differences, progress by
 * the larger value.
 */
#include <gtest/gtest.h>

#include "foundation/prefs/QuellarPlayerPrefs.h"
#include "meta/economy/inventory/InventoryState.h"
#include "player/progress/MainProgressionModel.h"
#include "support/Game.h"
#include "support/PlayerStubs.h"

using Inventory = QuellarModules::Inventory::PersistableState;
using QuellarModules::GameCore::MainProgression::MainProgressionModel;
using QuellarModules::UserSettings::UserSettingsDTO;
using Progress = MainProgressionModel::PersistableState;

namespace {

// The game comes first among the members, so it is there before the stubs and goes after them.
// Managers from start() are locals of a test body and are gone before all three.
class UserSettingsTest : public ::testing::Test {
 protected:
  std::unique_ptr<Quellar::UserSettingsManager> start() {
    return std::make_unique<Quellar::UserSettingsManager>(
        0, friends, cloud,
        QuellarModules::UserSettings::UserSettingsInitializationData{
            [](IUserSettings& s) { s.GetSettings<Inventory>()->Set("Coin", 2000); }, {}});
  }
  engine::Value json(std::string text) { return jsonDecode(text); }
  Game game{{.scene = "Boot"}};
  NoFriendsStub friends;
  CloudStub cloud;
};

}  // namespace

TEST_F(UserSettingsTest, ANewPlayerHasDefaultsAndKeepsWhatIsSaved) {
  auto settings = start();
  Inventory* record = settings->GetSettings<Inventory>();
  EXPECT_EQ(record->Get("Coin"), 2000);
  record->Add("Coin", 100);
  settings->SaveLocalSettings();
  MainProgressionModel(settings.get()).SetProgress(3);
  auto next = start();
  // 2000 and the 100 added. A manager that hadn't found the saved document would begin anew and
  // say 2000.
  EXPECT_EQ(next->GetSettings<Inventory>()->Get("Coin"), 2100);
  EXPECT_EQ(Quellar::UserSettingsManager::Get<Progress>()->Progress, 3);
  engine::Value privateTable, publicTable;
  next->UserSettingsToHashTable(privateTable, publicTable);
  EXPECT_EQ(jsonEncode(publicTable), R"({"_settingsVersion":0})");
  EXPECT_EQ(privateTable["in"]["it"]["Coin"].number(), 2100);
}

TEST_F(UserSettingsTest, ALostDocumentIsAsTheCloudHadItOrANewPlayers) {
  auto settings = start();
  auto expectAfterLoss = [&](std::int32_t coins, std::int32_t progress) {
    settings->SaveLocalSettings();
    // Only the private document is removed; whatever else the manager has stored stays, and the
    // next one must make do with that.
    QuellarPlayerPrefs::DeleteKey(Quellar::UserSettingsManager::PREFS_LOCAL_PRIVATE_USER_SETTINGS);
    settings = start();
    EXPECT_EQ(settings->GetSettings<Inventory>()->Get("Coin"), coins);
    EXPECT_EQ(settings->GetSettings<Progress>()->Progress, progress);
  };
  expectAfterLoss(2000, 0);
  UserSettingsDTO document;
  document.PrivateSettings = json(R"({"in":{"it":{"Coin":2500}},"userProgression":{"progress":4}})");
  settings->MergeLocalWithData(document);
  expectAfterLoss(2500, 4);

  settings->GetSettings<Progress>()->Progress = 6;
  // The mark is taken before the tables are read, and the line after them puts it into the
  // document as device and number. That is how the cloud's copy will later show that this phone's
  // progress of 6 has arrived.
  const auto mark = settings->RememberSent();
  settings->UserSettingsToHashTable(document.PrivateSettings, document.PublicSettings);
  document.PrivateSettings.asTable()->set(mark.KEY, engine::Table{{mark.Device, mark.Number}});
  expectAfterLoss(2500, 6);  // no answer has come
  settings->MergeLocalWithData(document);
  EXPECT_EQ(settings->GetSettings<Progress>()->Progress, 6);
  engine::Table changed, gone;
  settings->GetChanges(changed, gone);
  EXPECT_TRUE(changed.empty()) << jsonEncode(changed) << ": it would go back in the cloud";
}

TEST_F(UserSettingsTest, RestoringWritesIntoTheRecordsThatOthersHold) {
  auto settings = start();
  Inventory* record = settings->GetSettings<Inventory>();
  struct {
    const char *text, *what;
    bool restored;
    // The cases run in order on one manager: the refused ones must leave the 7 coins of the first
    // untouched, and the empty but valid document at the end clears them to 0, not to a new
    // player's 2000.
    int coins;
  } cases[] = {
      {R"({"publicSettings":{},"privateSettings":{"in":{"it":{"Coin":7}},"new":1}})", "whole", true, 7},
      {R"({"publicSettings":{}})", "without the private table", false, 7},
      {R"({"publicSettings":{},"privateSettings":{"in":[]}})", "a record that is no table", false, 7},
      {R"({"publicSettings":{},"privateSettings":{"in":{"it":3}}})", "counts that are no table", false, 7},
      {"no document", "no document", false, 7},
      {R"({"publicSettings":{},"privateSettings":{}})", "empty", true, 0},
  };
  for (const auto& c : cases) {
    EXPECT_EQ(settings->Restore(c.text), c.restored) << c.what;
    EXPECT_EQ(record->Get("Coin"), c.coins) << c.what;
  }
  record->Set("Coin", 5);
  settings->ResetSettings<Inventory>();
  EXPECT_EQ(record->Get("Coin"), 0);
  // One unreadable record doesn't hold up the others: the coins stay at 0 while the progress of 9
  // is taken.
  settings->SetPrivateSettings(json(R"({"in":3,"userProgression":{"progress":9}})"));  // stored wrongly
  EXPECT_EQ(record->Get("Coin"), 0);
  EXPECT_EQ(settings->GetSettings<Progress>()->Progress, 9);
}

TEST_F(UserSettingsTest, TheCloudsDocumentIsMerged) {
  auto settings = start();
  EXPECT_FALSE(settings->AnyLocalChanges());
  UserSettingsDTO document;
  document.PrivateSettings = json(R"({"in":{"it":{"Coin":2500}},"userProgression":{"progress":4}})");
  document.PublicSettings = json("{}");
  document.Version = 1;
  settings->MergeLocalWithData(document);
  EXPECT_EQ(settings->GetSettings<Inventory>()->Get("Coin"), 2500);  // nothing known before: the larger
  settings->GetSettings<Inventory>()->Add("Coin", -500);
  document.PrivateSettings = json(R"({"in":{"it":{"Coin":2600}},"userProgression":{"progress":2}})");
  settings->MergeLocalWithData(document);
  // The cloud went from the 2500 last seen to 2600, so it gained 100, while this phone spent 500:
  // 2500 + 100 - 500 = 2100. Progress isn't added up, so the 4 here outlasts the cloud's 2.
  EXPECT_EQ(settings->GetSettings<Inventory>()->Get("Coin"), 2100);
  EXPECT_EQ(settings->GetSettings<Progress>()->Progress, 4);
  EXPECT_TRUE(settings->AnyLocalChanges());
  engine::Table set, unset;
  settings->GetChanges(set, unset);
  EXPECT_EQ(set.find("privateSettings.in.it.Coin")->number(), 2100);
  EXPECT_EQ(set.find("privateSettings.userProgression.progress")->number(), 4);
  // A fresh manager still has the cloud's document, so differences can be reckoned after a restart
  // too.
  EXPECT_TRUE(start()->HasCachedData());
}

TEST_F(UserSettingsTest, WhatOnlyANewerGameKnowsStaysInTheCloud) {
  auto settings = start();
  settings->GetSettings<Inventory>()->Set("Hammer", 1);
  UserSettingsDTO document;
  document.PrivateSettings = settings->GetPrivateSettings();
  document.PublicSettings = json(R"({"_settingsVersion":3,"flag":"blue"})");
  // From here the document gets a higher version, a record and a field that this game has no type
  // for. None of them may count as a local change, or the game would remove them from the cloud.
  document.PrivateSettings.asTable()->set("_settingsVersion", 3);
  document.PrivateSettings.asTable()->set("boat", json(R"({"sails":2})"));
  document.PrivateSettings["in"].asTable()->set("colour", "red");
  settings->MergeLocalWithData(document);
  EXPECT_FALSE(settings->AnyLocalChanges());
  settings->GetSettings<Inventory>()->items.erase("Hammer");
  engine::Table set, unset;
  settings->GetChanges(set, unset);
  EXPECT_EQ(jsonEncode(set), "{}");
  // Only the item that was known here and then erased is to be removed; "boat", "colour" and
  // "flag" are not listed.
  EXPECT_EQ(jsonEncode(unset), R"({"privateSettings.in.it.Hammer":true})");
}
