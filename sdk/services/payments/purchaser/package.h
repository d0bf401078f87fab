// Starts and ends the purchaser, and finds the current one for callers without access to the SDK.
#pragma once

#include "sdk/services/payments/purchaser/purchaser.h"

namespace sdk {

class InAppPurchasePackage {
 public:
  explicit InAppPurchasePackage(payments::InAppPurchaser::Needs needs)
      : settings_(needs.Settings), purchaser_(std::make_shared<payments::InAppPurchaser>(std::move(needs))) {
    Instance() = this;
  }
  ~InAppPurchasePackage() { Dispose(); }
  InAppPurchasePackage(const InAppPurchasePackage&) = delete;
  static InAppPurchasePackage*& Instance() {  // the most recent one; null once any has ended
    static InAppPurchasePackage* latest = nullptr;
    return latest;
  }

  const std::shared_ptr<payments::InAppPurchaser>& InAppPurchaser() const { return purchaser_; }
  const payments::InAppPurchaseSettingsPtr& Settings() const { return settings_; }
  void Dispose() {
    if (purchaser_->IsDisposed()) return;
    Instance() = nullptr;
    purchaser_->Dispose();  // not destroyed, as this may be called from one of its events
  }

 private:
  const payments::InAppPurchaseSettingsPtr settings_;
  const std::shared_ptr<payments::InAppPurchaser> purchaser_;
};

}  // namespace sdk
