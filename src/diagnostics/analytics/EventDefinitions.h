#pragma once

#include <map>
#include <string>
#include <typeindex>
#include <vector>

#include "diagnostics/analytics/Analytics.h"

namespace engine {
struct TypeEntry;
}

// What the records of events look like: for every event class its parameters, and the column of each.
namespace QuellarAnalytics {

struct EventParamDefinition {
  std::string MemberName, ParamName;  // ParamName: the column, "s_param1"
  engine::Kind ValueType;
  bool Required = false;
  std::size_t place = 0;  // among the fields that the event lists
};

struct EventDefinition {
  std::vector<EventParamDefinition> EventParams;  // in the order of their columns
  std::string SchemaHash;
  QuellarAnalytics::EventAttribute EventAttribute;
  std::string className;

  // The shape of the record as text: name, default keys, columns. Its digest is the schema hash.
  std::string GetEventSchemaHashBasis() const {
    return CalculateEventSchemaHashBasis(EventAttribute.EventName, EventParams);
  }
  std::string GenerateSchemaHash() const;
  static std::string CalculateEventSchemaHashBasis(const std::string& eventName,
                                                   const std::vector<EventParamDefinition>& eventParams);
  // The parameters' values in their order; null for none. A point in time is given in seconds since 1970.
  std::vector<engine::Value> GetValues(const std::type_info& type, void* eventObject) const;
};

// Every event class of the game, read once.
class EventDefinitions final {
 public:
  EventDefinitions();
  const EventDefinition& GetEventDefinition(const std::type_info& eventType) const;
  static EventDefinition GenerateEventDefinition(const engine::TypeEntry& eventType);

 private:
  std::map<std::type_index, EventDefinition> eventDefinitions_;
};

// --- for the tools that document events; on a TYPE line ----------------------------------------------------
struct EventCategoryAttribute {
  std::string Category;  // the module that the event belongs to
};
struct EventDescriptionAttribute {
  std::string Description;
};
struct EventPropertyDescriptionAttribute {
  std::string Property, Description;
};
struct PersonalDataAttribute {
  std::string Property;  // its value is personal data of the player
};
namespace NamespaceParser {
std::string GetModuleNameFromNamespace(
    const std::string& fullNamespace);  // "Shop" of "QuellarModules.Shop.UI"
}

// The keys that every record has, and the columns that there are.
const std::vector<std::string>& GetValidDefaultEventParamNames();
bool IsValidEventParamName(const std::string& paramName);

}  // namespace QuellarAnalytics
