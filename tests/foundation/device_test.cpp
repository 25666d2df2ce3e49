/*
 * Sets fields of a simulated phone and checks what the game side reads from it: names, sizes,
 * versions and activity messages. Tests make a Game, change phone() and then ask the helpers. For
 * messages, Heard subscribes to the ActivityManager events, sendMessage posts one, and game.step()
 * lets a frame pass before the collected story is compared.
 */
#include "engine/device/NativeDialog.h"
#include "engine/device/Phone.h"
#include "engine/device/Plugins.h"
#include "engine/scene/Scene.h"
#include "foundation/composition/Container.h"
#include "foundation/console/Console.h"
#include "foundation/device/ActivityAndroid.h"
#include "foundation/device/ActivityManager.h"
#include "foundation/device/AndroidPluginManager.h"
#include "foundation/device/DeviceUtilsAndroid.h"
#include "foundation/device/OperatingSystemVersion.h"
#include "foundation/device/SystemInfoHelper.h"
#include "foundation/device/VersionName.h"
#include "support/Folder.h"
#include "support/Game.h"

namespace DeviceTests {

using engine::device::phone;
using engine::device::sendMessage;

// Two games given options from the same folder share one store, which is how a restart is played.
engine::App::Options storedIn(const Folder& folder) {
  engine::App::Options options;
  options.storage = folder.path();
  return options;
}

TEST(Device, IsAPhoneUntilATestSaysOtherwise) {
  Game game;
  DIContainer container;
  auto* info = container.Resolve<ISystemInfo>();
  EXPECT_EQ(info->GetPackageName(), "com.tillowby.dunmere");
  EXPECT_EQ(info->GetVersionName() + " " + info->GetVersionCode(), "1.0.0 1");
  EXPECT_EQ(info->GetManufacturer() + info->GetModel() + info->GetDevice(), "GenericDesktopdesktop");
  EXPECT_EQ(info->GetOperatingSystemVersion().ToString(), "13.0.0");
  EXPECT_EQ(info->GetDeviceType() + info->GetStore() + info->GetSignature(), "Androidgoogledesktop");
  EXPECT_EQ(info->GetCurrentLocale() + " " + info->GetLocaleCountryCode(), "en_US US");
  EXPECT_EQ(info->GetAdvertisingId(), "");
  EXPECT_TRUE(info->GetAdTrackingEnabled());
  EXPECT_FALSE(info->GetIfv());
  EXPECT_FALSE(info->IsTablet() || info->IsKindleFire() || info->IsHuawei());
  EXPECT_EQ(DeviceUtilsAndroid::getWidthPixels(), 1080);
  EXPECT_EQ(DeviceUtilsAndroid::getDensityDpi(), 400);
  EXPECT_EQ(DeviceUtilsAndroid::getUserRotation(4), 4);
  EXPECT_FALSE(DeviceUtilsAndroid::getMemoryInfo().lowMemory);
  // 64 GiB; the 64-bit type is needed because 64 << 30 does not fit a 32-bit int.
  EXPECT_EQ(ActivityAndroid::getTotalInternalStorageSize(), std::int64_t{64} << 30);
}

TEST(Device, IsToldApartByWhatItSays) {
  struct Case {
    const char *maker, *deviceModel;
    int width;
    bool fire, huawei, tablet;
  };
  // The maker is compared with its case: "amazon" with the same model is no Fire device, "Amazon"
  // is.
  for (const Case& c : {Case{"HUAWEI", "x", 1080, false, true, false},
                        Case{"amazon", "Amazon KFTT", 1080, false, false, false},
                        Case{"Amazon", "Amazon KFTT", 2560, true, false, true}}) {
    SCOPED_TRACE(c.maker);
    Game game;
    phone().manufacturer = c.maker;
    phone().deviceModel = c.deviceModel;
    phone().screen.width = c.width;
    EXPECT_EQ(SystemInfoHelper::IsKindleFire(), c.fire);
    EXPECT_EQ(SystemInfoHelper::DeviceType(), c.fire ? "FireOS" : "Android");
    EXPECT_EQ(SystemInfoHelper::IsHuawei(), c.huawei);
    EXPECT_EQ(SystemInfoHelper::IsTablet(), c.tablet);
  }
}

TEST(Device, KeepsItsNameAsLongAsItsStore) {
  Folder folder;
  std::string first;
  {
    Game game(storedIn(folder));
    // With no id from the phone, the device still gets a name of 36 characters. The next game on
    // this folder finds it again, while elsewhere, with another store, gets a different one.
    phone().id = "";
    first = SystemInfoHelper::DeviceID();
    EXPECT_EQ(first.size(), 36u);
    phone().id = "another";
    EXPECT_EQ(SystemInfoHelper::DeviceID(), first) << "asked once";
  }
  {
    Game game(storedIn(folder));
    EXPECT_EQ(SystemInfoHelper::DeviceID(), first);
  }
  Game elsewhere;
  EXPECT_NE(SystemInfoHelper::DeviceID(), first);
}

TEST(Device, OtherPlatformsAnswerWithFixedValues) {
  Game game;
  phone().android = false;
  EXPECT_EQ(SystemInfoHelper::BundleVersion(), "-1");
  EXPECT_EQ(SystemInfoHelper::DeviceID() + SystemInfoHelper::Signature(), "");
  EXPECT_TRUE(SystemInfoHelper::AdTrackingEnabled());
  EXPECT_EQ(ActivityAndroid::getTotalExternalStorageSize(), -1);
  phone().android = true;
  EXPECT_EQ(SystemInfoHelper::DeviceID().size(), 36u) << "an empty name is asked for again";
  EXPECT_FALSE(AndroidPluginManager::GetPlugin("com.nobody"));
  EXPECT_EQ(game.log.back().text, "Failed to get plugin named com.nobody");
}

TEST(Device, ReadsVersions) {
  struct Case {
    const char *text, *parts;
  };
  // An unreadable part counts as 0, which includes one too large for 32 bits; parts after the
  // third are dropped. Thus " 7 .+1.99999999999.4" is 7.1.0, with blanks trimmed and the plus sign
  // accepted.
  for (const Case& c : {Case{"1.2", "1.2.0"}, Case{"2.x.5", "2.0.5"}, Case{" 7 .+1.99999999999.4", "7.1.0"},
                        Case{"", "0.0.0"}, Case{"..3", "0.0.3"}})
    EXPECT_EQ(VersionName(c.text).ToString(), c.parts) << c.text;
  // Parts are compared as numbers, so 10 is above 9, and a missing part equals 0.
  EXPECT_TRUE(VersionName("1.10.0").IsGreaterThan(VersionName("1.9.9")));
  EXPECT_FALSE(VersionName("1.2").IsGreaterThan(VersionName("1.2.0")));
  EXPECT_TRUE(VersionName("1.2").IsGreaterThanOrEquals(VersionName("1.2.0")));
  EXPECT_EQ(SystemInfoHelper::ParseMajorAndMinorVersion("1.2.9"), "1.2");
  EXPECT_EQ(SystemInfoHelper::ParsePatchVersion("1.2.9"), 9);

  Game game;
  // The version has to stand before a " /". Without it, or with a part that is empty or too large,
  // the whole answer falls back to 0.0.1, unlike VersionName, which replaces just the part.
  for (const Case& c : {Case{"Android OS 13 / API-33", "13.0.0"}, Case{"Android OS 13", "0.0.1"},
                        Case{"Android OS 8.1.0.7 x / y", "8.1.0"}, Case{"Android OS 13. / API", "0.0.1"},
                        Case{"Android OS 99999999999 / API", "0.0.1"}}) {
    phone().operatingSystem = c.text;
    EXPECT_EQ(OperatingSystemVersion().Get().ToString(), c.parts) << c.text;
  }
}

// --- messages of the device ------------------------------------------------------------------------------

struct Heard {
  std::string story;
  Heard() {
    ActivityManager::onResumeEvent().add([this] { story += "resume "; });
    ActivityManager::onResumeNeverIgnoredEvent().add([this] { story += "always "; });
    ActivityManager::onNewIntentEvent().add([this] { story += "intent "; });
    ActivityManager::onWindowFocusChangedEvent().add([this](bool f) { story += f ? "focus " : "blur "; });
    ActivityManager::onRequestPermissionsResultEvent().add([this](bool g) { story += g ? "yes " : "no "; });
    ActivityManager::onTrimMemoryEvent().add([this](int level) { story += std::to_string(level) + " "; });
  }
  std::string take() { return std::exchange(story, {}); }
};

TEST(ActivityManager, IgnoresTheReturnFromAScreenThatTheGameAskedFor) {
  Game game;
  Heard heard;
  auto resume = [&] {
    sendMessage("ActivityManager", "onResume");
    game.step();
    return heard.take();
  };
  using A = ActivityManager;
  EXPECT_EQ(resume(), "resume always ");
  // The push silences one resume; the never-ignored event still comes, and the next resume is
  // heard again.
  A::PushIgnoreNextOnResumeEventIfNoNewIntent();
  EXPECT_EQ(resume(), "always ");
  EXPECT_EQ(resume(), "resume always ");

  A::PushIgnoreNextOnResumeEventIfNoNewIntent();
  // A new intent cancels the pending push, so this resume is not ignored.
  sendMessage("ActivityManager", "onNewIntent", "extras");
  EXPECT_EQ(resume(), "intent resume always ");

  A::PushIgnoreNextOnResumeEventIfNoNewIntent();
  A::PopIgnoreNextOnResumeEventIfNoNewIntent();
  EXPECT_EQ(resume(), "always ") << "the pop has not taken effect";
  // A pop needs frames to take effect, hence these steps before the counting starts anew.
  game.step(3);
  A::PushIgnoreNextOnResumeEventIfNoNewIntent();
  A::PushIgnoreNextOnResumeEventIfNoNewIntent();
  A::PopIgnoreNextOnResumeEventIfNoNewIntent();
  game.step(3);
  // Two pushes and one pop leave one push open. Of the two pops that follow, one has nothing left
  // to take back.
  EXPECT_TRUE(A::IgnoreNextOnResumeEventIfNoNewIntent());
  A::PopIgnoreNextOnResumeEventIfNoNewIntent();
  A::PopIgnoreNextOnResumeEventIfNoNewIntent();
  game.step(3);
  EXPECT_EQ(resume(), "resume always ");

  engine::App::current().setPaused(true);
  engine::App::current().setPaused(false);
  EXPECT_EQ(heard.take(), "resume always ");
}

TEST(ActivityManager, RefusesMessagesThatMakeNoSense) {
  Game game;
  Heard heard;
  struct Case {
    const char *method, *text, *heard;
  };
  // Permission results accept true and false regardless of case and with blanks around, but not 1;
  // focus is lost on an empty text and gained on "1".
  for (const Case& c :
       {Case{"onRequestPermissionsResult", " TRUE ", "yes "},
        Case{"onRequestPermissionsResult", "False", "no "}, Case{"onRequestPermissionsResult", "1", ""},
        Case{"onTrimMemory", "15", "15 "}, Case{"onTrimMemory", "much", ""}, Case{"onTrimMemory", "", ""},
        Case{"onWindowFocusChanged", "", "blur "}, Case{"onWindowFocusChanged", "1", "focus "},
        Case{"onNothing", "", ""}}) {
    SCOPED_TRACE(std::string(c.method) + " " + c.text);
    game.log.clear();
    sendMessage("ActivityManager", c.method, c.text);
    game.step();
    EXPECT_EQ(heard.take(), c.heard);
    // A refused message leaves exactly one line in the log, an accepted one none. The log is
    // cleared for each case because one game serves them all.
    EXPECT_EQ(game.log.size(), *c.heard ? 0u : 1u);
  }
  game.focus(false);
  game.step();
  EXPECT_EQ(heard.take(), "blur ");
  ActivityAndroid::requestPermissions({"camera"}, 7);
  game.step();
  EXPECT_EQ(heard.take(), "yes ");
  EXPECT_TRUE(ActivityAndroid::checkSelfPermission("camera"));
}

}  // namespace DeviceTests
