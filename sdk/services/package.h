// The package that the start of the SDK creates for each service, and the base of their settings.
//
//   using ConversationPackage = ServicePackage<ConversationServiceBase, ConversationService>;
//   using GuildsPackage = NotifyingPackage<GuildsServiceBase, GuildsService, GuildsNotifierBase>;
#pragma once

#include "sdk/net/services_common_package.h"

namespace sdk {

// The interface for the rest of the system. TService is the abstract service.
template <class TService>
class ServicePackageBase {
 public:
  virtual ~ServicePackageBase() = default;
  virtual std::shared_ptr<TService> Service() const = 0;  // null after the end, which is logged
  virtual void Dispose() = 0;
};

// A client that uses the connection shared by all services.
template <class TService, class TClient>
class ServicePackage : public ServicePackageBase<TService> {
 public:
  explicit ServicePackage(const ServicesCommonPackageBase& common)
      : service_(std::make_shared<TClient>(common.Client())) {}
  std::shared_ptr<TService> Service() const override {
    return Preconditions::False(isDisposed_, "disposed") ? service_ : nullptr;
  }
  void Dispose() override { isDisposed_ = true; }

 private:
  const std::shared_ptr<TService> service_;
  bool isDisposed_ = false;
};

// The same with a notifier for events from the realtime channel. The service stays usable until the program ends.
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

// Base of settings: fill in a plain struct, then build it; it never changes afterwards.
//
//   struct TesselSettings : Buildable<TesselSettings> {
//     std::string Host = "127.0.0.1";
//     void Check(MultiPreconditions& checks) const { checks.NotNullOrEmpty(Host, "Host"); }  // may be left out
//   };
//   TesselSettings mine;
//   mine.Host = "10.0.0.1";
//   const auto settings = mine.Build();        // null if a check fails, which is logged
//   auto other = *settings;                    // a copy to change
template <class T>
struct Buildable {
  using Builder = T;
  std::shared_ptr<const T> Build() const {
    const T& filled = static_cast<const T&>(*this);
    if constexpr (requires(MultiPreconditions & checks) { filled.Check(checks); }) {
      MultiPreconditions checks;
      filled.Check(checks);
      if (!checks.IsSuccessful()) return nullptr;
    }
    return std::make_shared<const T>(filled);
  }
  friend bool operator==(const Buildable&, const Buildable&) = default;
};

}  // namespace sdk
