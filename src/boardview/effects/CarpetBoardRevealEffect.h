#pragma once

#include "engine/scene/Object.h"

namespace DunmereGameBoard {

using engine::Component;
using engine::Object;
using engine::Ref;

// The carpet in the reveal: one look for a single layer, another for more.
class CarpetBoardRevealEffect final : public Component {
 public:
  void fields(engine::Fields& f) override { f("sprite1HP", sprite1HP), f("spriteMultiHP", spriteMultiHP); }
  void SetHP(std::int32_t hp) {
    sprite1HP->setActive(hp < 2);
    spriteMultiHP->setActive(hp > 1);
  }
  Ref<Object> sprite1HP, spriteMultiHP;
};

}  // namespace DunmereGameBoard
