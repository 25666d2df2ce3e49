/*
 * Base for the bodies of power pieces, which register the shared fields through bodyFields and
 * share one spawn animation between spawning and the board's reveal.
 */
#pragma once

#include "boardview/core/VisualComponent.h"
#include "boardview/stage/VisualBoardRevealSystem.h"
#include "engine/animation/SkeletalRenderer.h"

namespace DunmereGameBoard {

// The body of a power piece: it pops up, then idles.
class PowerPieceBody : public VisualComponent, public IVisualPieceRevealAnimator {
 public:
  void OnInitialized() override;
  void HidePiece() override {}
  void RevealPiece() override { PlaySpawnAnimation(); }
  void PlaySpawnAnimation();

  Ref<engine::SkeletalRenderer> skeletal;
  std::string idleAnimationName, spawnAnimationName;

 private:
  float IdleOffset() const;

 protected:
  void bodyFields(engine::Fields& f) {
    f("skeletal", skeletal), f("idleAnimationName", idleAnimationName),
        f("spawnAnimationName", spawnAnimationName);
  }
  // Asked only while a magic piece controls this one; merging and dropping in play the spawn
  // animation whatever this returns.
  virtual bool SpawnsWhenMadeByMagic() const { return true; }
};

}  // namespace DunmereGameBoard
