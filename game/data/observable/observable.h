// A value that raises events when it changes, at once and on the thread of the change:
//
//   Observable<int32_t> coins{5};
//   base::Subscription seen = coins.Changed.on([&] { show(coins.Value()); });
//   coins.SetValue(6);
//
// The value is stored before the handlers run. An exception from a handler reaches the code that set the value.
// Handlers may set the value again, subscribe, unsubscribe and destroy the observable.
#pragma once

#include <string>
#include <utility>

#include "base/data/event.h"
#include "base/data/type.h"
#include "game/data/observable/same_value.h"
#include "game/data/observable/survival.h"

namespace game {

class INotifyOnChanged {
 public:
  // Mutable, so that code with constant data can subscribe, too.
  mutable base::Event<> Changed;

 protected:
  INotifyOnChanged() = default;
  INotifyOnChanged(const INotifyOnChanged&) = default;
  INotifyOnChanged& operator=(const INotifyOnChanged&) = default;
  virtual ~INotifyOnChanged() = default;
};

template <class T>
class IObservable : public INotifyOnChanged {
 public:
  virtual const T& Value() const = 0;
};

// "null" for absent texts, objects and values.
template <class T>
std::string ObservedText(const T& value) {
  if constexpr (
      requires { value == nullptr; } || requires { value.has_value(); }) {
    if (!value) return "null";
  }
  const base::Type& type = base::typeOf<T>();
  return type.text ? type.text(&value) : std::string(type.name);
}

template <class T, class Same = SameValue>
class Observable final : public IObservable<T> {
 public:
  struct ModifiedEventArgs {
    T OldValue;
    T NewValue;
  };

  Observable() = default;
  explicit Observable(T initialValue) : value_(std::move(initialValue)) {}
  // A copy holds the same value and has no subscribers; an assignment is a change like any other.
  Observable(const Observable&) = default;
  Observable& operator=(const Observable& other) {
    SetValue(other.value_);
    return *this;
  }

  mutable base::Event<const ModifiedEventArgs&> ChangedValue;  // raised after Changed

  const T& Value() const override { return value_; }
  void SetValue(T value) {
    if (Same()(value_, value)) return;
    if (this->Changed.empty() && ChangedValue.empty()) {
      value_ = std::move(value);
      return;
    }
    announce(std::move(value));
  }

 private:
  void announce(T value) {
    const ModifiedEventArgs change{std::exchange(value_, value), std::move(value)};
    const Survival::Watch watch(survival_);
    this->Changed.raise();
    if (!watch.IsGone()) ChangedValue.raise(change);
  }

  T value_{};
  [[no_unique_address]] Survival survival_;
};

template <class T>
std::string toText(const IObservable<T>& observable) {
  return ObservedText(observable.Value());
}

}  // namespace game
