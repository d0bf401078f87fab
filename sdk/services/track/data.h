// Builds an event's JSON members, in the order in which they are written:
//
//   void Level::Write(Data& data) const { data.Put("level", Reached).PutTime(); }
#pragma once

#include "sdk/core/device_info.h"
#include "sdk/core/json.h"
#include "sdk/core/preconditions.h"
#include "sdk/core/time_util.h"
#include "sdk/net/player_ids.h"

namespace sdk::track {

// The levels by which an event is counted, from the most general on.
struct Taxonomy {
  base::OptText Kingdom = {}, Phylum = {}, Class = {}, Family = {}, Genus = {};
  friend bool operator==(const Taxonomy&, const Taxonomy&) = default;
};

// The server's name; empty for a number without one, which is logged.
template <base::Named E>
std::string StringValue(E value) {
  const auto number = static_cast<int32_t>(value);
  return Preconditions::True(base::isDeclared(value), "{0} not defined: {1}", WordFor(value), number)
             ? base::nameOf(value)
             : "";
}

class Data {
 public:
  // `at` is the time of the event; by default the current time.
  explicit Data(std::optional<base::Date> at = {}) : at_(at) { text_.reserve(256); }

  // Always writes the member; null if there is no value.
  template <class T>
  Data& Put(std::string_view key, const T& value) {
    name(key);
    write(value);
    return *this;
  }
  // Leaves out missing values and empty texts, but writes empty lists.
  template <class T>
  Data& IfSet(std::string_view key, const T& value) {
    if constexpr (std::is_same_v<T, base::OptText>) {
      if (value && !value->empty()) Put(key, *value);
    } else if constexpr (requires { value.has_value(); }) {
      if (value) Put(key, *value);
    } else {
      static_assert(std::is_convertible_v<const T&, std::string_view>);
      if (!std::string_view(value).empty()) Put(key, value);
    }
    return *this;
  }
  Data& PutTime();  // adds "clientDeviceTs", in seconds
  Data& PutLevels(const Taxonomy& taxonomy) {
    return putLevels(taxonomy, {"kingdom", "phylum", "class", "family", "genus"});
  }
  Data& PutOverrides(const Taxonomy& taxonomy) {
    return putLevels(taxonomy,
                     {"overrideKingdom", "overridePhylum", "overrideClass", "overrideFamily", "overrideGenus"});
  }

  // Unless `holds`, no event is created, and the log names the missing condition.
  Data& Needs(bool holds, std::string_view condition) {
    isComplete_ &= static_cast<bool>(Preconditions::True(holds, condition));
    return *this;
  }
  bool IsComplete() const { return isComplete_; }

  const std::string& Text() const { return text_; }  // without braces around it
  std::string Take() { return std::move(text_); }

 private:
  Data& putLevels(const Taxonomy& taxonomy, const std::array<std::string_view, 5>& names);
  void name(std::string_view key);
  void quoted(std::string_view text);
  void number(int64_t value);

  template <class T>
  void write(const T& value) {
    if constexpr (requires { value.has_value(); }) {
      if (value)
        write(*value);
      else
        text_ += "null";
    } else if constexpr (std::is_same_v<T, bool>) {
      text_ += value ? "true" : "false";
    } else if constexpr (std::is_same_v<T, Snid> || std::is_same_v<T, ClientId> || std::is_integral_v<T>) {
      number(static_cast<int64_t>(value));
    } else if constexpr (std::is_same_v<T, Qid>) {
      number(value.Value());
    } else if constexpr (std::is_same_v<T, Pid>) {
      quoted(value.ToString());
    } else if constexpr (std::is_same_v<T, base::Date>) {
      number(TimeUtil::DateTimeToTimestamp(value));
    } else if constexpr (std::is_convertible_v<const T&, std::string_view>) {
      quoted(value);
    } else if constexpr (base::Named<T>) {
      quoted(StringValue(value));
    } else if constexpr (requires { value.begin(); }) {
      text_ += '[';
      for (const auto& item : value) {
        if (text_.back() != '[') text_ += ',';
        quoted(itemText(item));
      }
      text_ += ']';
    } else {
      text_ += Json::Serialize(value);
    }
  }
  template <class T>
  static std::string itemText(const T& item) {
    if constexpr (requires { item.ToString(); })
      return item.ToString();
    else
      return std::string(item);
  }

  std::string text_;
  const std::optional<base::Date> at_;
  bool isComplete_ = true;
};

// Writes a number as text.
template <class T>
base::OptText ToOptText(const std::optional<T>& value) {
  if (!value) return std::nullopt;
  if constexpr (requires { value->ToString(); })
    return value->ToString();
  else
    return std::to_string(static_cast<int64_t>(*value));
}

base::OptText DayOf(const std::optional<base::Date>& date);  // "2024-02-29"; empty for the zero date

}  // namespace sdk::track
