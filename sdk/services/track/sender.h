// Carries events to the tracking server and reads what it says of each.
#pragma once

#include <map>

#include "sdk/net/service_client.h"
#include "sdk/services/track/app_load_ids.h"
#include "sdk/services/track/standard_props.h"

namespace sdk::track {

// Why the server had something to say about an event.
struct EventError {
  int32_t ErrorCode = -1;
  std::string ErrorMsg = "unknown error";
  bool EventHasBeenLogged = false;  // it was kept all the same
};
using EventVerdict = std::optional<EventError>;  // none: accepted

struct SendError {
  bool IsRetryable = false;
};
using SendResult = Result<std::vector<EventVerdict>, SendError>;  // in the order of the events

// What the server says. It lists only what has trouble: whole batches, or single records of them.
struct RecordAnswer {
  int32_t Index = 0;
  std::string QTrackEvent;
  int32_t HttpCode = 0, ErrorCode = 0;
  std::string ErrorMsg;
  bool IsRecordFullFailure() const { return HttpCode >= 400; }
};
struct BatchAnswer {
  std::string BatchUuid;
  int32_t HttpCode = 0, ErrorCode = 0;
  std::string ErrorMsg;
  std::map<int32_t, RecordAnswer> Records;
  const RecordAnswer* RecordResponseByIndex(int32_t index) const;
  bool IsBatchFailure() const { return HttpCode >= 400; }
};
struct ServerAnswer {
  int32_t TotalBatches = 0;
  std::map<std::string, BatchAnswer> BatchResults;
  const BatchAnswer* BatchResponseByBUuid(const std::string& uuid) const;
  // `ofCalls`: from the older door, where a batch that is all right must list its records, too.
  static ServerAnswer ParseOrThrow(const base::Value& answer, bool ofCalls = false);
};

class Sender {
 public:
  static constexpr std::string_view FullName = "Qorvane.Qdk.Services.Track.TrackServiceJson";
  Sender(ServiceClientPtr client, AppLoadIds& ids, StandardProps whoSends = writeFolio)
      : client_(std::move(client)), ids_(ids), whoSends_(whoSends) {}

  // Events that have no batch yet get one, and keep it: sent again, they are recognised.
  Task<SendResult> Send(std::vector<EventPtr> events) { return send(Door::Events, std::move(events)); }
  // The same by the older door, which takes no events with a version, and answers more strictly.
  Task<SendResult> SendCalls(std::vector<EventPtr> calls) { return send(Door::Calls, std::move(calls)); }

 private:
  enum class Door { Events, Calls };
  Task<SendResult> send(Door door, std::vector<EventPtr> events);
  std::string bodyOf(Door door, const std::vector<EventPtr>& events) const;  // empty: nobody is logged in
  static std::vector<EventVerdict> judged(Door door, const std::vector<EventPtr>& events, const base::Value& answer);

  const ServiceClientPtr client_;
  AppLoadIds& ids_;
  const StandardProps whoSends_;
};

void writePlayer(Data& data, const ServiceClientBase& client);  // who is logged in, if he has a player

// What is said of a record when it is sent: what it is, and when, if that matters.
void writeRecord(std::string& records, const Event& event, bool indexed = true);

}  // namespace sdk::track
