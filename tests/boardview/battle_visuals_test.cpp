/*
 * Checks what a player sees of a battle: targets above their columns, glowing columns and the
 * health bar. The arena tests enter a real level and work on its visuals. The others show a small
 * text board, with targets put together by hand, and call the systems or the bar directly,
 * stepping the game between hits to let fades and delays run.
 */
#include "boardview/battles/BattleArenas.h"
#include "boardview/battles/BattleGrid.h"
#include "boardview/battles/BattleTargetHealthBar.h"
#include "boardview/stage/VisualMarinescapeSystem.h"
#include "engine/canvas/Text.h"
#include "support/BareTargets.h"
#include "support/LevelPlay.h"
#include "support/LevelScreen.h"
#include "support/ShownBoard.h"

using namespace DunmereGameBoard;

namespace {

TEST(BattleArenas, TargetsStandOverTheColumnsThatHitThem) {
  for (const char* level : {"Battle001", "Kraken001", "Jellyfish001"})
    for (const auto [width, height] : {std::pair(1080, 1920), std::pair(1536, 2048)}) {
      SCOPED_TRACE(testing::Message() << level << " " << width);
      engine::App::Options options;
      options.scene = "PlayTest";
      options.level = play::place(level);
      options.width = width;
      options.height = height;
      Game game(options);
      ASSERT_TRUE(levelscreen::enter(game));
      VisualBoard& visuals = *levelscreen::visuals();
      // Targets may be seen through another camera than the board, so both places are compared on
      // the screen, with a tenth of a cell's width allowed between them.
      const engine::Camera* camera = VisualMarinescapeSystem::EnvironmentCameraOf(visuals);
      if (!camera) camera = visuals.BoardCamera();
      const auto rows = static_cast<float>(visuals.Board()->Cells.Rows());
      const float cell = visuals.BoardPosToScreenPos({1, 0}).x - visuals.BoardPosToScreenPos({0, 0}).x;
      for (const Piece* target : visuals.Board()->GetSystem<BattleTargetSystem>()->BattleTargetPieces()) {
        const auto& state = *target->States.GetState<BattleTargetState>();
        const Vec2 due = visuals.BoardPosToScreenPos(
            {static_cast<float>(state.X),
             rows + BattleTargetSystem::BOARD_HEIGHT_OFFSET + static_cast<float>(state.Y)});
        const Vec2 seen =
            camera->worldToScreen(visuals.GetVisualPiece(target)->place()->worldPosition()).xy();
        EXPECT_LT(engine::distance(seen, due), cell * 0.1f) << target->Definition().id;
      }
    }
}

TEST(BattleArenas, AreRefusedByABattleOfMoreStages) {
  engine::App::Options options;
  options.scene = "PlayTest";
  options.level = play::place("Battle001");
  Game game(options);
  ASSERT_TRUE(levelscreen::enter(game));
  VisualBoard& visuals = *levelscreen::visuals();
  auto* sea = visuals.object()->get<BattleVisualSystem>()->visualMarinescapeSystem->Marinescape();
  // The cast to a reference throws if the arena is of another kind. One stage fewer is left than
  // the battle needs, and giving the visuals the same board again has them check it.
  dynamic_cast<BattleArena2d&>(*sea->ComponentRetriever()->GetComponent<IBattleArena>()).stages.pop_back();
  try {
    visuals.SetGameBoard(*visuals.Board());
    ADD_FAILURE() << "its last targets would be seen by nobody";
  } catch (const engine::Error& refused) {
    EXPECT_STREQ(refused.what(), "wreck does not have 2 Stages");
  }
}

class BattleVisuals : public ShownBoard {
 protected:
  Piece* Target(std::int32_t x, std::int32_t width) {
    GameBoard& board = *text->board;
    auto& definition = *board.Make<PieceDefinition>();
    // The component has to be there before the piece is built, as its state is read from the piece
    // right afterwards.
    definition.components.push_back(std::make_shared<BattleTarget>());
    Piece* piece = board.Make<Piece>(definition, board);
    auto* state = piece->States.GetState<BattleTargetState>();
    state->X = x;
    state->Width = width;
    return piece;
  }
};

TEST_F(BattleVisuals, ColumnsUnderTargetsGlowUntilTheFirstHit) {
  Show("RGRG\nGRGR\n");
  GameBoard& board = *text->board;
  auto* targets = &board.Add<BareTargets>(board);
  auto* grid = visuals->object()->get<BattleGridVisualSystem>();
  auto* highlight = visuals->object()->get<BattleGridHighlightSystem>();
  // A column has four vertices in the mesh, so the alpha of its first one is at column * 4.
  auto glow = [&](std::size_t column) { return grid->gridMeshFilter->mesh()->colors()[column * 4].a; };
  Piece* left = Target(0, 2);
  targets->Add(left);
  grid->OnGameBoardChange(board, *visuals);
  highlight->OnGameBoardChange(board, *visuals);
  game.step(30);
  EXPECT_GT(glow(0), 0.1f);
  EXPECT_GT(glow(1), 0.1f);
  EXPECT_EQ(glow(2), 0);
  left->WasHit({});
  game.step(60);
  EXPECT_EQ(glow(0), 0);

  Piece* right = Target(3, 1);  // the next stage, hit as it begins
  targets->Add(right);
  targets->StageChanged();
  game.step(2);
  // The hit comes two frames after the stage began, while the glow is still starting. It has to
  // end the glow for good, not just until the fade in goes on.
  right->WasHit({});
  game.step(60);
  EXPECT_EQ(glow(3), 0) << "it doesn't stay lit";

  right->WasHit({});  // to its end, and the next one comes at once
  targets->StageChanged();
  game.step(30);
  EXPECT_GT(glow(3), 0.1f);
  // The left target is still in the list and was hit a stage earlier. Its columns light up again
  // as brightly as column 3, so a hit counts just for its own stage.
  EXPECT_FLOAT_EQ(glow(3), glow(0)) << "all columns under the new targets";
}

TEST_F(BattleVisuals, ABarTellsTheDamageOfAWholeRunOfHits) {
  Show("RG\n");
  auto* bar = engine::instantiate(engine::resources::load<Object>("Battles/TargetHealthBar"))
                  ->get<BattleTargetHealthBar>();
  bar->Reflect(80, 100);
  EXPECT_EQ(bar->label->text(), "80");
  EXPECT_FLOAT_EQ(bar->barRect->anchorMax().x, 0.8f);
  bar->Reflect(70, 100);
  game.step(12);
  bar->Reflect(60, 100);
  game.step(24);
  // 36 frames have passed since the first hit but 24 since the second, so the wait starts anew
  // with a hit. Twelve frames later it is over, and the label tells 80 - 60 = 20 for both hits
  // together. Until then the damage strip keeps its end at 0.8, where the run began.
  EXPECT_FALSE(bar->damagePivot->object()->active()) << "more may come";
  EXPECT_FLOAT_EQ(bar->damageRect->anchorMax().x, 0.8f);
  game.step(12);
  EXPECT_EQ(bar->damageLabel->text(), "20");
  EXPECT_EQ(bar->label->text(), "60");
  // Switching the bar off and on has to clear the damage still shown, or the next boss would start
  // with it.
  bar->object()->setActive(false);
  bar->object()->setActive(true);  // for the next boss
  EXPECT_FALSE(bar->damagePivot->object()->active());
}

}  // namespace
