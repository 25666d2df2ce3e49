/*
 * Checks how the king beside the board answers to moves, goals, the shape of the phone and those
 * who borrow him, and how leftover moves turn into pieces. The fixture enters a level and finds
 * his logic among the roots of the scene; the tests change the moves or the goal, step the game
 * and compare the name of his animation. The last two take the attempt that AttemptWitness has
 * caught and run the aftermath themselves, watching it frame by frame.
 */
#include <gmock/gmock.h>

#include "engine/animation/SkeletalRenderer.h"
#include "engine/device/Phone.h"
#include "engine/resources/Resources.h"
#include "engine/scene/Scene.h"
#include "play/flow/PlayLevelFlow.h"
#include "play/stages/AftermathVisuals.h"
#include "play/stages/KingPicture.h"
#include "support/LevelScreen.h"

using namespace DunmereGameBoard;
using testing::StartsWith;

// What lives around the board: the king, and the moves that are left over.
namespace {

// Stands in the level's view and knows the attempt.
class AttemptWitness final : public Component, public IVisualLevelAttemptListener {
 public:
  void VisualAttemptCreated(IVisualLevelAttempt& attempt) override { seen = &attempt; }
  // Static because the test adds the witness to the loaded view and never holds the one that is
  // told of the attempt. It is a plain pointer and owns nothing.
  static inline IVisualLevelAttempt* seen = nullptr;
};
TYPE(AttemptWitness)

class King : public testing::Test {
 protected:
  static engine::App::Options options() {
    engine::App::Options o;
    o.scene = "PlayTest";
    o.level = 12;
    o.seed = 3;  // a plain one
    return o;
  }
  void SetUp() override {
    // Must happen before the level is entered, so that the view which then appears already carries
    // the witness.
    engine::resources::load<PlayLevel::PlayLevelView>("PlayLevel/PlayLevelView")
        ->object()
        ->add<AttemptWitness>();
    ASSERT_TRUE(levelscreen::enter(game));
    for (engine::Object* root : engine::Scene::current().roots())
      if (auto* found = root->getBelow<KingInGameLogic>()) logic = found;
    ASSERT_TRUE(logic);
  }
  // Reads the animation on track 0 and needs one to be current there.
  std::string plays() { return logic->animator->current(0)->name(); }
  // The two steps give the king time to notice before plays is read.
  void setMoves(int moves) {
    board().MovesTracker.SetMoves(moves);
    game.step(2);
  }
  GameBoard& board() { return *levelscreen::board(); }
  IGoalData& goal() { return *board().GetSystem<IGoalsTracker>()->CollectGoals().at(0); }
  static constexpr int twoSeconds = 120;

  Game game{options()};
  KingRenderTextureImageController image;
  // Stands after image, whose address it is given.
  KingInGameLogicController king{&image};
  KingInGameLogic* logic = nullptr;
};

TEST_F(King, LivesWithThePlayersMoves) {
  // The rows run in order, and each begins where the one before has left him. At 10 moves he plays
  // fiveMoves once and returns to idle; at 5 he plays it and then stays with fewMoves. Names are
  // compared by their beginning.
  const struct {
    int moves;
    const char* atOnce;
    const char* afterwards;
  } course[] = {{11, "idle", "idle"},       {10, "fiveMoves", "idle"},    {7, "idle", "idle"},
                {6, "idle", "idle"},        {5, "fiveMoves", "fewMoves"}, {4, "fewMoves", "fewMoves"},
                {3, "fewMoves", "fewMoves"}};
  game.step(twoSeconds);
  for (const auto& now : course) {
    setMoves(now.moves);
    EXPECT_THAT(plays(), StartsWith(now.atOnce)) << now.moves;
    game.step(twoSeconds);
    EXPECT_THAT(plays(), StartsWith(now.afterwards)) << now.moves;
  }
  // The pool avoids the animation it is told to avoid: of a and b without a it gives b. When a is
  // all there is, it gives a again rather than nothing.
  KingAnimationPool two{{{"a"}, {"b"}}}, one{{{"a"}}};
  QuellarModules::Random::EngineRandom random;
  EXPECT_EQ(two.GetRandomAnimation(random, {"a"}).clip, "b");
  EXPECT_EQ(one.GetRandomAnimation(random, {"a"}).clip, "a");
}

TEST_F(King, CelebratesTheEndOnceTheLastGoalPieceHasLanded) {
  game.step(twoSeconds);
  // The signal alone isn't enough, as the goal is still open. Only after ForceGoalsComplete does
  // the same call start the celebration.
  goal().GoalStateChanged();
  EXPECT_THAT(plays(), StartsWith("idle")) << "something is left of the goal";
  board().GetSystem<IGoalsTracker>()->ForceGoalsComplete();
  goal().GoalStateChanged();
  game.step(2);
  EXPECT_EQ(plays(), "allGoals");
  // Five moves would otherwise start fiveMoves, as in the course above.
  setMoves(5);
  EXPECT_EQ(plays(), "allGoals") << "nothing distracts him any more";
  EXPECT_TRUE(game.runUntil([this] { return plays() == "fadeOut"; }));
}

TEST_F(King, IsPicturedOnlyWhereHeIsShown) {
  const engine::Camera* camera = logic->object()->get<KingRenderTextureCamera>()->Camera();
  EXPECT_TRUE(camera->enabled());
  // Hiding the picture must also stop the camera that renders it, one step later.
  image.Component()->object()->setActive(false);
  game.step();
  EXPECT_FALSE(camera->enabled());
}

// The panel that he belongs to hangs below a cut-out at the top; he stays beside the boosters.
TEST_F(King, StandsAtTheBottomOfEveryPhone) {
  const auto height = [this] {
    return levelscreen::visuals()
        ->BoardCamera()
        ->worldToScreen(image.Component()->place()->worldPosition())
        .y;
  };
  const float before = height();
  engine::device::phone().cutouts.top = 120;
  engine::device::phone().cutouts.bottom = 70;
  game.step(2);
  // Only the cut-out at the bottom lifts him: from a height of 200 he goes to 270, whatever the
  // 120 at the top do to the panel.
  EXPECT_NEAR(height(), before + 70, 1);
}

TEST_F(King, IsBorrowedByOneAtATime) {
  // Empty, because only the identity of the object counts: two reasons of the same type are still
  // two borrowers.
  struct Reason final : IKingBusyReason {};
  auto mine = std::make_shared<Reason>(), other = std::make_shared<Reason>();
  game.step(twoSeconds);
  king.SetBusy(mine);
  EXPECT_TRUE(king.IsKingBusy());
  EXPECT_THROW(king.SetBusy(other), engine::Error);
  EXPECT_THROW(king.ClearBusy(other), engine::Error);
  Fiber fiber;
  fiber.Start(king.PlayAnimation("highFive", other));
  // The refusal comes with the first step of the fiber, not when it is started.
  EXPECT_THROW(fiber.Step(), engine::Error);
  fiber.Start(king.PlayAnimation("highFive", mine));
  fiber.Step();
  // Ten moves would call for fiveMoves if he were not borrowed.
  setMoves(10);
  game.step(60);
  EXPECT_EQ(plays(), "highFive") << "neither moves nor idles interrupt him";
  king.ClearBusy(mine);
  game.step(2);
  EXPECT_THAT(plays(), StartsWith("idle"));

  // He stands in the lower left corner, his flipper beside him.
  const Vec3 flipper = king.GetAnimationPosition("clownFish"),
             himself = image.Component()->place()->worldPosition();
  // The width of his picture in world units. If it is 300, the flipper lies 91 to the side and 5
  // below, each within 3.
  const float size =
      image.Component()->RectTransform()->size().x * image.Component()->place()->worldScale().x;
  EXPECT_NEAR(flipper.x - himself.x, size * 0.91f / 3, size * 0.01f);
  EXPECT_NEAR(flipper.y - himself.y, size * -0.05f / 3, size * 0.01f);
}

TEST_F(King, SeesMovesThatAreLeftFlyOntoTheBoard) {
  setMoves(5);
  IVisualLevelAttempt& attempt = *AttemptWitness::seen;
  auto made = attempt.AftermathFactory().Create(*attempt.LevelStage(), attempt, nullptr, nullptr);
  auto& aftermath = static_cast<play::Aftermath&>(*made);
  engine::Ref<engine::Text> label;
  int flying = 0;
  for (engine::Object* root : engine::Scene::current().roots())
    if (auto* countdown = root->getBelow<AftermathMovesCountdownWidget>()) label = countdown->movesLabel;
  ASSERT_TRUE(label);
  // Moves only when the loop below steps it, so the label and the flights can be read after each
  // step.
  FiberRunner bonus{FiberBucket::Manual};
  bonus.Run(aftermath.TransformMovesToPowerPieces());
  std::vector<std::string> counted;
  while (!bonus.IsDone() && counted.size() < 10) {
    bonus.Step();
    // Notes a text only when it changes. The first one read is already 4, since the first step
    // takes a move away.
    if (counted.empty() || counted.back() != label->text()) counted.push_back(label->text());
    // Counts the flights under all roots in this frame; the largest count shows how many were in
    // the air together.
    int now = 0;
    for (engine::Object* root : engine::Scene::current().roots())
      now += static_cast<int>(root->getAllBelow<AftermathFlyingAnimation>().size());
    flying = std::max(flying, now);
    game.step();
  }
  EXPECT_THAT(counted, testing::ElementsAre("4", "3", "2", "1", "0"));
  EXPECT_GE(flying, 4) << "they fly side by side";
  // The whole board is counted, so the five moves must account for all pieces with these ids.
  int powers = 0;
  for (Piece* piece : board().Pieces.PiecesList())
    powers += piece->Definition().id == "b" || piece->Definition().id == "v";
  EXPECT_EQ(powers, 5);
}

TEST_F(King, SeesMovesThatAreLeftLeaveAsFastOnEveryDisplay) {
  IVisualLevelAttempt& attempt = *AttemptWitness::seen;
  for (int rate : {60, 120}) {
    setMoves(5);
    auto made = attempt.AftermathFactory().Create(*attempt.LevelStage(), attempt, nullptr, nullptr);
    auto& aftermath = static_cast<play::Aftermath&>(*made);
    bool gone = false;
    // Overwritten by each report, so the loop below has to look after every frame.
    aftermath.MoveTransformedIntoPowerPiece.add([&](std::int32_t left) { gone = left == 1; });
    // Needs no steps of its own here: the frames of the game move it.
    FiberRunner bonus;
    bonus.Run(aftermath.TransformMovesToPowerPieces());
    int frames = 0;
    // The frame is given its length directly. Frames divided by the rate are seconds, so 0.4 means
    // 24 frames at 60 and 48 at 120, and the loop gives up after one second.
    for (; !gone && frames < rate; ++frames) engine::App::current().frame(1.0 / rate);
    EXPECT_NEAR(static_cast<double>(frames) / rate, 0.4, 0.03) << rate;
    // Runs to the end before the next rate, because the runner and the flag that the listener
    // writes to end with this round.
    ASSERT_TRUE(game.runUntil([&] { return bonus.IsDone(); }));
  }
}

}  // namespace
