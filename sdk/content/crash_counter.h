// Counts starts of the app that never finished. The file holds one 32-bit number, the lowest byte first.
#pragma once

#include "sdk/content/file_system.h"

namespace sdk::content {

class CrashCounter {
 public:
  explicit CrashCounter(FileRef file);
  int32_t Increment() const;  // the new count; throws where the file cannot be read
  void Clear() const;
  const FileRef& File() const { return file_; }

 private:
  const FileRef file_;
};

}  // namespace sdk::content
