#pragma once

#include <map>
#include <memory>
#include <string>
#include <string_view>
#include <typeindex>
#include <vector>

#include "engine/core/Errors.h"
#include "engine/core/Event.h"
#include "foundation/composition/InstanceLocator.h"
#include "foundation/composition/Producer.h"

namespace QuellarModules::DI {

// A wanted object: its class, and for a parameter who asks for it and at which place, counted from 1.
struct Injection {
  const std::type_info* type = nullptr;
  const Producer* consumer = nullptr;
  std::int32_t argument = 0;
};

// One problem of a request.
struct Error {
  std::string kind, Message, StackDump;
  std::string MessageWithStackDump() const { return Message + "\n" + StackDump; }
};

// A built object and what it offers; it is bad when its producer could not build it.
class Product {
 public:
  Product() = default;
  Product(const DI::Producer* producer, Construction construction)
      : Producer(producer), construction_(std::move(construction)) {}
  void* GetInstance(const std::type_info& type) const;  // as that type; null when it offers none
  bool IsBad() const { return !construction_.owner; }
  const Instance& WrappedInstance() const { return construction_.wrapped; }

  const DI::Producer* Producer = nullptr;
  std::vector<Error> Errors;  // why it is bad
  std::int32_t batch = 0;     // the request that made it

 private:
  Construction construction_;
};

// All problems of a request, together.
class ResolveException : public engine::Error {
 public:
  explicit ResolveException(std::vector<DI::Error> errors);
  const char* kindName() const override { return "ResolveException"; }
  std::vector<DI::Error> Errors;
};
class CyclicDependencyException : public engine::Error {
  using Error::Error;
  const char* kindName() const override { return "CyclicDependencyException"; }
};

// One request on its way; those in progress form the resolve stack.
struct ResolveStep {
  Injection injection;
  const Producer* chosen = nullptr;
  bool constructed = false;  // in this very step
  double constructionTimeInMs = 0;
  std::shared_ptr<Product> result;
  std::vector<Error> errors;
};

// --- rules -----------------------------------------------------------------------------------------------

struct Specification {
  enum class Kind { Object, TypeList, Type } kind;
  Instance object;
  std::shared_ptr<void> owner;
  std::vector<const std::type_info*> types;
  Construction (*makeList)(const std::vector<Instance>&) = nullptr;
};
// The rules for one consumer, or for all.
using TypeConfiguration = std::map<std::pair<std::type_index, std::int32_t>, Specification>;

template <class T>
class Rule {
 public:
  Rule(TypeConfiguration& rules, std::int32_t argument) : rules_(rules), argument_(argument) {}
  template <class Other>
  void Use() {
    Use(typeid(Other));
  }
  void Use(const std::type_info& type) { set({Specification::Kind::Type, {}, nullptr, {&type}}); }
  void UseObject(T* object) { set({Specification::Kind::Object, instanceOf(object), nullptr, {}}); }
  void UseObject(std::shared_ptr<T> object) {
    set({Specification::Kind::Object, instanceOf(object.get()), object, {}});
  }
  // For a std::vector of pointers: one built object of each type, in this order.
  void UseInstancesOfTypes(std::vector<const std::type_info*> types)
    requires requires(T list) {
      *list.front();
      list.push_back(nullptr);
    }
  {
    set({Specification::Kind::TypeList,
         {},
         nullptr,
         std::move(types),
         [](const std::vector<Instance>& found) {
           auto list = std::make_shared<T>();
           using Element = std::remove_pointer_t<typename T::value_type>;
           for (Instance i : found) list->push_back(static_cast<Element*>(as(i, typeid(Element))));
           return Construction{list, {list.get(), &typeid(T)}, {}};
         }});
  }

 private:
  static void* as(const Instance& instance, const std::type_info& type) {
    return Product(nullptr, {nullptr, instance, {}}).GetInstance(type);
  }
  void set(Specification s) { rules_.insert_or_assign({typeid(T), argument_}, std::move(s)); }
  TypeConfiguration& rules_;
  std::int32_t argument_;
};

struct Rules {
  TypeConfiguration& rules;
  // `argument`: only for the parameter at this place, counted from 1.
  template <class T>
  Rule<T> WhenInjecting(std::int32_t argument = 0) const {
    return {rules, argument};
  }
  void Use(const std::type_info& wanted, const std::type_info& type) const {
    rules.insert_or_assign({wanted, 0}, Specification{Specification::Kind::Type, {}, nullptr, {&type}});
  }
};

// The rules that say what is handed over where the container alone could not know. They may be added at any
// time; the consumer is the class of its BUILDER or SERVICE line.
class DIConfiguration {
 public:
  Rules ForAll() { return {global_}; }
  template <class T>
  Rules For() {
    return For(typeid(T));
  }
  Rules For(const std::type_info& consumer) { return {perType_[consumer]}; }
  // Whoever is built from a T is built as soon as the T is.
  template <class T>
  void ResolveDependantSystemsWhenResolving() {
    if (!Has(typeid(T))) typesNeedingDependantSystems_.push_back(&typeid(T));
  }
  const Specification* Find(Specification::Kind kind, const Injection& injection) const;
  const std::vector<const std::type_info*>& TypesNeedingDependantSystems() const {
    return typesNeedingDependantSystems_;
  }

 private:
  bool Has(const std::type_info& type) const;
  TypeConfiguration global_;
  std::map<std::type_index, TypeConfiguration> perType_;
  std::vector<const std::type_info*> typesNeedingDependantSystems_;
};

// --- the container ---------------------------------------------------------------------------------------

// Composes the game: knows every builder and service, builds each at most once with what it needs, and hands
// out what was built. Problems of one request are collected and thrown together.
class DIContainer {
 public:
  explicit DIContainer(std::vector<const Producer*> producers = AllProducers());
  ~DIContainer();  // the last built goes first
  DIContainer(const DIContainer&) = delete;

  DIConfiguration Configuration;
  IDIInstanceLocator& InstanceLocator();

  // None for a builder's own class: its services are found through the locator.
  template <class T>
  T* Resolve() {
    return static_cast<T*>(Resolve(typeid(T)));
  }
  void* Resolve(const std::type_info& type);
  // From inside a build: a request on behalf of the class that is being built.
  void* ResolveIntoDependantType(const std::type_info& type, const std::type_info& consumingType);
  // Requests between the two fail together, at the end.
  void BeginResolveBatch();
  void EndResolveBatch();

  // The type of that name, with all its namespaces or none, among what is built or offered; null for none.
  const std::type_info* FindType(std::string_view name) const;
  const std::vector<const Producer*>& FindProducers(const std::type_info& type);
  const std::vector<const Producer*>& GetAllProducers() const { return producers_; }
  // In the order in which they were finished.
  const std::vector<std::shared_ptr<Product>>& GetProducts() const { return products_; }
  const Product* FindProduct(const Producer* producer) const;

  engine::Event<const ResolveStep&> PreResolveStep, PostResolveStep;
  engine::Event<> ResolveBatchStarted, ResolveBatchEnded;

 private:
  class Locator;
  void* ExplicitResolve(Injection injection);
  std::shared_ptr<Product> ResolveInjection(const Injection& injection);
  void DoResolveStep(ResolveStep& step);
  const Producer* Match(ResolveStep& step);
  std::shared_ptr<Product> Construct(const Producer& producer, ResolveStep& step);
  void ResolveDependants(const ResolveStep& step);
  std::string DumpStack() const;
  std::string DumpChain(const Producer* dependant) const;

  std::unique_ptr<Locator> locator_;
  std::vector<const Producer*> producers_;
  std::vector<std::unique_ptr<Producer>> lists_;  // those of type-list rules
  std::map<std::type_index, std::vector<const Producer*>> candidates_;
  std::vector<std::shared_ptr<Product>> products_;
  std::map<const Producer*, std::shared_ptr<Product>> productOf_;
  std::vector<ResolveStep*> stack_;
  std::vector<const std::type_info*> needingDependants_;
  std::vector<Error> batch_;
  std::int32_t batchNumber_ = 0;
  bool batchOpen_ = false;
};

// Every builder and composer that was never built, each after a line feed.
std::string PrintListOfRemainingSystemBuildersNotBooted(const DIContainer& container);

}  // namespace QuellarModules::DI

using QuellarModules::DI::DIContainer;
