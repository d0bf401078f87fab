/*
 * Looks up a handler by path for each request and records the request, even one that ends as a
 * 404. One mutex guards both the handlers and the record, since tests use them while the loop
 * serves.
 */
#include "tests/kit/web_server.h"

namespace kit {

WebServer::WebServer() : server_(loop_, 0, [this](backend::Request request) { return respond(std::move(request)); }) {}

void WebServer::on(const std::string& path, backend::Response response) {
  on(path, [response = std::move(response)](const backend::Request&) { return response; });
}

void WebServer::on(const std::string& path, Handler handler) {
  std::lock_guard guard(lock_);
  handlers_[path] = std::move(handler);
}

std::vector<backend::Request> WebServer::requests() const {
  std::lock_guard guard(lock_);
  return requests_;
}

size_t WebServer::count() const {
  std::lock_guard guard(lock_);
  return requests_.size();
}

backend::Response WebServer::respond(backend::Request request) {
  // Copied under the lock but called outside it, so a slow handler does not block count(), and a
  // handler may itself call on().
  Handler handler;
  {
    std::lock_guard guard(lock_);
    requests_.push_back(request);
    const auto found = handlers_.find(request.path);
    if (found != handlers_.end()) handler = found->second;
  }
  return handler ? handler(request) : backend::Response{404, "", "text/plain"};
}

}  // namespace kit
