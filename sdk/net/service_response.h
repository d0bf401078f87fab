// The envelope that several services put around their responses:
//
//   {"success":true,"http_code":200,"status_code":0,"data":…}        or        {"http_code":404,"error_data":…}
#pragma once

#include <variant>

#include "sdk/core/json_reader.h"
#include "sdk/tasks/logging/log.h"

namespace sdk {

struct ServiceUtilsLog {
  static constexpr std::string_view FullName = "Qorvane.Qdk.Services.Common.ServiceUtilsLog";
};

// The parts of an envelope; the readers stand at the start of their values.
struct ServiceEnvelope {
  int32_t HttpCode = 0, StatusCode = 0;
  std::optional<JsonReader> Data, ErrorData;
  bool IsSuccess() const { return HttpCode >= 200 && HttpCode <= 299; }  // ignores the other members
  static std::optional<ServiceEnvelope> Read(JsonReader& reader);        // empty for null; throws ParseException
};

template <class TSuccess, class TError>
struct QorvaneServiceResponse {
  int32_t HttpCode = 0;
  int32_t StatusCode = 0;
  std::variant<TSuccess, TError> Result;

  // Calls exactly one of the parsers, with null if its part is missing.
  template <class S, class E>
  static std::optional<QorvaneServiceResponse> Parse(JsonReader& reader, S&& dataParser, E&& errorDataParser) {
    auto envelope = ServiceEnvelope::Read(reader);
    if (!envelope) return std::nullopt;
    const auto pointerTo = [](std::optional<JsonReader>& part) { return part ? &*part : nullptr; };
    using Both = std::variant<TSuccess, TError>;
    return QorvaneServiceResponse{envelope->HttpCode, envelope->StatusCode,
                                  envelope->IsSuccess()
                                      ? Both(std::in_place_index<0>, dataParser(pointerTo(envelope->Data)))
                                      : Both(std::in_place_index<1>, errorDataParser(pointerTo(envelope->ErrorData)))};
  }
};

}  // namespace sdk
