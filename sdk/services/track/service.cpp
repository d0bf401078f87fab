/*
 * Queues events in two priorities, keeps a copy of each on the device and sends them in batches
 * until the server has taken or finally refused them. An event passes from Add through enqueue
 * into the store and a batcher, which calls beforeBatch and then send; the result ends in
 * handleSent, which forgets the events or asks for a retry. Flood windows shared by both queues
 * limit what is queued and sent. Heartbeats load events left by earlier runs and report and save
 * the counts of lost ones. Sending waits for SetAgreed(true), and Dispose must come last.
 */
#include "sdk/services/track/service.h"

#include "base/data/guid.h"
#include "base/data/json.h"
#include "base/io/files.h"
#include "sdk/services/track/call_words.h"
#include "sdk/tasks/task.h"

namespace sdk::track {

using ServiceLog = Log<Service>;
using Jobs = std::vector<CancelableJob<EventPtr>>;

// Causes for which an event is finally lost. With the others it is sent later, or was not wanted.
constexpr DropCause kLosses[] = {DropCause::QueueSizeExceeded, DropCause::CallsSentMaxFloodControl,
                                 DropCause::CallsQueuedMaxFloodControl, DropCause::BatchesSentMaxFloodControl};

// The key contains the name of the cause, so renaming a cause would orphan the counts that earlier
// runs have saved.
static std::string keyOf(DropCause cause) {
  return "Qorvane_QDK_Services_Track_dropped_" + std::string(base::nameOf(cause));
}

// The queue of one priority, with its copy on disk.
struct Service::EventQueue {
  bool isHighPriority;
  // With 50, for example, events 1 to 50 get the indexes 0 to 49 under one id, and event 51 starts
  // a new id at 0. These groups are independent of the batches in which the events are sent.
  int32_t groupSize;  // number of events with the same batch id
  std::unique_ptr<StoredEvents> stored;
  std::unique_ptr<Batcher<EventPtr>> batcher;
  std::string uuid = {};
  int32_t index = 0;
  // Raised in send and lowered once the result is handled. IsIdle relies on it, so each way of
  // ending a send while the service lives must lower it.
  int32_t batchesBeingSent = 0;

  void assignBatchId(Event& event) {
    if (uuid.empty() || index >= groupSize) {
      uuid = base::Guid::random().text();
      index = 0;
    }
    event.BatchUuid = uuid;
    event.BatchIndex = index++;
  }
  void keep(const EventPtr& event) { stored->Keep(event); }
  void forget(const EventPtr& event) { stored->Forget(event); }
};

Service::Service(Needs needs, PreferencesBase& preferences, std::shared_ptr<const Settings> settings, AppLoadIds& ids,
                 Hooks& hooks)
    : needs_(std::move(needs)),
      preferences_(preferences),
      settings_(std::move(settings)),
      limits_(*settings_),
      ids_(ids),
      hooks_(hooks),
      sender_(needs_.Client, ids, settings_->StandardPropsStrategy) {
  ids_.LogEvent = [this](EventPtr event) { return Add(std::move(event)); };
  // Losses of earlier runs count on, so they are reported after the first successful send of this
  // run.
  for (const DropCause cause : kLosses) dropped_[static_cast<size_t>(cause)] = preferences_.GetLong(keyOf(cause));
  for (const bool isHighPriority : {false, true}) {
    const BatcherSettings& limits = isHighPriority ? settings_->HighPriority : settings_->Normal;
    // The queue lives behind a pointer, so the reference that the callbacks below capture stays
    // valid.
    queues_[isHighPriority] = std::make_unique<EventQueue>(EventQueue{isHighPriority, isHighPriority ? 100 : 50});
    EventQueue& queue = *queues_[isHighPriority];
    queue.batcher = std::make_unique<Batcher<EventPtr>>(
        needs_.HeartBeat, [this, &queue](const auto& events, auto onDone) { send(queue, events, std::move(onDone)); },
        std::make_shared<BatcherSettings>(limits));
    subscriptions_ += queue.batcher->OnBeforeBatch.on([this, &queue](Jobs& jobs) { beforeBatch(queue, jobs); });
    subscriptions_ += queue.batcher->OnJobDropped.on([this, &queue](const JobDroppedEventArgs<EventPtr>& args) {
      // The cast relies on both enums giving the same numbers to the same causes.
      if (args.Cause != JobDroppedCause::Canceled) return drop(queue, args.Job, static_cast<DropCause>(args.Cause));
      // beforeBatch can only pass on a text, so it writes the name of the flood cause, which is
      // turned back into the cause here. Other texts come from handlers and are passed on as the
      // reason of a plain Canceled.
      const auto flood = base::parseName<DropCause>(args.CancelReason);
      if (flood == DropCause::CallsSentMaxFloodControl || flood == DropCause::BatchesSentMaxFloodControl)
        return drop(queue, args.Job, *flood);
      drop(queue, args.Job, DropCause::Canceled, args.CancelReason);
    });
    const std::string name = isHighPriority ? "trackCallsHigh" : "trackCallsNormal";
    const std::string& folder = settings_->StoragePath;
    queue.stored = folder.empty()
                       ? std::make_unique<StoredEvents>(preferences_, name, limits)
                       : std::make_unique<StoredEvents>(needs_.MainThread, base::joinPath(folder, name), limits);
  }
  // A separate loop, as a loaded event goes to the queue of its own priority, so both queues must
  // exist before loading starts.
  for (const auto& queue : queues_) {
    subscriptions_ += queue->stored->Loaded().on([this](const EventPtr& event) {
      // Goes past Add: the event keeps its batch id and index, by which the server recognises it,
      // and its data is not extended a second time.
      enqueue(*queues_[event->HighPriority], event);
      (event->IsCall() && !CallLoaded.empty() ? CallLoaded : EventLoaded).raise(event);
    });
    queue->stored->Load();
  }
  subscriptions_ += needs_.Client->SessionExpired.on([this] {
    hasSessionEnded_ = true;
    pauseOrResumeQueues();
  });
  subscriptions_ += needs_.Client->Events().Ready.on([this] {
    hasSessionEnded_ = false;
    pauseOrResumeQueues();
  });
  // Reporting comes before saving, so that counts just reported are also removed from the
  // preferences in the same beat.
  subscriptions_ += needs_.HeartBeat->HeartBeat.on([this] {
    reportDropped();
    saveDropped();
    for (const auto& queue : queues_) {
      if (mayLoad(*queue)) queue->stored->LoadMore();
    }
  });
  // Consent is still missing here, so both queues start paused.
  pauseOrResumeQueues();
}

Service::~Service() { Dispose(); }

// Returns false only for a null event or after Dispose. True does not mean that the event will be
// sent, as enqueue may still drop it.
bool Service::Add(EventPtr event, bool isNew, bool namesPlayer) {
  if (!event || !Preconditions::False(isDisposed_, "disposed")) return false;
  Trace(*event);
  // The first event creates the id, which also queues the events with the device's data: these come first.
  const std::optional<int64_t> id = isNew ? ids_.Current() : std::nullopt;
  Data further;
  if (id) further.Put("appLoadId", std::to_string(*id));
  if (const ServiceSessionPtr session = needs_.Client->Session(); namesPlayer && session && session->HasPlayerId())
    further.Put("playerId", session->PlayerId());
  // Data holds the members of a JSON object without the braces. The comma is written only between
  // two non-empty parts, as a stray one would make the JSON invalid.
  if (!event->Data.empty() && !further.Text().empty()) event->Data += ',';
  event->Data += further.Text();
  EventQueue& queue = *queues_[event->HighPriority];
  // Comes after ids_.Current(), so that events queued by that call get the lower indexes if they
  // are in the same queue.
  if (isNew) queue.assignBatchId(*event);
  if (isNew && event->IsCall()) hooks_.CallsGenerated.raise(event->Name, 1);
  return enqueue(queue, event);
}

// The flood windows are handed their limits at each call, so new limits apply from the next event
// on, without a restart of the queues.
void Service::SetLimits(const FloodLimits& limits) {
  if (std::exchange(limits_, limits) != limits) SettingsChanged.raise();
}

// The service refuses a whole batch if one of its events is damaged.
static bool isWritable(const Event& event) {
  if (event.Name.empty()) {
    ServiceLog::Error("Track {0} is null or empty", event.IsCall() ? "type" : "name");
    return false;
  }
  if (event.Name.find('\0') != std::string::npos) {
    ServiceLog::Error("Track type contains char(s) with code 0x00 : {0}", event.Name);
    return false;
  }
  // The braces complete the members to an object. Empty data gives an empty object and passes.
  try {
    (void)base::parseJson("{" + event.Data + "}");
    return true;
  } catch (const base::Error& error) {
    ServiceLog::Error(error, "The data of {0} is no valid JSON.", event.Name);
    return false;
  }
}

// The flood check comes first, so that a flood costs neither parsing nor storage. An event thus
// counts towards the limit even if it turns out not to be writable.
bool Service::enqueue(EventQueue& queue, const EventPtr& event) {
  if (callsQueued_.AddAndGetExcess(1, limits_.MaxCallsQueuedBeforeFlood, limits_.FloodTime) > 0) {
    drop(queue, event, DropCause::CallsQueuedMaxFloodControl);
    return true;
  }
  if (!isWritable(*event)) return true;
  // Stored before it is queued: if the batcher drops the event at once, drop can remove the copy.
  // In the other order the copy would be written afterwards and return at the next start.
  queue.keep(event);
  queue.batcher->Add(event);
  return true;
}

// Calls back at once with nothing if there is no login to wait for, and with nothing if the login
// brought no player id. After Dispose the callback is not called at all.
void Service::WhenLoggedIn(std::function<void(std::optional<Pid>)> callback) {
  if (!Preconditions::False(isDisposed_, "disposed")) return;
  const auto ready = needs_.Client->WaitForReady();
  if (!ready) return callback(std::nullopt);
  ready.onEnd([this, alive = life_.ref(), callback = std::move(callback)] {
    if (!alive) return;
    const ServiceSessionPtr session = needs_.Client->Session();
    callback(session && session->HasPlayerId() ? std::optional(session->PlayerId()) : std::nullopt);
  });
}

// Handlers may cancel single events. Then the flood limits apply, even if nothing can be sent now.
void Service::beforeBatch(EventQueue& queue, Jobs& jobs) {
  // Handlers come first, so that the jobs they cancel do not use up the limit for calls. The batch
  // itself counts even if they cancel all its jobs.
  BeforeSend.raise(jobs, queue.isHighPriority);
  const auto cancel = [](CancelableJob<EventPtr>& job, DropCause cause) {
    job.IsCanceled = true;
    job.CancelReason = base::nameOf(cause);
  };
  if (batchesSent_.AddAndGetExcess(1, limits_.MaxBatchesSentBeforeFlood, limits_.FloodTime) > 0) {
    for (auto& job : jobs) {
      // Jobs cancelled by a handler keep their own reason.
      if (!job.IsCanceled) cancel(job, DropCause::BatchesSentMaxFloodControl);
    }
    return;
  }
  const auto open =
      static_cast<int32_t>(std::count_if(jobs.begin(), jobs.end(), [](const auto& job) { return !job.IsCanceled; }));
  int32_t excess = callsSent_.AddAndGetExcess(open, limits_.MaxCallsSentBeforeFlood, limits_.FloodTime);
  // Cancels from the back, so the oldest places in the batch are served first. With 1000 open jobs
  // and an excess of 200, the last 200 open ones are cancelled and 800 go out.
  for (auto job = jobs.rbegin(); job != jobs.rend() && excess > 0; ++job) {
    if (job->IsCanceled) continue;
    cancel(*job, DropCause::CallsSentMaxFloodControl);
    --excess;
  }
}

bool Service::canSend() const { return needs_.IsOnline() && needs_.Client->HasUserAuth(); }

// Whether the recent events have used up 1/share of the flood limits.
bool Service::isFlooded(int32_t share) {
  // With a limit of 100 batches, a share of 1 tests against 100 and a share of 2 against 50.
  return batchesSent_.IsClosed(limits_.MaxBatchesSentBeforeFlood / share, limits_.FloodTime) ||
         callsSent_.IsClosed(limits_.MaxCallsSentBeforeFlood / share, limits_.FloodTime) ||
         callsQueued_.IsClosed(limits_.MaxCallsQueuedBeforeFlood / share, limits_.FloodTime);
}

// Events of an earlier run must not displace current ones.
bool Service::mayLoad(const EventQueue& queue) {
  // With batches of 1000, fewer than 500 queued events always allow loading, 500 to 999 only if
  // sending works and at most half the flood limits are used, and 1000 or more never.
  const int batchSize = queue.batcher->Settings().MaxBatchSize;
  const int queued = queue.batcher->QueuedJobs();
  return queued < batchSize / 2 || (queued < batchSize && canSend() && !isFlooded(2));
}

void Service::send(EventQueue& queue, const std::vector<EventPtr>& events, Batcher<EventPtr>::Done onDone) {
  if (!canSend()) {
    // Being offline or logged out is not the fault of the events, so it does not use up their
    // retries.
    onDone(BatchRetryType::UncountedRetry);
    return handleFlushed(Flush::Failed, queue.isHighPriority);
  }
  queue.stored->CloseFileOf(events);
  ++queue.batchesBeingSent;
  const auto sendTask = sender_.Send(events);
  sendTask.onEnd([this, &queue, events, onDone, sendTask, loginBefore = loginToken(), alive = life_.ref()] {
    if (!alive) {  // sent again at the next start; the server recognises them
      ServiceLog::Warn("Attempting to end batch but trackStorage has already been disposed.");
      return void(sendTask.errors());
    }
    // True only if the request went through and the server answered with an error that a retry
    // would not cure.
    const bool isRefused =
        sendTask.succeeded() && !sendTask.value().IsSuccessful() && !sendTask.value().ErrorInfo()->Error.IsRetryable;
    if (!isRefused || (!hasSessionEnded_ && loginBefore == loginToken()))
      return handleSent(queue, events, sendTask, onDone);
    // The server refused the login, not the events, so they are sent again.
    --queue.batchesBeingSent;
    onDone(BatchRetryType::UncountedRetry);
    handleFlushed(Flush::Failed, queue.isHighPriority);
  });
}

// Empty without a token, so a logout during a request also shows as a change of login.
std::string Service::loginToken() const {
  const ServiceSessionPtr session = needs_.Client->Session();
  return session && session->HasToken() ? session->Token() : "";
}

void Service::handleSent(EventQueue& queue, const std::vector<EventPtr>& events, const Task<SendResult>& sendTask,
                         const Batcher<EventPtr>::Done& onDone) {
  --queue.batchesBeingSent;
  // A task that failed without any result counts as retryable, too.
  const bool isRetryable =
      !sendTask.succeeded() || (!sendTask.value().IsSuccessful() && sendTask.value().ErrorInfo()->Error.IsRetryable);
  if (isRetryable) {
    if (!sendTask.succeeded()) (void)sendTask.errors();
    onDone(BatchRetryType::CountedRetry);
    return handleFlushed(Flush::Failed, queue.isHighPriority);
  }
  if (!sendTask.value().IsSuccessful())
    ServiceLog::Warn("The server has refused {0} events: {1}", events.size(), sendTask.value().ErrorInfo()->ToString());
  // Also reached after a final refusal: sending the same events again would be pointless, so they
  // leave the store as if accepted, and the flush counts as successful.
  for (const EventPtr& event : events) queue.forget(event);
  onDone(BatchRetryType::None);
  AfterSent.raise(events, queue.isHighPriority);
  handleFlushed(Flush::Succeeded, queue.isHighPriority);
}

void Service::handleFlushed(Flush flush, bool isHighPriority) {
  const bool hasSucceeded = flush == Flush::Succeeded;
  // A handler that ran just before, such as one of AfterSent, may have disposed the service.
  if (!Preconditions::False(isDisposed_, "BatchedTrackService was already disposed when calling RaiseOnBatchFlush()"))
    return;
  // Stays set until the report is made, so a flood only delays it to a later flush or heartbeat.
  mustReportDropped_ |= hasSucceeded;
  reportDropped();
  try {
    BatchFlush.raise(hasSucceeded, isHighPriority);
  } catch (...) {
    ServiceLog::Error(std::current_exception(), "OnBatchFlush() failed");
  }
}

void Service::drop(EventQueue& queue, const EventPtr& event, DropCause cause, base::OptText reason) {
  // After too many retries the copy stays on the device for the next run.
  if (cause != DropCause::MaxRetriesReached) queue.forget(event);
  ++dropped_[static_cast<size_t>(cause)];
  haveDroppedChanged_ = true;
  (event->IsCall() && !CallDropped.empty() ? CallDropped : EventDropped)
      .raise({event, cause, std::move(reason), queue.isHighPriority});
}

// Reports the number of lost events as soon as sending works again, but not during a flood, when the report could get
// lost, too.
void Service::reportDropped() {
  if (!mustReportDropped_ || isFlooded()) return;
  mustReportDropped_ = false;
  for (const DropCause cause : kLosses) {
    // Set to zero before logging, so that a loss during Log counts towards the next report.
    const int64_t count = std::exchange(dropped_[static_cast<size_t>(cause)], 0);
    if (count == 0) continue;
    Log(Count{.Counter = "track_dropped", .Value = count, .Levels = {.Kingdom = base::nameOf(cause)}});
    haveDroppedChanged_ = true;
  }
}

// Saves the counts, as a device may be offline for many runs. Only once per frame, as a flood drops thousands.
void Service::saveDropped() {
  if (!std::exchange(haveDroppedChanged_, false)) return;
  for (const DropCause cause : kLosses) {
    const int64_t count = dropped_[static_cast<size_t>(cause)];
    const std::string key = keyOf(cause);
    if (count > 0) {
      preferences_.SetLong(key, count);
    } else if (preferences_.HasKey(key)) {
      // Without this, counts already reported would be read again at the next start.
      preferences_.DeleteKey(key);
    }
  }
}

void Service::SendImmediately() {
  // A pause does not matter here, but consent does.
  if (isDisposed_ || !hasConsent_) return;
  for (const bool isHighPriority : {true, false}) queues_[isHighPriority]->batcher->SendBatchImmediately();
}
bool Service::IsIdle() const {
  // Stored events that have not been loaded yet do not count.
  return std::all_of(queues_.begin(), queues_.end(), [](const auto& queue) {
    return queue->batcher->QueuedJobs() == 0 && queue->batchesBeingSent == 0;
  });
}
void Service::SetAgreed(bool agreed) {
  hasConsent_ = agreed;
  pauseOrResumeQueues();
}
void Service::Pause() {
  isPaused_ = true;
  pauseOrResumeQueues();
}
void Service::Resume() {
  isPaused_ = false;
  pauseOrResumeQueues();
}
// Pauses the queues: batches that cannot be sent would count as a flood.
void Service::pauseOrResumeQueues() {
  // Each reason has its own flag, so Resume, for example, cannot start the queues while consent is
  // missing.
  const bool waits = isPaused_ || !hasConsent_ || hasSessionEnded_;
  for (const auto& queue : queues_) {
    if (waits)
      queue->batcher->Pause();
    else
      queue->batcher->Resume();
  }
}

void Service::Dispose() {
  // The destructor calls this again after an explicit Dispose, which then does nothing.
  if (std::exchange(isDisposed_, true)) return;
  life_.end();
  // Must precede the disposal of the batchers: a drop they raise would otherwise reach drop, which
  // removes the stored copy that the next run needs.
  subscriptions_.end();
  saveDropped();
  for (const auto& queue : queues_) queue->batcher->Dispose();
  for (const auto& queue : queues_) {
    queue->stored->Dispose();
  }
}

}  // namespace sdk::track
