// While this object exists, no file can grow beyond some bytes.
#pragma once

#include <sys/resource.h>

#include <csignal>

namespace kit {

class FullDisk {
 public:
  explicit FullDisk(rlim_t bytes = 20) {
    getrlimit(RLIMIT_FSIZE, &oldLimit_);
    const rlimit full{bytes, oldLimit_.rlim_max};
    setrlimit(RLIMIT_FSIZE, &full);
  }
  ~FullDisk() {
    setrlimit(RLIMIT_FSIZE, &oldLimit_);
    std::signal(SIGXFSZ, oldHandler_);
  }
  FullDisk(const FullDisk&) = delete;

 private:
  rlimit oldLimit_{};
  void (*oldHandler_)(int) = std::signal(SIGXFSZ, SIG_IGN);
};

}  // namespace kit
