// A content host that misbehaves with the next file it sends.
#pragma once

#include "backend/front/backend.h"
#include "base/io/files.h"
#include "base/text/text.h"

namespace kit {

inline void changeNextFile(backend::Backend& host, backend::Backend::Answer answer) {
  host.interceptNext([](const backend::Request& request) { return request.method == "GET"; }, std::move(answer));
}

// The connection breaks after this many bytes.
inline void cutNextFile(backend::Backend& host, size_t bytes) {
  changeNextFile(host, [bytes](const backend::Request& request, const backend::Backend::Respond& respond) {
    backend::Response response = respond(request);
    response.delivery.cutAfter = bytes;
    return response;
  });
}

// Sends the whole file, whichever part was asked for.
inline void ignoreNextRange(backend::Backend& host) {
  changeNextFile(host, [](backend::Request request, const backend::Backend::Respond& respond) {
    std::erase_if(request.headers, [](const auto& header) { return base::equalIgnoringCase(header.first, "Range"); });
    return respond(request);
  });
}

inline void damageNextFile(backend::Backend& host) {
  changeNextFile(host, [](const backend::Request& request, const backend::Backend::Respond& respond) {
    backend::Response response = respond(request);
    const auto file = std::exchange(response.file, std::nullopt);
    response.body = base::readFile(file->path).substr(file->from, file->size);
    response.body[response.body.size() / 2] ^= 1;
    return response;
  });
}

}  // namespace kit
