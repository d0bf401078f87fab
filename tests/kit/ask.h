// Asks a server and waits for its answer.
#pragma once

#include "base/io/http.h"
#include "tests/kit/wait.h"

namespace kit {

struct Answer {
  int64_t status;  // 0 without an answer
  std::string text, error;
  base::HttpHeaders headers;
};

inline Answer ask(base::HttpCall call, Place place = Place::current()) {
  base::HttpRequest request(std::move(call));
  request.send();
  waitUntil([&] { return request.isDone(); }, place);
  return {request.status(), request.bytes(), request.error(), request.headers()};
}

}  // namespace kit
