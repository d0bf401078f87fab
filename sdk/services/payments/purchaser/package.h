#pragma once

#include "sdk/services/payments/purchaser/purchaser.h"

namespace sdk {

class InAppPurchasePackage {
 public:
  explicit InAppPurchasePackage(payments::InAppPurchaser::Needs needs)
      : purchaser_(std::make_shared<payments::InAppPurchaser>(std::move(needs))) {}
  const std::shared_ptr<payments::InAppPurchaser>& InAppPurchaser() const { return purchaser_; }
  void Dispose() { purchaser_.reset(); }

 private:
  std::shared_ptr<payments::InAppPurchaser> purchaser_;
};

}  // namespace sdk
