/*
 * Evaluates a formula while reading it, without building a tree. Each level of precedence is a
 * method that calls the next tighter one, from `comparison` down to `operand`, which returns to
 * `comparison` for brackets and arguments. They share `text_` and `position_`, so a method starts
 * where the last one stopped.
 */
#include "content/looks_tool/formula.h"

#include <cctype>
#include <cmath>
#include <cstdlib>
#include <string>
#include <vector>

#include "base/error/error.h"

namespace content {

void Formula::fail(const std::string& message) const {
  throw base::BadFormat(message + " in \"" + std::string(text_) + "\"");
}

// Spaces are skipped even if the sign does not follow. An empty sign fits anywhere, so `take("")`
// just skips spaces.
bool Formula::take(std::string_view sign) {
  while (position_ < text_.size() && text_[position_] == ' ') ++position_;
  if (text_.substr(position_, sign.size()) != sign) return false;
  position_ += sign.size();
  return true;
}

double Formula::value(std::string_view text) {
  text_ = text;
  position_ = 0;
  const double result = comparison();
  take("");
  // A complete formula may still leave text behind: "2 3" stops after the 2 and fails here.
  if (position_ < text_.size()) fail("\"" + std::string(text_.substr(position_)) + "\" is unexpected");
  return result;
}

// Takes one comparison at most, so "1 < 2 < 3" fails in `value` unless brackets group it.
double Formula::comparison() {
  const double left = sum();
  if (take("==")) return left == sum();
  if (take("<")) return left < sum();
  if (take(">")) return left > sum();
  return left;
}

double Formula::sum() {
  double result = product();
  for (;;) {
    if (take("+"))
      result += product();
    else if (take("-"))
      result -= product();
    else
      return result;
  }
}

// Works from left to right: "12 / 3 * 2" is 8. The remainder keeps the sign of the left side, so
// "-1 % 3" is -1.
double Formula::product() {
  double result = sign();
  for (;;) {
    if (take("*"))
      result *= sign();
    else if (take("/"))
      result /= sign();
    else if (take("%"))
      result = std::fmod(result, sign());
    else
      return result;
  }
}

double Formula::sign() { return take("-") ? -sign() : operand(); }

double Formula::operand() {
  if (take("(")) {
    const double inner = comparison();
    if (!take(")")) fail("a bracket stays open");
    return inner;
  }
  take("");
  const size_t from = position_;
  if (position_ < text_.size() &&
      (std::isdigit(static_cast<unsigned char>(text_[position_])) || text_[position_] == '.')) {
    // `strtod` needs a terminating zero, which a view does not promise, hence the copy.
    const std::string rest(text_.substr(position_));
    char* end = nullptr;
    const double number = std::strtod(rest.c_str(), &end);
    position_ += static_cast<size_t>(end - rest.c_str());
    return number;
  }
  while (position_ < text_.size() &&
         (std::isalnum(static_cast<unsigned char>(text_[position_])) || text_[position_] == '_'))
    ++position_;
  const std::string_view name = text_.substr(from, position_ - from);
  if (name.empty()) fail("a value is missing");
  if (take("(")) {
    std::vector<double> arguments;
    while (!take(")")) {
      if (position_ >= text_.size()) fail("a bracket stays open");
      arguments.push_back(comparison());
      take(",");
    }
    // Each call draws once, after its arguments are read, so adding one shifts later draws from
    // the same source. A draw of 0.5 turns "rand(0.8, 1)" into 0.9.
    if (name == "rand" && arguments.size() == 2) return arguments[0] + (arguments[1] - arguments[0]) * random_();
    if (name == "min" && arguments.size() == 2) return std::min(arguments[0], arguments[1]);
    if (name == "max" && arguments.size() == 2) return std::max(arguments[0], arguments[1]);
    if (name == "floor" && arguments.size() == 1) return std::floor(arguments[0]);
    // Angles are in degrees: "sin(90)" is 1.
    if (name == "sin" && arguments.size() == 1) return std::sin(arguments[0] * 0.017453292519943295);
    if (name == "cos" && arguments.size() == 1) return std::cos(arguments[0] * 0.017453292519943295);
    fail("there is no " + std::string(name) + " with " + std::to_string(arguments.size()) + " values");
  }
  const std::optional<double> value = names_(name);
  if (!value) fail("\"" + std::string(name) + "\" is unknown");
  return *value;
}

}  // namespace content
