/*
 * Scores a board's pieces and cells so that a homing attack can choose its target.
 * TargetEvaluators copies a setup's rules into the board's region and adds up what they give for a
 * piece; CellTargetEvaluation sums that over each enabled cell and adds the cells a formation
 * would also hit. CompositeTargetEvaluation joins several such evaluations. Start must run before
 * scoring: until then there are no rules and pieces score 0.
 */
#include "board/powers/TargetEvaluation.h"

#include <fmt/format.h>

#include <algorithm>

#include "board/powers/Rocket.h"

namespace DunmereGameBoard {

TYPE(TargetEvaluationSetup)

std::int32_t TargetEvaluator::ValueOf(std::string_view id, std::int32_t otherwise) const {
  for (const PieceValue& v : perPiece)
    if (v.piece == id) return v.value;
  return otherwise;
}

const TargetEvaluationSetup& LoadTargetEvaluationSetup(std::string_view name) {
  auto* setup = engine::resources::load<TargetEvaluationSetup>(name);
  if (!setup) throw engine::Error(fmt::format("Unable to load the targeting rules '{}'", name));
  return *setup;
}

void TargetEvaluators::Start(const TargetEvaluationSetup& setup, GameBoard& gameBoard) {
  for (const auto& e : setup.targetEvaluators)
    if (e) evaluators_.push_back(e->CreateCopy(gameBoard.Region));
  // Waits until all copies are made, so that each rule is handed the complete list and not just
  // those before it.
  for (TargetEvaluator* e : evaluators_) e->OnBoardStart(gameBoard, evaluators_);
}

std::int32_t TargetEvaluators::Evaluate(const Piece* piece, const IGoalClassifier& goals,
                                        const Piece* attacker, const Piece* payload) const {
  // Asked before any rule, so a piece that power hits can't reach stays at 0 and takes no penalty
  // either.
  if (!Accepts(piece->Definition().hitFlags, HitType::Power)) return 0;
  std::int32_t sum = 0;
  for (const TargetEvaluator* e : evaluators_) sum += e->EvaluateTarget(piece, goals, attacker, payload);
  return sum;
}

CellTargetEvaluation::CellTargetEvaluation(GameBoard& gameBoard, const TargetEvaluationSetup& setup)
    : gameBoard_(gameBoard), setup_(setup), random_(*gameBoard.CreateRandom()) {}

void CellTargetEvaluation::Start() {
  // An empty list makes the next call with an attacker list and shuffle anew; without this it
  // would go on searching the old set of cells.
  gameBoard_.Cells.EnabledCellsChanged.add([this] { cellsToSearch_.clear(); });
  evaluators_.Start(setup_, gameBoard_);
}

// Works in two passes, since a formation may reach cells that come later in the search: first each
// cell's own sum, then those of its neighbours on top. With an attacker the results come in the
// shuffled order, which is kept from call to call until the enabled cells change.
std::vector<TargetValue> CellTargetEvaluation::CalculateTargetValues(const IGoalClassifier& goals,
                                                                     const std::vector<Coord>& formation,
                                                                     const Piece* attacker,
                                                                     const Piece* payload) {
  const Cells& cells = gameBoard_.Cells;
  std::vector<Cell*> inOrder;
  if (!attacker) {  // somebody only looks: nothing is drawn by lot, which would change the game
    inOrder = cells.List(OnlyEnabledCells);
  } else if (cellsToSearch_.empty()) {
    cellsToSearch_ = cells.List(OnlyEnabledCells);
    ShuffleUtility::Shuffle(cellsToSearch_, random_);
  }
  const std::vector<Cell*>& searched = attacker ? cellsToSearch_ : inOrder;
  auto index = [&](Coord at) { return static_cast<std::size_t>(at.x + at.y * cells.Columns()); };
  std::vector<std::int32_t> own(
      static_cast<std::size_t>(cells.Columns()) * static_cast<std::size_t>(cells.Rows()), 0);
  std::vector<TargetValue> values;
  values.reserve(searched.size());
  for (Cell* cell : searched) {
    TargetValue& value = values.emplace_back();
    value.target = cell;
    cell->IteratePieces([&](Piece* piece) {
      std::int32_t v = CalculateTargetValue(piece, goals, attacker, payload);
      own[index(cell->coord)] += v;
      // Those worth something first, the last one met in front.
      value.pieces.insert(v >= 1 ? value.pieces.begin() : value.pieces.end(), piece);
      // Must choose the end by the same test as the line above, or values and pieces fall out of
      // step. Values met as 0, 5, 3 end up as 3, 5, 0; a negative one goes to the back like a 0.
      value.pieceValues.insert(v >= 1 ? value.pieceValues.begin() : value.pieceValues.end(), v);
    });
  }
  for (TargetValue& value : values) {
    value.value = own[index(value.target->coord)];
    for (Coord offset : formation) {
      Coord at = value.target->coord + offset;
      // Zero is skipped because the cell's own sum is already in, and HasCell comes first so that
      // an offset over the edge never becomes an index. An own 5 with neighbours of 3 and -2 gives
      // 6.
      if (!(offset == Coord::Zero) && cells.HasCell(at, OnlyEnabledCells)) value.value += own[index(at)];
    }
  }
  return values;
}

bool CellTargetEvaluation::TryGetPosition(const Piece* piece, Coord& position) const {
  const Cell* cell = piece->GetCell();
  position = cell ? cell->coord : Coord::Zero;
  return cell != nullptr;
}

// Strings the lists together in the order the evaluations were added, without merging: a cell
// scored by two of them appears twice, each time with that one's value.
std::vector<TargetValue> CompositeTargetEvaluation::CalculateTargetValues(const IGoalClassifier& goals,
                                                                          const std::vector<Coord>& formation,
                                                                          const Piece* attacker,
                                                                          const Piece* payload) {
  std::vector<TargetValue> all;
  for (ITargetEvaluation* e : evaluations_)
    for (TargetValue& v : e->CalculateTargetValues(goals, formation, attacker, payload))
      all.push_back(std::move(v));
  return all;
}
std::int32_t CompositeTargetEvaluation::CalculateTargetValue(const Piece* piece, const IGoalClassifier& goals,
                                                             const Piece* attacker,
                                                             const Piece* payload) const {
  std::int32_t sum = 0;
  for (const ITargetEvaluation* e : evaluations_)
    sum += e->CalculateTargetValue(piece, goals, attacker, payload);
  return sum;
}
bool CompositeTargetEvaluation::CanPieceBeTargetedWithoutCell(const Piece* piece) const {
  return std::any_of(evaluations_.begin(), evaluations_.end(),
                     [piece](auto* e) { return e->CanPieceBeTargetedWithoutCell(piece); });
}
bool CompositeTargetEvaluation::TryGetPosition(const Piece* piece, Coord& position) const {
  position = Coord::Zero;
  // Stops at the first evaluation that knows the piece, so the order of adding decides when
  // several do.
  return std::any_of(evaluations_.begin(), evaluations_.end(),
                     [&](auto* e) { return e->TryGetPosition(piece, position); });
}

// --- the rules that need no blocker -----------------------------------------------------------------------

std::int32_t TargetEvaluatorGoalPieces::EvaluateTarget(const Piece* piece, const IGoalClassifier& goals,
                                                       const Piece*, const Piece*) const {
  // Checks the hit flags itself, so a direct call also gives 0 for such a piece. A goal that
  // perPiece doesn't list gets baseValue.
  if (!Accepts(piece->Definition().hitFlags, HitType::Power) || !goals.IsGoalPiece(piece)) return 0;
  return GetGoalWeight(piece->Definition().id);
}
TYPE(TargetEvaluatorGoalPieces)

class TargetEvaluationBlockers final : public Evaluator<TargetEvaluationBlockers> {
 public:
  std::int32_t EvaluateTarget(const Piece* piece, const IGoalClassifier&, const Piece*,
                              const Piece*) const override {
    if (piece->Definition().boardLayer == static_cast<std::int32_t>(BoardLayer::Bottom)) return 0;
    // A listed -5 becomes 0, so this rule can raise a score but never lower it.
    return std::max(ValueOf(piece->Definition().id, 0), 0);
  }
};
TYPE(TargetEvaluationBlockers)

class TargetEvaluatorAvoidBusyPiece final : public Evaluator<TargetEvaluatorAvoidBusyPiece> {
 public:
  std::int32_t EvaluateTarget(const Piece* piece, const IGoalClassifier&, const Piece*,
                              const Piece*) const override {
    // Added as it stands: only a negative penalty steers attacks away, and the default 0 changes
    // nothing.
    return piece->IsBusy() ? penalty : 0;
  }
  void fields(engine::Fields& f) override {
    TargetEvaluator::fields(f);
    f("penalty", penalty);
  }
  std::int32_t penalty = 0;
};
TYPE(TargetEvaluatorAvoidBusyPiece)

class TargetEvaluatorAvoidPowers final : public Evaluator<TargetEvaluatorAvoidPowers> {
 public:
  std::int32_t EvaluateTarget(const Piece* piece, const IGoalClassifier& goals, const Piece*,
                              const Piece*) const override {
    // A power piece that is itself a goal is exempt, or the penalty would eat into its goal
    // weight.
    return piece->GetComponent<Power>() && !goals.IsGoalPiece(piece) ? penalty : 0;
  }
  void fields(engine::Fields& f) override {
    TargetEvaluator::fields(f);
    f("penalty", penalty);
  }
  std::int32_t penalty = 0;
};
TYPE(TargetEvaluatorAvoidPowers)

// A seeker that carries a rocket aims at nothing that would stop it.
class RocketBlockerTargetEvaluator final : public Evaluator<RocketBlockerTargetEvaluator> {
 public:
  std::int32_t EvaluateTarget(const Piece* piece, const IGoalClassifier&, const Piece*,
                              const Piece* payload) const override {
    // Without a payload there is no penalty. With the default -50, a blocker otherwise worth 20
    // comes to -30.
    return payload && payload->GetComponent<Rocket>() && piece->GetComponent<RocketBlocker>() ? penalty : 0;
  }
  void fields(engine::Fields& f) override {
    TargetEvaluator::fields(f);
    f("penalty", penalty);
  }
  std::int32_t penalty = -50;
};
TYPE(RocketBlockerTargetEvaluator)

}  // namespace DunmereGameBoard
