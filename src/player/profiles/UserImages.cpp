#include "player/profiles/UserImages.h"

#include "foundation/composition/Producer.h"
#include "foundation/fibers/FiberHelper.h"

namespace QuellarModules::UserImages {

BUILDER(UserImagesSystemBuilder)

IUserImageProvider* UserImageProviderRegistry::GetProvider(const std::string& providerType) const {
  for (IUserImageProvider* one : providers)
    if (one->Type() == providerType) return one;
  return nullptr;
}

IUserImageFrameProvider* UserImageFrameProviderRegistry::GetProvider(const std::string& frameId) const {
  for (IUserImageFrameProvider* one : providers)
    if (one->SupportsFrame(frameId)) return one;
  return nullptr;
}

UserImageWidgetController::UserImageWidgetController(const IUserImageProviderRegistry& images,
                                                     const IUserImageFrameProviderRegistry& frames,
                                                     IUserImageWidget* widget)
    : images(images), frames(frames), widget(widget), object_(widget->gameObject()) {}

void UserImageWidgetController::Update(const UserImageUpdateParameters& parameters) {
  if (!object_) return;
  if (IUserImageProvider* provider = images.GetProvider(parameters.ImageType))
    fiber->Start(FiberHelper::RunWhile(provider->UpdateUserImage(parameters.ImageId, widget),
                                       [object = object_] { return bool(object); }));
  else
    widget->ShowDefault();
  if (IUserImageFrameProvider* provider = frames.GetProvider(parameters.ImageFrameId))
    provider->UpdateUserImageFrame(parameters.ImageFrameId, *widget);
}

IUserImageWidgetController& UserImageWidgetControllerRepository::CreateController(IUserImageWidget* widget) {
  return *(controllers[widget] = factory.CreateUserImageWidgetController(widget));
}

IUserImageWidgetController* UserImageWidgetControllerRepository::GetController(
    IUserImageWidget* widget) const {
  auto found = controllers.find(widget);
  return found == controllers.end() ? nullptr : found->second.get();
}

void UserImagesUpdater::UpdateUserImageWidget(const UserImageUpdateParameters& parameters,
                                              IUserImageWidget* widget) {
  if (!widget) return;
  IUserImageWidgetController* controller = controllers.GetController(widget);
  (controller ? *controller : controllers.CreateController(widget)).Update(parameters);
}

void UserImagesUpdater::NotifyUserImageWidgetRemoved(IUserImageWidget* widget) {
  IUserImageWidgetController* controller = controllers.GetController(widget);
  if (!controller) return;
  controller->CancelUpdate();
  controllers.RemoveController(widget);
}

UserImagesSystem UserImagesSystemBuilder::Build() {
  struct Parts {
    UserImageProviderRegistry images;
    UserImageFrameProviderRegistry frames;
    UserImageWidgetControllerFactory factory{images, frames};
    UserImageWidgetControllerRepository controllers{factory};
    UserImagesUpdater updater{controllers};
  };
  auto parts = std::make_shared<Parts>();
  return {parts, &parts->updater, &parts->images, &parts->frames, &parts->factory};
}

}  // namespace QuellarModules::UserImages
