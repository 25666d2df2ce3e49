/*
 * Loads the database of authored tutorials and keeps the list of completed ids. TutorialDatabase
 * points at the loaded asset's list, or at an empty one when there is no asset. The persistable
 * state handles its vector as a set: AddCompletedTutorial turns away empty and known ids, and
 * merging goes through it too.
 */
#include "ui/tutorials/TutorialDefinitions.h"

#include <algorithm>

#include "engine/resources/Resources.h"

namespace QuellarModules::ViewTutorials {

TYPE(TutorialStep)
TYPE(TutorialDefinition)
TYPE(TutorialsDatabase)
TYPE(TutorialPersistableState, Quellar::SettingsProviderAttribute("menuTutorial", false))
TYPE(ViewTutorialsConfiguration, ConfigProvider{"ViewTutorialsConfiguration"})

const std::string& TutorialDefinition::Name() const {
  return engine::resources::nameOf(this);
}

TutorialDatabase::TutorialDatabase() {
  // Static, because tutorials_ keeps pointing into it after the constructor has returned.
  static const TutorialsDatabase none;
  auto* found = engine::resources::exists("TutorialsDatabase")
                    ? engine::resources::load<TutorialsDatabase>("TutorialsDatabase")
                    : nullptr;
  // A load that returns null also ends at the empty list.
  tutorials_ = &(found ? found : &none)->tutorialDefinitions;
}

bool TutorialPersistableState::HasCompletedTutorial(const std::string& id) const {
  return std::ranges::find(CompletedTutorials, id) != CompletedTutorials.end();
}
bool TutorialPersistableState::AddCompletedTutorial(const std::string& id) {
  if (id.empty() || HasCompletedTutorial(id)) return false;
  CompletedTutorials.push_back(id);
  return true;
}
void TutorialPersistableState::RemoveCompletedTutorial(const std::string& id) {
  auto known = std::ranges::find(CompletedTutorials, id);
  if (known != CompletedTutorials.end()) CompletedTutorials.erase(known);
}
void TutorialPersistableState::MergeFromOther(const TutorialPersistableState& newest,
                                              const TutorialPersistableState*) {
  // Ids already here keep their place and new ones go behind: A, B merged with B, C gives A, B, C.
  for (const std::string& id : newest.CompletedTutorials) AddCompletedTutorial(id);
}

}  // namespace QuellarModules::ViewTutorials
