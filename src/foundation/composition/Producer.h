#pragma once

#include <functional>
#include <string>
#include <typeinfo>
#include <vector>

#include "foundation/composition/Members.h"

// How a module joins the game: a builder and one line beside it.
//
//   struct LivesSystem { std::unique_ptr<Lives> lives; ILivesTimer* timer; };  // each pointer is a service
//   struct LivesSystemBuilder { static LivesSystem Build(IInventoryService*, IConfigurationGetter*); };
//                                                 // or Build(LivesNeeds), a struct of such pointers
//   BUILDER(LivesSystemBuilder)                   // builders and composers; in the .cpp
//   SERVICE(FullScreenStack, IDIInstanceLocator)  // a plain class, offered as itself
//                                                 // with what its constructor needs
//
// The container builds each one once, when something first needs it, and keeps it until the game ends.
namespace QuellarModules::DI {

// An object as its most derived class.
struct Instance {
  void* object = nullptr;
  const std::type_info* type = nullptr;
};

template <class T>
Instance instanceOf(T* object) {
  if (!object) return {};
  auto* plain = const_cast<std::remove_const_t<T>*>(object);
  if constexpr (std::is_polymorphic_v<T>)
    return {dynamic_cast<void*>(plain), &typeid(*object)};
  else
    return {plain, &typeid(T)};
}

// What a builder made: the object itself and, of a composite one, the services it offers.
struct Construction {
  std::shared_ptr<void> owner;
  Instance wrapped;
  std::vector<Instance> services;
};

// What the container knows of one builder or class.
struct Producer {
  std::string module;
  const std::type_info* type = nullptr;  // the class of the line
  bool composite = false;                // a builder or composer; a plain class offers only itself
  std::vector<const std::type_info*> needs, outputs;
  std::function<Construction(void* const* arguments)> construct;
  bool takesStruct = false;  // its needs are the members of one

  std::string Name() const;  // without namespaces
  bool Offers(const std::type_info& wanted) const;
};

namespace detail {

template <class M>
struct ServiceOf {
  using Type = void;
};
template <class T>
struct ServiceOf<T*> {
  using Type = std::remove_const_t<T>;
};
template <class T>
struct ServiceOf<std::unique_ptr<T>> : ServiceOf<T*> {};
template <class T>
struct ServiceOf<std::shared_ptr<T>> : ServiceOf<T*> {};
template <class M>
constexpr bool isService = std::is_class_v<typename ServiceOf<M>::Type>;

template <class S>
std::vector<const std::type_info*> serviceTypes() {
  std::vector<const std::type_info*> types;
  using Members = decltype(members::of(std::declval<S&>()));
  [&]<class... M>(std::type_identity<std::tuple<M&...>>) {
    auto add = [&]<class One>(std::type_identity<One>) {
      if constexpr (isService<One>) types.push_back(&typeid(typename ServiceOf<One>::Type));
    };
    (add(std::type_identity<M>()), ...);
  }(std::type_identity<Members>());
  return types;
}

template <class S>
Construction constructionOf(std::shared_ptr<S> system) {
  Construction made{system, instanceOf(system.get()), {}};
  if (!system) return made;
  auto add = [&]<class M>(M& member) {
    if constexpr (isService<M>) made.services.push_back(instanceOf(std::to_address(member)));
  };
  std::apply([&](auto&... member) { (add(member), ...); }, members::of(*system));
  return made;
}
template <class S>
std::shared_ptr<S> shared(S system) {
  return std::make_shared<S>(std::move(system));
}
template <class S>
std::shared_ptr<S> shared(std::unique_ptr<S> system) {
  return system;
}

template <class B, class R, class... A>
Producer fromBuilder(R (*build)(A*...), const char* module) {
  using S = typename decltype(shared(std::declval<R>()))::element_type;
  return {module, &typeid(B), true, {&typeid(A)...}, serviceTypes<S>(), [build](void* const* a) {
            return [&]<std::size_t... I>(std::index_sequence<I...>) {
              return constructionOf(shared(build(static_cast<A*>(a[I])...)));
            }(std::index_sequence_for<A...>{});
          }};
}
template <class B, class R, class Needs>
  requires std::is_class_v<Needs>
Producer fromBuilder(R (*build)(Needs), const char* module) {
  using S = typename decltype(shared(std::declval<R>()))::element_type;
  return {module,
          &typeid(B),
          true,
          serviceTypes<Needs>(),
          serviceTypes<S>(),
          [build](void* const* found) {
            Needs needs{};
            std::apply(
                [&]<class... M>(M*&... need) {
                  static_assert((std::is_class_v<M> && ...), "each need is a pointer to a service");
                  ((need = static_cast<M*>(*found++)), ...);
                },
                members::of(needs));
            return constructionOf(shared(build(needs)));
          },
          true};
}
template <class T, class... A>
Producer fromClass(const char* module) {
  static_assert(std::is_constructible_v<T, A*...>, "the constructor does not take what this line lists");
  return {module, &typeid(T), false, {&typeid(A)...}, {&typeid(T)}, [](void* const* a) {
            return [&]<std::size_t... I>(std::index_sequence<I...>) {
              auto made = std::make_shared<T>(static_cast<A*>(a[I])...);
              return Construction{made, instanceOf(made.get()), {}};
            }(std::index_sequence_for<A...>{});
          }};
}

}  // namespace detail

bool addProducer(Producer producer);
// Everything that has a line, builders before plain classes, by module and name; without that of the tests.
std::vector<const Producer*> AllProducers();

}  // namespace QuellarModules::DI

#define DI_JOIN2(a, b) a##b
#define DI_JOIN(a, b) DI_JOIN2(a, b)
#define BUILDER(B)                                                                                        \
  [[maybe_unused]] static const bool DI_JOIN(producer_, __COUNTER__) = ::QuellarModules::DI::addProducer( \
      ::QuellarModules::DI::detail::fromBuilder<B>(&B::Build, MODULE_NAME));
#define SERVICE(...)                                                   \
  [[maybe_unused]] static const bool DI_JOIN(producer_, __COUNTER__) = \
      ::QuellarModules::DI::addProducer(::QuellarModules::DI::detail::fromClass<__VA_ARGS__>(MODULE_NAME));
