// Measures the program's own tasks: code flows that succeed, fail or never end, and durations. They are collected and
// reported as sums and percentiles, at growing intervals.
//
//   co_return co_await telemetry.Measure("load the map", loading);
//
// An id of 0 means that the measurement was refused; ending it only writes to the log.
#pragma once

#include "base/tasks/life.h"
#include "sdk/services/analytics/performance_log.h"

namespace sdk::analytics {

// Negative if `a` started before `b`, even if the counter has wrapped in between.
constexpr int32_t CompareAges(uint32_t a, uint32_t b) { return static_cast<int32_t>(a - b); }

class Telemetry {
 public:
  static constexpr std::string_view FullName = "Qorvane.Metrics.Analytics.AnalyticsTelemetry";
  Telemetry(SettingsPtr settings, Hooks& hooks, PerformanceLog& log)
      : settings_(std::move(settings)), hooks_(hooks), log_(log) {}

  bool IsActive = false;  // between the start of the app and its end
  // What the game is doing now; each measurement keeps the values from its start.
  GamePhase Phase = GamePhase::InGame;
  std::string UserData;
  std::string LogServiceUserData;  // of all measured sends

  uint32_t BeginRecordedEvent(const std::string& name, const std::string& userData = {});
  bool EndRecordedEvent(uint32_t id);
  bool OnRecordedEvent(const std::string& name, const std::string& userData, base::TimeSpan duration);
  uint32_t BeginCodeFlow(const std::string& name, const std::string& userData = {});
  bool EndCodeFlowWithSuccess(uint32_t id, const std::string& info) { return end(id, CodeFlowState::Success, info); }
  bool EndCodeFlowWithFailure(uint32_t id, const std::string& info) {
    return Preconditions::NotNullOrEmpty(info, "CodeFlowError can't be null or empty.") &&
           end(id, CodeFlowState::Failure, info);
  }

  // Measures both outcome and duration of any task, with a Result or without, and returns the task unchanged.
  template <class R>
  Task<R> Measure(const std::string& name, Task<R> task, const std::string& userData = {}) {
    if (IsActive)
      LogExceptions(follow(outcome(task), BeginCodeFlow(name, userData), BeginRecordedEvent(name, userData)));
    return task;
  }
  void MeasureSends(LogServiceBase& log);  // every send of the remote log, these figures included

  void BeginProcessing();
  void OnHeartBeat();                         // discards measurements that have been running for minutes
  void OnAppPaused(base::TimeSpan ago = {});  // time in the background does not count
  void OnAppResumed();

 private:
  // Measurements with equal keys are summed up.
  struct Key {
    GamePhase phase;
    std::string userData;  // of the phase
    std::string name, ownUserData;
    friend auto operator<=>(const Key&, const Key&) = default;
    track::Taxonomy levels(const std::string& figure, int64_t samples) const;
  };
  struct Open {
    Key key;
    base::TimeSpan begunAt, backgroundTime;
  };
  struct OldestFirst {
    bool operator()(uint32_t a, uint32_t b) const { return CompareAges(a, b) < 0; }
  };
  using OpenWork = std::map<uint32_t, Open, OldestFirst>;
  struct Samples {
    std::vector<uint16_t> buckets;
    std::vector<float> totals;  // one per bucket
    double longest = 0;
  };
  using Outcomes = base::OrderedMap<std::string, int64_t>;  // keyed by "Success_info"
  struct Throttle {
    base::Date sentAt;
    double limiter = 0;
    bool beginIntervalIfDue(base::TimeSpan interval, double multiplier);
  };

  template <class R>
  static Task<base::OptText> outcome(Task<R> task) {  // empty on success
    try {
      if constexpr (std::is_void_v<R>) {
        co_await task;
        co_return std::nullopt;
      } else {
        const R result = co_await task;
        if (result.IsSuccessful()) co_return std::nullopt;
        const base::Any error = static_cast<const Result<>&>(result).ErrorValue();  // no message, to limit the outcomes
        co_return error ? error.text() : std::string("unknown");
      }
    } catch (const base::Cancelled&) {
      co_return std::string("TaskCanceled");
    } catch (...) {
      co_return std::string("TaskFaulted");
    }
  }
  bool checkRunning(const char* operation) const;  // logs if it is not active
  Task<> follow(Task<base::OptText> outcome, uint32_t flow, uint32_t event);
  uint32_t begin(OpenWork& open, size_t limit, const std::string& name, const std::string& userData);
  bool end(uint32_t id, CodeFlowState state, const std::string& info);
  enum class Sending : uint8_t { Allowed, Postponed };
  void add(const Key& key, CodeFlowState state, const std::string& info, Sending sending);
  void add(const Key& key, double milliseconds);
  void raiseHook(const Key& key, base::TimeSpan duration);
  void raiseDiscarded(const Key& key);
  void raiseHook(const Key& key, CodeFlowState state, const std::string& info);
  void report(const Key& key, Samples& samples);
  void report(const Key& key, const Outcomes& outcomes);
  void send(const Key& key, const char* counter, int64_t samples, const std::vector<Figure>& figures);
  size_t bucketOf(double milliseconds) const;
  base::TimeSpan durationOf(const Open& event, base::TimeSpan now) const;

  const SettingsPtr settings_;
  Hooks& hooks_;
  PerformanceLog& log_;
  uint32_t lastId_ = 0;
  OpenWork openEvents_, openFlows_;
  std::map<Key, Samples> samples_;
  std::map<Key, Outcomes> outcomes_;
  Throttle eventThrottle_, flowThrottle_;
  base::TimeSpan lastHeartBeatAt_;
  std::optional<base::TimeSpan> pausedAt_;
  base::Subscriptions sendSubscriptions_;
  base::Life life_;
};

}  // namespace sdk::analytics
