// Interprets the error texts of a transport: a code followed by a comma, or one of a few known sentences.
#pragma once

#include <string_view>

#include "sdk/net/web_request.h"

namespace sdk {

WebError WebErrorOf(std::string_view error);  // None for an empty text

// The network failed before the server could answer: the same request may be sent again at once.
bool IsLowLevelNetworkError(std::string_view error);

// If the transport gives no status, looks for one in the header "STATUS" or the error text: "404: gone".
int32_t StatusOf(int64_t responseCode, const WebHeaders& headers, std::string_view error);

}  // namespace sdk
