#pragma once

#include <map>
#include <string>
#include <string_view>
#include <vector>

#include "engine/math/Curve.h"
#include "engine/render/Texture.h"
#include "engine/resources/Asset.h"
#include "engine/types/Types.h"

namespace engine {

// A figure made of pictures on bones, and its animations, as authored (x.skeleton.json). With a single
// picture:
//   {"sprite": "@Art/bomb",
//    "animations": {"spawn": {"duration": 0.35, "keys": {"body": {"scale": "0=0 .2=1.2 .35=1"}}}}}
struct SkeletonData {
  struct Bone {
    std::string name, parent;  // parents stand before their children
    Vec2 at, scale{1, 1};
    float turn = 0;
    int parentIndex = -1;
    void fields(Fields& f) {
      f("name", name), f("parent", parent), f("at", at), f("turn", turn), f("scale", scale);
    }
  };
  struct Slot {
    std::string name, bone;
    Asset<Sprite> sprite;
    Color color;
    Vec2 at, scale{1, 1};
    float turn = 0;
    int boneIndex = 0;
    void fields(Fields& f) {
      f("name", name), f("bone", bone), f("sprite", sprite), f("color", color), f("at", at), f("turn", turn),
          f("scale", scale);
    }
  };
  // Over time: moves and turns from the resting pose, factors of its size, and the alpha of the slot of that
  // name.
  struct Keys {
    Curve x, y, turn, scale, scaleX, scaleY, alpha;
    void fields(Fields& f) {
      f("x", x), f("y", y), f("turn", turn), f("scale", scale), f("scaleX", scaleX), f("scaleY", scaleY),
          f("alpha", alpha);
    }
  };
  struct EventKey {
    std::string name;
    float time = 0;
    void fields(Fields& f) { f("name", name), f("time", time); }
  };
  struct Animation {
    float duration = 0;
    std::map<std::string, Keys> keys;
    std::vector<EventKey> events;  // by time
    std::string name;
    struct Target {
      int bone, slot;  // -1: none
      const Keys* keys;
    };
    std::vector<Target> targets;
    void fields(Fields& f) { f("duration", duration), f("keys", keys), f("events", events); }
  };

  void fields(Fields& f);
  // Connects the names; throws a FormatError that tells what doesn't fit.
  void link();

  bool has(std::string_view animation) const { return find(animation) != nullptr; }
  const Animation* find(std::string_view animation) const;
  // In order of time; a MissingKeyError for an unknown animation.
  const std::vector<EventKey>& events(std::string_view animation) const;

  Asset<Sprite> sprite;  // in place of bones and slots: one of each, called "body"
  std::vector<Bone> bones;
  std::vector<Slot> slots;
  std::map<std::string, std::map<std::string, Asset<Sprite>>> skins;  // pictures by slot
  std::map<std::string, Animation, std::less<>> animations;
  float mix = 0;  // seconds over which one animation gives way to the next
};

// The pose of one figure.
class Skeleton {
 public:
  struct Bone {
    const SkeletonData::Bone* data;
    Vec2 position, scale;  // in the parent bone
    float turn = 0;
    Vec2 worldPosition;  // in the figure's space, as of the last update, like the axes
    Vec2 xAxis, yAxis;
    const std::string& name() const { return data->name; }
    Vec2 toWorld(Vec2 p) const { return worldPosition + xAxis * p.x + yAxis * p.y; }
  };
  struct Slot {
    const SkeletonData::Slot* data;
    Color color;
    Sprite* sprite = nullptr;
    const std::string& name() const { return data->name; }
  };

  explicit Skeleton(const SkeletonData& data);
  const SkeletonData& data() const { return data_; }
  void setToSetupPose();
  bool setSkin(std::string_view name);  // an unknown one changes nothing and gives false
  Bone* bone(std::string_view name);    // null when there is none
  Slot* slot(std::string_view name);

  // Puts everything that `animation` moves where it has it at `time`; with a weight below 1 part of the way.
  void apply(const SkeletonData::Animation& animation, float time, float weight = 1);
  // Takes back to rest what `animation` moves and `next` leaves alone.
  void release(const SkeletonData::Animation& animation, const SkeletonData::Animation* next,
               float weight = 1);
  void updateWorld();

  // Calls `draw(sprite, corners, color)` for each visible picture, back to front; corners from the lower
  // left, clockwise.
  template <class F>
  void eachPicture(F draw) const {
    for (const Slot& s : slots)
      if (s.sprite && s.color.a * tint.a > 0) {
        Vec2 corners[4];
        cornersOf(s, corners);
        draw(*s.sprite, corners, s.color * tint);
      }
  }

  std::vector<Bone> bones;
  std::vector<Slot> slots;  // in drawing order
  Color tint;

 private:
  void cornersOf(const Slot& slot, Vec2 (&corners)[4]) const;
  const SkeletonData& data_;
};

}  // namespace engine
