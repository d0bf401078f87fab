// Search patterns (regular expressions) that come from settings and players: a search that runs too long throws
// TimedOut, and long input never overflows the stack.
#pragma once

#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace base {

class Pattern {
 public:
  explicit Pattern(std::string_view expression);  // throws BadFormat

  struct Match {
    size_t begin = 0, end = 0;                       // bytes
    std::vector<std::optional<std::string>> groups;  // 0 is the whole match
  };

  bool isFoundIn(std::string_view text) const;
  std::optional<Match> first(std::string_view text, size_t from = 0) const;
  std::string replaced(std::string_view text, std::string_view with) const;  // $1 inserts a group
  const std::string& expression() const;

 private:
  struct Data;
  std::shared_ptr<const Data> data_;
};

}  // namespace base
