// Reads plain values for the game, strict about types and with the device's number formats. Also the game's clock.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "base/error/error.h"
#include "base/text/date.h"
#include "sdk/core/convert.h"

namespace sdk {

class QorvaneUtil {
 public:
  using Dict = const base::Value&;
  using Key = std::string_view;

  // The value of the key, converted; throws if it does not convert.
  template <class T>
  static T GetOrDefault(Dict dict, Key key, T defaultValue = {}) {
    const base::Value* value = dict.find(key);
    return value ? Convert<T>(*value, base::Culture::current()) : std::move(defaultValue);
  }
  static std::string GetOrDefaultString(Dict dict, Key key, std::string defaultValue = {}) {
    return GetOrDefault<std::string>(dict, key, std::move(defaultValue));
  }
  // The value unchanged; throws if it is missing or has another type. Null is accepted.
  static base::Value GetOrThrow(Dict obj, Key key, base::Kind kind);

  // Some servers write an empty map as an empty list, or the reverse: both read as an empty value of the expected type.
  static base::Value GetDictionary(Dict dict, Key key);  // null when missing
  static base::Value GetList(Dict dict, Key key);        // null when missing; only its maps and nulls
  template <class T>
  static std::vector<T> GetList(Dict dict, Key key) {  // elements that do not convert are left out
    std::vector<T> list;
    const base::Value found = getAnyList(dict, key);
    if (!found.isList()) return list;
    for (const base::Value& item : found.asList()) {
      try {
        list.push_back(Convert<T>(item, base::Culture::current()));
      } catch (const base::Error&) {
      }
    }
    return list;
  }

  // The wall clock, moved by the offset.
  static base::Date CurrentTime();  // local
  static base::Date CurrentUTCTime();
  static int64_t CurrentUnix() { return ToUnixTime(CurrentTime()); }
  static int64_t ToUnixTime(base::Date date);  // rounds half to even
  static int32_t CurrentTimeOffset();          // seconds
  static void SetCurrentTimeOffset(int32_t seconds);

  static std::string GetMd5Hash(std::string_view input);
  // Predictable: never use it for tokens or passwords.
  static std::string GeneratePsuedoGuid();
  static std::string GenerateDeviceAndTimeHashGuid();

 private:
  static base::Value getAnyList(Dict dict, Key key);  // with all its elements
};

}  // namespace sdk
