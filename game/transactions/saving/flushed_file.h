// Several files in one, which has reached the disk after each `Write`. What is new since then comes behind the rest: a
// long list that grew by an action costs that action. Whatever breaks, some state that was written is there.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "base/data/ordered.h"

namespace game {

struct FlushedSet {
  std::string DeviceStart;
  base::OrderedMap<std::string, std::vector<uint8_t>> Files;  // those that exist
  // Of later ones:
  base::OrderedMap<std::string, std::vector<uint8_t>> Grown;  // behind what the file held before
  base::OrderedSet<std::string> Gone;

  std::optional<std::string> Bytes(const std::string& name) const {
    const auto* held = Files.find(name);
    return held ? std::optional(std::string(held->begin(), held->end())) : std::nullopt;
  }
};

class FlushedFile {
 public:
  explicit FlushedFile(std::string path) : path_(std::move(path)) {}
  FlushedSet Read() const;            // throws BadFormat when nothing in it can be used
  void Write(const FlushedSet& set);  // only with `Files`

 private:
  struct Written {
    size_t size = 0;
    std::string sum;
  };
  FlushedSet changesTo(const FlushedSet& set) const;

  const std::string path_;
  base::OrderedMap<std::string, Written> written_;
  size_t length_ = 0, whole_ = 0;  // of the file now, and when it was last written anew; 0: not by us
};

}  // namespace game
