// Objects are destroyed by the scene, not by their last owner, so other code holds a Ref and tests it. From the moment
// of `destroy` a Ref tests as empty; its target can still be reached until the end of the frame, after that using it
// throws.
#pragma once

#include <cstdint>
#include <functional>
#include <type_traits>

#include "base/data/type.h"

namespace engine {

namespace detail {

// One slot per living object. The generation is odd while the object exists, so old Refs do not match a reused slot.
struct RefSlot {
  uint32_t generation = 0;
  bool dying = false;
};
inline constexpr uint32_t kRefChunk = 4096, kRefChunks = 4096;
extern RefSlot* refChunks[kRefChunks];
inline RefSlot& refSlot(uint32_t index) { return refChunks[index / kRefChunk][index % kRefChunk]; }

[[noreturn]] void throwGone();

}  // namespace detail

// Base of everything a Ref can point to: scene objects, components, assets. Made on the main thread only.
class Referable {
 public:
  enum class Kind : uint8_t { Object, Component, Asset };
  explicit Referable(Kind kind);
  Referable(const Referable&) = delete;
  Referable& operator=(const Referable&) = delete;
  virtual ~Referable();

  Kind kind() const { return kind_; }
  bool gone() const { return isDying_ || isRetired_; }
  uint64_t id() const { return uint64_t{generation_} << 32 | index_; }  // unique within the process

 protected:
  bool dying() const { return isDying_; }
  bool retired() const { return isRetired_; }
  void setDying(bool dying);
  void retire();  // from now on it cannot be reached

 private:
  template <class T>
  friend class Ref;
  uint32_t index_, generation_;
  const Kind kind_;
  bool isDying_ = false, isRetired_ = false;
};

// T may also be an interface that the object's class implements. Equality and hash last beyond the end of the object.
template <class T>
class Ref {
 public:
  using Target = T;

  Ref() = default;
  Ref(std::nullptr_t) {}
  Ref(T* target) : pointer_(target) {
    if (!target) return;
    const Referable* referable;
    if constexpr (std::is_convertible_v<T*, const Referable*>) {
      referable = target;
    } else {
      referable = dynamic_cast<const Referable*>(target);
    }
    index_ = referable->index_;
    generation_ = referable->generation_;
  }
  template <class U>
  requires std::is_convertible_v<U*, T*> Ref(U& target) : Ref(static_cast<T*>(&target)) {}
  template <class F>  // from a Found
  requires(std::is_class_v<F>&& std::is_convertible_v<const F&, T*>) Ref(const F& found)
      : Ref(static_cast<T*>(found)) {}
  template <class U>
  requires(!std::is_same_v<U, T> && std::is_convertible_v<U*, T*>) Ref(const Ref<U>& other)
      : index_(other.index_), generation_(other.generation_), pointer_(other.pointer_) {}

  explicit operator bool() const {
    const detail::RefSlot& slot = detail::refSlot(index_);
    return slot.generation == generation_ && !slot.dying;
  }
  T* get() const { return *this ? pointer_ : nullptr; }
  T* operator->() const { return &**this; }
  T& operator*() const {
    if (detail::refSlot(index_).generation != generation_) detail::throwGone();
    return *pointer_;
  }

  // Also valid while the object is being destroyed; null once it can no longer be reached.
  T* getUntilRemoved() const { return detail::refSlot(index_).generation == generation_ ? pointer_ : nullptr; }

  uint64_t id() const { return uint64_t{generation_} << 32 | index_; }
  friend bool operator==(const Ref& a, const Ref& b) { return a.id() == b.id(); }
  friend bool operator==(const Ref& a, std::nullptr_t) { return !a; }

 private:
  template <class U>
  friend class Ref;
  uint32_t index_ = 0, generation_ = 1;  // index 0 is never used
  T* pointer_ = nullptr;
};

// For a class of which only one component lives at a time. It is null again as soon as that one ends.
//
//   HUDPanels* HUDPanels::Instance() { return engine::singleton<HUDPanels>.get(); }
//   void HUDPanels::onCreated() { engine::singleton<HUDPanels> = this; }
template <class T>
inline Ref<T> singleton;

// What code that knows only the type record needs to fill in and redirect references.
struct RefAccess {
  const base::Type& (*target)();
  Referable* (*get)(const void* ref);
  bool (*set)(void* ref, Referable* target);  // false: of another type
};

namespace detail {
template <class T>
Referable* refGet(const void* ref) {
  T* target = static_cast<const Ref<T>*>(ref)->get();
  if constexpr (std::is_convertible_v<T*, Referable*>) {
    return target;
  } else {
    return dynamic_cast<Referable*>(target);
  }
}
template <class T>
bool refSet(void* ref, Referable* target) {
  T* fitting = dynamic_cast<T*>(target);
  *static_cast<Ref<T>*>(ref) = Ref<T>(fitting);
  return fitting || !target;
}
template <class T>
const base::Type& refTarget() {
  static const base::Type type = [] {
    base::Type result;
    result.name = base::typeName<T>();
    return result;
  }();
  return type;
}
template <class T>
inline constexpr RefAccess kRefAccess{&refTarget<T>, &refGet<T>, &refSet<T>};
}  // namespace detail

}  // namespace engine

template <class T>
struct std::hash<engine::Ref<T>> {
  size_t operator()(const engine::Ref<T>& ref) const { return std::hash<uint64_t>()(ref.id()); }
};

template <class T>
inline constexpr const void* base::kTypeExtra<engine::Ref<T>> = &engine::detail::kRefAccess<T>;
