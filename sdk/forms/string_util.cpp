#include "sdk/forms/string_util.h"

#include "base/text/number.h"

namespace sdk {

int32_t StringUtil::ParseInt(std::string_view s, int32_t defaultValue) {
  base::parse(s, defaultValue, base::kInteger, base::Culture::current());
  return defaultValue;
}

bool StringUtil::ParseBool(std::string_view s, bool defaultValue) {
  base::parse(s, defaultValue);
  return defaultValue;
}

float StringUtil::ParseFloat(std::string_view s, float defaultValue) {
  base::parse(s, defaultValue, base::kAny);
  return defaultValue;
}

UriUtils::Query UriUtils::GetQueryInfoList(std::string_view uri) {
  Query list;
  uri = uri.substr(0, uri.find('#'));
  const size_t mark = uri.find('?');
  if (mark == std::string_view::npos || uri[uri.find_first_of(":/?")] != ':') return list;  // relative URIs are ignored
  std::string query(uri.substr(mark));
  query.erase(query.find_last_not_of('?') + 1);
  query.erase(0, std::min(query.find_first_not_of('?'), query.size()));
  for (const std::string& part : base::split(base::replaceAll(query, ";", "&"), "&", base::EmptyParts::Drop)) {
    const size_t from = part.find_first_not_of('=');
    if (from == std::string::npos) continue;  // only "=" characters
    const size_t sign = part.find('=', from);
    std::string value = sign == std::string::npos ? std::string() : part.substr(sign + 1);
    list.emplace_back(part.substr(from, sign == std::string::npos ? sign : sign - from), std::move(value));
  }
  return list;
}

std::string UriUtils::AddQueryInfoList(std::string_view uri,
                                       const std::vector<std::pair<std::string, base::OptText>>& list) {
  if (uri.empty() || list.empty()) return std::string(uri);
  const size_t hash = std::min(uri.find('#'), uri.size()), mark = uri.substr(0, hash).find('?');
  std::string result(uri.substr(0, hash));
  if (mark == std::string_view::npos) {
    result += '?';
  } else if (mark + 1 < hash) {
    result += '&';
  }
  for (size_t i = 0; i < list.size(); ++i)
    result += (i > 0 ? "&" : "") + list[i].first + "=" + list[i].second.value_or("");
  return result.append(uri.substr(hash));
}

}  // namespace sdk
