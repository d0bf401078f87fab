// The data that the game attached to unsettled purchases. A store may report a purchase in a later run of the game, so
// every change is saved immediately.
#pragma once

#include "sdk/services/payments/text_storage.h"
#include "sdk/services/payments/transactions.h"

namespace sdk::payments {

// The keys of a request in a file. An earlier version used other names for two of them.
struct RequestKeys {
  const char *PurchaseRequestIdKey, *ProductIdKey, *StartTimeKey, *MetadataKey, *PurchasableItemKey;
};
inline constexpr RequestKeys kRequestKeys{"request_id", "product_id", "start_time", "metadata", "item"},
    kLegacyRequestKeys{"request_id", "product_id", "start_time_8601", "metadata", "purchasable_item"};
base::Value WriteRequest(const PassthroughData& request, const RequestKeys& keys = kRequestKeys);
// Throws if a required member is missing.
PassthroughData ReadRequest(const base::Value& json, const RequestKeys& keys = kRequestKeys);

struct HeldRequests {
  base::OrderedMap<std::string, PassthroughData> PassthroughDataSet;
  base::OrderedMap<std::string, std::string> AssociatedSet;  // request id -> transaction id
};
std::optional<HeldRequests> ReadLegacyRequests(const base::OptText& file);  // empty if the file has another format

class RequestRepository {
 public:
  static constexpr std::string_view FullName = "Qorvane.Payments.IAP.Impl.PassthroughDataRepository";
  // Also imports the file of an earlier version.
  RequestRepository(std::shared_ptr<TextStorage> storage, std::string key, const std::string& legacyKey = {});

  bool Add(const PassthroughData& request);
  bool Remove(const std::string& requestId);
  // Removes those that exist; calls `onRemove` for each first.
  bool Remove(const std::vector<PassthroughData>& requests,
              const std::function<void(const PassthroughData&)>& onRemove = nullptr);
  // A transaction belongs to only one request: the last one associated with it.
  bool Associate(const std::string& requestId, const std::string& transactionId);

  Passthrough FindByRequestId(const std::string& requestId) const;
  Passthrough FindByTransactionId(const std::string& transactionId) const;
  // The matching requests without a transaction, the latest first.
  std::vector<PassthroughData> Open(const std::function<bool(const PassthroughData&)>& matches) const;
  // The request whose purchase of this product is in progress.
  Passthrough FindAssociated(const std::string& productId) const;

 protected:
  base::OrderedMap<std::string, PassthroughData> requests_;
  base::OrderedMap<std::string, std::string> transactions_;  // request id -> transaction id

 private:
  void load();
  void importLegacyFile(const std::string& legacyKey);
  void associateUnsaved(const std::string& requestId, const std::string& transactionId);
  bool save();

  const std::shared_ptr<TextStorage> storage_;
  const std::string file_;
};

}  // namespace sdk::payments
