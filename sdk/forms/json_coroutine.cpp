/*
 * Serializes a value in small steps, with an explicit stack of open containers instead of
 * recursion, so that the work can pause and resume. MoveNext writes the root once and then calls
 * `step` until the stack is empty or the time slice is over. `write` pushes a map or list, and
 * `step` writes one member or closes the innermost container. Reading is separate: Deserialize
 * first runs a strict check over the text and then hands it to the ordinary reader.
 */
#include "sdk/forms/json_coroutine.h"

#include "base/error/error.h"
#include "base/tasks/clock.h"
#include "sdk/core/json.h"

namespace sdk {

using base::Value;

JsonCoroutine::JsonCoroutine(Value obj, base::TimeSpan slice) : slice_(slice), root_(std::move(obj)) {}

void JsonCoroutine::newLine() { text_.append("\n").append(static_cast<size_t>(depth_), '\t'); }

// Starts a map or list; writes any other value completely.
void JsonCoroutine::write(const Value& value) {
  if (value.isMap()) {
    text_ += '{';
    ++depth_;
    // An empty map gets this line break and the one before its bracket, so at the top level it
    // reads "{", an empty line, "}".
    if (makeHumanReadable && value.size() == 0) text_ += '\n';
    open_.push_back({value, std::as_const(value.asMap()).begin()});
  } else if (value.isList()) {
    text_ += '[';
    open_.push_back({value, {}});
  } else {
    text_ += Json::Serialize(value);
  }
}

void JsonCoroutine::step() {
  Level& level = open_.back();
  const bool map = level.container.isMap();
  if (map ? level.member.ended() : level.item >= level.container.size()) {
    if (map) --depth_;
    if (map && makeHumanReadable) newLine();
    text_ += map ? '}' : ']';
    open_.pop_back();
    return;
  }
  // Maps count `item` only for the comma. For lists it is also the index, hence the `- 1` below.
  if (level.item++ > 0) text_ += ',';
  if (!map) return write(Value(std::as_const(level.container).asList()[level.item - 1]));
  if (makeHumanReadable) newLine();
  const auto& [key, value] = *level.member;
  text_ += Json::Serialize(key) + (makeHumanReadable ? " : " : ":");
  // Copy the value and advance before `write`: it may push to `open_`, which can move the levels
  // and leave `level` and `value` dangling.
  const Value next = value;
  ++level.member;
  write(next);
}

bool JsonCoroutine::MoveNext() {
  error_ = nullptr;
  if (!std::exchange(begun_, true)) write(root_);
  const base::TimeSpan deadline = base::steadyNow() + slice_;
  // The clock is only read now and then, as it costs more than most steps.
  for (int steps = 0; !open_.empty(); ++steps) {
    // The first check comes after 63 steps, so even a zero slice makes progress.
    if (steps % 64 == 63 && base::steadyNow() >= deadline) return true;
    try {
      step();
    } catch (...) {
      error_ = std::current_exception();
      // The failed container is dropped without its closing step, so its indentation is undone
      // here. The next call goes on with its parent.
      depth_ -= open_.back().container.isMap();
      open_.pop_back();
      return true;
    }
  }
  return false;
}

namespace {

// Checks the first value of a text and throws where the tolerant reader would not.
void refuse(std::string_view json) {
  constexpr std::string_view blanks = " \t\n\r", ends = " \t\n\r{}[],:\"";
  int depth = 0;
  for (size_t at = json.find_first_not_of(blanks); at < json.size();) {
    const char c = json[at];
    if (c == '"') {
      // A backslash skips one more character, so the quote in `\"` does not end the text.
      for (++at; at < json.size() && json[at] != '"'; ++at) at += json[at] == '\\';
      if (at >= json.size()) return;  // left to the reader, as broken structure
      ++at;
    } else if (ends.find(c) != std::string_view::npos) {
      depth += (c == '{' || c == '[') - (c == '}' || c == ']');
      ++at;
    } else {
      const size_t end = std::min(json.find_first_of(ends, at), json.size());
      const std::string_view word = json.substr(at, end - at);
      // So 1e5 is refused, while 1.0e5 passes.
      if ((c == '-' || (c >= '0' && c <= '9')) && word.find('.') == std::string_view::npos &&
          word.find_first_of("eE") != std::string_view::npos)
        throw base::BadFormat("\"" + std::string(word) + "\" is not a whole number.");
      if (c != '-' && (c < '0' || c > '9') && word != "true" && word != "false" && word != "null") return;
      at = end;
    }
    if (depth <= 0) return;
  }
  if (depth > 0 && blanks.find(json.back()) == std::string_view::npos)
    throw base::OutOfRange("The text ends inside an object or list.");
}

}  // namespace

void JsonCoroutine::Serialize(const Value& obj, std::string& sbuilder) {
  if (!obj.isNull()) sbuilder += Json::Serialize(obj);
}

Value JsonCoroutine::Deserialize(std::string_view json) {
  refuse(json);
  return json.empty() ? Value() : Json::Deserialize(json);
}

}  // namespace sdk
