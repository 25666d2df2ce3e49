#pragma once

#include "engine/core/Errors.h"
#include "engine/types/TypeName.h"

// The base of a class that allows one live object at a time.
template <class T>
class SingleInstance {
 public:
  SingleInstance(const SingleInstance&) = delete;

 protected:
  SingleInstance() {
    if (instance)
      throw engine::Error("SingleInstance already initialized: type=" + engine::typeName(typeid(T)));
    instance = static_cast<T*>(this);
  }
  ~SingleInstance() { instance = nullptr; }
  static inline T* instance = nullptr;
};
