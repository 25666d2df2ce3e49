#pragma once

#include "board/kernel/GameBoard.h"

namespace DunmereGameBoard {

// Tells which pieces count as goals at the moment.
class IGoalClassifier {
 public:
  virtual bool IsGoalPiece(const Piece* piece) const = 0;

 protected:
  ~IGoalClassifier() = default;
};

// A scored cell: its pieces, those worth something first.
struct TargetValue {
  Cell* target = nullptr;
  std::int32_t value = 0;
  std::vector<Piece*> pieces;
  std::vector<std::int32_t> pieceValues;
};

// Scores places for attacks that home in. `payload` is what the attacker carries, or none.
class ITargetEvaluation {
 public:
  // `formation`: the offsets that an attack aimed at a cell would also hit.
  virtual std::vector<TargetValue> CalculateTargetValues(const IGoalClassifier& goals,
                                                         const std::vector<Coord>& formation,
                                                         const Piece* attacker, const Piece* payload) = 0;
  virtual std::int32_t CalculateTargetValue(const Piece* piece, const IGoalClassifier& goals,
                                            const Piece* attacker, const Piece* payload) const = 0;
  virtual bool CanPieceBeTargetedWithoutCell(const Piece* piece) const = 0;
  virtual bool TryGetPosition(const Piece* piece, Coord& position) const = 0;

 protected:
  ~ITargetEvaluation() = default;
};

struct PieceValue {
  std::string piece;
  std::int32_t value = 0;
  void fields(engine::Fields& f) { f("piece", piece), f("value", value); }
};

// One rule of scoring. Each board has copies of its own.
class TargetEvaluator {
 public:
  virtual ~TargetEvaluator() = default;
  virtual TargetEvaluator* CreateCopy(BoardRegion& region) const = 0;
  virtual void OnBoardStart(GameBoard&, const std::vector<TargetEvaluator*>&) {}
  virtual std::int32_t EvaluateTarget(const Piece* piece, const IGoalClassifier& goals, const Piece* attacker,
                                      const Piece* payload) const = 0;
  virtual void fields(engine::Fields& f) { f("perPiece", perPiece); }

  std::vector<PieceValue> perPiece;

 protected:
  std::int32_t ValueOf(std::string_view id, std::int32_t otherwise) const;
};
template <class D>
class Evaluator : public TargetEvaluator {
 public:
  TargetEvaluator* CreateCopy(BoardRegion& region) const override {
    return region.make<D>(static_cast<const D&>(*this));
  }
};

class TargetEvaluatorGoalPieces final : public Evaluator<TargetEvaluatorGoalPieces> {
 public:
  std::int32_t EvaluateTarget(const Piece* piece, const IGoalClassifier& goals, const Piece* attacker,
                              const Piece* payload) const override;
  std::int32_t GetGoalWeight(std::string_view id) const { return ValueOf(id, baseValue); }
  void fields(engine::Fields& f) override {
    TargetEvaluator::fields(f);
    f("baseValue", baseValue);
  }
  std::int32_t baseValue = 0;
};

class TargetEvaluationSetup {
 public:
  void fields(engine::Fields& f) {
    f("useWeightedNeighbors", useWeightedNeighbors), f("neighborContribution", neighborContribution);
    f("targetEvaluators", targetEvaluators);
  }
  bool useWeightedNeighbors = true;  // the neighbours of a formation count in full all the same
  float neighborContribution = 0.25f;
  std::vector<std::shared_ptr<TargetEvaluator>> targetEvaluators;
};

const TargetEvaluationSetup& LoadTargetEvaluationSetup(std::string_view name);  // throws without one

// A board's own copies of the rules of a setup.
class TargetEvaluators {
 public:
  void Start(const TargetEvaluationSetup& setup, GameBoard& gameBoard);
  // 0 for a piece that power pieces can't hit.
  std::int32_t Evaluate(const Piece* piece, const IGoalClassifier& goals, const Piece* attacker,
                        const Piece* payload) const;

 private:
  std::vector<TargetEvaluator*> evaluators_;
};

// Scores the cells of the board by its setup's rules.
class CellTargetEvaluation final : public ISystem, public ITargetEvaluation {
 public:
  CellTargetEvaluation(GameBoard& gameBoard, const TargetEvaluationSetup& setup);
  void Start() override;
  std::vector<TargetValue> CalculateTargetValues(const IGoalClassifier& goals,
                                                 const std::vector<Coord>& formation, const Piece* attacker,
                                                 const Piece* payload) override;
  std::int32_t CalculateTargetValue(const Piece* piece, const IGoalClassifier& goals, const Piece* attacker,
                                    const Piece* payload) const override {
    return evaluators_.Evaluate(piece, goals, attacker, payload);
  }
  bool CanPieceBeTargetedWithoutCell(const Piece*) const override { return false; }
  bool TryGetPosition(const Piece* piece, Coord& position) const override;

 private:
  GameBoard& gameBoard_;
  const TargetEvaluationSetup& setup_;
  IRandom& random_;
  TargetEvaluators evaluators_;
  std::vector<Cell*> cellsToSearch_;  // enabled cells in a shuffled order, until they change
};

// Several evaluations as one.
class CompositeTargetEvaluation final : public ITargetEvaluation {
 public:
  void AddEvaluator(ITargetEvaluation* evaluation) { evaluations_.push_back(evaluation); }
  std::vector<TargetValue> CalculateTargetValues(const IGoalClassifier& goals,
                                                 const std::vector<Coord>& formation, const Piece* attacker,
                                                 const Piece* payload) override;
  std::int32_t CalculateTargetValue(const Piece* piece, const IGoalClassifier& goals, const Piece* attacker,
                                    const Piece* payload) const override;
  bool CanPieceBeTargetedWithoutCell(const Piece* piece) const override;
  bool TryGetPosition(const Piece* piece, Coord& position) const override;

 private:
  std::vector<ITargetEvaluation*> evaluations_;
};

}  // namespace DunmereGameBoard
