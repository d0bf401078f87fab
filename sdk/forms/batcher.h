// The batcher with its simpler callbacks.
#pragma once

#include "sdk/tasks/batcher.h"

namespace sdk::forms {

// Its callback gets the result of the batch.
template <class TJob>
using RunJobRetryTypeDelegate = typename sdk::Batcher<TJob>::RunJob;
// Its callback gets whether the batch must be retried.
template <class TJob>
using RunJobRetryDelegate = std::function<void(const std::vector<TJob>& jobs, std::function<void(bool)> callback)>;
// Its callback only signals the end.
template <class TJob>
using RunJobDelegate = std::function<void(const std::vector<TJob>& jobs, std::function<void()> callback)>;

template <class TJob>
class Batcher : public sdk::Batcher<TJob> {
 public:
  using Jobs = typename sdk::Batcher<TJob>::Jobs;
  using Done = typename sdk::Batcher<TJob>::Done;
  using sdk::Batcher<TJob>::Batcher;

  Batcher(std::shared_ptr<IHeartBeat> heartBeat, RunJobRetryDelegate<TJob> runJob,
          std::shared_ptr<BatcherSettings> settings = nullptr)
      : sdk::Batcher<TJob>(std::move(heartBeat), withRetry(std::move(runJob)), std::move(settings)) {}
  Batcher(std::shared_ptr<IHeartBeat> heartBeat, RunJobDelegate<TJob> runJob,
          std::shared_ptr<BatcherSettings> settings = nullptr)
      : sdk::Batcher<TJob>(std::move(heartBeat), withoutRetry(std::move(runJob)), std::move(settings)) {}

  // The limits; 0 once it is disposed.
  int MaxQueuedJobs() const { return limit(&BatcherSettings::MaxQueuedJobs); }
  int MaxConcurrentBatches() const { return limit(&BatcherSettings::MaxConcurrentBatches); }
  int MaxBatchSize() const { return limit(&BatcherSettings::MaxBatchSize); }
  int MaxRetries() const { return limit(&BatcherSettings::MaxRetries); }
  base::TimeSpan IntervalTimeSpan() const { return limit(&BatcherSettings::IntervalTimeSpan); }

  // A range that takes one batch after the other from the queue. The caller is then responsible for the jobs.
  auto DrainBatches() {
    struct Walk {
      struct End {};
      struct Iterator {
        Batcher* batcher;
        Jobs jobs;
        const Jobs& operator*() const { return jobs; }
        Iterator& operator++() {
          jobs = batcher->DrainBatch();
          return *this;
        }
        bool operator==(End) const { return jobs.empty(); }
      };
      Batcher* batcher;
      Iterator begin() const { return {batcher, batcher->DrainBatch()}; }
      End end() const { return {}; }
    };
    return Walk{this};
  }

 private:
  template <class V>
  V limit(V BatcherSettings::*place) const {
    return this->usable() ? this->Settings().*place : V();
  }
  static typename sdk::Batcher<TJob>::RunJob withRetry(RunJobRetryDelegate<TJob> runJob) {
    if (!runJob) return nullptr;
    return [runJob = std::move(runJob)](const Jobs& jobs, Done done) {
      runJob(jobs, [done = std::move(done)](bool again) {
        done(again ? BatchRetryType::CountedRetry : BatchRetryType::None);
      });
    };
  }
  static typename sdk::Batcher<TJob>::RunJob withoutRetry(RunJobDelegate<TJob> runJob) {
    if (!runJob) return nullptr;
    return [runJob = std::move(runJob)](const Jobs& jobs, Done done) {
      runJob(jobs, [done = std::move(done)] { done(BatchRetryType::None); });
    };
  }
};

}  // namespace sdk::forms
