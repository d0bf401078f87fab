#include "tests/kit/web_server.h"

namespace kit {

WebServer::WebServer() : server_(loop_, 0, [this](backend::Request request) { return answer(std::move(request)); }) {}

void WebServer::on(const std::string& path, backend::Reply reply) {
  on(path, [reply = std::move(reply)](const backend::Request&) { return reply; });
}

void WebServer::on(const std::string& path, Answer answer) {
  std::lock_guard guard(lock_);
  answers_[path] = std::move(answer);
}

std::vector<backend::Request> WebServer::requests() const {
  std::lock_guard guard(lock_);
  return requests_;
}

size_t WebServer::count() const {
  std::lock_guard guard(lock_);
  return requests_.size();
}

backend::Reply WebServer::answer(backend::Request request) {
  Answer answer;
  {
    std::lock_guard guard(lock_);
    requests_.push_back(request);
    const auto found = answers_.find(request.path);
    if (found != answers_.end()) answer = found->second;
  }
  return answer ? answer(request) : backend::Reply{404, "", "text/plain"};
}

}  // namespace kit
