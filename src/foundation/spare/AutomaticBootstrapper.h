#pragma once

#include <functional>
#include <map>
#include <memory>
#include <string>
#include <typeindex>
#include <vector>

#include "engine/core/Errors.h"
#include "foundation/composition/Producer.h"

// Composes modules without a container: every builder of a list is built as soon as all it needs is there.
// The game itself has the container.
namespace QuellarModules::Bootstrapping {

// Says what a builder gets where that is ambiguous:
//   configuration.ForSystemBuilder<B>().GivenAbstraction<IStore>().UseImplementor<TestStore>();
//   configuration.ForSystemBuilder<B>().GivenType<Settings>().UseValue(&first, &second);
//                                                              // in the order of the parameters
class InjectionConfiguration {
 public:
  struct Entry {
    const std::type_info *builder, *type;
    const std::type_info* implementation;  // or
    DI::Instance value;
  };

  template <class A>
  struct Implementor {
    InjectionConfiguration& configuration;
    const std::type_info& builder;
    template <class I>
    void UseImplementor() {
      static_assert(!std::is_abstract_v<I>, "an implementation cannot be abstract");
      configuration.implementations.push_back({&builder, &typeid(A), &typeid(I), {}});
    }
  };
  template <class T>
  struct Value {
    InjectionConfiguration& configuration;
    const std::type_info& builder;
    template <class... V>
    void UseValue(V*... values) {
      (configuration.values.push_back(
           {&builder, &typeid(T), nullptr, DI::instanceOf(static_cast<T*>(values))}),
       ...);
    }
  };
  struct Builder {
    InjectionConfiguration& configuration;
    const std::type_info& builder;
    template <class A>
    Implementor<A> GivenAbstraction() {
      static_assert(std::is_abstract_v<A>, "provide an abstract type as an abstraction");
      return {configuration, builder};
    }
    template <class T>
    Value<T> GivenType() {
      return {configuration, builder};
    }
  };
  template <class B>
  Builder ForSystemBuilder() {
    return {*this, typeid(B)};
  }

  std::vector<Entry> implementations, values;
};

// What a waiting builder lacks.
struct SystemBuilderInfo {
  const DI::Producer* systemBuilder;
  std::vector<const std::type_info*> missingArguments;
};

// Tells the root causes: what no other waiting builder would have provided.
class BootstrapException : public engine::Error {
 public:
  explicit BootstrapException(const std::vector<SystemBuilderInfo>& waiting)
      : Error(CreateMessage(waiting)) {}
  const char* kindName() const override { return "BootstrapException"; }
  static std::string CreateMessage(const std::vector<SystemBuilderInfo>& waiting);
};

class AutomaticBootstrapper {
 public:
  ~AutomaticBootstrapper();  // the last built goes first

  InjectionConfiguration Configuration;
  void AddSystemBuilders(const std::vector<const DI::Producer*>& builders);
  template <class T>
  void AddBuildResult(T* object) {
    AddBuildResults({DI::instanceOf(object)});
  }
  void AddBuildResults(const std::vector<DI::Instance>& objects) {
    for (const DI::Instance& object : objects) store(*object.type, object);
  }
  // `onProgress` hears the share that is built, before each attempt.
  void Boot(const std::function<void(float)>& onProgress = {});
  // What was given or built as that type; null for none.
  template <class T>
  T* GetBuildResult() const {
    const Result* found = resultOf(typeid(T));
    return found ? static_cast<T*>(as(found->instance, typeid(T))) : nullptr;
  }
  // By the type as which each was offered.
  std::map<std::type_index, DI::Instance> GetBuildResults() const;
  const std::vector<const DI::Producer*>& GetOrderAfterBuild() const { return order_; }

 private:
  struct Result {
    const std::type_info* type;  // as which it was offered
    DI::Instance instance;
  };
  static void* as(const DI::Instance& instance, const std::type_info& type);
  const Result* resultOf(const std::type_info& type) const;
  void store(const std::type_info& type, const DI::Instance& instance);
  std::vector<void*> argumentsOf(const DI::Producer& builder) const;  // null where one is missing
  void* argument(const std::type_info& type, const DI::Producer& builder, std::size_t index) const;

  std::vector<const DI::Producer*> builders_, order_;
  std::vector<Result> results_;
  std::vector<std::shared_ptr<void>> systems_;
};

}  // namespace QuellarModules::Bootstrapping
