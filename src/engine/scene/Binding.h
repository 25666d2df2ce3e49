#pragma once

#include <string>

#include "engine/scene/Object.h"

namespace engine {

// An authored call: a method, by name, of the components of an object.
struct Binding {
  Ref<Object> target;
  std::string method;
  Value argument;

  void fields(Fields& f) { f("target", target), f("method", method), f("argument", argument); }
  void call() const {
    if (target) target->callMethod(method, argument);
  }
};

}  // namespace engine
