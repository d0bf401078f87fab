/*
 * Lets callers follow the members of a model by name and tells them of changes. OnProperty files a
 * callback under a name; direct, delayed, collective and polled notifications all end in
 * NotifyPropertyChanged, which raises the callbacks for that name and then PropertyChanged.
 * Members given to observe are read by one routine per frequency in use. These routines share
 * pollingId_: raising it makes them end, and startPolling begins new ones for the new number.
 */
#include "game/ui/binding/view_model.h"

#include "engine/scene/faults.h"
#include "engine/scene/object.h"
#include "engine/scene/safely.h"

namespace game {

using base::Any;
using engine::Ref;

void ViewModelBase::Initialize(ViewModelBase* parent, std::span<const Any>) {
  if (gone()) return;
  isInitialized_ = true;
  parent_ = parent;
  // An inactive model is left to onEnabled, which starts polling too.
  if (active()) startPolling();
}

// Null if the class lists this property.
static std::exception_ptr missingPropertyError(const ViewModelBase& model, std::string_view name) {
  const base::Record* record = model.type().record;
  // A class without a record has nothing to check against, so no error is made for it either.
  if (!record || record->find(name)) return nullptr;
  return std::make_exception_ptr(base::NotFound("There is no such property."));
}

base::Subscription ViewModelBase::OnProperty(std::string_view name, std::function<void()> call) {
  if (const auto error = missingPropertyError(*this, name)) report(name, error);
  // An unlisted name still gets its entry, so later notifications find it and do not report the
  // name again.
  return followers_[std::string(name)].on(engine::safely(std::move(call)));
}

void ViewModelBase::report(std::string_view member, std::exception_ptr error) const {
  engine::reportFault(std::string(type().name) + "." + std::string(member), std::move(error));
}

void ViewModelBase::reportModels(std::span<const Any> models,
                                 std::initializer_list<const base::Type*> expectedTypes) const {
  std::string given, expected;
  for (const Any& model : models) given.append(given.empty() ? "" : ", ").append(model.type().name);
  for (const base::Type* type : expectedTypes) expected.append(expected.empty() ? "" : ", ").append(type->name);
  report("Initialize", std::make_exception_ptr(base::WrongType("Expected " + expected + ", found " + given + ".")));
}

void ViewModelBase::NotifyPropertyChanged(std::string_view name) {
  const auto failed = [&](std::exception_ptr error, const auto&) { report(name, std::move(error)); };
  if (const auto found = followers_.find(name); found != followers_.end()) {
    found->second.raiseGuarded(failed);
  } else if (const auto error = missingPropertyError(*this, name)) {
    report(name, error);
  }
  if (!PropertyChanged.empty()) PropertyChanged.raiseGuarded(failed, name);
}

engine::Routine ViewModelBase::notifyAfterDelay(Ref<ViewModelBase> model, std::string name, float delay) {
  // The model may be destroyed during the wait, hence the check after it. The name is held as a
  // string because the caller's view may have ended by then.
  co_yield engine::Seconds{delay};
  if (model) model->NotifyPropertyChanged(name);
}

void ViewModelBase::NotifyPropertyChanged(std::string_view name, float delay) {
  start(notifyAfterDelay(this, std::string(name), delay));
}

void ViewModelBase::NotifyAllPropertiesChanged() {
  const base::Record* record = type().record;
  if (!record) return;
  for (const base::Record::Member& member : record->members) {
    if (member.entry->kind != base::Entry::Kind::Call) NotifyPropertyChanged(member.entry->name);
  }
}

void ViewModelBase::onDestroyed() {
  ++pollingId_;
  OnDestroyed.raise();
}

// ---- members that are polled ---------------------------------------------------------------------------------------

void ViewModelBase::observe(std::string_view name, ObserveFrequency frequency, bool isAlwaysNew) {
  // Starts nothing itself: if polling already runs, a frequency not yet in use gets its routine
  // only at the next start.
  observed_.push_back({std::string(name), frequency, isAlwaysNew, {}});
}

void ViewModelBase::setObserving(bool isObserving) {
  isObserving_ = isObserving;
  if (isObserving) {
    startPolling();
  } else {
    ++pollingId_;
  }
}

void ViewModelBase::startPolling() {
  // Initialize and onEnabled may both get here. The first start sets startedPollingId_ from -1 to
  // 0, a second call sees 0 twice and returns, and disabling raises pollingId_ to 1 so that
  // enabling starts anew.
  if (startedPollingId_ == pollingId_ || !isObserving_ || observed_.empty()) return;
  startedPollingId_ = pollingId_;
  constexpr std::pair<ObserveFrequency, double> kPeriods[] = {
      {ObserveFrequency::Frame, 0.1}, {ObserveFrequency::Second, 0.99}, {ObserveFrequency::Minute, 60}};
  for (const auto& [frequency, seconds] : kPeriods) {
    const auto hasFrequency = [often = frequency](const Observed& observed) { return observed.frequency == often; };
    if (std::any_of(observed_.begin(), observed_.end(), hasFrequency))
      start(poll(this, pollingId_, frequency, seconds));
  }
}

// One member per frame: reading many at once would be noticeable.
engine::Routine ViewModelBase::poll(Ref<ViewModelBase> model, int id, ObserveFrequency frequency, double seconds) {
  while (model && model->pollingId_ == id) {
    co_yield engine::Seconds{seconds};
    // Uses an index and checks the model each time, because members may be added or the model
    // destroyed while the routine waits for a frame.
    for (size_t i = 0; model && i < model->observed_.size(); ++i) {
      if (model->observed_[i].frequency != frequency) continue;
      const base::Record::Member* member = model->type().record->find(model->observed_[i].name);
      const Any now = member ? member->get(model->type().recordAddress(*model)) : Any();
      // The last value starts empty, so the first reading that differs from an empty value
      // notifies as well.
      if (model->observed_[i].isAlwaysNew || !(now == model->observed_[i].last)) {
        model->observed_[i].last = now;
        model->NotifyPropertyChanged(model->observed_[i].name);
      }
      co_yield engine::NextFrame{};
    }
  }
}

}  // namespace game
