#include "sdk/services/track/sender.h"

#include "base/data/guid.h"
#include "sdk/net/service_utils.h"
#include "sdk/tasks/task.h"

namespace sdk::track {
namespace {

using SenderLog = Log<Sender>;
using Util = CollectionsUtil;
constexpr int32_t kStatusOk = 200;

const char* endpointName(bool ofCalls) { return ofCalls ? "logBatch" : "logEvents"; }  // names for error messages

SendResult failed(std::string message, bool isRetryable = false, ErrorInfo<>::Inner inner = nullptr,
                  std::exception_ptr error = nullptr) {
  return SendResult::Error({isRetryable}, std::move(message), std::move(inner), std::move(error));
}

template <class Response>
EventVerdict errorIn(const Response& response, bool wasLogged = false) {
  return EventError{response.ErrorCode, response.ErrorMsg, wasLogged};
}

template <class Key, class Response>
const Response* findResponse(const std::map<Key, Response>& responses, const Key& key) {
  const auto found = responses.find(key);
  return found == responses.end() ? nullptr : &found->second;
}

base::BadFormat unreadable(const std::string& endpoint, const char* part, const std::string& reason) {
  return base::BadFormat("Unable to parse " + endpoint + part + " response json. " + reason);
}
void requireMap(const base::Value& response, const char* endpoint, const char* part) {
  if (!response.isMap()) throw unreadable(endpoint, part, "Null content");
}
// Reads all elements of a list; an error names the list.
template <class F>
void each(const base::Value& list, const char* endpoint, const char* part, const char* key, F read) {
  try {
    for (const base::Value& entry : list.asList()) read(entry);
  } catch (const base::Error& error) {
    throw unreadable(endpoint, part, std::string("Parsing '") + key + "[]' key failed. " + error.message());
  }
}

RecordResponse recordIn(const base::Value& record, const char* endpoint) {
  requireMap(record, endpoint, " batch record");
  return {Util::GetIntOrThrow(record, "index"), Util::GetString(record, "qtrackEvent"),
          Util::GetInt(record, "httpCode"), Util::GetInt(record, "errorCode"), Util::GetString(record, "errorMsg")};
}

BatchResponse batchIn(const base::Value& batch, bool ofCalls) {
  const char* endpoint = endpointName(ofCalls);
  requireMap(batch, ofCalls ? endpoint : "logBatch/logEvents", " batch");
  BatchResponse read{Util::GetStringOrThrow(batch, "batchUuid"), Util::GetInt(batch, "httpCode"),
                     Util::GetInt(batch, "errorCode"), Util::GetString(batch, "errorMsg")};
  if (read.HttpCode != kStatusOk) return read;
  const base::Value* records = batch.find<base::Kind::List>("records");
  if (ofCalls && !records) throw base::BadFormat("A batch was answered without its records: " + read.BatchUuid);
  if (!records) return read;
  each(*records, endpoint, " batch", "records", [&](const base::Value& entry) {
    RecordResponse record = recordIn(entry, endpoint);
    if (!read.Records.emplace(record.Index, std::move(record)).second)
      throw base::BadFormat("An event was answered twice: " + read.BatchUuid);
  });
  return read;
}

}  // namespace

const RecordResponse* BatchResponse::RecordResponseByIndex(int32_t index) const { return findResponse(Records, index); }
const BatchResponse* ServerResponse::BatchResponseByBUuid(const std::string& uuid) const {
  return findResponse(BatchResults, uuid);
}

ServerResponse ServerResponse::ParseOrThrow(const base::Value& response, bool ofCalls) {
  const char* endpoint = endpointName(ofCalls);
  requireMap(response, endpoint, "");
  ServerResponse read{Util::GetIntOrThrow(response, "batches")};
  const base::Value* list = response.find<base::Kind::List>("batchResults");
  if (!list) return read;
  each(*list, endpoint, "", "batchResults", [&](const base::Value& entry) {
    BatchResponse batch = batchIn(entry, ofCalls);
    const std::string uuid = batch.BatchUuid;
    if (!read.BatchResults.emplace(uuid, std::move(batch)).second)
      throw base::BadFormat("A batch was answered twice: " + uuid);
  });
  return read;
}

std::vector<EventVerdict> Sender::readVerdicts(Endpoint endpoint, const std::vector<EventPtr>& events,
                                               const base::Value& response) {
  const bool isStrict = endpoint == Endpoint::Calls;
  const ServerResponse parsed = ServerResponse::ParseOrThrow(response, isStrict);
  std::vector<EventVerdict> verdicts;
  for (const EventPtr& event : events) {
    const BatchResponse* batch = parsed.BatchResponseByBUuid(event->BatchUuid);
    const RecordResponse* record = batch ? batch->RecordResponseByIndex(event->BatchIndex) : nullptr;
    if (batch && (batch->IsBatchFailure() || (isStrict && batch->HttpCode != kStatusOk))) {
      verdicts.push_back(errorIn(*batch));
    } else if (record) {
      verdicts.push_back(errorIn(*record, !isStrict && !record->IsRecordFullFailure()));
    } else {
      verdicts.emplace_back();
    }
  }
  return verdicts;
}

void WritePlayer(Data& data, const ServiceClientBase& client) {
  const ServiceSessionPtr session = client.Session();
  if (session && Preconditions::True(session->HasPlayerId(), "PlayerId of the session has not been set"))
    data.Put("playerId", session->PlayerId());
}

void WriteRecord(std::string& records, const Event& event, RecordIndex index) {
  Data data;
  data.Put("qtrackEvent", event.FullName());
  if (index == RecordIndex::Written) data.Put("index", event.BatchIndex);
  if (event.IsHeartbeat) data.Put("phylum", TimeUtil::CurrentTimestamp());
  records += records.empty() || records.back() == '[' ? "{" : ",{";
  if (!event.Data.empty()) (records += event.Data) += ',';
  (records += data.Text()) += '}';
}

std::string Sender::bodyOf(Endpoint endpoint, const std::vector<EventPtr>& events) const {
  std::string uuid;
  int32_t index = 0;
  std::vector<std::pair<std::string_view, std::string>> batches;  // in the order of their first event
  for (const EventPtr& event : events) {
    if (event->BatchUuid.empty() || (event->BatchIndex < 0 && endpoint == Endpoint::Events)) {
      if (uuid.empty()) uuid = base::Guid::random().text();
      event->BatchUuid = uuid;
      event->BatchIndex = index++;
    }
    auto batch = std::find_if(batches.rbegin(), batches.rend(),
                              [&](const auto& entry) { return entry.first == event->BatchUuid; });
    if (batch == batches.rend()) {
      batches.emplace_back(event->BatchUuid, "");
      batch = batches.rbegin();
    }
    WriteRecord(batch->second, *event);
  }
  SenderLog::Trace("{0} called with {1} batches.", endpoint == Endpoint::Events ? "LogEvents" : "LogBatch",
                   batches.size());
  std::string body = "{\"batches\":[";
  for (const auto& [id, records] : batches) {
    if (body.back() == '}') body += ',';
    (((body += "{\"batchUuid\":") += Json::Serialize(id)) += ",\"records\":[") += records;
    body += "]}";
  }
  Data tail;
  if (!writeStandardProps_(tail, *client_, kWithSnid, kWithQid)) return {};
  WritePlayer(tail, *client_);
  if (const auto id = ids_.Current()) tail.Put("appLoadId", std::to_string(*id));
  return body + "]," + tail.Text() + "}";
}

Task<SendResult> Sender::sendTo(Endpoint endpoint, std::vector<EventPtr> events) {
  std::string body;
  try {
    body = bodyOf(endpoint, events);
  } catch (...) {
    constexpr const char* text = "Exception has been thrown in TrackServiceJson.";
    SenderLog::Error(std::current_exception(), text);
    co_return failed(text, false, nullptr, std::current_exception());
  }
  if (body.empty()) co_return failed("Failed to write standard properties to service request");
  const auto sendTask = client_->RequestString(endpoint == Endpoint::Events ? "/track/events" : "/track/logBatch",
                                               WebMethod::Post, std::move(body));
  const StringResult result = co_await sendTask.inlined();
  constexpr const char* unreadable = "Failed to extract response";
  co_return ServiceUtils::ExtractResponse(
      result,
      [&](const base::OptText& response) {
        return SendResult::Success(readVerdicts(endpoint, events, Json::Deserialize(response.value_or(""))));
      },
      [&](ErrorInfo<>::Inner error, bool isRetryable) { return failed(unreadable, isRetryable, std::move(error)); });
}

}  // namespace sdk::track
