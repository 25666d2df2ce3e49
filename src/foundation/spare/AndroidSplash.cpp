/*
 * Shows a picture from the installed Android package while the game gets ready, with the screen's
 * orientation held. Show() sets phone().heldAt, has Create() build a camera and a sprite, scales
 * them with Fit() and removes them after ready() has run. From then on the handler added by
 * Initialize() keeps heldAt in line with the phone's rotation setting.
 */
#include "foundation/spare/AndroidSplash.h"

#include <fmt/format.h>

#include "engine/core/App.h"
#include "engine/device/Phone.h"
#include "foundation/device/ActivityManager.h"
#include "foundation/device/DeviceUtilsAndroid.h"
#include "foundation/logging/Logger.h"
#include "foundation/runtime/Platform.h"

namespace QuellarModules::Foundation {

using engine::device::phone;
using Orientation = AndroidRotationLockHelper::Orientation;

std::string_view AndroidDensity::QualifierOf(std::int32_t dpi) {
  // Must run from sharpest to coarsest, as the first threshold reached wins: 300 dpi misses 560
  // and 340, reaches 260 and gives xhdpi.
  constexpr std::pair<std::int32_t, std::string_view> all[] = {
      {DENSITY_DPI_XXXHIGH, DENSITY_QUALIFIER_XXXHIGH}, {DENSITY_DPI_XXHIGH, DENSITY_QUALIFIER_XXHIGH},
      {DENSITY_DPI_XHIGH, DENSITY_QUALIFIER_XHIGH},     {DENSITY_DPI_HIGH, DENSITY_QUALIFIER_HIGH},
      {DENSITY_DPI_MEDIUM, DENSITY_QUALIFIER_MEDIUM},
  };
  for (const auto& [from, qualifier] : all)
    if (dpi >= from) return qualifier;
  return DENSITY_QUALIFIER_LOW;
}

// --- rotation ---------------------------------------------------------------------------------------------

Orientation AndroidRotationLockHelper::GetScreenOrientation(Orientation otherwise, bool useAccelerometer) {
  // Indexed by the rotation in quarter turns, in the order of DeviceRotation: 1 gives
  // LandscapeLeft.
  constexpr Orientation turned[] = {Orientation::Portrait, Orientation::LandscapeLeft,
                                    Orientation::PortraitUpsideDown, Orientation::LandscapeRight};
  const auto notFound = static_cast<std::int32_t>(DeviceRotation::NotFound);
  const std::int32_t rotation =
      useAccelerometer ? DeviceUtilsAndroid::getRotation() : DeviceUtilsAndroid::getUserRotation(notFound);
  // The range is checked before turned is indexed, since NotFound is 4 and the table ends at 3. An
  // orientation that the game doesn't turn to also falls back.
  if (rotation < 0 || rotation >= notFound || !phone().turnsTo.contains(turned[rotation])) return otherwise;
  return turned[rotation];
}

void AndroidRotationLockHelper::Initialize() {
  // Runs when focus is lost as well as gained, and reads the setting afresh, since the player may
  // have changed it in between.
  ActivityManager::onWindowFocusChangedEvent().add([](bool) {
    if (DeviceUtilsAndroid::getAccelerometerRotation())
      phone().heldAt.reset();
    else
      phone().heldAt = GetScreenOrientation(engine::device::facts().orientation(), false);
  });
}

// --- the picture ------------------------------------------------------------------------------------------

TYPE(AndroidSplash)

std::string AndroidSplash::PicturePath() {
  // The part before the exclamation mark is the package, the rest a path within it. At 320 dpi the
  // folder is mipmap-xhdpi.
  return fmt::format("{}!/res/mipmap-{}/splash.png", phone().packagePath,
                     AndroidDensity::QualifierOf(DeviceUtilsAndroid::getDensityDpi()));
}

AndroidSplash* AndroidSplash::Create(engine::Color backgroundColor) {
  auto* splash = Object::create("AndroidSplash")->add<AndroidSplash>();
  auto* camera = Object::create("SplashScreen", splash->place())->add<engine::Camera>();
  camera->clear = engine::Camera::Clear::Color;
  camera->clearColor = backgroundColor;
  auto* picture = Object::create("Texture", camera->place())->add<engine::SpriteRenderer>();
  picture->place()->setPosition({0, 0, 10});
  splash->splashScreenCamera_ = camera;
  splash->spriteRenderer_ = picture;

  constexpr QuellarLogging::LogCategory category{"AndroidSplash"};
  const std::string path = PicturePath();
  QuellarLogging::Log::Info(category, [&] { return path; });
  try {
    splash->texture_ = TextureLoader().LoadTexture(path);
  } catch (const engine::Error& failure) {  // then the colour stands alone
    QuellarLogging::Log::Error(category, [&] { return failure.what(); });
    // texture_ stays empty, which Fit() takes as nothing to scale.
    return splash;
  }
  // The sprite borrows the texture, and the renderer below borrows the sprite. Both owners are
  // members of the splash, so it has to live as long as the picture is drawn.
  splash->sprite_.texture = splash->texture_.get();
  splash->sprite_.rect = {0, 0, static_cast<float>(splash->texture_->width()),
                          static_cast<float>(splash->texture_->height())};
  splash->sprite_.pixelsPerUnit = 100;
  picture->sprite = &splash->sprite_;
  return splash;
}

// Covers the screen. While the phone turns, its size may still be that from before.
void AndroidSplash::Fit() {
  if (!texture_) return;
  auto width = static_cast<float>(engine::App::current().width());
  auto height = static_cast<float>(engine::App::current().height());
  const Orientation now = phone().heldAt.value_or(engine::device::facts().orientation());
  const bool upright = now == Orientation::Portrait || now == Orientation::PortraitUpsideDown;
  // Swaps when the size contradicts the orientation: upright with 1920 by 1080 becomes 1080 by
  // 1920.
  if (upright == width > height) std::swap(width, height);
  // The camera's size is half the height it sees.
  const float seen = 2 * splashScreenCamera_->size;
  const engine::Vec2 picture = sprite_.size();
  // The larger ratio covers both directions. At 1080 by 1920 with 10 units seen, a picture of 4 by
  // 8 needs 1.406 for the width and 1.25 for the height; 1.406 wins and the top and bottom
  // overhang.
  spriteRenderer_->place()->setScale(std::max(width * seen / height / picture.x, seen / picture.y));
}

Step AndroidSplash::Show(engine::Color backgroundColor, std::function<void()> ready) {
  // Read once, so that the hold is lifted below by the same answer it was set with.
  const bool turns = DeviceUtilsAndroid::getAccelerometerRotation();
  phone().heldAt =
      AndroidRotationLockHelper::GetScreenOrientation(engine::device::facts().orientation(), turns);
  const Ref<AndroidSplash> splash = Create(backgroundColor);
  splash->Fit();
  // Gives the picture time to reach the screen before ready() runs.
  co_yield nullptr;
  co_yield nullptr;
  co_yield nullptr;
  ready();
  co_yield nullptr;
  // With rotation locked, the hold stays in place.
  if (turns) phone().heldAt.reset();
  // Added last, so that a focus change during the splash can't lift the hold.
  AndroidRotationLockHelper::Initialize();
  // The splash may have gone during the steps above.
  if (splash) engine::destroy(splash->object());
}

}  // namespace QuellarModules::Foundation
