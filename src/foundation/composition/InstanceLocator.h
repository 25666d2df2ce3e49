#pragma once

#include <cstdint>
#include <typeinfo>

namespace QuellarModules::DI {

// Finds what the container has built; builds nothing. A type that nobody built is a NullReferenceError.
class IDIInstanceLocator {
 public:
  virtual ~IDIInstanceLocator() = default;
  template <class T>
  T* Get() {
    return static_cast<T*>(Get(typeid(T)));
  }
  virtual void* Get(const std::type_info& type) = 0;
  virtual std::int32_t Count() const = 0;
};

}  // namespace QuellarModules::DI

using QuellarModules::DI::IDIInstanceLocator;
