#include "sdk/net/service_response.h"

#include "sdk/core/unknown_keys.h"

namespace sdk {

std::optional<ServiceEnvelope> ServiceEnvelope::Read(JsonReader& reader) {
  if (!reader.ReadObjectStart()) return std::nullopt;
  ServiceEnvelope envelope;
  while (const auto key = reader.ReadKey()) {
    if (*key == "success") {
      reader.IgnoreObject();
    } else if (*key == "http_code") {
      envelope.HttpCode = reader.ReadInt().value_or(envelope.HttpCode);
    } else if (*key == "status_code") {
      envelope.StatusCode = reader.ReadInt().value_or(envelope.StatusCode);
    } else if (*key == "data") {
      envelope.Data = reader;
      reader.IgnoreObject();
    } else if (*key == "error_data") {
      envelope.ErrorData = reader;
      reader.IgnoreObject();
    } else {
      const std::string name = key->ToString();
      const base::Value value = reader.ReadObject();
      LogUnknownKey<ServiceUtilsLog>(name, "QorvaneServiceResponse", value);
    }
  }
  return envelope;
}

}  // namespace sdk
