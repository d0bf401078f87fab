// The events of one queue on the device, as long as somebody needs them.
#pragma once

#include <map>

#include "sdk/core/preferences.h"
#include "sdk/net/file_job_storage.h"
#include "sdk/services/track/event.h"

namespace sdk::track {

// An event as a line. Calls and typed events have forms of their own; what stands in it is checked when it comes back,
// since one damaged event would spoil the request of a thousand others.
class StoredForm : public IJobSerializer<EventPtr> {
 public:
  static constexpr std::string_view FullName = "Qorvane.Qdk.Services.Track.TrackJobSerializer";
  std::string Serialize(const EventPtr& event) override;
  EventPtr Deserialize(std::string_view data, std::string_view additional) override;
};

class StoredEvents {
 public:
  StoredEvents(std::shared_ptr<ThreadDispatcherBase> mainThread, const std::string& folder,
               const BatcherSettings& queue);
  // Where there is no folder. For few events: each rewrites those that stand with it.
  StoredEvents(PreferencesBase& preferences, const std::string& prefix, const BatcherSettings& queue);

  // What an earlier run has left comes back through `Loaded`: the first of it by itself, some more whenever it is asked
  // for.
  void Load() { files_ ? files_->Init(true) : storage_->Init(); }
  void LoadMore() {
    if (files_) files_->LoadMore();
  }
  base::Event<const EventPtr&>& Loaded() { return storage_->OnJobLoaded; }

  void Keep(const EventPtr& event);
  // Nobody needs it any more. Its file goes with the last event in it; events that are never forgotten come back at the
  // next start.
  void Forget(const EventPtr& event);
  // What is kept from now on stands apart from these, so that their file can go.
  void Part(const std::vector<EventPtr>& sent);

  bool IsDisposed() const { return storage_->IsDisposed(); }
  void Dispose() { storage_->Dispose(); }

 private:
  struct File {
    int64_t events = 0, lines = 0;
    int batch = -1;  // the storage's number for it, once it is closed
  };
  void close();

  const std::unique_ptr<IBatchedJobStorage<EventPtr>> storage_;
  FileJobStorage<EventPtr>* const files_;  // the same, unless it is none
  std::map<int64_t, File> batches_;
  int64_t open_ = 1;
};

}  // namespace sdk::track
