#pragma once

#include "boardview/effects/BoardSkeletalEffect.h"
#include "boardview/pieces/VisualSkeletalReactions.h"

namespace DunmereGameBoard {

// Jellyfish: falls and is hit in a way that depends on the hit points left.
class VisualHealthBasedSkeletalReactions final : public VisualSkeletalReactions {
 public:
  void fields(engine::Fields& f) override {
    VisualSkeletalReactions::fields(f);
    f("gravityHealthStateReactions", gravityHealthStateReactions),
        f("hitHealthStateReactions", hitHealthStateReactions);
  }
  std::string GetGravityAnimationName() const override;
  std::string GetHitAnimationName() const override;
  std::vector<AnimNameAtHitPoint> gravityHealthStateReactions, hitHealthStateReactions;

 private:
  const AnimNameAtHitPoint* Find(const std::vector<AnimNameAtHitPoint>& list) const;
};

}  // namespace DunmereGameBoard
