// Reactions to observables: an action that runs again, a value that is recomputed, a callback that waits for
// conditions. All of them run synchronously, inside the change that triggers them.
//
// Sources are either fixed, and must then outlive the listener, or found by functions. These are called again at every
// change, so that a replaced source is followed.
#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <vector>

#include "game/data/observable/observable.h"
#include "game/data/observable/one_shot.h"

namespace game {

// An observable, or a function that returns one or null.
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
  void Dispose();  // unsubscribes for good

 protected:
  explicit DataFlowListenerBase(DataFlowSources sources);  // throws NoObject if a fixed source is null
  virtual ~DataFlowListenerBase() = default;

  virtual void OnSourceChanged() = 0;
  bool FoundNothing() const;  // there are function sources, and all return null
  // Calls `visit` for each current source, including null, until it returns false. True if it never did.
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
  std::shared_ptr<const std::function<void()>> action_;  // shared, as it may destroy its owner while it runs
};

template <class T>
class DataFlowFunc : public IObservable<T>, public DataFlowListenerBase {
 public:
  using Comparer = std::function<bool(const T& fresh, const T& before)>;

  DataFlowFunc(std::function<T()> expression, DataFlowSources sources, Comparer comparer = SameValue())
      : DataFlowListenerBase(std::move(sources)), expression_(std::move(expression)), comparer_(std::move(comparer)) {
    if (FoundNothing()) {
      throw base::BadArgument("At least one source function must evaluate to non-null. Parameter name: sourceFuncs");
    }
    Evaluate();
  }

  const T& Value() const override { return value_; }

 protected:
  // For subclasses that set their expression after construction.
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

// True if every source is true, or if there are none. A source that its function does not find counts as false; sources
// that are not bool are ignored.
class DataFlowAndExpression final : public DataFlowFunc<bool> {
 public:
  explicit DataFlowAndExpression(DataFlowSources sources);
};

// Runs one callback once all sources are true:  WhenAll ready({&loaded, &loggedIn});  ready.Call([&] { start(); });
class WhenAll {
 public:
  explicit WhenAll(DataFlowSources sources) : expression_(std::move(sources)) {}

  WhenAll& Call(std::function<void()> callback);  // can be called only once
  void Dispose();

 private:
  DataFlowAndExpression expression_;
  std::unique_ptr<OneShotCallbackWhenTrue> oneShot_;
  Survival survival_;
};

}  // namespace game
