/*
 * Derives from each event class the columns that its parameters are stored in, and reads the
 * values of an event in that same order. GenerateEventDefinition lets an example object list its
 * fields, sorts the parameters by name, numbers them by type and hashes the result. GetValues
 * later lists the fields of a real event and finds each parameter by its remembered place. Both
 * therefore rely on a fields() method that lists the same parameters in the same order every time.
 * The definitions are built once, in the constructor of EventDefinitions, and only looked up
 * afterwards.
 */
#include "diagnostics/analytics/EventDefinitions.h"

#include <fmt/format.h>

#include <algorithm>
#include <optional>

#include "engine/core/Environment.h"
#include "engine/core/Errors.h"
#include "engine/storage/Codecs.h"
#include "engine/types/TypeName.h"
#include "engine/types/Types.h"
#include "foundation/runtime/DateHelper.h"

namespace QuellarAnalytics {
namespace {

using engine::Kind;

// One value type, the prefix of its columns and the highest number that a column may have.
struct Column {
  Kind kind;
  const char* prefix;
  int most;
};
constexpr Column columns[] = {{Kind::Int32, "i_param", 100},
                              {Kind::Double, "f_param", 50},
                              {Kind::Bool, "b_param", 50},
                              {Kind::Custom, "ts_param", 50},
                              {Kind::Text, "s_param", 100}};

// Changes ASCII letters only and ignores the locale, so that sorting and hashes come out the same
// on every device.
std::string lower(std::string text) {
  for (char& c : text)
    if (c >= 'A' && c <= 'Z') c += 'a' - 'A';
  return text;
}

// A parameter is a record with the one field "required" or "optional"; its value may be none.
struct Parameter {
  // The name is filled only when the reader keeps names. The pointer at the value leads into the
  // event object, so a Parameter must not outlive it.
  std::string name;
  bool required;
  const engine::ValueType* value;  // of the optional
  void* at;
};

// Looks one level into each record for its "required" or "optional" field. A field of another
// shape is skipped without an error and takes no place in the list.
struct ParameterReader final : engine::Fields {
  struct Inner final : engine::Fields {
    void field(std::string_view name, void* value, const engine::ValueType& type,
               engine::NullOmissionOption) override {
      if ((name == "required" || name == "optional") && type.kind == Kind::Optional)
        found = Parameter{{}, name == "required", &type, value};
    }
    std::optional<Parameter> found;
  };
  void field(std::string_view name, void* value, const engine::ValueType& type,
             engine::NullOmissionOption) override {
    Inner inner;
    if (type.kind == Kind::Record) type.fields(value, inner);
    if (!inner.found) return;
    if (keepsNames) inner.found->name = name;
    parameters.push_back(std::move(*inner.found));
  }
  bool keepsNames = false;
  std::vector<Parameter> parameters;
};

// Its own or that of a base class.
const EventAttribute* MarkerOf(const engine::TypeEntry& type,
                               const std::vector<const engine::TypeEntry*>& marked) {
  const EventAttribute* marker = nullptr;
  for (const engine::TypeEntry* base : marked)
    if (void* any = nullptr; engine::types::isKind(*type.info, *base->info, &any)) {  // asked only once
      if (marker) throw engine::Error("More than 1 EventAttribute on event object. EventType=" + type.name());
      marker = base->attribute<EventAttribute>();
    }
  return marker;
}

}  // namespace

std::string NamespaceParser::GetModuleNameFromNamespace(const std::string& fullNamespace) {
  std::size_t dot = fullNamespace.find('.');
  if (fullNamespace.find("QuellarModules") == std::string::npos || dot == std::string::npos) return {};
  // For "QuellarModules.Shop.UI" the dots are at 14 and 19, which gives four characters from 15,
  // "Shop". Without a second dot the length becomes huge and substr takes all the rest.
  return fullNamespace.substr(dot + 1, fullNamespace.find('.', dot + 1) - dot - 1);
}

const std::vector<std::string>& GetValidDefaultEventParamNames() {
  // These names and their order are part of every schema hash; a change here alters the hash of
  // every event.
  static const std::vector<std::string> names{"eventName", "eventTimestamp", "userId",     "sessionId",
                                              "platform",  "versionName",    "versionCode"};
  return names;
}

// Compares with each possible name in full: "f_param50" is valid, while "f_param51", "f_param0"
// and "f_param01" are not.
bool IsValidEventParamName(const std::string& paramName) {
  for (const Column& column : columns)
    for (int i = 1; i <= column.most; i++)
      if (paramName == column.prefix + std::to_string(i)) return true;
  return false;
}

std::string EventDefinition::CalculateEventSchemaHashBasis(
    const std::string& eventName, const std::vector<EventParamDefinition>& eventParams) {
  std::string basis = eventName;
  for (const std::string& key : GetValidDefaultEventParamNames()) basis += "," + key;
  // UserIdChangedEvent adds ",lastuserid=s_param1". Whether a parameter is required is not
  // included, so changing that keeps the hash.
  for (const EventParamDefinition& p : eventParams) basis += "," + lower(p.MemberName) + "=" + p.ParamName;
  return basis;
}

std::string EventDefinition::GenerateSchemaHash() const {
  return engine::codecs::toHex(engine::codecs::md5(GetEventSchemaHashBasis()));
}

// The type must be the real class of the object and the one that this definition was made for, as
// the pointer carries no type of its own.
std::vector<engine::Value> EventDefinition::GetValues(const std::type_info& type, void* eventObject) const {
  ParameterReader reader;
  engine::types::find(type)->record().fields(eventObject, reader);
  std::vector<engine::Value> values;
  for (const EventParamDefinition& definition : EventParams) {
    engine::Value value;
    const Parameter& parameter = reader.parameters[definition.place];
    // The callback doesn't run for a parameter without a value, which leaves the result null but
    // still in its position.
    parameter.value->each(parameter.at, [&](std::string_view, void* held) {
      switch (definition.ValueType) {
        case Kind::Int32:
          value = std::int64_t{*static_cast<std::int32_t*>(held)};
          break;
        case Kind::Double:
          value = *static_cast<double*>(held);
          break;
        case Kind::Bool:
          value = *static_cast<bool*>(held);
          break;
        case Kind::Text:
          value = *static_cast<std::string*>(held);
          break;
        // Only Kind::Custom gets here, and the definition admits it for DateTime alone. A new kind
        // in the columns table needs its own case above.
        default:
          value = DateTimeExtensions::ToUtcEpoch(*static_cast<engine::DateTime*>(held));
      }
    });
    values.push_back(std::move(value));
  }
  return values;
}

EventDefinition EventDefinitions::GenerateEventDefinition(const engine::TypeEntry& eventType) {
  const EventAttribute* marker = MarkerOf(eventType, engine::types::withAttribute<EventAttribute>());
  if (!marker) throw engine::Error("Missing EventAttribute on event object. EventType=" + eventType.name());
  if (!eventType.create || !eventType.record)
    throw engine::Error("An event is made without arguments and lists its fields. EventType=" +
                        eventType.name());
  EventDefinition definition{{}, {}, *marker, eventType.name()};
  ParameterReader reader;
  reader.keepsNames = true;
  // The fields can only be listed on a live object. The shared_ptr destroys it even when an error
  // is thrown below.
  std::shared_ptr<void> example(eventType.create(), eventType.destroy);
  eventType.record().fields(example.get(), reader);

  // Sorts indexes and leaves the parameters where they are, because the index is the place that
  // GetValues needs later.
  std::vector<std::size_t> order(reader.parameters.size());
  for (std::size_t i = 0; i < order.size(); i++) order[i] = i;
  std::stable_sort(order.begin(), order.end(), [&](std::size_t a, std::size_t b) {
    return lower(reader.parameters[a].name) < lower(reader.parameters[b].name);
  });
  std::map<Kind, int> count;
  for (std::size_t place : order) {
    const Parameter& parameter = reader.parameters[place];
    const engine::ValueType& value = parameter.value->element();
    // Kind::Custom covers more than one type, so the type itself is compared too.
    const Column* column = std::find_if(std::begin(columns), std::end(columns), [&](const Column& c) {
      return c.kind == value.kind && (c.kind != Kind::Custom || *value.info == typeid(engine::DateTime));
    });
    auto where = [&] {
      return fmt::format("valueType={}, EventType={}, EventName={}", engine::typeName(*value.info),
                         eventType.name(), marker->EventName);
    };
    if (column == std::end(columns))
      throw engine::Error(
          fmt::format("Invalid event parameter value type. memberName={}, {}", parameter.name, where()));
    // Each kind counts from 1. For GameStartedEvent this gives ColdBooted b_param1, IsFirstSession
    // b_param2, PackageName s_param1, PackageSignature s_param2 and Store s_param3.
    std::string name = column->prefix + std::to_string(++count[value.kind]);
    if (!IsValidEventParamName(name))
      throw engine::Error(fmt::format(
          "Invalid event parameter name generated. We will need to add more parameters of this type to "
          "the BigQuery database. memberName={}, paramName={}, {}",
          parameter.name, name, where()));
    definition.EventParams.push_back(
        {parameter.name, std::move(name), value.kind, parameter.required, place});
  }
  // Has to come after the loop, as the hash covers the finished list of columns.
  definition.SchemaHash = definition.GenerateSchemaHash();
  return definition;
}

EventDefinitions::EventDefinitions() {
  const auto marked = engine::types::withAttribute<EventAttribute>();
  for (const engine::TypeEntry* type : engine::types::all()) {
    // A marked type that can't be created or lists no fields is passed over here without an error;
    // it shows up only when GetEventDefinition finds nothing.
    if (type->module == "tests" || !type->create || !type->record) continue;
    if (MarkerOf(*type, marked)) eventDefinitions_.emplace(*type->info, GenerateEventDefinition(*type));
  }
}

const EventDefinition& EventDefinitions::GetEventDefinition(const std::type_info& eventType) const {
  auto found = eventDefinitions_.find(eventType);
  if (found == eventDefinitions_.end())
    throw engine::MissingKeyError("There is no definition of the event " + engine::typeName(eventType));
  return found->second;
}

}  // namespace QuellarAnalytics
