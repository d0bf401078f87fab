#include "sdk/forms/json_coroutine.h"

#include "base/tasks/clock.h"
#include "sdk/core/json.h"

namespace sdk {

using base::Value;

JsonCoroutine::JsonCoroutine(Value obj, base::TimeSpan slice) : slice_(slice) { write(obj); }

// Opens what holds other values; the rest is written whole.
void JsonCoroutine::write(const Value& value) {
  if (value.isMap()) {
    text_ += '{';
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
    text_ += map ? '}' : ']';
    open_.pop_back();
    return;
  }
  if (level.item++ > 0) text_ += ',';
  if (!map) return write(Value(level.container.asList()[level.item - 1]));
  const auto& [key, value] = *level.member;
  text_ += Json::Serialize(key) + ":";
  const Value next = value;
  ++level.member;
  write(next);
}

bool JsonCoroutine::MoveNext() {
  const base::TimeSpan deadline = base::steadyNow() + slice_;
  // The clock is asked now and then only: most steps take far less than it does.
  for (int steps = 0; !open_.empty(); ++steps) {
    if (steps % 64 == 63 && base::steadyNow() >= deadline) return true;
    step();
  }
  return false;
}

}  // namespace sdk
