// Tolerant reads from the JSON of a manifest, and promised names of the content framework for general classes.
#pragma once

#include "sdk/content/batch.h"
#include "sdk/content/hash_util.h"
#include "sdk/content/http_file_system.h"
#include "sdk/content/write_only_streams.h"
#include "sdk/core/convert.h"

namespace sdk::content {

using SeekFailedException = base::SeekFailed;

struct HttpResponseHelper {
  static HttpResponsePtr GetResponseLoggingWrapper(const std::function<HttpResponsePtr()>& request,
                                                   const LoggerPtr& logger, const std::string& operationName) {
    return SendAndLog(request, logger, operationName);
  }
};

struct BatchSystemConfig {
  LoggerPtr Logger;
};

struct ILoggerExtensions {
  template <class... A>
  static void Trace(const LoggerPtr& logger, std::string_view format, const A&... args) {
    content::Trace(logger, format, args...);
  }
  template <class... A>
  static void Debug(const LoggerPtr& logger, std::string_view format, const A&... args) {
    content::Debug(logger, format, args...);
  }
  template <class... A>
  static void Info(const LoggerPtr& logger, std::string_view format, const A&... args) {
    content::Info(logger, format, args...);
  }
  template <class... A>
  static void Warn(const LoggerPtr& logger, std::string_view format, const A&... args) {
    content::Warn(logger, format, args...);
  }
  template <class... A>
  static void Error(const LoggerPtr& logger, std::string_view format, const A&... args) {
    content::Error(logger, format, args...);
  }
};

// Empty if the key is missing. For a value of another type `GetType` returns nothing, too; the others throw.
struct DictionaryUtil {
  template <class T>
  static std::optional<T> GetType(const base::Value& dict, std::string_view key) {
    const base::Value& value = dict[key];
    if constexpr (std::is_same_v<T, std::string>) {
      return value.isText() ? std::optional<T>(value.asText()) : std::nullopt;
    } else if constexpr (std::is_same_v<T, bool>) {
      return value.kind() == base::Kind::Bool ? std::optional<T>(value.asBool()) : std::nullopt;
    } else {
      constexpr base::Kind kKind = std::is_floating_point_v<T> ? base::Kind::Double : base::Kind::Int;
      return value.kind() == kKind ? std::optional<T>(Convert<T>(value)) : std::nullopt;
    }
  }
  template <class T>
  static std::optional<T> GetNullableType(const base::Value& dict, std::string_view key) {
    return dict[key].isNull() ? std::nullopt : std::optional<T>(Convert<T>(dict[key]));
  }
  template <class T>
  static std::optional<T> GetEnum(const base::Value& dict, std::string_view key, bool ignoreCase = false) {
    if (dict[key].isNull()) return std::nullopt;
    const auto named = !dict[key].isText() ? std::nullopt
                       : ignoreCase        ? base::parseNameIgnoringCase<T>(dict[key].asText())
                                           : base::parseName<T>(dict[key].asText());
    if (!named) throw base::BadFormat("\"" + std::string(key) + "\" names nothing that is known.");
    return named;
  }
  template <class F>
  static auto MapList(const base::Value& dict, std::string_view key, F mappingFunc)
      -> std::optional<std::vector<decltype(mappingFunc(dict))>> {
    if (dict[key].isNull()) return std::nullopt;
    std::vector<decltype(mappingFunc(dict))> mapped;
    for (const base::Value& item : dict[key].asList()) mapped.push_back(mappingFunc(item));
    return mapped;
  }
};

}  // namespace sdk::content

namespace sdk::forms {

struct HashUtil : content::HashUtil {
  static int32_t HexCharToInt(char c) {  // -1: not a hexadecimal digit
    const size_t at = std::string_view("0123456789abcdef0123456789ABCDEF").find(c);
    return at == std::string_view::npos ? -1 : static_cast<int32_t>(at % 16);
  }
};

struct BatchEntry {
  static bool HasValidHash(const content::BatchEntry& entry) {
    return entry.State() == content::BatchEntryState::Present;
  }
};

struct RateLimiterStream {
  static std::unique_ptr<content::RateLimiterStream> Make(base::Stream* stream) {
    if (!stream) throw base::BadArgument("stream");
    if (!stream->canWrite()) throw base::BadArgument("Stream must support writing.");
    auto made = std::make_unique<content::RateLimiterStream>();
    made->Stream = stream;
    return made;
  }
};

struct BatchEntryPathComparer : content::BatchEntryPathComparer {
  static size_t GetHashCode(const content::BatchEntry& entry) { return std::hash<std::string>()(Key(entry)); }
};

struct QLoggerAdapter final : content::QLoggerAdapter {
  using content::QLoggerAdapter::QLoggerAdapter, content::QLoggerAdapter::Log;
  void Log(const std::string& text) { Log(LogLevel::Trace, text); }
};

}  // namespace sdk::forms
