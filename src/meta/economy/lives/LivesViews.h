/*
 * Defines the data, the interfaces and the engine components through which lives are shown. A
 * controller fills a data struct and passes it to Refresh, and presses come back to it as events.
 * The interfaces keep the controllers free of the concrete components, which mostly hold
 * references to texts, buttons and objects and hand out the events of their own buttons.
 */
#pragma once

#include "engine/canvas/Text.h"
#include "meta/economy/lives/FreeLives.h"
#include "ui/screens/ViewButton.h"
#include "ui/views/ViewStack.h"

// The two pop-ups about lives, and the small things on other screens that show them.
namespace QuellarModules::Lives {

using ViewFramework::IView;

// Unlimited lives and a full count are separate flags, since both can be true at once; the view
// decides which of them it shows.
struct HasLivesViewData {
  std::vector<FreeLivesFlowAvailabilityData> freeLivesFlowData;
  bool hasUnlimitedLives = false, hasMaxLives = false;
};
// Sent in three forms: with the flags below unset while the view waits for a choice, with the
// amounts after a purchase, and with the lives filled up after a login.
struct OutOfLivesViewData {
  std::vector<FreeLivesFlowAvailabilityData> freeLivesFlowData;
  bool hasUnlimitedLives = false;
  // Stays empty when the catalog has no extra lives item or the item has no purchase.
  std::string extraLivesPrice;
  // Has a meaning only together with one of the two flags below; otherwise it is 0.
  std::int32_t livesFilledUp = 0;
  bool hasBoughtLives = false, hasRefilledLives = false;
  std::int32_t coinsExpended = 0;
};

class IHasLivesView : public virtual IView {
 public:
  // A plain member, so the controller can subscribe to it through the interface. The text is the
  // id by which the controller looks up the flow.
  engine::Event<const std::string&> FreeLivesClicked;  // (flow)
  virtual engine::Event<>& Closed() = 0;
  virtual void Refresh(const HasLivesViewData& data) = 0;
};
class IOutOfLivesView : public virtual IView {
 public:
  // Virtual, so that an implementation can return the event of its own button and needs no
  // forwarding.
  virtual engine::Event<>& BuyLivesClicked() = 0;
  engine::Event<const std::string&> FreeLivesClicked;
  // Asks for closing and does not close by itself: the controller hears it, stops its own work and
  // then has the view destroyed.
  virtual engine::Event<>& ShouldClose() = 0;
  virtual void Refresh(const OutOfLivesViewData& data) = 0;
};
// Is given every new out-of-lives view before it is shown.
class IViewInitializer {
 public:
  virtual ~IViewInitializer() = default;
  virtual void InitializeView(IView* view) = 0;
};

class ILivesButton {
 public:
  virtual ~ILivesButton() = default;
  virtual engine::Event<>& Clicked() = 0;
};
struct TimeLeftLabelData {
  bool hasUnlimitedLives = false;
  std::int32_t secondsLeftOfUnlimitedLives = 0, secondsLeftForLifeRegeneration = 0;
  // Compares all the fields, so a field added to the struct takes part in the label's check for
  // changes without further work.
  friend bool operator==(const TimeLeftLabelData&, const TimeLeftLabelData&) = default;
};
class ITimeLeftLabel {
 public:
  virtual ~ITimeLeftLabel() = default;
  virtual void Refresh(const TimeLeftLabelData& data) = 0;  // every frame
};
struct UnlimitedLivesDisplayData {
  bool hasUnlimitedLives = false;
};
class IUnlimitedLivesDisplay {
 public:
  virtual ~IUnlimitedLivesDisplay() = default;
  virtual void Refresh(const UnlimitedLivesDisplayData& data) = 0;  // every frame
};
// Plays when something was added.
class ILivesItemAddedAnimator {
 public:
  virtual ~ILivesItemAddedAnimator() = default;
  virtual void Run() = 0;
};
// The two types add nothing to their base but differ as types, which lets a separate lifecycle
// handler pick up each of them.
class ILivesAddedAnimator : public ILivesItemAddedAnimator {};
class IUnlimitedLivesAddedAnimator : public ILivesItemAddedAnimator {};

}  // namespace QuellarModules::Lives

namespace Dunmere::Lives {

using engine::Ref;

class HasLivesView final : public engine::Component, public QuellarModules::Lives::IHasLivesView {
 public:
  void fields(Fields& f) override {
    f("closeButton", closeButton), f("hasLivesContainer", hasLivesContainer),
        f("fullLivesContainer", fullLivesContainer), f("unlimitedLivesContainer", unlimitedLivesContainer),
        f("title", title);
  }
  // The controller keeps a reference to this object and tests it to learn whether the view still
  // exists.
  engine::Object* gameObject() const override { return object(); }
  engine::Event<>& Closed() override { return closeButton.Clicked(); }
  void Refresh(const QuellarModules::Lives::HasLivesViewData& data) override;

  ViewButton closeButton;
  // Refresh sets all three together; switching one elsewhere lasts only until the next Refresh.
  Ref<engine::Object> hasLivesContainer, fullLivesContainer, unlimitedLivesContainer;
  Ref<engine::Text> title;
};
class OutOfLivesView final : public engine::Component, public QuellarModules::Lives::IOutOfLivesView {
 public:
  void fields(Fields& f) override {
    f("closeButton", closeButton), f("buyLivesButton", buyLivesButton), f("priceLabel", priceLabel);
  }
  engine::Object* gameObject() const override { return object(); }
  engine::Event<>& BuyLivesClicked() override { return buyLivesButton.Clicked(); }
  engine::Event<>& ShouldClose() override { return closeButton.Clicked(); }
  // Only the price reaches the screen here. The other fields of the data change nothing in this
  // component.
  void Refresh(const QuellarModules::Lives::OutOfLivesViewData& data) override {
    priceLabel->setText(data.extraLivesPrice);
  }

  ViewButton closeButton, buyLivesButton;
  Ref<engine::Text> priceLabel;
};

class LivesButton final : public engine::Component, public QuellarModules::Lives::ILivesButton {
 public:
  void fields(Fields& f) override { f("button", button); }
  engine::Event<>& Clicked() override { return button.Clicked(); }

  ViewButton button;
};
// The time of unlimited lives, or until the next life.
class TimeLeftLabel final : public engine::Component, public QuellarModules::Lives::ITimeLeftLabel {
 public:
  void fields(Fields& f) override { f("timeCounterLabel", timeCounterLabel); }
  void Refresh(const QuellarModules::Lives::TimeLeftLabelData& data) override;

  Ref<engine::Text> timeCounterLabel;

 private:
  // What the label was last given, not what it reads: Refresh compares with it before formatting.
  QuellarModules::Lives::TimeLeftLabelData lastData_;
};
// Swaps between two places on a screen, one for unlimited lives and one for the normal look.
class UnlimitedLivesDisplay final : public engine::Component,
                                    public QuellarModules::Lives::IUnlimitedLivesDisplay {
 public:
  void fields(Fields& f) override { f("unlimitedPivot", unlimitedPivot), f("normalPivot", normalPivot); }
  void Refresh(const QuellarModules::Lives::UnlimitedLivesDisplayData& data) override;
  // Registered under its name with the component type. It only sets the flag, so the pivots change
  // with the next Refresh, which comes each frame.
  void Enable() { isEnabled_ = true; }
  void Disable() { isEnabled_ = false; }

  Ref<engine::Place> unlimitedPivot, normalPivot;

 private:
  // On from the start, so a display works without a call to Enable.
  bool isEnabled_ = true;
};

}  // namespace Dunmere::Lives
