/*
 * Reads animation clips and writes their values into the fields of objects. Loading turns the
 * authored keys into curves or steps. ClipTargets then keeps one Target for each combination of
 * path, type and field, looks its object up when a track first needs it and shares it between
 * clips. The order of calls matters: learn before anything is shown, keep before a fade, then
 * restore and apply for a new picture, and tell last, which lets the components know about fields
 * written directly.
 */
#include "engine/animation/Clip.h"

#include <fmt/format.h>

#include <algorithm>

#include "engine/core/Environment.h"
#include "engine/core/Errors.h"
#include "engine/resources/Authored.h"
#include "engine/resources/Resources.h"
#include "engine/scene/Running.h"
#include "engine/types/JsonText.h"

namespace engine {
namespace {

resources::Loaded loadClip(const std::string& bytes, const std::string& file, const std::string& path) {
  auto clip = std::make_shared<AnimationClip>();
  authored::read(*clip, readJson(bytes, file), file);
  clip->name = resources::nameOf(path);
  try {
    clip->link();
  } catch (const FormatError& error) {
    // link doesn't know the file, so its name is put in front here.
    throw FormatError(fmt::format("{}: {}", file, error.what()));
  }
  return resources::loaded(clip);
}
ASSET_LOADER(clip, ".clip.json", AnimationClip, loadClip)

}  // namespace

void AnimationClip::link() {
  // Written as a negation so that NaN is refused as well.
  if (!(length >= 0)) throw FormatError(fmt::format("it lasts {} seconds", length));
  // Stable, so events at the same time are called in their authored order.
  std::stable_sort(events.begin(), events.end(),
                   [](const EventKey& a, const EventKey& b) { return a.time < b.time; });
  for (Track& t : tracks) {
    auto curve = [&](const Value& from) {
      if (!from.isText()) throw FormatError(fmt::format("{}: {} is no curve", t.field, writeJson(from)));
      return Curve(from.text());
    };
    // Cleared first, so linking a clip again doesn't double its curves or steps.
    t.curves.clear();
    t.steps.clear();
    const List* list = t.keys.asList();
    // The keys take three forms: one text is a single curve, a list that begins with a list holds
    // steps, and another list holds one curve for each part.
    if (!list) {
      t.curves.push_back(curve(t.keys));
    } else if (!list->empty() && list->front().isList()) {
      for (const Value& step : *list) {
        if (!step.asList() || step.asList()->size() != 2 || !step.asList()->front().isNumber())
          throw FormatError(fmt::format("{}: a step is [time, value]", t.field));
        t.steps.emplace_back(static_cast<float>(step.asList()->front().number()), step.asList()->back());
      }
    } else {
      // Null keeps its place as an empty curve, which leaves that part alone: with null first, the
      // second curve still moves y. An empty list also gets here and is refused below.
      for (const Value& part : *list) t.curves.push_back(part.isNull() ? Curve() : curve(part));
      if (t.curves.empty() || t.curves.size() > 4)
        throw FormatError(fmt::format("{}: one to four curves are wanted", t.field));
    }
  }
}

// --- the fields that are moved --------------------------------------------------------------------------

namespace {

// The place in either word is the number of the part: "y" and "g" both mean 1.
constexpr std::string_view partNames[] = {"xyzw", "rgba"};

// How many numbers a value has that stand side by side; 0 when it is no such thing.
int partsOf(const std::type_info& type) {
  // Values of these types are copied as plain floats by get and put, so a type added here must
  // consist of just that many floats in a row.
  if (type == typeid(Vec2)) return 2;
  if (type == typeid(Vec3)) return 3;
  return type == typeid(Vec4) || type == typeid(Color) || type == typeid(Rect) ? 4 : 0;
}

// Passed to a fields method to learn the address and type of one field by name. Both stay null
// when there is no such field.
struct Finder final : Fields {
  explicit Finder(std::string_view name) : name(name) {}
  void field(std::string_view n, void* v, const ValueType& t, NullOmissionOption) override {
    if (n == name) {
      value = v;
      type = &t;
    }
  }
  std::string_view name;
  void* value = nullptr;
  const ValueType* type = nullptr;
};

}  // namespace

// One field of one object, moved by the tracks of one or more clips. Properties of the place and
// the active and enabled flags go through their setters; other fields are written directly through
// value. Callers check lives before they read or write.
struct ClipTargets::Target {
  enum class What { Nothing, Active, Enabled, Position, Turn, Scale, Anchored, Size, Number, Numbers, Value };
  std::string path, typeName, field;
  What what = What::Nothing;
  Ref<Object> object;
  Ref<Component> component;
  // Points into the component, so it may be used only while that lives.
  void* value = nullptr;
  const ValueType* type = nullptr;
  // All of a color is 0 and 4; "color.a" is 3 and 1.
  int first = 0, count = 1;  // of the numbers side by side
  Vec3 angles;               // kept here: they can't be read back from a rotation
  // known holds the values learned before the animation, kept those at the start of a fade.
  float known[4] = {}, kept[4] = {};
  bool learned = false, written = false;
  // The step written last, by address, so that it isn't written again in each frame.
  const engine::Value* step = nullptr;
  std::vector<const AnimationClip::Track*> tracks;

  bool lives() const {
    // After fail or an early return the component is empty, so a target that can't be used counts
    // as not living.
    return what == What::Active ? static_cast<bool>(object) : static_cast<bool>(component);
  }

  // Called once, when the target is made. A failed one stays in the list, so its error is logged
  // once and not in each frame.
  void resolve(Object* root) {
    Place* place = path.empty() ? root->place() : root->place()->find(path);
    if (!place) return fail(root, "there is no such object");
    if (place->object()->dying()) return;  // its last frame shows what it showed
    object = place->object();
    std::string_view name = field;
    if (typeName == "Object") {
      if (name != "active") return fail(root, "of an object only \"active\" can be animated");
      what = What::Active;
      return;
    }
    const TypeEntry* wanted = types::find(typeName);
    // Takes the first component of the wanted type or of a kind of it; an unknown type name finds
    // none.
    for (Component* c : object->components())
      if (!component && wanted && types::isKind(typeid(*c), *wanted->info)) component = c;
    if (!component) return fail(root, "there is no such component");
    if (name == "enabled") {
      what = What::Enabled;
      return;
    }
    // "color.a": a part of the last field on the way.
    std::size_t dot = name.find('.');
    // The place is a component too, but its properties must be changed through its setters and not
    // as plain fields.
    if (&*component == place) {
      std::string_view of = name.substr(0, dot);
      bool flat = false;
      if (of == "position")
        what = What::Position;
      else if (of == "rotation") {
        what = What::Turn;
        angles = place->euler();
      } else if (of == "scale")
        what = What::Scale;
      else if (place->isRect() && of == "anchoredPosition") {
        what = What::Anchored;
        flat = true;
      } else if (place->isRect() && of == "sizeDelta") {
        what = What::Size;
        flat = true;
      } else
        return fail(root, "there is no such field");
      // "position.y" chooses one number, a bare "position" all three. The flat ones have two, so
      // their "z" is refused.
      return choosePart(root, dot == name.npos ? std::string_view() : name.substr(dot + 1), flat ? 2 : 3);
    }
    Finder finder(name.substr(0, dot));
    component->fields(finder);
    // Goes down through records. For "style.color.a" it steps from style to color and stops there,
    // as a color is no record; "a" is left over as the part.
    while (finder.type && finder.type->kind == Kind::Record && dot != name.npos) {
      name = name.substr(dot + 1);
      dot = name.find('.');
      Finder inner(name.substr(0, dot));
      finder.type->fields(finder.value, inner);
      finder.value = inner.value;
      finder.type = inner.type;
    }
    if (!finder.type) return fail(root, "there is no such field");
    value = finder.value;
    type = finder.type;
    switch (type->kind) {
      case Kind::Bool:
      case Kind::Int32:
      case Kind::Float:
      case Kind::Double:
      case Kind::Enumeration:
        what = What::Number;
        break;
      default:
        // Only steps can write such a value; get and put leave it alone, so curves have no effect
        // on it.
        what = What::Value;
    }
    // Custom types made of plain floats are the exception: they can be moved by curves, in whole
    // or by part.
    if (int parts = type->kind == Kind::Custom ? partsOf(*type->info) : 0) {
      what = What::Numbers;
      choosePart(root, dot == name.npos ? std::string_view() : name.substr(dot + 1), parts);
    }
  }

  void choosePart(Object* root, std::string_view part, int parts) {
    first = 0;
    count = parts;
    if (part.empty()) return;
    for (std::string_view names : partNames)
      if (std::size_t at = part.size() == 1 ? names.find(part) : part.npos;
          at < static_cast<std::size_t>(parts)) {
        first = static_cast<int>(at);
        count = 1;
        return;
      }
    fail(root, "there is no such part");
  }

  void fail(Object* root, std::string_view why) {
    what = What::Nothing;
    // Makes lives answer false, so the later calls pass this target by.
    component = nullptr;
    logError(fmt::format("{}: \"{}\" of {} \"{}\" can't be animated: {}", root->path(), field, typeName, path,
                         why));
  }

  Place* place() const { return object->place(); }
  // Only for Anchored and Size, which resolve chooses after asking isRect.
  RectPlace* rect() const { return static_cast<RectPlace*>(place()); }

  // Fills only as many numbers as the field has. Callers start from zeros, so that put can compare
  // all four.
  void get(float (&all)[4]) const {
    auto three = [&](Vec3 v) {
      all[0] = v.x;
      all[1] = v.y;
      all[2] = v.z;
    };
    switch (what) {
      case What::Active:
        all[0] = object->active();
        break;
      case What::Enabled:
        all[0] = component->enabled();
        break;
      case What::Position:
        three(place()->position());
        break;
      case What::Turn:
        three(angles);
        break;
      case What::Scale:
        three(place()->scale());
        break;
      case What::Anchored:
        three(rect()->anchoredPosition());
        break;
      case What::Size:
        three(rect()->sizeDelta());
        break;
      case What::Numbers:
        std::copy_n(static_cast<const float*>(value), partsOf(*type->info), all);
        break;
      case What::Number:
        switch (type->kind) {
          case Kind::Bool:
            all[0] = *static_cast<bool*>(value);
            break;
          case Kind::Int32:
            all[0] = static_cast<float>(*static_cast<std::int32_t*>(value));
            break;
          case Kind::Double:
            all[0] = static_cast<float>(*static_cast<double*>(value));
            break;
          case Kind::Enumeration:
            all[0] = static_cast<float>(type->getEnum(value));
            break;
          default:
            all[0] = *static_cast<float*>(value);
        }
        break;
      default:
        break;
    }
  }

  void put(const float (&all)[4]) {
    float now[4] = {};
    get(now);
    // An unchanged value is not set again, so no setter runs and tell has nothing to report.
    if (std::equal(now, now + 4, all)) return;
    const Vec3 three{all[0], all[1], all[2]};
    switch (what) {
      case What::Active:
        object->setActive(all[0] >= 0.5f);
        break;
      case What::Enabled:
        component->setEnabled(all[0] >= 0.5f);
        break;
      case What::Position:
        place()->setPosition(three);
        break;
      case What::Turn:
        // Remembers the angles along with setting them, as get answers from there.
        place()->setEuler(angles = three);
        break;
      case What::Scale:
        place()->setScale(three);
        break;
      case What::Anchored:
        rect()->setAnchoredPosition(three.xy());
        break;
      case What::Size:
        rect()->setSizeDelta(three.xy());
        break;
      case What::Numbers:
        std::copy_n(all, partsOf(*type->info), static_cast<float*>(value));
        // Marked for tell, since a direct write goes past the component.
        written = true;
        break;
      case What::Number:
        switch (type->kind) {
          case Kind::Bool:
            *static_cast<bool*>(value) = all[0] >= 0.5f;
            break;
          // Rounded, not cut off: 1.6 becomes 2.
          case Kind::Int32:
            *static_cast<std::int32_t*>(value) = static_cast<std::int32_t>(std::nearbyint(all[0]));
            break;
          case Kind::Double:
            *static_cast<double*>(value) = all[0];
            break;
          case Kind::Enumeration:
            type->setEnum(value, static_cast<std::int64_t>(std::nearbyint(all[0])));
            break;
          default:
            *static_cast<float*>(value) = all[0];
        }
        written = true;
        break;
      default:
        break;
    }
  }

  // Changes only the chosen part and writes the others back as they are.
  void blend(const float (&wanted)[4], float weight) {
    float all[4] = {};
    get(all);
    // Blends from the kept values, not from the current ones, which already hold the last frame's
    // share. Kept 10, wanted 20 and weight 0.25 give 12.5. At full weight kept isn't read, so
    // without a fade it need not be set.
    for (int i = first; i < first + count; ++i)
      all[i] = weight < 1 ? lerpUnclamped(kept[i], wanted[i], weight) : wanted[i];
    put(all);
  }

  void applySteps(const AnimationClip::Track& track, float time) {
    const engine::Value* now = nullptr;
    // The last step that is due wins, and before the first one is due the first is used. With
    // steps at 0.5 and 1, time 0.2 and 0.7 both give the first, 1.2 the second. They are expected
    // in order of time.
    for (const auto& [at, v] : track.steps)
      if (at <= time + timeSlack || !now) now = &v;
    if (!now) return;
    if (what != What::Value) {
      float all[4] = {};
      get(all);
      // A step sets a single number, the first one chosen; true and false count as 1 and 0.
      all[first] = now->asBool() ? static_cast<float>(*now->asBool()) : static_cast<float>(now->number());
      return put(all);
    }
    if (now == step) return;
    step = now;
    authored::write(value, *type, *now, object->path() + "." + field);
    written = true;
  }
};

// Defined here because the list owns its targets, and destroying them needs the complete Target.
ClipTargets::ClipTargets() = default;
ClipTargets::~ClipTargets() = default;

ClipTargets::Target& ClipTargets::find(Object* root, const AnimationClip::Track& track) {
  // A known track is found by its address, so clips must stay where they are while their targets
  // are in use.
  for (auto& t : targets_)
    if (std::find(t->tracks.begin(), t->tracks.end(), &track) != t->tracks.end()) return *t;
  // Another track for the same field joins its target, so that the field has one learned value
  // however many clips move it.
  for (auto& t : targets_)
    if (t->path == track.path && t->typeName == track.type && t->field == track.field) {
      t->tracks.push_back(&track);
      return *t;
    }
  auto t = std::make_unique<Target>();
  t->path = track.path;
  t->typeName = track.type;
  t->field = track.field;
  t->tracks = {&track};
  t->resolve(root);
  targets_.push_back(std::move(t));
  // The reference outlasts later additions, as the list holds pointers and the targets themselves
  // don't move.
  return *targets_.back();
}

void ClipTargets::apply(Object* root, const AnimationClip& clip, float time, float weight) {
  for (const AnimationClip::Track& track : clip.tracks) {
    Target& t = find(root, track);
    if (!t.lives()) continue;
    if (!track.steps.empty()) {
      // Steps know no weight: they switch at once, also during a fade.
      t.applySteps(track, time);
      continue;
    }
    float wanted[4] = {};
    // Starts from the current values, so parts without a curve keep theirs.
    t.get(wanted);
    for (std::size_t i = 0; i < static_cast<std::size_t>(t.count); ++i) {
      // A single curve moves all chosen parts alike; of several, each moves its own part.
      const Curve* curve = track.curves.size() == 1  ? &track.curves[0]
                           : i < track.curves.size() ? &track.curves[i]
                                                     : nullptr;
      if (curve && !curve->empty()) wanted[static_cast<std::size_t>(t.first) + i] = curve->evaluate(time);
    }
    t.blend(wanted, weight);
  }
}

void ClipTargets::learn(Object* root, const AnimationClip& clip) {
  for (const AnimationClip::Track& track : clip.tracks) {
    Target& t = find(root, track);
    // Learned once: a second clip for the same field must not replace the first values. A target
    // that doesn't live isn't marked.
    if (t.lives() && !std::exchange(t.learned, true)) t.get(t.known);
  }
}

void ClipTargets::keep() {
  for (auto& t : targets_)
    if (t->lives()) t->get(t->kept);
}

void ClipTargets::restore(const AnimationClip* clip, float weight) {
  for (auto& t : targets_) {
    // Values that aren't numbers can't be held in known, so they stay as the last step left them.
    if (!t->learned || !t->lives() || t->what == Target::What::Value) continue;
    bool moved =
        clip && std::any_of(clip->tracks.begin(), clip->tracks.end(), [&](const AnimationClip::Track& track) {
          return std::find(t->tracks.begin(), t->tracks.end(), &track) != t->tracks.end();
        });
    // What the clip moves is left to apply. Without a clip, all learned numbers go back.
    if (!moved) t->blend(t->known, weight);
  }
}

void ClipTargets::tell() {
  // Gathered first, so a component with several written fields is told once, and fieldsWritten
  // runs after the walk over the targets.
  std::vector<Component*> due;
  for (auto& t : targets_)
    if (std::exchange(t->written, false) && t->component &&
        std::find(due.begin(), due.end(), &*t->component) == due.end())
      due.push_back(&*t->component);
  for (Component* c : due) Scene::guarded(c, [&] { c->fieldsWritten(); });
}

}  // namespace engine
