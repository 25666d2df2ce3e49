/*
 * Connects the props of the map with the customization model. A prop offers the clips of its
 * animator as variations, and PropHandler plays the clip that the model names for the prop's id. A
 * change made while the prop is there plays as a change; a look found at creation or after a sync
 * is shown at its end at once. PropBoundsCalculator measures how much room a prop takes, and
 * PropsSystem builds both services.
 */
#include "meta/world/map/Props.h"

#include <algorithm>

#include "engine/render/Renderer.h"
#include "engine/scene/Scene.h"
#include "foundation/composition/Producer.h"
#include "foundation/lifecycle/LifecycleBroadcasting.h"

namespace Dunmere::Props {

using namespace QuellarModules::RemodraCustomization;
TYPE(Prop, engine::attributes::needs<LifecycleBroadcaster>(), engine::attributes::needs<engine::Animator>())

namespace {

// The clip's name serves as id and as name, so a look that comes back from the model can go to the
// animator as it is.
class PropVariation final : public ICustomizableVariation {
 public:
  explicit PropVariation(std::string clip) : clip_(std::move(clip)) {}
  std::string Id() const override { return clip_; }
  std::string Name() const override { return clip_; }
  std::string Label() const override { return {}; }
  bool IsUserSelectable() const override { return false; }

 private:
  std::string clip_;
};
class PropCustomizable final : public ICustomizable {
 public:
  // Takes copies of the id, names and clips and keeps no link to the prop, so it may outlive it.
  // Clips that change later are not seen.
  explicit PropCustomizable(const Prop& prop)
      : id_(prop.Id()),
        name_(prop.object()->scene() + "/" + prop.object()->name()),
        entry_(prop.GetEntryState()) {
    for (const std::string& clip : prop.GetVariations()) variationsList_.emplace_back(clip);
  }
  std::string Id() const override { return id_; }
  std::string Name() const override { return name_; }
  std::string Group() const override { return {}; }
  // Null for a prop without clips: its entry state is empty and no variation has that id.
  const ICustomizableVariation* DefaultVariation() const override { return GetVariation(entry_); }
  // The pointers lead into variationsList_, which is filled in the constructor and not changed
  // after, so they hold as long as this object does.
  std::vector<const ICustomizableVariation*> Variations() const override {
    std::vector<const ICustomizableVariation*> all;
    for (const PropVariation& one : variationsList_) all.push_back(&one);
    return all;
  }
  const ICustomizableVariation* GetVariation(const std::string& id) const override {
    auto found = std::ranges::find(variationsList_, id, &PropVariation::Id);
    return found == variationsList_.end() ? nullptr : &*found;
  }
  std::string GetIconId(const std::string&) const override { return {}; }
  bool RequiresUserChoice() const override { return false; }

 private:
  std::string id_, name_, entry_;
  std::vector<PropVariation> variationsList_;
};

// Props show the look that the model has for them.
class PropHandler final : public ComponentLifecycleHandler<Prop> {
 public:
  PropHandler(ICustomizationModel& model, IUserSettings& userSettings)
      : ComponentLifecycleHandler(InitializationTiming::Creation), customizationModel_(model) {
    // The new look is noted before it is played. A sync that comes while the clip still runs then
    // finds no difference and doesn't jump to its end. Ids without a living prop are passed over.
    changed_ =
        model.VariationChanged.add([this](const std::string& id, const std::string&, const std::string& now) {
          auto found = props_.find(id);
          if (found == props_.end()) return;
          found->second.look = now;
          found->second.prop->SetVariation(now);
        });
    // What was mended on another phone stands there at once.
    synced_ = userSettings.SettingsSynced.add([this] {
      for (auto& [id, shown] : props_)
        if (const std::string look = LookOf(*shown.prop); std::exchange(shown.look, look) != look)
          shown.prop->SetVariationLastFrame(look);
    });
  }
  void InitializeComponent(Prop* prop) override {
    const std::string look = LookOf(*prop);
    props_.emplace(prop->id, Shown{prop, look});  // the first of an id follows changes
    prop->SetVariationLastFrame(look);
  }
  void TeardownComponent(Prop* prop) override { props_.erase(prop->id); }

 private:
  struct Shown {
    Prop* prop;
    std::string look;
  };
  // A prop that the model knows nothing about gets its first clip. Without clips the look is
  // empty, which the setters ignore.
  std::string LookOf(const Prop& prop) const {
    return customizationModel_.TryGetVariation(prop.id).value_or(prop.GetEntryState());
  }
  ICustomizationModel& customizationModel_;
  std::map<std::string, Shown> props_;
  // Declared last and so destroyed first, before the map that their callbacks use.
  engine::ScopedToken changed_, synced_;
};

class PropBoundsCalculator final : public IPropBoundsCalculator {
 public:
  std::optional<Bounds> TryGetBoundsForProp(const Prop& prop) const override {
    // Looks that are not shown count too.
    std::optional<Bounds> all;
    for (engine::Renderer* renderer : prop.object()->getAllBelow<engine::Renderer>(true)) {
      engine::Vec3 min, max;
      // Renderers without a box, or with one shrunk to a point, are left out; otherwise a point
      // far off would stretch the result. A flat box counts, as only two or fewer of its axes are
      // equal.
      if (!renderer->worldBox(min, max) || (min.x == max.x && min.y == max.y && min.z == max.z)) continue;
      // The first box is the start, so the result needs no made-up limits: x from 0 to 2 and then
      // from 1 to 5 gives 0 to 5.
      if (!all) all = Bounds{min, max};
      all->min = {std::min(all->min.x, min.x), std::min(all->min.y, min.y), std::min(all->min.z, min.z)};
      all->max = {std::max(all->max.x, max.x), std::max(all->max.y, max.y), std::max(all->max.z, max.z)};
    }
    return all;
  }
};

}  // namespace

std::vector<std::string> Prop::GetVariations() const {
  auto* animator = object()->get<engine::Animator>();
  return animator ? animator->clipNames() : std::vector<std::string>();
}
// Depends on the order of the clips: whichever comes first is the look of an unmended prop.
std::string Prop::GetEntryState() const {
  auto clips = GetVariations();
  return clips.empty() ? "" : clips.front();
}
// An empty name or a missing animator changes nothing, so callers may pass on what GetEntryState
// returns without a check.
void Prop::SetVariation(const std::string& variation) {
  if (auto* animator = object()->get<engine::Animator>(); animator && !variation.empty())
    animator->play(variation);
}
void Prop::SetVariationLastFrame(const std::string& variation) {
  if (auto* animator = object()->get<engine::Animator>(); animator && !variation.empty())
    animator->play(variation, 0, 1);
}
float Prop::SecondsToChange(const std::string& variation) const {
  auto* animator = object()->get<engine::Animator>();
  return animator ? animator->clipLength(variation) : 0;
}
void Prop::RegisterCustomizables(ICustomizablesRegistry& registry) {
  registry.RegisterCustomizable(std::make_shared<PropCustomizable>(*this));
}

struct PropsSystem {
  std::unique_ptr<IPropBoundsCalculator> propBoundsCalculator;
  std::shared_ptr<void> handler;
  // Neither pointer may be null. The handler keeps a reference to the model, which must therefore
  // outlive it.
  static PropsSystem Build(ICustomizationModel* customizationModel, IUserSettings* userSettings) {
    return {std::make_unique<PropBoundsCalculator>(),
            std::make_shared<PropHandler>(*customizationModel, *userSettings)};
  }
};
BUILDER(PropsSystem)

}  // namespace Dunmere::Props
