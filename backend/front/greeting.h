// What callers say first, as far as it tells who they are. They have a token in the request's head, a key in a small
// body, or they speak in lines instead of HTTP.
#pragma once

#include <optional>
#include <string_view>

#include "backend/front/message.h"

namespace backend {

constexpr size_t kLongestGreeting = 4096;

inline bool speaksHttp(std::string_view begin) {
  return !begin.empty() && std::isalpha(static_cast<unsigned char>(begin[0]));
}

// How many more bytes it takes, at least, until it is clear who calls. Zero also if that will never be clear.
size_t missingIn(std::string_view greeting);

// The request, with its body if it is complete; nothing if not even the head is.
std::optional<Request> requestIn(std::string_view greeting);

}  // namespace backend
