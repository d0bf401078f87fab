/*
 * A listener holds one slot per source, with the observable found last and the subscription to it.
 * A change first rebinds the slots and then calls OnSourceChanged, so subclasses see the current
 * sources. DataFlowAndExpression reduces its sources to one bool, and WhenAll attaches a one-shot
 * callback to that.
 */
#include "game/forms/data_flow.h"

#include <algorithm>

namespace game {

DataFlowListenerBase::DataFlowListenerBase(DataFlowSources sources) {
  for (DataFlowSource& source : sources) {
    if (!source.changes() && !source.now()) {
      throw base::NoObject(
          "One or more of the data sources is null.  You may need to use the constructor that uses "
          "Func<INotifyChanged> instead.");
    }
    slots_.push_back({std::move(source)});
  }
  RebindListeners();
}

void DataFlowListenerBase::RebindListeners() {
  for (Slot& slot : slots_) {
    // A fixed source is bound once, in the constructor; function sources are asked again on each
    // call.
    if (slot.source && !slot.from.changes()) continue;
    const INotifyOnChanged* source = slot.from.now();
    // A new source may have the address of a destroyed one, so also check that the subscription is live.
    if (source == slot.source && (!source || slot.changes.live())) continue;
    slot.changes.end();
    slot.source = source;
    if (!source) continue;
    slot.changes = source->Changed.on([this] {
      RebindListeners();
      OnSourceChanged();
    });
  }
}

void DataFlowListenerBase::Dispose() {
  for (Slot& slot : slots_) slot.changes.end();
}

bool DataFlowListenerBase::FoundNothing() const {
  // Without sources this is false, so a DataFlowFunc with an empty list is accepted.
  return !slots_.empty() && std::all_of(slots_.begin(), slots_.end(), [](const Slot& slot) { return !slot.source; });
}

bool DataFlowListenerBase::EachSource(const std::function<bool(const INotifyOnChanged*)>& visit) const {
  return std::all_of(slots_.begin(), slots_.end(), [&](const Slot& slot) { return visit(slot.source); });
}

DataFlowAction::DataFlowAction(std::function<void()> action, bool runNow, DataFlowSources sources)
    : DataFlowListenerBase(std::move(sources)),
      action_(std::make_shared<const std::function<void()>>(std::move(action))) {
  if (runNow) (*action_)();
}

void DataFlowAction::OnSourceChanged() {
  // This copy, not the member, keeps the function alive to the end of the call.
  const auto action = action_;
  (*action)();
}

DataFlowAndExpression::DataFlowAndExpression(DataFlowSources sources) : DataFlowFunc(std::move(sources)) {
  // The base constructor used here has no FoundNothing check, so function sources that all return
  // null give false instead of throwing.
  SetExpression([this] {
    return EachSource([](const INotifyOnChanged* source) {
      if (!source) return false;
      const auto* truth = dynamic_cast<const IObservable<bool>*>(source);
      return !truth || truth->Value();
    });
  });
}

WhenAll& WhenAll::Call(std::function<void()> callback) {
  if (oneShot_) {
    throw base::BadOperation(
        "You can't chain together multiple 'Call's.  Just call them from the single function you provide here.");
  }
  // Creating the one-shot can run the callback, which may destroy this WhenAll; oneShot_ is then
  // gone and must not be assigned.
  const Survival::Watch watch(survival_);
  auto oneShot = std::make_unique<OneShotCallbackWhenTrue>(expression_, std::move(callback));
  if (!watch.IsGone()) oneShot_ = std::move(oneShot);
  return *this;
}

void WhenAll::Dispose() {
  expression_.Dispose();
  if (oneShot_) oneShot_->Dispose();
}

}  // namespace game
