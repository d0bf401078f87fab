// The JSON of saves, service replies, native messages and settings, as plain values.
//
// Reading is tolerant: commas may be missing or doubled, anything after the value is ignored, and broken structure
// gives null. Only bad numbers and \u escapes throw (BadFormat, Overflow, OutOfRange), so handle both for outside text,
// or use `TryDeserialize`.
// Numbers without ".", "e" or "E" are 64-bit integers. Nesting beyond 512 levels counts as broken.
#pragma once

#include <string>
#include <string_view>
#include <type_traits>

#include "base/data/names.h"
#include "base/data/value.h"
#include "base/text/decimal.h"
#include "base/text/number.h"
#include "base/text/text.h"

namespace sdk {

class JsonObject;

namespace detail {

// Writes values of any type: maps with keys of any type, sequences, texts, numbers; the rest as text.
class JsonOut {
 public:
  explicit JsonOut(bool readable) : isReadable_(readable) {}
  std::string Take() { return std::move(text_); }

  template <class T>
  void Write(const T& value);
  void Write(const base::Value& value);
  void Write(std::string_view text);  // in quotes; non-ASCII characters are escaped

 private:
  friend class sdk::JsonObject;
  void open();
  void member(bool isFirst);
  void colon();
  void close();
  template <class K>
  void writeKey(const K& key);

  std::string text_;
  bool isReadable_;
  int depth_ = 0;
};

}  // namespace detail

class Json {
 public:
  static base::Value Deserialize(std::string_view json);
  static base::Value TryDeserialize(const base::OptText& json);  // null if it is missing or broken; never throws

  template <class T>
  static std::string Serialize(const T& obj) {
    return written(obj, false);
  }
  // One member a line, indented by tabs; lists stay on their line.
  template <class T>
  static std::string SerializeHumanReadable(const T& obj) {
    return written(obj, true);
  }

 private:
  template <class T>
  static std::string written(const T& obj, bool isReadable) {
    detail::JsonOut out(isReadable);
    out.Write(obj);
    return out.Take();
  }
};

// One object, member by member. A class with `void Serialize(sdk::JsonObject& out) const` is written that way
// everywhere:
//
//   void Serialize(sdk::JsonObject& out) const {
//     out.Member("x", Number);
//     out.Member("id", Id);
//   }
class JsonObject {
 public:
  explicit JsonObject(detail::JsonOut& out) : out_(out) { out_.open(); }
  ~JsonObject() { out_.close(); }
  JsonObject(const JsonObject&) = delete;

  template <class T>
  void Member(std::string_view key, const T& value) {
    out_.member(std::exchange(isFirst_, false));
    out_.writeKey(key);
    out_.Write(value);
  }
  // Members that are JSON already, with commas between them.
  void Members(std::string_view text) {
    if (text.empty()) return;
    out_.member(std::exchange(isFirst_, false));
    out_.text_.reserve(out_.text_.size() + text.size() * 9 / 8);  // else the next character would copy a long text
    out_.text_ += text;
  }

 private:
  detail::JsonOut& out_;
  bool isFirst_ = true;
};

namespace detail {

template <class T>
void JsonOut::Write(const T& value) {
  using base::toText;
  if constexpr (requires(JsonObject & object) { value.Serialize(object); }) {
    JsonObject object(*this);
    value.Serialize(object);
  } else if constexpr (std::is_same_v<T, std::nullptr_t>) {
    text_ += "null";
  } else if constexpr (
      requires {
        value.has_value();
        *value;
      } ||
      requires {
        value.get();
        *value;
      }) {
    if (value)
      Write(*value);
    else
      Write(nullptr);
  } else if constexpr (std::is_same_v<T, bool>) {
    text_ += value ? "true" : "false";
  } else if constexpr (std::is_convertible_v<const T&, std::string_view>) {
    Write(std::string_view(value));
  } else if constexpr (std::is_same_v<T, char>) {
    Write(std::string_view(&value, 1));
  } else if constexpr (std::is_same_v<T, char16_t>) {
    Write(base::fromUtf16({&value, 1}));
  } else if constexpr (std::is_integral_v<T>) {
    text_ += std::to_string(value);
  } else if constexpr (std::is_floating_point_v<T>) {
    base::appendNumber(text_, value);
  } else if constexpr (std::is_same_v<T, base::Decimal>) {
    text_ += value.text();
  } else if constexpr (requires { typename T::mapped_type; }) {
    open();
    bool isFirst = true;
    for (const auto& [key, item] : value) {
      member(std::exchange(isFirst, false));
      writeKey(key);
      Write(item);
    }
    close();
  } else if constexpr (requires { value.begin() == value.end(); }) {
    text_ += '[';
    bool isFirst = true;
    for (const auto& item : value) {
      if (!std::exchange(isFirst, false)) text_ += ',';
      Write(item);
    }
    text_ += ']';
  } else if constexpr (base::Named<T>) {
    Write(base::nameOf(value));
  } else {
    Write(toText(value));
  }
}

template <class K>
void JsonOut::writeKey(const K& key) {
  using base::toText;
  if constexpr (std::is_convertible_v<const K&, std::string_view>) {
    Write(std::string_view(key));
  } else if constexpr (base::Named<K>) {
    Write(base::nameOf(key));
  } else {
    Write(toText(key));
  }
  colon();
}

}  // namespace detail

}  // namespace sdk
