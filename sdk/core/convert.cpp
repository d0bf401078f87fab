/*
 * Turns a value into the requested type by switching on the kind it holds, with one helper each
 * for texts, doubles and whole numbers; booleans go through the whole-number helper as 0 or 1.
 * Text as the target has a specialization of its own, which also accepts lists and maps. The
 * culture matters only where numbers are read from text or written as text.
 */
#include "sdk/core/convert.h"

#include "base/error/error.h"
#include "base/text/number.h"
#include "sdk/core/json.h"

namespace sdk {
namespace {

using base::Kind;
using base::Value;

template <class T>
constexpr std::string_view kTarget = "number";
template <>
constexpr std::string_view kTarget<bool> = "boolean";

template <class T>
unsigned style() {
  if constexpr (std::is_same_v<T, base::Decimal>) return base::kNumber;
  // The | binds tighter than ?:, so kGroups goes with kFloat only and whole numbers are parsed
  // with kInteger alone.
  return std::is_integral_v<T> ? base::kInteger : base::kFloat | base::kGroups;
}

template <class T>
T parseText(std::string_view text, const base::Culture& culture) {
  T result{};
  base::Parse outcome;
  if constexpr (std::is_same_v<T, bool>) {
    outcome = base::parse(text, result);
  } else {
    outcome = parse(text, result, style<T>(), culture);
  }
  if (outcome == base::Parse::Malformed)
    throw base::BadFormat("The text is not a valid " + std::string(kTarget<T>) + ".");
  if (outcome == base::Parse::Overflow) throw base::Overflow("The number in the text is too large or too small.");
  return result;
}

template <class T>
T fromDouble(double value) {
  if constexpr (std::is_same_v<T, base::Decimal>) {
    return base::Decimal::fromDouble(value);
  } else if constexpr (std::is_same_v<T, bool>) {
    // Handled before the integral case, because bool is integral too: 0.5 gives true here, while
    // rounding half to even would make it 0 and so false.
    return value != 0;
  } else if constexpr (std::is_integral_v<T>) {
    return base::rounded<T>(value);
  } else {
    return static_cast<T>(value);
  }
}

template <class T>
T fromInt(int64_t value) {
  if constexpr (std::is_same_v<T, int32_t>) {
    // A plain cast would wrap silently: 2147483648 would turn into -2147483648.
    if (value < INT32_MIN || value > INT32_MAX)
      throw base::Overflow("The number is too large or too small for its type.");
  }
  if constexpr (std::is_same_v<T, bool>) return value != 0;
  // Large numbers lose digits in a float: 16777217 becomes 16777216.
  return static_cast<T>(value);
}

}  // namespace

template <class T>
T Convert(const Value& value, const base::Culture& culture) {
  switch (value.kind()) {
    case Kind::Null:
      return T{};
    case Kind::Bool:
      return fromInt<T>(value.asBool());
    case Kind::Int:
      return fromInt<T>(value.asInt());
    case Kind::Double:
      return fromDouble<T>(value.asDouble());
    case Kind::Text:
      return parseText<T>(value.asText(), culture);
    default:
      throw base::WrongType("A " + std::string(base::kindName(value.kind())) + " cannot be converted to a " +
                            std::string(kTarget<T>) + ".");
  }
}

template <>
std::string Convert<std::string>(const Value& value, const base::Culture& culture) {
  switch (value.kind()) {
    case Kind::Null:
      return {};
    case Kind::Bool:
      return base::toText(value.asBool());
    case Kind::Int:
      return base::toText(value.asInt(), culture);
    case Kind::Double:
      return base::toText(value.asDouble(), culture);
    case Kind::Text:
      return std::string(value.asText());
    default:
      return Json::Serialize(value);
  }
}

// The template body is visible only here, so a type without a line below fails to link.
// std::string needs none, being a full specialization.
template int32_t Convert<int32_t>(const Value&, const base::Culture&);
template int64_t Convert<int64_t>(const Value&, const base::Culture&);
template float Convert<float>(const Value&, const base::Culture&);
template double Convert<double>(const Value&, const base::Culture&);
template bool Convert<bool>(const Value&, const base::Culture&);
template base::Decimal Convert<base::Decimal>(const Value&, const base::Culture&);

}  // namespace sdk
