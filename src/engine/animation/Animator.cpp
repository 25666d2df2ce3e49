/*
 * Plays authored states on an object, one current state per layer. The loader refuses files whose
 * names lead nowhere, and the code below relies on that when it follows a first or next state.
 * Once a frame advanceAll calls update, which moves the playhead of each layer, calls the clip's
 * event methods and lets show write the values through ClipTargets. Playing, cross-fading,
 * triggers and following states all end in enter, which sets the state, calls begin and shows the
 * first moment. The layers must have been built by prepare before that.
 */
#include "engine/animation/Animator.h"

#include <fmt/format.h>

#include <algorithm>

#include "engine/animation/SkeletalAnimation.h"
#include "engine/core/App.h"
#include "engine/core/Errors.h"
#include "engine/resources/Authored.h"
#include "engine/resources/Resources.h"
#include "engine/types/JsonText.h"

namespace engine {

TYPE(Animator, method("Trigger", &Animator::triggerByName), method("Play", &Animator::playByName))

namespace {

void advanceAnimators() {
  Animator::advanceAll();
}
FRAME_PART(Players, 10, advanceAnimators)

resources::Loaded loadStates(const std::string& bytes, const std::string& file, const std::string&) {
  auto states = std::make_shared<AnimatorStates>();
  authored::read(*states, readJson(bytes, file), file);
  // A trigger may name a state of any layer, as it is played with layer -1; first and next must
  // lie in their own layer.
  auto exists = [&](const std::string& name) {
    return std::any_of(states->layers.begin(), states->layers.end(),
                       [&](const auto& l) { return l.find(name); });
  };
  for (const auto& layer : states->layers) {
    // prepare takes the front of this list when no first state is named.
    if (layer.states.empty())
      throw FormatError(fmt::format("{}: the layer \"{}\" has no states", file, layer.name));
    if (!layer.first.empty() && !layer.find(layer.first))
      throw FormatError(fmt::format("{}: there is no state \"{}\"", file, layer.first));
    // update hands the state found for next straight to enter, which needs one that exists.
    for (const auto& state : layer.states)
      if (!state.next.empty() && !layer.find(state.next))
        throw FormatError(fmt::format("{}: there is no state \"{}\"", file, state.next));
  }
  for (const auto& [trigger, state] : states->triggers)
    if (!exists(state)) throw FormatError(fmt::format("{}: there is no state \"{}\"", file, state));
  return resources::loaded(states);
}
ASSET_LOADER(animator, ".animator.json", AnimatorStates, loadStates)

}  // namespace

// The result points into the list, so it is good only as long as these states live. With equal
// names the first one is found.
const AnimatorStates::State* AnimatorStates::Layer::find(std::string_view state) const {
  auto at = std::find_if(states.begin(), states.end(), [&](const State& s) { return s.name == state; });
  return at == states.end() ? nullptr : &*at;
}

// --- asking ---------------------------------------------------------------------------------------------

const std::string& Animator::current(int layer) const {
  // Static, because a reference to it is returned.
  static const std::string none;
  auto at = static_cast<std::size_t>(layer);
  return layer >= 0 && at < layers_.size() ? layers_[at]->state->name : none;
}

float Animator::normalizedTime(int layer) const {
  auto at = static_cast<std::size_t>(layer);
  if (layer < 0 || at >= layers_.size()) return 0;
  const Layer& l = *layers_[at];
  // Without a length there is nothing to divide by, and the state counts as ended.
  if (l.length <= timeSlack) return 1;
  if (!l.loops && l.head.over(l.length)) return 1;
  // Three seconds into a looping state of two seconds gives 1.5.
  return l.head.time() / l.length;
}

int Animator::layerNumber(std::string_view name) const {
  if (states_)
    for (std::size_t i = 0; i < states_->layers.size(); ++i)
      if (states_->layers[i].name == name) return static_cast<int>(i);
  // Not -1, which means any layer to findState; -2 matches none, so playing in an unknown layer
  // ends in a warning.
  return -2;
}

// The layer goes in and out: -1 searches the layers in order and is replaced by the number of the
// one that has the state. When nothing is found it stays as it was.
const AnimatorStates::State* Animator::findState(std::string_view state, int& layer) const {
  if (!states_) return nullptr;
  for (std::size_t i = 0; i < states_->layers.size(); ++i)
    if (layer == -1 || layer == static_cast<int>(i))
      if (const auto* found = states_->layers[i].find(state)) {
        layer = static_cast<int>(i);
        return found;
      }
  return nullptr;
}

std::vector<std::string> Animator::clipNames() const {
  std::vector<std::string> names;
  if (states_)
    for (const auto& layer : states_->layers)
      for (const auto& state : layer.states)
        if (state.clip && std::find(names.begin(), names.end(), state.clip->name) == names.end())
          names.push_back(state.clip->name);
  return names;
}

// The clip's own length; the speed of a state that plays it is not counted in.
float Animator::clipLength(std::string_view name) const {
  if (states_)
    for (const auto& layer : states_->layers)
      for (const auto& state : layer.states)
        if (state.clip && state.clip->name == name) return state.clip->length;
  return 0;
}

// --- changing state -------------------------------------------------------------------------------------

void Animator::prepare() {
  // Callers may ask for this at any time: layers that exist are kept.
  if (!layers_.empty() || !states_) return;
  for (const auto& l : states_->layers) {
    layers_.push_back(std::make_unique<Layer>());
    // The clips of all states are learned before any is shown, so that the remembered values are
    // those from before the animation.
    for (const auto& state : l.states)
      if (state.clip) layers_.back()->targets.learn(object(), *state.clip);
    layers_.back()->state = l.first.empty() ? &l.states.front() : l.find(l.first);
    begin(static_cast<int>(layers_.size()) - 1, 0, 0);
  }
}

// Sets the layer to the beginning of its state.
void Animator::begin(int layer, float share, float fade) {
  Layer& l = *layers_[static_cast<std::size_t>(layer)];
  const AnimatorStates::State& state = *l.state;
  // Stays 0 without a clip, unless a figure's animation gives the length below.
  l.length = state.clip ? state.clip->length : 0;
  l.loops = state.clip ? state.clip->loop : state.loop;
  if (!state.figure.empty()) {
    if (auto* figure = object()->getBelow<SkeletalAnimation>(true)) {
      // The layer's number serves as the figure's track, so layers don't replace each other's
      // animations.
      TrackEntryRef entry = figure->set(layer, state.figure, state.loop);
      entry->timeScale = state.speed;
      if (fade > 0) entry->mixDuration = fade;
      if (share > 0) entry->setTime(share * entry->duration());
      if (!state.clip) l.length = entry->duration();
    } else {
      logWarning(fmt::format("{} has no figure to play \"{}\"", object()->path(), state.figure));
    }
  }
  l.head = {};
  // Comes last, as the figure may have set the length only now. A share of 0.25 of 2 seconds
  // starts at 0.5.
  if (share > 0) l.head.set(share * l.length, l.length, l.loops);
}

void Animator::setStates(Asset<AnimatorStates> states) {
  states_ = std::move(states);
  // The layers point into the states just replaced, so they are built anew, and learn what the
  // object shows now.
  layers_.clear();
  prepare();
  for (auto& l : layers_) show(*l);
}

// The layer must exist and the state must not be null; callers look both up first.
void Animator::enter(int layer, const AnimatorStates::State* state, float share, float fade) {
  Layer& l = *layers_[static_cast<std::size_t>(layer)];
  // Taken while the old state is still shown: these values are where the fade starts.
  if (fade > 0) l.targets.keep();
  l.state = state;
  l.fade = fade;
  l.faded = 0;
  begin(layer, share, fade);
  // Without a fade, what the new clip doesn't move goes back at once; with one, show leads it back
  // bit by bit.
  if (fade <= 0) l.targets.restore(state->clip.get());
  show(l);
}

void Animator::play(std::string_view name) {
  int layer = -1;
  prepare();
  const auto* state = findState(name, layer);
  if (!state) return logWarning(fmt::format("{} has no state \"{}\"", object()->path(), name));
  // Compared by address, so a state of the same name in another layer is another state.
  if (layers_[static_cast<std::size_t>(layer)]->state != state) enter(layer, state, 0, 0);
}

void Animator::play(std::string_view name, int layer, float share) {
  prepare();
  const auto* state = findState(name, layer);
  if (!state) return logWarning(fmt::format("{} has no state \"{}\" in that layer", object()->path(), name));
  // Starts again even when the state is already the current one.
  enter(layer, state, share, 0);
}

void Animator::crossFade(std::string_view name, float share, int layer) {
  prepare();
  int in = layer;
  if (findState(name, in)) layer = in;
  const auto at = static_cast<std::size_t>(layer);
  const Layer* l = layer >= 0 && at < layers_.size() ? layers_[at].get() : nullptr;
  // Turns the share into seconds of the state being left: length 2, speed 2 and share 0.5 give 0.5
  // seconds. A speed of 0 gives no fade. For an unknown state the call below does the warning.
  crossFadeSeconds(name, l && l->state->speed > 0 ? share * l->length / l->state->speed : 0, layer);
}

void Animator::crossFadeSeconds(std::string_view name, float seconds, int layer) {
  prepare();
  const auto* state = findState(name, layer);
  if (!state) return logWarning(fmt::format("{} has no state \"{}\"", object()->path(), name));
  enter(layer, state, 0, seconds);
}

void Animator::trigger(std::string_view name) {
  auto at = states_ ? states_->triggers.find(name) : decltype(states_->triggers.end()){};
  if (!states_ || at == states_->triggers.end())
    return logWarning(fmt::format("{} has no trigger \"{}\"", object()->path(), name));
  // With a layer given, play starts a state anew even if it is already shown.
  play(at->second, -1);
}

// --- time -----------------------------------------------------------------------------------------------

void Animator::show(Layer& l) {
  // 0.2 seconds into a fade of 0.5 give a weight of 0.4.
  float weight = l.fade > 0 ? clamp01(l.faded / l.fade) : 1;
  const AnimationClip* clip = l.state->clip.get();
  if (l.fade > 0) l.targets.restore(clip, weight);
  // Cleared only after restore has run with the full weight, so the fade ends exactly on the
  // learned values.
  if (weight >= 1) l.fade = 0;
  if (clip) l.targets.apply(object(), *clip, l.head.inRound(l.length, l.loops), weight);
  l.targets.tell();
}

void Animator::update(float seconds) {
  // A method called by a clip's event may destroy this animator; self is then empty and the loops
  // stop.
  Ref<Animator> self = this;
  for (std::size_t i = 0; self && i < layers_.size(); ++i) {
    float left = seconds * speed;
    // States without length may follow each other in one frame; more than a few would go in circles.
    for (int turns = 0; turns < 8; ++turns) {
      Layer& l = *layers_[i];
      const AnimatorStates::State* state = l.state;
      const AnimationClip* clip = state->clip.get();
      const float length = l.length, due = left * state->speed;
      const bool follows = !state->next.empty();
      const float over = l.head.time() + due - length;
      // Time 0.9, due 0.3 and length 1 run over by 0.2: only 0.1 is played here and the rest goes
      // to the next state.
      const float part = follows && over > 0 ? std::max(0.0f, due - over) : due;
      // Fades count in the animator's time, without the speed of the state.
      l.faded += left;
      static const std::vector<AnimationClip::EventKey> noEvents;
      // A state with a successor plays a single round, even if its clip loops.
      l.head.advance(
          part, length, l.loops && !follows, clip ? clip->events : noEvents,
          [&](const AnimationClip::EventKey& key) {
            object()->callMethod(key.method, key.argument);
            // False ends the advance: events of a state that was just left must not be called any
            // more.
            return self && l.state == state;
          },
          [] { return true; });
      // An event changed the state, and enter has already shown the new one; the layer's remaining
      // time is dropped.
      if (!self || l.state != state) break;
      if (!follows || over < -timeSlack) {
        show(l);
        break;
      }
      // Back from the state's time to the animator's: 0.2 over at speed 2 leaves 0.1 for the next
      // state.
      left = state->speed > 0 ? std::max(0.0f, over) / state->speed : 0;
      enter(static_cast<int>(i), states_->layers[i].find(state->next), 0, 0);
    }
  }
}

void Animator::enabledChanged(bool on) {
  Running<Animator>::all().set(this, on);
  prepare();
  for (std::size_t i = 0; i < layers_.size(); ++i) {
    if (on) {
      show(*layers_[i]);
    } else if (!object()->dying()) {
      // Goes back to the first state while the object is hidden, so that it starts from there when
      // shown again. A dying object is left as it is.
      const auto& l = states_->layers[i];
      enter(static_cast<int>(i), l.first.empty() ? &l.states.front() : l.find(l.first), 0, 0);
    }
  }
}

void Animator::advanceAll() {
  Running<Animator>::all().each([](Animator& a) { a.update(environment().delta); });
}

}  // namespace engine
