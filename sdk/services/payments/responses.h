// Requests to the payments service. Every outcome is returned as a PaymentsResponse; nothing throws.
#pragma once

#include "sdk/services/call.h"

namespace sdk::payments {

// A complete response; its meaning depends on the HTTP status and the JSON object.
struct PaymentsResponse {
  int32_t Status = 0;  // 0: no response
  base::Value Body;    // null if it is not a JSON object
  bool IsSuccessful = false;
  std::string Error;                            // the reason if it failed
  base::Outcome Outcome = base::Outcome::Done;  // how the request ended
  std::exception_ptr Exception;
};

Task<PaymentsResponse> RequestJson(ServiceRequest request);
Task<PaymentsResponse> RequestText(ServiceRequest request);
Task<PaymentsResponse> ResponseWithoutRequest(const char* reason);  // a response for a request that is not sent
// For callers that read the response themselves; logs what was wrong with it.
Task<PaymentsResponse> LogProblems(const char* operation, Task<PaymentsResponse> requestTask);
// Uses this error text if no response came.
Task<PaymentsResponse> WithErrorText(Task<PaymentsResponse> requestTask, const char* missingText);

// A date in the service's format; empty for anything else.
std::optional<base::Date> DateIn(const base::Value& json, std::string_view key);

}  // namespace sdk::payments
