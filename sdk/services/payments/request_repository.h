// What the game attached to purchases that are not settled yet. A store may report a purchase long after the game that
// asked for it has ended, so every change is written down at once.
#pragma once

#include "sdk/services/payments/text_storage.h"
#include "sdk/services/payments/transactions.h"

namespace sdk::payments {

// By which names a file knows the parts of a request. An earlier version called two of them otherwise.
struct RequestKeys {
  const char *PurchaseRequestIdKey, *ProductIdKey, *StartTimeKey, *MetadataKey, *PurchasableItemKey;
};
inline constexpr RequestKeys kRequestKeys{"request_id", "product_id", "start_time", "metadata", "item"},
    kLegacyRequestKeys{"request_id", "product_id", "start_time_8601", "metadata", "purchasable_item"};
base::Value writeRequest(const PassthroughData& request, const RequestKeys& keys = kRequestKeys);
// Throws when something is missing that cannot be missing.
PassthroughData readRequest(const base::Value& json, const RequestKeys& keys = kRequestKeys);

struct HeldRequests {
  base::OrderedMap<std::string, PassthroughData> PassthroughDataSet;
  base::OrderedMap<std::string, std::string> AssociatedSet;  // the transactions, by the request's id
};
std::optional<HeldRequests> readLegacyRequests(const base::OptText& file);  // none: it is no such file

class RequestRepository {
 public:
  static constexpr std::string_view FullName = "Qorvane.Payments.IAP.Impl.PassthroughDataRepository";
  // Takes over what an earlier version kept in a file of its own.
  RequestRepository(std::shared_ptr<TextStorage> storage, std::string key, const std::string& legacyKey = {});

  bool Add(const PassthroughData& request);
  bool Remove(const std::string& requestId);
  // Those that are there, each after `onRemove` has heard of it.
  bool Remove(const std::vector<PassthroughData>& requests,
              const std::function<void(const PassthroughData&)>& onRemove = nullptr);
  // A transaction belongs to one request only: the latest that claims it.
  bool Associate(const std::string& requestId, const std::string& transactionId);

  Passthrough FindByRequestId(const std::string& requestId) const;
  Passthrough FindByTransactionId(const std::string& transactionId) const;
  // Those without a transaction for which `matches` says yes, the latest first.
  std::vector<PassthroughData> Open(const std::function<bool(const PassthroughData&)>& matches) const;
  // The one whose purchase of this product is under way.
  Passthrough FindAssociated(const std::string& productId) const;

 protected:
  base::OrderedMap<std::string, PassthroughData> requests_;
  base::OrderedMap<std::string, std::string> transactions_;  // by the request's id

 private:
  void load();
  void takeOver(const std::string& legacyKey);
  void associate(const std::string& requestId, const std::string& transactionId);
  bool save();

  const std::shared_ptr<TextStorage> storage_;
  const std::string file_;
};

}  // namespace sdk::payments
