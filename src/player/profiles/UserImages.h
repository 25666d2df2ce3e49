/*
 * Connects widgets that show a player's picture with the providers that can fill them. The updater
 * works through the repository, which maps each widget to one controller and has a factory for
 * making them; the factory hands the same two registries to every controller it makes. A
 * controller holds its widget and a fiber, so an update can take time and be ended. The parts
 * refer to each other by plain references and pointers, so the registries, the factory and the
 * repository must outlive whatever was built on them. Providers have to be registered before an
 * update can find them.
 */
#pragma once

#include <map>
#include <memory>
#include <string>
#include <vector>

#include "engine/scene/Object.h"
#include "foundation/fibers/Fiber.h"

namespace engine {
class Texture;
}
namespace QuellarModules::ProfileAvatars {
class IAvatarSprite;
}

// A player's picture on the screen, wherever it comes from.
namespace QuellarModules::UserImages {

class IUserImageWidget {
 public:
  virtual engine::Object* gameObject() const = 0;
  virtual void UseDefaultBackgroundImage() = 0;
  virtual void UseDefaultHighlightBackgroundImage() = 0;
  virtual void UseAvatarSpecificBackgroundImage() = 0;
  virtual void ShowSprite(const ProfileAvatars::IAvatarSprite& avatarSprite) = 0;
  virtual void ShowTexture(std::shared_ptr<engine::Texture> texture) = 0;
  virtual void ShowFrame(engine::Object* frame) = 0;
  virtual void ShowSelectedFrame() = 0;
  virtual void HideSelectedFrame() = 0;
  virtual void ShowDefaultFrame() = 0;
  virtual void HideDefaultFrame() = 0;
  virtual void ShowLoading() = 0;
  virtual void ShowDefault() = 0;

 protected:
  // Protected and not virtual, so nobody can delete a widget through this interface: the widget
  // pointers handed around here carry no ownership.
  ~IUserImageWidget() = default;
};

struct UserImageUpdateParameters {
  std::string ImageType, ImageId, ImageFrameId;
};

// UpdateUserImage takes its id by value because the step may be suspended for long after the
// caller's string is gone. The widget is a bare pointer, so the step must not run on once the
// widget has been destroyed.
class IUserImageProvider {
 public:
  virtual ~IUserImageProvider() = default;
  virtual std::string Type() const = 0;
  // Cut off when the widget is destroyed.
  virtual Step UpdateUserImage(std::string id, IUserImageWidget* widget) = 0;
};
// A frame is set by a plain call and not by a step, so there is nothing to wait for or cut off.
// SupportsFrame lets one provider answer for many ids, where an image provider has the one name
// that Type returns.
class IUserImageFrameProvider {
 public:
  virtual ~IUserImageFrameProvider() = default;
  virtual bool SupportsFrame(const std::string& frameId) const = 0;
  virtual void UpdateUserImageFrame(const std::string& frameId, IUserImageWidget& widget) = 0;
};

// The first that was registered among those that fit; null for none.
class IUserImageProviderRegistry {
 public:
  virtual ~IUserImageProviderRegistry() = default;
  virtual void Register(IUserImageProvider* provider) = 0;
  virtual IUserImageProvider* GetProvider(const std::string& providerType) const = 0;
};
class IUserImageFrameProviderRegistry {
 public:
  virtual ~IUserImageFrameProviderRegistry() = default;
  virtual void Register(IUserImageFrameProvider* provider) = 0;
  virtual IUserImageFrameProvider* GetProvider(const std::string& frameId) const = 0;
};
class UserImageProviderRegistry final : public IUserImageProviderRegistry {
 public:
  // Appending keeps the order of registration, on which the rule of the first fit rests: of two
  // providers with the same type, the one added earlier wins.
  void Register(IUserImageProvider* provider) override { providers_.push_back(provider); }
  IUserImageProvider* GetProvider(const std::string& providerType) const override;

 private:
  // Not owned; a provider must stay alive as long as the registry can hand it out.
  std::vector<IUserImageProvider*> providers_;
};
class UserImageFrameProviderRegistry final : public IUserImageFrameProviderRegistry {
 public:
  void Register(IUserImageFrameProvider* provider) override { providers_.push_back(provider); }
  IUserImageFrameProvider* GetProvider(const std::string& frameId) const override;

 private:
  std::vector<IUserImageFrameProvider*> providers_;
};

// One picture on the screen; a newer update cuts off an older one.
class IUserImageWidgetController {
 public:
  virtual ~IUserImageWidgetController() = default;
  virtual void Update(const UserImageUpdateParameters& parameters) = 0;
  virtual void CancelUpdate() = 0;
};
class UserImageWidgetController final : public IUserImageWidgetController {
 public:
  UserImageWidgetController(const IUserImageProviderRegistry& images,
                            const IUserImageFrameProviderRegistry& frames, IUserImageWidget* widget);
  // Ends a running update together with the controller, so that its fiber doesn't go on working
  // for a controller that is gone.
  ~UserImageWidgetController() override { CancelUpdate(); }
  void Update(const UserImageUpdateParameters& parameters) override;
  void CancelUpdate() override { Fiber::TerminateIfAble(fiber_); }

 private:
  const IUserImageProviderRegistry& images_;
  const IUserImageFrameProviderRegistry& frames_;
  IUserImageWidget* widget_;
  engine::Ref<engine::Object> object_;  // of the widget
  // Made with the controller, so CancelUpdate has a fiber to pass on even if Update was not called
  // before.
  std::shared_ptr<Fiber> fiber_ = Fiber::Create();
};
class IUserImageWidgetControllerFactory {
 public:
  virtual ~IUserImageWidgetControllerFactory() = default;
  virtual std::shared_ptr<IUserImageWidgetController> CreateUserImageWidgetController(
      IUserImageWidget* widget) = 0;
};
class UserImageWidgetControllerFactory final : public IUserImageWidgetControllerFactory {
 public:
  UserImageWidgetControllerFactory(const IUserImageProviderRegistry& images,
                                   const IUserImageFrameProviderRegistry& frames)
      : images_(images), frames_(frames) {}
  // Makes a new controller on each call and keeps no record of it. Two calls for one widget give
  // two controllers that can't cut off each other's updates; keeping one per widget is the task of
  // the repository.
  std::shared_ptr<IUserImageWidgetController> CreateUserImageWidgetController(
      IUserImageWidget* widget) override {
    return std::make_shared<UserImageWidgetController>(images_, frames_, widget);
  }

 private:
  const IUserImageProviderRegistry& images_;
  const IUserImageFrameProviderRegistry& frames_;
};
class IUserImageWidgetControllerRepository {
 public:
  virtual ~IUserImageWidgetControllerRepository() = default;
  // The reference points to an object that the repository holds, so don't keep it beyond
  // RemoveController for the same widget.
  virtual IUserImageWidgetController& CreateController(IUserImageWidget* widget) = 0;
  virtual IUserImageWidgetController* GetController(IUserImageWidget* widget) const = 0;  // null for none
  virtual void RemoveController(IUserImageWidget* widget) = 0;
};
class UserImageWidgetControllerRepository final : public IUserImageWidgetControllerRepository {
 public:
  explicit UserImageWidgetControllerRepository(IUserImageWidgetControllerFactory& factory)
      : factory_(factory) {}
  IUserImageWidgetController& CreateController(IUserImageWidget* widget) override;
  IUserImageWidgetController* GetController(IUserImageWidget* widget) const override;
  // An unknown widget is simply ignored. Otherwise the map's share in the controller is dropped,
  // and if it was the last one, the controller's destructor ends the running update. The pointer
  // serves only as a key and is not followed.
  void RemoveController(IUserImageWidget* widget) override { controllers_.erase(widget); }

 private:
  IUserImageWidgetControllerFactory& factory_;
  // Keyed by address, so an entry must go when its widget does: a new widget at the same address
  // would otherwise be taken for the old one.
  std::map<IUserImageWidget*, std::shared_ptr<IUserImageWidgetController>> controllers_;
};

class IUserImagesUpdater {
 public:
  virtual ~IUserImagesUpdater() = default;
  virtual void UpdateUserImageWidget(const UserImageUpdateParameters& parameters,
                                     IUserImageWidget* widget) = 0;
  virtual void NotifyUserImageWidgetRemoved(IUserImageWidget* widget) = 0;
};
class UserImagesUpdater final : public IUserImagesUpdater {
 public:
  explicit UserImagesUpdater(IUserImageWidgetControllerRepository& controllers) : controllers_(controllers) {}
  void UpdateUserImageWidget(const UserImageUpdateParameters& parameters, IUserImageWidget* widget) override;
  void NotifyUserImageWidgetRemoved(IUserImageWidget* widget) override;

 private:
  IUserImageWidgetControllerRepository& controllers_;
};

struct UserImagesSystem {
  // A shared_ptr to void still remembers how to destroy what it was made from, so the concrete
  // type needn't be named here. The pointers below stay valid as long as some copy of this one
  // lives.
  std::shared_ptr<void> parts;  // owns the rest
  IUserImagesUpdater* userImagesUpdater;
  IUserImageProviderRegistry* userImageProviderRegistry;
  IUserImageFrameProviderRegistry* userImageFrameProviderRegistry;
  IUserImageWidgetControllerFactory* userImageWidgetControllerFactory;
};
struct UserImagesSystemBuilder {
  static UserImagesSystem Build();
};

}  // namespace QuellarModules::UserImages
