// What the game attached to purchases that are not settled yet. A store may report a purchase long after the game that
// asked for it has ended, so every change is written down at once.
#pragma once

#include "sdk/services/payments/text_storage.h"
#include "sdk/services/payments/transactions.h"

namespace sdk::payments {

class RequestRepository {
 public:
  // Takes over what an earlier version kept in a file of its own.
  RequestRepository(std::shared_ptr<TextStorage> storage, std::string key, const std::string& legacyKey = {});

  bool Add(const PassthroughData& request);
  bool Remove(const std::string& requestId);
  bool Remove(const std::vector<PassthroughData>& requests);
  // A transaction belongs to one request only: the latest that claims it.
  bool Associate(const std::string& requestId, const std::string& transactionId);

  Passthrough FindByRequestId(const std::string& requestId) const;
  Passthrough FindByTransactionId(const std::string& transactionId) const;
  // Those without a transaction for which `matches` says yes, the latest first.
  std::vector<PassthroughData> Open(const std::function<bool(const PassthroughData&)>& matches) const;
  // The one whose purchase of this product is under way.
  Passthrough FindAssociated(const std::string& productId) const;

 private:
  using Requests = base::OrderedMap<std::string, PassthroughData>;
  using Transactions = base::OrderedMap<std::string, std::string>;  // by the request's id
  void load();
  void takeOver(const std::string& legacyKey);
  void associate(const std::string& requestId, const std::string& transactionId);
  bool save();

  const std::shared_ptr<TextStorage> storage_;
  const std::string file_;
  Requests requests_;
  Transactions transactions_;
};

}  // namespace sdk::payments
