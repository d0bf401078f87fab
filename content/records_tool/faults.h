// Faults in the sources, collected so that one run shows all of them.
#pragma once

#include <algorithm>
#include <string>
#include <string_view>
#include <vector>

#include "base/data/json.h"
#include "base/data/ordered.h"
#include "game/data/records/validation.h"

namespace content {

class Faults {
 public:
  // Sets the file that a record comes from, for its faults.
  void setFile(std::string_view id, std::string_view file) { files_.set(std::string(id), std::string(file)); }

  // Sets the text of a file, so that faults can name the line.
  void setText(std::string_view file, std::string text) { texts_.set(std::string(file), std::move(text)); }

  void add(std::string_view id, std::string_view field, std::string_view message) {
    const std::string* file = files_.find(id);
    std::string line = file ? *file + lineOf(*file, id, field) + ": " : std::string();
    line += id;
    if (!field.empty()) line.append(".").append(field);
    lines_.push_back(line.append(": ").append(message));
  }
  void add(std::string line) { lines_.push_back(std::move(line)); }
  void add(const game::DataValidatorTestResult& test) {
    for (const auto* messages : {&test.Failures, &test.Errors}) {
      for (const std::string& message : *messages)
        add(test.Context.ProtoId().value_or(""), test.Context.ValidationTargetName, message);
    }
  }

  const std::vector<std::string>& lines() const { return lines_; }
  bool empty() const { return lines_.empty(); }

 private:
  // ":12" where the field of the record begins, or the record itself when the field is missing.
  std::string lineOf(const std::string& file, std::string_view id, std::string_view field) const {
    const std::string* text = texts_.find(file);
    if (!text) return {};
    std::vector<std::string_view> path = {id};
    for (; !field.empty(); field.remove_prefix(std::min(field.size(), path.back().size() + 1)))
      path.push_back(field.substr(0, field.find_first_of(".[")));
    for (; !path.empty(); path.pop_back())
      if (const int line = base::lineOfMember(*text, path)) return ":" + std::to_string(line);
    return {};
  }

  base::OrderedMap<std::string, std::string> files_, texts_;
  std::vector<std::string> lines_;
};

}  // namespace content
