// Collects jobs in a bounded queue and hands them over in batches, driven by a heartbeat. Used on one thread.
#pragma once

#include <deque>
#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "base/data/event.h"
#include "base/data/hold.h"
#include "sdk/core/preconditions.h"
#include "sdk/core/time_util.h"
#include "sdk/tasks/heart_beat.h"

namespace sdk {

// Batchers share this object and read it each time, so changes apply immediately.
struct BatcherSettings {
  explicit BatcherSettings(int maxQueuedJobs = 64000, int maxConcurrentBatches = 16, int maxBatchSize = 2000,
                           float interval = 5, int maxRetries = 3)
      : MaxQueuedJobs(maxQueuedJobs),
        MaxConcurrentBatches(maxConcurrentBatches),
        MaxBatchSize(maxBatchSize),
        IntervalTimeSpan(base::TimeSpan::seconds(interval)),
        MaxRetries(maxRetries) {}

  int MaxQueuedJobs;
  int MaxConcurrentBatches;
  int MaxBatchSize;
  base::TimeSpan IntervalTimeSpan;  // between batches, unless a full one is waiting
  int MaxRetries;
};

enum class JobDroppedCause { QueueSizeExceeded, MaxRetriesReached, Canceled };
enum class BatchRetryType { None, CountedRetry, UncountedRetry };

template <class TJob>
struct CancelableJob {
  TJob Job;
  bool IsCanceled = false;
  std::string CancelReason;
};

template <class TJob>
struct JobDroppedEventArgs {
  TJob Job;
  JobDroppedCause Cause;
  std::string CancelReason;  // for Canceled
};

template <class TJob>
class Batcher {
 public:
  static constexpr std::string_view FullName = "Qorvane.Core.Util.Batcher";
  using Jobs = std::vector<TJob>;
  using Done = std::function<void(BatchRetryType)>;
  // Sends a batch and reports the result once; an exception counts as `CountedRetry`.
  using RunJob = std::function<void(const Jobs& jobs, Done callbackWithRetry)>;

  Batcher(std::shared_ptr<IHeartBeat> heartBeat, RunJob runJob, std::shared_ptr<BatcherSettings> settings = nullptr)
      : core_(std::make_shared<Core>()) {
    if (!Preconditions::NotNull(heartBeat, "heartBeat") || !Preconditions::NotNull(runJob, "runJob")) return;
    core_->settings = settings ? std::move(settings) : std::make_shared<BatcherSettings>();
    core_->runJob = std::move(runJob);
    heartBeat_ = std::move(heartBeat);
    heartBeatSubscription_ = heartBeat_->HeartBeat.on([core = core_, this] {
      if (!core->isPaused) process(core, *this, WhilePaused::Wait);
    });
  }
  ~Batcher() { Dispose(); }
  Batcher(const Batcher&) = delete;

  void Add(TJob job) {
    if (usable()) core_->add({std::move(job)}, this);
  }
  void Add(Jobs jobs) {
    if (!usable()) return;
    for (TJob& job : jobs) core_->add({std::move(job)}, this);
  }

  // Works even while paused; the limits still apply.
  void SendBatchImmediately() {
    if (!usable()) return;
    core_->lastBatchAt = TimeUtil::Epoch;
    process(core_, *this, WhilePaused::Send);
  }
  void Pause() { core_->isPaused = true; }
  void Resume() { core_->isPaused = false; }
  bool IsPaused() const { return core_->isPaused; }
  int QueuedJobs() const {
    return core_->isDisposed ? 0 : static_cast<int>(core_->remaining.size() + core_->queue.size());
  }
  base::Date TimeOfLastBatch() const { return core_->lastBatchAt; }

  const BatcherSettings& Settings() const { return *core_->settings; }
  void SetMaxQueuedJobs(int value) { set(value > 0, "value > 0", &BatcherSettings::MaxQueuedJobs, value); }
  void SetMaxConcurrentBatches(int value) {
    set(value > 0, "value > 0", &BatcherSettings::MaxConcurrentBatches, value);
  }
  void SetMaxBatchSize(int value) { set(value > 0, "value > 0", &BatcherSettings::MaxBatchSize, value); }
  void SetMaxRetries(int value) { set(value >= 0, "value >= 0", &BatcherSettings::MaxRetries, value); }
  void SetIntervalTimeSpan(base::TimeSpan value) {
    set(value.ticks >= 0, "value >= TimeSpan.Zero", &BatcherSettings::IntervalTimeSpan, value);
  }

  // Removes the next batch from the queue; the caller is then responsible for its jobs. Empty if there is none.
  Jobs DrainBatch() {
    Jobs jobs;
    if (core_->queue.empty() || core_->isDisposed || core_->running >= core_->settings->MaxConcurrentBatches)
      return jobs;
    for (Queued& queued : core_->takeBatch(core_->queue)) jobs.push_back(std::move(queued.job));
    return jobs;
  }

  // Queued jobs are dropped without an event.
  void Dispose() {
    core_->isDisposed = true;
    heartBeatSubscription_ = {};
  }

  base::Event<const JobDroppedEventArgs<TJob>&> OnJobDropped;
  base::Event<std::vector<CancelableJob<TJob>>&> OnBeforeBatch;  // handlers may cancel single jobs

 protected:
  bool usable() const { return Preconditions::False(core_->isDisposed, "disposed") && core_->settings; }

 private:
  struct Queued {
    TJob job;
    int retries = 0;
  };
  using Queue = std::deque<Queued>;

  // Stays alive after the batcher while a batch is being sent or an event is being raised.
  struct Core {
    std::shared_ptr<BatcherSettings> settings;
    RunJob runJob;
    Queue queue;
    Queue remaining;  // while batches are taken: the rest of the previously queued jobs
    int running = 0;
    bool isDisposed = false, isUpdating = false, isPaused = false;
    base::Date lastBatchAt = TimeUtil::Epoch;

    // A full queue drops its oldest job.
    void add(Queued queued, Batcher* owner) {
      while (!isDisposed && !queue.empty() && static_cast<int>(queue.size()) >= settings->MaxQueuedJobs) {
        const TJob oldest = std::move(queue.front().job);
        queue.pop_front();
        drop(oldest, JobDroppedCause::QueueSizeExceeded, owner);
      }
      if (!isDisposed) queue.push_back(std::move(queued));
    }
    void drop(const TJob& job, JobDroppedCause cause, Batcher* owner, std::string reason = {}) {
      if (!isDisposed && !owner->OnJobDropped.empty()) owner->OnJobDropped.raise({job, cause, std::move(reason)});
    }
    std::vector<Queued> takeBatch(Queue& from) const {
      const size_t count = std::min<size_t>(from.size(), std::max(settings->MaxBatchSize, 1));
      std::vector<Queued> batch(std::make_move_iterator(from.begin()), std::make_move_iterator(from.begin() + count));
      from.erase(from.begin(), from.begin() + count);
      return batch;
    }
  };

  template <class V>
  void set(bool isValid, const char* check, V BatcherSettings::*place, V value) {
    if (usable() && Preconditions::True(isValid, check)) (*core_->settings).*place = value;
  }

  enum class WhilePaused : uint8_t { Wait, Send };
  // Handlers may add jobs or destroy the batcher, so `core` is passed by value.
  static void process(std::shared_ptr<Core> core, Batcher& owner, WhilePaused whilePaused) {
    const base::Date now = TimeUtil::CurrentDateTime();
    const auto canSend = [&] { return !core->isDisposed && core->running < core->settings->MaxConcurrentBatches; };
    if (core->isUpdating || core->queue.empty() || !canSend()) return;
    if (static_cast<int>(core->queue.size()) < core->settings->MaxBatchSize &&
        !TimeUtil::HasPassed(core->lastBatchAt, now, core->settings->IntervalTimeSpan)) {
      return;
    }
    core->isUpdating = true;
    Queue& remaining = core->remaining;
    remaining.swap(core->queue);
    bool tookBatch = false;
    // In every case: remaining jobs go back before those queued in the meantime.
    const base::Hold restore([&] {
      if (tookBatch) core->lastBatchAt = now;
      std::move(core->queue.begin(), core->queue.end(), std::back_inserter(remaining));
      core->queue = std::exchange(remaining, {});
      core->isUpdating = false;
    });
    while (!remaining.empty() && canSend() && (whilePaused == WhilePaused::Send || !core->isPaused)) {
      std::vector<Queued> batch = core->takeBatch(remaining);
      tookBatch = true;
      if (!owner.OnBeforeBatch.empty()) cancelSome(*core, owner, batch);
      if (!batch.empty() && !core->isDisposed) send(core, owner, std::move(batch));
    }
  }

  static void cancelSome(Core& core, Batcher& owner, std::vector<Queued>& batch) {
    std::vector<CancelableJob<TJob>> jobs;
    for (const Queued& queued : batch) jobs.push_back({queued.job});
    owner.OnBeforeBatch.raise(jobs);
    std::vector<Queued> kept;
    for (size_t i = 0; i < jobs.size() && i < batch.size(); ++i) {
      if (jobs[i].IsCanceled) {
        core.drop(jobs[i].Job, JobDroppedCause::Canceled, &owner, jobs[i].CancelReason);
      } else {
        kept.push_back(std::move(batch[i]));
      }
    }
    batch = std::move(kept);
  }

  // A batch that is being sent.
  struct Sent {
    std::shared_ptr<Core> core;
    Batcher* owner;  // valid until the core is disposed
    std::vector<Queued> batch;
    bool isReported = false;

    void report(BatchRetryType retry) {
      if (std::exchange(isReported, true)) return;
      --core->running;
      if (retry == BatchRetryType::None) return;
      for (Queued& queued : batch) {
        if (core->isDisposed) return;
        if (retry == BatchRetryType::CountedRetry && queued.retries++ >= core->settings->MaxRetries) {
          core->drop(queued.job, JobDroppedCause::MaxRetriesReached, owner);
        } else {
          core->add(std::move(queued), owner);
        }
      }
    }
  };

  static void send(const std::shared_ptr<Core>& core, Batcher& owner, std::vector<Queued> batch) {
    Jobs jobs;
    for (const Queued& queued : batch) jobs.push_back(queued.job);
    ++core->running;
    const auto sentBatch = std::make_shared<Sent>(Sent{core, &owner, std::move(batch)});
    try {
      core->runJob(jobs, [sentBatch](BatchRetryType retry) { sentBatch->report(retry); });
    } catch (...) {
      Log<Batcher>::Error(std::current_exception(), "A batch of {0} jobs could not be sent.", jobs.size());
      sentBatch->report(BatchRetryType::CountedRetry);
    }
  }

  const std::shared_ptr<Core> core_;
  std::shared_ptr<IHeartBeat> heartBeat_;
  base::Subscription heartBeatSubscription_;
};

}  // namespace sdk
