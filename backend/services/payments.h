// Checks the receipts of purchases, and records who bought what and whether it was consumed or refunded.
#pragma once

#include "backend/front/service.h"
#include "base/data/ordered.h"

namespace backend {

class Payments : public Service {
 public:
  explicit Payments(Backend& backend);

  // The recorded purchase in the service's format; null if there is none, if it was refunded, or if its
  // buyer's account was deleted.
  base::Value find(std::string_view transactionId) const;

  // How a store signs its receipts: hexadecimal HMAC-SHA256.
  static std::string sign(const std::string& storeKey, std::string_view receipt);

  void forgetPlayer(const std::string& player) override;

  // "refund" marks the transaction with the detail's id as refunded. "pending": the next purchases are answered as not
  // decided yet, as many as the detail says. "risk": the next purchase is refused before the player pays.
  bool setFault(const std::string& name, const base::Value& detail) override;

 private:
  Response initialize(const Call& call);
  Response create(const Call& call);
  Response history(const Call& call) const;
  bool isGenuine(const base::Value& body) const;
  void writePurchase(const base::Value& purchase);
  void markPurchase(const base::Value& purchase, const char* mark);

  Backend& backend_;
  const std::string folder_;
  base::OrderedMap<std::string, base::Value> purchases_;  // by transaction
  int64_t pendingResponses_ = 0;
  bool refusesNextPurchase_ = false;
};

}  // namespace backend
