/*
 * Builds small object graphs with a DI container and checks what it constructs, in which order,
 * how rules steer it and the exact text of its errors. Builders return systems whose members
 * become services, while plain classes are registered with their constructor arguments. A test
 * collects producers in a container, sets rules on its Configuration where it needs them, then
 * calls Resolve and looks at the pointers or the message. Trace writes to the shared order list,
 * which the first test clears before reading it.
 */
#include <gtest/gtest.h>

#include "engine/types/TypeName.h"
#include "foundation/spare/DebugData.h"

namespace Compose {

using namespace QuellarModules::DI;

std::vector<std::string> order;
struct Trace {
  std::string name;
  explicit Trace(std::string n) : name(std::move(n)) { order.push_back("+" + name); }
  ~Trace() { order.push_back("-" + name); }
};

struct IClock {
  virtual ~IClock() = default;
  virtual int Now() = 0;
};
struct IPort {
  virtual ~IPort() = default;
};
struct Clock final : IClock, Trace {
  Clock() : Trace("clock") {}
  int Now() override { return 7; }
};
// IPort is a virtual base, so a static_cast from IPort* to Harbour would not compile; the first
// test uses dynamic_cast.
struct Harbour final : virtual IPort, Trace {
  // The clock is read during construction, so it must be complete before the harbour is made;
  // Clock then gives 7.
  explicit Harbour(IClock* clock) : Trace("harbour"), now(clock->Now()) {}
  int now;
};

struct ClockSystem {
  std::unique_ptr<Clock> clock;
  // Stays null in what the builder returns, to show how the container treats a service member that
  // was not filled.
  IPort* none = nullptr;
  int notAService = 0;
};
struct ClockSystemBuilder {
  static ClockSystem Build() { return {std::make_unique<Clock>()}; }
};
struct HarbourSystem {
  std::shared_ptr<IPort> port;
  std::vector<std::string> log;
};
struct HarbourSystemBuilder {
  static std::unique_ptr<HarbourSystem> Build(IClock* clock) {
    return std::make_unique<HarbourSystem>(HarbourSystem{std::make_shared<Harbour>(clock), {}});
  }
};
struct Pilot {
  Pilot(IClock* c, IPort* p) : clock(c), port(p) {}
  IClock* clock;
  IPort* port;
};

// The static local gives one Producer per builder type, so its address is the same on each call
// and can be a key or be compared, as RecordsHowItComposes does.
template <class B>
const Producer* builder() {
  static const Producer p = detail::fromBuilder<B>(&B::Build, "tests");
  return &p;
}
template <class T, class... A>
const Producer* service() {
  static const Producer p = detail::fromClass<T, A...>("tests");
  return &p;
}

// Turns an engine::Error into "Kind: message" for comparison. Other exceptions pass through and
// fail the test, and "none" means the call threw nothing.
template <class F>
std::string failure(F call) {
  try {
    call();
  } catch (const engine::Error& e) {
    return std::string(e.kindName()) + ": " + e.what();
  }
  return "none";
}

TEST(Container, BuildsOnceWhatIsNeededAndHandsOutServices) {
  order.clear();
  {
    DIContainer container({builder<HarbourSystemBuilder>(), builder<ClockSystemBuilder>(), service<Clock>(),
                           service<Pilot, IClock, IPort>()});
    // The clock of a module is taken before the plain class; the module's own port is none and hides no
    // other.
    container.Configuration.ForAll().WhenInjecting<IPort>().Use<HarbourSystemBuilder>();
    EXPECT_EQ(container.Resolve<HarbourSystemBuilder>(), nullptr);
    auto* pilot = container.Resolve<Pilot>();
    ASSERT_TRUE(pilot);
    EXPECT_EQ(dynamic_cast<Harbour*>(pilot->port)->now, 7);
    EXPECT_EQ(pilot->clock, container.InstanceLocator().Get<IClock>());
    EXPECT_EQ(container.InstanceLocator().Count(), 3);
    EXPECT_EQ(PrintListOfRemainingSystemBuildersNotBooted(container), "");
    // Just the first 62 characters are compared, the length of the expected text, because the rest
    // of the name of std::string depends on the standard library.
    EXPECT_EQ(failure([&] { container.InstanceLocator().Get<std::string>(); }).substr(0, 62),
              "NullReferenceError: No instance in DI cache for type std.__cxx");
  }
  // One "+clock" proves that service<Clock> was not used as well. The harbour goes before the
  // clock it was built from.
  EXPECT_EQ(order, (std::vector<std::string>{"+clock", "+harbour", "-harbour", "-clock"}));
}

struct A {};
struct B {};
struct C {};
struct SystemA {
  A* a;
};
struct SystemB {
  B* b;
};
struct SystemC {
  C* c;
};
struct ASystemBuilder {
  static SystemA Build(B*) { return {}; }
};
struct BSystemBuilder {
  static SystemB Build(C*) { return {}; }
};
struct CSystemBuilder {
  static SystemC Build(A*) { return {}; }
};
struct OtherPort final : IPort {};
struct ThirdPort final : IPort {};
struct Broken {
  Broken() { throw engine::ArgumentError("leaks"); }
};
struct Passenger {
  explicit Passenger(IPort*) {}
};
struct NeedsBroken {
  explicit NeedsBroken(Broken*) {}
};

TEST(Container, TellsExactlyWhatIsWrong) {
  DIContainer container({builder<ASystemBuilder>(), builder<BSystemBuilder>(), builder<CSystemBuilder>(),
                         builder<HarbourSystemBuilder>(), service<OtherPort>(), service<ThirdPort>(),
                         service<Broken>(), service<NeedsBroken, Broken>()});
  const char* missing =
      "ResolveException: 1 Error in resolver:\nMissingCandidatesError: No candidates for IClock\n--Resolve "
      "Stack--:\n"
      "HarbourSystemBuilder [Compose.IClock 1] <-- <unresolved>\nResolving HarbourSystemBuilder\n\n";
  EXPECT_EQ(failure([&] { container.Resolve<HarbourSystemBuilder>(); }), missing);
  EXPECT_EQ(failure([&] { container.Resolve<HarbourSystemBuilder>(); }), missing) << "and tells it again";

  DIContainer ports({service<OtherPort>(), service<ThirdPort>()});
  EXPECT_EQ(failure([&] { ports.Resolve<IPort>(); }),
            "ResolveException: 1 Error in resolver:\nAmbiguityError: Multiple providers of IPort wanted by : "
            "Possible "
            "candidates are:\nCompose.OtherPort\nCompose.ThirdPort\n\n--Resolve Stack--:\nResolving "
            "<unresolved>\n\n");
  ports.Configuration.ForAll().WhenInjecting<IPort>().Use<ThirdPort>();
  EXPECT_TRUE(dynamic_cast<ThirdPort*>(ports.Resolve<IPort>()));

  // A asks for B, B for C and C for A. The stack is told from the innermost request outwards, so
  // the last link, C asking for A, comes first.
  EXPECT_EQ(
      failure([&] { container.Resolve<ASystemBuilder>(); }),
      "CyclicDependencyException: ASystemBuilder --> BSystemBuilder --> CSystemBuilder --> ASystemBuilder\n"
      "--Resolve Stack--:\nCSystemBuilder [Compose.A 1] <-- ASystemBuilder\nBSystemBuilder [Compose.C 1] <-- "
      "CSystemBuilder\nASystemBuilder [Compose.B 1] <-- BSystemBuilder\nResolving ASystemBuilder\n");

  EXPECT_EQ(
      failure([&] { container.Resolve<NeedsBroken>(); }),
      "ResolveException: 1 Error in resolver:\nConstructionError: Caught exception in Broken :\n "
      "ArgumentError: "
      "leaks\n--Resolve Stack--:\nNeedsBroken [Compose.Broken 1] <-- Broken\nResolving NeedsBroken\n\n");

  // A builder that promises IPort but leaves it null is an error for Passenger, not a null
  // argument.
  DIContainer none({builder<ClockSystemBuilder>(), service<Passenger, IPort>()});
  EXPECT_EQ(failure([&] { none.Resolve<Passenger>(); }),
            "ResolveException: 1 Error in resolver:\nProductHavingNullError: ClockSystem is returning NULL "
            "when asked for "
            "IPort. Check that it is initialized when constructed or built.\n--Resolve Stack--:\nResolving "
            "Passenger\n\n");
  // Batches are strictly paired: ending without a beginning fails, and so does a second beginning
  // while one is open.
  EXPECT_EQ(failure([&] { none.EndResolveBatch(); }), "Exception: No resolve batch to end.");
  none.BeginResolveBatch();
  EXPECT_EQ(failure([&] { none.BeginResolveBatch(); }),
            "Exception: Cannot start a resolve batch within an existing batch.");
}

struct Fleet {
  explicit Fleet(const std::vector<IPort*>* ports) : count(ports->size()), first((*ports)[0]) {}
  std::size_t count;
  IPort* first;
};

TEST(Container, FollowsTheRules) {
  DIContainer container({service<Pilot, IClock, IPort>(), service<Fleet, const std::vector<IPort*>>(),
                         service<OtherPort>(), service<ThirdPort>(), builder<HarbourSystemBuilder>()});
  Clock clock, special;
  OtherPort port;
  container.Configuration.ForAll().WhenInjecting<IClock>().UseObject(&clock);
  // The rule for Pilot wins over the one for all, so the pilot gets special while a direct
  // Resolve<IClock> gets clock.
  container.Configuration.For<Pilot>().WhenInjecting<IClock>(1).UseObject(&special);
  container.Configuration.For<Pilot>().WhenInjecting<IPort>().UseObject(static_cast<IPort*>(nullptr));
  // The listed order decides the order of the vector: ThirdPort comes first although OtherPort was
  // registered earlier. The harbour's port is not listed, so the count is 2.
  container.Configuration.ForAll().WhenInjecting<std::vector<IPort*>>().UseInstancesOfTypes(
      {&typeid(ThirdPort), &typeid(OtherPort)});
  auto* pilot = container.Resolve<Pilot>();
  EXPECT_EQ(pilot->clock, &special);
  EXPECT_EQ(pilot->port, nullptr) << "an object of a rule may be none";
  EXPECT_EQ(container.Resolve<IClock>(), &clock);
  auto* fleet = container.Resolve<Fleet>();
  EXPECT_EQ(fleet->count, 2u);
  EXPECT_TRUE(dynamic_cast<ThirdPort*>(fleet->first));

  DIContainer inferred({builder<ClockSystemBuilder>(), builder<HarbourSystemBuilder>()});
  // With this setting, resolving the clock's builder also builds the harbour system, which depends
  // on IClock, so its port is already there for Get.
  inferred.Configuration.ResolveDependantSystemsWhenResolving<IClock>();
  inferred.Resolve<ClockSystemBuilder>();
  EXPECT_TRUE(inferred.InstanceLocator().Get<IPort>());
}

struct PilotNeeds {
  IPort* port;
  const IClock* clock;
};
struct PilotSystem {
  // Keeps a copy of the needs as Build received them, so the test can resolve PilotNeeds and see
  // what was injected.
  std::unique_ptr<PilotNeeds> given;
};
struct PilotSystemBuilder {
  static PilotSystem Build(PilotNeeds needs) { return {std::make_unique<PilotNeeds>(needs)}; }
};

TEST(Container, GivesABuilderItsNeedsInOneStruct) {
  DIContainer container({builder<PilotSystemBuilder>(), service<Clock>(), service<OtherPort>()});
  const auto* given = container.Resolve<PilotNeeds>();
  ASSERT_TRUE(given);
  EXPECT_EQ(given->clock, container.Resolve<IClock>());
  EXPECT_EQ(given->port, container.Resolve<IPort>());

  DIContainer noClock({builder<PilotSystemBuilder>(), service<OtherPort>()});
  // The 2 in the stack line is the place of the clock in PilotNeeds, counted from one.
  EXPECT_EQ(failure([&] { noClock.Resolve<PilotNeeds>(); }),
            "ResolveException: 1 Error in resolver:\nMissingCandidatesError: No candidates for IClock\n"
            "--Resolve Stack--:\nPilotSystemBuilder [Compose.IClock 2] <-- <unresolved>\nResolving "
            "PilotSystemBuilder\n\n");
}

TEST(Container, RecordsHowItComposes) {
  DIContainer container({builder<ClockSystemBuilder>(), builder<HarbourSystemBuilder>()});
  DebugDataBuilder record(container);
  container.Resolve<HarbourSystemBuilder>();
  container.Resolve<IClock>();
  std::string walk;
  record.TraverseDependencies(
      [&](const auto& n) { walk += std::string(engine::shortTypeName(*n.injection.type)) + "("; },
      [&](const auto&) { walk += ")"; });
  // Each visit adds a name and "(", each return adds ")". IClock appears inside the harbour's
  // builder and once more at the top for the direct Resolve.
  EXPECT_EQ(walk, "HarbourSystemBuilder(IClock())IClock()");
  const auto& clock = record.GetProducerMetrics().at(builder<ClockSystemBuilder>());
  EXPECT_TRUE(clock.resolvedImplicitly && clock.resolvedExplicitly);
  // The direct Resolve<IClock> adds no consumer; the harbour's builder is the single one.
  EXPECT_EQ(clock.consumers.size(), 1u);
  EXPECT_EQ((*clock.consumers.begin())->producer, builder<HarbourSystemBuilder>());

  DIContainer lists({service<OtherPort>(), service<Fleet, const std::vector<IPort*>>()});
  lists.Configuration.ForAll().WhenInjecting<std::vector<IPort*>>().UseInstancesOfTypes({&typeid(OtherPort)});
  DebugDataBuilder listRecord(lists);
  lists.Resolve<Fleet>();
  const auto& port = listRecord.GetProducerMetrics().at(service<OtherPort>());
  // The consumer of the port is the vector made for the rule, not Fleet, which merely takes that
  // vector.
  EXPECT_EQ(*(*port.consumers.begin())->producer->type, typeid(std::vector<IPort*>)) << "it is still there";
}

}  // namespace Compose
