/*
 * Small value types that describe a record and its fields, plus a wrapper that ties one of them to
 * a field by its name. They carry data only: apart from two constructors that refuse an empty
 * list, nothing here checks or acts on what it is given.
 */
#pragma once

#include <any>
#include <cstdint>
#include <functional>
#include <string>
#include <utility>
#include <vector>

#include "engine/core/Errors.h"
#include "engine/types/Types.h"

// What a record says of itself to the editor of configurations. The game itself never asks.
//
//   TYPE(ItemPackage, RequireAllAttribute(), on("Items", ArrayFormatAttribute{ArrayFormat::table}))
namespace engine::attributes {

// An attribute of one of the type's fields.
struct OfField {
  std::string field;
  // Keeps the exact class that was passed to on(), so an any_cast to a base of it finds nothing.
  std::any attribute;
};
template <class A>
OfField on(const char* field, A attribute) {
  return {field, std::move(attribute)};
}

}  // namespace engine::attributes

namespace QuellarModules::JsonSchemaGeneration {

enum class ArrayFormat : std::int32_t { tabs, table };
enum class DevelopmentState : std::int32_t { Default, dev, prod };
enum class Platform : std::int32_t { Default, ios, android, fireos, webgl, windows, osx };
// Unscoped, so a value converts to std::int32_t without a cast: HALF can be given to
// GridColumnsAttribute as 6 of its twelfths.
enum ElementWidth : std::int32_t { ONE_TWELFTH = 1, QUARTER = 3, THIRD = 4, HALF = 6, FULL = 12 };

struct ArrayFormatAttribute {
  ArrayFormat format;
};
struct DateAttribute {};
struct DefaultValueAttribute {
  std::any Value;
};
struct DescriptionAttribute {
  std::string Description;
};
struct DevelopmentStateAttribute {
  explicit DevelopmentStateAttribute(std::vector<DevelopmentState> states)
      : DevelopmentStates(std::move(states)) {
    // Tests the member and not the parameter, because the move has already emptied `states`.
    if (DevelopmentStates.empty()) throw engine::Error("Amount of developmentStates can not be 0!");
  }
  std::vector<DevelopmentState> DevelopmentStates;
};
struct GridColumnsAttribute {
  std::int32_t value;  // twelfths
};
struct HeaderTemplateAttribute {
  std::string Header;
};
struct IgnorePropertyAttribute {};
struct PlatformAttribute {
  explicit PlatformAttribute(std::vector<Platform> platforms) : Platforms(std::move(platforms)) {
    if (Platforms.empty()) throw engine::Error("Amount of platforms can not be 0!");
  }
  std::vector<Platform> Platforms;
};
struct PolymorphismEnabledAttribute {
  // Not owned; what typeid gives lives as long as the program.
  const std::type_info* type;  // the kinds of it with a JsonId may stand there
};
struct RequireAllAttribute {};
struct RequiredAttribute {};
struct SchemaEnumAttribute {
  std::string EnumIdentifier;
  bool Autocomplete = false;
};
struct StringEnumAttribute {
  StringEnumAttribute(std::vector<std::string> enums) : Enums(std::move(enums)) {}
  // Calls `list` once, here, and keeps the answer, so later changes at its source don't show. An
  // empty function throws std::bad_function_call.
  StringEnumAttribute(const std::function<std::vector<std::string>()>& list) : Enums(list()) {}
  std::vector<std::string> Enums;
};
struct TitleAttribute {
  std::string Title;
};

}  // namespace QuellarModules::JsonSchemaGeneration
