// A web server on this machine for tests: it answers by path, counts the requests, and can refuse, stall, cut off or
// slow down its answers.
#pragma once

#include <map>
#include <mutex>
#include <vector>

#include "backend/front/http_server.h"

namespace kit {

class WebServer {
 public:
  using Handler = std::function<backend::Response(const backend::Request&)>;
  WebServer();

  void on(const std::string& path, backend::Response response);  // path without a leading slash; all others are a 404
  void on(const std::string& path, Handler handler);
  std::string url(const std::string& path = {}) const { return server_.url() + "/" + path; }
  int port() const { return server_.port(); }
  void setUnreachable(bool refusing) { server_.setUnreachable(refusing); }
  std::vector<backend::Request> requests() const;
  size_t count() const;
  backend::Loop& loop() { return loop_; }

 private:
  backend::Response respond(backend::Request request);
  mutable std::mutex lock_;
  std::map<std::string, Handler> handlers_;
  std::vector<backend::Request> requests_;
  backend::Loop loop_;
  backend::HttpServer server_;
};

}  // namespace kit
