/*
 * Records what a player does in a game as steps stamped with the board's frame count, and plays
 * such a recording back. While recording, one logic per kind of action listens to the board and
 * turns its events into data, and a fibre stops the recording when the game is over. The result
 * becomes text, as gzipped JSON in base64 behind a mark, which the parser can read back. The
 * player hands each step to the same kinds of logic at its tick. The latest recorder and the last
 * finished text are shared by the whole program.
 */
#include "board/levels/LevelRecording.h"

#include <filesystem>
#include <fstream>

#include "board/powers/BoosterSystem.h"
#include "board/powers/PowerPieces.h"
#include "board/rules/Formations.h"
#include "board/rules/Goals.h"
#include "board/rules/HintSystem.h"
#include "engine/core/Environment.h"
#include "engine/storage/Codecs.h"
#include "foundation/json/JsonSerializer.h"

namespace DunmereGameBoard {

// The short keys are part of the text format: with one renamed, recordings already saved no longer
// fill that field.
void MakeMoveActionData::fields(engine::Fields& f) {
  f("sw", SwapInput);
}
void PlacePowerPieceActionData::fields(engine::Fields& f) {
  f("pc", PieceId), f("crd", Coord);
}
void UseBoosterActionData::fields(engine::Fields& f) {
  f("bt", BoosterType), f("p", Target);
}
void LevelRecordingStep::fields(engine::Fields& f) {
  f("ti", TickCount), f("ad", ActionData);
}
void LevelRecording::fields(engine::Fields& f) {
  f("s", Seed), f("fts", FixedTimeStep), f("bv", BundleVersion), f("ts", Steps), f("ld", LevelData),
      f("ln", LevelName);
}

TYPE(LevelRecordingStep, JsonId{"RecStep"})
TYPE(MakeMoveActionData, JsonId{"RecInput"})
TYPE(PlacePowerPieceActionData, JsonId{"RecPiece"})
TYPE(UseBoosterActionData, JsonId{"UseBoost"})

engine::Event<> LevelRecorder::RecordingStepAdded;

// --- actions --------------------------------------------------------------------------------------------

bool TryMakeMove(GameBoard& board, const SwapInputInfo& info) {
  using FormationChecking::MoveType;
  // The result says whether the input was a move. A refused tap is still handed to the board but
  // gives false; a refused swap is dropped.
  const MoveType move = FormationChecking::DetectMove(info, board, NeighborCache(board, OnlyEnabledCells));
  if (move == MoveType::Combo)
    board.Input.HandleCombo(info);
  else if (move != MoveType::None || info.SingleCellClick())  // a refused tap still hits its cell
    board.Input.HandleInput(info, true);
  return move != MoveType::None;
}

namespace {

template <class T>
class ActionLogic : public ILevelRecordingActionLogic {
 public:
  // False means that the data belongs to another logic; the player then tries the next.
  bool PlayAction(const LevelRecordingActionData& data, GameBoard& board,
                  IVisualsInputDataProvider* visuals) final {
    auto* own = dynamic_cast<const T*>(&data);
    if (own) Play(*own, board, visuals);
    return own;
  }
  void StopRecording() final { token_.remove(); }

 protected:
  virtual void Play(const T& data, GameBoard& board, IVisualsInputDataProvider* visuals) = 0;
  engine::ScopedToken token_;
};

class MakeMoveActionLogic final : public ActionLogic<MakeMoveActionData> {
  void StartRecording(GameBoard& board, Record record) override {
    // The callback keeps its own copy of record, as it is called after StartRecording() has
    // returned.
    token_ = board.Input.MadeMove.add([record](const SwapInputInfo& info) {
      auto data = std::make_shared<MakeMoveActionData>();
      data->SwapInput = info;
      record(data);
    });
  }
  void Play(const MakeMoveActionData& data, GameBoard& board, IVisualsInputDataProvider* visuals) override {
    if (visuals)
      visuals->RegisterInput(data.SwapInput);
    else
      TryMakeMove(board, data.SwapInput);
  }
};

class PlacePowerPieceActionLogic final : public ActionLogic<PlacePowerPieceActionData> {
  void StartRecording(GameBoard& board, Record record) override {
    token_ = board.GetSystem<PowerPieceUtility>()->PowerPiecePlaced.add([record](Piece* piece) {
      auto data = std::make_shared<PlacePowerPieceActionData>();
      data->PieceId = piece->Definition().id;
      if (piece->GetCell()) data->Coord = piece->GetCell()->coord;
      record(data);
    });
  }
  void Play(const PlacePowerPieceActionData& data, GameBoard& board, IVisualsInputDataProvider*) override {
    // The piece in the way goes first, so that the new one doesn't share its cell.
    if (Piece* there = board.Pieces.GetMainPieceAt(data.Coord, OnlyEnabledCells)) board.Pieces.Remove(there);
    board.Pieces.CreatePieceAt(data.PieceId, data.Coord);
  }
};

class UseBoosterActionLogic final : public ActionLogic<UseBoosterActionData> {
  void StartRecording(GameBoard& board, Record record) override {
    // Only the booster's id and target are kept; its state data is left out, and playing triggers
    // the booster anew.
    token_ = board.GetSystem<BoosterSystem>()->BoosterStarted.add(
        [record](const IBoosterLogic& booster, Coord target, const std::shared_ptr<IBoosterStateData>&) {
          auto data = std::make_shared<UseBoosterActionData>();
          data->BoosterType = booster.Id();
          data->Target = target;
          record(data);
        });
  }
  void Play(const UseBoosterActionData& data, GameBoard& board, IVisualsInputDataProvider*) override {
    board.GetSystem<BoosterSystem>()->TriggerBooster(data.BoosterType, data.Target);
  }
};

}  // namespace

// Recorder and player both take their logics from here, so a new kind of action has to be added to
// this list to be recorded and played.
std::vector<std::unique_ptr<ILevelRecordingActionLogic>> MakeRecordingActionLogics() {
  std::vector<std::unique_ptr<ILevelRecordingActionLogic>> logics;
  logics.push_back(std::make_unique<MakeMoveActionLogic>());
  logics.push_back(std::make_unique<PlacePowerPieceActionLogic>());
  logics.push_back(std::make_unique<UseBoosterActionLogic>());
  return logics;
}

// --- recording ------------------------------------------------------------------------------------------

bool RecordingStopProvider::ShouldStopRecording() const {
  // Having no moves left isn't enough: the last move may still be playing out, so the board has to
  // come to rest first.
  return board_.Stability()->IsBoardStable() &&
         (board_.MovesTracker.CurrentMoves() < 1 || board_.GetSystem<IGoalsTracker>()->CompletedAllGoals());
}

namespace {

// Weak, so that it doesn't keep a recorder alive; each Create() puts the new one in its place.
std::weak_ptr<LevelRecorder>& Instance() {
  static std::weak_ptr<LevelRecorder> instance;
  return instance;
}
std::string& LastRecording() {
  static std::string last;
  return last;
}
std::string Compressed(const LevelRecording& recording) {
  return LevelRecordingCompressor::Compress(JsonSerializer::Encode(recording));
}

}  // namespace

std::shared_ptr<LevelRecorder> LevelRecorder::Create(
    std::shared_ptr<BoardEngine::LevelData> levelData, std::string levelName,
    std::unique_ptr<IRecordingStopProvider> recordingStopProvider) {
  std::shared_ptr<LevelRecorder> recorder(new LevelRecorder);
  recorder->recording_.FixedTimeStep = engine::environment().fixedStep;
  recorder->recording_.LevelData = std::move(levelData);
  recorder->recording_.LevelName = std::move(levelName);
  recorder->recordingStopProvider_ = std::move(recordingStopProvider);
  Instance() = recorder;
  return recorder;
}

void LevelRecorder::StartRecording(GameBoard& gameBoard) {
  board_ = &gameBoard;
  isRecording_ = true;
  recording_.Seed = gameBoard.Seed();
  logics_ = MakeRecordingActionLogics();
  for (auto& logic : logics_)
    logic->StartRecording(gameBoard, [this](auto data) { AddRecordingStep(std::move(data)); });
  // The lambda takes the weak pointer as a parameter because a coroutine copies its parameters
  // into its frame, while captures would die with the lambda. The strong pointer is let go before
  // each yield, or the waiting fibre would keep the recorder alive. Once the recorder is gone,
  // lock() gives null and the fibre ends.
  recordFiber_ = Fiber::Create([](std::weak_ptr<LevelRecorder> self) -> Step {
    for (auto recorder = self.lock(); recorder && !recorder->recordingStopProvider_->ShouldStopRecording();
         recorder = self.lock()) {
      recorder.reset();
      co_yield nullptr;
    }
    if (auto recorder = self.lock()) recorder->StopRecording();
  }(weak_from_this()));
}

void LevelRecorder::StopRecording() {
  // Only the first call after a start does anything, whether it comes from the fibre or from
  // outside.
  if (!std::exchange(isRecording_, false)) return;
  logics_.clear();
  Fiber::TerminateIfAble(std::exchange(recordFiber_, nullptr));
  // A recording without steps leaves the text of the one before in place.
  if (!recording_.Steps.empty()) LastRecording() = Compressed(recording_);
}

void LevelRecorder::AddRecordingStep(std::shared_ptr<LevelRecordingActionData> actionData) {
  recording_.Steps.push_back({board_->FrameCount(), std::move(actionData)});
  RecordingStepAdded();
}

std::string LevelRecorder::GetCurrentLevel() {
  auto current = Instance().lock();
  return current ? current->recording_.LevelName : std::string();
}
// While the latest recorder lives, its steps so far are packed afresh at each call, running or
// not; after that the last finished text is given.
std::string LevelRecorder::GetCurrentRecording() {
  auto current = Instance().lock();
  return current ? Compressed(current->recording_) : LastRecording();
}
// Without force, a recording still running is not in the result.
std::string LevelRecorder::GetLastRecording(bool forceStopRecording) {
  if (auto current = Instance().lock(); current && forceStopRecording) current->StopRecording();
  return LastRecording();
}

// Goes two folders up: from /game/data/res it gives /game/Recordings.
std::string LevelRecorder::SavePath() {
  return (std::filesystem::absolute(engine::resources::folder()).parent_path().parent_path() / "Recordings")
      .string();
}

void LevelRecorder::SaveFileAtDirectory(const std::string& data, const std::string& root,
                                        const std::string& fileName) {
  // The error code keeps create_directories() from throwing; a folder that couldn't be made shows
  // as a failed write. The flush belongs in the test below, since buffered data may fail only when
  // written out.
  std::error_code fault;
  std::filesystem::create_directories(root, fault);
  std::ofstream out(root + "/" + fileName + ".txt", std::ios::binary);
  if (!(out << data << std::flush))
    engine::logWarning("Failed to save file: " + root + "/" + fileName + ".txt can't be written");
}

// --- its text -------------------------------------------------------------------------------------------

namespace LevelRecordingCompressor {
namespace {
constexpr std::string_view mark = "CLR:";
}

std::string Compress(std::string_view levelRecordingJson) {
  return std::string(mark) + engine::codecs::toBase64(engine::codecs::gzip(levelRecordingJson));
}
bool IsCompressedLevelRecordingData(std::string_view data) {
  return data.starts_with(mark);
}

// False means plain text, not an error; text that has the mark but can't be unpacked throws.
// Quotes around the text are cut off, and the size test is for a lone quote, which both starts and
// ends the text and would give a length of 1 - 2.
bool DeCompress(std::string_view data, std::string& recordingJson) {
  recordingJson.clear();
  if (data.size() >= 2 && data.starts_with('"') && data.ends_with('"'))
    data = data.substr(1, data.size() - 2);
  if (!IsCompressedLevelRecordingData(data)) return false;
  auto packed = engine::codecs::fromBase64(data.substr(mark.size()));
  auto json = packed ? engine::codecs::gunzip(*packed) : std::nullopt;
  if (!json) throw engine::FormatError("The recording's compressed text is broken");
  recordingJson = std::move(*json);
  return true;
}
}  // namespace LevelRecordingCompressor

std::shared_ptr<LevelRecording> LevelRecordingParser::TryParseRecording(std::string_view recordingData) {
  std::string json;
  // recordingData now points into json, which therefore has to live until the decoding is done.
  if (LevelRecordingCompressor::DeCompress(recordingData, json)) recordingData = json;
  return JsonSerializer::Decode<LevelRecording>(recordingData);
}

// --- playing --------------------------------------------------------------------------------------------

namespace {
const LevelRecording& Playable(const LevelRecording& recording) {
  if (recording.Steps.empty()) throw engine::ArgumentError("A recording without steps can't be played");
  return recording;
}
}  // namespace

// Members are set up in the order of their declaration: both ticks have to be declared before
// recording_, which empties the parameter they read. FirstMoveTick comes first, as its check for
// steps must run before back() is called.
LevelRecordingPlayer::LevelRecordingPlayer(GameBoard& board, std::shared_ptr<const LevelRecording> recording,
                                           IVisualsInputDataProvider* visuals)
    : FirstMoveTick(Playable(*recording).Steps.front().TickCount),
      FinalTick(recording->Steps.back().TickCount),
      board_(board),
      recording_(std::move(recording)),
      visuals_(visuals),
      logics_(MakeRecordingActionLogics()) {}

void LevelRecordingPlayer::CleanUpPlayback() {
  // A value above 0 means that a step is saved; setting it to 0 makes a second call do nothing. A
  // playback dropped halfway needs this too, or the recording's step would stay in force.
  if (fixedStepBefore_ > 0) engine::environment().fixedStep = std::exchange(fixedStepBefore_, 0.0f);
}

Step LevelRecordingPlayer::Run() {
  // The environment's step is shared, so it is saved before it may be replaced: 0.02 is taken
  // over, 0 or 0.5 leaves the current one.
  fixedStepBefore_ = engine::environment().fixedStep;
  // It comes from outside: with no time in a step, nothing on the board would ever end.
  if (float step = recording_->FixedTimeStep; step >= 0.001f && step <= 0.1f)
    engine::environment().fixedStep = step;
  auto* hints = board_.GetSystem<IHintSystem>();
  const auto& steps = recording_->Steps;
  // With steps at ticks 5 and 300, CurrentTick counts up by one per yield, or jumps straight to
  // 300 where an empty portion is skipped. A step is due once CurrentTick has reached its tick;
  // one without data, or of a kind no logic knows, is passed over.
  while (next_ < steps.size()) {
    if (SkipEmptyPortions && board_.Stability()->IsBoardStable() && !(hints && hints->IsSearching()) &&
        !(visuals_ && visuals_->CanAcceptInput()))
      CurrentTick = steps[next_].TickCount;
    // Two actions of one tick are played together.
    for (; next_ < steps.size() && steps[next_].TickCount <= CurrentTick; ++next_)
      for (auto& logic : logics_)
        if (steps[next_].ActionData && logic->PlayAction(*steps[next_].ActionData, board_, visuals_)) break;
    if (next_ == steps.size()) break;
    ++CurrentTick;
    co_yield nullptr;
  }
  // The last action is played out before the time step is restored, so CurrentTick can go beyond
  // FinalTick.
  while (!board_.Stability()->IsBoardStable()) {
    ++CurrentTick;
    co_yield nullptr;
  }
  CleanUpPlayback();
}

}  // namespace DunmereGameBoard
