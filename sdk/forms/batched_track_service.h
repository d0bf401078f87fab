// The queue of the tracking service as older programs call it: every call is answered, and a refusal says why.
// "Success" means queued.
#pragma once

#include "sdk/services/track/package.h"

namespace sdk::forms {

class BatchedTrackService {
 public:
  explicit BatchedTrackService(std::shared_ptr<track::Service> service) : service_(std::move(service)) {}

  // `LogCount(…)` is `Log(Count{…})`. Messages are answered once somebody is logged in.
  template <track::Trackable T>
  Task<Result<>> Log(T what, std::optional<base::Date> at = {}) {
    if (service_->IsDisposed()) return base::finished(disposed());
    track::trace(what);
    if constexpr (requires { what.Own(); }) {
      const TaskSource<Result<>> answer;
      service_->WhenLoggedIn([service = service_, what = std::move(what), at, answer](Pid player) mutable {
        if (!what.Own()) what.Own() = player;
        answer.tryDone(accepted(service->Add(track::makeEvent(what, at), false)));
      });
      return answer.task();
    } else {
      return base::finished(accepted(service_->Add(track::makeEvent(what, at), what.kind.NamesPlayer)));
    }
  }

  using TrackMultiResult = track::DirectCalls::Accepted;
  Task<TrackMultiResult> LogMulti(const std::vector<track::EventPtr>& calls) {
    return addAll<TrackMultiResult>(calls, std::vector<bool>(calls.size(), true), "BatchedTrackService is disposed");
  }
  Task<TrackMultiResult> LogMultiCount(const std::vector<track::EventPtr>& counts) { return LogMulti(counts); }
  Task<track::SendResult> LogBatch(const std::vector<track::EventPtr>& calls) { return LogEvents(calls); }
  Task<track::SendResult> LogEvents(const std::vector<track::EventPtr>& events) {
    return addAll<track::SendResult>(events, std::vector<track::EventVerdict>(events.size()),
                                     "BatchedTrackService disposed");
  }

 private:
  using Why = ErrorInfo<track::DropCause>;
  static Result<> disposed() {
    return Result<>::Error(track::DropCause::ServiceDisposed, "BatchedTrackService is disposed");
  }
  static Result<> accepted(bool good) {
    return good ? Result<>::Success() : Result<>::Error(track::DropCause::PreconditionFailed, "Precondition failed");
  }
  template <class R, class Answers>
  Task<R> addAll(const std::vector<track::EventPtr>& events, Answers answers, const char* message) {
    if (service_->IsDisposed())
      return base::finished(R::Error({}, message, std::make_shared<const Why>(track::DropCause::ServiceDisposed)));
    for (const track::EventPtr& event : events) service_->Add(event);
    return base::finished(R::Success(std::move(answers)));
  }
  const std::shared_ptr<track::Service> service_;
};

}  // namespace sdk::forms
