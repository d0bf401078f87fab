// Counts as online while the realtime channel is connected. Until the first session, it asks another status, which
// checks the network.
#pragma once

#include "sdk/net/net_status.h"
#include "sdk/services/realtime/client.h"

namespace sdk {

// hadSession_ divides its life: before the first session, the forwarding methods reach the
// fallback; afterwards they do nothing, and the connection alone decides.
class TesselNetStatus final : public NetStatusBase {
 public:
  static constexpr std::string_view FullName = "Qorvane.Qdk.Services.Tessel.TesselNetStatus";
  // Owns the fallback status, but not the client.
  TesselNetStatus(std::shared_ptr<TesselClientBase> tesselClient, std::shared_ptr<NetStatusBase> fallbackNetStatus);
  ~TesselNetStatus() override { Dispose(); }

  bool IsOnline() const override;
  void SetIsOnline(bool online) override;
  bool IsLagging() const override { return usable() && !hadSession_ && fallback_->IsLagging(); }
  Task<bool> WaitUntilOnline() override;
  Task<bool> RunWhenOnline(std::function<void(bool)> action, base::TimeSpan timeout) override;
  Task<bool> WaitForFirstCheck() override;
  void AfterFirstCheckPerformed(std::function<void(bool)> action) override;
  void StartPeriodicCheck() override { forwardToFallback(&NetStatusBase::StartPeriodicCheck); }
  void StopPeriodicCheck() override { forwardToFallback(&NetStatusBase::StopPeriodicCheck); }
  void NotifyRequestStarted(base::TimeSpan timeout) override {
    forwardToFallback(&NetStatusBase::NotifyRequestStarted, timeout);
  }
  void NotifyRequestSuccess(const WebRequestEventArgs* request = nullptr) override {
    forwardToFallback(&NetStatusBase::NotifyRequestSuccess, request);
  }
  void NotifyRequestError() override { forwardToFallback(&NetStatusBase::NotifyRequestError); }
  void Dispose() override;

 private:
  // The methods ask this before they use the fallback, which may be null if the constructor
  // refused its arguments.
  bool usable() const { return Preconditions::False(isDisposed_, "disposed"); }
  // A is deduced from both the method and the arguments, so their types must agree exactly; a
  // method that takes a reference would not compile here.
  template <class... A>
  void forwardToFallback(void (NetStatusBase::*what)(A...), A... args) {
    if (usable() && !hadSession_) ((*fallback_).*what)(args...);
  }
  // Ends at once while online, otherwise at the next session: a connection that is merely restored
  // does not end the wait.
  Task<bool> nextSession();

  std::shared_ptr<TesselClientBase> client_;
  std::shared_ptr<NetStatusBase> fallback_;
  base::Subscriptions subscriptions_;
  // hadSession_ and hasChecked_ go from false to true once and stay there.
  bool hadSession_ = false, isDisposed_ = false, isOnline_ = false, hasChecked_ = false;
  TaskSource<bool> session_, firstCheck_;
};

}  // namespace sdk
