// The tracking client of the game. For how to log events see tracker.h.
#pragma once

#include "base/tasks/life.h"
#include "sdk/core/preferences.h"
#include "sdk/services/track/flood.h"
#include "sdk/services/track/sender.h"
#include "sdk/services/track/settings.h"
#include "sdk/services/track/stored_events.h"
#include "sdk/services/track/tracker.h"

namespace sdk::track {

enum class DropCause : int32_t {
  QueueSizeExceeded,
  MaxRetriesReached,  // sent again at the next start
  Canceled,           // by a handler of BeforeSend
  CallsSentMaxFloodControl,
  CallsQueuedMaxFloodControl,
  BatchesSentMaxFloodControl,
  ServiceDisposed,
  PreconditionFailed  // the event is incomplete
};

class Service final : public Tracker {
 public:
  static constexpr std::string_view FullName = "Qorvane.Qdk.Services.Track.BatchedTrackService";
  struct Needs {
    ServiceClientPtr Client;
    std::function<bool()> IsOnline;
    std::shared_ptr<IHeartBeat> HeartBeat;
    std::shared_ptr<ThreadDispatcherBase> MainThread;
  };
  Service(Needs needs, PreferencesBase& preferences, std::shared_ptr<const Settings> settings, AppLoadIds& ids,
          Hooks& hooks);
  ~Service() override;

  bool Add(EventPtr event, bool namesPlayer = true) override { return Add(std::move(event), true, namesPlayer); }
  // If `isNew` is false, the event keeps its original batch and run.
  bool Add(EventPtr event, bool isNew, bool namesPlayer);
  void WhenLoggedIn(std::function<void(std::optional<Pid>)> callback) override;
  std::optional<int64_t> InitializeAppLoadId(const std::string& action, bool analyticsTriggered) override {
    return isDisposed_ ? std::nullopt : ids_.Initialize(action, analyticsTriggered);
  }
  std::optional<int64_t> RefreshAppLoadId(const std::string& action, bool analyticsTriggered) override {
    return isDisposed_ ? std::nullopt : ids_.Refresh(action, analyticsTriggered);
  }
  std::optional<int64_t> CurrentAppLoadId() { return isDisposed_ ? std::nullopt : ids_.Current(); }

  // Until the player has agreed, events are only queued and stored on the device.
  void SetAgreed(bool agreed);
  void SetLimits(const FloodLimits& limits);
  base::Event<> SettingsChanged;

  void SendImmediately();  // also while paused
  void Pause();            // events are still queued and kept
  void Resume();
  bool IsIdle() const;  // nothing is queued or being sent
  void Dispose();
  bool IsDisposed() const { return isDisposed_; }

  struct Dropped {
    EventPtr Event;
    DropCause Cause;
    base::OptText CancelReason;  // for Canceled
    bool IsHighPriority;
  };
  base::Event<std::vector<CancelableJob<EventPtr>>&, bool> BeforeSend;  // handlers may cancel; bool: high priority
  base::Event<const std::vector<EventPtr>&, bool> AfterSent;            // accepted or finally refused
  base::Event<bool, bool> BatchFlush;                                   // after each attempt: success, high priority
  // Dropped calls are reported by `CallDropped` or, if that has no handlers, by `EventDropped`.
  base::Event<const Dropped&> CallDropped, EventDropped;
  base::Event<const EventPtr&> CallLoaded, EventLoaded;  // left unsent by an earlier run

 private:
  struct EventQueue;
  bool enqueue(EventQueue& queue, const EventPtr& event);
  void beforeBatch(EventQueue& queue, std::vector<CancelableJob<EventPtr>>& jobs);
  void send(EventQueue& queue, const std::vector<EventPtr>& events, Batcher<EventPtr>::Done onDone);
  void handleSent(EventQueue& queue, const std::vector<EventPtr>& events, const Task<SendResult>& sendTask,
                  const Batcher<EventPtr>::Done& onDone);
  std::string loginToken() const;
  void drop(EventQueue& queue, const EventPtr& event, DropCause cause, base::OptText reason = {});
  void reportDropped();
  void saveDropped();
  bool canSend() const;
  bool isFlooded(int32_t share = 1);
  bool mayLoad(const EventQueue& queue);
  void pauseOrResumeQueues();
  enum class Flush : uint8_t { Failed, Succeeded };
  void handleFlushed(Flush flush, bool isHighPriority);

  const Needs needs_;
  PreferencesBase& preferences_;  // not used after `Dispose`
  const std::shared_ptr<const Settings> settings_;
  FloodLimits limits_;
  AppLoadIds& ids_;
  Hooks& hooks_;
  Sender sender_;
  std::array<std::unique_ptr<EventQueue>, 2> queues_;  // by priority
  FloodWindow batchesSent_, callsSent_, callsQueued_;
  std::array<int64_t, 8> dropped_{};  // number by cause; kept across runs until reported
  bool haveDroppedChanged_ = false;   // since the last save
  bool mustReportDropped_ = false;    // a send has succeeded since the last report
  base::Subscriptions subscriptions_;
  bool isDisposed_ = false, hasConsent_ = false, isPaused_ = false;
  bool hasSessionEnded_ = false;  // the server has ended the session, and there is no new login yet
  base::Life life_;
};

}  // namespace sdk::track

template <>
struct base::Names<sdk::track::DropCause> {
  using enum sdk::track::DropCause;
  static constexpr EnumName list[] = {{"QueueSizeExceeded", QueueSizeExceeded},
                                      {"MaxRetriesReached", MaxRetriesReached},
                                      {"Canceled", Canceled},
                                      {"CallsSentMaxFloodControl", CallsSentMaxFloodControl},
                                      {"CallsQueuedMaxFloodControl", CallsQueuedMaxFloodControl},
                                      {"BatchesSentMaxFloodControl", BatchesSentMaxFloodControl},
                                      {"ServiceDisposed", ServiceDisposed},
                                      {"PreconditionFailed", PreconditionFailed}};
};
