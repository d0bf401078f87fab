// Forwards to another observable, which can be replaced without subscribing again.
#pragma once

#include "game/data/observable/observable.h"

namespace game {

template <class T>
class ObservableRef final : public IObservable<T> {
 public:
  ObservableRef() = default;
  ObservableRef(const ObservableRef&) = delete;
  ObservableRef& operator=(const ObservableRef&) = delete;

  const IObservable<T>* Observable() const { return observable_; }

  // Raises `Changed` each time, even if the same observable or null is set again. The observable must outlive this
  // reference to it.
  void SetObservable(const IObservable<T>* observable) {
    observable_ = observable;
    forwarding_ = observable ? observable->Changed.on([this] { this->Changed.raise(); }) : base::Subscription();
    this->Changed.raise();
  }

  // Without an observable, the type's default value.
  const T& Value() const override {
    static const T none{};
    return observable_ ? observable_->Value() : none;
  }
  const T* TryGetValue() const { return observable_ ? &observable_->Value() : nullptr; }

  // Releases the observable and raises `Changed` one last time.
  void Dispose() {
    if (std::exchange(disposed_, true)) return;
    SetObservable(nullptr);
  }

 private:
  const IObservable<T>* observable_ = nullptr;
  base::Subscription forwarding_;
  bool disposed_ = false;
};

template <class T>
std::string toText(const ObservableRef<T>& reference) {
  const T* value = reference.TryGetValue();
  return value ? ObservedText(*value) : "null";
}

}  // namespace game
