#include "sdk/net/net_status.h"

#include "base/io/tcp.h"
#include "base/tasks/clock.h"
#include "sdk/tasks/task_util.h"

namespace sdk {

using StatusLog = Log<NetStatus>;

namespace {

// Marks the errors of a task as handled; its callback deals with them.
template <class T>
void markErrorsHandled(const Task<T>& task) {
  task.onEnd([task] { (void)task.errors(); });
}

}  // namespace

NetStatus::NetStatus(std::shared_ptr<WebClientBase> webClient, std::shared_ptr<ThreadDispatcherBase> threadDispatcher,
                     std::shared_ptr<const NetSettings> settings, DnsResolver dnsResolver)
    : NetStatusCommon(std::move(settings), std::move(threadDispatcher)),
      dnsResolver_(dnsResolver ? std::move(dnsResolver) : DnsResolver(base::resolveHost)) {
  const bool hasClient = Preconditions::NotNull(webClient, "webClient");
  const bool hasDispatcher = Preconditions::NotNull(threadDispatcher_, "threadDispatcher");
  if (!hasClient || !hasDispatcher) {
    NetStatusCommon::Dispose();
    return;
  }
  webClient_ = std::move(webClient);
  WebEvents& events = webClient_->Events();
  const auto observe = [this](const WebRequestEventArgs& args) { onRequest(args); };
  requestSubscriptions_ += events.OnError.on(observe);
  requestSubscriptions_ += events.OnSuccess.on(observe);
  requestSubscriptions_ += events.OnRequestStarted.on(observe);
}

// Any response, even an error, means that the device is online.
void NetStatus::onRequest(const WebRequestEventArgs& args) {
  if (!args.Result) return NotifyRequestStarted(args.Request->Call.TimeoutTimeSpan);
  const WebError error = args.Result->PeekSuccessful() ? WebError::None : args.Result->ErrorInfo()->Error.ErrorType;
  switch (error) {
    case WebError::NoDns:
    case WebError::NoInternet:
    case WebError::Timeout:
    case WebError::ProgressTimeout:
    case WebError::SslError:
      return NotifyRequestError();
    default:
      return NotifyRequestSuccess(&args);
  }
}

void NetStatus::endCheck(std::shared_ptr<Check> check, Network network) {
  const bool isOnline = network == Network::Online;
  if (check != check_) return;  // replaced by a newer check
  check_ = nullptr;
  // Also if a listener throws, or there would be no further check.
  const base::Hold cleanup([check, isOnline] { check->source.tryDone(isOnline); });
  SetIsOnline(isOnline);
  StatusLog::Debug("Active check finished, IsOnline: {0}", isOnline);
}

void NetStatus::cancelCheck() {
  if (!check_) return;
  StatusLog::Trace("canceling ActiveCheck, treating operation as failed / offline");
  endCheck(check_, Network::Offline);
}

Task<bool> NetStatus::ActiveCheck() {
  StatusLog::Trace("Started active check");
  cancelCheck();
  const auto check = std::make_shared<Check>();
  check_ = check;
  const Task<bool> task = check->source.task();
  if (const auto literal = base::parseAddress(settings_->ActiveCheckUrl)) {
    connectTo(check, literal->text);
    return task;
  }
  markErrorsHandled(CallbackWithTimeout(
      dnsResolver_(settings_->ActiveCheckUrl),
      [this, invoke = invoker(), check](const Task<std::vector<base::Address>>& found, bool hasTimedOut) {
        base::OptText address;
        if (!hasTimedOut && found.succeeded()) {
          for (const base::Address& candidate : found.value()) {
            if (candidate.kind == base::AddressKind::V4 && !address) address = candidate.text;
          }
        }
        invoke([this, check, address] { connectTo(check, address); });
      },
      settings_->ActiveCheckTimeoutTimeSpan, threadDispatcher_));
  return task;
}

void NetStatus::connectTo(const std::shared_ptr<Check>& check, const base::OptText& address) {
  if (check != check_) return;
  if (!address) return endCheck(check, Network::Offline);
  markErrorsHandled(CallbackWithTimeout(
      TestConnect(*address, settings_->ActiveCheckPort),
      [this, invoke = invoker(), check](const Task<bool>& connected, bool hasTimedOut) {
        const bool wasReached = !hasTimedOut && connected.succeeded() && connected.value();
        invoke([this, check, wasReached] {
          endCheck(check, wasReached && !ForceFailPeriodicCheck ? Network::Online : Network::Offline);
        });
      },
      settings_->ActiveCheckTimeoutTimeSpan, threadDispatcher_));
}

// Sends nothing: it is enough if the connection opens.
Task<bool> NetStatus::TestConnect(std::string host, int port) {
  const auto client = std::make_shared<base::TcpClient>(base::TcpClient::Send::AtOnce);
  const auto connectTask = client->connect(std::move(host), port);
  // Otherwise an attempt that no check waits for any more could stay open for minutes.
  base::delay(settings_->ActiveCheckTimeoutTimeSpan).onEnd([attempt = std::weak_ptr(client)] {
    if (const auto open = attempt.lock()) open->close();
  });
  co_await WaitForEnd(connectTask);
  if (connectTask.outcome() == base::Outcome::Faulted) {
    StatusLog::Error("{0}Connect thrown an exception: {1}", base::TcpClient::isPort(port) ? "End" : "Begin",
                     base::messageOf(connectTask.errors().front()));
  }
  co_return client->connected();
}

void NetStatus::Dispose() {
  if (disposed()) return;
  cancelCheck();
  requestSubscriptions_.end();
  NetStatusCommon::Dispose();
}

ReachabilityNetStatus::ReachabilityNetStatus(std::function<ReachabilityKind()> internetReachabilityFunc,
                                             std::shared_ptr<const NetSettings> settings,
                                             std::shared_ptr<ThreadDispatcherBase> threadDispatcher)
    : NetStatusCommon(std::move(settings), std::move(threadDispatcher)) {
  if (!Preconditions::NotNull(internetReachabilityFunc, "internetReachabilityFunc")) {
    NetStatusCommon::Dispose();
    return;
  }
  askReachability_ = std::move(internetReachabilityFunc);
}

Task<bool> ReachabilityNetStatus::ActiveCheck() {
  SetReachability(askReachability_());
  return base::finished(true);
}

void ReachabilityNetStatus::SetReachability(ReachabilityKind value) {
  if (!usable()) return;
  Log<ReachabilityNetStatus>::Trace("Set reachability: {0}", value);
  const ReachabilityKind before = std::exchange(reachability_, value);
  SetIsOnline(value != ReachabilityKind::NotReachable);
  if (before == value) return;
  const bool isLost = value == ReachabilityKind::NotReachable, isLocal = value == ReachabilityKind::LocalArea;
  const auto& event = isLost ? LostReachability : isLocal ? GainedLocalAreaNet : GainedCarrierDataNet;
  if (event.empty()) return;
  Log<ReachabilityNetStatus>::Trace("Firing event=({0})", isLost    ? "Lost reachability"
                                                          : isLocal ? "Gained local area net"
                                                                    : "Gained carrier data net");
  event.raise();
}

bool ReachabilityNetStatus::GetLatestOnlineStatus() {
  if (!usable()) return false;
  if (!isChecking_) SetIsOnline(askReachability_() != ReachabilityKind::NotReachable);
  return IsOnline();
}

void ReachabilityNetStatus::StartPeriodicCheck() {
  if (!usable() || std::exchange(isChecking_, true)) return;
  NetStatusCommon::StartPeriodicCheck();
}

void ReachabilityNetStatus::StopPeriodicCheck() {
  if (std::exchange(isChecking_, false)) NetStatusCommon::StopPeriodicCheck();
}

}  // namespace sdk
