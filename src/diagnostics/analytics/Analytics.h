#pragma once

#include <memory>
#include <optional>
#include <string>
#include <typeinfo>

#include "engine/core/Event.h"
#include "engine/types/Fields.h"

// What happens in the game, told as typed events:
//
//   struct ButtonClickedEvent {
//     QuellarAnalytics::RequiredParam<std::string> ButtonId;
//     void fields(Fields& f) { f("ButtonId", ButtonId); }
//   };
//   TYPE(ButtonClickedEvent, QuellarAnalytics::EventAttribute("buttonClicked", false))    // in the .cpp
//
//   analytics->LogEvent(ButtonClickedEvent{id});
//
// `fields` lists the parameters by their member names, after those of the base class. An event can be made
// without arguments too: its definition is read from such an object.
namespace QuellarAnalytics {

// On the TYPE line of an event, or of its base class.
struct EventAttribute {
  explicit EventAttribute(std::string eventName, bool validationRequired = true)
      : EventName(std::move(eventName)), ValidationRequired(validationRequired) {}
  std::string EventName;
  bool ValidationRequired;
};

// A parameter holds a 32-bit integer, a double, a bool, a text, a point in time, or nothing. A required one
// that is logged with nothing is reported. Readers see it as a record with the one field "required" or
// "optional".
template <class T, bool Required>
class EventParam {
 public:
  EventParam() = default;
  template <class V>
    requires std::is_convertible_v<V&&, std::optional<T>>
  EventParam(V&& value) : paramValue_(std::forward<V>(value)) {}
  EventParam(const char* text)
    requires std::is_same_v<T, std::string>
  {
    if (text) paramValue_ = text;
  }
  const std::optional<T>& GetValue() const { return paramValue_; }
  void fields(Fields& f) { f(Required ? "required" : "optional", paramValue_); }

 private:
  std::optional<T> paramValue_;
};
template <class T>
using RequiredParam = EventParam<T, true>;
template <class T>
using OptionalParam = EventParam<T, false>;

struct EventDefinition;

}  // namespace QuellarAnalytics

template <class T = void>
class IEventDecorator;
// Every decorator, whatever it decorates.
template <>
class IEventDecorator<void> {
 public:
  virtual ~IEventDecorator() = default;
  virtual const std::type_info* EventType() const { return nullptr; }
  virtual void DecorateObject(void*) {}
};
// Fills shared parameters into each event that is a T, just before it is recorded.
template <class T>
class IEventDecorator : public IEventDecorator<> {
 public:
  virtual void Decorate(T& eventObject) = 0;
  const std::type_info* EventType() const final { return &typeid(T); }
  void DecorateObject(void* event) final { Decorate(*static_cast<T*>(event)); }
};

class IAnalytics {
 public:
  virtual ~IAnalytics() = default;
  // (name, definition, record), after each record has gone to storage
  engine::Event<const std::string&, const QuellarAnalytics::EventDefinition&, const engine::Table&>
      EventLogged;
  virtual void RegisterDecorator(std::shared_ptr<IEventDecorator<>> decorator) = 0;
  // -1 means now; none, the present session.
  template <class E>
  void LogEvent(E eventObject, double overrideEventTimestamp = -1,
                const std::optional<std::string>& overrideSessionId = {}) {
    LogEventObject(typeid(E), &eventObject, overrideEventTimestamp, overrideSessionId);
  }
  virtual void LogEventObject(const std::type_info& type, void* eventObject, double overrideEventTimestamp,
                              const std::optional<std::string>& overrideSessionId) = 0;
};
