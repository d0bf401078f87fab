// While this object exists, no file can grow beyond some bytes.
#pragma once

#include <sys/resource.h>

#include <csignal>

namespace kit {

class FullDisk {
 public:
  explicit FullDisk(rlim_t bytes = 20) {
    getrlimit(RLIMIT_FSIZE, &usual_);
    const rlimit full{bytes, usual_.rlim_max};
    setrlimit(RLIMIT_FSIZE, &full);
  }
  ~FullDisk() {
    setrlimit(RLIMIT_FSIZE, &usual_);
    std::signal(SIGXFSZ, before_);
  }
  FullDisk(const FullDisk&) = delete;

 private:
  rlimit usual_{};
  void (*before_)(int) = std::signal(SIGXFSZ, SIG_IGN);
};

}  // namespace kit
