// Typed reads from plain values: service replies, native callbacks and settings.
//
//   const int level = CollectionsUtil::GetInt(response, "level", 1);       // 1 when it is missing, null or no number
//   const std::string id = CollectionsUtil::GetStringOrThrow(response, "id");
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "base/data/ordered.h"
#include "base/error/error.h"
#include "sdk/core/convert.h"

namespace sdk {

class CollectionsUtil {
 public:
  using Dict = const base::Value&;  // a map; anything else has no entries
  using Key = std::string_view;

  // Tolerant reads: a missing key, null or a value that does not convert gives the default.
  static base::Value GetObject(Dict dict, Key key, base::Value defaultValue = {});
  static int64_t GetLong(Dict dict, Key key, int64_t defaultValue = 0) { return get(dict, key).value_or(defaultValue); }
  static int32_t GetInt(Dict dict, Key key, int32_t defaultValue = 0) {
    return get<int32_t>(dict, key).value_or(defaultValue);
  }
  static double GetDouble(Dict dict, Key key, double defaultValue = 0) {
    return get<double>(dict, key).value_or(defaultValue);
  }
  static float GetFloat(Dict dict, Key key, float defaultValue = 0) {
    return static_cast<float>(GetDouble(dict, key, defaultValue));
  }
  static bool GetBool(Dict dict, Key key, bool defaultValue = false) {
    return get<bool>(dict, key).value_or(defaultValue);
  }
  static base::Decimal GetDecimal(Dict dict, Key key, base::Decimal defaultValue = {}) {
    return get<base::Decimal>(dict, key).value_or(defaultValue);
  }
  static std::string GetString(Dict dict, Key key, std::string defaultValue = {}) {
    return get<std::string>(dict, key).value_or(std::move(defaultValue));
  }
  static base::OptText GetNullableString(Dict dict, Key key) { return get<std::string>(dict, key); }
  static std::optional<int64_t> GetNullableLong(Dict dict, Key key) { return get<int64_t>(dict, key); }
  static std::optional<int32_t> GetNullableInt(Dict dict, Key key) { return get<int32_t>(dict, key); }
  static std::optional<bool> GetNullableBool(Dict dict, Key key) { return get<bool>(dict, key); }
  // The nested map itself, not a copy; null if there is none.
  static base::Value GetDictionary(Dict dict, Key key);
  static base::Value GetDictionaryOrDefault(Dict dict, Key key);  // an empty map instead of null
  // Elements that do not convert are left out.
  template <class T>
  static std::optional<std::vector<T>> GetList(Dict dict, Key key) {
    const base::Value value = GetObject(dict, key);
    return value.isList() ? std::optional(ListObjectToListT<T>(value)) : std::nullopt;
  }
  template <class T>
  static std::vector<T> GetListOrDefault(Dict dict, Key key) {
    return GetList<T>(dict, key).value_or(std::vector<T>());
  }

  // Strict reads: the error names the key and what is wrong with it.
  static base::Value GetObjectOrThrow(Dict dict, Key key);
  static int64_t GetLongOrThrow(Dict dict, Key key) { return Convert<int64_t>(GetObjectOrThrow(dict, key)); }
  static int32_t GetIntOrThrow(Dict dict, Key key) { return Convert<int32_t>(GetObjectOrThrow(dict, key)); }
  static double GetDoubleOrThrow(Dict dict, Key key) { return Convert<double>(GetObjectOrThrow(dict, key)); }
  static float GetFloatOrThrow(Dict dict, Key key) { return static_cast<float>(GetDoubleOrThrow(dict, key)); }
  static bool GetBoolOrThrow(Dict dict, Key key) { return Convert<bool>(GetObjectOrThrow(dict, key)); }
  static base::Decimal GetDecimalOrThrow(Dict dict, Key key) {
    return Convert<base::Decimal>(GetObjectOrThrow(dict, key));
  }
  static std::string GetStringOrThrow(Dict dict, Key key) { return Convert<std::string>(GetObjectOrThrow(dict, key)); }
  static base::Value GetDictionaryOrThrow(Dict dict, Key key) { return getOfKindOrThrow(dict, key, base::Kind::Map); }
  template <class T>
  static std::vector<T> GetListOrThrow(Dict dict, Key key) {
    return ListObjectToListT<T>(getOfKindOrThrow(dict, key, base::Kind::List), true);
  }

  // Empty if the value does not convert; with `throwOnError` it throws instead, except for maps and lists.
  template <class T>
  static std::optional<T> ConvertValue(const base::Value& value, bool throwOnError = false) {
    if constexpr (std::is_same_v<T, base::Value>) {
      return value;
    } else if constexpr (std::is_same_v<T, base::ValueMap>) {
      return value.isMap() ? std::optional(value.asMap()) : std::nullopt;
    } else if constexpr (std::is_same_v<T, base::ValueList>) {
      return value.isList() ? std::optional(value.asList()) : std::nullopt;
    } else {
      try {
        return Convert<T>(value);
      } catch (const base::Error&) {
        if (throwOnError) throw;
        return std::nullopt;
      }
    }
  }
  template <class T>
  static std::vector<T> ListObjectToListT(const base::Value& objList, bool throwOnError = false) {
    std::vector<T> list;
    if (!objList.isList()) return list;
    for (const base::Value& item : objList.asList()) {
      if (auto value = ConvertValue<T>(item, throwOnError)) list.push_back(std::move(*value));
    }
    return list;
  }
  // Calls back with every element of a list, or with key and value of every map entry. Skips nulls and values that do
  // not convert.
  template <class T, class F>
  static void SafeForEach(const base::Value& items, F predicate) {
    if constexpr (std::is_invocable_v<F&, T>) {
      if (!items.isList()) return;
      for (size_t i = 0; i < items.asList().size(); ++i) {  // the callback may change the list
        const base::Value item = items.asList()[i];
        if (auto value = item.isNull() ? std::nullopt : ConvertValue<T>(item)) predicate(std::move(*value));
      }
    } else {
      if (!items.isMap()) return;
      for (const auto& [key, item] : items.asMap()) {
        if (auto value = item.isNull() ? std::nullopt : ConvertValue<T>(item))
          predicate(std::string_view(key), std::move(*value));
      }
    }
  }

  // "{ a = [ 1, null ], b = {  } }"
  static std::string GetContentsAsString(const base::Value& items);

 protected:
  static base::Value getOfKindOrThrow(Dict dict, Key key, base::Kind kind);

 private:
  template <class T = int64_t>
  static std::optional<T> get(Dict dict, Key key) {
    const base::Value* value = dict.find(key);
    return value && !value->isNull() ? ConvertValue<T>(*value) : std::nullopt;
  }
};

}  // namespace sdk
