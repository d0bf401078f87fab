// How the payments service is asked. Whatever comes of it is an answer; nothing throws.
#pragma once

#include "sdk/services/call.h"

namespace sdk::payments {

// The whole of an answer; its meaning lies in the HTTP status and in the object that it holds.
struct PaymentsAnswer {
  int32_t Status = 0;  // 0: none came
  base::Value Body;    // null when it is no JSON object
  bool Good = false;
  std::string Error;                // why it is not
  base::End End = base::End::Done;  // of the request: an exception may have ended it, which then stands in `Fault`
  std::exception_ptr Fault;
};

Task<PaymentsAnswer> askJson(ServiceRequest request);
Task<PaymentsAnswer> askText(ServiceRequest request);
Task<PaymentsAnswer> refused(const char* why);  // nothing is sent
// For callers who read the answer themselves: the log says what was wrong with it.
Task<PaymentsAnswer> forwarded(const char* operation, Task<PaymentsAnswer> asking);
// With these words where no answer came at all.
Task<PaymentsAnswer> orElse(Task<PaymentsAnswer> asking, const char* neverCame);

// A date as the service writes it; none for anything else.
std::optional<base::Date> dateIn(const base::Value& json, std::string_view key);

}  // namespace sdk::payments
