/*
 * Compares what the board counts in a duel with what is drawn of it in the sea scene. Start opens
 * the duel at a given screen size and finds the animator of the shots, so it has to run before the
 * other helpers. One test follows the bullets frame by frame and measures on the screen how far
 * the nearest drawn shot is from where it should be. The other sets the health of each ship and
 * reads which animation its figure plays.
 */
#include "board/kernel/Health.h"
#include "boardview/battles/PvpProjectiles.h"
#include "boardview/core/VisualBoard.h"
#include "boardview/stage/VisualMarinescapePieces.h"
#include "engine/animation/SkeletalRenderer.h"
#include "support/LevelPlay.h"
#include "support/LevelScreen.h"

using namespace DunmereGameBoard;
using engine::Vec2, engine::Vec3;

// The duel in its bay: what the board counts, and what is seen of it in the distance.
class DuelScene : public testing::Test {
 protected:
  void Start(int width, int height) {
    engine::App::Options options;
    options.scene = "PlayTest";
    options.level = play::place("Duel001");
    options.seed = 3;
    options.width = width;
    options.height = height;
    // Replaces the game, and with it the scene that the animator belongs to. The pointer is valid
    // only until the game is reset or started again.
    game.emplace(options);
    ASSERT_TRUE(levelscreen::enter(*game));
    animator = levelscreen::visuals()
                   ->object()
                   ->get<VisualMarinescapeSystem>()
                   ->Marinescape()
                   ->ComponentRetriever()
                   ->GetComponent<Pvp::PvpBulletAnimator>();
    ASSERT_TRUE(animator);
  }
  // Takes the first valid move, so the board must have one.
  void Move() {
    levelscreen::board()->Input.HandleInput(play::validMoves(*levelscreen::board()).front().info);
  }
  BattleTargetSystem& Targets() const { return *levelscreen::board()->GetSystem<BattleTargetSystem>(); }
  Piece* Ship(std::string_view id) const {
    for (Piece* piece : Targets().BattleTargetPieces())
      if (piece->Definition().id == id) return piece;
    return nullptr;
  }
  // Takes a point in the place's own space to the screen through the camera of the sea, so it can
  // be compared with points of the board there.
  Vec2 OnScreen(const engine::Place& place, Vec3 local = {}) const {
    return animator->marinescapesCamera->worldToScreen(place.pointToWorld(local)).xy();
  }
  // Where the shot in this column is seen in the scene nearest to a point.
  float DistanceToShot(float column, Vec2 from) const {
    // Stays this large if no shot is in the column, and so fails every check for a small distance.
    float nearest = 1e9f;
    for (auto* shot : animator->object()->getAllBelow<Pvp::PvpVisualProjectile>())
      if (std::abs(shot->place()->position().x - animator->GetXPosition(column)) < 0.01f)
        nearest = std::min(nearest, engine::distance(OnScreen(*shot->place()), from));
    return nearest;
  }

  std::optional<Game> game;
  Pvp::PvpBulletAnimator* animator = nullptr;
};

TEST_F(DuelScene, ShotsFlyFromTheirColumnToTheSameOneOfTheOtherShip) {
  for (Vec2 size : {Vec2(540, 960), Vec2(768, 1024)}) {
    SCOPED_TRACE(size.x);
    Start(static_cast<int>(size.x), static_cast<int>(size.y));
    const auto& board = *levelscreen::visuals();
    // The width of a cell on the screen serves as the measure, so the tolerances fit both screen
    // sizes.
    const float cell = board.BoardPosToScreenPos({1, 0}).x - board.BoardPosToScreenPos({0, 0}).x;
    const engine::Place& enemy = *board.GetVisualPiece(Ship("pvpenemyship"))->place();
    const float enemyRow = Targets().GetColliderOffset() + 30;
    // The first counter is for the player's bullets and the second for those with the enemy's tag,
    // as false and true index the array.
    int crossing[2]{}, arriving = 0;
    for (int move = 0; move < 3; ++move) {
      Move();
      for (int frame = 0; frame < 240; ++frame) {
        game->step();
        for (const Piece* bullet : Targets().BulletSimulation().Bullets()) {
          const Vec2 at = bullet->States.GetState<BulletState>()->Position;
          const float above = at.y - animator->BulletMaxY2dPosition();
          if (above > 0 && above < 0.4f) {  // it has left the board, or is about to come back to it
            EXPECT_LT(DistanceToShot(at.x, board.BoardPosToScreenPos(at)), cell / 2);
            ++crossing[bullet->States.HasState<EnemyPieceTag>()];
          } else if (at.y > enemyRow - 0.5f) {
            // The aim is the enemy ship's place shifted sideways by the bullet's column. A whole
            // cell of distance is allowed here, against half a cell at the edge of the board.
            EXPECT_LT(DistanceToShot(at.x, OnScreen(enemy, {at.x, 0, 0})), cell) << "column " << at.x;
            ++arriving;
          }
        }
      }
    }
    // The distances are only checked when a bullet passes, so these counts make sure that some
    // did, from both sides.
    EXPECT_GT(crossing[0], 0);
    EXPECT_GT(crossing[1], 0);
    EXPECT_GT(arriving, 0);
    game.reset();
  }
}

TEST_F(DuelScene, ShipsLookAsBadAsTheyAre) {
  Start(540, 960);
  for (const char* id : {"pvpfriendlyship", "pvpenemyship"}) {
    SCOPED_TRACE(id);
    Piece& ship = *Ship(id);
    auto& health = *ship.States.GetState<HealthState>();
    // The states are set as shares of the full health, in whole numbers: of 30 hit points, 15 are
    // left and then 7.
    const std::int32_t most = health.hitPoints;
    engine::Object* seen = levelscreen::visuals()->GetVisualPiece(&ship)->object();
    const engine::SkeletalRenderer& figure = *seen->getBelow<engine::SkeletalRenderer>();
    auto look = [&] {
      game->step(90);  // changes and hits have run out
      return std::string(figure.current(0)->name());
    };
    EXPECT_EQ(look(), "whole-idle");
    health.SetHitPoints(most / 2);
    EXPECT_EQ(look(), "damaged-idle");
    health.SetHitPoints(most / 4);
    EXPECT_EQ(look(), "wrecked-idle");
    ship.Die();
    game->step(30);
    EXPECT_EQ(figure.current(0)->name(), "sink");
    // The ship is already sinking, so health that reaches 0 afterwards must not switch the figure
    // to another animation.
    health.SetHitPoints(0);
    game->step(2);
    EXPECT_EQ(figure.current(0)->name(), "sink");
  }
}
