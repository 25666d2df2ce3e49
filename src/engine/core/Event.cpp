/*
 * Keeps an event's handlers in a linked list that may change while it is being walked. Removal
 * only marks a slot; sweep() frees the marked ones once no raise is running.
 */
#include "engine/core/Event.h"

namespace engine {

EventList::~EventList() {
  for (Slot* s = first_; s;) delete std::exchange(s, s->next);
}

std::uint32_t EventList::append(Slot* slot) {
  slot->id = ++lastId_;
  (last_ ? last_->next : first_) = slot;
  last_ = slot;
  return slot->id;
}

void EventList::remove(std::uint32_t id) {
  for (Slot* s = first_; s; s = s->next)
    if (s->id == id) markRemoved(s);
  if (!raising_ && removed_) sweep();
}

void EventList::remove(const void* owner, const void* method) {
  // Takes out the first match only: a method added twice must be removed twice.
  for (Slot* s = first_; s; s = s->next)
    if (s->owner == owner && s->method == method && !s->removed) {
      markRemoved(s);
      break;
    }
  if (!raising_ && removed_) sweep();
}

void EventList::removeAll() {
  for (Slot* s = first_; s; s = s->next) markRemoved(s);
  if (!raising_ && removed_) sweep();
}

bool EventList::empty() const {
  for (const Slot* s = first_; s; s = s->next)
    if (!s->removed) return false;
  return true;
}

// A handler's captures may unsubscribe other handlers as they are destroyed: unlink all first, then delete.
void EventList::sweep() {
  removed_ = false;
  Slot* dropped = nullptr;
  Slot** link = &first_;
  last_ = nullptr;
  while (Slot* s = *link) {
    if (s->removed) {
      *link = s->next;
      s->next = dropped;
      dropped = s;
    } else {
      last_ = s;
      link = &s->next;
    }
  }
  // Destroying captures may release the last token or event that holds this list. The extra user
  // keeps it alive until the loop is done.
  keep();
  while (dropped) delete std::exchange(dropped, dropped->next);
  release();
}

}  // namespace engine
