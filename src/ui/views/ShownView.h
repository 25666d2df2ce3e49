#pragma once

#include "engine/scene/Object.h"
#include "ui/views/ViewPresentation.h"

namespace QuellarModules::ViewFramework {

// A view that a controller shows, and closes unless somebody else did.
template <class T>
class ShownView {
 public:
  explicit ShownView(IViewPresentation& presentation) : presentation_(presentation) {}
  void Show(T* view) {
    view_ = view;
    object_ = view->gameObject();
    presentation_.ShowView(view);
  }
  bool IsHeld() const { return object_ && view_; }
  void Close(bool animate) {
    if (IsHeld()) presentation_.CloseAndDestroyView(view_, animate);
    view_ = nullptr;
  }

 private:
  IViewPresentation& presentation_;
  T* view_ = nullptr;
  engine::Ref<engine::Object> object_;
};

}  // namespace QuellarModules::ViewFramework
