#pragma once

#include <cstdint>
#include <type_traits>

namespace engine {

// What a Ref can point to: objects and components. Each has a slot in one table; the slot outlives it and
// tells every reference whether it is still there.
class Referable {
 public:
  Referable();
  virtual ~Referable();
  Referable(const Referable&) = delete;
  Referable& operator=(const Referable&) = delete;
  // Unique and never reused in a run.
  std::int32_t id() const { return id_; }
  // True from the destroy call on.
  bool dying() const;

 protected:
  // From now on references to it test as none; they can still be read until it is deleted.
  void markDying();

 private:
  friend class RefBase;
  friend class Scene;
  std::uint32_t slot_ = 0;
  std::int32_t id_ = 0;
};

class RefBase {
 public:
  // False from the destroy call on.
  explicit operator bool() const { return slot_ != 0 && alive(); }
  friend bool operator==(const RefBase& a, const RefBase& b) {
    return a.slot_ == b.slot_ && a.generation_ == b.generation_;
  }
  // The object itself while it can be read, else null.
  Referable* target() const;
  void clear() { slot_ = generation_ = 0; }

 protected:
  void set(Referable* target);
  bool alive() const;
  bool readable() const;
  [[noreturn]] static void throwNone();

  std::uint32_t slot_ = 0, generation_ = 0;
};

// A checked reference to something of the scene: reads as none once that is destroyed. `->` works until the
// removal phase of that frame, then throws; it never crashes. Fields hold these, never raw pointers.
template <class T>
class Ref : public RefBase {
 public:
  Ref() = default;
  Ref(std::nullptr_t) {}
  template <class U>
    requires std::is_convertible_v<U*, T*>
  Ref(U* target) : at_(target) {
    set(target);
  }
  template <class U>
    requires std::is_convertible_v<U*, T*>
  Ref(const Ref<U>& o) : RefBase(o), at_(o.readablePointer()) {}

  T* operator->() const {
    if (slot_ == 0 || !readable()) throwNone();
    return at_;
  }
  T& operator*() const { return *operator->(); }
  // Null once it tests as none.
  T* get() const { return *this ? at_ : nullptr; }
  // Null once it can't even be read.
  T* readablePointer() const { return slot_ != 0 && readable() ? at_ : nullptr; }
  // Points it to `target` when that is a T (or none); used when authored references are resolved.
  bool point(Referable* target) {
    T* found = target ? dynamic_cast<T*>(target) : nullptr;
    if (target && !found) return false;
    at_ = found;
    set(target);
    return true;
  }

 private:
  T* at_ = nullptr;
};

// Ties an event's handler to an owner up to the end of the frame in which that is destroyed: for events that
// tell of the very thing that ends it.
template <class T>
struct UntilGone {
  Ref<T> owner;
  explicit UntilGone(T* owner) : owner(owner) {}
  explicit operator bool() const { return owner.readablePointer() != nullptr; }
};

}  // namespace engine

using engine::Ref;
