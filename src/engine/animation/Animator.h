#pragma once

#include <map>

#include "engine/animation/Clip.h"
#include "engine/animation/Playhead.h"
#include "engine/resources/Asset.h"

namespace engine {

// Named states and the clips they show, as authored (x.animator.json):
//   {"layers": [{"name": "Base", "first": "Hidden", "states": [
//      {"name": "Hidden", "clip": "@UI/Hide"}, {"name": "Show", "clip": "@UI/Show", "next": "Idle"}]}],
//    "triggers": {"Open": "Show"}}
// A state may also play an animation of the first skeletal figure on or below the animator's object; without
// a clip it lasts as long as that.
struct AnimatorStates {
  struct State {
    std::string name;
    Asset<AnimationClip> clip;  // none: a state that lasts no time
    std::string figure;         // the figure's animation
    bool loop = false;          // of the figure; a clip tells it itself
    float speed = 1;
    std::string next;  // follows at its end
    void fields(Fields& f) {
      f("name", name), f("clip", clip), f("figure", figure), f("loop", loop), f("speed", speed),
          f("next", next);
    }
  };
  struct Layer {
    std::string name, first;  // none: the first state of the list
    std::vector<State> states;
    void fields(Fields& f) { f("name", name), f("first", first), f("states", states); }
    const State* find(std::string_view state) const;
  };
  void fields(Fields& f) { f("layers", layers), f("triggers", triggers); }

  std::vector<Layer> layers;
  std::map<std::string, std::string, std::less<>> triggers;
};

// Shows one state of each layer. What a state leaves alone is as it was authored. Hiding its object puts it
// back to the first states. Unknown states, layers and triggers are warnings.
class Animator final : public Component {
 public:
  // A state that is shown already is not started again; another one shows its first moment at once.
  void play(std::string_view state);
  // From a share of its length (1: its end), in a layer by number or name; -1: the first that has the state.
  void play(std::string_view state, int layer, float share = 0);
  void play(std::string_view state, std::string_view layer, float share = 0) {
    play(state, layerNumber(layer), share);
  }
  // The state is the current one from now on, and takes over within a share of the length of the one it
  // leaves.
  void crossFade(std::string_view state, float share, int layer = -1);
  void crossFadeSeconds(std::string_view state, float seconds, int layer = -1);
  void trigger(std::string_view name);

  const std::string& current(int layer = 0) const;  // empty when there is no such layer
  bool is(std::string_view state, int layer = 0) const { return current(layer) == state; }
  float normalizedTime(int layer = 0) const;  // 1 at its end; grows past it while the state loops
  bool has(std::string_view state, int layer = -1) const { return findState(state, layer) != nullptr; }
  int layerNumber(std::string_view name) const;   // -2 for an unknown one
  std::vector<std::string> clipNames() const;     // in the order of the states
  float clipLength(std::string_view name) const;  // 0 for an unknown one
  const AnimatorStates* states() const { return states_.get(); }
  void setStates(Asset<AnimatorStates> states);
  void update(float seconds);

  // For clips and authored bindings.
  void triggerByName(const std::string& name) { trigger(name); }
  void playByName(const std::string& state) { play(state); }

  float speed = 1;

  void fields(Fields& f) override { f("states", states_), f("speed", speed); }
  void created() override { prepare(); }
  void enabledChanged(bool on) override;
  static void advanceAll();

 private:
  struct Layer {
    const AnimatorStates::State* state = nullptr;
    float length = 0;  // of the state, at its own speed
    bool loops = false;
    Playhead head;
    ClipTargets targets;
    float fade = 0, faded = 0;
  };
  void prepare();
  const AnimatorStates::State* findState(std::string_view state, int& layer) const;
  const AnimatorStates::State* findState(std::string_view state, int&& layer) const {
    return findState(state, layer);
  }
  void enter(int layer, const AnimatorStates::State* state, float share, float fade);
  void begin(int layer, float share, float fade);
  void show(Layer& layer);

  Asset<AnimatorStates> states_;
  std::vector<std::unique_ptr<Layer>> layers_;
};

}  // namespace engine
