// Small formulas in descriptions: "w/2 - 0.02", "i % 2", "rand(0.8, 1)". Comparisons give 1 or 0.
#pragma once

#include <functional>
#include <optional>
#include <string_view>

namespace content {

class Formula {
 public:
  using Names = std::function<std::optional<double>(std::string_view name)>;
  using Random = std::function<double()>;  // from 0 to 1
  Formula(Names names, Random random) : names_(std::move(names)), random_(std::move(random)) {}

  double value(std::string_view text);  // throws BadFormat naming the fault

 private:
  double comparison();
  double sum();
  double product();
  double sign();
  double operand();
  bool take(std::string_view sign);
  [[noreturn]] void fail(const std::string& message) const;

  Names names_;
  Random random_;
  std::string_view text_;
  size_t position_ = 0;
};

}  // namespace content
