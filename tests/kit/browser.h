// Replaces the system's browser while it exists, and records the addresses that it should open.
#pragma once

#include <sys/stat.h>

#include "base/io/files.h"
#include "tests/kit/wait.h"

namespace kit {

class Browser {
 public:
  Browser() {
    const std::string program = folder_.file("xdg-open");
    base::writeFile(program, "#!/bin/sh\necho \"$1\" >> " + opened_ + "\n");
    ::chmod(program.c_str(), 0700);
    ::setenv("PATH", (folder_.path() + ":" + path_).c_str(), 1);
  }
  ~Browser() { ::setenv("PATH", path_.c_str(), 1); }
  Browser(const Browser&) = delete;

  std::string waitForAddresses() const {  // waits for the first address; one per line
    waitUntil([&] { return base::fileExists(opened_) && !base::readText(opened_).empty(); });
    return base::readText(opened_);
  }

 private:
  const base::TempFolder folder_;
  const std::string opened_ = folder_.file("opened"), path_ = std::getenv("PATH");
};

}  // namespace kit
