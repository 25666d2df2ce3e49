/*
 * Checks a bootstrapper that runs builders once their parameters can be supplied. A builder's
 * Build function states its needs as parameters and its products as the pointers in the system it
 * returns. The tests use a few tiny types to cover the build order, the choice between several
 * fitting objects, and the texts of failures.
 */
#include <gtest/gtest.h>

#include "foundation/legacy/AutomaticBootstrapper.h"

namespace legacy_test {

using namespace QuellarModules;
using Bootstrapping::AutomaticBootstrapper;

struct IPort {
  virtual ~IPort() = default;
  virtual int Depth() const = 0;
};
struct North : IPort {
  int Depth() const override { return 9; }
};
struct South : IPort {
  int Depth() const override { return 5; }
};
// Does not own its ports; they must outlive it.
struct Ship {
  IPort *home, *goal;
};
// No builder makes one, so whatever needs it cannot be built.
struct Captain {};

struct PortSystem {
  std::unique_ptr<North> north;
};
struct PortBuilder {
  static PortSystem Build() { return {std::make_unique<North>()}; }
};
struct ShipSystem {
  std::unique_ptr<Ship> ship;
};
struct ShipBuilder {
  // Two parameters of one abstract type: a single port fills both, while two different ones make
  // the choice unclear.
  static ShipSystem Build(IPort* home, IPort* goal) { return {std::make_unique<Ship>(Ship{home, goal})}; }
};
struct VoyageBuilder {
  static PortSystem Build(Ship*, Captain*) { return {}; }
};

// One static producer for each builder type, so its address stays the same and can be compared
// later.
template <class B>
const DI::Producer* builder() {
  static const DI::Producer one = DI::detail::fromBuilder<B>(&B::Build, "tests");
  return &one;
}

std::string failureOf(AutomaticBootstrapper& boot) {
  try {
    boot.Boot();
    return "none";
  } catch (const engine::Error& e) {
    return e.what();
  }
}

TEST(AutomaticBootstrapper, BuildsWhatCanBeBuiltUntilNothingWaits) {
  AutomaticBootstrapper boot;
  // ShipBuilder comes first here but needs a port, so PortBuilder must run before it.
  boot.AddSystemBuilders({builder<ShipBuilder>(), builder<PortBuilder>()});
  std::vector<float> progress;
  boot.Boot([&](float p) { progress.push_back(p); });
  // One of two builders done is 0.5; completion is not reported as 1.
  EXPECT_EQ(progress, (std::vector<float>{0, 0, 0.5f}));
  EXPECT_EQ(boot.GetOrderAfterBuild().front(), builder<PortBuilder>());
  ASSERT_TRUE(boot.GetBuildResult<Ship>());
  EXPECT_EQ(boot.GetBuildResult<Ship>()->home, boot.GetBuildResult<North>());
}

TEST(AutomaticBootstrapper, IsToldWhatToUseWhereSeveralFit) {
  North north;
  South south, other;
  AutomaticBootstrapper unclear, implementation, values;
  for (auto* boot : {&unclear, &implementation, &values}) {
    boot->AddSystemBuilders({builder<ShipBuilder>()});
    boot->AddBuildResult(&north), boot->AddBuildResult(&south);
  }
  EXPECT_EQ(failureOf(unclear),
            "Found more than one build result implementing from type legacy_test.IPort for usage as "
            "parameter for a "
            "legacy_test.ShipBuilder. Use InjectionConfiguration to specify the type to use.");
  // One rule per parameter: ShipBuilder takes two ports, so the same rule is added twice.
  for (int parameter = 0; parameter < 2; ++parameter)
    implementation.Configuration.ForSystemBuilder<ShipBuilder>()
        .GivenAbstraction<IPort>()
        .UseImplementor<South>();
  EXPECT_EQ(failureOf(implementation), "none");
  EXPECT_EQ(implementation.GetBuildResult<Ship>()->goal, &south);
  // Values are handed out in parameter order: other becomes home and north becomes goal. other was
  // not added as a build result and need not be.
  values.Configuration.ForSystemBuilder<ShipBuilder>().GivenType<IPort>().UseValue(&other, &north);
  EXPECT_EQ(failureOf(values), "none");
  EXPECT_EQ(values.GetBuildResult<Ship>()->home, &other);
  EXPECT_EQ(values.GetBuildResult<Ship>()->goal, &north);
}

TEST(AutomaticBootstrapper, TellsOnlyTheRootOfAFailure) {
  AutomaticBootstrapper boot;
  boot.AddSystemBuilders({builder<VoyageBuilder>(), builder<ShipBuilder>()});
  // VoyageBuilder also lacks a Ship, but that only follows from ShipBuilder failing, so Captain
  // alone is named. IPort appears twice, once per parameter.
  EXPECT_EQ(failureOf(boot),
            "Failed booting. The following objects was not provided by any booted system, nor provided as "
            "initialization objects:\n"
            "\tlegacy_test.Captain\n\tlegacy_test.IPort\n\tlegacy_test.IPort\n"
            "The following systems failed booting due to these missing objects:\n"
            "\tlegacy_test.VoyageBuilder, missing parameters:\n\t\tlegacy_test.Captain\n"
            "\tlegacy_test.ShipBuilder, missing parameters:\n\t\tlegacy_test.IPort\n\t\tlegacy_test.IPort\n");
  North north;
  AutomaticBootstrapper twice;
  twice.AddSystemBuilders({builder<PortBuilder>()});
  // The given North collides with the one PortBuilder makes; a second object of the same type is
  // an error.
  twice.AddBuildResult(&north);
  EXPECT_EQ(failureOf(twice), "legacy_test.North is already created!");
}

}  // namespace legacy_test
