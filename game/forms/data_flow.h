// Work that follows from observables: an action that runs again, a value that is computed anew, a callback that waits
// for conditions. All of it happens inside the change that causes it.
//
// Sources are either fixed, and then outlive the listener, or found by functions that are asked again at every change,
// so that a source which was exchanged meanwhile is listened to.
#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <vector>

#include "game/data/observable/observable.h"
#include "game/data/observable/one_shot.h"

namespace game {

// An observable, or a function that finds one or none.
class DataFlowSource {
 public:
  DataFlowSource(const INotifyOnChanged* fixed) : fixed_(fixed) {}
  template <class Find>
  requires std::is_invocable_r_v<const INotifyOnChanged*, Find> DataFlowSource(Find find) : find_(std::move(find)) {}

  bool changes() const { return static_cast<bool>(find_); }
  const INotifyOnChanged* now() const { return find_ ? find_() : fixed_; }

 private:
  const INotifyOnChanged* fixed_ = nullptr;
  std::function<const INotifyOnChanged*()> find_;
};
using DataFlowSources = std::vector<DataFlowSource>;

class DataFlowListenerBase {
 public:
  DataFlowListenerBase(const DataFlowListenerBase&) = delete;
  DataFlowListenerBase& operator=(const DataFlowListenerBase&) = delete;
  void Dispose();  // detaches for good

 protected:
  explicit DataFlowListenerBase(DataFlowSources sources);  // throws NoObject when a fixed one is none
  virtual ~DataFlowListenerBase() = default;

  virtual void OnSourceChanged() = 0;
  bool FoundNothing() const;  // there are functions, and none finds a source
  // Goes through the present sources, none included, while `visit` says yes. True when it never said no.
  bool EachSource(const std::function<bool(const INotifyOnChanged*)>& visit) const;

 private:
  struct Slot {
    DataFlowSource from;
    const INotifyOnChanged* source = nullptr;
    base::Subscription changes;
  };
  void RebindListeners();

  std::vector<Slot> slots_;
};

class DataFlowAction final : public DataFlowListenerBase {
 public:
  DataFlowAction(std::function<void()> action, bool runNow, DataFlowSources sources);

 private:
  void OnSourceChanged() override;
  std::shared_ptr<const std::function<void()>> action_;  // it may destroy its owner while it runs
};

template <class T>
class DataFlowFunc : public IObservable<T>, public DataFlowListenerBase {
 public:
  using Comparer = std::function<bool(const T& fresh, const T& held)>;

  DataFlowFunc(std::function<T()> expression, DataFlowSources sources, Comparer comparer = SameValue())
      : DataFlowListenerBase(std::move(sources)), expression_(std::move(expression)), comparer_(std::move(comparer)) {
    if (FoundNothing()) {
      throw base::BadArgument("At least one source function must evaluate to non-null. Parameter name: sourceFuncs");
    }
    Evaluate();
  }

  const T& Value() const override { return value_; }

 protected:
  // For classes that set their expression once they are built.
  explicit DataFlowFunc(DataFlowSources sources) : DataFlowListenerBase(std::move(sources)), comparer_(SameValue()) {}
  void SetExpression(std::function<T()> expression) {
    expression_ = std::move(expression);
    Evaluate();
  }

  void OnSourceChanged() final { Evaluate(); }
  void Evaluate() {
    T fresh = expression_();
    if (comparer_(fresh, value_)) return;
    value_ = std::move(fresh);
    this->Changed.raise();
  }

 private:
  std::function<T()> expression_;
  Comparer comparer_;
  T value_{};
};

// True while every source is true; without sources true. A source that a function does not find counts as false,
// one that holds no truth value is passed over.
class DataFlowAndExpression final : public DataFlowFunc<bool> {
 public:
  explicit DataFlowAndExpression(DataFlowSources sources);
};

// Runs one callback once all sources are true:  WhenAll ready({&loaded, &loggedIn});  ready.Call([&] { start(); });
class WhenAll {
 public:
  explicit WhenAll(DataFlowSources sources) : expression_(std::move(sources)) {}

  WhenAll& Call(std::function<void()> callback);  // once only
  void Dispose();

 private:
  DataFlowAndExpression expression_;
  std::unique_ptr<OneShotCallbackWhenTrue> oneShot_;
  Survival survival_;
};

}  // namespace game
