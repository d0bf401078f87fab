// Sends an HTTP request and waits for its response.
#pragma once

#include "base/io/http.h"
#include "tests/kit/wait.h"

namespace kit {

struct Response {
  int64_t status;  // 0 without a response
  std::string text, error;
  base::HttpHeaders headers;
};

inline Response fetch(base::HttpCall call, Place place = Place::current()) {
  base::HttpRequest request(std::move(call));
  request.send();
  waitUntil([&] { return request.isDone(); }, place);
  return {request.status(), request.bytes(), request.error(), request.headers()};
}

}  // namespace kit
