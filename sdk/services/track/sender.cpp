#include "sdk/services/track/sender.h"

#include "base/data/guid.h"
#include "sdk/net/service_utils.h"
#include "sdk/tasks/task.h"

namespace sdk::track {
namespace {

using Senders = Log<Sender>;
using Util = CollectionsUtil;
constexpr int32_t kAccepted = 200, kRefused = 400;

SendResult failed(std::string message, bool retryable = false, ErrorInfo<>::Inner inner = nullptr,
                  std::exception_ptr error = nullptr) {
  return SendResult::Error({retryable}, std::move(message), std::move(inner), std::move(error));
}

EventVerdict errorIn(const base::Value& answer, bool logged) {
  return EventError{Util::GetInt(answer, "errorCode"), Util::GetString(answer, "errorMsg"), logged};
}

}  // namespace

// The server lists only what has trouble: whole batches, or single records of them.
std::vector<EventVerdict> Sender::judged(Door door, const std::vector<EventPtr>& events, const base::Value& answer) {
  const bool strict = door == Door::Calls;
  if (!answer.isMap()) throw base::BadFormat("The tracking server has answered nothing.");
  Util::GetIntOrThrow(answer, "batches");
  std::map<std::string, const base::Value*> batches;
  std::map<std::pair<std::string, int32_t>, const base::Value*> records;
  if (const base::Value* list = answer.find<base::Kind::List>("batchResults")) {
    for (const base::Value& batch : list->asList()) {
      const std::string uuid = Util::GetStringOrThrow(batch, "batchUuid");
      if (!batches.emplace(uuid, &batch).second) throw base::BadFormat("A batch was answered twice: " + uuid);
      const base::Value* listed = batch.find<base::Kind::List>("records");
      if (Util::GetInt(batch, "httpCode") != kAccepted) continue;
      if (strict && !listed) throw base::BadFormat("A batch was answered without its records: " + uuid);
      if (!listed) continue;
      for (const base::Value& record : listed->asList()) {
        if (!records.emplace(std::pair(uuid, Util::GetIntOrThrow(record, "index")), &record).second)
          throw base::BadFormat("An event was answered twice: " + uuid);
      }
    }
  }
  std::vector<EventVerdict> verdicts;
  for (const EventPtr& event : events) {
    const auto batch = batches.find(event->BatchUuid);
    const auto record = records.find({event->BatchUuid, event->BatchIndex});
    const int32_t code = batch == batches.end() ? kAccepted : Util::GetInt(*batch->second, "httpCode");
    if (code >= kRefused || (strict && code != kAccepted)) {
      verdicts.push_back(errorIn(*batch->second, false));
    } else if (record != records.end()) {
      verdicts.push_back(errorIn(*record->second, !strict && Util::GetInt(*record->second, "httpCode") < kRefused));
    } else {
      verdicts.emplace_back();
    }
  }
  return verdicts;
}

void writeRecord(std::string& records, const Event& event, bool indexed) {
  Data own;
  own.put("qtrackEvent", event.FullName());
  if (indexed) own.put("index", event.BatchIndex);
  if (event.IsHeartbeat) own.put("phylum", TimeUtil::CurrentTimestamp());
  records += records.empty() || records.back() == '[' ? "{" : ",{";
  if (!event.Data.empty()) (records += event.Data) += ',';
  (records += own.text()) += '}';
}

std::string Sender::bodyOf(Door door, const std::vector<EventPtr>& events) const {
  std::string uuid;
  int32_t index = 0;
  std::vector<std::pair<std::string_view, std::string>> batches;  // in the order in which they first occur
  for (const EventPtr& event : events) {
    if (event->BatchUuid.empty() || (event->BatchIndex < 0 && door == Door::Events)) {
      if (uuid.empty()) uuid = base::Guid::random().text();
      event->BatchUuid = uuid;
      event->BatchIndex = index++;
    }
    auto batch =
        std::find_if(batches.rbegin(), batches.rend(), [&](const auto& one) { return one.first == event->BatchUuid; });
    if (batch == batches.rend()) {
      batches.emplace_back(event->BatchUuid, "");
      batch = batches.rbegin();
    }
    writeRecord(batch->second, *event);
  }
  std::string body = "{\"batches\":[";
  for (const auto& [id, records] : batches) {
    if (body.back() == '}') body += ',';
    (((body += "{\"batchUuid\":\"") += id) += "\",\"records\":[") += records;
    body += "]}";
  }
  Data tail;
  if (!whoSends_(tail, *client_, true, true)) return {};
  if (const ServiceSessionPtr session = client_->Session(); session->HasPlayerId())
    tail.put("playerId", session->PlayerId());
  if (const auto id = ids_.Current()) tail.put("appLoadId", std::to_string(*id));
  return body + "]," + tail.text() + "}";
}

Task<SendResult> Sender::send(Door door, std::vector<EventPtr> events) {
  std::string body;
  try {
    body = bodyOf(door, events);
  } catch (...) {
    constexpr const char* text = "Exception has been thrown in TrackServiceJson.";
    Senders::Error(std::current_exception(), text);
    co_return failed(text, false, nullptr, std::current_exception());
  }
  if (body.empty()) co_return failed("Failed to write standard properties to service request");
  Senders::Trace("LogEvents called with {0} events.", events.size());
  const auto sending = client_->RequestString(door == Door::Events ? "/track/events" : "/track/logBatch",
                                              WebMethod::Post, std::move(body));
  const StringResult result = co_await sending.inlined();
  constexpr const char* unreadable = "Failed to extract response";
  co_return ServiceUtils::ExtractResponse(
      result,
      [&](const base::OptText& answer) {
        return SendResult::Success(judged(door, events, Json::Deserialize(answer.value_or(""))));
      },
      [&](ErrorInfo<>::Inner error, bool retryable) { return failed(unreadable, retryable, std::move(error)); });
}

}  // namespace sdk::track
