// Bytes that survive any end of the program from the moment they are added: they go into a memory-mapped file, which
// the system writes in its own time. Adding them never waits for the disk. One thread at a time.
#pragma once

#include <string>
#include <string_view>

namespace base {

class PersistentBuffer {
 public:
  // Reserves the disk space at once, so that it cannot run out later: throws IoError. The rest of the file is zeros.
  PersistentBuffer(const std::string& path, size_t room);
  ~PersistentBuffer();
  PersistentBuffer(const PersistentBuffer&) = delete;

  bool add(std::string_view bytes);  // false, and nothing is added, when they do not fit
  void clear();

 private:
  char* memory_;
  const size_t capacity_;
  size_t used_ = 0;
};

}  // namespace base
