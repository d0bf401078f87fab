// A piece of work that runs at most once and may be dropped without running. Unlike std::function it can own things
// that cannot be copied, such as a suspended coroutine.
#pragma once

#include <cstddef>
#include <memory>
#include <new>
#include <type_traits>
#include <utility>

namespace base {

class Job {
 public:
  Job() = default;
  template <class F, class D = std::decay_t<F>>
  requires(!std::is_same_v<D, Job> && std::is_invocable_v<D&>) Job(F&& work) {
    if constexpr (fits<D>()) {
      new (room_) D(std::forward<F>(work));
      ops_ = &kInlineOps<D>;
    } else {
      *reinterpret_cast<D**>(room_) = new D(std::forward<F>(work));
      ops_ = &kHeapOps<D>;
    }
  }
  Job(Job&& other) noexcept { take(other); }
  Job& operator=(Job&& other) noexcept {
    if (this != &other) {
      drop();
      take(other);
    }
    return *this;
  }
  ~Job() { drop(); }

  void operator()() { ops_->run(room_); }
  explicit operator bool() const { return ops_ != nullptr; }

 private:
  struct Ops {
    void (*run)(void*);
    void (*move)(void* to, void* from) noexcept;
    void (*drop)(void*) noexcept;
  };
  static constexpr size_t kInlineBytes = 48;
  template <class D>
  static constexpr bool fits() {
    return sizeof(D) <= kInlineBytes && alignof(D) <= alignof(std::max_align_t) &&
           std::is_nothrow_move_constructible_v<D>;
  }
  template <class D>
  static constexpr Ops kInlineOps = {[](void* room) { (*static_cast<D*>(room))(); },
                                     [](void* to, void* from) noexcept {
                                       new (to) D(std::move(*static_cast<D*>(from)));
                                       static_cast<D*>(from)->~D();
                                     },
                                     [](void* room) noexcept { static_cast<D*>(room)->~D(); }};
  template <class D>
  static constexpr Ops kHeapOps = {
      [](void* room) { (**static_cast<D**>(room))(); },
      [](void* to, void* from) noexcept { *static_cast<D**>(to) = *static_cast<D**>(from); },
      [](void* room) noexcept { delete *static_cast<D**>(room); }};

  void take(Job& other) noexcept {
    ops_ = other.ops_;
    if (ops_) ops_->move(room_, other.room_);
    other.ops_ = nullptr;
  }
  void drop() noexcept {
    if (const Ops* ops = std::exchange(ops_, nullptr)) ops->drop(room_);
  }

  const Ops* ops_ = nullptr;
  alignas(std::max_align_t) unsigned char room_[kInlineBytes];
};

}  // namespace base
