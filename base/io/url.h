#pragma once

#include <string>
#include <string_view>
#include <utility>
#include <vector>

namespace base {

// The absolute URL with all necessary escapes; throws BadFormat for a relative or malformed one.
std::string absoluteUrl(const std::string& url);

// Encodes form fields: "name=value&other=a%20b".
std::string encodeForm(const std::vector<std::pair<std::string, std::string>>& fields);
std::string encodeUrlPart(std::string_view text);   // escapes all but letters, digits, "-", ".", "_" and "~"
std::string decodeUrlPart(std::string_view text);   // invalid escapes stay as they are
std::string decodeFormPart(std::string_view text);  // the same for form fields, where "+" is a space

}  // namespace base
