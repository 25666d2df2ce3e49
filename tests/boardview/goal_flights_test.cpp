/*
 * Plays the flights of collected pieces and checks their paths, the moment they are counted and
 * what remains afterwards. The first cases create flying pieces by hand and drive each flight with
 * a manual FiberRunner, stepping the game alongside it so that animations advance too. The later
 * cases let the goal system or a whole level start the flights, and only watch the panel, the king
 * and the fish from outside.
 */
#include "board/rules/Goals.h"
#include "boardview/goals/FlounderAnimatingGoalPiece.h"
#include "boardview/goals/HermitAnimatingGoalPiece.h"
#include "boardview/goals/RabbitBushAnimatingGoalPiece.h"
#include "boardview/goals/VisualCollectGoalsSystem.h"
#include "engine/resources/Resources.h"
#include "play/stages/KingInGame.h"
#include "support/LevelPlay.h"
#include "support/LevelScreen.h"
#include "support/ShownBoard.h"

using namespace DunmereGameBoard;

// Creatures that leave the board in a way of their own when they are collected.
namespace {

class CollectedCreatures : public ShownBoard {
 protected:
  // Creates the flying piece under the board root and initializes it, which has to happen before
  // Fly.
  template <class T>
  T* make(const char* path) {
    T* piece = engine::instantiate(engine::resources::load<T>(path), visuals->BoardRoot());
    piece->Initialize({});
    return piece;
  }
  // The callback raises counted when the flight reports its goal, so a test can tell the moment of
  // counting from the end of the flight.
  Step Fly(VisualAnimatingGoalPiece* piece, Vec3 from, Vec3 to) {
    return piece->Animate(from, to, {}, 0, {}, [this](const VisualGoalInfo&) { ++counted; });
  }
  int counted = 0;
};

TEST_F(CollectedCreatures, ACrabAndItsShellRiseOverTheWay) {
  // Flying both ways shows that the rise does not depend on the direction of travel.
  for (float direction : {1.0f, -1.0f}) {
    auto* crab = make<VisualHermitAnimatingGoalPiece>("Goals/GoalFlyHermitCrab");
    const Vec3 from{-3 * direction, 0, 0}, to{3 * direction, 0, 0};
    crab->place()->setWorldPosition(from);
    const Place *body = crab->place()->find("Crab"), *shell = crab->place()->find("Shell");
    EXPECT_FALSE(shell->object()->active());
    // A manual runner moves only when stepped here, so flight and game advance together, one frame
    // at a time.
    FiberRunner flight{FiberBucket::Manual};
    flight.Run(Fly(crab, from, to));
    float highestBody = 0, highestShell = 0;
    // The limit of 120 frames keeps a flight that never finishes from hanging the test; IsDone is
    // checked after the loop.
    for (int frame = 0; frame < 120 && !flight.IsDone(); ++frame) {
      flight.Step();
      highestBody = std::max(highestBody, body->worldPosition().y);
      highestShell = std::max(highestShell, shell->worldPosition().y);
      EXPECT_GE(body->worldPosition().y, -0.01f);
      game.step();
    }
    EXPECT_TRUE(flight.IsDone());
    EXPECT_NEAR(highestBody, crab->curveAmplitude, 0.05f);
    EXPECT_NEAR(highestShell, crab->curveAmplitude, 0.05f);
    EXPECT_NEAR(body->worldPosition().x, to.x, 0.5f);
  }
  EXPECT_EQ(counted, 2);
}

TEST_F(CollectedCreatures, FloundersSwimOffWhereTheyLayAndAreCountedBefore) {
  Show("RGRGRG\nRGRGRG\n", R"({"x":1,"y":0,"id":"y","sd":[{"_type_":"DynamicMultiCellState","i":0}]},)"
                           R"({"x":3,"y":1,"id":"y","sd":[{"_type_":"DynamicMultiCellState","i":0}]})");
  Ref<engine::SkeletalRenderer> figures[2];
  FlounderAnimatingGoalPiece* pieces[2];
  for (int i : {0, 1}) {
    VisualPiece* visual = visuals->GetVisualPiece(&At(i ? Coord(3, 1) : Coord(1, 0), 0));
    figures[i] = visual->object()->get<VisualFlounder>()->skeletonAnimation;
    pieces[i] = make<FlounderAnimatingGoalPiece>("Goals/GoalFlyFlounder");
    pieces[i]->InitializedFromVisualPiece(visual);
    // The flying piece takes over the figure that lay on the board instead of making a new one, so
    // the figure's place now hangs below the piece.
    EXPECT_TRUE(figures[i]->place()->isBelow(pieces[i]->place()));
  }
  // The two figures get different depths from their different cells.
  EXPECT_NEAR(figures[0]->place()->position().z, 0.1f, 1e-5f);
  EXPECT_NEAR(figures[1]->place()->position().z, 0.301f, 1e-5f);
  FiberRunner flight{FiberBucket::Manual};
  flight.Run(Fly(pieces[0], {}, {}));
  auto swim = [&](int frames) {
    for (; frames > 0; --frames) {
      flight.Step();
      game.step();
    }
  };
  // The count falls between frames 34 and 40, while the figure still exists; by frame 70 the
  // figure has been destroyed and its Ref tests false.
  swim(34);
  EXPECT_EQ(counted, 0);
  swim(6);
  EXPECT_EQ(counted, 1);
  EXPECT_TRUE(figures[0]);
  swim(30);
  EXPECT_FALSE(figures[0]);
}

// The end of a level waits for them.
TEST_F(CollectedCreatures, JellyfishPearlsAndSnailsFlyIntoThePanel) {
  struct Panel final : ICollectGoalPanel {
    void TransferFlyingPieceToPanelLayer(Place* piece, IGoalData* goal, bool) override {
      flying[goal] = piece;
    }
    Vec3 GetFinalPosition(IGoalData*) override { return {2, 9, 0}; }
    Vec3 GetGoalIconSize(IGoalData*) override { return {1, 1, 1}; }
    void UpdateGoalNumber(IGoalData* goal, std::int32_t) override {
      // Looking up an unknown goal inserts a null place, so the null test has to come before the
      // distance. Only x and y are compared, because depth does not matter for arriving at the
      // panel.
      const Place* piece = flying[goal];
      arrived += piece && engine::distance(piece->worldPosition().xy(), GetFinalPosition(goal).xy()) < 0.01f;
    }
    std::map<IGoalData*, Place*> flying;
    int arrived = 0;
  } panel;
  Show("RoJl\n", "", R"({"id":"o","pg":1},{"id":"J","pg":1},{"id":"l","pg":1})");
  auto& goals = *visuals->object()->get<VisualCollectGoalsSystem>();
  goals.InjectCollectGoalPanel(&panel);
  // One piece is collected for each of the three goals in the same frame, so their flights
  // overlap.
  for (Coord at : {Coord(1, 0), Coord(2, 0), Coord(3, 0)}) text->board->Pieces.CollectForGoal(&At(at));
  EXPECT_TRUE(game.runUntil([&] { return !goals.AnyGoalsAnimating(); }, 90));
  // The number was updated three times with the piece already at the panel, so no goal was counted
  // early.
  EXPECT_EQ(panel.arrived, 3);
}

TEST(CollectedFish, OneMeetsTheKingAndTheOthersSwimStraight) {
  engine::App::Options options;
  options.scene = "PlayTest";
  options.level = play::place(33);
  options.seed = 3;
  Game game{options};
  ASSERT_TRUE(levelscreen::enter(game));
  game.step(60);
  KingInGameLogic* king = nullptr;
  engine::Object* view = nullptr;
  // King and board sit under separate scene roots, so the search goes through them all.
  for (engine::Object* root : engine::Scene::current().roots()) {
    if (auto* found = root->getBelow<KingInGameLogic>()) king = found;
    if (root->getBelow<VisualBoard>()) view = root;
  }
  ASSERT_TRUE(king && view);
  GameBoard& board = *levelscreen::board();
  EXPECT_FALSE(king->Busyness.IsBusy());
  // Runs over a copy, because a dying piece may change the board's own list during the loop.
  for (Piece* piece : std::vector(board.Pieces.PiecesList()))
    if (piece->Definition().id == "a") piece->Die();
  std::size_t fish = 0;
  bool highFive = false;
  // Keyed by address alone, so a fish's lowest point outlives the fish and the key is never
  // followed.
  std::map<const void*, float> lowest;
  for (int frame = 0; frame < 240; ++frame) {
    game.step();
    auto swimming = view->getAllBelow<RabbitBushAnimatingGoalPiece>();
    fish = std::max(fish, swimming.size());
    for (auto* one : swimming) {
      // The first sighting starts at 1e9, which any real height undercuts; later frames find the
      // same entry and lower it.
      float& low = lowest.emplace(one, 1e9f).first->second;
      low = std::min(low, one->place()->worldPosition().y);
    }
    highFive |= king->animator->current(0)->name() == "highFive";
  }
  EXPECT_TRUE(highFive);
  EXPECT_FALSE(king->Busyness.IsBusy());
  ASSERT_GE(fish, 2u);
  // Row 0 is centred on its position, so half a cell lower is the bottom edge of the board.
  // Exactly one fish may dive beneath it, the one that goes to the king.
  const float floor = levelscreen::visuals()->BoardPosToWorldPos({0, -0.5f}).y;
  EXPECT_EQ(std::ranges::count_if(lowest, [&](const auto& one) { return one.second < floor; }), 1)
      << "the king stands below the board";
}

}  // namespace
