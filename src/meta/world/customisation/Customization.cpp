/*
 * Keeps which look each customisable has, and finds the objects and visualizers that belong to an
 * id. CustomizationModel reads and writes through Now(), which is either the stored settings or a
 * trial copy, and raises its events once the change is in place. The registries are maps by id:
 * they share ownership of customisables but hold visualizers as bare pointers, which the lifecycle
 * handler adds and removes along with the component. Build creates the parts and hands the handler
 * its registry; MergeFromOther works on the stored state alone.
 */
#include "meta/world/customisation/Customization.h"

#include <algorithm>

#include "foundation/composition/Producer.h"
#include "foundation/lifecycle/LifecycleBroadcasting.h"

namespace QuellarModules::RemodraCore {
TYPE(GameObjectId)
}

namespace QuellarModules::RemodraCustomization {

using State = CustomizationPersistableState;
TYPE(CustomizationPersistableState, Quellar::SettingsProviderAttribute("props", false))

template <class V>
static std::optional<V> valueOf(const std::map<std::string, V>& map, const std::string& key) {
  // Gives a copy, and nothing at all for an unknown key, so callers can tell a missing entry from
  // an empty string or false.
  auto found = map.find(key);
  return found == map.end() ? std::nullopt : std::optional(found->second);
}

// What the cloud had before is no news, and doesn't replace what was chosen here since.
void State::MergeFromOther(const State& newest, const State* last) {
  // The pointer to member lets one lambda serve both maps. Ids that newest lacks are not visited,
  // so an entry removed over there stays here.
  auto merge = [&](std::map<std::string, std::string> State::* choices) {
    for (const auto& [id, variation] : newest.*choices) {
      std::string& own = (this->*choices)[id];
      // With last a=red and newest a=red, a local a=blue stays; with newest a=green it becomes
      // green. An id that last lacks compares as different, so it is taken as news. Without a last
      // state newest wins throughout.
      if (own.empty() || !last || valueOf(last->*choices, id) != variation) own = variation;
    }
  };
  merge(&State::CustomizableVariations);
  merge(&State::PreviousVariations);
  for (const auto& [id, editable] : newest.EditableCustomizables) {
    bool& own = EditableCustomizables[id];
    // An unlock on either side counts, so merging can't lock a customisable again.
    own = own || editable;
  }
}

namespace {

// Takes one out; an empty list goes.
template <class V>
bool removeFrom(std::map<std::string, std::vector<V>>& lists, const std::string& key, const V& what) {
  // The result tells whether the key had a list, not whether the value was in it.
  auto list = lists.find(key);
  if (list == lists.end()) return false;
  // Takes out the first match only: a value registered twice has to be removed twice.
  if (auto found = std::ranges::find(list->second, what); found != list->second.end())
    list->second.erase(found);
  // Readers rely on this: a key that is present has at least one entry, so front() can be called
  // without a test.
  if (list->second.empty()) lists.erase(list);
  return true;
}

// All access goes through Now(), so callers needn't know whether a trial is running. Only starting
// and stopping a trial touch Persisted() directly.
class CustomizationModel final : public ICustomizationModel {
 public:
  explicit CustomizationModel(IUserSettings& userSettings) : userSettings_(userSettings) {}
  void SetVariation(const std::string& id, const std::string& variation) override {
    // Has to be a copy taken before the write, which overwrites the stored string. A first choice
    // has no old value and reports the new one for both.
    const std::string old = TryGetVariation(id).value_or(variation);
    Now().CustomizableVariations[id] = variation;
    VariationChanged(id, old, variation);
  }
  std::optional<std::string> TryGetVariation(const std::string& id) const override {
    return valueOf(Now().CustomizableVariations, id);
  }
  std::optional<std::string> TryGetPreviousChoice(const std::string& id) const override {
    return valueOf(Now().PreviousVariations, id);
  }
  void SetPreviousChoice(const std::string& id, const std::string& variation) override {
    Now().PreviousVariations[id] = variation;
  }
  bool IsCustomizableUserEditable(const std::string& id) const override {
    return valueOf(Now().EditableCustomizables, id).value_or(false);
  }
  void UnlockCustomizableForUserEditing(const std::string& id) override {
    Now().EditableCustomizables[id] = true;
    UserEditableChanged(id, true);
  }
  void Clear() override {
    // PreviousVariations stays, so TryGetPreviousChoice still answers afterwards. No event is
    // raised, so listeners don't hear of the looks that went.
    Now().CustomizableVariations.clear();
    Now().EditableCustomizables.clear();
  }
  void RemoveCustomizable(const std::string& id) override {
    // As in Clear, the previous choice is kept and nobody is told.
    Now().CustomizableVariations.erase(id);
    Now().EditableCustomizables.erase(id);
  }
  std::int32_t CountVariationIdUsed(const std::string& variation, const std::string& exclude) const override {
    return std::int32_t(std::ranges::count_if(Now().CustomizableVariations, [&](const auto& entry) {
      // With a=red, b=red and c=blue, asking for red without a gives 1; with an empty exclude it
      // gives 2.
      return entry.second == variation && (exclude.empty() || entry.first != exclude);
    }));
  }
  void StartNonPersistedState() override {
    // Trials don't nest: a second start would overwrite the changes of the first, so it throws.
    if (nonPersistedState_) throw engine::Error("Non persisted state already started");
    // Copies the whole state. From here on every getter and setter works on the copy, until
    // StopNonPersistedState.
    nonPersistedState_ = Persisted();
  }
  void StopNonPersistedState(bool persist) override {
    if (!nonPersistedState_)
      throw engine::Error("Non persisted state not started, call StartNonPersistedState first");
    // Replaces the stored state as a whole, so whatever was merged into it during the trial is
    // overwritten too.
    if (persist) Persisted() = *nonPersistedState_;
    // Ends the trial in both cases. Thrown away changes raise no VariationChanged, so whoever
    // shows them has to read the model again.
    nonPersistedState_.reset();
  }

 private:
  State& Persisted() const { return *userSettings_.GetSettings<State>(); }
  // Mutable access from const methods, which is why nonPersistedState_ is mutable. Don't keep the
  // reference across a start or stop, as it may then belong to the other state.
  State& Now() const { return nonPersistedState_ ? *nonPersistedState_ : Persisted(); }
  IUserSettings& userSettings_;
  mutable std::optional<State> nonPersistedState_;
};

class CustomizableIdList final : public ICustomizableIdList {
 public:
  // Keeps the order of registering, and duplicates.
  void Register(const std::string& id, const std::string& other) override { lists_[id].push_back(other); }
  void Remove(const std::string& id, const std::string& other) override { removeFrom(lists_, id, other); }
  const std::vector<std::string>* TryGet(const std::string& id) const override {
    auto found = lists_.find(id);
    // Null when nothing is registered; the list is not empty otherwise. The pointer holds until
    // the last entry of this id is removed.
    return found == lists_.end() ? nullptr : &found->second;
  }

 private:
  std::map<std::string, std::vector<std::string>> lists_;
};

class CustomizablesRegistry final : public ICustomizablesRegistry {
 public:
  ICustomizable* TryGetCustomizableFromId(const std::string& id) const override {
    auto found = customizables_.find(id);
    return found == customizables_.end() ? nullptr : found->second.get();
  }
  void RegisterCustomizable(std::shared_ptr<ICustomizable> customizable) override {
    // Read before the move in the next line, which leaves customizable empty. A second object with
    // the same id takes the place of the first.
    const std::string id = customizable->Id();
    customizables_[id] = std::move(customizable);
  }
  void RemoveCustomizable(const ICustomizable& customizable) override {
    // Goes by id, not by object: whichever customisable is registered under that id is let go.
    customizables_.erase(customizable.Id());
  }
  void AddPreferredVariationIds(const std::string& id, const std::vector<std::string>& ids) override {
    for (const std::string& one : ids) preferred_.Register(id, one);
  }
  void RemovePreferredVariationIds(const std::string& id, const std::vector<std::string>& ids) override {
    for (const std::string& one : ids) preferred_.Remove(id, one);
  }
  const std::vector<std::string>* TryGetPreferredVariationIds(const std::string& id) const override {
    return preferred_.TryGet(id);
  }
  std::vector<ICustomizable*> IterateAllCustomizables() const override {
    std::vector<ICustomizable*> all;
    // The map gives them in the order of their ids, not of registering. The pointers are borrowed.
    for (const auto& [id, one] : customizables_) all.push_back(one.get());
    return all;
  }
  ICustomizableIdList& Secondaries() override { return secondaries_; }
  ICustomizableIdList& Connections() override { return connections_; }

 private:
  std::map<std::string, std::shared_ptr<ICustomizable>> customizables_;
  CustomizableIdList secondaries_, connections_, preferred_;
};

class CustomizableVisualizerRegistry final : public ICustomizableVisualizerRegistry {
 public:
  void Add(ICustomizableVisualizer* visualizer) override {
    // Several visualizers may show the same id. The first added is the one handed out, and when it
    // goes the next takes over.
    visualizers_[visualizer->CustomizableId()].push_back(visualizer);
    Changed();
  }
  void Remove(ICustomizableVisualizer* visualizer) override {
    // Looks under the id the visualizer gives now, so that id must not change between Add and
    // Remove, or its pointer stays in the old list.
    if (removeFrom(visualizers_, visualizer->CustomizableId(), visualizer)) Changed();
  }
  ICustomizableVisualizer* TryGetVisualizer(const std::string& id) const override {
    auto found = visualizers_.find(id);
    return found == visualizers_.end() ? nullptr : found->second.front();
  }
  std::vector<ICustomizableVisualizer*> IterateAll() const override {
    std::vector<ICustomizableVisualizer*> all;
    for (const auto& [id, list] : visualizers_) all.push_back(list.front());
    return all;
  }

 private:
  std::map<std::string, std::vector<ICustomizableVisualizer*>> visualizers_;
};

// Ties the registry's bare pointers to the life of the components: each is added on initialization
// and removed on teardown.
class CustomizableVisualizerHandler final : public ComponentLifecycleHandler<ICustomizableVisualizer> {
 public:
  explicit CustomizableVisualizerHandler(ICustomizableVisualizerRegistry& registry)
      : ComponentLifecycleHandler(InitializationTiming::Creation), registry_(registry) {}
  void InitializeComponent(ICustomizableVisualizer* visualizer) override { registry_.Add(visualizer); }
  void TeardownComponent(ICustomizableVisualizer* visualizer) override { registry_.Remove(visualizer); }

 private:
  ICustomizableVisualizerRegistry& registry_;
};

}  // namespace

struct RemodraCustomizationSystem {
  std::unique_ptr<ICustomizationModel> customizationModel;
  std::unique_ptr<ICustomizablesRegistry> customizablesRegistry;
  std::unique_ptr<ICustomizableVisualizerRegistry> customizableVisualizerRegistry;
  // Declared last and so destroyed first, since the handler refers to the registry above it.
  std::shared_ptr<void> handler;
};
struct RemodraCustomizationSystemBuilder {
  static RemodraCustomizationSystem Build(IUserSettings* userSettings) {
    auto registry = std::make_unique<CustomizableVisualizerRegistry>();
    // The reference stays good when registry is moved below, because only the unique_ptr moves and
    // not the object.
    auto handler = std::make_shared<CustomizableVisualizerHandler>(*registry);
    return {std::make_unique<CustomizationModel>(*userSettings), std::make_unique<CustomizablesRegistry>(),
            std::move(registry), std::move(handler)};
  }
};
BUILDER(RemodraCustomizationSystemBuilder)

}  // namespace QuellarModules::RemodraCustomization
