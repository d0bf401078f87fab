// Whether the device reaches the publisher's services, and whether they are slow. It observes all web requests and also
// checks regularly. Main thread only; its dispatcher must call back there, too.
#pragma once

#include "base/io/host.h"
#include "base/tasks/life.h"
#include "sdk/net/net_settings.h"
#include "sdk/net/web_client.h"

namespace sdk {

class NetStatusBase {
 public:
  virtual ~NetStatusBase() = default;
  NetStatusBase(const NetStatusBase&) = delete;

  // Handlers are called directly: their exceptions reach the code that changed the status.
  base::Event<> WentOnline, WentOffline, StatusChanged;
  base::Event<> ConnectionUpdated;    // at each report, changed or not
  base::Event<> FirstCheckPerformed;  // once: from then on the status is valid

  virtual bool IsOnline() const = 0;
  virtual void SetIsOnline(bool online) = 0;
  virtual bool IsLagging() const = 0;
  virtual Task<bool> WaitUntilOnline() = 0;
  // True if it is online in time. A timeout of zero means no limit.
  virtual Task<bool> RunWhenOnline(std::function<void(bool online)> action, base::TimeSpan timeout) = 0;
  virtual Task<bool> WaitForFirstCheck() = 0;
  virtual void AfterFirstCheckPerformed(std::function<void(bool online)> action) = 0;
  virtual void StartPeriodicCheck() = 0;
  virtual void StopPeriodicCheck() = 0;
  virtual void NotifyRequestStarted(base::TimeSpan timeout) = 0;
  virtual void NotifyRequestSuccess(const WebRequestEventArgs* request = nullptr) = 0;
  virtual void NotifyRequestError() = 0;
  virtual void Dispose() = 0;

 protected:
  NetStatusBase() = default;
};

// Everything but how to check.
class NetStatusCommon : public NetStatusBase {
 public:
  static constexpr std::string_view FullName = "Qorvane.Core.Net.NetStatusCommon";

  bool IsOnline() const override { return usable() && isOnline_; }
  void SetIsOnline(bool online) override;
  bool IsLagging() const override;
  Task<bool> WaitUntilOnline() override;
  Task<bool> RunWhenOnline(std::function<void(bool)> action, base::TimeSpan timeout) override;
  Task<bool> WaitForFirstCheck() override;
  void AfterFirstCheckPerformed(std::function<void(bool)> action) override;
  void StartPeriodicCheck() override;
  void StopPeriodicCheck() override { checksPeriodically_ = false; }
  void NotifyRequestStarted(base::TimeSpan timeout) override;
  void NotifyRequestSuccess(const WebRequestEventArgs* request = nullptr) override;
  void NotifyRequestError() override;
  void Dispose() override;

 protected:
  NetStatusCommon(std::shared_ptr<const NetSettings> settings, std::shared_ptr<ThreadDispatcherBase> threadDispatcher);
  virtual Task<bool> ActiveCheck() = 0;
  bool usable() const { return Preconditions::False(isDisposed_, "disposed"); }
  bool disposed() const { return isDisposed_; }
  // Returns a function that passes work from any thread to the dispatcher, where it runs unless this object is gone.
  auto invoker() const {
    return [dispatcher = threadDispatcher_, alive = life_.ref()](std::function<void()> work) {
      dispatcher->Invoke([alive, work = std::move(work)] {
        if (alive) work();
      });
    };
  }

  std::shared_ptr<const NetSettings> settings_;
  std::shared_ptr<ThreadDispatcherBase> threadDispatcher_;

 private:
  void checkRepeatedly(int number);

  bool isDisposed_ = false, isOnline_ = false, hasChecked_ = false, checksPeriodically_ = false;
  bool isTimingRequest_ = false, isLagging_ = false;  // whether a request is timed; whether the last one was slow
  base::TimeSpan lagStartsAt_;
  int checkLoop_ = 0;  // number of the current check loop; older loops stop
  TaskSource<bool> wentOnline_, firstCheck_;
  base::Life life_;
};

// Looks up the host of the services and opens a connection to it.
class NetStatus : public NetStatusCommon {
 public:
  static constexpr std::string_view FullName = "Qorvane.Core.Net.NetStatus";
  using DnsResolver = std::function<Task<std::vector<base::Address>>(std::string host)>;

  NetStatus(std::shared_ptr<WebClientBase> webClient, std::shared_ptr<ThreadDispatcherBase> threadDispatcher,
            std::shared_ptr<const NetSettings> settings, DnsResolver dnsResolver = base::resolveHost);
  ~NetStatus() override { Dispose(); }
  void Dispose() override;

  bool ForceFailPeriodicCheck = false;
  virtual Task<bool> TestConnect(std::string host, int port);

 protected:
  Task<bool> ActiveCheck() override;

 private:
  struct Check {
    TaskSource<bool> source;
  };
  void onRequest(const WebRequestEventArgs& args);
  void connectTo(const std::shared_ptr<Check>& check, const base::OptText& address);
  enum class Network : uint8_t { Offline, Online };
  void endCheck(std::shared_ptr<Check> check, Network network);
  void cancelCheck();

  std::shared_ptr<WebClientBase> webClient_;
  DnsResolver dnsResolver_;
  base::Subscriptions requestSubscriptions_;
  std::shared_ptr<Check> check_;  // the running check
};

enum class ReachabilityKind : int32_t { NotReachable, CarrierData, LocalArea };

// Believes what the device says of its network.
class ReachabilityNetStatus : public NetStatusCommon {
 public:
  static constexpr std::string_view FullName = "Qorvane.Core.Net.ReachabilityNetStatus";
  ReachabilityNetStatus(std::function<ReachabilityKind()> internetReachabilityFunc,
                        std::shared_ptr<const NetSettings> settings,
                        std::shared_ptr<ThreadDispatcherBase> threadDispatcher);
  ~ReachabilityNetStatus() override { Dispose(); }

  base::Event<> LostReachability, GainedCarrierDataNet, GainedLocalAreaNet;
  ReachabilityKind Reachability() const { return usable() ? reachability_ : ReachabilityKind::NotReachable; }
  void SetReachability(ReachabilityKind value);
  bool GetLatestOnlineStatus();  // asks the device, unless the regular check does so anyway
  void StartPeriodicCheck() override;
  void StopPeriodicCheck() override;

 protected:
  Task<bool> ActiveCheck() override;

 private:
  std::function<ReachabilityKind()> askReachability_;
  ReachabilityKind reachability_ = ReachabilityKind::NotReachable;
  bool isChecking_ = false;
};

}  // namespace sdk

template <>
struct base::Names<sdk::ReachabilityKind> {
  using enum sdk::ReachabilityKind;
  static constexpr EnumName list[] = {
      {"NotReachable", NotReachable}, {"CarrierData", CarrierData}, {"LocalArea", LocalArea}};
};
