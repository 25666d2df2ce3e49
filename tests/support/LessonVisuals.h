/*
 * Records the calls a lesson makes to its visuals as words in one string, which a test can compare
 * as a whole. The steps that would play an animation finish without waiting for anything. The
 * introducing card is this same object, so its calls land in the same string. A test answers a
 * lesson through Dismiss when asksToDismiss is set.
 */
#pragma once

#include <fmt/format.h>

#include "board/tutorials/Tutorials.h"

// What a lesson on the board shows, as text in place of a screen. Everything comes and goes at once.
class LessonVisuals final : public DunmereGameBoard::ITutorialVisuals,
                            public DunmereGameBoard::ITutorialIntroducePieceView {
 public:
  using Coord = BoardEngine::Coord;
  std::string shown;           // one word for each call, in order
  engine::Event<> dismissed;   // told by the test in place of a finger
  bool asksToDismiss = false;  // there is something to press away

  // The flag falls before the listeners are told, so a listener that asks for another dismissal
  // leaves it raised. Both events fire, whichever of the two the lesson listens to.
  void Dismiss() {
    asksToDismiss = false;
    dismissed();
    card_();
  }

  void Initialize(const DunmereGameBoard::TutorialStepData&) override { Note("begin"); }
  void Clear() override { Note("clear"); }
  Step WaitForClearing() override { co_return; }
  void ShowInputAnimation(const Cells& cells, DunmereGameBoard::TutorialInputAnimation way) override {
    // A way of value 1 over the cells (2,3) and (2,4) reads "hand1(2,3)(2,4)".
    Note(fmt::format("hand{}{}", int(way), Join(cells)));
  }
  void HideInputAnimation() override { Note("-hand"); }
  Step ShowDialog(std::string text, float) override {
    Note("'" + text + "'");
    co_return;
  }
  Step HideDialog() override {
    Note("-dialog");
    co_return;
  }
  Step ShowHighlightOverlay(Cells cells, Elements ids) override {
    // The cell (0,1) with the ids a and b reads "dark(0,1)[a,b]".
    Note(fmt::format("dark{}[{}]", Join(cells), fmt::join(ids, ",")));
    co_return;
  }
  Step HideHighlightOverlay() override {
    Note("-dark");
    co_return;
  }
  void ShowArrow(Coord, DunmereGameBoard::ArrowDirection) override { Note("arrow"); }
  void ShowArrow(const std::string& id, DunmereGameBoard::ArrowDirection) override { Note("arrow:" + id); }
  void HideArrow() override { Note("-arrow"); }
  void AddRaycaster(const std::string& id) override { Note("press:" + id); }
  void RemoveRaycaster(const std::string& id) override { Note("-press:" + id); }
  bool IsTouched() const override { return false; }
  void EnableDismissButton() override { asksToDismiss = true; }
  void SubscribeToDismissButtonPressed(std::function<void()> action) override {
    dismissed.add(std::move(action));
  }
  ITutorialIntroducePieceView* ShowIntroducePieceView() override {
    Note("card");
    return this;
  }
  void CloseView(ITutorialIntroducePieceView*) override {
    Note("-card");
    asksToDismiss = false;
  }

  // Asking for the event is taken as the card waiting to be pressed away, so even reading it
  // raises the flag.
  engine::Event<>& Dismissed() override {
    asksToDismiss = true;
    return card_;
  }
  void SetText(const std::string& header, const std::string&, const std::string&) override { Note(header); }
  void SetVisualPieceWithId(const std::string& id) override { Note("piece:" + id); }

 private:
  static std::string Join(const Cells& cells) {
    std::string text;
    for (Coord at : cells) text += fmt::format("({},{})", at.x, at.y);
    return text;
  }
  void Note(const std::string& what) { shown += (shown.empty() ? "" : " ") + what; }
  engine::Event<> card_;
};
