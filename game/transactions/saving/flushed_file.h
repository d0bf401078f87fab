// Several files in one, flushed to the disk by each `Write`. Changes are appended: a long list that grew by an action
// costs only that action. After any failure it still holds some state that was written.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "base/data/ordered.h"

namespace game {

struct FlushedSet {
  std::string DeviceStart;
  base::OrderedMap<std::string, std::vector<uint8_t>> Files;  // those that exist
  // Only in appended sets:
  base::OrderedMap<std::string, std::vector<uint8_t>> Grown;  // appended to what the file held before
  base::OrderedSet<std::string> Gone;

  std::optional<std::string> Bytes(const std::string& name) const {
    const auto* bytes = Files.find(name);
    return bytes ? std::optional(std::string(bytes->begin(), bytes->end())) : std::nullopt;
  }
};

class FlushedFile {
 public:
  explicit FlushedFile(std::string path) : path_(std::move(path)) {}
  FlushedSet Read() const;            // throws BadFormat when nothing in it can be used
  void Write(const FlushedSet& set);  // only `Files` may be filled

 private:
  struct Written {
    size_t size = 0;
    std::string sum;
  };
  FlushedSet changesTo(const FlushedSet& set) const;

  const std::string path_;
  base::OrderedMap<std::string, Written> written_;
  size_t currentSize_ = 0,
         wholeSize_ = 0;  // current size, and size when last written whole; 0: not written by this object
};

}  // namespace game
