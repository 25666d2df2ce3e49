/*
 * Brings a user's image and frame onto a widget through providers found in two registries. The
 * updater finds or creates one controller for each widget, and that controller runs the provider's
 * work on a fiber. Controllers are kept by widget pointer until the widget is reported as removed.
 */
#include "player/profiles/UserImages.h"

#include "foundation/composition/Producer.h"
#include "foundation/fibers/FiberHelper.h"

namespace QuellarModules::UserImages {

BUILDER(UserImagesSystemBuilder)

IUserImageProvider* UserImageProviderRegistry::GetProvider(const std::string& providerType) const {
  // The first match wins, so of two providers with the same type the later one is never reached.
  for (IUserImageProvider* one : providers_)
    if (one->Type() == providerType) return one;
  return nullptr;
}

IUserImageFrameProvider* UserImageFrameProviderRegistry::GetProvider(const std::string& frameId) const {
  for (IUserImageFrameProvider* one : providers_)
    if (one->SupportsFrame(frameId)) return one;
  return nullptr;
}

UserImageWidgetController::UserImageWidgetController(const IUserImageProviderRegistry& images,
                                                     const IUserImageFrameProviderRegistry& frames,
                                                     IUserImageWidget* widget)
    : images_(images), frames_(frames), widget_(widget), object_(widget->gameObject()) {}

void UserImageWidgetController::Update(const UserImageUpdateParameters& parameters) {
  // The object was taken from the widget at construction, so this test does not touch a widget
  // that may be gone.
  if (!object_) return;
  if (IUserImageProvider* provider = images_.GetProvider(parameters.ImageType))
    fiber_->Start(FiberHelper::RunWhile(provider->UpdateUserImage(parameters.ImageId, widget_),
                                        [object = object_] { return bool(object); }));
  else
    widget_->ShowDefault();
  // Looked up apart from the image, so a frame can be set even when no image provider was found.
  if (IUserImageFrameProvider* provider = frames_.GetProvider(parameters.ImageFrameId))
    provider->UpdateUserImageFrame(parameters.ImageFrameId, *widget_);
}

// Replaces any controller that the widget already had. The reference is good until the entry is
// replaced or removed.
IUserImageWidgetController& UserImageWidgetControllerRepository::CreateController(IUserImageWidget* widget) {
  return *(controllers_[widget] = factory_.CreateUserImageWidgetController(widget));
}

IUserImageWidgetController* UserImageWidgetControllerRepository::GetController(
    IUserImageWidget* widget) const {
  auto found = controllers_.find(widget);
  return found == controllers_.end() ? nullptr : found->second.get();
}

void UserImagesUpdater::UpdateUserImageWidget(const UserImageUpdateParameters& parameters,
                                              IUserImageWidget* widget) {
  // A missing widget is ignored, so no controller is ever stored under null.
  if (!widget) return;
  IUserImageWidgetController* controller = controllers_.GetController(widget);
  (controller ? *controller : controllers_.CreateController(widget)).Update(parameters);
}

void UserImagesUpdater::NotifyUserImageWidgetRemoved(IUserImageWidget* widget) {
  IUserImageWidgetController* controller = controllers_.GetController(widget);
  if (!controller) return;
  // Cancel first: removing the entry gives up the repository's hold on the controller, and the
  // pointer may not be used after that.
  controller->CancelUpdate();
  controllers_.RemoveController(widget);
}

UserImagesSystem UserImagesSystemBuilder::Build() {
  // Each part is built from those above it, so the order must stay.
  struct Parts {
    UserImageProviderRegistry images;
    UserImageFrameProviderRegistry frames;
    UserImageWidgetControllerFactory factory{images, frames};
    UserImageWidgetControllerRepository controllers{factory};
    UserImagesUpdater updater{controllers};
  };
  auto parts = std::make_shared<Parts>();
  // The plain pointers lead into parts and are valid only while someone holds it.
  return {parts, &parts->updater, &parts->images, &parts->frames, &parts->factory};
}

}  // namespace QuellarModules::UserImages
