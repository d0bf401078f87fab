#include "sdk/services/payments/request_repository.h"

#include "sdk/core/collections_util.h"
#include "sdk/core/json.h"
#include "sdk/core/preconditions.h"
#include "sdk/core/time_util.h"

namespace sdk::payments {

using base::Value;
using Util = CollectionsUtil;
using KeptLog = Log<RequestRepository>;

Value writeRequest(const PassthroughData& request, const RequestKeys& keys) {
  return Value::map(
      {{keys.PurchaseRequestIdKey, request.PurchaseRequestId},
       {keys.ProductIdKey, request.ProductId},
       {keys.StartTimeKey, base::toText(request.StartTime, "o")},
       {keys.MetadataKey, request.Metadata},
       {keys.PurchasableItemKey, request.PurchasableItem ? toJson(*request.PurchasableItem) : Value::map()}});
}

PassthroughData readRequest(const Value& json, const RequestKeys& keys) {
  PassthroughData request;
  request.PurchaseRequestId = Util::GetStringOrThrow(json, keys.PurchaseRequestIdKey);
  request.ProductId = Util::GetStringOrThrow(json, keys.ProductIdKey);
  const std::string time = Util::GetStringOrThrow(json, keys.StartTimeKey);
  if (base::OffsetDate start; base::parse(time, start) == base::Parse::Ok) {
    request.StartTime = {start.utcTicks(), base::DateKind::Utc};
  } else {
    KeptLog::Warn("Cannot parse date for PassthroughData. StartTime={0}, code=purchase_requests_load_failed", time);
    request.StartTime = TimeUtil::CurrentDateTime();
  }
  request.Metadata = Util::GetDictionaryOrThrow(json, keys.MetadataKey);
  if (const Value item = json[keys.PurchasableItemKey]; item.size() > 0)
    request.PurchasableItem = readPurchasableItem(item);
  return request;
}

namespace {

std::optional<PassthroughData> readIfGood(const Value& json, const RequestKeys& keys) {
  try {
    return readRequest(json, keys);
  } catch (const base::Error& error) {
    KeptLog::Warn(error, "Failed to load a purchase request: {0}", json);
    return std::nullopt;
  }
}

// How much is known of a request.
auto completeness(const PassthroughData& request) {
  return std::tuple(!request.ProductId.empty(), !request.PurchaseRequestId.empty(), request.PurchasableItem != nullptr);
}

Value parsed(const base::OptText& text) {
  try {
    return text ? Json::Deserialize(*text) : Value();
  } catch (const base::Error&) {
    return {};
  }
}

}  // namespace

RequestRepository::RequestRepository(std::shared_ptr<TextStorage> storage, std::string key,
                                     const std::string& legacyKey)
    : storage_(std::move(storage)), file_(std::move(key) + ".json") {
  if (storage_->Exists(file_)) load();
  if (!legacyKey.empty() && storage_->Exists(legacyKey)) takeOver(legacyKey);
}

void RequestRepository::load() {
  const auto text = storage_->Load(file_);
  const Value held = parsed(text);
  if (!held["passthroughData"].isMap()) {
    // It may name purchases that are paid for: the next change must not write over it.
    KeptLog::Error("The kept purchase requests are malformed. code=passthrough_data_load_failed");
    if (text) storage_->Save(file_ + ".damaged", *text);
    return;
  }
  for (const auto& [id, one] : held["passthroughData"].asMap()) {
    if (auto request = readIfGood(one, kRequestKeys))
      requests_.add(std::string(std::string_view(id)), std::move(*request));
  }
  Util::SafeForEach<std::string>(held["associated"], [this](std::string_view id, std::string transaction) {
    transactions_.set(std::string(id), std::move(transaction));
  });
}

std::optional<HeldRequests> readLegacyRequests(const base::OptText& file) {
  const Value list = parsed(file);
  if (!list.isList()) return std::nullopt;
  HeldRequests held;
  for (const Value& one : list.asList()) {
    const auto request = readIfGood(one, kLegacyRequestKeys);
    if (!request || !held.PassthroughDataSet.add(request->PurchaseRequestId, *request)) continue;
    std::string transaction = Util::GetString(one, "transaction_id");
    if (!transaction.empty()) held.AssociatedSet.set(request->PurchaseRequestId, std::move(transaction));
  }
  return held;
}

void RequestRepository::takeOver(const std::string& legacyKey) {
  const auto taken = readLegacyRequests(storage_->Load(legacyKey));
  if (!taken) return;  // left where it is
  for (const auto& [id, request] : taken->PassthroughDataSet) {
    const PassthroughData* known = requests_.find(id);
    if (!known || completeness(request) > completeness(*known)) requests_.set(id, request);
  }
  for (const auto& [id, transaction] : taken->AssociatedSet) associate(id, transaction);
  if (save()) storage_->Delete(legacyKey);
}

bool RequestRepository::save() {
  Value requests = Value::map();
  for (const auto& [id, request] : requests_) requests.asMap().set(id, writeRequest(request));
  const Value all = Value::map({{"passthroughData", requests}, {"associated", toJson(transactions_)}});
  return storage_->Save(file_, Json::Serialize(all));
}

bool RequestRepository::Add(const PassthroughData& request) {
  requests_.set(request.PurchaseRequestId, request);
  return save();
}

bool RequestRepository::Remove(const std::string& requestId) {
  transactions_.remove(requestId);
  return requests_.remove(requestId) && save();
}

bool RequestRepository::Remove(const std::vector<PassthroughData>& requests,
                               const std::function<void(const PassthroughData&)>& onRemove) {
  bool any = false;
  for (const PassthroughData& request : requests) {
    if (!requests_.contains(request.PurchaseRequestId)) continue;
    try {
      if (onRemove) onRemove(request);
    } catch (...) {
      KeptLog::Error(std::current_exception(), "A purchase request goes, and who should hear of it has failed.");
    }
    transactions_.remove(request.PurchaseRequestId);
    any |= requests_.remove(request.PurchaseRequestId);
  }
  return any && save();
}

void RequestRepository::associate(const std::string& requestId, const std::string& transactionId) {
  for (const std::string& other : transactions_.keys()) {
    if (transactions_.at(other) == transactionId) transactions_.remove(other);
  }
  transactions_.set(requestId, transactionId);
}

bool RequestRepository::Associate(const std::string& requestId, const std::string& transactionId) {
  if (!Preconditions::True(requests_.contains(requestId), "There is no purchase request {0} for transaction {1}.",
                           requestId, transactionId))
    return false;
  associate(requestId, transactionId);
  return save();
}

Passthrough RequestRepository::FindByRequestId(const std::string& requestId) const {
  const PassthroughData* found = requests_.find(requestId);
  return found ? Passthrough(*found) : std::nullopt;
}

Passthrough RequestRepository::FindByTransactionId(const std::string& transactionId) const {
  for (const auto& [request, transaction] : transactions_) {
    if (!transactionId.empty() && transaction == transactionId && requests_.contains(request))
      return requests_.at(request);
  }
  return std::nullopt;
}

std::vector<PassthroughData> RequestRepository::Open(const std::function<bool(const PassthroughData&)>& matches) const {
  std::vector<PassthroughData> open;
  for (const auto& [id, request] : requests_) {
    if (!transactions_.contains(id) && matches(request)) open.push_back(request);
  }
  std::stable_sort(open.begin(), open.end(), [](const auto& a, const auto& b) { return a.StartTime > b.StartTime; });
  return open;
}

Passthrough RequestRepository::FindAssociated(const std::string& productId) const {
  for (const auto& [id, transaction] : transactions_) {
    const PassthroughData* request = requests_.find(id);
    if (request && request->ProductId == productId) return *request;
  }
  return std::nullopt;
}

}  // namespace sdk::payments
