// Which words of a text offend. Whole words count, however they are written: "5h1t", "s.h.i.t", "SHIIIT". Parts of
// others do not, or nobody could come from Scunthorpe.
#pragma once

#include <string>
#include <string_view>
#include <vector>

namespace backend {

std::vector<std::string> wordsOf(std::string_view text);
std::vector<std::string> profaneIn(std::string_view text);  // as they stand there
// With something in place of each such word.
std::string replaceProfane(std::string_view text, std::string (*instead)(std::string_view word));
std::string starsFor(std::string_view word);

}  // namespace backend
