// What is wrong with the sources: collected, so that one run shows everything.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "base/data/ordered.h"

namespace content {

class Faults {
 public:
  // From which file a record comes; its faults name it.
  void from(std::string_view id, std::string_view file) { files_.set(std::string(id), std::string(file)); }

  void add(std::string_view id, std::string_view field, std::string_view what) {
    const std::string* file = files_.find(id);
    std::string line = file ? *file + ": " : std::string();
    line += id;
    if (!field.empty()) line.append(".").append(field);
    lines_.push_back(line.append(": ").append(what));
  }
  void add(std::string line) { lines_.push_back(std::move(line)); }

  const std::vector<std::string>& lines() const { return lines_; }
  bool empty() const { return lines_.empty(); }

 private:
  base::OrderedMap<std::string, std::string> files_;
  std::vector<std::string> lines_;
};

}  // namespace content
