#pragma once

#include <string_view>

#include "engine/types/ValueType.h"

namespace engine {

// Whether a field that is none is left out of a written document.
enum class NullOmissionOption : std::int32_t { DefaultBehavior = 0, NeverOmitNull = 1, AlwaysOmitNull = 2 };

// Visits the fields of a record, in order. Templates, settings, documents, copies and clips all read the one
// list that a type gives in its `fields` function:
//
//   void fields(Fields& f) override {
//     VisualComponent::fields(f);
//     f("mode", mode); f("shakeAmount", shakeAmount);
//   }
class Fields {
 public:
  virtual ~Fields() = default;

  template <class T>
  void operator()(std::string_view name, T& value,
                  NullOmissionOption omission = NullOmissionOption::DefaultBehavior) {
    field(name, &value, valueType<T>(), omission);
  }
  virtual void field(std::string_view name, void* value, const ValueType& type,
                     NullOmissionOption omission) = 0;
};

}  // namespace engine

using engine::Fields;
