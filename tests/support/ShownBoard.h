/*
 * Runs the game with a fixed scene, level and seed, then puts boards drawn as text into its view.
 * SetUp() waits until the scene's own board takes input and thereby finds `visuals`. Show() must
 * come before At(), Visual() and Hit(), which work on the board it put up last.
 */
#pragma once

#include "boardview/core/VisualBoard.h"
#include "engine/animation/SkeletalRenderer.h"
#include "engine/scene/Scene.h"
#include "support/Game.h"
#include "support/TextBoard.h"

// Small boards of a test's own, shown by the running game.
class ShownBoard : public testing::Test {
 protected:
  using Coord = BoardEngine::Coord;
  using Piece = BoardEngine::Piece;
  using VisualBoard = DunmereGameBoard::VisualBoard;
  using Figure = engine::Ref<engine::SkeletalRenderer>;
  static engine::App::Options options() {
    engine::App::Options o;
    o.scene = "PlayTest";
    o.level = 1;
    o.seed = 3;
    return o;
  }
  void SetUp() override {
    ASSERT_TRUE(game.runUntil([&] {
      for (engine::Object* root : engine::Scene::current().roots())
        if (auto* found = root->getBelow<VisualBoard>()) visuals = found;
      // The view may turn up before its board, so the board is tested for null before its input is
      // asked.
      return visuals && visuals->Board() && visuals->Board()->Input.IsBoardInteractable();
    }));
  }
  void Show(std::string_view drawing, const std::string& pieces = "", const std::string& goals = "",
            const std::string& records = "") {
    stages.push_back(std::make_unique<TextBoard>(
        drawing, TextBoard::Options{.goals = goals, .records = records, .pieces = pieces}));
    text = stages.back().get();
    // The view gets a reference only; `stages` keeps the board alive, even after the next Show().
    visuals->SetGameBoard(*text->board);
  }
  Piece& At(Coord at, std::int32_t layer = BoardEngine::BoardLayers::Main) {
    // There must be a piece at this place and layer, as the result is dereferenced at once.
    return *text->board->Pieces.GetPieceAt(at, layer, BoardEngine::AllCells);
  }
  template <class T>
  T& Visual(Coord at, std::int32_t layer = BoardEngine::BoardLayers::Main) {
    return *visuals->GetVisualPiece(&At(at, layer))->object()->get<T>();
  }
  void Hit(Coord at, std::int32_t layer = BoardEngine::BoardLayers::Main,
           BoardEngine::MatchColors colours = BoardEngine::MatchColors::None) {
    // Strikes the piece directly with 1 damage, as a neighbour's hit, so no match has to be set
    // up.
    text->board->Attacking()->DirectHit(
        {.piece = &At(at, layer), .damage = 1, .attackInfo = {BoardEngine::HitType::Neighbor, at, colours}});
  }
  static std::string Playing(const Figure& figure) { return figure->current(0)->name(); }

  std::vector<std::unique_ptr<TextBoard>> stages;  // their pieces are read until the view is gone
  TextBoard* text = nullptr;                       // the present one
  // Declared after `stages`, so the game is destroyed first, while the boards it shows still
  // exist.
  Game game{options()};
  VisualBoard* visuals = nullptr;
};
