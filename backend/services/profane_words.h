// Finds offensive words. Whole words count, however they are spelled: "5h1t", "s.h.i.t", "SHIIIT". Parts of other words
// do not, or Scunthorpe would be offensive.
#pragma once

#include <string>
#include <string_view>
#include <vector>

namespace backend {

std::vector<std::string> wordsOf(std::string_view text);
std::vector<std::string> profaneIn(std::string_view text);  // as spelled in the text
// Replaces each such word.
std::string replaceProfane(std::string_view text, std::string (*instead)(std::string_view word));
std::string starsFor(std::string_view word);

}  // namespace backend
