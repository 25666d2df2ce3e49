#pragma once

#include "engine/animation/Animator.h"
#include "meta/world/customisation/Customization.h"

// Decorations of the map that change as the story goes on: each look is a clip of its animator.
namespace Dunmere::Props {

class Prop final : public QuellarModules::RemodraCustomization::ICustomizableVisualizer,
                   public QuellarModules::RemodraCustomization::ICustomizableProvider,
                   public QuellarModules::RemodraCore::IObjectId {
 public:
  void fields(Fields& f) override { f("id", id), f("Type", Type); }
  std::string Id() const override { return id; }
  std::string CustomizableId() const override { return id; }
  void RegisterCustomizables(QuellarModules::RemodraCustomization::ICustomizablesRegistry& registry) override;
  std::vector<std::string> GetVariations() const;
  std::string GetEntryState() const;                         // the look before any change; empty for none
  void SetVariation(const std::string& variation);           // as it changes
  void SetVariationLastFrame(const std::string& variation);  // as it is
  float SecondsToChange(const std::string& variation) const;
  void SetDefaultVariation() { SetVariationLastFrame(GetEntryState()); }

  std::string id;
};

struct Bounds {
  engine::Vec3 min, max;
  engine::Vec3 center() const { return (min + max) * 0.5f; }
  engine::Vec3 size() const { return max - min; }
};
class IPropBoundsCalculator {
 public:
  virtual ~IPropBoundsCalculator() = default;
  virtual std::optional<Bounds> TryGetBoundsForProp(
      const Prop& prop) const = 0;  // none: nothing is to be seen
};

}  // namespace Dunmere::Props
