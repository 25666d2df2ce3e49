#pragma once

#include "engine/resources/Asset.h"
#include "engine/types/Types.h"
#include "foundation/configuration/Configuration.h"
#include "foundation/prefs/UserSettings.h"

// Lessons on the game's screens, as they are authored, and what is kept of them.
namespace QuellarModules::ViewTutorials {

// An element of a view, by the names below the view's root.
struct TutorialViewElementPath {
  std::string elementPath;
  bool isDynamicPath = false;  // of something that is made while the game runs
  void fields(Fields& f) { f("elementPath", elementPath), f("isDynamicPath", isDynamicPath); }
};

class ITutorialStep {
 public:
  virtual const std::string& ViewName() const = 0;  // with which the name of the step's view begins
  virtual const std::string& TutorialStepContentName() const = 0;
  virtual const std::string& StepName() const = 0;
  virtual bool HasDarkOverlay() const = 0;

 protected:
  ~ITutorialStep() = default;
};
class TutorialStep final : public ITutorialStep {
 public:
  void fields(Fields& f) {
    f("stepName", stepName_), f("viewGuid", viewGuid), f("viewName", viewName);
    f("tutorialStepContentName", tutorialStepContentName);
    f("tutorialStepContentGuid", tutorialStepContentGuid), f("hasDarkOverlay", hasDarkOverlay);
  }
  const std::string& ViewName() const override { return viewName; }
  const std::string& TutorialStepContentName() const override { return tutorialStepContentName; }
  const std::string& StepName() const override { return stepName_; }
  void SetStepName(std::string name) { stepName_ = std::move(name); }
  bool HasDarkOverlay() const override { return hasDarkOverlay; }

  std::string viewName, tutorialStepContentName;
  std::string viewGuid, tutorialStepContentGuid;  // for tools
  bool hasDarkOverlay = true;

 private:
  std::string stepName_;
};

// When it is remembered that a player has had a lesson.
enum class TutorialPersistBehaviour : std::int32_t { Never = 0, OnStart = 1, OnFinish = 2 };
ENUM(TutorialPersistBehaviour, Never, OnStart, OnFinish)

// The name of its asset is that of the lesson.
class TutorialDefinition final {
 public:
  void fields(Fields& f) {
    f("stepsFolderGuid", stepsFolderGuid), f("steps", steps), f("persistId", persistId);
    f("persistBehaviour", persistBehaviour), f("tutorialConditionId", tutorialConditionId);
    f("tutorialEventsId", tutorialEventsId), f("tutorialModelId", tutorialModelId);
  }
  const std::string& Name() const;

  std::string stepsFolderGuid;
  std::vector<TutorialStep> steps;
  std::string persistId;
  TutorialPersistBehaviour persistBehaviour = TutorialPersistBehaviour::Never;
  std::string tutorialConditionId, tutorialEventsId, tutorialModelId;  // empty: none
};
// All lessons; the first one that can start does.
class TutorialsDatabase final {
 public:
  void fields(Fields& f) { f("tutorialDefinitions", tutorialDefinitions); }
  std::vector<Asset<TutorialDefinition>> tutorialDefinitions;
};

class ITutorialDatabase {
 public:
  virtual ~ITutorialDatabase() = default;
  virtual const std::vector<Asset<TutorialDefinition>>& RegisteredTutorials() const = 0;
};
class TutorialDatabase final : public ITutorialDatabase {
 public:
  TutorialDatabase();
  const std::vector<Asset<TutorialDefinition>>& RegisteredTutorials() const override { return *tutorials_; }

 private:
  const std::vector<Asset<TutorialDefinition>>* tutorials_;
};

// The player's record of lessons.
class TutorialPersistableState final : public Quellar::IPersistableState<TutorialPersistableState> {
 public:
  void fields(Fields& f) { f("completedTutorials", CompletedTutorials); }
  bool HasCompletedTutorial(const std::string& id) const;
  bool AddCompletedTutorial(const std::string& id);  // false: it is empty or known
  void RemoveCompletedTutorial(const std::string& id);
  // No lesson is ever forgotten by a merge.
  void MergeFromOther(const TutorialPersistableState& newest, const TutorialPersistableState* last) override;

  std::vector<std::string> CompletedTutorials;
};

struct ViewTutorialsConfiguration {
  std::vector<std::string> BlacklistedTutorials;  // names of lessons that are not to be given
  void fields(Fields& f) { f("BlacklistedTutorials", BlacklistedTutorials); }
};

}  // namespace QuellarModules::ViewTutorials
