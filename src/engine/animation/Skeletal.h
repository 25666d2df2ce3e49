#pragma once

#include <deque>

#include "engine/core/Event.h"
#include "engine/math/Curve.h"
#include "engine/render/Renderer.h"

namespace engine {

// Named movements of one body: how its picture is scaled, turned and shifted over time.
class SkeletonData {
 public:
  struct EventKey {
    std::string name;
    float time = 0;
    void fields(Fields& f) { f("name", name), f("time", time); }
  };
  struct Animation {
    std::string name;
    float length = 0;
    Curve scale, scaleX, scaleY, turn, x, y, alpha;  // turn in degrees
    std::vector<EventKey> events;                    // by time
    void fields(Fields& f) {
      f("name", name), f("length", length), f("scale", scale), f("scaleX", scaleX), f("scaleY", scaleY), f("turn", turn), f("x", x), f("y", y);
      f("alpha", alpha), f("events", events);
    }
  };
  struct Bone {
    std::string name;
    Vec2 position;  // on the body at rest
    void fields(Fields& f) { f("name", name), f("position", position); }
  };
  void fields(Fields& f) { f("animations", animations), f("bones", bones), f("mix", mix); }
  const Animation* find(std::string_view name) const;

  std::vector<Animation> animations;
  std::vector<Bone> bones;
  float mix = 0;
};

// One animation on a track, playing or waiting.
struct TrackEntry {
  std::string name;
  const SkeletonData::Animation* animation = nullptr;  // none for an unknown name: it counts as complete
  bool loop = false, complete = false;
  float time = 0, delay = 0, mixDuration = 0;
  float duration() const { return animation ? animation->length : 0; }
  Event<> completed;                      // at the end and after every round; never once replaced
  Event<const std::string&> eventPassed;  // by name
};

// A body that plays named animations. It is ready, with its authored one, before any callback of its object.
class SkeletalAnimation final : public Component, public Drawable {
 public:
  void fields(Fields& f) override {
    f("data", data), f("sprite", sprite), f("animation", animation), f("loop", loop), f("color", color), f("timeScale", timeScale), f("sortingOrder", sortingOrder);
  }
  void loaded() override;
  void created() override { loaded(); }
  void enabledChanged(bool on) override;
  void draw(DrawList& list, const Camera& camera) override;

  // An unknown name gives an error line and an entry that is complete at once.
  std::shared_ptr<TrackEntry> set(int track, std::string_view name, bool loop);
  std::shared_ptr<TrackEntry> queue(int track, std::string_view name, bool loop, float delay = 0);
  std::shared_ptr<TrackEntry> current(int track) const;
  void clearTracks() { tracks_.clear(); }
  void update(float delta);  // shows the new pose at once
  bool has(std::string_view name) const { return data && data->find(name); }
  bool boneWorldPosition(std::string_view name, Vec3& position) const;
  static void advanceAll();

  Event<> posed;  // the animations were applied, the body not drawn yet
  Asset<SkeletonData> data;
  Asset<Sprite> sprite;
  std::string animation;
  bool loop = true;
  Color color;
  float timeScale = 1;
  std::int32_t sortingOrder = 0;

 private:
  struct Pose {
    Vec2 scale{1, 1}, at;
    float turn = 0, alpha = 1;
  };
  Mat4 bodyToWorld() const;
  std::shared_ptr<TrackEntry> make(std::string_view name, bool loop);
  void pose();
  std::vector<std::deque<std::shared_ptr<TrackEntry>>> tracks_;
  Pose pose_;
};

}  // namespace engine
