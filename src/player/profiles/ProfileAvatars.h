/*
 * Declares the built-in faces and frames, the containers that hold them, and the layers through
 * which the rest of the game reaches them. Containers own the entries; everything above them
 * passes on pointers or references to those same entries, so a container must outlive whatever was
 * read from it. The assets factory is the one way to the containers, and the sprite side asks it
 * for readiness at each call. Beside this runs a chain of events that tells which frames the
 * player has earned. The builder ties it together, and the last namespace supplies a factory that
 * reads the containers from asset models.
 */
#pragma once

#include <string>
#include <vector>

#include "engine/render/Texture.h"
#include "engine/resources/Asset.h"
#include "engine/scene/Object.h"
#include "foundation/lifecycle/LifecycleBroadcasting.h"
#include "player/profiles/UserImages.h"

// The faces and frames that are built into the game.
namespace QuellarModules::ProfileAvatars {

class IAvatarSprite {
 public:
  virtual ~IAvatarSprite() = default;
  virtual const std::string& Id() const = 0;
};
// The base is virtual, so that a class which takes on several of these interfaces still has a
// single IAvatarSprite in it and converts to it without ambiguity.
class IAvatarSpriteForCanvasUI : public virtual IAvatarSprite {
 public:
  virtual const engine::Asset<engine::Sprite>& Sprite() const = 0;
};
class IAvatarBackgroundSprite {
 public:
  virtual ~IAvatarBackgroundSprite() = default;
  virtual const std::string& Id() const = 0;
};
class IAvatarBackgroundSpriteForCanvasUI : public virtual IAvatarBackgroundSprite {
 public:
  virtual const engine::Asset<engine::Sprite>& BackgroundSprite() const = 0;
};
// One entry serves both as a face and as a background, which is why casts from it to any of the
// four sprite interfaces succeed.
struct AvatarSprite final : IAvatarSpriteForCanvasUI, IAvatarBackgroundSpriteForCanvasUI {
  // A member takes part in whatever walks the fields only if it is listed here, under the name
  // given in the string.
  void fields(Fields& f) {
    f("id", id), f("sprite", sprite), f("backgroundSprite", backgroundSprite);
    f("isSelectableByPlayer", isSelectableByPlayer);
  }
  // This one override answers for both base interfaces, as each declares the same Id().
  const std::string& Id() const override { return id; }
  const engine::Asset<engine::Sprite>& Sprite() const override { return sprite; }
  const engine::Asset<engine::Sprite>& BackgroundSprite() const override { return backgroundSprite; }
  std::string id;
  engine::Asset<engine::Sprite> sprite, backgroundSprite;
  // Governs only whether the sprite is listed for choosing. Find still returns it by id, so a face
  // that can't be picked can still be shown.
  bool isSelectableByPlayer = false;
};
struct DummyAvatarSprite final : IAvatarSprite {
  const std::string& Id() const override {
    // Static, because the caller gets a reference that has to outlive the call.
    static const std::string none;
    return none;
  }
};

class IAvatarSpriteContainer {
 public:
  virtual ~IAvatarSpriteContainer() = default;
  virtual const AvatarSprite& Default() const = 0;
  // The first of that id, whether players may choose it or not; null for none.
  virtual const AvatarSprite* Find(const std::string& id) const = 0;
  virtual std::vector<const AvatarSprite*> Selectable() const = 0;
  // The default first, then what players may choose.
  template <class T>
  std::vector<const T*> GetAllAvatarSpritesAs() const {
    // With default d and a list of a (selectable) and b (not), the result is d, a. The default's
    // own isSelectableByPlayer is not looked at, and a default that also stands in the list as
    // selectable comes up twice.
    std::vector<const T*> all;
    auto add = [&all](const AvatarSprite* one) {
      // Entries that are not a T are left out silently, so the result may be shorter than the list
      // and can even be empty.
      if (auto* as = dynamic_cast<const T*>(one)) all.push_back(as);
    };
    add(&Default());
    for (const AvatarSprite* one : Selectable()) add(one);
    return all;
  }
  // The default for an id that isn't there.
  template <class T>
  const T* GetAvatarSpriteAs(const std::string& id) const {
    const AvatarSprite* found = Find(id);
    // Null comes back only when the chosen entry is not a T. A found entry of the wrong type does
    // not lead on to the default.
    return dynamic_cast<const T*>(found ? found : &Default());
  }
  // Takes the same path, since face and background live in one entry under one id; T decides which
  // side of it the caller sees.
  template <class T>
  const T* GetAvatarBackgroundSpriteAs(const std::string& id) const {
    return GetAvatarSpriteAs<T>(id);
  }
};
class AvatarSpriteContainer final : public IAvatarSpriteContainer {
 public:
  void fields(Fields& f) { f("defaultAvatarSprite", defaultAvatarSprite), f("avatarSprites", avatarSprites); }
  const AvatarSprite& Default() const override { return defaultAvatarSprite; }
  const AvatarSprite* Find(const std::string& id) const override;
  std::vector<const AvatarSprite*> Selectable() const override;
  AvatarSprite defaultAvatarSprite;
  // Find and Selectable give out addresses of these elements, so the vector must not grow or
  // shrink while anyone holds them.
  std::vector<AvatarSprite> avatarSprites;
};

class IAvatarFrame {
 public:
  virtual ~IAvatarFrame() = default;
  virtual const std::string& Id() const = 0;
};
struct AvatarFrame final : IAvatarFrame {
  void fields(Fields& f) { f("id", id), f("frameObject", frameObject); }
  const std::string& Id() const override { return id; }
  std::string id;
  engine::Asset<engine::Object> frameObject;
};
// Gives out references, not pointers, so there is no way to say "none": every implementation needs
// a default frame to fall back on.
class IAvatarFrameContainer {
 public:
  virtual ~IAvatarFrameContainer() = default;
  virtual const AvatarFrame& GetAvatarFrame(const std::string& id) const = 0;  // the default for any other
  virtual const AvatarFrame& GetDefaultAvatarFrame() const = 0;
  virtual const std::vector<AvatarFrame>& GetAllAvatarFrames() const = 0;  // without the default
};
class AvatarFrameContainer final : public IAvatarFrameContainer {
 public:
  void fields(Fields& f) { f("defaultAvatarFrame", defaultAvatarFrame), f("avatarFrames", avatarFrames); }
  const AvatarFrame& GetAvatarFrame(const std::string& id) const override;
  const AvatarFrame& GetDefaultAvatarFrame() const override { return defaultAvatarFrame; }
  const std::vector<AvatarFrame>& GetAllAvatarFrames() const override { return avatarFrames; }
  AvatarFrame defaultAvatarFrame;
  std::vector<AvatarFrame> avatarFrames;
};

class IProfileAvatarAssetsFactory {
 public:
  virtual ~IProfileAvatarAssetsFactory() = default;
  // Has to be asked before the sprite container is used; AvatarSpriteProvider turns a "no" into
  // null or an empty list.
  virtual bool AreAssetsReady() const = 0;
  virtual IAvatarSpriteContainer* GetAvatarSpriteContainer() const = 0;
  virtual IAvatarFrameContainer* GetAvatarFrameContainer() const = 0;
};

class IAvatarSpriteProvider {
 public:
  virtual ~IAvatarSpriteProvider() = default;
  virtual const IAvatarSprite* GetAvatarSprite(const std::string& id) const = 0;
  virtual std::vector<const IAvatarSprite*> GetAllAvatarSprites() const = 0;
};
// Keeps no container of its own but fetches it from the factory at each call, so it picks up the
// assets as soon as they are ready.
class AvatarSpriteProvider final : public IAvatarSpriteProvider {
 public:
  explicit AvatarSpriteProvider(const IProfileAvatarAssetsFactory& assets) : assets_(assets) {}
  const IAvatarSprite* GetAvatarSprite(const std::string& id) const override;
  std::vector<const IAvatarSprite*> GetAllAvatarSprites() const override;

 private:
  const IProfileAvatarAssetsFactory& assets_;
};
class IAvatarFrameProvider {
 public:
  virtual ~IAvatarFrameProvider() = default;
  virtual const AvatarFrame& GetAvatarFrame(const std::string& id) const = 0;
  virtual const AvatarFrame& GetDefaultAvatarFrame() const = 0;
  virtual const std::vector<AvatarFrame>& GetAllAvatarFrames() const = 0;
};
// Unlike the sprite provider this does not ask AreAssetsReady, since a reference leaves no room
// for "not yet". The frame container must be there before the first call.
class AvatarFrameProvider final : public IAvatarFrameProvider {
 public:
  explicit AvatarFrameProvider(const IProfileAvatarAssetsFactory& assets) : assets_(assets) {}
  const AvatarFrame& GetAvatarFrame(const std::string& id) const override {
    return assets_.GetAvatarFrameContainer()->GetAvatarFrame(id);
  }
  const AvatarFrame& GetDefaultAvatarFrame() const override {
    return assets_.GetAvatarFrameContainer()->GetDefaultAvatarFrame();
  }
  const std::vector<AvatarFrame>& GetAllAvatarFrames() const override {
    return assets_.GetAvatarFrameContainer()->GetAllAvatarFrames();
  }

 private:
  const IProfileAvatarAssetsFactory& assets_;
};

class IProfileAvatars {
 public:
  virtual ~IProfileAvatars() = default;
  virtual std::vector<const IAvatarSprite*> GetAllAvatarSprites() const = 0;
  virtual std::vector<const IAvatarFrame*> GetAllAvatarFrames() const = 0;
};
// Joins both providers into the one list source that choosers use. Frames arrive as the narrow
// IAvatarFrame, which shows the id but not the frame object.
class ProfileAvatars final : public IProfileAvatars {
 public:
  ProfileAvatars(const IAvatarSpriteProvider& sprites, const IAvatarFrameProvider& frames)
      : sprites_(sprites), frames_(frames) {}
  std::vector<const IAvatarSprite*> GetAllAvatarSprites() const override {
    return sprites_.GetAllAvatarSprites();
  }
  std::vector<const IAvatarFrame*> GetAllAvatarFrames() const override;

 private:
  const IAvatarSpriteProvider& sprites_;
  const IAvatarFrameProvider& frames_;
};

// Brings faces and frames of the type "game" into images.
class ProfileAvatarProvider final : public UserImages::IUserImageProvider,
                                    public UserImages::IUserImageFrameProvider {
 public:
  ProfileAvatarProvider(const IAvatarSpriteProvider& sprites, const IAvatarFrameProvider& frames)
      : sprites_(sprites), frames_(frames) {}
  // Both interfaces are answered by this one type name, by which an image says that its face or
  // frame is built in.
  std::string Type() const override { return "game"; }
  Step UpdateUserImage(std::string id, UserImages::IUserImageWidget* widget) override;
  bool SupportsFrame(const std::string&) const override { return true; }  // the default at the least
  void UpdateUserImageFrame(const std::string& frameId, UserImages::IUserImageWidget& widget) override;

 private:
  const IAvatarSpriteProvider& sprites_;
  const IAvatarFrameProvider& frames_;
};

// --- frames that must be earned; the game asks for none yet -----------------------------------------------

class IAvatarFrameRequirement {
 public:
  virtual ~IAvatarFrameRequirement() = default;
  virtual const std::string& FrameID() const = 0;
  virtual bool IsRequirementMet() const = 0;
  // Raise it after IsRequirementMet gives the new answer: the repository compares the two and
  // drops an event that disagrees with the total.
  engine::Event<const std::string&, bool> AvatarFrameRequirementChanged;  // (frame, met)
};
class IAvatarFrameRequirementRepository {
 public:
  virtual ~IAvatarFrameRequirementRepository() = default;
  // Takes no ownership; the requirement must live as long as the repository can be asked.
  virtual void AddFrameRequirement(IAvatarFrameRequirement* requirement) = 0;
  virtual bool HasRequirement(const std::string& id) const = 0;
  virtual bool IsRequirementMet(const std::string& id) const = 0;
  // Speaks for the frame as a whole, not for a single requirement, so "true" is raised only when
  // all of its requirements are met.
  engine::Event<const std::string&, bool> AvatarFrameRequirementChanged;
};
class AvatarFrameRequirementRepository final : public IAvatarFrameRequirementRepository {
 public:
  void AddFrameRequirement(IAvatarFrameRequirement* requirement) override;
  bool HasRequirement(const std::string& id) const override;
  bool IsRequirementMet(const std::string& id) const override;

 private:
  // Several may name the same frame. Nothing filters out duplicates, so adding one twice would
  // also pass on its events twice.
  std::vector<IAvatarFrameRequirement*> requirements_;
};
class IAvatarFrameAccessibility {
 public:
  virtual ~IAvatarFrameAccessibility() = default;
  engine::Event<const std::string&, bool> AvatarFrameAccessibilityChanged;  // (frame, accessible)
  virtual bool IsAvatarFrameAccessible(const std::string& avatarFrameId) const = 0;
};
class AvatarFrameAccessibility final : public IAvatarFrameAccessibility {
 public:
  AvatarFrameAccessibility(IAvatarFrameRequirementRepository& requirements, const IProfileAvatars& avatars);
  bool IsAvatarFrameAccessible(const std::string& id) const override {
    // A frame without requirements is open to all. The first test keeps this so even for a
    // repository that answers IsRequirementMet differently for unknown ids.
    return !requirements_.HasRequirement(id) || requirements_.IsRequirementMet(id);
  }

 private:
  // The avatars are not kept beside it, as only the handler added in the constructor needs them.
  IAvatarFrameRequirementRepository& requirements_;
};

// Components that show faces by themselves are given the container when they wake.
class IInjectAvatarSpriteContainer {
 public:
  virtual void InjectAvatarSpriteContainer(const IAvatarSpriteContainer* container) = 0;

 protected:
  // Protected and not virtual, so nobody can delete a component through this interface.
  ~IInjectAvatarSpriteContainer() = default;
};
class AvatarSpriteContainerLifecycleHandler final
    : public ComponentLifecycleHandler<IInjectAvatarSpriteContainer> {
 public:
  explicit AvatarSpriteContainerLifecycleHandler(const IProfileAvatarAssetsFactory& assets)
      : ComponentLifecycleHandler(InitializationTiming::Creation), assets_(assets) {}
  void InitializeComponent(IInjectAvatarSpriteContainer* component) override {
    // If the assets are not ready the component gets no call at all, and so must manage without a
    // container.
    if (assets_.AreAssetsReady()) component->InjectAvatarSpriteContainer(assets_.GetAvatarSpriteContainer());
  }

 private:
  const IProfileAvatarAssetsFactory& assets_;
};

struct ProfileAvatarsSystem {
  std::shared_ptr<void> parts;  // owns the rest
  // This and the next two point into parts; dropping parts leaves them dangling.
  IProfileAvatars* profileAvatars;
  IAvatarFrameRequirementRepository* avatarFrameRequirementRepository;
  IAvatarFrameAccessibility* avatarFrameAccessibility;
};
struct ProfileAvatarsSystemBuilder {
  // The factory is not taken over. The parts keep references to it, so it must outlive the
  // returned system.
  static ProfileAvatarsSystem Build(IProfileAvatarAssetsFactory* avatarAssetsFactory,
                                    UserImages::IUserImageProviderRegistry* images,
                                    UserImages::IUserImageFrameProviderRegistry* frames);
};

}  // namespace QuellarModules::ProfileAvatars

namespace Larkspire::ClientProfileAvatars {

class ProfileAvatarAssetsFactory final : public QuellarModules::ProfileAvatars::IProfileAvatarAssetsFactory {
 public:
  // Constant, because the containers are fetched on demand by the getters and there is no loading
  // stage to wait for.
  bool AreAssetsReady() const override { return true; }
  QuellarModules::ProfileAvatars::IAvatarSpriteContainer* GetAvatarSpriteContainer() const override;
  QuellarModules::ProfileAvatars::IAvatarFrameContainer* GetAvatarFrameContainer() const override;
};
struct ClientProfileAvatarsSystem {
  // Held by pointer, so the factory keeps its address when this struct is moved and references to
  // it stay good.
  std::unique_ptr<QuellarModules::ProfileAvatars::IProfileAvatarAssetsFactory> profileAvatarAssetsFactory;
};
struct ClientProfileAvatarsSystemBuilder {
  static ClientProfileAvatarsSystem Build() { return {std::make_unique<ProfileAvatarAssetsFactory>()}; }
};

}  // namespace Larkspire::ClientProfileAvatars
