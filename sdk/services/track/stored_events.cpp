#include "sdk/services/track/stored_events.h"

#include "base/data/json.h"
#include "sdk/core/collections_util.h"
#include "sdk/net/preferences_job_storage.h"
#include "sdk/services/track/calls.h"

namespace sdk::track {

// For the log.
static std::string toText(const Event& event) { return event.FullName() + " " + event.Data; }

namespace {

using Util = CollectionsUtil;
constexpr int32_t kHeartbeatTag = 1;
constexpr int64_t kLinesInFile = 1000, kLinesAmongPreferences = 100;
constexpr int kMaxFiles = 1000;

void putBatchId(Data& line, const Event& event) {
  if (!event.BatchUuid.empty()) line.Put("bUuid", event.BatchUuid).Put("bIndex", event.BatchIndex);
}

}  // namespace

std::string StoredForm::Serialize(const EventPtr& event) {
  Data line;
  if (event->IsCall()) {
    line.Put("trackCall", event->Data);
    putBatchId(line, *event);
    if (event->IsHeartbeat) line.Put("tag", kHeartbeatTag);
    return "{" + line.Text() + "}," + event->Name + "|v1";
  }
  line.Put("eventName", event->Name)
      .Put("eventVersion", event->Version)
      .Put("isHPEvent", event->HighPriority)
      .Put("trackEvent", event->Data);
  putBatchId(line, *event);
  return "{" + line.Text() + "},|v2";
}

EventPtr StoredForm::Deserialize(std::string_view data, std::string_view additional) {
  const std::vector<std::string> parts = base::split(std::string(additional), "|");
  if (parts.size() > 2) {
    throw base::BadFormat("invalid additional attributes count; expected = 1 or 2, actual = " +
                          std::to_string(parts.size()));
  }
  if (parts.size() == 2 && parts[1] != "v1" && parts[1] != "v2")
    throw base::BadFormat("invalid version; expected = v1 or v2, actual = " + parts[1]);
  const auto event = std::make_shared<Event>();
  if (parts.size() == 1) {  // the oldest format: only the data
    event->Data = data;
  } else {
    const base::Value line = Json::Deserialize(data);
    if (!line.isMap()) throw base::BadFormat("Json.Deserialize(" + parts[1] + "/data) is Dictionary<string, object>");
    event->Data = Util::GetString(line, parts[1] == "v1" ? "trackCall" : "trackEvent");
    event->BatchUuid = Util::GetString(line, "bUuid");
    event->BatchIndex = Util::GetInt(line, "bIndex", -1);
    if (event->BatchUuid.empty() || event->BatchIndex < 0) {
      event->BatchUuid.clear();
      event->BatchIndex = -1;
    }
    if (parts[1] == "v2") {
      event->Name = Util::GetString(line, "eventName");
      event->Version = Util::GetString(line, "eventVersion");
      event->HighPriority = Util::GetBool(line, "isHPEvent");
      if (event->Version.empty()) throw base::BadFormat("A stored event has no version.");
    } else {
      event->IsHeartbeat = Util::GetInt(line, "tag") & kHeartbeatTag;
    }
  }
  if (event->IsCall()) {
    event->Name = parts[0];
    event->HighPriority = isHighPriority(event->Name);
  }
  if (event->Name.empty()) throw base::BadFormat("A stored event has no name.");
  if (!base::parseJson("{" + event->Data + "}").isMap()) throw base::BadFormat("A stored event has no members.");
  return event;
}

// File numbers start again after the highest one, so there must always be a free one.
static std::shared_ptr<BatcherSettings> fileLimits(const BatcherSettings& queue) {
  auto settings = std::make_shared<BatcherSettings>(queue);
  settings->MaxConcurrentBatches = kMaxFiles;
  return settings;
}

StoredEvents::StoredEvents(std::shared_ptr<ThreadDispatcherBase> mainThread, const std::string& folder,
                           const BatcherSettings& queue)
    : storage_(std::make_unique<FileJobStorage<EventPtr>>(std::move(mainThread), "trackCalls", folder, "TrackCalls",
                                                          fileLimits(queue), std::make_shared<StoredForm>())),
      fileStorage_(static_cast<FileJobStorage<EventPtr>*>(storage_.get())) {}

StoredEvents::StoredEvents(PreferencesBase& preferences, const std::string& prefix, const BatcherSettings& queue)
    : storage_(std::make_unique<PreferencesJobStorage<EventPtr>>(
          std::shared_ptr<PreferencesBase>(std::shared_ptr<void>(), &preferences), fileLimits(queue),
          prefix + "PreferencesTrackStorage-", std::make_shared<StoredForm>())),
      fileStorage_(nullptr) {}

void StoredEvents::Keep(const EventPtr& event) {
  if (IsDisposed()) return;
  File& file = filesById_[openFileId_];
  event->File = openFileId_;
  ++file.events;
  storage_->Store(event);
  if (++file.lines >= (fileStorage_ ? kLinesInFile : kLinesAmongPreferences)) close();
}

void StoredEvents::Forget(const EventPtr& event) {
  const auto found = filesById_.find(std::exchange(event->File, 0));
  if (found == filesById_.end() || --found->second.events > 0 || found->second.batch < 0) return;
  if (!IsDisposed()) storage_->EndBatch(found->second.batch);
  filesById_.erase(found);
}

void StoredEvents::CloseFileOf(const std::vector<EventPtr>& events) {
  if (std::any_of(events.begin(), events.end(), [this](const EventPtr& event) { return event->File == openFileId_; }))
    close();
}

void StoredEvents::close() {
  if (IsDisposed() || filesById_.size() >= kMaxFiles) return;  // the current file grows until another one is deleted
  File& file = filesById_[openFileId_++];
  file.batch = storage_->BeginBatch();
  if (file.events > 0) return;
  storage_->EndBatch(file.batch);
  filesById_.erase(openFileId_ - 1);
}

}  // namespace sdk::track
