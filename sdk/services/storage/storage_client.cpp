/*
 * Builds JSON requests for per-player blobs over HTTP and turns the service's answers into typed
 * results. The public methods assemble a path, query and "payload" body, then hand the request and
 * a small reader function to sendOne or sendMany. Those two await the answer, find each blob's
 * entry by blob name and user id, let errorIn judge its status, and call the reader only on
 * entries without an error. Readers may throw on a malformed entry; the surrounding catch turns
 * that into an InternalError result.
 */
#include "sdk/services/storage/storage_client.h"

#include "base/data/json.h"
#include "base/text/number.h"
#include "sdk/core/json.h"

namespace sdk {

using base::Value;

namespace {

using StorageLog = Log<StorageService>;

// The word becomes a segment of the request path, so it must match the service's spelling exactly.
// The throw after the switch is reached only by a value outside the enum.
const char* wordOf(BlobType type) {
  switch (type) {
    case BlobType::Regular:
      return "blob";
    case BlobType::Append:
      return "appendBlob";
    case BlobType::Private:
      return "privateBlob";
    case BlobType::Increment:
      return "incBlob";
    case BlobType::PrivateIncrement:
      return "privateIncBlob";
  }
  throw base::BadArgument("Unknown kind of blob.");
}
// Batch calls choose between just these two kinds; counters pass "incBlob" themselves.
const char* blobKind(bool isAppend) { return isAppend ? "appendBlob" : "blob"; }

// A missing time to live is sent as 0, so the "ttl" field is present in the body either way.
Value seconds(StorageServiceBase::Ttl ttl) { return ttl.value_or(0); }
// Body flags travel as the texts "true" and "false", not as JSON booleans.
const char* flag(bool isSet) { return isSet ? "true" : "false"; }
// Yields true or an empty optional, never false, so Query is not handed an explicit false.
std::optional<bool> trueOrUnset(bool isSet) { return isSet ? std::optional(true) : std::nullopt; }
Value payload(std::initializer_list<std::pair<std::string_view, Value>> items) {
  return Value::map({{"payload", Value::map(items)}});
}

// Keeps the order of the items. Lists built from the same blobs therefore match by position: blobs
// (A, "x") and (B, "y") give ids [A, B] and names ["x", "y"].
template <class T, class F>
Value listOf(const std::vector<T>& items, F&& toValue) {
  Value list = Value::list();
  for (const T& item : items) list.asList().push_back(toValue(item));
  return list;
}
Value idsOf(const std::vector<BlobId>& blobs) {
  return listOf(blobs, [](const BlobId& id) { return Value(id.UserId.ToString()); });
}
Value namesOf(const std::vector<BlobId>& blobs) {
  return listOf(blobs, [](const BlobId& id) { return Value(id.BlobName); });
}
// One blob id per player, in the players' order and with repeated players kept, all sharing the
// same blob name.
std::vector<BlobId> blobsOf(const std::vector<Pid>& players, const std::string& name) {
  std::vector<BlobId> blobs;
  for (const Pid player : players) blobs.emplace_back(player, name);
  return blobs;
}

// ---- responses ----
const Value& member(const Value& object, const std::string& name) {
  // The result refers into the object, so the response must outlive whatever is read from it.
  if (const Value* found = object.find(name)) return *found;
  throw base::NotFound("The response has no \"" + name + "\".");
}
// Entries are nested as data, then blob name, then user id. For blob "save" of user U this walks
// data -> "save" -> U, and a gap at any level throws.
const Value& entryOf(const Value& response, const BlobId& id) {
  return member(member(member(response, "data"), id.BlobName), id.UserId.ToString());
}

// Text comes back without quotes and null as an empty string; other values come back in their JSON
// form. This lets callers compare fields whose JSON type varies.
std::string textOf(const Value& value) {
  if (value.isText()) return std::string(value.asText());
  return value.isNull() ? "" : base::writeJson(value);
}

// Returns nothing when the entry reports no failure. Failure is the number 0 or the exact text
// "0.0"; any other status, including "not modified", counts as success and goes on to the reader.
// An entry without "status_code" throws.
std::optional<StorageError> errorIn(const Value& entry) {
  const Value& status = member(entry, "status_code");  // usually a text, sometimes a number
  if (status.isNumber() ? status.asDouble() != 0 : textOf(status) != "0.0") return std::nullopt;
  const Value& details = entry["error_data"];
  const std::string reason = textOf(details["reason"]);
  // Checked before the reason, so a failed version check on deletion is reported as CasMismatch
  // whatever the reason says.
  if (textOf(details["deleteWithCas"]) == "Incorrect CAS") return StorageError::CasMismatch;
  if (reason == "No data.") return StorageError::DoesNotExist;
  if (reason == "Post save.Cannot create.Data present.") return StorageError::CasMismatch;
  if (reason == "Negative value is not allowed.") return StorageError::NegativeInitialValue;
  // Unknown is also a signal to sendOne, which replaces it with the error its caller named.
  return StorageError::Unknown;
}

Cas casIn(const Value& entry) { return {member(member(entry, "data"), "cas").asInt()}; }
// The size stands beside "data" in the entry, not inside it.
int64_t lengthIn(const Value& entry) { return member(entry, "appendBlobSize").asInt(); }
// The last field is true for content that was really delivered; GetBlob sets it to false when the
// caller's version is still current.
BlobData blobIn(const Value& entry) {
  const Value& blob = member(member(entry, "data"), "blob");
  return {blob.isNumber() ? textOf(blob) : std::string(blob.asText()), casIn(entry), true};  // a counter's is a number
}
// For a blob that is deleted on reading, so it has no version.
BlobData deletedBlobIn(const Value& entry) {
  return {std::string(member(member(entry, "data"), "blob").asText()), Cas{}, true};
}
// Accepts a counter as a JSON number, limited to the int64 range, or as text. Null or text that
// does not parse gives an empty optional rather than an error, so the operation still counts as
// successful.
std::optional<int64_t> numberIn(const Value& data) {
  int64_t number = 0;
  if (data["blob"].isNumber()) return detail::ClampedWholeNumber(data["blob"], INT64_MIN, INT64_MAX);
  if (data["blob"].isNull() || base::parse(textOf(data["blob"]), number) != base::Parse::Ok) return std::nullopt;
  return number;
}
// Stricter than calling numberIn on entry["data"]: an entry without "data" throws here, which
// fails the whole batch.
std::optional<int64_t> countIn(const Value& entry) { return numberIn(member(entry, "data")); }

// Drops the value but passes the error details on. The task is taken by value so that it lives in
// the coroutine's frame while it is awaited.
template <class T>
Task<Result<StorageError>> withoutValue(Task<Result<T, StorageError>> task) {
  const auto result = co_await task.inlined();
  co_return result.IsSuccessful() ? Result<StorageError>::Success() : Result<StorageError>::Error(result.ErrorInfo());
}
// Gives an already finished task with the error, for arguments rejected before anything is sent.
template <class R>
Task<R> refused(StorageError error, base::OptText message = {}) {
  return base::finished(R::Error(error, std::move(message)));
}

}  // namespace

// Names come from actions and other players, so they are escaped as one part of the path.
StorageService::Request StorageService::newRequest(WebMethod method, const BlobId& blobId, BlobType type) const {
  // The three arguments fill the empty braces in order: a private blob "save" of user U gives
  // .../privateBlob/save/user/U.
  return {client_, method, "storage/v1/app/{app}/{}/{}/user/{}", wordOf(type), blobId.BlobName, blobId.UserId};
}
StorageService::Request StorageService::newBatchRequest(bool isAppend) const {
  // The "s" after the braces forms the plural, "blobs" or "appendBlobs". The path holds no blob
  // name, so the body has to list names as well as ids.
  return {client_, WebMethod::Post, "storage/v1/app/{app}/{}s/users/get", blobKind(isAppend)};
}
StorageService::Request StorageService::newBatchRequest(const char* kind, const std::string& blobName,
                                                        const char* operation) const {
  // Here the kind stays singular and the shared blob name is in the path, so the body needs only
  // the user ids.
  return {client_, WebMethod::Post, "storage/v1/app/{app}/{}/{}/users/{}", kind, blobName, operation};
}

// The parameter "otherwise" is the error to report when the service's reason is not recognised.
// The request is a reference, often to a temporary of the caller, so it must not be touched after
// the first co_await; blobId and read are needed later and are therefore taken by value.
template <class T>
Task<Result<T, StorageError>> StorageService::sendOne(BlobId blobId, StorageError otherwise, const Request& request,
                                                      ReadEntry<T> read) {
  using R = Result<T, StorageError>;
  const auto sendTask = request.SendJson();
  const JsonResult call = co_await sendTask.inlined();
  Value response = call.ResponseValue;
  if (!call.IsSuccessful()) {  // an error response may still contain the blob's status
    // Without a response the value stays null, fails the isMap test below and ends as
    // InternalError.
    response = call.Response ? Json::TryDeserialize(call.Response->Text) : Value();
    const base::OptText reason = call.Response ? call.Response->GetHeader("ERROR-MESSAGE") : std::nullopt;
    // Gives up if the body is not a JSON object, or if the header carries a message and there is
    // no "data" to look into. Otherwise the blob's own entry decides, which gives a more precise
    // error than the failed call.
    if (!response.isMap() || (reason && response["data"].isNull()))
      co_return R::Error(StorageError::InternalError, reason.value_or("Response data was not JSON."), call.ErrorInfo());
  }
  try {
    const Value& entry = entryOf(response, blobId);
    const std::optional<StorageError> error = errorIn(entry);
    if (!error) co_return R::Success(read(entry));
    const Value& reason = entry["error_data"]["reason"];
    // Only Unknown is replaced. A creation refused for an unrecognised reason becomes
    // AlreadyExists, while "Negative value is not allowed." stays NegativeInitialValue.
    co_return R::Error(*error == StorageError::Unknown ? otherwise : *error,
                       reason.isNull() ? base::OptText() : base::OptText(textOf(reason)));
  } catch (const base::Error&) {
    co_return R::Error(StorageError::InternalError, "Could not deserialize standard storage response.", nullptr,
                       std::current_exception());
  }
}

// Failures have two levels: a blob's own error is stored under its id and leaves the others
// intact, while a failed call or one missing or unreadable entry fails the whole result. As in
// sendOne, the request must not be used after the first co_await.
template <class T>
Task<Result<base::OrderedMap<BlobId, Result<T, StorageError>>, StorageError>> StorageService::sendMany(
    std::vector<BlobId> blobIds, const Request& request, ReadEntry<T> read) {
  using One = Result<T, StorageError>;
  using R = Result<base::OrderedMap<BlobId, One>, StorageError>;
  const auto sendTask = request.SendJson();
  const JsonResult call = co_await sendTask.inlined();
  // Unlike sendOne, the body of a failed call is not searched for blob entries.
  if (!call.IsSuccessful())
    co_return R::Error(StorageError::InternalError, "Error communicating with service.", call.ErrorInfo());
  try {
    base::OrderedMap<BlobId, One> results;
    for (const BlobId& id : blobIds) {
      const Value& entry = entryOf(call.ResponseValue, id);
      const std::optional<StorageError> error = errorIn(entry);
      // Stores the bare error code; the service's reason text is not passed on for single blobs of
      // a batch.
      results.set(id, error ? One::Error(*error) : One::Success(read(entry)));
    }
    co_return R::Success(std::move(results));
  } catch (const base::Error&) {
    co_return R::Error(StorageError::InternalError, "Could not read data from multi blob get operation.", nullptr,
                       std::current_exception());
  }
}

// ---- one blob ----
Task<CasResult> StorageService::CreateBlob(BlobId blobId, BlobType type, std::string blobData, Ttl ttl) {
  StorageLog::Trace("Create blob called, blobId = {0}, type = {1}", blobId, base::nameOf(type));
  return sendOne<Cas>(
      blobId, StorageError::AlreadyExists,
      newRequest(WebMethod::Post, blobId, type).Body(payload({{"ttl", seconds(ttl)}, {"value", blobData}})), casIn);
}

Task<BlobDataResult> StorageService::GetBlob(BlobId blobId, BlobType type, std::optional<Cas> ifCasDiffer) {
  StorageLog::Trace("Get blob called, blobId = {0}, type = {1}, casOnly = {2}", blobId, base::nameOf(type), false);
  return sendOne<BlobData>(
      blobId, StorageError::Unknown, newRequest(WebMethod::Get, blobId, type).Query("if-cas-differ", ifCasDiffer),
      [ifCasDiffer](const Value& entry) {
        // A "not modified" status passes errorIn as a success, so it has to be caught here, before
        // blobIn demands content. The caller then gets empty text, its own version back and false.
        // Without ifCasDiffer the content is always read.
        const bool isUnchanged = ifCasDiffer && textOf(entry["status_code"]) == StorageStatusCode::NotModified;
        return isUnchanged ? BlobData{"", ifCasDiffer, false} : blobIn(entry);
      });
}

Task<CasResult> StorageService::GetBlobCas(BlobId blobId, BlobType type) {
  StorageLog::Trace("Get blob called, blobId = {0}, type = {1}, casOnly = {2}", blobId, base::nameOf(type), true);
  return sendOne<Cas>(blobId, StorageError::Unknown, newRequest(WebMethod::Get, blobId, type).Query("cas-only", 1),
                      casIn);
}

Task<CasResult> StorageService::SaveBlob(BlobId blobId, std::string blobData, std::optional<Cas> cas, bool isPrivate,
                                         Ttl ttl, bool createOnNull) {
  StorageLog::Trace("Save blob called, blobId = {0}, isPrivate = {1}", blobId, isPrivate);
  // Without a version the "cas" field is still sent, as an empty text.
  const Value body = payload({{"create-on-null", flag(createOnNull)},
                              {"ttl", seconds(ttl)},
                              {"value", blobData},
                              {"cas", cas ? toText(*cas) : ""}});
  return sendOne<Cas>(blobId, StorageError::Unknown,
                      newRequest(WebMethod::Put, blobId, isPrivate ? BlobType::Private : BlobType::Regular).Body(body),
                      casIn);
}

Task<Result<StorageError>> StorageService::DeleteBlob(BlobId blobId, BlobType type, std::optional<Cas> cas) {
  StorageLog::Trace("Delete blob called, blobId = {0}, type = {1}", blobId, base::nameOf(type));
  // The reader ignores the entry and returns a placeholder that withoutValue drops, so success
  // depends on the status alone. A wrong version yields CasMismatch; an unrecognised reason
  // becomes DoesNotExist.
  return withoutValue(sendOne<bool>(blobId, StorageError::DoesNotExist,
                                    newRequest(WebMethod::Delete, blobId, type).Query("cas", cas),
                                    [](const Value&) { return true; }));
}

Task<AppendResult> StorageService::AppendToBlob(BlobId blobId, std::string text, Ttl ttl) {
  StorageLog::Trace("Append to blob called, blobId = {0}", blobId);
  // The value of a success is the blob's size as reported in the entry.
  return sendOne<int64_t>(
      blobId, StorageError::Unknown,
      newRequest(WebMethod::Put, blobId, BlobType::Append).Body(payload({{"ttl", seconds(ttl)}, {"value", text}})),
      lengthIn);
}

Task<Result<StorageError>> StorageService::CreateIncrementBlob(BlobId blobId, int32_t value, Ttl ttl) {
  StorageLog::Trace("Create increment blob called, blobId = {0}", blobId);
  // Refused locally with the same error that errorIn derives from the service's own refusal. Zero
  // is allowed.
  if (value < 0) return refused<Result<StorageError>>(StorageError::NegativeInitialValue);
  return withoutValue(sendOne<bool>(
      blobId, StorageError::AlreadyExists,
      newRequest(WebMethod::Post, blobId, BlobType::Increment).Body(payload({{"ttl", seconds(ttl)}, {"value", value}})),
      [](const Value&) { return true; }));
}

Task<IncrementResult> StorageService::IncrementBlob(BlobId blobId, int32_t value, bool returnNewValue, Ttl ttl,
                                                    bool createOnNull) {
  StorageLog::Trace("Increment blob called, blobId = {0}", blobId);
  const Value added = payload({{"create-on-null", flag(createOnNull)},
                               {"ttl", seconds(ttl)},
                               {"return-blob", flag(returnNewValue)},
                               {"value", value}});
  // A success may hold an empty optional: numberIn returns one when "blob" is null.
  return sendOne<std::optional<int64_t>>(blobId, StorageError::Unknown,
                                         newRequest(WebMethod::Put, blobId, BlobType::Increment).Body(added),
                                         [](const Value& entry) { return numberIn(entry["data"]); });
}

// ---- many blobs ----
Task<MultiBlobDataResult> StorageService::GetBlobs(std::vector<BlobId> blobIds, bool isAppend, bool deleteOnGet) {
  // Must be built before the return statement moves blobIds away, because the body is made from
  // them.
  const Request request = newBatchRequest(isAppend)
                              .Query("delete-on-get", trueOrUnset(deleteOnGet))
                              .Body(payload({{"ids", idsOf(blobIds)}, {"blob-names", namesOf(blobIds)}}));
  // Blobs deleted on reading need the reader that does not ask for a version; blobIn would throw
  // if "cas" were absent.
  return sendMany<BlobData>(std::move(blobIds), request, deleteOnGet ? deletedBlobIn : blobIn);
}

Task<MultiCasResult> StorageService::GetBlobsCas(std::vector<BlobId> blobIds, bool isAppend) {
  const Request request = newBatchRequest(isAppend)
                              .Query("cas-only", 1)
                              .Body(payload({{"ids", idsOf(blobIds)}, {"blob-names", namesOf(blobIds)}}));
  return sendMany<Cas>(std::move(blobIds), request, casIn);
}

Task<MultiBlobDataResult> StorageService::GetBlobs(Pids pids, std::string blobName, bool isAppend, bool deleteOnGet) {
  std::vector<BlobId> blobIds = blobsOf(pids, blobName);
  const Request request = newBatchRequest(blobKind(isAppend), blobName, "get")
                              .Query("delete-on-get", trueOrUnset(deleteOnGet))
                              .Body(payload({{"ids", idsOf(blobIds)}}));
  return sendMany<BlobData>(std::move(blobIds), request, deleteOnGet ? deletedBlobIn : blobIn);
}

Task<MultiCasResult> StorageService::GetBlobsCas(Pids pids, std::string blobName, bool isAppend) {
  std::vector<BlobId> blobIds = blobsOf(pids, blobName);
  const Request request = newBatchRequest(blobKind(isAppend), blobName, "get")
                              .Query("cas-only", 1)
                              .Body(payload({{"ids", idsOf(blobIds)}}));
  return sendMany<Cas>(std::move(blobIds), request, casIn);
}

Task<MultiAppendResult> StorageService::AppendToBlobs(std::string blobName, Pids pids,
                                                      std::vector<std::string> blobData, bool deleteOnGet) {
  StorageLog::Trace("Append to blobs called, blobData = {0}", PrintUtil::ConvertToString(blobData));
  // Checked before any request is built; the null test on client_ comes first so that HasUserAuth
  // is not called through a null pointer.
  const auto session = Preconditions::True(client_ && client_->HasUserAuth(), "No user session set for service calls.");
  if (!session) return refused<MultiAppendResult>(StorageError::InternalError, session.ErrorMessage);
  std::vector<BlobId> blobIds = blobsOf(pids, blobName);
  const Value values = listOf(blobData, [](const std::string& text) { return Value(text); });
  const Request request = newBatchRequest("appendBlob", blobName, "put")
                              .Query("delete-on-get", deleteOnGet)
                              .Body(payload({{"values", values}, {"ids", idsOf(blobIds)}}));
  return sendMany<int64_t>(std::move(blobIds), request, lengthIn);
}

Task<MultiIncrementResult> StorageService::IncrementBlobs(Pids pids, std::string blobName,
                                                          std::vector<int32_t> values) {
  // This default comes before the length check, so it is counted there: no values with three pids
  // sends [1], but no values with no pids is refused, as 1 > 0.
  if (values.empty()) values = {1};
  // Fewer values than pids pass and are sent as they are: two values for three pids go out as a
  // list of two, while four are refused.
  if (values.size() > pids.size()) {
    return refused<MultiIncrementResult>(StorageError::InternalError,
                                         "increments parameter cannot be longer than pids parameter");
  }
  std::vector<BlobId> blobIds = blobsOf(pids, blobName);
  const Value amounts = listOf(values, [](int32_t value) { return Value(value); });
  // "return-blob" is always requested here, since countIn takes the new value from the "blob"
  // field of the answer.
  const Request request = newBatchRequest("incBlob", blobName, "put")
                              .Query("delete-on-get", false)
                              .Query("cas-only", false)
                              .Body(payload({{"ids", idsOf(blobIds)}, {"values", amounts}, {"return-blob", "true"}}));
  return sendMany<std::optional<int64_t>>(std::move(blobIds), request, countIn);
}

Task<MultiIncrementResult> StorageService::GetIncrementBlobs(Pids pids, std::string blobName) {
  std::vector<BlobId> blobIds = blobsOf(pids, blobName);
  const Request request = newBatchRequest("incBlob", blobName, "get")
                              .Query("delete-on-get", false)
                              .Query("cas-only", false)
                              .Body(payload({{"ids", idsOf(blobIds)}}));
  return sendMany<std::optional<int64_t>>(std::move(blobIds), request, countIn);
}

Task<MultiIncrementResult> StorageService::GetIncrementBlobs(std::vector<BlobId> blobIds) {
  // Written out because newBatchRequest(bool) can form only the "blobs" and "appendBlobs" paths.
  // The blobs may have different names, so the names go into the body, matched to the ids by
  // position.
  const Request request = Request(client_, WebMethod::Post, "storage/v1/app/{app}/incBlobs/users/get")
                              .Query("delete-on-get", false)
                              .Query("cas-only", false)
                              .Body(payload({{"ids", idsOf(blobIds)}, {"blob-names", namesOf(blobIds)}}));
  return sendMany<std::optional<int64_t>>(std::move(blobIds), request, countIn);
}

}  // namespace sdk
