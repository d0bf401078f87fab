// Records for event arguments. The SDK's events pass the values themselves; a handler may take them as the record
// instead:
//
//   storage.OnJobLoaded.on([](const forms::JobEventArgs<LogEntry>& args) { queue.push_back(args.Job); });
#pragma once

#include "sdk/localization/locale.h"
#include "sdk/net/web_request.h"
#include "sdk/tasks/batcher.h"
#include "sdk/tasks/remote_log/log_service.h"

namespace sdk::forms {

struct ResultEventArgs {
  ResultEventArgs(const Result<>& result) : Result(result) {}
  const sdk::Result<> Result;
};

struct WebRequestEventArgs : sdk::WebRequestEventArgs {
  WebRequestEventArgs(const sdk::WebRequestEventArgs& args) : sdk::WebRequestEventArgs(args) {}
  WebResponsePtr Response() const { return Result ? Result->Response : nullptr; }
};

template <class TProp>
struct PropertyUpdatedEventArgs {
  PropertyUpdatedEventArgs(TProp property) : Property(std::move(property)) {}
  TProp Property;
};

template <class T>
struct JobEventArgs {
  JobEventArgs(T job) : Job(std::move(job)) {}
  T Job;
};
template <class T>
struct InsufficientJobStorageArgs {
  InsufficientJobStorageArgs(const T* jobCall) : JobCall(jobCall ? *jobCall : T()) {}
  T JobCall;
};
template <class T>
struct JobBatchEventArgs {
  JobBatchEventArgs(std::vector<CancelableJob<T>>& jobs) : Jobs(jobs) {}
  std::vector<CancelableJob<T>>& Jobs;
};

struct QueuedLogResultEventArgs {
  QueuedLogResultEventArgs(const LogBatchResult& result) : Result(result) {}
  const LogBatchResult Result;
};

struct LocaleChangedArgs {
  LocaleChangedArgs(localization::LocalePtr previous) : PrevLocale(std::move(previous)) {}
  const localization::LocalePtr PrevLocale;
};

struct PeriodicJobSchedulerUpdateEventArgs {};
struct WebSocketOpenEvent {};
struct WebSocketErrorEvent {};

}  // namespace sdk::forms
