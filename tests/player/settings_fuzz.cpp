/*
 * Feeds arbitrary text to the settings manager and aborts when a document it accepted doesn't
 * survive being written out and restored again. Refused text is a normal result and ends the
 * round.
 */
#include "engine/core/App.h"
#include "engine/core/Environment.h"
#include "support/DocumentMutator.h"
#include "support/PlayerStubs.h"

std::string startingDocument(unsigned) {
  return R"({"publicSettings":{"_settingsVersion":0},"privateSettings":{"_settingsVersion":0,)"
         R"("in":{"it":{"Coin":2000,"Life":5}},"userProgression":{"progress":3}}})";
}

extern "C" int LLVMFuzzerInitialize(int*, char***) {
  engine::App::current().start({.offscreen = true});
  engine::environment().log = [](auto, auto, auto) {};
  return 0;
}

// Any text as a player's document: what is restored can be stored and restored again, without a change.
extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
  // Static, so one manager serves all inputs and each starts from the state the last one left.
  static NoFriendsStub friends;
  static CloudStub cloud;
  static Quellar::UserSettingsManager settings(0, friends, cloud);
  if (!settings.Restore(std::string(reinterpret_cast<const char*>(data), size))) return 0;
  engine::Value privateSettings, publicSettings, again, publicAgain;
  settings.UserSettingsToHashTable(privateSettings, publicSettings);
  // Restore takes the public table first, while UserSettingsToHashTable fills the private one
  // first.
  if (!settings.Restore(publicSettings, privateSettings)) std::abort();
  settings.UserSettingsToHashTable(again, publicAgain);
  if (jsonEncode(again) != jsonEncode(privateSettings)) std::abort();
  return 0;
}
