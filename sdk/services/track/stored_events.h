// The copy of one queue's events on the device, kept until they are no longer needed.
#pragma once

#include <map>

#include "sdk/core/preferences.h"
#include "sdk/net/file_job_storage.h"
#include "sdk/services/track/event.h"

namespace sdk::track {

// Writes an event as one line, with different formats for calls and typed events. The content is validated when it is
// read, since one damaged event would invalidate a request with a thousand others.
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
  // For devices without files. Only for few events, as each one rewrites its group.
  StoredEvents(PreferencesBase& preferences, const std::string& prefix, const BatcherSettings& queue);

  // Events of an earlier run are raised through `Loaded`: the first part automatically, each further one by `LoadMore`.
  void Load() {
    if (fileStorage_)
      fileStorage_->Init(true);
    else
      storage_->Init();
  }
  void LoadMore() {
    if (fileStorage_) fileStorage_->LoadMore();
  }
  base::Event<const EventPtr&>& Loaded() { return storage_->OnJobLoaded; }

  void Keep(const EventPtr& event);
  // The event is no longer needed. Its file is deleted with the last event in it; events that are never forgotten are
  // loaded at the next start.
  void Forget(const EventPtr& event);
  // Starts a new file for later events, so that the file of these can be deleted.
  void CloseFileOf(const std::vector<EventPtr>& events);

  bool IsDisposed() const { return storage_->IsDisposed(); }
  void Dispose() { storage_->Dispose(); }

 private:
  struct File {
    int64_t events = 0, lines = 0;
    int batch = -1;  // the storage's number for the file, once it is closed
  };
  void close();

  const std::unique_ptr<IBatchedJobStorage<EventPtr>> storage_;
  FileJobStorage<EventPtr>* const fileStorage_;  // the same object, or null if it uses the preferences
  std::map<int64_t, File> filesById_;
  int64_t openFileId_ = 1;
};

}  // namespace sdk::track
