/*
 * Files plug-ins under the id on their class and works out which tutorials are still to be given.
 * Persistence picks the logic for an id anew on each question: the tutorial's definition names a
 * model, and the model makes the logic. After a change the logic is asked again, and its answer
 * decides whether settings are saved. The list of tutorials that can start rests on this, while
 * the blacklist and the blockers are separate questions.
 */
#include "ui/tutorials/TutorialRegistries.h"

#include <algorithm>

#include "engine/core/Errors.h"
#include "engine/types/TypeName.h"

namespace QuellarModules::ViewTutorials {

TYPE(TutorialDisableCondition, TutorialConditionIdAttribute{"ViewTutorials/DisableTutorial"})
TYPE(DefaultTutorialModel, TutorialModelIdAttribute{TutorialModelIdAttribute::DefaultId})

template <class Entry, class IdAttribute>
void TutorialIdRegistry<Entry, IdAttribute>::Add(std::shared_ptr<Entry> entry) {
  // typeid looks at the object behind the pointer, so the id comes from the concrete class and not
  // from Entry. The entry must not be null.
  const std::type_info& type = typeid(*entry);
  const engine::TypeEntry* known = engine::types::find(type);
  const auto* id = known ? known->attribute<IdAttribute>() : nullptr;
  if (!id)
    throw engine::Error(std::string("Could not get ") + idName_ + " attribute from " +
                        std::string(engine::shortTypeName(type)));
  // emplace does not replace, so the first entry under an id stays and a second one throws.
  if (!entries_.emplace(id->Identifier, std::move(entry)).second)
    throw engine::ArgumentError(id->Identifier + " already added to " + name_);
}
// Add is defined in this file and not in the header, so each pairing used elsewhere has to be
// instantiated here or it will not link.
template class TutorialIdRegistry<ITutorialCondition, TutorialConditionIdAttribute>;
template class TutorialIdRegistry<ITutorialDataProvider, TutorialDataProviderIdAttribute>;
template class TutorialIdRegistry<ITutorialModel, TutorialModelIdAttribute>;
template class TutorialIdRegistry<ITutorialViewEventHandler, TutorialEventHandlerIdAttribute>;

namespace {

class NullPersistLogic final : public ITutorialPersistLogic {
 public:
  bool HasCompletedTutorial() const override { return false; }
  void AddCompletedTutorial() override {}
  void RemoveCompletedTutorial() override {}
};

}  // namespace

std::unique_ptr<ITutorialPersistLogic> TutorialPersistence::GetTutorialPersistLogic(
    const std::string& id) const {
  for (const auto& definition : tutorialDatabase_->RegisteredTutorials()) {
    if (!definition || definition->persistId != id) continue;
    ITutorialModel* model = tutorialModelRegistry_.GetModelById(definition->tutorialModelId);
    // A model id that nobody registered gets a logic that keeps nothing, so such a tutorial counts
    // as not completed.
    if (!model) return std::make_unique<NullPersistLogic>();
    return model->CreatePersistLogic(persistableState_, id);
  }
  // An id that no definition carries still goes into the player's record.
  return DefaultTutorialModel().CreatePersistLogic(persistableState_, id);
}
void TutorialPersistence::AddCompletedTutorial(const std::string& id) {
  auto logic = GetTutorialPersistLogic(id);
  logic->AddCompletedTutorial();
  // Also true when the id was there before, which saves again. With NullPersistLogic, or an empty
  // id in the default logic, nothing is saved.
  if (logic->HasCompletedTutorial()) userSettings_.SaveLocalSettings();
}
void TutorialPersistence::RemoveCompletedTutorial(const std::string& id) {
  auto logic = GetTutorialPersistLogic(id);
  logic->RemoveCompletedTutorial();
  if (!logic->HasCompletedTutorial()) userSettings_.SaveLocalSettings();
}

std::vector<const TutorialDefinition*> TutorialRegistry::GetTutorialsThatCanStart() const {
  std::vector<const TutorialDefinition*> found;
  // Keeps the database's order, and leaves out a tutorial without steps before its record is asked
  // for.
  for (const auto& definition : tutorialDatabase_->RegisteredTutorials())
    if (definition && !definition->steps.empty() &&
        !tutorialPersistence_.HasCompletedTutorial(definition->persistId))
      found.push_back(definition.get());
  return found;
}

TutorialBlacklistedChecker::TutorialBlacklistedChecker(
    IConfigGetter<ViewTutorialsConfiguration> getter,
    Configuration::IConfigurationRepository& configurationRepository)
    : configGetter_(getter), blacklistedTutorials_(getter.Get()->BlacklistedTutorials) {
  // The stored list is a copy, so it is taken again on each update or it would go stale.
  updated_ = configurationRepository.ConfigurationUpdated.add(
      [this] { blacklistedTutorials_ = configGetter_.Get()->BlacklistedTutorials; });
}
bool TutorialBlacklistedChecker::IsTutorialBlacklisted(const std::string& name) const {
  return !name.empty() && std::ranges::find(blacklistedTutorials_, name) != blacklistedTutorials_.end();
}

bool TutorialsEnabledState::IsEnabled() const {
  // With no blockers none_of is true, so tutorials are on until one objects.
  return std::ranges::none_of(tutorialBlockers_,
                              [](const auto& blocker) { return blocker->ShouldBlockTutorials(); });
}

}  // namespace QuellarModules::ViewTutorials
