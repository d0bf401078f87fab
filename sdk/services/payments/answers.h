// Requests to the payments service. Every outcome is returned as an answer; nothing throws.
#pragma once

#include "sdk/services/call.h"

namespace sdk::payments {

// A complete answer; its meaning depends on the HTTP status and the JSON object.
struct PaymentsAnswer {
  int32_t Status = 0;  // 0: no answer
  base::Value Body;    // null if it is not a JSON object
  bool Good = false;
  std::string Error;                        // the reason if it is not good
  base::Outcome End = base::Outcome::Done;  // how the request ended; an exception is in `Fault`
  std::exception_ptr Fault;
};

Task<PaymentsAnswer> askJson(ServiceRequest request);
Task<PaymentsAnswer> askText(ServiceRequest request);
Task<PaymentsAnswer> unsentRequest(const char* why);  // an answer for a request that is not sent
// For callers that read the answer themselves; logs what was wrong with it.
Task<PaymentsAnswer> logProblems(const char* operation, Task<PaymentsAnswer> asking);
// Uses this error text if no answer came.
Task<PaymentsAnswer> withErrorText(Task<PaymentsAnswer> asking, const char* neverCame);

// A date in the service's format; empty for anything else.
std::optional<base::Date> dateIn(const base::Value& json, std::string_view key);

}  // namespace sdk::payments
