/*
 * Turns events on the game board into vibrations and puts together the objects that deliver them.
 * On a board change the component subscribes to input and matching events, and each handler passes
 * its configured type to feedback_. Build links the decorator, the device and the handler that
 * injects the decorator into components.
 */
#include "boardview/sound/GameboardHapticFeedback.h"

#include "board/rules/MatchingSystem.h"
#include "boardview/core/VisualBoard.h"
#include "foundation/composition/Producer.h"
#include "foundation/prefs/QuellarPlayerPrefs.h"

namespace DunmereGameBoard {

TYPE(GameboardHapticFeedback)

void GameboardHapticFeedback::OnGameBoardChange(GameBoard& gameBoard, VisualBoard&) {
  Ref<Component> self = this;
  auto start = [this](HapticFeedbackType type) {
    // Checked when an event comes, so subscribing may precede Inject; until then events pass
    // without effect.
    if (feedback_) feedback_->StartHapticFeedback(type);
  };
  gameBoard.Input.InvalidSwap.add(self, [=, this](const SwapInputInfo&) { start(invalidSwapAndTap); });
  gameBoard.Input.InvalidTap.add(self, [=, this, &gameBoard](Coord at) {
    // The ordinary definition only tells which layer to look in. An empty cell or an ordinary
    // piece there gives no vibration.
    const PieceDefinition* ordinary = gameBoard.PieceDefinitionDatabase.TryGet(normalPieceDefinition);
    Piece* piece =
        ordinary ? gameBoard.Pieces.GetPieceAt(at, ordinary->boardLayer, OnlyEnabledCells) : nullptr;
    if (piece && piece->Definition().id != normalPieceDefinition) start(invalidSwapAndTap);
  });
  if (auto* matching = gameBoard.GetSystem<MatchingSystem>()) {
    matching->WillClearCluster.add(self, [=, this](std::vector<Coord>&) { start(clearCluster); });
    matching->MergingIntoPowerPiece.add(self,
                                        [=, this](const std::vector<Coord>&) { start(mergeIntoPowerPiece); });
  }
}

class HapticFeedbackSettings final : public IHapticFeedbackSettings {
 public:
  // Counts as enabled while nothing is stored.
  bool IsEnabled() const override { return QuellarPlayerPrefs::GetBool(key, true); }
  void Enable() override { QuellarPlayerPrefs::SetBool(key, true); }
  void Disable() override { QuellarPlayerPrefs::SetBool(key, false); }

 private:
  static constexpr const char* key = "HapticFeedbackEnabled";
};

SERVICE(HapticFeedbackSettings)

BUILDER(HapticFeedbackSystem)

HapticFeedbackSystem HapticFeedbackSystem::Build(IHapticFeedbackSettings* settings) {
  // The decorator comes first, as the handler keeps a reference to it. Both live on the heap, so
  // moving the system leaves that reference valid.
  HapticFeedbackSystem system{std::make_unique<HapticFeedbackDecorator>(*settings),
                              std::make_unique<DeviceHapticFeedback>(), nullptr};
  system.hapticFeedback->Decorate(system.device.get());
  system.handler = std::make_unique<HapticFeedbackLifecycleHandler>(*system.hapticFeedback);
  return system;
}

}  // namespace DunmereGameBoard
