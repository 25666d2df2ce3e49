#include "engine/animation/Skeleton.h"

#include <fmt/format.h>

#include <algorithm>
#include <cmath>

#include "engine/core/Errors.h"
#include "engine/resources/Authored.h"
#include "engine/resources/Resources.h"
#include "engine/types/JsonText.h"

namespace engine {
namespace {

resources::Loaded loadSkeleton(const std::string& bytes, const std::string& file, const std::string&) {
  auto data = std::make_shared<SkeletonData>();
  authored::read(*data, readJson(bytes, file), file);
  try {
    data->link();
  } catch (const FormatError& error) {
    throw FormatError(fmt::format("{}: {}", file, error.what()));
  }
  return resources::loaded(data);
}
ASSET_LOADER(skeleton, ".skeleton.json", SkeletonData, loadSkeleton)

template <class List>
int indexOf(const List& list, std::string_view name) {
  auto at = std::find_if(list.begin(), list.end(), [&](const auto& e) { return e.name == name; });
  return at == list.end() ? -1 : static_cast<int>(at - list.begin());
}

Vec2 turned(Vec2 v, float degrees) {
  float c = std::cos(radians(degrees)), s = std::sin(radians(degrees));
  return {v.x * c - v.y * s, v.x * s + v.y * c};
}

}  // namespace

void SkeletonData::fields(Fields& f) {
  f("sprite", sprite), f("bones", bones), f("slots", slots), f("skins", skins), f("animations", animations),
      f("mix", mix);
}

void SkeletonData::link() {
  if (bones.empty()) bones.push_back({"body", "", {}, {1, 1}, 0, -1});
  if (slots.empty() && sprite)
    slots.push_back({bones.back().name, bones.back().name, sprite, {}, {}, {1, 1}, 0, 0});
  for (std::size_t i = 0; i < bones.size(); ++i) {
    Bone& b = bones[i];
    b.parentIndex = b.parent.empty() ? -1 : indexOf(bones, b.parent);
    if (!b.parent.empty() && (b.parentIndex < 0 || b.parentIndex >= static_cast<int>(i)))
      throw FormatError(fmt::format("bone \"{}\": no bone \"{}\" stands before it", b.name, b.parent));
  }
  for (Slot& s : slots) {
    s.boneIndex = indexOf(bones, s.bone.empty() ? s.name : s.bone);
    if (s.boneIndex < 0)
      throw FormatError(fmt::format("slot \"{}\": there is no bone \"{}\"", s.name, s.bone));
  }
  for (auto& [name, a] : animations) {
    a.name = name;
    if (!(a.duration >= 0))
      throw FormatError(fmt::format("animation \"{}\": it lasts {} seconds", name, a.duration));
    std::stable_sort(a.events.begin(), a.events.end(),
                     [](const EventKey& x, const EventKey& y) { return x.time < y.time; });
    a.targets.clear();
    for (const auto& [target, keys] : a.keys) {
      int bone = indexOf(bones, target), slot = indexOf(slots, target);
      if (bone < 0 && slot < 0)
        throw FormatError(fmt::format("animation \"{}\": there is nothing called \"{}\"", name, target));
      a.targets.push_back({bone, slot, &keys});
    }
  }
}

const SkeletonData::Animation* SkeletonData::find(std::string_view animation) const {
  auto at = animations.find(animation);
  return at == animations.end() ? nullptr : &at->second;
}

const std::vector<SkeletonData::EventKey>& SkeletonData::events(std::string_view animation) const {
  const Animation* a = find(animation);
  if (!a) throw MissingKeyError(fmt::format("There is no animation \"{}\"", animation));
  return a->events;
}

// --- the pose -------------------------------------------------------------------------------------------

Skeleton::Skeleton(const SkeletonData& data) : data_(data) {
  for (const auto& b : data.bones) bones.push_back({&b, {}, {}, 0, {}, {}, {}});
  for (const auto& s : data.slots) slots.push_back({&s, {}, s.sprite.get()});
  setToSetupPose();
  updateWorld();
}

void Skeleton::setToSetupPose() {
  for (Bone& b : bones) {
    b.position = b.data->at;
    b.scale = b.data->scale;
    b.turn = b.data->turn;
  }
  for (Slot& s : slots) s.color = s.data->color;
}

bool Skeleton::setSkin(std::string_view name) {
  auto skin = data_.skins.find(std::string(name));
  if (skin == data_.skins.end()) return false;
  for (Slot& s : slots) {
    auto sprite = skin->second.find(s.name());
    s.sprite = sprite == skin->second.end() ? s.data->sprite.get() : sprite->second.get();
  }
  return true;
}

Skeleton::Bone* Skeleton::bone(std::string_view name) {
  auto at = std::find_if(bones.begin(), bones.end(), [&](const Bone& b) { return b.name() == name; });
  return at == bones.end() ? nullptr : &*at;
}
Skeleton::Slot* Skeleton::slot(std::string_view name) {
  auto at = std::find_if(slots.begin(), slots.end(), [&](const Slot& s) { return s.name() == name; });
  return at == slots.end() ? nullptr : &*at;
}

void Skeleton::apply(const SkeletonData::Animation& animation, float time, float weight) {
  auto blend = [weight](float& value, float wanted) { value += (wanted - value) * weight; };
  for (const auto& t : animation.targets) {
    const SkeletonData::Keys& k = *t.keys;
    if (t.bone >= 0) {
      Bone& b = bones[static_cast<std::size_t>(t.bone)];
      if (!k.x.empty()) blend(b.position.x, b.data->at.x + k.x.evaluate(time));
      if (!k.y.empty()) blend(b.position.y, b.data->at.y + k.y.evaluate(time));
      if (!k.turn.empty()) blend(b.turn, b.data->turn + k.turn.evaluate(time));
      float both = k.scale.empty() ? 1 : k.scale.evaluate(time);
      if (!k.scale.empty() || !k.scaleX.empty())
        blend(b.scale.x, b.data->scale.x * both * (k.scaleX.empty() ? 1 : k.scaleX.evaluate(time)));
      if (!k.scale.empty() || !k.scaleY.empty())
        blend(b.scale.y, b.data->scale.y * both * (k.scaleY.empty() ? 1 : k.scaleY.evaluate(time)));
    }
    if (t.slot >= 0 && !k.alpha.empty()) {
      Slot& s = slots[static_cast<std::size_t>(t.slot)];
      blend(s.color.a, s.data->color.a * k.alpha.evaluate(time));
    }
  }
}

void Skeleton::release(const SkeletonData::Animation& animation, const SkeletonData::Animation* next,
                       float weight) {
  auto blend = [weight](float& value, float wanted) { value += (wanted - value) * weight; };
  for (const auto& t : animation.targets) {
    static const SkeletonData::Keys none;
    const SkeletonData::Keys &k = *t.keys, *n = &none;
    if (next)
      for (const auto& o : next->targets)
        if (o.bone == t.bone && o.slot == t.slot) n = o.keys;
    if (t.bone >= 0) {
      Bone& b = bones[static_cast<std::size_t>(t.bone)];
      if (!k.x.empty() && n->x.empty()) blend(b.position.x, b.data->at.x);
      if (!k.y.empty() && n->y.empty()) blend(b.position.y, b.data->at.y);
      if (!k.turn.empty() && n->turn.empty()) blend(b.turn, b.data->turn);
      bool width = !k.scale.empty() || !k.scaleX.empty(), height = !k.scale.empty() || !k.scaleY.empty();
      if (width && n->scale.empty() && n->scaleX.empty()) blend(b.scale.x, b.data->scale.x);
      if (height && n->scale.empty() && n->scaleY.empty()) blend(b.scale.y, b.data->scale.y);
    }
    if (t.slot >= 0 && !k.alpha.empty() && n->alpha.empty()) {
      Slot& s = slots[static_cast<std::size_t>(t.slot)];
      blend(s.color.a, s.data->color.a);
    }
  }
}

void Skeleton::updateWorld() {
  for (Bone& b : bones) {
    Vec2 x = turned({b.scale.x, 0}, b.turn), y = turned({0, b.scale.y}, b.turn);
    if (b.data->parentIndex < 0) {
      b.worldPosition = b.position;
      b.xAxis = x;
      b.yAxis = y;
    } else {
      const Bone& p = bones[static_cast<std::size_t>(b.data->parentIndex)];
      b.worldPosition = p.toWorld(b.position);
      b.xAxis = p.xAxis * x.x + p.yAxis * x.y;
      b.yAxis = p.xAxis * y.x + p.yAxis * y.y;
    }
  }
}

void Skeleton::cornersOf(const Slot& slot, Vec2 (&corners)[4]) const {
  const Bone& bone = bones[static_cast<std::size_t>(slot.data->boneIndex)];
  Vec2 size = slot.sprite->size(), low = -(slot.sprite->pivot * size), high = low + size;
  const Vec2 box[4] = {low, {low.x, high.y}, high, {high.x, low.y}};
  for (int i = 0; i < 4; ++i)
    corners[i] = bone.toWorld(slot.data->at + turned(box[i] * slot.data->scale, slot.data->turn));
}

}  // namespace engine
