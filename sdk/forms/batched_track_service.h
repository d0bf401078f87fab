// The queue of the tracking service under its promised API: every call returns a result, and a refusal gives the
// reason. "Success" means queued.
#pragma once

#include "sdk/forms/track_calls.h"
#include "sdk/forms/track_load_ids.h"
#include "sdk/services/track/call_words.h"
#include "sdk/services/track/package.h"

namespace sdk::forms {

// Puts calls into the queue of the tracking service and wraps the outcome in results, so that a
// caller learns of a refusal without an exception. Single messages, lists and events go to the
// shared `service_`, while requests that need the server's answer go to `direct_`. The methods
// that return a task look first whether the service is disposed, and then give an error at once.
// The two base classes add named calls and load ids on top; the latter reach the ids through the
// private `loadIds`.
class BatchedTrackService : public NamedTrackCalls<BatchedTrackService>, public NamedLoadIds<BatchedTrackService> {
 public:
  // The service is held by shared pointer, but the direct calls and the load ids by reference, so
  // they must outlive this object.
  explicit BatchedTrackService(track::Package& package)
      : service_(package.Service()), direct_(package.Direct()), ids_(package.LoadIds()) {}

  // ---- the queue itself ----
  void SendImmediately() { service_->SendImmediately(); }
  void PauseBatchers() { service_->Pause(); }
  void ResumeBatchers() { service_->Resume(); }
  void Dispose() { service_->Dispose(); }
  // One constant factory serves all instances. The pointer does not belong to the caller and stays
  // valid after `Dispose`.
  const JsonTrackCallFactory* GetTrackCallFactory() const {  // null after the end
    static const JsonTrackCallFactory factory{};
    return Preconditions::False(service_->IsDisposed(), "disposed") ? &factory : nullptr;
  }
  // Hands out the service's own event, so handlers are attached to the service directly; the same
  // goes for the accessors below.
  auto& OnBeforeSend() { return service_->BeforeSend; }
  auto& OnAfterSent() { return service_->AfterSent; }
  auto& OnBatchFlush() { return service_->BatchFlush; }
  auto& OnCallDropped() { return service_->CallDropped; }
  auto& OnTrackEventDropped() { return service_->EventDropped; }
  auto& OnTrackCallLoaded() { return service_->CallLoaded; }
  auto& OnTrackEventLoaded() { return service_->EventLoaded; }
  // `newCall`: it gets its number here, and the id of this run.
  void AddTrackEvent(const track::EventPtr& event, bool newCall, bool writePlayerId) {
    // A null event is logged and dropped, as there is no result to report it in. The logger is
    // written with its full name because the method `Log` below hides it in this class.
    if (event)
      service_->Add(event, newCall, writePlayerId);
    else
      ::sdk::Log<track::Service>::Error("Track event is null");
  }
  void AddTrackCall(const track::EventPtr& call, bool newCall, bool writePlayerId) {
    // Null fails this check before `IsCall` is reached, so a missing call ends here and not in
    // `AddTrackEvent`.
    if (Preconditions::True(call && call->IsCall(), "call is JsonTrackCall"))
      AddTrackEvent(call, newCall, writePlayerId);
  }

  track::DirectCalls& TrackService() { return direct_; }  // for calls that are sent immediately

  // ---- events. Messages get their result once a player is logged in.
  template <track::Trackable T>
  Task<Result<>> Log(T what, std::optional<base::Date> at = {}) {
    if (service_->IsDisposed()) return base::finished(disposed());
    // Decided at compile time: message types with an `OwnPlayerId` wait for a login, others are
    // queued straight away.
    if constexpr (requires { what.OwnPlayerId(); }) {
      const TaskSource<Result<>> answer;
      // Captures the service and not `this`, so the callback still works if this object is gone by
      // then. The copy of `answer` in it completes the task returned below.
      service_->WhenLoggedIn(
          [service = service_, what = std::move(what), at, answer](std::optional<Pid> player) mutable {
            // A player named by the caller has precedence over the one who logs in.
            if (!what.OwnPlayerId()) what.OwnPlayerId() = player;
            // Without any player the right side is not evaluated: nothing is queued, and the
            // result is "Precondition failed".
            answer.tryDone(accepted(what.OwnPlayerId() && service->Add(track::MakeEvent(what, at), false)));
          });
      return answer.task();
    } else {
      return base::finished(accepted(service_->Add(track::MakeEvent(what, at), what.kind.NamesPlayer)));
    }
  }

  using TrackMultiResult = track::DirectCalls::Accepted;
  Task<TrackMultiResult> LogMulti(const std::vector<track::EventPtr>& calls) {
    // The answers are prepared with one entry per call, so their positions match: three calls give
    // three entries.
    return addAll<TrackMultiResult>("logMulti", calls, std::vector<bool>(calls.size(), true),
                                    "BatchedTrackService is disposed");
  }
  Task<TrackMultiResult> LogMultiCount(const std::vector<track::EventPtr>& counts) { return LogMulti(counts); }
  Task<track::SendResult> LogBatch(const std::vector<track::EventPtr>& calls) { return addBatch("logBatch", calls); }
  Task<track::SendResult> LogEvents(const std::vector<track::EventPtr>& events) {
    return addBatch("logEvents", events);
  }
  using TrackEventError = track::EventError;
  Task<Result<TrackEventError>> LogEvent(const track::EventPtr& event) {
    using R = Result<TrackEventError>;
    if (service_->IsDisposed()) return ended<R>("BatchedTrackService disposed");
    // Null is refused before `Add`. Nothing is thrown here; the message is a fixed text.
    if (!event) return base::finished(R::Error({}, "Exception has been thrown in BatchedTrackService."));
    service_->Add(event);
    return base::finished(R::Success());
  }

  // Only the server knows these keys, so the calls are sent immediately.
  using SendKeyResult = track::DirectCalls::SendKey;
  using AnalyticsFlowResult = Result<track::AnalyticsFlow, track::SendError>;
  Task<SendKeyResult> BuildSendKey(const track::SendKeyOrder& order) {
    return service_->IsDisposed() ? ended<SendKeyResult>() : direct_.BuildSendKey(order);
  }
  Task<SendKeyResult> RebuildSendKey(const track::SendKeyChange& change) {
    return service_->IsDisposed() ? ended<SendKeyResult>() : direct_.RebuildSendKey(change);
  }
  Task<AnalyticsFlowResult> GetAnalyticsFlow(const std::string& appId) {
    return service_->IsDisposed() ? ended<AnalyticsFlowResult>() : direct_.GetAnalyticsFlow(appId);
  }
  Task<AnalyticsFlowResult> GetSandboxAndAnalyticsFlow(const std::string& appId) {
    return service_->IsDisposed() ? ended<AnalyticsFlowResult>() : direct_.GetSandboxAndAnalyticsFlow(appId);
  }

 private:
  using Why = ErrorInfo<track::DropCause>;
  // The result types differ in their error values, so that value stays empty and the cause
  // `ServiceDisposed` travels in the attached info, where it can be read the same way for each of
  // them.
  template <class R>
  static Task<R> ended(const char* message = "BatchedTrackService is disposed") {
    return base::finished(R::Error({}, message, std::make_shared<const Why>(track::DropCause::ServiceDisposed)));
  }
  static Result<> disposed() {
    return Result<>::Error(track::DropCause::ServiceDisposed, "BatchedTrackService is disposed");
  }
  static Result<> accepted(bool good) {
    return good ? Result<>::Success() : Result<>::Error(track::DropCause::PreconditionFailed, "Precondition failed");
  }
  Task<track::SendResult> addBatch(const char* operation, const std::vector<track::EventPtr>& events) {
    return addAll<track::SendResult>(operation, events, std::vector<track::EventVerdict>(events.size()),
                                     "BatchedTrackService disposed");
  }
  template <class R, class Answers>
  Task<R> addAll(const char* operation, const std::vector<track::EventPtr>& events, Answers answers,
                 const char* message) {
    // Checked before the loop, so after the end no event of the list is queued. An empty list is a
    // success with no answers.
    if (service_->IsDisposed()) return ended<R>(message);
    for (const track::EventPtr& event : events) service_->Add(event);
    track::TraceOperation(operation, events.size());
    return base::finished(R::Success(std::move(answers)));
  }
  // `NamedLoadIds` calls the private `loadIds` of this class and does not compile without this.
  friend NamedLoadIds<BatchedTrackService>;
  // Null tells the base class that the service is disposed.
  track::AppLoadIds* loadIds() { return service_->IsDisposed() ? nullptr : &ids_; }

  const std::shared_ptr<track::Service> service_;
  track::DirectCalls& direct_;
  track::AppLoadIds& ids_;
};

}  // namespace sdk::forms
