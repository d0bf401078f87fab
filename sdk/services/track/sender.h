// Sends events to the tracking server and reads its result for each.
#pragma once

#include <map>

#include "sdk/net/service_client.h"
#include "sdk/services/track/app_load_ids.h"
#include "sdk/services/track/standard_props.h"

namespace sdk::track {

// The server's error for an event.
struct EventError {
  int32_t ErrorCode = -1;
  std::string ErrorMsg = "unknown error";
  bool EventHasBeenLogged = false;  // the server kept the event despite the error
};
using EventVerdict = std::optional<EventError>;  // empty: accepted

struct SendError {
  bool IsRetryable = false;
};
using SendResult = Result<std::vector<EventVerdict>, SendError>;  // in the order of the events

// The server's response. It only lists failures: whole batches, or single records.
struct RecordResponse {
  int32_t Index = 0;
  std::string QTrackEvent;
  int32_t HttpCode = 0, ErrorCode = 0;
  std::string ErrorMsg;
  bool IsRecordFullFailure() const { return HttpCode >= 400; }
};
struct BatchResponse {
  std::string BatchUuid;
  int32_t HttpCode = 0, ErrorCode = 0;
  std::string ErrorMsg;
  std::map<int32_t, RecordResponse> Records;
  const RecordResponse* RecordResponseByIndex(int32_t index) const;
  bool IsBatchFailure() const { return HttpCode >= 400; }
};
struct ServerResponse {
  int32_t TotalBatches = 0;
  std::map<std::string, BatchResponse> BatchResults;
  const BatchResponse* BatchResponseByBUuid(const std::string& uuid) const;
  // `ofCalls`: a response of the older interface, where successful batches must list their records, too.
  static ServerResponse ParseOrThrow(const base::Value& response, bool ofCalls = false);
};

class Sender {
 public:
  static constexpr std::string_view FullName = "Qorvane.Qdk.Services.Track.TrackServiceJson";
  Sender(ServiceClientPtr client, AppLoadIds& ids, StandardProps writeStandardProps = WriteFolio)
      : client_(std::move(client)), ids_(ids), writeStandardProps_(writeStandardProps) {}

  // Gives new events a batch id, which they keep, so that the server recognises them when they are sent again.
  Task<SendResult> Send(std::vector<EventPtr> events) { return sendTo(Endpoint::Events, std::move(events)); }
  // The same through the older interface, which only accepts calls and has a stricter format.
  Task<SendResult> SendCalls(std::vector<EventPtr> calls) { return sendTo(Endpoint::Calls, std::move(calls)); }

 private:
  enum class Endpoint { Events, Calls };
  Task<SendResult> sendTo(Endpoint endpoint, std::vector<EventPtr> events);
  std::string bodyOf(Endpoint endpoint, const std::vector<EventPtr>& events) const;  // empty if no player is logged in
  static std::vector<EventVerdict> readVerdicts(Endpoint endpoint, const std::vector<EventPtr>& events,
                                                const base::Value& response);

  const ServiceClientPtr client_;
  AppLoadIds& ids_;
  const StandardProps writeStandardProps_;
};

void WritePlayer(Data& data, const ServiceClientBase& client);  // adds the logged-in player, if any

// Adds the members that describe the record, with its time if that matters.
enum class RecordIndex : uint8_t { Written, LeftOut };
void WriteRecord(std::string& records, const Event& event, RecordIndex index = RecordIndex::Written);

}  // namespace sdk::track
