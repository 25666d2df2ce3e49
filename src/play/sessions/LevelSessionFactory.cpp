/*
 * Passes a ready-made attempt flow to a session runner that can't take one as an argument.
 * CreateRunner parks the flow in a factory that the runner's registry knows, and the runner
 * collects it from there when it runs.
 */
#include "play/sessions/LevelSessionFactory.h"

#include "foundation/composition/Producer.h"

namespace Dunmere::LevelSessions {

// Hands out each flow that it is given once.
class LevelAttemptFlowFactory final : public ILevelAttemptFlowFactory, public ILevelAttemptFlowFactoryWriter {
 public:
  // Says yes to any context, so in a registry that takes the first match it hides those registered
  // after it.
  bool SupportsContext(const LevelPlayingContext&) const override { return true; }
  std::shared_ptr<ILevelAttemptFlow> Create(const LevelPlayingContext&) override {
    // Leaves null behind: a second call without a new SetNextFlow gets no flow.
    return std::exchange(nextFlow_, nullptr);
  }
  void SetNextFlow(std::shared_ptr<ILevelAttemptFlow> flow) override { nextFlow_ = std::move(flow); }

 private:
  std::shared_ptr<ILevelAttemptFlow> nextFlow_;
};

class LevelSessionFactory final : public ILevelSessionFactory {
 public:
  LevelSessionFactory(ILevelAttemptFlowFactoryWriter& writer, ILevelSessionRunnerFactory& runners)
      : writer_(writer), runners_(runners) {}
  std::shared_ptr<ILevelSessionRunner> CreateRunner(
      std::shared_ptr<ILevelAttemptFlow> levelAttemptFlow) override {
    // There is room for one flow, collected only in Run, so run this runner before creating the
    // next.
    writer_.SetNextFlow(std::move(levelAttemptFlow));
    return runners_.Create();
  }

 private:
  ILevelAttemptFlowFactoryWriter& writer_;
  ILevelSessionRunnerFactory& runners_;
};

struct LevelSessionsSystem {
  std::shared_ptr<void> factory;  // owns the writer
  ILevelAttemptFlowFactoryWriter* levelAttemptFlowFactoryWriter;
  static LevelSessionsSystem Build(ILevelAttemptFlowFactoryRegistry* registry) {
    auto factory = std::make_shared<LevelAttemptFlowFactory>();
    // The registry gets a bare pointer; the shared one returned below keeps the factory alive.
    registry->Register(factory.get());
    return {factory, factory.get()};
  }
};
BUILDER(LevelSessionsSystem)

struct LevelSessionFactorySystem {
  std::unique_ptr<ILevelSessionFactory> levelSessionFactory;
  static LevelSessionFactorySystem Build(ILevelAttemptFlowFactoryWriter* writer,
                                         ILevelSessionRunnerFactory* runners) {
    return {std::make_unique<LevelSessionFactory>(*writer, *runners)};
  }
};
BUILDER(LevelSessionFactorySystem)

}  // namespace Dunmere::LevelSessions
