/*
 * Gives the game a two-button dialog and a loading spinner, each behind a controller that is
 * handed an asset model to create views from and a presentation to show them in. The factory owns
 * the asset model and lends it to the controllers it makes, so it has to outlive them. A press on
 * the dialog leaves the view through a single callback as a BasicDialogResult. The second
 * namespace adapts the spinner controller to the interface that the account module asks for.
 */
#pragma once

#include <functional>

#include "engine/canvas/Text.h"
#include "ui/screens/SharedViewControllers.h"
#include "ui/views/ViewPresentation.h"

namespace Dunmere::SharedViewControllers {

using QuellarModules::ViewFramework::IView;
using QuellarModules::ViewFramework::IViewPresentation;

class IBasicDialogView : public IView {
 public:
  // Starts as a function that does nothing, because calling an empty std::function throws: a press
  // before a callback is set is simply dropped. There is one slot, so setting it replaces the
  // earlier receiver.
  std::function<void(BasicDialogResult)> OnResultChanged = [](BasicDialogResult) {};
  virtual void Setup(const std::string& header, const std::string& message,
                     const std::string& firstButtonOption, const std::string& secondButtonOption) = 0;
};
class BasicDialogView final : public engine::Component, public IBasicDialogView {
 public:
  void fields(Fields& f) override {
    f("titleLabel", titleLabel), f("messageLabel", messageLabel), f("firstButtonLabel", firstButtonLabel);
    f("secondButtonLabel", secondButtonLabel), f("firstButton", firstButton), f("secondButton", secondButton);
  }
  // Joins the two bases: whoever holds just the interface gets the component's scene object.
  engine::Object* gameObject() const override { return object(); }
  void Setup(const std::string& header, const std::string& message, const std::string& firstButtonOption,
             const std::string& secondButtonOption) override;
  // The view reports which button it was; it neither closes itself nor remembers the press.
  void FirstButtonPressRegistered() { OnResultChanged(BasicDialogResult::FirstButtonClicked); }
  void SecondButtonPressRegistered() { OnResultChanged(BasicDialogResult::SecondButtonClicked); }

  Ref<engine::Text> titleLabel, messageLabel, firstButtonLabel, secondButtonLabel;
  Ref<engine::Object> firstButton, secondButton;
};

class ISpinnerView : public IView {
 public:
  virtual void StartSpinner() = 0;
  virtual void UpdateMessage(const std::string& message) = 0;
};
class SpinnerView final : public engine::Component, public ISpinnerView {
 public:
  void fields(Fields& f) override { f("spinner", spinner), f("loadingLabel", loadingLabel); }
  engine::Object* gameObject() const override { return object(); }
  void frame() override;
  void StartSpinner() override { spinner->setActive(true); }
  void UpdateMessage(const std::string& message) override { loadingLabel->setText(message); }

  Ref<engine::Object> spinner;
  Ref<engine::Text> loadingLabel;
};

class IAssetModel {
 public:
  virtual ~IAssetModel() = default;
  virtual IBasicDialogView* CreateBasicDialogView() = 0;
  virtual ISpinnerView* CreateSpinnerView() = 0;
};
class AssetModel final : public IAssetModel {
 public:
  IBasicDialogView* CreateBasicDialogView() override;
  ISpinnerView* CreateSpinnerView() override;
};

class BasicDialogViewController final : public IBasicDialogViewController {
 public:
  BasicDialogViewController(IAssetModel& assets, IViewPresentation& viewPresentation)
      : assets_(assets), viewPresentation_(viewPresentation) {}
  void ShowView(const std::string& header, const std::string& message, const std::string& firstButtonOption,
                const std::string& secondButtonOption) override;
  Step WaitForResultAndClose(EnumeratorResult<BasicDialogResult> result) override;

 private:
  // Static, with everything it needs passed by value: the coroutine keeps its own copies, so it
  // reads none of the controller's fields while it is suspended, and a later ShowView cannot swap
  // the view under it.
  static Step Wait(IViewPresentation* viewPresentation, IBasicDialogView* view, Ref<engine::Object> object,
                   EnumeratorResult<BasicDialogResult> result);
  IAssetModel& assets_;
  IViewPresentation& viewPresentation_;
  IBasicDialogView* view_ = nullptr;
  // Kept beside the raw view pointer, which cannot tell by itself that its object has been
  // destroyed.
  Ref<engine::Object> object_;
};

class SpinnerViewController final : public ISpinnerViewController {
 public:
  SpinnerViewController(IAssetModel& assets, IViewPresentation& viewPresentation)
      : assets_(assets), viewPresentation_(viewPresentation) {}
  void ShowView(const std::string& message) override;
  void UpdateMessage(const std::string& message) override;
  void CloseView() override;

 private:
  IAssetModel& assets_;
  IViewPresentation& viewPresentation_;
  ISpinnerView* view_ = nullptr;
  Ref<engine::Object> object_;  // none once the view is closed
};

class SharedViewControllersFactory final : public ISharedViewControllersFactory {
 public:
  // Takes over the asset model but borrows the presentation, which must live at least as long as
  // the factory and its controllers.
  SharedViewControllersFactory(std::unique_ptr<IAssetModel> assets, IViewPresentation& viewPresentation)
      : assets_(std::move(assets)), viewPresentation_(viewPresentation) {}
  std::shared_ptr<IBasicDialogViewController> CreateBasicDialogViewController() override {
    return std::make_shared<BasicDialogViewController>(*assets_, viewPresentation_);
  }
  std::shared_ptr<ISpinnerViewController> CreateSpinnerViewController() override {
    return std::make_shared<SpinnerViewController>(*assets_, viewPresentation_);
  }

 private:
  std::unique_ptr<IAssetModel> assets_;
  IViewPresentation& viewPresentation_;
};

struct SharedViewControllersSystem {
  std::unique_ptr<ISharedViewControllersFactory> sharedViewControllersFactory;
};
struct SharedViewControllersSystemBuilder {
  static SharedViewControllersSystem Build(IViewPresentation* viewPresentation);
};

}  // namespace Dunmere::SharedViewControllers

namespace Tessaly::SharedViewControllers {

class SpinnerViewControllerWrapper final : public ISpinnerViewController {
 public:
  // An empty handle: it carries no link to the view that was shown.
  struct View final : IUIView {};
  explicit SpinnerViewControllerWrapper(
      std::shared_ptr<Dunmere::SharedViewControllers::ISpinnerViewController> one)
      : spinnerViewController_(std::move(one)) {}
  std::shared_ptr<IUIView> ShowSpinnerView(const std::string& message) override {
    spinnerViewController_->ShowView(message);
    return std::make_shared<View>();
  }
  // The handle is ignored and the one controller is closed. After two ShowSpinnerView calls,
  // passing either handle has the same effect.
  void CloseSpinnerView(const std::shared_ptr<IUIView>&) override { spinnerViewController_->CloseView(); }

 private:
  std::shared_ptr<Dunmere::SharedViewControllers::ISpinnerViewController> spinnerViewController_;
};

}  // namespace Tessaly::SharedViewControllers

namespace Dunmere::SharedViewControllers {

// The account module asks for the spinner by an interface of its own.
struct SpinnerViewControllerSystem {
  std::unique_ptr<Tessaly::SharedViewControllers::ISpinnerViewController> spinnerViewController;
  static SpinnerViewControllerSystem Build(ISharedViewControllersFactory* factory) {
    // The wrapper shares ownership of the controller but not of the factory. With the factory
    // above, the controller refers to its asset model, so that factory must stay alive as long as
    // this system.
    return {std::make_unique<Tessaly::SharedViewControllers::SpinnerViewControllerWrapper>(
        factory->CreateSpinnerViewController())};
  }
};

}  // namespace Dunmere::SharedViewControllers
