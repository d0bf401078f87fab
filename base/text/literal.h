// Literals in a date or time format: the character after a backslash, and text in quotes.
#pragma once

#include <string>
#include <string_view>

#include "base/error/error.h"

namespace base {

// Appends the literal that begins at `at`, and returns its length in the format.
inline size_t addLiteral(std::string_view form, size_t at, std::string& out) {
  const size_t end = form[at] == '\\' ? at + 1 : form.find(form[at], at + 1);
  if (end >= form.size()) throw BadFormat("The format \"" + std::string(form) + "\" is incomplete.");
  if (form[at] == '\\')
    out += form[end];
  else
    out += form.substr(at + 1, end - at - 1);
  return end - at + 1;
}

}  // namespace base
