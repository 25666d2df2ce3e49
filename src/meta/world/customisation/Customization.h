/*
 * Declares the saved state of customisation and the interfaces through which looks are chosen,
 * customisables looked up and visualizers found. String ids tie them together: the model maps the
 * id of a customisable to the id of a variation without knowing either object, and the registries
 * turn an id into an object or a list. Model and registries don't call each other, so removing a
 * customisable from one leaves the other as it was. Pointers handed out are borrowed.
 */
#pragma once

#include <map>
#include <memory>
#include <optional>
#include <set>
#include <string>
#include <vector>

#include "engine/scene/Object.h"
#include "foundation/prefs/UserSettings.h"

// Things of the world that change their looks: which look each has now, and who shows it.
namespace QuellarModules::RemodraCore {

class IObjectId {
 public:
  virtual ~IObjectId() = default;
  virtual std::string Id() const = 0;
};
// Gives an object of the scene an id that is set as data, through its fields.
class GameObjectId final : public engine::Component, public IObjectId {
 public:
  void fields(Fields& f) override { f("id", id); }
  std::string Id() const override { return id; }
  std::string id;
};

}  // namespace QuellarModules::RemodraCore

namespace QuellarModules::RemodraCustomization {

using RemodraCore::IObjectId;

// Three maps by customisable id: the look now, the choice remembered from before, and whether the
// user may edit it. They are independent, so an id can be in one and missing from the others.
struct CustomizationPersistableState final : Quellar::IPersistableState<CustomizationPersistableState> {
  std::map<std::string, std::string> CustomizableVariations, PreviousVariations;
  std::map<std::string, bool> EditableCustomizables;
  void fields(Fields& f) {
    // The short keys, not the member names, identify the maps to whoever walks the fields.
    // Changing one breaks the match with data written under it.
    f("cv", CustomizableVariations), f("pv", PreviousVariations), f("ec", EditableCustomizables);
  }
  // last is the state that newest is compared with to find out what is new; it may be null.
  void MergeFromOther(const CustomizationPersistableState& newest,
                      const CustomizationPersistableState* last) override;
};

class ICustomizationModel {
 public:
  virtual ~ICustomizationModel() = default;
  // Raised on every SetVariation, even when the look stays the same. On a first choice old equals
  // new, so comparing the two doesn't show that it was the first.
  engine::Event<const std::string&, const std::string&, const std::string&>
      VariationChanged;  // (id, old, new)
  // Raised on unlocking only, each time with true. Clear and RemoveCustomizable take the right
  // away without raising it.
  engine::Event<const std::string&, bool> UserEditableChanged;
  // Not saved: whoever sets it saves the document.
  virtual void SetVariation(const std::string& customizableId, const std::string& variationId) = 0;
  // Nothing when no look was chosen; the default variation is not filled in here.
  virtual std::optional<std::string> TryGetVariation(const std::string& customizableId) const = 0;
  virtual std::optional<std::string> TryGetPreviousChoice(const std::string& customizableId) const = 0;
  // Independent of SetVariation: neither call updates the other's value, and this one raises no
  // event.
  virtual void SetPreviousChoice(const std::string& customizableId, const std::string& variationId) = 0;
  // False for an id that was not unlocked.
  virtual bool IsCustomizableUserEditable(const std::string& id) const = 0;
  virtual void UnlockCustomizableForUserEditing(const std::string& id) = 0;
  // Forgets looks and editing rights but not the previous choices.
  virtual void Clear() = 0;
  virtual void RemoveCustomizable(const std::string& customizableId) = 0;
  // Counts the customisables that have this look now. An empty exclude leaves none out.
  virtual std::int32_t CountVariationIdUsed(const std::string& variationId,
                                            const std::string& excludeCustomizableId = {}) const = 0;
  // Changes are tried out on a copy, which is kept or thrown away.
  virtual void StartNonPersistedState() = 0;
  // With true the copy replaces the stored state, with false it is dropped. Throws if no trial was
  // started, just as starting throws if one is running.
  virtual void StopNonPersistedState(bool persist) = 0;
};

// Every value has its number written out, so adding a name between them doesn't shift the others.
// ENUM repeats the names, so a new one goes in both places.
enum class CustomizableType : std::int32_t { Primary = 0, Secondary = 1, Wardrobe = 2, Salon = 3 };
ENUM(CustomizableType, Primary, Secondary, Wardrobe, Salon)

class ICustomizableVariation : public IObjectId {
 public:
  virtual std::string Name() const = 0;
  virtual std::string Label() const = 0;
  virtual bool IsUserSelectable() const = 0;
};
class ICustomizable : public IObjectId {
 public:
  virtual std::string Name() const = 0;
  virtual std::string Group() const = 0;
  virtual const ICustomizableVariation* DefaultVariation() const = 0;  // may be none
  virtual std::vector<const ICustomizableVariation*> Variations() const = 0;
  virtual const ICustomizableVariation* GetVariation(const std::string& id) const = 0;
  virtual std::string GetIconId(const std::string& variationId) const = 0;
  virtual bool RequiresUserChoice() const = 0;
};
class ICustomizableWithCategory : public ICustomizable {
 public:
  virtual std::string Category() const = 0;
};

// Links between customisables.
class ICustomizableIdList {
 public:
  virtual ~ICustomizableIdList() = default;
  virtual void Register(const std::string& customizableId, const std::string& otherCustomizable) = 0;
  // Takes out one entry; an unknown pair is passed over.
  virtual void Remove(const std::string& customizableId, const std::string& otherCustomizable) = 0;
  // Null rather than an empty list when there is none.
  virtual const std::vector<std::string>* TryGet(const std::string& customizableId) const = 0;
};
class ICustomizablesRegistry {
 public:
  virtual ~ICustomizablesRegistry() = default;
  engine::Event<> ConnectionChanged;
  virtual ICustomizable* TryGetCustomizableFromId(const std::string& id) const = 0;
  // The registry keeps a share of the object until it is removed or another with the same id is
  // registered.
  virtual void RegisterCustomizable(std::shared_ptr<ICustomizable> customizable) = 0;
  virtual void RemoveCustomizable(const ICustomizable& customizable) = 0;
  // Adds to what is there, so a list given twice is held twice, until it has been removed as
  // often.
  virtual void AddPreferredVariationIds(const std::string& id,
                                        const std::vector<std::string>& variationIds) = 0;
  virtual void RemovePreferredVariationIds(const std::string& id,
                                           const std::vector<std::string>& variationIds) = 0;
  virtual const std::vector<std::string>* TryGetPreferredVariationIds(const std::string& id) const = 0;
  virtual std::vector<ICustomizable*> IterateAllCustomizables() const = 0;
  virtual ICustomizableIdList& Secondaries() = 0;
  virtual ICustomizableIdList& Connections() = 0;
};
class ICustomizableProvider {
 public:
  virtual void RegisterCustomizables(ICustomizablesRegistry& registry) = 0;

 protected:
  // Protected and not virtual: a provider can't be deleted through this interface, so whoever
  // holds it this way doesn't own it.
  ~ICustomizableProvider() = default;
};

// Shows a customisable in a scene.
class ICustomizableVisualizer : public engine::Component {
 public:
  // Must give the same answer while registered, as both Add and Remove file the visualizer by it.
  virtual std::string CustomizableId() const = 0;
  RemodraCustomization::CustomizableType Type = CustomizableType::Primary;
};
class ICustomizableVisualizerRegistry {
 public:
  virtual ~ICustomizableVisualizerRegistry() = default;
  // Says only that something was added or removed. Listeners have to look up their visualizer
  // again, as the first for an id may be another one now.
  engine::Event<> Changed;
  virtual void Add(ICustomizableVisualizer* visualizer) = 0;
  virtual void Remove(ICustomizableVisualizer* visualizer) = 0;
  virtual ICustomizableVisualizer* TryGetVisualizer(const std::string& id) const = 0;  // the first that came
  virtual std::vector<ICustomizableVisualizer*> IterateAll() const = 0;                // one for each id
};

}  // namespace QuellarModules::RemodraCustomization

using QuellarModules::RemodraCustomization::ICustomizableVisualizerRegistry;
using QuellarModules::RemodraCustomization::ICustomizationModel;
