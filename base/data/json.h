// Strict JSON to plain values and back. Numbers without "." or exponent are integers; nesting and size are limited,
// since texts come from files, servers and players.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "base/data/value.h"

namespace base {

struct JsonLimits {
  int depth = 512;
  bool comments = false;     // allow // and /* */ comments, for authored files
  bool uniqueNames = false;  // a member that occurs twice is an error; else the last one counts
};

// Throws BadFormat naming line, column and cause.
Value parseJson(std::string_view text, const JsonLimits& limits = {});
// For files that people write: comments are allowed, a member that occurs twice is an error, and errors name the file.
Value parseAuthoredJson(std::string_view text, std::string_view file);
// The line where an authored file has the member at `path`, which names the members from the outermost map to it. 0 if
// there is none.
int lineOfMember(std::string_view text, const std::vector<std::string_view>& path);

struct JsonStyle {
  int indent = 0;  // 0: everything on one line
};

std::string writeJson(const Value& value, const JsonStyle& style = {});
void appendJsonText(std::string& out, std::string_view text);  // with its quotes and escapes

}  // namespace base
