// Reuses short-lived objects; thread-safe.
#pragma once

#include <functional>
#include <memory>
#include <mutex>
#include <vector>

#include "base/data/event.h"

namespace game {

// Hands out idle objects and creates one when none is idle, so borrowing never waits for a return.
// Returned objects are kept, not freed. The pool must outlive its loans, which hold a reference to
// it.
template <class T>
class Pool {
 public:
  Pool(size_t initialSize, std::function<std::unique_ptr<T>()> createFunc, std::function<void(T&)> resetFunc)
      : createFunc_(std::move(createFunc)), resetFunc_(std::move(resetFunc)) {
    for (size_t i = 0; i < initialSize; ++i) ready_.push_back(createFunc_());
  }

  // One borrowed object; returned by the destructor.
  class Loan {
   public:
    explicit Loan(Pool& pool) : pool_(pool), item_(pool.Acquire()) {}
    // A loan is the single owner of its object, which must go back once.
    Loan(const Loan&) = delete;
    ~Loan() { pool_.Release(std::move(item_)); }
    T& operator*() const { return *item_; }
    T* operator->() const { return item_.get(); }

   private:
    Pool& pool_;
    std::unique_ptr<T> item_;
  };

  std::unique_ptr<T> Acquire() {
    {
      // The lock covers only the list; the block ends before createFunc_ runs, so a slow creation
      // does not hold up other threads.
      std::lock_guard guard(lock_);
      if (!ready_.empty()) {
        auto item = std::move(ready_.back());
        ready_.pop_back();
        return item;
      }
    }
    return createFunc_();
  }
  void Release(std::unique_ptr<T> item) {
    // Resetting before the object is listed means that no borrower can get it with old contents.
    resetFunc_(*item);
    std::lock_guard guard(lock_);
    ready_.push_back(std::move(item));
  }
  size_t Ready() const {
    std::lock_guard guard(lock_);
    return ready_.size();
  }

 private:
  mutable base::SpinLock lock_;
  std::vector<std::unique_ptr<T>> ready_;
  std::function<std::unique_ptr<T>()> createFunc_;
  std::function<void(T&)> resetFunc_;
};

}  // namespace game
