// How log lines format their arguments.
#pragma once

#include <exception>
#include <memory>
#include <string>
#include <string_view>
#include <type_traits>
#include <variant>

#include "base/data/names.h"
#include "base/text/number.h"

namespace base {
class Value;
}

namespace sdk {

template <class T>
concept Nullable = std::is_pointer_v<T> || requires(const T& value) {
  value.get();
  *value;
} || requires(const T& value) {
  value.has_value();
  *value;
};

class PrintUtil {
 public:
  static constexpr std::string_view NullResult = "(null)", EmptyDictionary = "[  ]", Exception = "(exceptionThrown)";

  // "(null)", the text itself, "[ { a=1 }, { b=2 } ]" for maps, "[ { 1 } { 2 } ]" for other collections.
  template <class T>
  static std::string ConvertToString(const T& value);
  // The same, but empty for null.
  template <class T>
  static std::string ConvertToPlainString(const T& value) {
    if constexpr (std::is_same_v<T, std::nullptr_t>) return {};
    if constexpr (Nullable<T>) {
      if (!value) return {};
    }
    if constexpr (requires { value.isNull(); }) {
      if (value.isNull()) return {};
    }
    return ConvertToString(value);
  }

  template <class C>
  static std::string CollectionToString(const C& items);

 private:
  template <class T>
  static std::string ownText(const T& value);
  static std::string ofValue(const base::Value& value);
  static std::string ofError(const std::exception_ptr& error);
  static std::string ofError(const std::exception& error);
};

// Converts a caught reference to a pointer, keeping the real type if the exception is still being handled.
std::exception_ptr ErrorOf(const std::exception& error);
inline const std::exception_ptr& ErrorOf(const std::exception_ptr& error) { return error; }

// Type, message and stack, as log lines and the remote log show it.
std::string DescribeError(const std::exception_ptr& error);
std::string StackOf(const std::exception_ptr& error);  // empty if there is none

template <class T>
concept Throwable = std::is_base_of_v<std::exception, T> || std::is_same_v<T, std::exception_ptr>;

template <class T>
std::string PrintUtil::ConvertToString(const T& value) {
  if constexpr (std::is_same_v<T, std::nullptr_t>) {
    return std::string(NullResult);
  } else if constexpr (Nullable<T>) {
    if constexpr (std::is_same_v<std::remove_cv_t<std::remove_pointer_t<T>>, char>) {
      return std::string(value ? std::string_view(value) : NullResult);
    } else if constexpr (std::is_void_v<std::remove_pointer_t<T>> || std::is_function_v<std::remove_pointer_t<T>>) {
      return std::string(value ? "(pointer)" : NullResult);
    } else {
      return value ? ConvertToString(*value) : std::string(NullResult);
    }
  } else if constexpr (Throwable<T>) {
    return ofError(value);
  } else if constexpr (std::is_convertible_v<const T&, std::string_view>) {
    return std::string(std::string_view(value));
  } else if constexpr (std::is_same_v<T, base::Value>) {
    return ofValue(value);
  } else if constexpr (requires { std::variant_size<T>::value; }) {
    return std::visit([](const auto& alternative) { return ConvertToString(alternative); }, value);
  } else if constexpr (std::is_invocable_v<const T&>) {
    return ConvertToString(value());  // for texts that are created only when the line is written
  } else if constexpr (requires { value.begin() == value.end(); }) {
    return CollectionToString(value);
  } else {
    try {
      return ownText(value);
    } catch (...) {
      return std::string(Exception);
    }
  }
}

template <class C>
std::string PrintUtil::CollectionToString(const C& items) {
  std::string text;
  if constexpr (requires { typename C::mapped_type; }) {
    for (const auto& [key, value] : items) {
      text += text.empty() ? "[ { " : ", { ";
      text += ConvertToString(key) + "=" + ConvertToString(value) + " }";
    }
    return text.empty() ? std::string(EmptyDictionary) : text + " ]";
  } else {
    for (const auto& item : items) text += "{ " + ConvertToString(item) + " } ";
    return "[ " + text + "]";
  }
}

template <class T>
std::string PrintUtil::ownText(const T& value) {
  using base::toText;
  if constexpr (std::is_same_v<T, char>) {
    return std::string(1, value);
  } else if constexpr (base::Named<T>) {
    return base::nameOf(value);
  } else if constexpr (std::is_enum_v<T>) {
    return std::to_string(static_cast<int64_t>(value));
  } else if constexpr (std::is_integral_v<T> && !std::is_same_v<T, bool>) {
    return std::to_string(value);
  } else if constexpr (requires {
                         { value.ToString() } -> std::convertible_to<std::string>;
                       }) {
    return value.ToString();
  } else if constexpr (requires {
                         { value.text() } -> std::convertible_to<std::string>;
                       }) {
    return value.text();
  } else if constexpr (requires {
                         { toText(value) } -> std::convertible_to<std::string>;
                       }) {
    return toText(value);
  } else {
    static_assert(!sizeof(T), "This type has no text form: give it toText() or ToString().");
  }
}

}  // namespace sdk
