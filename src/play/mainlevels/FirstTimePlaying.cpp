/*
 * Tells whether the player is still at the very start by asking the main progression, and builds
 * the provider through which others ask.
 */
#include "foundation/boot/GameStart.h"
#include "foundation/composition/Producer.h"
#include "player/progress/MainProgression.h"

namespace QuellarModules::GameCore::MainProgression {

class FirstTimePlayingProvider final : public Dunmere::IFirstTimePlayingProvider {
 public:
  explicit FirstTimePlayingProvider(IMainProgressionModel& mainProgression)
      : mainProgression_(mainProgression) {}
  // Read afresh on each call: true at progress 0, false from the first call after progress has
  // reached 1.
  bool IsFirstTimePlaying() const override { return mainProgression_.Progress() == 0; }

 private:
  IMainProgressionModel& mainProgression_;
};

struct FirstTimePlayingSystem {
  std::unique_ptr<Dunmere::IFirstTimePlayingProvider> firstTimePlayingProvider;
  static FirstTimePlayingSystem Build(IMainProgressionModel* mainProgression) {
    return {std::make_unique<FirstTimePlayingProvider>(*mainProgression)};
  }
};
BUILDER(FirstTimePlayingSystem)

}  // namespace QuellarModules::GameCore::MainProgression
