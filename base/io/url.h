#pragma once

#include <string>
#include <string_view>
#include <utility>
#include <vector>

namespace base {

// The whole address with what needs escapes escaped; throws BadFormat for a relative or broken one.
std::string absoluteUrl(const std::string& url);

// Fields of a form: "name=value&other=a%20b".
std::string encodeForm(const std::vector<std::pair<std::string, std::string>>& fields);
std::string encodeUrlPart(std::string_view text);  // all but letters, digits, "-", ".", "_" and "~"
std::string decodeUrlPart(std::string_view text);  // also "+" for a blank; what is no escape stays as it is

}  // namespace base
