/*
 * Fills and shows dialogs and spinners, and lets a fiber wait for a dialog's answer. A
 * controller's ShowView creates the view through the asset model, remembers its object, sets up
 * the content and then hands it to the view presentation. WaitForResultAndClose listens for the
 * result, passes it on and closes the dialog. The remembered object, not the view pointer, tells
 * whether a view still exists.
 */
#include "ui/screens/BasicDialogView.h"

#include "engine/canvas/Pointer.h"
#include "foundation/assets/AssetModel.h"
#include "foundation/composition/Producer.h"
#include "foundation/fibers/Fiber.h"

namespace Dunmere::SharedViewControllers {

using engine::attributes::method;
TYPE(BasicDialogView, method("FirstButtonPressRegistered", &BasicDialogView::FirstButtonPressRegistered),
     method("SecondButtonPressRegistered", &BasicDialogView::SecondButtonPressRegistered))
TYPE(SpinnerView, engine::attributes::needs<engine::PointerRaycaster>())
BUILDER(SharedViewControllersSystemBuilder)
BUILDER(SpinnerViewControllerSystem)

void BasicDialogView::Setup(const std::string& header, const std::string& message,
                            const std::string& firstButtonOption, const std::string& secondButtonOption) {
  titleLabel->setText(header);
  messageLabel->setText(message);
  // With two buttons both keep their authored places; a lone one is moved to the middle.
  const bool both = !firstButtonOption.empty() && !secondButtonOption.empty();
  auto setUp = [both](engine::Object& button, engine::Text& label, const std::string& text) {
    button.setActive(!text.empty());
    // An empty option hides the button and leaves its label untouched.
    if (text.empty()) return;
    label.setText(text);
    // Changes just the horizontal position, so the button stays in its row.
    if (!both) button.rect()->setAnchoredPosition({0, button.rect()->anchoredPosition().y});
  };
  setUp(*firstButton, *firstButtonLabel, firstButtonOption);
  setUp(*secondButton, *secondButtonLabel, secondButtonOption);
}

// Below another view there is nothing to wait for.
void SpinnerView::frame() {
  const bool onTop = object()->get<engine::PointerRaycaster>()->enabled();
  spinner->setActive(onTop);
  loadingLabel->object()->setActive(onTop);
}

IBasicDialogView* AssetModel::CreateBasicDialogView() {
  return AssetModels::Create<IBasicDialogView>("SharedViewControllers/BasicDialogView");
}
ISpinnerView* AssetModel::CreateSpinnerView() {
  return AssetModels::Create<ISpinnerView>("SharedViewControllers/SpinnerView");
}

void BasicDialogViewController::ShowView(const std::string& header, const std::string& message,
                                         const std::string& firstButtonOption,
                                         const std::string& secondButtonOption) {
  // Further calls while a view is remembered do nothing, so their texts are dropped.
  if (view_) return;
  view_ = assets_.CreateBasicDialogView();
  object_ = view_->gameObject();
  view_->Setup(header, message, firstButtonOption, secondButtonOption);
  viewPresentation_.ShowView(view_);
}

Step BasicDialogViewController::WaitForResultAndClose(EnumeratorResult<BasicDialogResult> result) {
  // Hands over copies of the pointers, since the fiber must not reach into the controller later.
  // The view presentation itself still has to outlive the wait.
  return Wait(&viewPresentation_, view_, object_, result);
}

// The controller may be gone before the answer comes. A dialog destroyed from outside gives none.
Step BasicDialogViewController::Wait(IViewPresentation* viewPresentation, IBasicDialogView* view,
                                     Ref<engine::Object> object, EnumeratorResult<BasicDialogResult> result) {
  // Shared by the fiber and the callback, so that a late press still has somewhere valid to write
  // if the fiber is gone first.
  auto answer = std::make_shared<BasicDialogResult>(BasicDialogResult::Undefined);
  // Copies the earlier callback before replacing it and calls it first, so whoever listened
  // already still hears the result.
  if (view && object)
    view->OnResultChanged = [answer, before = view->OnResultChanged](BasicDialogResult given) {
      before(given);
      *answer = given;
    };
  while (object && *answer == BasicDialogResult::Undefined) co_yield nullptr;
  // Set before closing, so the waiting side has the result without depending on how the view is
  // closed.
  result.set(*answer);
  // A view whose object is gone must not be closed again.
  if (object) viewPresentation->CloseAndDestroyView(view, true);
}

void SpinnerViewController::ShowView(const std::string& message) {
  // While a spinner is up, a second call is ignored, message included; UpdateMessage is the way to
  // change the text.
  if (object_) return;
  view_ = assets_.CreateSpinnerView();
  object_ = view_->gameObject();
  view_->StartSpinner();
  view_->UpdateMessage(message);
  viewPresentation_.ShowView(view_);
}

void SpinnerViewController::UpdateMessage(const std::string& message) {
  if (object_) view_->UpdateMessage(message);
}

// What begins while this one fades gets a spinner of its own.
void SpinnerViewController::CloseView() {
  // Clears the object before closing, so a second call does nothing.
  if (std::exchange(object_, nullptr)) viewPresentation_.CloseAndDestroyView(view_, true);
}

SharedViewControllersSystem SharedViewControllersSystemBuilder::Build(IViewPresentation* viewPresentation) {
  return {std::make_unique<SharedViewControllersFactory>(std::make_unique<AssetModel>(), *viewPresentation)};
}

}  // namespace Dunmere::SharedViewControllers
