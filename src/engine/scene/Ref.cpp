/*
 * Gives each object and component a slot in one table, so that a reference can tell whether its
 * target still exists. A reference stores slot and generation; the destructor raises the
 * generation, so the stored pair stops matching even when the slot is reused. Marking something as
 * dying ends alive() earlier, while readable() holds until deletion.
 */
#include "engine/scene/Ref.h"

#include <vector>

#include "engine/core/Errors.h"

namespace engine {
namespace {

struct Slot {
  Referable* at = nullptr;
  std::uint32_t generation = 1;
  bool dying = false;
};

struct Slots {
  std::vector<Slot> all{1};  // slot 0 is "none"
  std::vector<std::uint32_t> free;
  std::int32_t lastId = 0;
};

// Templates are loaded and the scene lives on the main thread only. Never destroyed: references in statics
// may outlive everything else.
Slots& slots() {
  static Slots* s = new Slots;
  return *s;
}

}  // namespace

Referable::Referable() {
  Slots& s = slots();
  if (s.free.empty()) {
    slot_ = static_cast<std::uint32_t>(s.all.size());
    s.all.emplace_back();
  } else {
    slot_ = s.free.back();
    s.free.pop_back();
  }
  s.all[slot_].at = this;
  s.all[slot_].dying = false;
  id_ = ++s.lastId;
}

Referable::~Referable() {
  Slots& s = slots();
  s.all[slot_].at = nullptr;
  // A reference made at generation 1 no longer matches once this makes it 2, whoever gets the slot
  // next.
  ++s.all[slot_].generation;
  s.free.push_back(slot_);
}

bool Referable::dying() const {
  return slots().all[slot_].dying;
}
void Referable::markDying() {
  slots().all[slot_].dying = true;
}

void RefBase::set(Referable* target) {
  slot_ = target ? target->slot_ : 0;
  generation_ = target ? slots().all[slot_].generation : 0;
}

bool RefBase::readable() const {
  return slots().all[slot_].generation == generation_;
}
bool RefBase::alive() const {
  const Slot& s = slots().all[slot_];
  return s.generation == generation_ && !s.dying;
}
Referable* RefBase::target() const {
  return slot_ != 0 && readable() ? slots().all[slot_].at : nullptr;
}
void RefBase::throwNone() {
  throw NullReferenceError("A reference to nothing, or to something destroyed, was used");
}

}  // namespace engine
