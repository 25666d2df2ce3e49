/*
 * Keeps a light's dimensions as they are at the reference scale and applies them anew on creation,
 * after its fields are written and under a new parent.
 */
#pragma once

#include "engine/render/Light2D.h"

namespace DunmereGameBoard::Lights {

// Lets a lamp's light grow with its object.
class Light2dScaleValues final : public Component {
 public:
  void fields(engine::Fields& f) override {
    f("referenceScale", referenceScale), f("innerRadius", innerRadius), f("outerRadius", outerRadius),
        f("normalMapDistance", normalMapDistance);
  }
  void created() override { RefreshValues(); }
  void fieldsWritten() override { RefreshValues(); }
  void parentChanged() override { RefreshValues(); }
  void RefreshValues();
  // With a referenceScale of 2, world scale 3 makes these 1.5 times as large.
  float referenceScale = 1, innerRadius = 0, outerRadius = 1, normalMapDistance = 1;

 private:
  Ref<engine::Light2D> light2D_;
};

}  // namespace DunmereGameBoard::Lights
