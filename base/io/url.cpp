/*
 * Escapes and unescapes web addresses and their parts. Whole addresses go through libcurl's URL
 * parser, while single parts and form fields are handled byte by byte, so a UTF-8 character
 * becomes one escape for each of its bytes. Encoding has one form for both uses, with a space as
 * "%20"; decoding differs only in what a bare "+" means.
 */
#include "base/io/url.h"

#include <curl/curl.h>

#include <memory>

#include "base/error/error.h"
#include "base/text/text.h"

namespace base {

std::string absoluteUrl(const std::string& url) {
  // The library would write a space as "+", which only form decoders understand.
  const std::string filled = replaceAll(trim(url), " ", "%20");
  const std::unique_ptr<CURLU, void (*)(CURLU*)> parsed(curl_url(), curl_url_cleanup);
  CURLUcode code =
      curl_url_set(parsed.get(), CURLUPART_URL, filled.c_str(), CURLU_NON_SUPPORT_SCHEME | CURLU_URLENCODE);
  char* text = nullptr;
  if (code == CURLUE_OK) code = curl_url_get(parsed.get(), CURLUPART_URL, &text, 0);
  const std::unique_ptr<char, void (*)(void*)> owner(text, curl_free);
  // c_str() hands libcurl only the text before a null character, so such an address would be cut
  // without an error.
  if (code != CURLUE_OK || url.find('\0') != std::string::npos)
    throw BadFormat("Invalid address: " + std::string(curl_url_strerror(code)));
  return text;
}

std::string encodeUrlPart(std::string_view text) {
  constexpr char digits[] = "0123456789ABCDEF";
  std::string out;
  for (const char c : text) {
    const auto byte = static_cast<unsigned char>(c);
    // Setting bit 0x20 turns 'A' (0x41) into 'a' (0x61), so one range test covers both cases.
    const char letter = static_cast<char>(c | 0x20);
    if ((c >= '0' && c <= '9') || (letter >= 'a' && letter <= 'z' && byte < 0x80) || c == '-' || c == '.' || c == '_' ||
        c == '~') {
      out += c;
    } else {
      out += '%';
      out += digits[byte >> 4];
      out += digits[byte & 15];
    }
  }
  return out;
}

std::string encodeForm(const std::vector<std::pair<std::string, std::string>>& fields) {
  std::string out;
  for (const auto& [name, value] : fields) {
    if (!out.empty()) out += '&';
    out += encodeUrlPart(name) + "=" + encodeUrlPart(value);
  }
  return out;
}

static std::string decoded(std::string_view text, char plus) {
  const auto digit = [](char c) {
    return c >= '0' && c <= '9' ? c - '0' : (c | 32) >= 'a' && (c | 32) <= 'f' ? (c | 32) - 'a' + 10 : -1;
  };
  std::string result;
  for (size_t i = 0; i < text.size(); ++i) {
    // "%2B" gives 2 * 16 + 11 = 43, a "+" that is appended directly and so never becomes a space.
    // A cut escape such as "%4" at the end is copied as it stands.
    const bool isEscape = text[i] == '%' && i + 2 < text.size() && digit(text[i + 1]) >= 0 && digit(text[i + 2]) >= 0;
    if (isEscape) {
      result += static_cast<char>(digit(text[i + 1]) * 16 + digit(text[i + 2]));
      i += 2;
    } else {
      result += text[i] == '+' ? plus : text[i];
    }
  }
  return result;
}

std::string decodeUrlPart(std::string_view text) { return decoded(text, '+'); }
std::string decodeFormPart(std::string_view text) { return decoded(text, ' '); }

}  // namespace base
