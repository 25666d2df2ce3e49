#pragma once

#include <cstdint>
#include <type_traits>
#include <utility>

namespace engine {

// The part of an event that does not depend on its arguments: handlers in order of subscription.
class EventList {
 public:
  struct Slot {
    virtual ~Slot() = default;
    virtual bool alive() const { return true; }
    Slot* next = nullptr;
    std::uint32_t id = 0;
    bool removed = false;
    const void* owner = nullptr;
    const void* method = nullptr;
  };

  std::uint32_t append(Slot* slot);
  void remove(std::uint32_t id);
  void remove(const void* owner, const void* method);
  void removeAll();
  bool empty() const;

  void keep() { ++users_; }
  void release() {
    if (--users_ == 0) delete this;
  }
  Slot* first() const { return first_; }
  Slot* last() const { return last_; }
  void enter() {
    ++raising_;
    ++users_;
  }
  void leave() {
    if (--raising_ == 0 && removed_) sweep();
    release();
  }
  void markRemoved(Slot* slot) { slot->removed = removed_ = true; }

 private:
  ~EventList();
  void sweep();

  Slot* first_ = nullptr;
  Slot* last_ = nullptr;
  std::uint32_t lastId_ = 0;
  int users_ = 1;
  int raising_ = 0;
  bool removed_ = false;
};

// Unsubscribes one handler, once; harmless when called again or after the event is gone.
class EventToken {
 public:
  EventToken() = default;
  EventToken(EventList* list, std::uint32_t id) : list_(list), id_(id) { list_->keep(); }
  EventToken(const EventToken& o) : list_(o.list_), id_(o.id_) {
    if (list_) list_->keep();
  }
  EventToken(EventToken&& o) noexcept : list_(std::exchange(o.list_, nullptr)), id_(o.id_) {}
  EventToken& operator=(EventToken o) noexcept {
    std::swap(list_, o.list_);
    std::swap(id_, o.id_);
    return *this;
  }
  ~EventToken() {
    if (list_) list_->release();
  }
  void remove() {
    if (!list_) return;
    list_->remove(id_);
    std::exchange(list_, nullptr)->release();
  }

 private:
  EventList* list_ = nullptr;
  std::uint32_t id_ = 0;
};

// A subscription that ends with the object that holds it.
class ScopedToken {
 public:
  ScopedToken() = default;
  ScopedToken(EventToken token) : token_(std::move(token)) {}
  ScopedToken(ScopedToken&&) = default;
  ScopedToken& operator=(ScopedToken&& o) noexcept {
    token_.remove();
    token_ = std::move(o.token_);
    return *this;
  }
  ~ScopedToken() { token_.remove(); }
  void remove() { token_.remove(); }

 private:
  EventToken token_;
};

// The one event type of engine and game. Handlers run in order of subscription; one added during a raise
// waits for the next, one removed during a raise is skipped, an exception skips the rest and reaches the
// raiser. A copy of an event has no handlers. Belongs to one thread.
template <class... A>
class Event {
  struct Slot : EventList::Slot {
    virtual void call(A... a) = 0;
  };

 public:
  Event() = default;
  Event(const Event&) {}
  Event& operator=(const Event&) { return *this; }
  ~Event() {
    if (list_) {
      list_->removeAll();
      list_->release();
    }
  }
  friend bool operator==(const Event&, const Event&) { return true; }

  template <class F>
    requires std::is_invocable_v<F&, A...>
  EventToken add(F handler) {
    struct Plain final : Slot {
      explicit Plain(F f) : handler(std::move(f)) {}
      void call(A... a) override { handler(a...); }
      F handler;
    };
    return subscribe(new Plain(std::move(handler)));
  }

  // Drops out by itself once `owner` (a scene reference) tests as none.
  template <class Owner, class F>
  EventToken add(Owner owner, F handler) {
    struct Tied final : Slot {
      Tied(Owner o, F f) : keeper(std::move(o)), handler(std::move(f)) {}
      bool alive() const override { return static_cast<bool>(keeper); }
      void call(A... a) override { handler(a...); }
      Owner keeper;
      F handler;
    };
    return subscribe(new Tied(std::move(owner), std::move(handler)));
  }

  // event.add<&Thing::onHit>(thing), and remove in the same form.
  template <auto Method, class T>
  EventToken add(T* on) {
    struct Bound final : Slot {
      explicit Bound(T* o) : on(o) {}
      void call(A... a) override { (on->*Method)(a...); }
      T* on;
    };
    auto* slot = new Bound(on);
    slot->owner = on;
    slot->method = methodTag<Method>();
    return subscribe(slot);
  }
  template <auto Method, class T>
  void remove(T* on) {
    if (list_) list_->remove(on, methodTag<Method>());
  }

  void clear() {
    if (list_) list_->removeAll();
  }
  bool empty() const { return !list_ || list_->empty(); }

  void operator()(A... a) const {
    if (!list_ || !list_->first()) return;
    struct Pass {
      explicit Pass(EventList* l) : list(l) { list->enter(); }
      ~Pass() { list->leave(); }
      EventList* list;
    } pass(list_);
    const EventList::Slot* last = pass.list->last();
    for (EventList::Slot* s = pass.list->first(); s; s = s->next) {
      if (!s->removed) {
        if (s->alive())
          static_cast<Slot*>(s)->call(a...);
        else
          pass.list->markRemoved(s);
      }
      if (s == last) break;
    }
  }

 private:
  template <auto Method>
  static const void* methodTag() {
    static const char tag = 0;
    return &tag;
  }
  EventToken subscribe(Slot* slot) {
    if (!list_) list_ = new EventList;
    return EventToken(list_, list_->append(slot));
  }

  EventList* list_ = nullptr;
};

}  // namespace engine
