/*
 * Keeps the tree of live objects and drives the callbacks of their components. Copying builds the
 * whole tree first, then copies fields and redirects references; copies meant for the scene are
 * brought to life last, by refreshActive(). Each phase starts waiting components before it walks
 * its call list. Ending takes two steps: destroy() marks and unlinks at once, and
 * removeDestroyed() later sends the last callbacks and frees the memory. Since callbacks may
 * change the scene, the walks here null entries, swap lists out or collect components before
 * calling them.
 */
#include "engine/scene/Scene.h"

#include <fmt/format.h>

#include <algorithm>
#include <unordered_map>

#include "engine/core/Environment.h"
#include "engine/core/Errors.h"
#include "engine/types/TypeName.h"

namespace engine {

Scene& Scene::current() {
  static Scene* scene = new Scene;  // never destroyed: components in statics may outlive main
  return *scene;
}

// Must run inside a catch block, as guarded() does it. `who` has to be a Component pointer turned
// into void, because the cast back adjusts nothing; null is allowed and logs without a
// description.
void Scene::logFailure(const void* who) {
  const auto* c = static_cast<const Component*>(who);
  logCurrentException(c && c->object()
                          ? fmt::format("{} of {}", shortTypeName(typeid(*c)), c->object()->path())
                          : std::string());
}

// --- calling components -------------------------------------------------------------------------------

void Scene::CallList::remove(Component* c) {
  auto at = std::find(components.begin(), components.end(), c);
  if (at == components.end()) return;
  *at = nullptr;
  // The entry is nulled, not erased, because each() may be walking this list by index right now.
  // It erases the holes after its walk.
  holes = true;
}

// Those that join during the walk wait for the next one.
template <class F>
void Scene::CallList::each(F call) {
  for (std::size_t i = 0, n = components.size(); i < n; ++i)
    if (Component* c = components[i]; c && c->enabledTold_ && !c->dying()) guarded(c, [&] { call(c); });
  if (holes) {
    std::erase(components, nullptr);
    holes = false;
  }
}

// Happens once, at creation, and not on enabling: a disabled component stays in its lists and
// each() skips it.
void Scene::enter(Component* c) {
  if (c->callbacks_ & callback::Started) starting_.add(c);
  if (c->callbacks_ & callback::FixedStep) fixed_.add(c);
  if (c->callbacks_ & callback::Frame) frame_.add(c);
  if (c->callbacks_ & callback::Late) late_.add(c);
  if (c->callbacks_ & callback::SizeChanged) sized_.add(c);
  if (c->callbacks_ & callback::Paused) paused_.add(c);
}

void Scene::leave(Component* c) {
  // One that has started already left this list in start().
  if (c->callbacks_ & callback::Started && !c->started_) starting_.remove(c);
  if (c->callbacks_ & callback::FixedStep) fixed_.remove(c);
  if (c->callbacks_ & callback::Frame) frame_.remove(c);
  if (c->callbacks_ & callback::Late) late_.remove(c);
  if (c->callbacks_ & callback::SizeChanged) sized_.remove(c);
  if (c->callbacks_ & callback::Paused) paused_.remove(c);
}

void Scene::startPending() {
  if (starting_.components.empty()) return;
  // One may start others by enabling them: go on until none is left that can start.
  for (bool again = true; again;) {
    // Ends although disabled components stay in the list: each() doesn't call those, so `again`
    // stays false once nothing could be started.
    again = false;
    starting_.each([&](Component* c) {
      again = true;
      start(c);
    });
  }
}

void Scene::start(Component* c) {
  // Taken out and flagged before the callback, so a started() that throws isn't run a second time.
  starting_.remove(c);
  c->started_ = true;
  c->started();
}

// One that another component switched on in this very phase may still have to start.
template <void (Component::*Callback)()>
void Scene::callPhase(CallList& list) {
  startPending();
  list.each([this](Component* c) {
    if (c->callbacks_ & callback::Started && !c->started_) {
      // Guarded on its own: when started() throws, that is logged and the phase callback below
      // still follows.
      guarded(c, [&] { start(c); });
      // started() may have disabled or destroyed its own component, which then must not get the
      // phase callback.
      if (!c->enabledTold_ || c->dying()) return;
    }
    (c->*Callback)();
  });
}

void Scene::fixedStep() {
  callPhase<&Component::fixedStep>(fixed_);
}
void Scene::frame() {
  callPhase<&Component::frame>(frame_);
}
void Scene::late() {
  callPhase<&Component::late>(late_);
}

void Scene::tellPaused(bool paused) {
  paused_.each([&](Component* c) { c->paused(paused); });
}

void Scene::tellGroupChanged(Object* group) {
  // Collected before the first call, since a callback may change the tree being walked. One
  // destroyed meanwhile is only marked and queued, so dying() can still be asked.
  std::vector<Component*> due;
  group->walkBelow(false, [&](Component* c) {
    if (c->callbacks_ & callback::GroupChanged && c->enabledTold_) due.push_back(c);
    return false;
  });
  for (Component* c : due)
    if (!c->dying()) guarded(c, [&] { c->groupChanged(); });
}

void Scene::tellSizes(const Place* below) {
  std::vector<Component*> due;
  for (Component* c : sized_.components)
    if (c && c->enabledTold_ && !c->dying() && (!below || c->place()->isBelow(below)))
      if (RectPlace* r = c->object()->rect()) {
        Vec2 size = r->size();
        if (size.x != r->toldSize_.x || size.y != r->toldSize_.y) due.push_back(c);
      }
  // Recorded after collecting, so that two components on one rectangle both notice the change, and
  // before the calls, so that a size changed by a callback is reported the next time.
  for (Component* c : due) c->object()->rect()->toldSize_ = c->object()->rect()->size();
  for (Component* c : due)
    if (!c->dying()) guarded(c, [&] { c->sizeChanged(); });
}

// --- what is active -----------------------------------------------------------------------------------

void Scene::settle(Component* c) {
  // enabledTold_ holds what the component last heard, so repeated calls are harmless and only a
  // change is told. One not yet created counts as disabled.
  bool now = c->created_ && c->activeAndEnabled();
  if (now == c->enabledTold_) return;
  // Stored before the callback, so that a nested settle() compares with the new state.
  c->enabledTold_ = now;
  if (c->callbacks_ & callback::EnabledChanged) guarded(c, [&] { c->enabledChanged(now); });
}

void Scene::refreshActive(Object* object) {
  std::vector<Component*> touched;
  struct Walk {
    std::vector<Component*>& touched;
    void go(Object* o, bool above) {
      bool active = above && o->active_ && !o->dying();
      // A subtree that was inactive and stays so needs no walk. One that stays active is walked
      // all the same, as it may hold components not created yet.
      if (active == o->activeInScene_ && !active) return;
      o->activeInScene_ = active;
      touched.insert(touched.end(), o->components_.begin(), o->components_.end());
      for (Place* child : o->place_->children_) go(child->object(), active);
    }
  };
  Place* parent = object->place_->parent_;
  Walk{touched}.go(object, !parent || parent->object()->activeInScene_);
  // Components of objects that went inactive hear of it before anything new is created.
  for (Component* c : touched)
    if (!c->object_->activeInScene_) settle(c);
  // First all are created, then all are enabled. A creation callback may hide its object again.
  for (Component* c : touched)
    if (c->object_->activeInScene_ && !c->created_ && !c->dying()) {
      // Set before the callback, so that a refreshActive() called from within created() doesn't
      // create it twice.
      c->created_ = true;
      enter(c);
      guarded(c, [&] { c->created(); });
    }
  // Those settled above pass through without a call, unless a callback has changed their state
  // since.
  for (Component* c : touched) settle(c);
}

// --- making and copying -------------------------------------------------------------------------------

Object* Scene::make(std::string name, Place* parent, bool rectangle, bool isTemplate) {
  auto* o = new Object;
  o->name_ = std::move(name);
  o->template_ = isTemplate;
  Place* place = rectangle ? new RectPlace : new Place;
  place->object_ = o;
  // Marked by hand, so refreshActive() neither enters a place into the call lists nor calls
  // created() on it.
  place->created_ = true;
  o->place_ = place;
  // The place is component 0 of its object; copyTree() relies on this and copies the others from
  // index 1.
  o->components_.push_back(place);
  place->parent_ = parent;
  if (parent) {
    parent->children_.push_back(place);
    parent->childrenChanged();
  }
  // A template stays out of roots_ and the scene numbering, and is never made active here.
  if (isTemplate) return o;
  Scene& scene = current();
  if (!parent) {
    scene.roots_.push_back(place);
    o->scene_ = scene.buildingScene;
  }
  scene.numbered_ = false;
  o->activeInScene_ = !parent || parent->object()->activeInScene_;
  return o;
}

Object* Scene::createTemplate(std::string name, Place* parent, bool rectangle) {
  return make(std::move(name), parent, rectangle, true);
}

Object* Scene::copyTemplate(const Object* source, Place* parent) {
  // No refreshActive() follows here, so the components of the new template get loaded() but not
  // created().
  std::vector<std::pair<const Referable*, Referable*>> pairs;
  Object* copy = copyTree(source, parent, true, pairs);
  copyFields(pairs);
  return copy;
}

Object* Scene::copyTree(const Object* source, Place* parent, bool isTemplate,
                        std::vector<std::pair<const Referable*, Referable*>>& pairs) {
  Object* copy = make(source->name_, parent, source->rect() != nullptr, isTemplate);
  copy->active_ = source->active_;
  copy->activeInScene_ = false;  // until the whole copy stands
  copy->layer_ = source->layer_;
  copy->survivesSceneChanges = source->survivesSceneChanges;
  // Each original is noted with its copy, over the whole recursion. copyFields() needs the full
  // list before it can redirect a reference to something further down the tree.
  pairs.emplace_back(source, copy);
  pairs.emplace_back(source->place_, copy->place_);
  for (std::size_t i = 1; i < source->components_.size(); ++i) {
    const Component* from = source->components_[i];
    // make_ gives a fresh component of the same type; its fields are filled later by copyFields().
    // Only what make_() can't know is set here.
    Component* c = from->make_();
    c->object_ = copy;
    c->make_ = from->make_;
    c->callbacks_ = from->callbacks_;
    c->enabled_ = from->enabled_;
    copy->components_.push_back(c);
    pairs.emplace_back(from, c);
  }
  for (const Place* child : source->place_->children_)
    copyTree(child->object(), copy->place_, isTemplate, pairs);
  return copy;
}

namespace {

using Copies = std::unordered_map<const Referable*, Referable*>;

// Notes the address and type of each field instead of its value, so two records can be matched
// field by field. The addresses hold only as long as the record itself.
struct Collect final : Fields {
  std::vector<std::pair<void*, const ValueType*>> found;
  void field(std::string_view, void* value, const ValueType& type, NullOmissionOption) override {
    found.emplace_back(value, &type);
  }
};

void copyRecord(void* to, void* from, void (*fields)(void*, Fields&), const Copies& copies);

// References that point into the copied tree now point into the copy; records that are owned are made anew.
void adapt(void* value, const ValueType& type, const Copies& copies) {
  switch (type.kind) {
    case Kind::SceneRef: {
      // A reference to nothing, or to something outside the copied tree, isn't in the map and
      // stays as it is. One from a button to a label beside it, both copied, now leads to the new
      // label.
      auto copy = copies.find(type.ref(value)->target());
      if (copy != copies.end()) type.point(value, copy->second);
      break;
    }
    case Kind::List:
    case Kind::Map:
    case Kind::Optional:
      // Only elements that can contain references or owned records are visited; a list of plain
      // numbers is left alone.
      switch (type.element().kind) {
        case Kind::SceneRef:
        case Kind::List:
        case Kind::Map:
        case Kind::Optional:
        case Kind::Record:
        case Kind::Owned:
          type.each(value, [&](std::string_view, void* e) { adapt(e, type.element(), copies); });
          break;
        default:
          break;
      }
      break;
    case Kind::Record: {
      Collect inner;
      type.fields(value, inner);
      for (auto [v, t] : inner.found) adapt(v, *t, copies);
      break;
    }
    case Kind::Owned: {
      const std::type_info* runtime = nullptr;
      // The runtime type counts, not the declared one, so a derived record is made anew as its own
      // type. Null or a type without a registered record is left as assigned.
      void* shared = type.get(value, runtime);
      const TypeEntry* entry = shared ? types::find(*runtime) : nullptr;
      if (!entry || !entry->record) break;
      std::shared_ptr<void> own = types::createShared(*entry, *entry->info);
      if (!own) break;
      copyRecord(own.get(), shared, entry->record().fields, copies);
      // isKind() gets the address to adjust to the declared type. The pointer handed over then
      // leads there, but shares ownership with `own`, which keeps the whole record alive.
      void* asDeclared = own.get();
      if (types::isKind(*entry->info, *type.declared(), &asDeclared))
        type.take(value, std::shared_ptr<void>(own, asDeclared));
      break;
    }
    default:
      break;
  }
}

void copyValues(const Collect& from, const Collect& to, const Copies& copies) {
  // Fields are matched by position, so fields() must visit them in the same order on both sides.
  // If the counts differ, the surplus is ignored.
  for (std::size_t i = 0; i < std::min(from.found.size(), to.found.size()); ++i) {
    auto [target, type] = to.found[i];
    if (type->assign)
      type->assign(target, from.found[i].first);
    else if (type->kind == Kind::Record)
      copyRecord(target, from.found[i].first, type->fields, copies);
    // Has to follow the assignment, which would otherwise overwrite the redirected references.
    adapt(target, *type, copies);
  }
}

void copyRecord(void* to, void* from, void (*fields)(void*, Fields&), const Copies& copies) {
  Collect source, copy;
  fields(from, source);
  fields(to, copy);
  copyValues(source, copy, copies);
}

}  // namespace

void Scene::copyFields(const std::vector<std::pair<const Referable*, Referable*>>& pairs) {
  Copies copies(pairs.begin(), pairs.end());
  Collect source, copy;
  for (auto [from, to] : pairs) {
    auto* fromComponent = dynamic_cast<const Component*>(from);
    auto* toComponent = dynamic_cast<Component*>(to);
    // Objects are in the list only so that references to them can be redirected; places count as
    // components and are copied.
    if (!fromComponent) continue;
    source.found.clear();
    copy.found.clear();
    const_cast<Component*>(fromComponent)->fields(source);
    toComponent->fields(copy);
    copyValues(source, copy, copies);
  }
  // A second pass, so that each loaded() finds the fields and references of all copies complete.
  for (auto [from, to] : pairs)
    if (auto* c = dynamic_cast<Component*>(to)) guarded(c, [&] { c->loaded(); });
}

Object* instantiate(const Object* source, Place* parent, const Vec3* worldPosition) {
  if (!source) throw NullReferenceError("There is nothing to make a copy of");
  std::vector<std::pair<const Referable*, Referable*>> pairs;
  Object* copy = Scene::copyTree(source, parent, false, pairs);
  Scene::copyFields(pairs);
  // Placed before activation, so created() already sees the final position.
  if (worldPosition) copy->place()->setWorldPosition(*worldPosition);
  Scene::current().refreshActive(copy);
  return copy;
}

std::vector<Object*> Scene::instantiateAll(const std::vector<Object*>& sources) {
  // One list for all sources, and no activation until all fields are copied: this is what lets
  // references lead from one copy into another.
  std::vector<std::pair<const Referable*, Referable*>> pairs;
  std::vector<Object*> copies;
  for (const Object* source : sources) copies.push_back(copyTree(source, nullptr, false, pairs));
  copyFields(pairs);
  // A callback of an earlier copy may have destroyed this one already. It still appears in the
  // result.
  for (Object* copy : copies)
    if (!copy->dying()) current().refreshActive(copy);
  return copies;
}

Component* instantiateComponent(const Component* source, Place* parent, const Vec3* worldPosition) {
  if (!source) throw NullReferenceError("There is nothing to make a copy of");
  const std::vector<Component*>& all = source->object()->components();
  auto index = std::find(all.begin(), all.end(), source) - all.begin();
  Object* copy = instantiate(source->object(), parent, worldPosition);
  return copy->components()[static_cast<std::size_t>(index)];
}

// --- ending -------------------------------------------------------------------------------------------

void Scene::detach(Object* object) {
  struct Mark {
    static void go(Object* o) {
      o->markDying();
      for (Component* c : o->components_) c->markDying();
      for (Place* child : o->place_->children_) go(child->object());
    }
  };
  // Marking comes before unlinking, so the parent's childrenChanged() already finds the subtree
  // dying. Only the top is unlinked; what lies below stays attached for endCallbacks() and free()
  // to walk.
  Mark::go(object);
  Place* place = object->place_;
  if (place->parent_) {
    std::erase(place->parent_->children_, place);
    place->parent_->childrenChanged();
  } else {
    std::erase(roots_, place);
  }
  numbered_ = false;
}

void Scene::endCallbacks(Object* object) {
  std::vector<Component*> below;
  struct Walk {
    std::vector<Component*>& below;
    void go(Object* o) {
      o->markDying();  // anew: something may have been added
      for (Component* c : o->components_) {
        c->markDying();
        below.push_back(c);
      }
      for (Place* child : o->place_->children_) go(child->object());
    }
  };
  Walk{below}.go(object);
  // All are settled before the first destroyed() call. Both loops may run again for the same
  // object: settle() tells only changes, and created_ lets destroyed() through once.
  for (Component* c : below) settle(c);
  for (Component* c : below)
    if (c->created_) {
      c->created_ = false;
      leave(c);
      guarded(c, [&] { c->destroyed(); });
    }
}

void Scene::free(Object* object) {
  // Children go first, because they are found through the place of the object deleted next.
  for (Place* child : object->place_->children_) free(child->object());
  delete object;
}

void destroy(Object* object) {
  if (!object || object->dying()) return;
  Scene::current().detach(object);
  Scene::current().destroyed_.push_back(object);
}

void destroyNow(Object* object) {
  if (!object || object->dying()) return;
  Scene& scene = Scene::current();
  scene.detach(object);
  scene.endCallbacks(object);
  // The callbacks are over, but the memory stays until removeDestroyed(), since callers further up
  // may still be using the object.
  scene.ended_.push_back(object);
}

void destroyAfter(Object* object, float seconds) {
  // Held by a checked reference, so null or an object that ends earlier is simply dropped. With
  // now at 10 and 2.5 seconds, it ends in the first removeDestroyed() at 12.5 or later.
  Scene::current().later_.push_back({object, environment().now + seconds});
}

void Scene::destroyComponent(Component* component) {
  component->markDying();
  // Out of the object's list at once, so endCallbacks() on the object doesn't reach it;
  // destroyedComponents_ alone leads to it from here.
  std::erase(component->object_->components_, component);
  destroyedComponents_.push_back(component);
}

void destroy(Component* component) {
  if (component && !component->dying()) Scene::current().destroyComponent(component);
}

void Scene::removeDestroyed() {
  // later_ is emptied first, so entries not yet due can be put back during the loop.
  for (const Later& later : std::exchange(later_, {})) {
    if (!later.object) continue;
    if (later.at <= environment().now)
      destroy(later.object.get());
    else
      later_.push_back(later);
  }
  // Callbacks may destroy more; the memory goes when all have spoken.
  std::vector<Component*> single;
  // If the destroyed() of object A destroys B, B lands in destroyed_ and gets its callbacks in
  // another round, before either is freed.
  do {
    for (Component* c : std::exchange(destroyedComponents_, {})) {
      settle(c);
      if (std::exchange(c->created_, false)) {
        leave(c);
        guarded(c, [&] { c->destroyed(); });
      }
      single.push_back(c);
    }
    for (Object* o : std::exchange(destroyed_, {})) {
      endCallbacks(o);
      ended_.push_back(o);
    }
    // Something may have been added to them after their end.
    for (std::size_t i = 0; i < ended_.size(); ++i) endCallbacks(ended_[i]);
  } while (!destroyed_.empty() || !destroyedComponents_.empty());
  // Single components go before the objects, so the object they belonged to still exists.
  for (Component* c : single) delete c;
  for (Object* o : std::exchange(ended_, {})) free(o);
}

// --- looking around -----------------------------------------------------------------------------------

void Scene::number() const {
  // Numbers are worked out on demand; make() and detach() reset the flag when the tree changes.
  if (numbered_) return;
  numbered_ = true;
  std::uint32_t next = 0;
  struct Walk {
    std::uint32_t& next;
    void go(const Place* p) {
      // A parent comes before its children: root A with child B, followed by root C, gives 0, 1
      // and 2.
      p->order_ = next++;
      for (const Place* child : p->children_) go(child);
    }
  };
  for (const Place* root : roots_) Walk{next}.go(root);
}

std::vector<Object*> Scene::roots(std::string_view scene) const {
  std::vector<Object*> found;
  for (Place* root : roots_)
    if (scene.empty() || root->object()->scene_ == scene) found.push_back(root->object());
  return found;
}

Object* Scene::find(std::string_view path) const {
  // For "A/B/C" the root must be named "A" and Place::find() gets "B/C". If that fails, further
  // roots of the same name are tried.
  std::size_t slash = path.find('/');
  for (Place* root : roots_)
    if (root->object()->name() == path.substr(0, slash)) {
      Place* found = slash == path.npos ? root : root->find(path.substr(slash + 1));
      if (found) return found->object();
    }
  return nullptr;
}

std::vector<Component*> Scene::all() const {
  std::vector<Component*> found;
  for (Place* root : roots_)
    for (Component* c : root->object()->getAllBelow<Component>(true)) found.push_back(c);
  return found;
}

void Scene::clear(bool survivors) {
  // Walks a copy, because destroy() erases the root from roots_.
  for (Place* root : std::vector(roots_))
    if (survivors || !root->object()->survivesSceneChanges) destroy(root->object());
  removeDestroyed();
}

}  // namespace engine
