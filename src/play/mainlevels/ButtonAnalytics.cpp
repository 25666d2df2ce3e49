/*
 * Logs an event for each button click while the player is still in the early levels. The system
 * builds a logger and has it subscribe at once, so creating the system is all that is needed. A
 * click then goes from the button events to the logger, which asks the id provider for the
 * button's path and hands the finished event to analytics.
 */
#include "diagnostics/analytics/Analytics.h"
#include "diagnostics/analytics/EventDefinitions.h"
#include "engine/canvas/Button.h"
#include "foundation/composition/Producer.h"
#include "player/progress/MainProgression.h"
#include "ui/screens/ButtonBinders.h"

namespace Dunmere::ButtonAnalytics {

struct ButtonClickedEvent {
  QuellarAnalytics::RequiredParam<std::string> ButtonId;
  void fields(Fields& f) { f("ButtonId", ButtonId); }
};
class IButtonIdProvider {
 public:
  virtual ~IButtonIdProvider() = default;
  virtual std::string GetId(const engine::Button& button) = 0;
};
class ButtonIdProvider final : public IButtonIdProvider {
 public:
  std::string GetId(const engine::Button& button) override;  // names from the root: "Root/View/Panel/Play"
};

// Tells of each click during a player's first levels.
class ButtonEventsLogger final {
 public:
  ButtonEventsLogger(IAnalytics& analytics, Buttons::ICanvasViewButtonEvents& buttonEvents,
                     std::unique_ptr<IButtonIdProvider> buttonIdProvider,
                     const IMainProgressionModel& mainProgressionModel)
      : analytics_(analytics),
        buttonEvents_(buttonEvents),
        buttonIdProvider_(std::move(buttonIdProvider)),
        mainProgressionModel_(mainProgressionModel) {}
  void StartListening();

 private:
  void ButtonEventsOnButtonClicked(const engine::Button& button);
  IAnalytics& analytics_;
  Buttons::ICanvasViewButtonEvents& buttonEvents_;
  std::unique_ptr<IButtonIdProvider> buttonIdProvider_;
  const IMainProgressionModel& mainProgressionModel_;
  // Holds the subscription for as long as the logger lives.
  engine::ScopedToken clicked_;
};
class ButtonAnalyticsSystem final {
 public:
  ButtonAnalyticsSystem(Buttons::ICanvasViewButtonEvents* buttonEvents, IAnalytics* analytics,
                        IMainProgressionModel* mainProgressionModel)
      : logger_(*analytics, *buttonEvents, std::make_unique<ButtonIdProvider>(), *mainProgressionModel) {
    logger_.StartListening();
  }

 private:
  // The click handler captures the logger's address, so the logger must stay where it was built.
  ButtonEventsLogger logger_;
};

TYPE(ButtonClickedEvent, QuellarAnalytics::EventAttribute("buttonClicked", false),
     QuellarAnalytics::EventDescriptionAttribute{"Sent every time a button is clicked"},
     QuellarAnalytics::EventPropertyDescriptionAttribute{"ButtonId", "The id of the button that was clicked"})
SERVICE(ButtonAnalyticsSystem, Buttons::ICanvasViewButtonEvents, IAnalytics, IMainProgressionModel)

std::string ButtonIdProvider::GetId(const engine::Button& button) {
  // Climbs from the button to the root and puts each parent's name in front. For a button Play in
  // Panel in Root the id grows from "Play" to "Panel/Play" to "Root/Panel/Play". The empty test
  // keeps a slash from trailing after the first name. Renaming or moving an object therefore
  // changes the ids that are reported.
  std::string id;
  for (const engine::Place* at = button.place(); at; at = at->parent())
    id = id.empty() ? at->object()->name() : at->object()->name() + "/" + id;
  return id;
}

void ButtonEventsLogger::StartListening() {
  // Checked once, at the start: a progress of 20 still subscribes, 21 doesn't. A player who passes
  // 20 while the logger is listening goes on being logged until it is gone.
  if (mainProgressionModel_.Progress() > 20) return;
  clicked_ = buttonEvents_.ButtonClicked.add(
      [this](engine::Button& button) { ButtonEventsOnButtonClicked(button); });
}

void ButtonEventsLogger::ButtonEventsOnButtonClicked(const engine::Button& button) {
  analytics_.LogEvent(ButtonClickedEvent{buttonIdProvider_->GetId(button)});
}

}  // namespace Dunmere::ButtonAnalytics
