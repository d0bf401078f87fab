/*
 * Keeps the game's data for open purchases in two ordered maps, requests and transaction ids, both
 * keyed by request id, and stores them together in one JSON file. The constructor loads that file
 * and then merges a legacy file into it. Add, Remove and Associate change the maps first and then
 * rewrite the file through save(), while the lookups read only memory. A change stays in memory
 * even if saving fails, so a false result can mean that it was not persisted or that there was
 * nothing to change.
 */
#include "sdk/services/payments/request_repository.h"

#include "sdk/core/collections_util.h"
#include "sdk/core/json.h"
#include "sdk/core/preconditions.h"
#include "sdk/core/time_util.h"

namespace sdk::payments {

using base::Value;
using Util = CollectionsUtil;
using RepositoryLog = Log<RequestRepository>;

// A request without an item gets an empty map, which ReadRequest turns back into a null pointer.
Value WriteRequest(const PassthroughData& request, const RequestKeys& keys) {
  return Value::map(
      {{keys.PurchaseRequestIdKey, request.PurchaseRequestId},
       {keys.ProductIdKey, request.ProductId},
       {keys.StartTimeKey, base::toText(request.StartTime, "o")},
       {keys.MetadataKey, request.Metadata},
       {keys.PurchasableItemKey, request.PurchasableItem ? ToJson(*request.PurchasableItem) : Value::map()}});
}

// The function try block wraps any base::Error from the body in a BadFormat that carries the JSON
// and the original error. Only parameters can be used in its handler, not the locals of the body.
PassthroughData ReadRequest(const Value& json, const RequestKeys& keys) try {
  std::string id = Util::GetStringOrThrow(json, keys.PurchaseRequestIdKey);
  std::string product = Util::GetStringOrThrow(json, keys.ProductIdKey);
  const std::string time = Util::GetStringOrThrow(json, keys.StartTimeKey);
  // An unreadable start time doesn't reject the request, as its data may still be needed; the
  // current time is used instead.
  base::Date start = TimeUtil::CurrentDateTime();
  // The offset is folded into UTC: 12:00 at +02:00 becomes 10:00 UTC.
  if (base::OffsetDate read; base::parse(time, read) == base::Parse::Ok)
    start = {read.utcTicks(), base::DateKind::Utc};
  else
    RepositoryLog::Warn("Cannot parse date for PassthroughData. StartTime={0}, code=purchase_requests_load_failed",
                        time);
  const Value item = json[keys.PurchasableItemKey];
  return {std::move(id), std::move(product), start, Util::GetDictionaryOrThrow(json, keys.MetadataKey),
          item.size() > 0 ? ReadPurchasableItem(item) : nullptr};
} catch (const base::Error&) {
  throw base::BadFormat("PassthroughData JSON parsing. Unable to create an object from json. json=" + LogText(json),
                        {std::current_exception()});
}

namespace {

// Turns a failed read into a warning, so one bad entry doesn't cost the others in the same file.
// The log text must have a {0} for the error message.
std::optional<PassthroughData> readIfGood(const Value& json, const RequestKeys& keys, const char* logText) {
  try {
    return ReadRequest(json, keys);
  } catch (const base::Error& error) {
    RepositoryLog::Warn(error, logText, error.message());
    return std::nullopt;
  }
}

// Ranks requests by how much is known of them.
auto completeness(const PassthroughData& request) {
  // Tuples compare from left to right, so a product id outweighs a request id, and that outweighs
  // an item. A request with both ids and an item, (true, true, true), ranks above one without the
  // item, (true, true, false).
  return std::tuple(!request.ProductId.empty(), !request.PurchaseRequestId.empty(), request.PurchasableItem != nullptr);
}

}  // namespace

RequestRepository::RequestRepository(std::shared_ptr<TextStorage> storage, std::string key,
                                     const std::string& legacyKey)
    : storage_(std::move(storage)), file_(std::move(key) + ".json") {
  // The current file is read first, because the legacy import compares its requests with those
  // already held. The key gets ".json" added, while the legacy key is used as it stands.
  if (storage_->Exists(file_))
    load();
  else
    RepositoryLog::Info(
        "PassthroughDataRepository - unable to load. Data doesn't exist in storage. key={0}, extension={1}",
        file_.substr(0, file_.rfind('.')), "json");
  if (!legacyKey.empty() && storage_->Exists(legacyKey)) importLegacyFile(legacyKey);
}

void RequestRepository::load() {
  const auto text = storage_->Load(file_);
  const Value stored = Json::TryDeserialize(text);
  if (!stored["passthroughData"].isMap()) {
    // The file may contain paid purchases, so it is copied before the next change overwrites it.
    RepositoryLog::Error("json is malformed: {0}, code=passthrough_data_load_failed", text);
    if (text) storage_->Save(file_ + ".damaged", *text);
    return;
  }
  // The key in the map becomes the request id here, not the id inside the object.
  for (const auto& [id, object] : stored["passthroughData"].asMap()) {
    if (auto request = readIfGood(object, kRequestKeys, "Failed to load PassthroughData due to parsing issues. {0}"))
      requests_.add(std::string(std::string_view(id)), std::move(*request));
  }
  // Associations are loaded even if their request was dropped above, so transactions_ can name a
  // request that isn't in requests_. The lookups by transaction and by product check for that.
  Util::SafeForEach<std::string>(stored["associated"], [this](std::string_view id, std::string transaction) {
    transactions_.set(std::string(id), std::move(transaction));
  });
}

// An empty list gives an empty result, not nullopt. The difference matters to importLegacyFile,
// which keeps the file on nullopt but deletes it after a successful import.
std::optional<HeldRequests> ReadLegacyRequests(const base::OptText& file) {
  const Value list = Json::TryDeserialize(file);
  if (!list.isList()) return std::nullopt;
  HeldRequests requests;
  for (const Value& stored : list.asList()) {
    if (!stored.isMap()) {
      RepositoryLog::Warn(
          "Failed to load legacy Purchase Requests due to the data not being a JSON Dictionary. dropped_data={0}",
          stored);
      continue;
    }
    const auto request =
        readIfGood(stored, kLegacyRequestKeys, "Failed to load legacy Purchase Requests due to parsing issues. {0}");
    if (!request) continue;
    // The first request with an id wins; a duplicate is dropped together with its transaction id.
    if (!requests.PassthroughDataSet.add(request->PurchaseRequestId, *request)) {
      RepositoryLog::Warn("Loaded mutliple legacy Purchase Requests with the same Id. dropped_data={0}", *request);
      continue;
    }
    std::string transaction = Util::GetString(stored, "transaction_id");
    if (!transaction.empty()) requests.AssociatedSet.set(request->PurchaseRequestId, std::move(transaction));
  }
  return requests;
}

void RequestRepository::importLegacyFile(const std::string& legacyKey) {
  const auto legacy = ReadLegacyRequests(storage_->Load(legacyKey));
  if (!legacy) return;  // keeps the old file
  for (const auto& [id, request] : legacy->PassthroughDataSet) {
    const PassthroughData* existing = requests_.find(id);
    // A request already held is replaced only by a strictly more complete one, so equal ones keep
    // the current data.
    if (!existing || completeness(request) > completeness(*existing)) requests_.set(id, request);
  }
  for (const auto& [id, transaction] : legacy->AssociatedSet) associateUnsaved(id, transaction);
  // The old file is deleted only once its content is in the new one; otherwise the next
  // construction imports it again.
  if (save()) storage_->Delete(legacyKey);
}

// Writes both maps in full each time, so requests and associations in the file always come from
// the same state.
bool RequestRepository::save() {
  Value requests = Value::map();
  for (const auto& [id, request] : requests_) requests.asMap().set(id, WriteRequest(request));
  const Value content = Value::map({{"passthroughData", requests}, {"associated", ToJson(transactions_)}});
  const bool isSaved = storage_->Save(file_, Json::Serialize(content));
  if (!isSaved) RepositoryLog::Warn("PassthroughDataRepository - Saving Failed");
  return isSaved;
}

// Replaces a request with the same id but leaves its association with a transaction in place.
bool RequestRepository::Add(const PassthroughData& request) {
  requests_.set(request.PurchaseRequestId, request);
  return save();
}

bool RequestRepository::Remove(const std::string& requestId) {
  if (!Preconditions::True(requests_.contains(requestId), "purchaseRequestId")) return false;
  transactions_.remove(requestId);
  requests_.remove(requestId);
  return save();
}

// Each request is removed even if its callback throws. The file is written once at the end, and
// not at all if nothing was removed, in which case the result is false.
bool RequestRepository::Remove(const std::vector<PassthroughData>& requests,
                               const std::function<void(const PassthroughData&)>& onRemove) {
  bool hasRemoved = false;
  for (const PassthroughData& request : requests) {
    if (!requests_.contains(request.PurchaseRequestId)) continue;
    try {
      if (onRemove) onRemove(request);
    } catch (...) {
      RepositoryLog::Error(std::current_exception(), "A callback for a removed purchase request has failed.");
    }
    transactions_.remove(request.PurchaseRequestId);
    hasRemoved |= requests_.remove(request.PurchaseRequestId);
  }
  return hasRemoved && save();
}

// Walks over keys() rather than the map itself, since entries are removed in the loop. If r1 holds
// t1 and t1 is then associated with r2, only r2 holds it, and Open can return r1 again.
void RequestRepository::associateUnsaved(const std::string& requestId, const std::string& transactionId) {
  for (const std::string& knownRequestId : transactions_.keys()) {
    if (transactions_.at(knownRequestId) == transactionId) transactions_.remove(knownRequestId);
  }
  transactions_.set(requestId, transactionId);
}

bool RequestRepository::Associate(const std::string& requestId, const std::string& transactionId) {
  if (!requests_.contains(requestId)) {
    RepositoryLog::Warn(
        "Unable to associate transaction with passthrough data because passthrough data doesn't exist. "
        "transactionId={0}, purchaseRequestId={1}",
        transactionId, requestId);
    return false;
  }
  associateUnsaved(requestId, transactionId);
  return save();
}

Passthrough RequestRepository::FindByRequestId(const std::string& requestId) const {
  const PassthroughData* found = requests_.find(requestId);
  return found ? Passthrough(*found) : std::nullopt;
}

// An empty transaction id finds nothing, even if an entry has an empty one stored.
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
  // Requests with the same start time keep their order in the map.
  std::stable_sort(open.begin(), open.end(), [](const auto& a, const auto& b) { return a.StartTime > b.StartTime; });
  return open;
}

// If several requests for the product have a transaction, the first in map order is returned.
Passthrough RequestRepository::FindAssociated(const std::string& productId) const {
  for (const auto& [id, transaction] : transactions_) {
    const PassthroughData* request = requests_.find(id);
    if (request && request->ProductId == productId) return *request;
  }
  return std::nullopt;
}

}  // namespace sdk::payments
