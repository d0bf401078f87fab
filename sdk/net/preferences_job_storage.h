// Keeps unsent jobs among the device's preferences, the jobs of a batch joined by line feeds. For few jobs: each one
// rewrites its batch. One thread only.
#pragma once

#include <memory>

#include "base/text/text.h"
#include "sdk/core/preferences.h"
#include "sdk/net/stored_jobs.h"
#include "sdk/tasks/batcher.h"

namespace sdk {

// One log name for all job types, also used by JobPreferences, which is no template.
struct PreferencesJobStorageLog {
  static constexpr std::string_view FullName = "Qorvane.Qdk.Services.Common.PreferencesJobStorageLog";
};

namespace detail {

// The part that does not depend on the job type: it sees jobs only as lines of text. With the
// prefix "p", batch 2 keeps its lines under "p2" and its count under "p2-cnt", while "pMaxBatchId"
// holds the highest number used.
class JobPreferences {
 public:
  void Load(int highest, const std::function<void(std::string_view line)>& visit);
  void Store(int id, const std::string& line, int maxJobs);
  void Clear(int id);
  // The text itself stays until the next Store, which overwrites it because the count is then 0.
  void ResetCount(int id) { prefs->DeleteKey(countKey(id)); }

  std::shared_ptr<PreferencesBase> prefs;
  std::string prefix;

 private:
  std::string jobsKey(int id) const { return prefix + std::to_string(id); }
  std::string countKey(int id) const { return jobsKey(id) + "-cnt"; }
  std::string highestKey() const { return prefix + "MaxBatchId"; }
};

}  // namespace detail

// Init must come first: it hands the jobs left from before to the listeners. Then Store adds to
// the current batch, BeginBatch moves on to another number and returns the ended one, and EndBatch
// deletes the jobs kept under that number.
template <class T>
class PreferencesJobStorage : public IBatchedJobStorage<T> {
 public:
  PreferencesJobStorage(std::shared_ptr<PreferencesBase> prefs, std::shared_ptr<BatcherSettings> batcherSettings,
                        base::OptText prefsPrefix, std::shared_ptr<IJobSerializer<T>> serializer) {
    MultiPreconditions checks;
    checks.NotNull(prefs, "prefs");
    checks.NotNull(batcherSettings, "batcherSettings");
    checks.NotNull(prefsPrefix, "prefsPrefix");
    checks.NotNull(serializer, "serializer");
    // After a failed check the storage counts as disposed from the start. The store then has no
    // preferences, and Dispose does not try to save them.
    isDisposed_ = !checks.IsSuccessful();
    if (isDisposed_) return;
    store_ = {std::move(prefs), std::move(*prefsPrefix)};
    settings_ = std::move(batcherSettings);
    serializer_ = std::move(serializer);
  }
  ~PreferencesJobStorage() override { Dispose(); }

  int MaxCallsPerBatch = 100;   // beyond that each new job drops the oldest
  bool SavePreferences = true;  // after each change

  bool IsDisposed() const override { return isDisposed_; }

  void Init() override {
    const bool isFresh =
        static_cast<bool>(Preconditions::True(!isInitialized_ && !isDisposed_, "!initialized && !disposed"));
    // Loading deletes the jobs from the preferences, so without a listener they would be lost.
    const bool hasListeners =
        static_cast<bool>(Preconditions::NotNull(this->OnJobLoaded.empty() ? nullptr : this, "OnJobLoaded"));
    if (!isFresh || !hasListeners) return;
    // Set before loading, as listeners store the jobs again meanwhile and Store refuses them until
    // this is true.
    isInitialized_ = true;
    store_.Load(settings_->MaxConcurrentBatches,
                [this](std::string_view line) { this->OnJobLoaded.raise(ReadStoredJob(*serializer_, line)); });
  }

  void Store(const T& job) override {
    const bool isValid = IsValidJob(job, "!job.Equals(default(TJob))");
    if (!ready("Store: initialized && !disposed") || !isValid) return;
    guarded("Error saving job to preferences: {0}", job,
            [&] { store_.Store(ids_.Current(), serializer_->Serialize(job), MaxCallsPerBatch); });
  }
  int BeginBatch() override {
    if (!ready("BeginBatch: initialized && !disposed")) return 0;
    const int endedBatch = ids_.Next(settings_->MaxConcurrentBatches);
    // The number may have been used before; without its count, the first job stored replaces the
    // old text.
    store_.ResetCount(ids_.Current());
    return endedBatch;
  }
  void EndBatch(int batchId) override {
    if (!ready("EndBatch: initialized && !disposed")) return;
    ids_.End(batchId);
    guarded("Error deleting batch ID {0}.", batchId, [&] { store_.Clear(batchId); });
  }
  void Dispose() override {
    // Only the first call saves, so the destructor does nothing more after an explicit Dispose.
    if (!std::exchange(isDisposed_, true) && SavePreferences) store_.prefs->Save();
  }

 private:
  bool ready(const char* check) const {
    return static_cast<bool>(Preconditions::True(isInitialized_ && !isDisposed_, check));
  }
  // Runs a change and saves it. An exception from either is logged and goes no further, so callers
  // are not told that a job was not stored.
  template <class A, class F>
  void guarded(std::string_view text, const A& about, F&& change) {
    try {
      change();
      if (SavePreferences) store_.prefs->Save();
    } catch (...) {
      Log<PreferencesJobStorageLog>::Error(std::current_exception(), text, about);
    }
  }

  detail::JobPreferences store_;
  std::shared_ptr<BatcherSettings> settings_;
  std::shared_ptr<IJobSerializer<T>> serializer_;
  BatchIds ids_;
  bool isInitialized_ = false, isDisposed_ = false;
};

}  // namespace sdk
