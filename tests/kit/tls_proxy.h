// Puts TLS in front of a plain server. Its certificate authority is created when the test runs, so no key is in the
// repository.
#pragma once

#include <memory>
#include <string>

#include "backend/front/loop.h"
#include "base/io/files.h"

namespace kit {

enum class Certificate { Good, OtherHost, Expired, UnknownAuthority };

class TlsProxy {
 public:
  TlsProxy(backend::Loop& loop, int plainPort, Certificate certificate = Certificate::Good);
  ~TlsProxy();  // the authority is no longer trusted
  int port() const;
  std::string url(const std::string& path = {}) const {
    return "https://localhost:" + std::to_string(port()) + "/" + path;
  }

 private:
  struct State;
  base::TempFolder folder_;
  backend::Loop& loop_;
  std::shared_ptr<State> state_;
};

}  // namespace kit
