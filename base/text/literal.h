// What stands in a date or time form as it is: the sign behind a backslash, and words in quotes.
#pragma once

#include <string>
#include <string_view>

#include "base/error/error.h"

namespace base {

// Adds what begins at `at`, and returns how much of the form that takes.
inline size_t addLiteral(std::string_view form, size_t at, std::string& out) {
  const size_t end = form[at] == '\\' ? at + 1 : form.find(form[at], at + 1);
  if (end >= form.size()) throw BadFormat("The form \"" + std::string(form) + "\" ends in the middle.");
  if (form[at] == '\\')
    out += form[end];
  else
    out += form.substr(at + 1, end - at - 1);
  return end - at + 1;
}

}  // namespace base
