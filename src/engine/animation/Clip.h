#pragma once

#include <memory>
#include <string>
#include <vector>

#include "engine/math/Curve.h"
#include "engine/scene/Object.h"

namespace engine {

// What happens to an object and those below it over time, as authored (x.clip.json):
//   {"length": .4, "tracks": [{"path": "Icon", "field": "scale", "keys": "0=0 .3=1.2 .4=1"},
//                             {"path": "Icon", "type": "Image", "field": "color.a", "keys": "0=0 .2=1"},
//                             {"field": "active", "type": "Object", "keys": [[0, true], [0.4, false]]}],
//    "events": [{"time": 0.2, "method": "Ring"}]}
// Keys: one curve for all parts of the field, a list with one for each, or steps of any value.
struct AnimationClip {
  struct Track {
    std::string path, type = "Place", field;
    Value keys;
    std::vector<Curve> curves;  // one for all parts, or one for each
    std::vector<std::pair<float, Value>> steps;
    void fields(Fields& f) { f("path", path), f("type", type), f("field", field), f("keys", keys); }
  };
  struct EventKey {
    float time = 0;
    std::string method;
    Value argument;
    void fields(Fields& f) { f("time", time), f("method", method), f("argument", argument); }
  };
  void fields(Fields& f) { f("length", length), f("loop", loop), f("tracks", tracks), f("events", events); }
  void link();  // reads the keys; throws a FormatError that tells what is wrong with them

  std::string name;
  float length = 0;
  bool loop = false;
  std::vector<Track> tracks;
  std::vector<EventKey> events;
};

// The fields that clips write, below one object. Each is found once; what can't be found is told once.
class ClipTargets {
 public:
  ClipTargets();
  ~ClipTargets();
  // Puts everything the clip moves where it has it at `time`. With a weight below 1 numbers go only part of
  // the way from where `keep` found them.
  void apply(Object* root, const AnimationClip& clip, float time, float weight = 1);
  // Remembers how the fields of the clip are now: what `restore` brings back, and where blends begin.
  void learn(Object* root, const AnimationClip& clip);  // only those not known before
  void keep();
  // Brings back what no track of `clip` moves.
  void restore(const AnimationClip* clip, float weight = 1);
  // Tells components that their fields were written.
  void tell();

 private:
  struct Target;
  Target& find(Object* root, const AnimationClip::Track& track);
  std::vector<std::unique_ptr<Target>> targets_;
};

}  // namespace engine
