#pragma once

#include "board/kernel/GameBoard.h"
#include "foundation/fibers/Fiber.h"

namespace DunmereGameBoard {

class LevelRecordingActionData {
 public:
  virtual ~LevelRecordingActionData() = default;
  virtual void fields(engine::Fields&) = 0;
};
struct MakeMoveActionData final : LevelRecordingActionData {
  SwapInputInfo SwapInput;
  void fields(engine::Fields& f) override;
};
struct PlacePowerPieceActionData final : LevelRecordingActionData {
  std::string PieceId;
  DunmereGameBoard::Coord Coord;
  void fields(engine::Fields& f) override;
};

struct UseBoosterActionData final : LevelRecordingActionData {
  std::string BoosterType;
  Coord Target;
  void fields(engine::Fields& f) override;
};

struct LevelRecordingStep {
  std::int32_t TickCount = 0;  // the board step of the action
  std::shared_ptr<LevelRecordingActionData> ActionData;
  void fields(engine::Fields& f);
};

// All that a replay needs: the document, the seed, the step and what the player did.
struct LevelRecording {
  std::int32_t Seed = 0;
  float FixedTimeStep = 0;
  std::string BundleVersion, LevelName;
  std::vector<LevelRecordingStep> Steps;
  std::shared_ptr<BoardEngine::LevelData> LevelData;
  void fields(engine::Fields& f);
};

// A visual board that takes moves as the player makes them.
class IVisualsInputDataProvider {
 public:
  virtual bool CanAcceptInput() const = 0;  // true while the board takes none
  virtual void RegisterInput(const SwapInputInfo& info) = 0;

 protected:
  ~IVisualsInputDataProvider() = default;
};

// Records one kind of action and plays it back.
class ILevelRecordingActionLogic {
 public:
  using Record = std::function<void(std::shared_ptr<LevelRecordingActionData>)>;
  virtual ~ILevelRecordingActionLogic() = default;
  virtual bool PlayAction(const LevelRecordingActionData& data, GameBoard& board,
                          IVisualsInputDataProvider* visuals) = 0;  // false: not its kind
  virtual void StartRecording(GameBoard& board, Record record) = 0;
  virtual void StopRecording() = 0;
};
std::vector<std::unique_ptr<ILevelRecordingActionLogic>> MakeRecordingActionLogics();

// A move on a board without a screen: a tap, a combination, or a swap that makes a match. False when it is
// none.
bool TryMakeMove(GameBoard& board, const SwapInputInfo& info);

class IRecordingStopProvider {
 public:
  virtual ~IRecordingStopProvider() = default;
  virtual bool ShouldStopRecording() const = 0;
};
class RecordingStopProvider final : public IRecordingStopProvider {
 public:
  explicit RecordingStopProvider(GameBoard& board) : board_(board) {}
  bool ShouldStopRecording() const override;

 private:
  GameBoard& board_;
};

// Records one stage from the start of its board until it is settled and over.
class LevelRecorder final : public std::enable_shared_from_this<LevelRecorder> {
 public:
  // Becomes the current one.
  static std::shared_ptr<LevelRecorder> Create(std::shared_ptr<BoardEngine::LevelData> levelData,
                                               std::string levelName,
                                               std::unique_ptr<IRecordingStopProvider> recordingStopProvider);
  ~LevelRecorder() { StopRecording(); }

  void StartRecording(GameBoard& gameBoard);
  void StopRecording();
  void AddRecordingStep(std::shared_ptr<LevelRecordingActionData> actionData);
  bool IsRecording() const { return isRecording_; }
  const LevelRecording& Recording() const { return recording_; }

  static std::string GetCurrentLevel();
  static std::string GetCurrentRecording();  // compressed; also while it is still recording
  static std::string GetLastRecording(bool forceStopRecording);
  static std::string SavePath();
  static void SaveFileAtDirectory(const std::string& data, const std::string& root,
                                  const std::string& fileName);
  static engine::Event<> RecordingStepAdded;

 private:
  LevelRecorder() = default;
  std::unique_ptr<IRecordingStopProvider> recordingStopProvider_;
  GameBoard* board_ = nullptr;
  LevelRecording recording_;
  std::shared_ptr<Fiber> recordFiber_;
  std::vector<std::unique_ptr<ILevelRecordingActionLogic>> logics_;
  bool isRecording_ = false;
};

namespace LevelRecordingCompressor {
std::string Compress(std::string_view levelRecordingJson);
bool IsCompressedLevelRecordingData(std::string_view data);
// False for a text that is not compressed; throws for one that is broken.
bool DeCompress(std::string_view compressedRecordingData, std::string& recordingJson);
}  // namespace LevelRecordingCompressor
namespace LevelRecordingParser {
std::shared_ptr<LevelRecording> TryParseRecording(std::string_view recordingData);  // compressed or plain
}

// Plays a recording on a board made from the same document and seed, one step of `Run` for each board step.
class LevelRecordingPlayer final {
 public:
  // Throws for a recording without steps.
  LevelRecordingPlayer(GameBoard& board, std::shared_ptr<const LevelRecording> recording,
                       IVisualsInputDataProvider* visuals);
  ~LevelRecordingPlayer() { CleanUpPlayback(); }
  Step Run();
  void CleanUpPlayback();

  std::int32_t CurrentTick = 0;
  bool SkipEmptyPortions = false;
  const std::int32_t FirstMoveTick, FinalTick;
  std::size_t TotalSteps() const { return recording_->Steps.size(); }
  std::size_t RemainingSteps() const { return TotalSteps() - next_; }

 private:
  GameBoard& board_;
  std::shared_ptr<const LevelRecording> recording_;
  IVisualsInputDataProvider* visuals_;
  std::vector<std::unique_ptr<ILevelRecordingActionLogic>> logics_;
  std::size_t next_ = 0;
  float fixedStepBefore_ = 0;  // none while not playing
};

}  // namespace DunmereGameBoard
