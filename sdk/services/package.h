// What the start of the SDK builds for each service, and the settings that go into it.
//
//   using ConversationPackage = ServicePackage<ConversationServiceBase, ConversationService>;
//   using GuildsPackage = NotifyingPackage<GuildsServiceBase, GuildsService, GuildsNotifierBase>;
#pragma once

#include "sdk/net/services_common_package.h"

namespace sdk {

// As the rest of the system sees it. TService is the abstract service.
template <class TService>
class ServicePackageBase {
 public:
  virtual ~ServicePackageBase() = default;
  virtual std::shared_ptr<TService> Service() const = 0;  // none after the end, which the log tells
  virtual void Dispose() = 0;
};

// One client on the connection that all services share.
template <class TService, class TClient>
class ServicePackage : public ServicePackageBase<TService> {
 public:
  explicit ServicePackage(const ServicesCommonPackageBase& common)
      : service_(std::make_shared<TClient>(common.Client())) {}
  std::shared_ptr<TService> Service() const override {
    return Preconditions::False(disposed_, "disposed") ? service_ : nullptr;
  }
  void Dispose() override { disposed_ = true; }

 private:
  const std::shared_ptr<TService> service_;
  bool disposed_ = false;
};

// With what the realtime channel tells of the service. The client stays usable to the end of the program.
template <class TService, class TClient, class TNotifier>
class NotifyingPackage : public ServicePackageBase<TService> {
 public:
  NotifyingPackage(const ServicesCommonPackageBase& common, std::shared_ptr<TNotifier> notifier) {
    if (!Preconditions::NotNull(notifier, "notifier")) return;
    service_ = std::make_shared<TClient>(common.Client());
    notifier_ = std::move(notifier);
  }
  std::shared_ptr<TService> Service() const override { return service_; }
  const std::shared_ptr<TNotifier>& Notifier() const { return notifier_; }
  void Dispose() override {
    if (notifier_) notifier_->Dispose();
  }

 private:
  std::shared_ptr<TService> service_;
  std::shared_ptr<TNotifier> notifier_;
};

// Settings are a plain struct that is filled in and then built; nothing changes them afterwards.
//
//   struct TesselSettings : Buildable<TesselSettings> {
//     std::string Host = "127.0.0.1";
//     void check(MultiPreconditions& checks) const { checks.NotNullOrEmpty(Host, "Host"); }  // may be left out
//   };
//   TesselSettings mine;
//   mine.Host = "10.0.0.1";
//   const auto settings = mine.Build();        // none when a check fails, which the log tells
//   auto other = *settings;                    // and a variant of it
template <class T>
struct Buildable {
  std::shared_ptr<const T> Build() const {
    const T& filled = static_cast<const T&>(*this);
    if constexpr (requires(MultiPreconditions & checks) { filled.check(checks); }) {
      MultiPreconditions checks;
      filled.check(checks);
      if (!checks.IsSuccessful()) return nullptr;
    }
    return std::make_shared<const T>(filled);
  }
  friend bool operator==(const Buildable&, const Buildable&) = default;
};

}  // namespace sdk
