/*
 * Ids from one counter identify running events and flows, which wait in two maps ordered by age
 * until their owner ends them or the heartbeat gives them up. A finished measurement is then
 * summed under its key and announced through a hook. Reports have no timer: adding a measurement
 * checks the throttle of its kind and, when that is due, sends the figures of all keys through the
 * shared performance log. Since such sends may be measured as well, adding can be entered again
 * while a report is running. BeginProcessing must come first, as it sets the throttles and lets
 * measurements in.
 */
#include "sdk/services/analytics/telemetry.h"

#include <cmath>

#include "sdk/core/time_util.h"

namespace sdk::analytics {

using TelemetryLog = Log<Telemetry>;

// ---- running measurements ----

uint32_t Telemetry::begin(OpenWork& open, size_t limit, const std::string& name, const std::string& userData) {
  // The address of the map tells the kind of work, so callers must pass one of the two members,
  // not a copy.
  const bool isEvent = &open == &openEvents_;
  const char* operation = isEvent ? "BeginRecordedEvent" : "BeginCodeFlow";
  const bool isAllowed =
      checkRunning(operation) &&
      Preconditions::NotNullOrEmpty(name, "{0} can't be null or empty.", isEvent ? "EventName" : "CodeFlowName") &&
      Preconditions::True(open.size() < limit, "The {0} of {1} has been reached",
                          isEvent ? "TelemetryRecordEventLimit" : "TelemetryCodeFlowLimit", limit);
  if (!isAllowed) return 0;
  TelemetryLog::Trace("Analytics Telemetry: {0}('{1}')", operation, name);
  // Events and flows share this counter. After 4294967295 it wraps to 0, which means refused, and
  // so moves on to 1.
  if (++lastId_ == 0) ++lastId_;
  open[lastId_] = {{Phase, UserData, name, userData}, base::steadyNow(), {}};
  return lastId_;
}

uint32_t Telemetry::BeginRecordedEvent(const std::string& name, const std::string& userData) {
  return begin(openEvents_, settings_->TelemetryRecordEventLimit, name, userData);
}
uint32_t Telemetry::BeginCodeFlow(const std::string& name, const std::string& userData) {
  return begin(openFlows_, settings_->TelemetryCodeFlowLimit, name, userData);
}

// Without the time in the background. A measurement that started there only loses the time since its start.
base::TimeSpan Telemetry::durationOf(const Open& event, base::TimeSpan now) const {
  // Begun at 100 s, paused at 130 s, asked at 150 s while still paused: 20 s are away, so the
  // duration is 30 s. Pauses that have ended are already in `backgroundTime`.
  const base::TimeSpan timeAway = pausedAt_ ? now - std::max(*pausedAt_, event.begunAt) : base::TimeSpan();
  return now - event.begunAt - event.backgroundTime - timeAway;
}

bool Telemetry::checkRunning(const char* operation) const {
  return static_cast<bool>(Preconditions::True(IsActive, "{0}() has been called before OnAppStarted().", operation));
}

bool Telemetry::EndRecordedEvent(uint32_t id) {
  if (!checkRunning("EndRecordedEvent")) return false;
  const auto found = openEvents_.find(id);
  if (!Preconditions::True(found != openEvents_.end(), "Analytics Telemetry: EndRecordedEvent('unknown')"))
    return false;
  // A copy, because erasing destroys the entry that the key is still needed from.
  const Open event = found->second;
  TelemetryLog::Trace("Analytics Telemetry: {0}('{1}')", "EndRecordedEvent", event.key.name);
  openEvents_.erase(found);
  const base::TimeSpan duration = durationOf(event, base::steadyNow());
  add(event.key, duration.totalSeconds() * 1000);
  raiseHook(event.key, duration);
  return true;
}

// Nothing was open here, so the duration counts as given, without any deduction for the
// background, and the key takes the current phase.
bool Telemetry::OnRecordedEvent(const std::string& name, const std::string& userData, base::TimeSpan duration) {
  if (!checkRunning("OnRecordedEvent")) return false;
  const Key key{Phase, UserData, name, userData};
  add(key, duration.totalSeconds() * 1000);
  raiseHook(key, duration);
  return true;
}

void Telemetry::raiseHook(const Key& key, base::TimeSpan duration) {
  Hooks::Raise("RecordedEvent", hooks_.RecordedEvent,
               RecordedEvent{key.phase, key.userData, key.name, key.ownUserData, duration, false});
}
// Listeners get this through the same hook as ended events. The empty duration and the final
// `true` mark it as given up.
void Telemetry::raiseDiscarded(const Key& key) {
  Hooks::Raise("DiscardedRecordedEvent", hooks_.RecordedEvent,
               RecordedEvent{key.phase, key.userData, key.name, key.ownUserData, {}, true});
}
void Telemetry::raiseHook(const Key& key, CodeFlowState state, const std::string& info) {
  Hooks::Raise(state == CodeFlowState::Missing ? "MissingCodeFlow" : "CodeFlow", hooks_.CodeFlow,
               CodeFlow{key.phase, key.userData, key.name, key.ownUserData, state, info});
}

bool Telemetry::end(uint32_t id, CodeFlowState state, const std::string& info) {
  const char* operation = state == CodeFlowState::Success ? "EndCodeFlowWithSuccess" : "EndCodeFlowWithFailure";
  if (!checkRunning(operation)) return false;
  const auto found = openFlows_.find(id);
  if (found == openFlows_.end()) {
    // Only information, because a slow flow may have been counted as missing by the heartbeat
    // before its owner ended it.
    TelemetryLog::Info("Analytics Telemetry: {0}('unknown') was already removed", operation);
    return false;
  }
  const Key flow = found->second.key;
  TelemetryLog::Trace("Analytics Telemetry: {0}('{1}')", operation, flow.name);
  openFlows_.erase(found);
  add(flow, state, info, Sending::Allowed);
  raiseHook(flow, state, info);
  return true;
}

Task<> Telemetry::follow(Task<base::OptText> outcome, uint32_t flow, uint32_t event) {
  const base::OptText failure = co_await base::within(life_, outcome);
  // The app may have ended while the task ran. Ending the measurements would then only log failed
  // preconditions.
  if (!IsActive) co_return;
  // An empty failure text would be refused by EndCodeFlowWithFailure, and the flow would stay open
  // until it counted as missing.
  if (failure)
    EndCodeFlowWithFailure(flow, failure->empty() ? "unknown" : *failure);
  else
    EndCodeFlowWithSuccess(flow, "success");
  if (openEvents_.contains(event)) EndRecordedEvent(event);  // else it was given up long ago
}

void Telemetry::MeasureSends(LogServiceBase& log) {
  // The user data is read through `this` at each send, so a later change of LogServiceUserData
  // applies to the sends that follow.
  const auto measure = [this](const auto& send) {
    Measure(std::string(send.MethodName), send.LogTask, LogServiceUserData);
  };
  sendSubscriptions_ += log.BeginLog.on(measure);
  sendSubscriptions_ += log.BeginLogBatch.on(measure);
}

void Telemetry::BeginProcessing() {
  // A limiter of 1 makes the first reports due one plain interval from now.
  eventThrottle_ = flowThrottle_ = {TimeUtil::CurrentDateTime(), 1};
  IsActive = true;
}

void Telemetry::OnHeartBeat() {
  const base::TimeSpan now = base::steadyNow();
  if (now - lastHeartBeatAt_ < settings_->TelemetryHeartBeatPeriod) return;
  lastHeartBeatAt_ = now;
  // An event begun earlier has at least as much foreground time as a later one, so checking the
  // front is enough and the loop can stop at the first that is young enough.
  while (!openEvents_.empty() && durationOf(openEvents_.begin()->second, now) >= settings_->DiscardRecordedEvent) {
    const Key event = openEvents_.begin()->second.key;
    openEvents_.erase(openEvents_.begin());
    TelemetryLog::Warn("Recorded event '{0}' was begun but not ended after {1} seconds. Presumed leaking. Discarding.",
                       event.name, settings_->DiscardRecordedEvent.totalSeconds());
    raiseDiscarded(event);
  }
  // Unlike events, flows are judged by the full time since their start, time in the background
  // included.
  const auto missing = [&] {
    return !openFlows_.empty() && openFlows_.begin()->second.begunAt + settings_->MissingCodeFlow <= now;
  };
  while (missing()) {
    const Key flow = openFlows_.begin()->second.key;
    openFlows_.erase(openFlows_.begin());
    TelemetryLog::Warn("Code flow '{0}' was begun but not ended after {1} seconds. State will be marked as missing.",
                       flow.name, settings_->MissingCodeFlow.totalSeconds());
    // If three flows are missing, the first two are only counted and the third may trigger the
    // report, so one report covers them together.
    add(flow, CodeFlowState::Missing, "", missing() ? Sending::Postponed : Sending::Allowed);
    raiseHook(flow, CodeFlowState::Missing, "");
  }
}

void Telemetry::OnAppPaused(base::TimeSpan ago) { pausedAt_ = base::steadyNow() - ago; }
void Telemetry::OnAppResumed() {
  // Clearing the start of the pause makes a second resume in a row do nothing, so no pause is
  // deducted twice.
  const auto pausedAt = std::exchange(pausedAt_, std::nullopt);
  if (!pausedAt) return;
  const base::TimeSpan now = base::steadyNow();
  // With a pause from 130 s to 150 s, an event begun at 100 s gets 20 s added, one begun at 140 s
  // only 10 s.
  for (auto& [id, event] : openEvents_)
    event.backgroundTime = event.backgroundTime + (now - std::max(*pausedAt, event.begunAt));
}

// ---- sums ----

bool Telemetry::Throttle::beginIntervalIfDue(base::TimeSpan interval, double multiplier) {
  const base::Date now = TimeUtil::CurrentDateTime();
  // With an interval of 60 s and a multiplier of 2, reports are due after 60 s, then after another
  // 120 s, then 240 s. A multiplier of 1 keeps them even.
  if (static_cast<double>((now - sentAt).ticks) < static_cast<double>(interval.ticks) * limiter) return false;
  limiter *= multiplier;
  sentAt = now;
  return true;
}

// The bucket limits grow by a constant factor.
size_t Telemetry::bucketOf(double milliseconds) const {
  // With a base of 1.5, 100 ms gives ln 100 / ln 1.5 = 11.4, so bucket 11. Values below 1 ms share
  // bucket 0 and those above the limit share the last. A base of 1 or less has no usable logarithm
  // here, so everything goes into a single bucket.
  const double limit = settings_->MaxRecordedEventTime.totalSeconds() * 1000;
  const double clamped = std::min(std::max(milliseconds, 1.0), std::max(limit, 1.0));
  return settings_->RecordedEventTimePowerBase <= 1
             ? 0
             : static_cast<size_t>(std::log(clamped) / std::log(settings_->RecordedEventTimePowerBase));
}

void Telemetry::add(const Key& key, double milliseconds) {
  const size_t limit = settings_->TelemetryRecordEventLimit;
  // A single infinite or NaN value would spoil the total of its bucket.
  if (!std::isfinite(milliseconds) ||
      !Preconditions::True(samples_.size() < limit, "The TelemetryRecordEventLimit of {0} has been reached", limit))
    return;
  Samples& samples = samples_[key];
  if (samples.buckets.empty()) {
    // The largest double is clamped to the limit and so yields the last index. For 60 s and a base
    // of 1.5 that is 27, hence 28 buckets.
    const size_t buckets = bucketOf(std::numeric_limits<double>::max()) + 1;
    samples.buckets.resize(buckets);
    samples.totals.resize(buckets);
  }
  samples.longest = std::max(samples.longest, milliseconds);
  const size_t index = bucketOf(milliseconds);
  // A full counter would wrap to 0. Halving all buckets and totals roughly keeps their
  // proportions, and with them the average and the percentiles.
  if (samples.buckets[index] == std::numeric_limits<uint16_t>::max()) {
    for (uint16_t& count : samples.buckets) count /= 2;
    for (float& total : samples.totals) total /= 2;
  }
  ++samples.buckets[index];
  samples.totals[index] += static_cast<float>(milliseconds);
  if (!eventThrottle_.beginIntervalIfDue(settings_->SendRecordedEventEvery,
                                         settings_->SentRecordedEventLimiterMultiplier))
    return;
  // Sending a report is measured, too, so the samples must be complete before that.
  for (auto& [sampledKey, current] : samples_) {
    // The entry stays in the map with its vectors at full size. Keys that a nested call inserts do
    // not disturb this loop, since iterators of std::map stay valid.
    Samples reported = current;
    std::fill(current.buckets.begin(), current.buckets.end(), uint16_t{0});
    std::fill(current.totals.begin(), current.totals.end(), 0.0f);
    current.longest = 0;
    report(sampledKey, reported);
  }
}

void Telemetry::report(const Key& key, Samples& samples) {
  int64_t count = 0;
  double sum = 0;
  for (size_t i = 0; i < samples.buckets.size(); ++i) {
    count += samples.buckets[i];
    sum += static_cast<double>(samples.totals[i]);
  }
  // Keys without new samples since the last report are still in the map; this skips them and
  // avoids a division by zero.
  if (count == 0) return;
  // With bucket counts 3, 5 and 2, p50 has rank 10 * 50 / 100 = 5. The running count goes 3, then
  // 8, so the second bucket answers. An empty bucket cannot answer, as it does not raise the
  // count.
  const auto atRank = [&](int64_t rank) {  // counted from 0; the average of its bucket
    int64_t before = 0;
    for (size_t i = 0; i < samples.buckets.size(); ++i) {
      before += samples.buckets[i];
      if (rank < before) return static_cast<double>(samples.totals[i]) / samples.buckets[i];
    }
    return 0.0;
  };
  std::vector<Figure> figures;
  const auto addFigure = [&](const std::string& name, double value) {
    figures.push_back({"event_" + key.name + "_" + name, value, key.levels(name, count)});
  };
  addFigure("average", std::trunc(sum / static_cast<double>(count)));
  for (const int percent : {50, 90, 95, 99}) addFigure("p" + std::to_string(percent), atRank(count * percent / 100));
  // The longest time is kept outside the buckets, so it is exact to the millisecond even above the
  // limit.
  addFigure("p100", std::floor(samples.longest + 0.5));
  send(key, "event", count, figures);
}

// Counts use the phase at the start of the measurement; the log uses the current phase for all.
track::Taxonomy Telemetry::Key::levels(const std::string& figure, int64_t samples) const {
  return {name, PhaseText(phase, userData), figure, std::to_string(samples),
          ownUserData.empty() ? std::nullopt : base::OptText(ownUserData)};
}
void Telemetry::send(const Key& key, const char* counter, int64_t samples, const std::vector<Figure>& figures) {
  log_.Phase = PhaseText(Phase, UserData) + (key.ownUserData.empty() ? "" : "-" + key.ownUserData);
  // A failure ends here so that the loop over the remaining keys goes on.
  try {
    log_.LogPerformance(counter, samples, figures);
  } catch (...) {
    TelemetryLog::Error(std::current_exception(), "Writing the log has failed.");
  }
}

void Telemetry::add(const Key& key, CodeFlowState state, const std::string& info, Sending sending) {
  const size_t limit = settings_->TelemetryCodeFlowLimit;
  if (!Preconditions::True(outcomes_.size() < limit, "The TelemetryCodeFlowLimit of {0} has been reached", limit))
    return;
  ++outcomes_[key][base::nameOf(state) + "_" + info];
  // Postponed has to be tested first, because asking the throttle already starts a new interval
  // when one is due.
  if (sending == Sending::Postponed ||
      !flowThrottle_.beginIntervalIfDue(settings_->SendCodeFlowEvery, settings_->SentCodeFlowLimiterMultiplier))
    return;
  // The map is emptied before the first report, so flows that end during the sends are counted for
  // the next one.
  for (const auto& [countedKey, outcomes] : std::exchange(outcomes_, {})) report(countedKey, outcomes);
}

void Telemetry::report(const Key& key, const Outcomes& outcomes) {
  int64_t total = 0;
  // Each figure carries this total, so that the share of its outcome can be worked out.
  for (const auto& [outcome, count] : outcomes) total += count;
  std::vector<Figure> figures;
  for (const auto& [outcome, count] : outcomes) {
    // "Missing_" loses its last character and parses as a state, so its label is "Missing".
    // "Success_success" becomes "Success_succes", which is no state, and keeps its full text.
    const std::string state = outcome.substr(0, outcome.size() - 1);
    const std::string& label = base::parseName<CodeFlowState>(state) ? state : outcome;  // without further information
    figures.push_back({"codeFlow_" + key.name + "_" + outcome, static_cast<double>(count), key.levels(label, total)});
  }
  send(key, "code_flow", total, figures);
}

}  // namespace sdk::analytics
