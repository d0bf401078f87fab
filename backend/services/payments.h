// The shop's books: which receipts are genuine, who has bought what with them, and what is still to be handed over.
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

  // "refund" (the transaction's id), "pending" (a number of responses), "risk": the next purchase is refused
  // beforehand.
  bool setFault(const std::string& name, const base::Value& detail) override;

 private:
  Response initialize(const Call& call);
  Response create(const Call& call);
  Response history(const Call& call) const;
  bool isGenuine(const base::Value& body) const;
  void writePurchase(const base::Value& purchase);
  void markPurchase(const base::Value& purchase, const char* how);

  Backend& backend_;
  const std::string folder_;
  base::OrderedMap<std::string, base::Value> purchases_;  // by transaction
  int64_t pendingResponses_ = 0;
  bool refusesNextPurchase_ = false;
};

}  // namespace backend
