// Composite texts: "{0} of {1,5:N0}" with numbered arguments.
#pragma once

#include <memory>
#include <string>
#include <string_view>
#include <type_traits>

#include "base/text/date.h"
#include "base/text/decimal.h"

namespace base {

// One argument: a reference to a value, which must outlive the call.
class FormatArg {
 public:
  using Write = std::string (*)(const void* value, std::string_view form, const Culture& culture);
  // `write` must cast the pointer back to the type it came from; formatArg creates both together
  // so that they match. A pair of null pointers is a mere filler, and `text` must not be called on
  // it.
  constexpr FormatArg(const void* value, Write write) : value_(value), write_(write) {}
  std::string text(std::string_view form, const Culture& culture) const { return write_(value_, form, culture); }

 private:
  const void* value_;
  Write write_;
};

// Formats one type; a type of your own needs a `toText` or an overload of `formatted` in its namespace.
std::string formatted(std::string_view value, std::string_view form, const Culture& culture);
std::string formatted(bool value, std::string_view form, const Culture& culture);
std::string formatted(int64_t value, std::string_view form, const Culture& culture);
std::string formatted(uint64_t value, std::string_view form, const Culture& culture);
std::string formatted(float value, std::string_view form, const Culture& culture);
std::string formatted(double value, std::string_view form, const Culture& culture);
std::string formatted(const Decimal& value, std::string_view form, const Culture& culture);
std::string formatted(const Date& value, std::string_view form, const Culture& culture);
std::string formatted(const OffsetDate& value, std::string_view form, const Culture& culture);
std::string formatted(const TimeSpan& value, std::string_view form, const Culture& culture);
std::string formatted(const std::exception_ptr& value, std::string_view form, const Culture& culture);

// Keeps just the address of `value`, so a temporary lives long enough only if the text is made
// within the same full expression.
template <class T>
FormatArg formatArg(const T& value) {
  // The lambda captures nothing and so converts to a plain function pointer. The order of the
  // branches matters: bool and char are integral types too and have to be caught before the
  // integer branches.
  return {&value, [](const void* argument, std::string_view form, const Culture& culture) -> std::string {
            const T& v = *static_cast<const T*>(argument);
            if constexpr (std::is_same_v<T, bool> || std::is_same_v<T, float> || std::is_same_v<T, double>) {
              return formatted(v, form, culture);
            } else if constexpr (std::is_same_v<T, char>) {
              // Written as the character itself, not as its number; the form has no effect.
              return std::string(1, v);
            } else if constexpr (std::is_integral_v<T> && std::is_signed_v<T>) {
              const bool hex = !form.empty() && (form[0] == 'X' || form[0] == 'x');  // shows the bits of its own width
              // Converting to the unsigned type of equal width first avoids sign extension: an
              // int32_t of -1 is passed on as 4294967295, not as 64 set bits.
              return hex ? formatted(static_cast<uint64_t>(static_cast<std::make_unsigned_t<T>>(v)), form, culture)
                         : formatted(static_cast<int64_t>(v), form, culture);
            } else if constexpr (std::is_integral_v<T>) {
              return formatted(static_cast<uint64_t>(v), form, culture);
            } else if constexpr (std::is_convertible_v<const T&, std::string_view>) {
              // Covers strings, views and character arrays, which would otherwise need branches of
              // their own.
              return formatted(std::string_view(v), form, culture);
            } else if constexpr (requires { v.has_value(); }) {
              // An empty optional writes nothing, though formatList still pads it to the width. A
              // held value is formatted by its own type, with the same form.
              return v ? formatArg(*v).text(form, culture) : std::string();
            } else if constexpr (requires { formatted(v, form, culture); }) {
              return formatted(v, form, culture);
            } else {
              // The last resort passes neither form nor culture on, so a type that needs them must
              // offer `formatted`.
              return std::string(toText(v));
            }
          }};
}

// Throws BadFormat for a broken pattern or a missing argument. "{{" and "}}" stand for braces.
std::string formatList(const Culture& culture, std::string_view pattern, const FormatArg* args, size_t count);

template <class... A>
std::string format(const Culture& culture, std::string_view pattern, const A&... args) {
  // The extra element keeps the array from having length zero when there are no arguments. It is
  // not included in the count, so formatList rejects an index that points at it.
  const FormatArg list[] = {formatArg(args)..., FormatArg(nullptr, nullptr)};
  return formatList(culture, pattern, list, sizeof...(A));
}
template <class... A>
std::string format(std::string_view pattern, const A&... args) {
  return format(Culture::invariant(), pattern, args...);
}

}  // namespace base
