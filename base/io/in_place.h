// Files that are written again and again. A new file each time costs the disk far more than its bytes.
#pragma once

#include <string>
#include <string_view>

#include "base/io/files.h"

namespace base {

// Puts bytes behind the first `start` ones of a file, which must be there, and cuts off the rest. With a start of 0 a
// missing file is made. What breaks off leaves a mixture of old and new, so this is for who has a whole copy elsewhere.
class WrittenInPlace {
 public:
  WrittenInPlace(const std::string& path, std::string_view bytes, size_t start = 0, Access access = Access::Usual);

  bool readsBack() const;  // as it was given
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

// Moves a file over an old one in one step. Where the system can do it, the old one lives on under the other name, to
// be written over the next time.
void exchangeFile(const std::string& from, const std::string& to);

}  // namespace base
