#pragma once

#include "engine/canvas/Pointer.h"
#include "engine/canvas/Text.h"

namespace engine {

// A line that the player writes. It takes what is typed while it is the selected object: a press selects it,
// a press elsewhere or Return ends that, and others on this object hear of both through ISelect.
class TextInput final : public Component,
                        public IPointerDown,
                        public IPointerClick,
                        public ISelect,
                        public IUpdateSelected {
 public:
  void fields(Fields& f) override {
    f("label", label), f("hint", hint), f("caret", caret), f("value", value_), f("limit", limit);
  }
  void created() override { show(); }
  void enabledChanged(bool on) override;
  void late() override;
  void pointerDown(PointerEvent& e) override;
  void pointerClick(PointerEvent&) override {}
  void selected(bool on) override;
  void updateSelected(bool& used) override;

  const std::string& text() const { return value_; }
  void setText(std::string_view text);  // what can't be typed here is left out
  void select();
  bool isSelected() const { return selected_; }

  Event<> changed;  // by the player
  Event<bool> selectedChanged;
  Ref<Text> label;
  Ref<Object> hint;        // shown while there is no text
  Ref<RectPlace> caret;    // stands in the label's space
  std::int32_t limit = 0;  // in 16-bit units, as names are counted; 0: none

 private:
  bool insert(std::string_view text);
  bool press(std::string_view key);
  void show();
  std::string value_;
  std::size_t at_ = 0;  // the caret's byte
  double lastChange_ = 0;
  bool selected_ = false;
};

}  // namespace engine
