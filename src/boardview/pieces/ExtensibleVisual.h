#pragma once

#include "engine/scene/Object.h"

namespace DunmereGameBoard {

// Marks components that another one on their object may adjust.
class IExtensibleVisual {
 protected:
  ~IExtensibleVisual() = default;
};

template <class T>
class ExtensibleVisual : public Component, public IExtensibleVisual {
 protected:
  T* Extension() const { return object()->template get<T>(); }  // none: its own settings hold
};

}  // namespace DunmereGameBoard
