#pragma once

#include <functional>
#include <string>
#include <string_view>

#include "engine/device/Facts.h"
#include "engine/render/Camera.h"
#include "engine/render/SpriteRenderer.h"
#include "foundation/fibers/Step.h"

// What the phone's system shows of the game before the game itself can: a picture in the right sharpness, on
// a screen that doesn't turn meanwhile.
namespace QuellarModules::Foundation {

// How sharp screens are: from how many dots per inch on, and what the system calls it.
struct AndroidDensity {
  static constexpr std::int32_t DENSITY_DPI_LOW = 0, DENSITY_DPI_MEDIUM = 140, DENSITY_DPI_HIGH = 180,
                                DENSITY_DPI_XHIGH = 260, DENSITY_DPI_XXHIGH = 340, DENSITY_DPI_XXXHIGH = 560;
  static constexpr std::string_view DENSITY_QUALIFIER_LOW = "ldpi", DENSITY_QUALIFIER_MEDIUM = "mdpi",
                                    DENSITY_QUALIFIER_HIGH = "hdpi", DENSITY_QUALIFIER_XHIGH = "xhdpi",
                                    DENSITY_QUALIFIER_XXHIGH = "xxhdpi",
                                    DENSITY_QUALIFIER_XXXHIGH = "xxxhdpi";
  static std::string_view QualifierOf(std::int32_t dpi);
};

// A player who has locked the phone's rotation doesn't see the game turn either.
struct AndroidRotationLockHelper {
  using Orientation = engine::device::Orientation;
  enum class DeviceRotation : std::int32_t {
    Rotation_0 = 0,
    Rotation_90 = 1,
    Rotation_180 = 2,
    Rotation_270 = 3,
    NotFound = 4
  };
  static void Initialize();  // from now on, whenever the game comes back to the front
  // As the phone lies, or as its player has locked it; `otherwise` where the game isn't made for that.
  static Orientation GetScreenOrientation(Orientation otherwise, bool useAccelerometer);
};

class AndroidSplash final : public Component {
 public:
  // `ready` is called once the picture has been seen.
  static Step Show(engine::Color backgroundColor, std::function<void()> ready);
  static std::string PicturePath();  // inside the installed package

 private:
  static AndroidSplash* Create(engine::Color backgroundColor);
  void Fit();

  Ref<engine::Camera> splashScreenCamera_;
  Ref<engine::SpriteRenderer> spriteRenderer_;
  std::shared_ptr<engine::Texture> texture_;
  engine::Sprite sprite_;
};

}  // namespace QuellarModules::Foundation
