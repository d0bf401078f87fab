// Runs a callback once, as soon as an observable's value passes a test, or at once if it already does. Destroying or
// disposing this object first cancels the callback.
#pragma once

#include <functional>

#include "game/data/observable/observable.h"

namespace game {

template <class T>
class OneShotCallbackWhenAssigned {
 public:
  OneShotCallbackWhenAssigned(const IObservable<T>& condition, std::function<bool(const T&)> test,
                              std::function<void()> callback)
      : condition_(&condition), test_(std::move(test)), callback_(std::move(callback)) {
    conditionSubscription_ = condition.Changed.on([this] { callIfMet(); });
    callIfMet();
  }
  OneShotCallbackWhenAssigned(const OneShotCallbackWhenAssigned&) = delete;
  OneShotCallbackWhenAssigned& operator=(const OneShotCallbackWhenAssigned&) = delete;

  void Dispose() {
    conditionSubscription_.end();
    callback_ = nullptr;
  }

 private:
  void callIfMet() {
    if (!callback_ || !test_(condition_->Value())) return;
    conditionSubscription_.end();
    // The callback may destroy this object.
    const auto callback = std::exchange(callback_, nullptr);
    callback();
  }

  const IObservable<T>* condition_;
  std::function<bool(const T&)> test_;
  std::function<void()> callback_;
  base::Subscription conditionSubscription_;
};

class OneShotCallbackWhenTrue : public OneShotCallbackWhenAssigned<bool> {
 public:
  OneShotCallbackWhenTrue(const IObservable<bool>& condition, std::function<void()> callback)
      : OneShotCallbackWhenAssigned(
            condition, [](bool value) { return value; }, std::move(callback)) {}
};

}  // namespace game
