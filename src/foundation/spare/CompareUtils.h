#pragma once

#include "foundation/json/JsonSerializer.h"

namespace CompareUtils {

// Texts are equal whatever their case, and none is equal to nothing, not even to none. Of two lists only the
// items of the first are looked at; the second must have as many.
bool AreObjectsEqual(const engine::Value& obj1, const engine::Value& obj2);
// All that two records list.
template <class A, class B>
bool AreObjectsEqual(const A& obj1, const B& obj2) {
  if constexpr (!std::is_same_v<A, B>)
    return false;
  else
    return typeid(obj1) == typeid(obj2) &&
           AreObjectsEqual(JsonSerializer::EncodeValue(&obj1, engine::valueType<A>()),
                           JsonSerializer::EncodeValue(&obj2, engine::valueType<B>()));
}

}  // namespace CompareUtils
