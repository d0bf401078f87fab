// Files that are written again and again. A new file each time costs the disk far more than its bytes.
#pragma once

#include <string>
#include <string_view>

#include "base/io/files.h"

namespace base {

// Writes bytes after the first `start` ones of a file, which must exist, and cuts off the rest. With a start of 0 a
// missing file is created. An interrupted write leaves a mixture of old and new, so keep a complete copy elsewhere.
class InPlaceWrite {
 public:
  InPlaceWrite(const std::string& path, std::string_view bytes, size_t start = 0,
               ReadableBy readers = ReadableBy::Anyone);

  bool readsBack() const;  // whether the file holds the given bytes
  void flush() const;      // when it returns, the bytes are on the disk

 private:
  const std::string& path_;
  const std::string_view bytes_;
  const size_t start_;
  const struct Descriptor {
    ~Descriptor();
    int id;
  } file_;
  bool wasEmpty_;
};

// Replaces a file with another in one step. Where the system supports it, the old file remains under the other name, to
// be overwritten next time.
void exchangeFile(const std::string& from, const std::string& to);

}  // namespace base
