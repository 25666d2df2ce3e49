/*
 * Sets out the points where other code joins in with tutorials, and the classes behind them.
 * Conditions, data providers, models and view event handlers are shared objects, kept in a map
 * under the id on their TYPE line and looked up by that id. Handlers that hear of every tutorial
 * or step are kept in a plain list instead. For completion, TutorialPersistence asks the
 * definition's model for a logic object, which by default reads and writes the player's record.
 * Registration has to come before lookup, since a missing id gives null and not an error.
 */
#pragma once

#include <map>

#include "ui/tutorials/TutorialDefinitions.h"
#include "ui/views/ViewStack.h"

// Where other modules plug into the lessons on screens: what may start one, what fills it, who hears of it.
namespace QuellarModules::ViewTutorials {

using ViewFramework::IView;

// On the TYPE line of a class that is found by an id.
struct TutorialIdAttribute {
  std::string Identifier;
};
// Each kind of id has its own type, so asking a class for one kind does not bring back the id of
// another.
struct TutorialConditionIdAttribute : TutorialIdAttribute {};
struct TutorialDataProviderIdAttribute : TutorialIdAttribute {};
struct TutorialEventHandlerIdAttribute : TutorialIdAttribute {};
struct TutorialModelIdAttribute : TutorialIdAttribute {
  // The id on the TYPE line of DefaultTutorialModel. A definition gets that model by naming it,
  // once it is registered; one that names no model does not fall back to it.
  static constexpr const char* DefaultId = "DefaultTutorialModel";
  bool IsDefault() const { return Identifier == DefaultId; }
};

class ITutorialCondition {
 public:
  virtual ~ITutorialCondition() = default;
  virtual bool CanRun() const = 0;
};
class ITutorialConditionRegistry {
 public:
  virtual ~ITutorialConditionRegistry() = default;
  virtual void AddCondition(std::shared_ptr<ITutorialCondition> condition) = 0;
  // The registry keeps ownership, so the pointer is borrowed.
  virtual ITutorialCondition* GetConditionById(const std::string& conditionId) const = 0;  // null for none
};

class ITutorialDataProviderElement;
class ITutorialDataProvider {
 public:
  virtual ~ITutorialDataProvider() = default;
  virtual void InitializeElement(ITutorialDataProviderElement& element) = 0;
};
class ITutorialDataProviderRegistry {
 public:
  virtual ~ITutorialDataProviderRegistry() = default;
  virtual void AddDataProvider(std::shared_ptr<ITutorialDataProvider> dataProvider) = 0;
  virtual ITutorialDataProvider* GetDataProviderById(const std::string& dataProviderId) const = 0;
};

class ITutorialViewEventHandler {
 public:
  virtual ~ITutorialViewEventHandler() = default;
  virtual void OnTutorialStarted(IView* view) = 0;
  virtual void OnTutorialEnded(IView* view) = 0;
};
class ITutorialViewEventHandlerRegistry {
 public:
  virtual ~ITutorialViewEventHandlerRegistry() = default;
  virtual void AddEventHandler(std::shared_ptr<ITutorialViewEventHandler> eventHandler) = 0;
  virtual ITutorialViewEventHandler* GetEventHandlerById(const std::string& eventHandlerId) const = 0;
};

// Hears of every lesson, or of every step.
template <class T>
class ITutorialEventHandler {
 public:
  virtual ~ITutorialEventHandler() = default;
  virtual void OnStarted(const T& data) = 0;
  virtual void OnEnded(const T& data) = 0;
};
template <class T>
class ITutorialEventHandlerRegistry {
 public:
  using Handlers = std::vector<std::shared_ptr<ITutorialEventHandler<T>>>;
  virtual ~ITutorialEventHandlerRegistry() = default;
  virtual void AddEventHandler(std::shared_ptr<ITutorialEventHandler<T>> eventHandler) = 0;
  virtual const Handlers& GetRegisteredTutorialEventHandlers() const = 0;  // in the order of their coming
};

// --- what is remembered of lessons ----------------------------------------------------------------------

using TutorialState = IUserSettingsGetter<TutorialPersistableState>;

class ITutorialPersistLogic {
 public:
  virtual ~ITutorialPersistLogic() = default;
  // Asked after a change as well, to decide whether settings are saved, so it has to reflect
  // adding and removing at once.
  virtual bool HasCompletedTutorial() const = 0;
  virtual void AddCompletedTutorial() = 0;
  virtual void RemoveCompletedTutorial() = 0;
};
class ITutorialModel {
 public:
  virtual ~ITutorialModel() = default;
  // The caller owns the result, which is tied to the one id passed in.
  virtual std::unique_ptr<ITutorialPersistLogic> CreatePersistLogic(
      std::shared_ptr<TutorialState> persistableState, const std::string& tutorialDefinitionPersistId) = 0;
  // The time to bring what the lesson needs.
  virtual void OnTutorialWillStart(ITutorialViewEventHandlerRegistry& tutorialEventHandlerRegistry,
                                   ITutorialDataProviderRegistry& tutorialDataProviderRegistry) = 0;
};
class ITutorialModelRegistry {
 public:
  virtual ~ITutorialModelRegistry() = default;
  virtual void AddModel(std::shared_ptr<ITutorialModel> model) = 0;
  // Null has an effect here: completion of a tutorial that names this id is then not kept.
  virtual ITutorialModel* GetModelById(const std::string& modelId) const = 0;
};
class ITutorialPersistence {
 public:
  virtual ~ITutorialPersistence() = default;
  virtual bool HasCompletedTutorial(const std::string& tutorialDefinitionPersistId) const = 0;
  virtual void AddCompletedTutorial(const std::string& tutorialDefinitionPersistId) = 0;
  virtual void RemoveCompletedTutorial(const std::string& tutorialDefinitionPersistId) = 0;
};

// --- what keeps lessons away ----------------------------------------------------------------------------

class ITutorialRegistry {
 public:
  virtual ~ITutorialRegistry() = default;
  // Looks at steps and completion; conditions, the blacklist and blockers are not part of the
  // answer.
  virtual std::vector<const TutorialDefinition*> GetTutorialsThatCanStart() const = 0;
};
class ITutorialBlacklistedChecker {
 public:
  virtual ~ITutorialBlacklistedChecker() = default;
  virtual bool IsTutorialBlacklisted(const std::string& tutorialName) const = 0;
};
class ITutorialBlocker {
 public:
  virtual ~ITutorialBlocker() = default;
  // A single true turns IsEnabled false, whatever the other blockers say.
  virtual bool ShouldBlockTutorials() const = 0;
};
class ITutorialBlockerRegistry {
 public:
  virtual ~ITutorialBlockerRegistry() = default;
  virtual void RegisterTutorialBlocker(std::shared_ptr<ITutorialBlocker> tutorialBlocker) = 0;
};
class ITutorialsEnabledStateReader {
 public:
  virtual ~ITutorialsEnabledStateReader() = default;
  virtual bool IsEnabled() const = 0;
};

// --- as the game has them -------------------------------------------------------------------------------

// Entries by the id of their class.
template <class Entry, class IdAttribute>
class TutorialIdRegistry {
 protected:
  // Both strings are kept as bare pointers for the error texts of Add, so they have to live as
  // long as the registry; the classes below pass literals.
  TutorialIdRegistry(const char* idName, const char* registryName) : idName_(idName), name_(registryName) {}
  // Throws if the class has no attribute of this kind or if its id is taken.
  void Add(std::shared_ptr<Entry> entry);
  // The pointer stays good while the registry lives, since entries are never taken out or
  // replaced.
  Entry* Find(const std::string& id) const {
    auto found = entries_.find(id);
    return found == entries_.end() ? nullptr : found->second.get();
  }

 private:
  const char *idName_, *name_;
  std::map<std::string, std::shared_ptr<Entry>> entries_;
};

// The id registry is a private base, so from outside Add and Find are reached through the
// interface's methods. The same goes for the three registries after this one.
class TutorialConditionRegistry final : public ITutorialConditionRegistry,
                                        TutorialIdRegistry<ITutorialCondition, TutorialConditionIdAttribute> {
 public:
  TutorialConditionRegistry() : TutorialIdRegistry("conditionId", "TutorialConditionRegistry") {}
  void AddCondition(std::shared_ptr<ITutorialCondition> condition) override { Add(std::move(condition)); }
  ITutorialCondition* GetConditionById(const std::string& id) const override { return Find(id); }
};
class TutorialDataProviderRegistry final
    : public ITutorialDataProviderRegistry,
      TutorialIdRegistry<ITutorialDataProvider, TutorialDataProviderIdAttribute> {
 public:
  TutorialDataProviderRegistry() : TutorialIdRegistry("dataProviderId", "TutorialDataProviderRegistry") {}
  void AddDataProvider(std::shared_ptr<ITutorialDataProvider> provider) override { Add(std::move(provider)); }
  ITutorialDataProvider* GetDataProviderById(const std::string& id) const override { return Find(id); }
};
class TutorialModelRegistry final : public ITutorialModelRegistry,
                                    TutorialIdRegistry<ITutorialModel, TutorialModelIdAttribute> {
 public:
  TutorialModelRegistry() : TutorialIdRegistry("modelId", "TutorialModelRegistry") {}
  void AddModel(std::shared_ptr<ITutorialModel> model) override { Add(std::move(model)); }
  ITutorialModel* GetModelById(const std::string& id) const override { return Find(id); }
};
class TutorialViewEventHandlerRegistry final
    : public ITutorialViewEventHandlerRegistry,
      TutorialIdRegistry<ITutorialViewEventHandler, TutorialEventHandlerIdAttribute> {
 public:
  TutorialViewEventHandlerRegistry()
      : TutorialIdRegistry("eventHandlerId", "TutorialViewEventHandlerRegistry") {}
  void AddEventHandler(std::shared_ptr<ITutorialViewEventHandler> handler) override {
    Add(std::move(handler));
  }
  ITutorialViewEventHandler* GetEventHandlerById(const std::string& id) const override {
    // An empty id is turned away before the lookup, so it finds nothing even if a handler was
    // registered under one.
    return IsValidId(id) ? Find(id) : nullptr;
  }
  static bool IsValidId(const std::string& id) { return !id.empty(); }
};

template <class T>
class TutorialEventHandlerRegistry final : public ITutorialEventHandlerRegistry<T> {
 public:
  using Handlers = typename ITutorialEventHandlerRegistry<T>::Handlers;
  void AddEventHandler(std::shared_ptr<ITutorialEventHandler<T>> handler) override {
    // Compares pointers: the same object is kept once, but two objects of one class are both kept.
    for (const auto& known : handlers_)
      if (known == handler) return;
    handlers_.push_back(std::move(handler));
  }
  // A reference to the live list, so adding a handler while walking through it can invalidate the
  // walk.
  const Handlers& GetRegisteredTutorialEventHandlers() const override { return handlers_; }

 private:
  Handlers handlers_;
};
using TutorialDefinitionEventHandlerRegistry = TutorialEventHandlerRegistry<TutorialDefinition>;
using TutorialStepEventHandlerRegistry = TutorialEventHandlerRegistry<ITutorialStep>;

// Writes the lesson into the player's record.
class DefaultTutorialPersistLogic final : public ITutorialPersistLogic {
 public:
  DefaultTutorialPersistLogic(std::shared_ptr<TutorialState> state, std::string persistId)
      : persistableState_(std::move(state)), tutorialDefinitionPersistId_(std::move(persistId)) {}
  bool HasCompletedTutorial() const override {
    // Get is called each time, so the logic holds on to the getter and not to one state object.
    return persistableState_->Get()->HasCompletedTutorial(tutorialDefinitionPersistId_);
  }
  void AddCompletedTutorial() override {
    persistableState_->Get()->AddCompletedTutorial(tutorialDefinitionPersistId_);
  }
  void RemoveCompletedTutorial() override {
    persistableState_->Get()->RemoveCompletedTutorial(tutorialDefinitionPersistId_);
  }

 private:
  std::shared_ptr<TutorialState> persistableState_;
  std::string tutorialDefinitionPersistId_;
};
// Whoever names it in a lesson has it stay away.
class TutorialDisableCondition final : public ITutorialCondition {
 public:
  // Needs no state, so one registered object serves all the tutorials that name its id.
  bool CanRun() const override { return false; }
};

// Keeps completion in the player's record. TutorialPersistence also makes one on the spot for an
// id that no definition has, which works because the model holds no state and needs no
// registration for that.
class DefaultTutorialModel final : public ITutorialModel {
 public:
  std::unique_ptr<ITutorialPersistLogic> CreatePersistLogic(std::shared_ptr<TutorialState> state,
                                                            const std::string& persistId) override {
    return std::make_unique<DefaultTutorialPersistLogic>(std::move(state), persistId);
  }
  void OnTutorialWillStart(ITutorialViewEventHandlerRegistry&, ITutorialDataProviderRegistry&) override {}
};

class TutorialPersistence final : public ITutorialPersistence {
 public:
  TutorialPersistence(std::shared_ptr<TutorialState> persistableState, IUserSettings& userSettings,
                      std::unique_ptr<ITutorialDatabase> tutorialDatabase,
                      ITutorialModelRegistry& tutorialModelRegistry)
      : persistableState_(std::move(persistableState)),
        userSettings_(userSettings),
        tutorialDatabase_(std::move(tutorialDatabase)),
        tutorialModelRegistry_(tutorialModelRegistry) {}
  bool HasCompletedTutorial(const std::string& id) const override {
    // The logic object is made for this one question and then dropped, so a model registered later
    // is picked up on the next call.
    return GetTutorialPersistLogic(id)->HasCompletedTutorial();
  }
  void AddCompletedTutorial(const std::string& id) override;
  void RemoveCompletedTutorial(const std::string& id) override;

 private:
  // That of the lesson's model; a lesson without one is never remembered.
  std::unique_ptr<ITutorialPersistLogic> GetTutorialPersistLogic(const std::string& id) const;
  std::shared_ptr<TutorialState> persistableState_;
  // Borrowed, as is the model registry, so both have to outlive this object. The database is its
  // own.
  IUserSettings& userSettings_;
  std::unique_ptr<ITutorialDatabase> tutorialDatabase_;
  ITutorialModelRegistry& tutorialModelRegistry_;
};

class TutorialRegistry final : public ITutorialRegistry {
 public:
  TutorialRegistry(const ITutorialPersistence& persistence, std::unique_ptr<ITutorialDatabase> database)
      : tutorialPersistence_(persistence), tutorialDatabase_(std::move(database)) {}
  std::vector<const TutorialDefinition*> GetTutorialsThatCanStart() const override;

 private:
  const ITutorialPersistence& tutorialPersistence_;
  std::unique_ptr<ITutorialDatabase> tutorialDatabase_;
};

class TutorialBlacklistedChecker final : public ITutorialBlacklistedChecker {
 public:
  // Reads the configuration at once, so it has to be available by now.
  TutorialBlacklistedChecker(IConfigGetter<ViewTutorialsConfiguration> configGetter,
                             Configuration::IConfigurationRepository& configurationRepository);
  bool IsTutorialBlacklisted(const std::string& tutorialName) const override;

 private:
  IConfigGetter<ViewTutorialsConfiguration> configGetter_;
  std::vector<std::string> blacklistedTutorials_;
  // Declared last and so destroyed first, before the list that its callback writes to.
  engine::ScopedToken updated_;
};

class TutorialsEnabledState final : public ITutorialsEnabledStateReader, public ITutorialBlockerRegistry {
 public:
  // IsEnabled calls through each pointer, so the blocker must not be null. It stays registered as
  // long as this object lives.
  void RegisterTutorialBlocker(std::shared_ptr<ITutorialBlocker> blocker) override {
    tutorialBlockers_.push_back(std::move(blocker));
  }
  bool IsEnabled() const override;

 private:
  std::vector<std::shared_ptr<ITutorialBlocker>> tutorialBlockers_;
};

}  // namespace QuellarModules::ViewTutorials
