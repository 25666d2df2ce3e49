#pragma once

#include "engine/canvas/Image.h"
#include "engine/canvas/Layout.h"
#include "engine/render/Renderer.h"
#include "foundation/lifecycle/LifecycleBroadcasting.h"
#include "play/stages/KingInGame.h"

// How the king gets from his own scene into the interface of the level: through one picture.
namespace DunmereGameBoard {

// Takes the picture, in which all copies of the king's scene share.
class KingRenderTextureCamera final : public Component {
 public:
  void fields(engine::Fields& f) override { f("size", size), f("camera", camera); }
  void enabledChanged(bool on) override;
  void late() override;
  engine::Camera* Camera() const { return camera.get(); }

  static const std::shared_ptr<engine::Texture>& RenderTexture() { return renderTexture_; }
  static void SetRenderTexture(std::shared_ptr<engine::Texture> texture);
  static void ResetInstance() {
    renderTexture_ = nullptr;
    inUse_ = 0;
  }
  static inline engine::Event<> RenderTextureChanged;

  std::int32_t size = 512;  // pixels
  Ref<engine::Camera> camera;

 private:
  static inline std::shared_ptr<engine::Texture> renderTexture_;
  static inline int inUse_ = 0;
};

// Shows it.
class KingRenderTextureImage final : public Component {
 public:
  void fields(engine::Fields& f) override { f("rawImage", rawImage); }
  void enabledChanged(bool on) override;
  engine::RectPlace* RectTransform() const { return object()->rect(); }
  static bool IsAnyShown() { return shown_ > 0; }
  static void ResetInstance() { shown_ = 0; }
  Ref<engine::RawImage> rawImage;

 private:
  void Show();
  static inline int shown_ = 0;
  engine::ScopedToken changed_;
};

// The least width that a row leaves free for him, as long as he is there.
class RoomForTheKing final : public Component {
 public:
  void fields(engine::Fields& f) override { f("with", with), f("without", without); }
  void frame() override;
  float with = 0, without = 0;
};

class IKingRenderTextureImageController {
 public:
  virtual KingRenderTextureImage* Component() const = 0;  // none while no level shows him

 protected:
  ~IKingRenderTextureImageController() = default;
};
class KingRenderTextureImageController final : public ComponentLifecycleHandler<KingRenderTextureImage>,
                                               public IKingRenderTextureImageController {
 public:
  KingRenderTextureImageController() : ComponentLifecycleHandler(InitializationTiming::Creation) {}
  void InitializeComponent(KingRenderTextureImage* component) override { component_ = component; }
  KingRenderTextureImage* Component() const override { return component_.get(); }

 private:
  Ref<KingRenderTextureImage> component_;
};

class KingInGameLogicController final : public ComponentLifecycleHandler<KingInGameLogic>,
                                        public IKingInGameLogicController {
 public:
  explicit KingInGameLogicController(IKingRenderTextureImageController* image)
      : ComponentLifecycleHandler(InitializationTiming::Creation), image_(*image) {}
  void InitializeComponent(KingInGameLogic* king) override { king_ = king; }

  Vec3 GetAnimationPosition(std::string_view key) override;
  void SetBusy(KingBusyReason reason) override;
  Step PlayAnimation(std::string clip, KingBusyReason reason) override;
  void ClearBusy(const KingBusyReason& reason) override;
  bool IsKingBusy() override { return !king_ || king_->Busyness.IsBusy(); }

 private:
  IKingRenderTextureImageController& image_;
  Ref<KingInGameLogic> king_;
};

// What the picture of his outline is made from; nothing of it happens in the game.
class KingMaskReferenceTextureCreator final : public Component {
 public:
  void fields(engine::Fields& f) override {
    f("renderCamera", RenderCamera), f("maskRenderer", MaskRenderer), f("outputFolder", OutputFolder);
  }
  Ref<engine::Camera> RenderCamera;
  Ref<engine::Renderer> MaskRenderer;
  std::string OutputFolder;
};

}  // namespace DunmereGameBoard
