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
    base::writeFile(program, "#!/bin/sh\necho \"$1\" >> " + openedFile_ + "\n");
    ::chmod(program.c_str(), 0700);
    ::setenv("PATH", (folder_.path() + ":" + oldPath_).c_str(), 1);
  }
  ~Browser() { ::setenv("PATH", oldPath_.c_str(), 1); }
  Browser(const Browser&) = delete;

  std::string waitForAddresses() const {  // waits for the first address; one per line
    waitUntil([&] { return base::fileExists(openedFile_) && !base::readText(openedFile_).empty(); });
    return base::readText(openedFile_);
  }

 private:
  const base::TempFolder folder_;
  const std::string openedFile_ = folder_.file("opened"), oldPath_ = std::getenv("PATH");
};

}  // namespace kit
