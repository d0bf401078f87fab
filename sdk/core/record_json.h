// Records as JSON, by their field tables:
//
//   struct EmailState {
//     std::string Id;
//     std::optional<bool> Verified;
//   };
//   template <> struct base::Fields<sdk::EmailState> {
//     static constexpr Entry list[] = {sdk::JsonField<&sdk::EmailState::Id>("id"),
//                                      sdk::JsonField<&sdk::EmailState::Verified>("verified")};
//   };
//
//   sdk::ToJson(state)                     the JSON object, members in the order of the table
//   sdk::FromJson<EmailState>(response)    empty for null; throws if a value has the wrong type
//   sdk::LogText(state)                    for the log: without secrets
//
// An optional member without a value is left out. A null leaves its member as it is; with `static constexpr bool
// refusesNull = true` in the table it fails the read, except for members marked `kMayBeNull`. Names that the table does
// not know are skipped and logged. The log uses the class's name, or `jsonName` beside the table; with `static
// constexpr bool confidential = true` the values are not logged. Enumerations are written by name, ids as texts; for a
// member with another format, name its form: JsonField<&Token::Issued, SecondsText>("issued_at").
#pragma once

#include "base/data/type.h"
#include "base/data/value.h"
#include "base/text/date.h"

namespace sdk {

constexpr uint32_t kReadOnly = 1;    // never written
constexpr uint32_t kWriteNull = 2;   // written as null where there is no value
constexpr uint32_t kNotLogged = 4;   // a name that is known and skipped: see `SkippedField`
constexpr uint32_t kMayBeNull = 8;   // also where the table refuses nulls
constexpr uint32_t kReadsNull = 16;  // its form can read a null

// How a type is written as JSON: `Write(value)` returns the JSON, `Read(json, value)` sets the value from any JSON but
// null.
template <class T>
struct JsonForm;

template <class T>
base::Value ToJson(const T& value) {
  return JsonForm<T>::Write(value);
}
template <class T>
std::optional<T> FromJson(const base::Value& json) {
  if (json.isNull()) return std::nullopt;
  std::optional<T> value(std::in_place);
  JsonForm<T>::Read(json, *value);
  return value;
}
// Null for an empty text; throws ParseException if the text is not JSON.
base::Value ReadJson(std::string_view text);
template <class T>
std::optional<T> FromJsonText(std::string_view text) {
  return FromJson<T>(ReadJson(text));
}
std::string JsonText(const base::Value& json);

// The JSON with the values of all passwords, tokens and secrets hidden, at any depth.
std::string LogText(const base::Value& json);
template <class T>
std::string LogText(const T& record) {
  return LogText(ToJson(record));
}

namespace detail {

struct JsonMember {
  base::Value (*write)(const void* member);
  void (*read)(const base::Value& json, void* member);
};
template <class T, class Form>
inline constexpr JsonMember kJsonMember{
    [](const void* member) -> base::Value { return Form::Write(*static_cast<const T*>(member)); },
    [](const base::Value& json, void* member) { Form::Read(json, *static_cast<T*>(member)); }};

struct JsonRecord {
  const base::Record& record;
  std::string_view name;
  bool confidential, refusesNull;
};
base::Value WriteRecord(const base::Record& record, const void* object);
void ReadRecord(const JsonRecord& record, const base::Value& json, void* object);

int64_t ClampedWholeNumber(const base::Value& json, int64_t least, int64_t most);  // truncated toward zero and clamped
bool ParseWholeNumber(const base::Value& json, int64_t& number);                   // false if the text is not a number

template <class Table>
concept NamedForJson = requires {
  Table::jsonName;
};
template <class Table>
concept Confidential = requires {
  Table::confidential;
};
template <class Table>
concept RefusesNull = requires {
  Table::refusesNull;
};
template <class T>
JsonRecord JsonRecordOf() {
  using Table = base::Fields<T>;
  JsonRecord record{base::recordOf<T>(), base::typeOf<T>().shortName(), Confidential<Table>, RefusesNull<Table>};
  if constexpr (NamedForJson<Table>) record.name = Table::jsonName;
  return record;
}

template <class T>
concept ReadByName = JsonForm<T>::byName;
template <class T>
concept PushesBack = requires(T& list, typename T::value_type item) {
  list.push_back(std::move(item));
};
template <class T>
concept TextId =
    !std::is_enum_v<T> && !std::is_same_v<T, std::string> && !base::HasFields<T> &&
    (std::is_constructible_v<T, std::string_view> || std::is_constructible_v<T, base::OptText>)&&requires(const T& id) {
  { id.ToString() } -> std::convertible_to<std::string>;
};

}  // namespace detail

template <auto M, class Form = JsonForm<typename base::detail::MemberOf<decltype(M)>::Value>>
constexpr base::Entry JsonField(std::string_view name) {
  using Value = typename base::detail::MemberOf<decltype(M)>::Value;
  return base::field<M>(name).about(&detail::kJsonMember<Value, Form>);
}
constexpr base::Entry SkippedField(std::string_view name) {
  base::Entry entry;
  entry.name = name;
  return entry.mark(kNotLogged);
}

// ---- forms --------------------------------------------------------------------------------------------------------

template <class T>
struct JsonForm {
  static constexpr bool byName = base::Named<T>;  // custom forms have no `byName`
  static base::Value Write(const T& value) {
    if constexpr (base::HasFields<T>) {
      return detail::WriteRecord(base::recordOf<T>(), &value);
    } else if constexpr (std::is_same_v<T, base::Value>) {
      return value;
    } else if constexpr (base::detail::isOptional<T>) {
      return value ? ToJson(*value) : base::Value();
    } else if constexpr (base::detail::isOrderedMap<T>) {
      base::ValueMap items;
      for (const auto& [key, item] : value) {
        if constexpr (detail::TextId<typename T::key_type>)
          items.set(key.ToString(), ToJson(item));
        else
          items.set(key, ToJson(item));
      }
      return items;
    } else if constexpr (base::Named<T>) {
      return base::nameOf(value);
    } else if constexpr (std::is_arithmetic_v<T> || std::is_convertible_v<const T&, std::string_view>) {
      return value;
    } else if constexpr (detail::TextId<T>) {
      return value.ToString();
    } else {
      base::ValueList items;
      for (const auto& item : value) items.push_back(ToJson(item));
      return items;
    }
  }

  static void Read(const base::Value& json, T& value) {
    if constexpr (base::HasFields<T>) {
      detail::ReadRecord(detail::JsonRecordOf<T>(), json, &value);
    } else if constexpr (std::is_same_v<T, base::Value>) {
      value = json;
    } else if constexpr (base::detail::isOptional<T>) {
      if constexpr (detail::ReadByName<typename T::value_type>)
        value = base::parseName<typename T::value_type>(json.asText());  // an unknown name gives an empty value
      else
        JsonForm<typename T::value_type>::Read(json, value.emplace());
    } else if constexpr (base::detail::isOrderedMap<T>) {
      for (const auto& [key, item] : json.asMap()) {
        typename T::mapped_type read{};
        if (!item.isNull()) JsonForm<typename T::mapped_type>::Read(item, read);
        value.set(typename T::key_type(std::string_view(key)), std::move(read));
      }
    } else if constexpr (base::Named<T>) {
      if (const auto parsed = base::parseName<T>(json.asText())) value = *parsed;
    } else if constexpr (std::is_same_v<T, bool>) {
      value = json.asBool();
    } else if constexpr (std::is_integral_v<T>) {
      value = static_cast<T>(
          detail::ClampedWholeNumber(json, std::numeric_limits<T>::min(), std::numeric_limits<T>::max()));
    } else if constexpr (std::is_floating_point_v<T>) {
      value = static_cast<T>(json.asDouble());
    } else if constexpr (std::is_same_v<T, std::string> || detail::TextId<T>) {
      value = T(json.asText());
    } else {
      for (const base::Value& item : json.asList()) {
        typename T::value_type read{};
        if (!item.isNull()) JsonForm<typename T::value_type>::Read(item, read);
        if constexpr (detail::PushesBack<T>)
          value.push_back(std::move(read));
        else
          value.add(std::move(read));
      }
    }
  }
};

// A whole number as a text, as some JSON libraries keep only 53 bits. Anything that is not a number leaves the value as
// it is.
struct NumberText {
  template <class T>
  static base::Value Write(const T& value) {
    if constexpr (base::detail::isOptional<T>)
      return value ? Write(*value) : base::Value();
    else
      return std::to_string(value);
  }
  template <class T>
  static void Read(const base::Value& json, T& value) {
    int64_t number = 0;
    if (!detail::ParseWholeNumber(json, number)) return;
    if constexpr (base::detail::isOptional<T>)
      value = static_cast<typename T::value_type>(number);
    else
      value = static_cast<T>(number);
  }
};

// Ids as plain numbers.
struct IdNumber {
  template <class T>
  static base::Value Write(const T& id) {
    return id.Value();
  }
  template <class T>
  static void Read(const base::Value& json, T& id) {
    id = T(json.asInt());
  }
};

// Times as whole seconds since 1970, in a text or as a number.
struct SecondsText {
  static base::Value Write(const base::Date& date);
  static void Read(const base::Value& json, base::Date& date);
};
struct Seconds {
  static base::Value Write(const base::Date& date);
  static void Read(const base::Value& json, base::Date& date);
};

}  // namespace sdk
