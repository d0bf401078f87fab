#include "sdk/tasks/logging/secrets.h"

#include <algorithm>

#include "base/io/local_address.h"

namespace sdk {
namespace {

constexpr std::string_view kMask = "***";

bool isLetterOrDigit(char c) { return (c >= '0' && c <= '9') || ((c | 0x20) >= 'a' && (c | 0x20) <= 'z'); }
bool isBlank(char c) { return c == ' ' || c == '\t'; }

bool startsWith(std::string_view text, std::string_view lower) {
  return text.size() >= lower.size() &&
         std::equal(lower.begin(), lower.end(), text.begin(), [](char a, char b) { return a == (b | 0x20); });
}

// The name before an assignment sign, possibly in quotes.
std::string_view nameBefore(std::string_view text, size_t sign) {
  size_t end = sign;
  while (end > 0 && (isBlank(text[end - 1]) || text[end - 1] == '"' || text[end - 1] == '\'' || text[end - 1] == '\\'))
    --end;
  size_t from = end;
  while (from > 0 && (isLetterOrDigit(text[from - 1]) || text[from - 1] == '_' || text[from - 1] == '-')) --from;
  return text.substr(from, end - from);
}

size_t endOfWord(std::string_view text, size_t start) {
  return std::min(text.find_first_of(" \t\r\n\"',;&<>])}", start), text.size());
}

// Email addresses are personal data and must not be logged.
bool isAddressCharacter(char c) { return isLetterOrDigit(c) || c == '.' || c == '_' || c == '-' || c == '+'; }

// Quotes inside a quoted value have more backslashes than those around it.
size_t endOfValue(std::string_view text, size_t start) {
  const size_t quote = text.find_first_not_of('\\', start);
  if (quote == std::string_view::npos || (text[quote] != '"' && text[quote] != '\'')) return endOfWord(text, start);
  const size_t outerSlashes = quote - start;
  for (size_t next = text.find(text[quote], quote + 1); next != std::string_view::npos;
       next = text.find(text[quote], next + 1)) {
    size_t slashes = 0;
    while (text[next - 1 - slashes] == '\\') ++slashes;
    if (slashes <= outerSlashes) return next + 1;
  }
  return text.size();
}

// The length of "Bearer " or "Basic ", if the text begins with one.
size_t schemeLength(std::string_view text) {
  return startsWith(text, "bearer ") ? 7 : startsWith(text, "basic ") ? 6 : 0;
}

// Cookies are lists, and the services write "token abc", so such headers are hidden up to the end of the line.
bool fillsLine(std::string_view name, std::string_view value) {
  return startsWith(value, "token ") || (name.size() >= 6 && startsWith(name.substr(name.size() - 6), "cookie"));
}

}  // namespace

// "accessToken", "x-api-key", "SMS_CODE"
bool IsSecretName(std::string_view name) {
  std::string letters;
  for (const char c : name) {
    if (isLetterOrDigit(c)) letters += static_cast<char>(c | 0x20);
  }
  static constexpr std::string_view endings[] = {
      "token",       "password",         "passwd",           "secret",      "signature",  "credential",
      "credentials", "apikey",           "authcode",         "logincode",   "accesscode", "authorization",
      "smscode",     "confirmationcode", "verificationcode", "onetimecode", "emailcode",  "cookie",
      "receipt",     "receiptdata",      "purchasedata"};
  return std::any_of(std::begin(endings), std::end(endings),
                     [&](std::string_view ending) { return letters.ends_with(ending); });
}

std::string WithoutSecrets(std::string_view whole) {
  const std::string withoutAddresses = base::withoutSecret(std::string(whole));
  const std::string_view text = withoutAddresses;
  std::string result;
  size_t copied = 0;
  const auto mask = [&](size_t from, size_t to) {
    if (to <= from) return;
    result.append(text, copied, from - copied).append(kMask);
    copied = to;
  };
  for (size_t i = 0; i < text.size(); i = std::max(i + 1, copied)) {
    if (text[i] == ':' || text[i] == '=') {
      const std::string_view name = nameBefore(text, i);
      if (!IsSecretName(name)) continue;
      size_t from = i + 1;
      while (from < text.size() && isBlank(text[from])) ++from;
      if (fillsLine(name, text.substr(from))) {
        mask(from, std::min(text.find_first_of("\r\n'\"", from), text.size()));
        continue;
      }
      const size_t skipped = schemeLength(text.substr(from));
      mask(from, skipped ? endOfWord(text, from + skipped) : endOfValue(text, from));
    } else if (text[i] == '@' || text.substr(i).starts_with("%40")) {
      size_t from = i, to = i + (text[i] == '@' ? 1 : 3);
      const size_t domain = to;
      while (from > copied && isAddressCharacter(text[from - 1])) --from;
      while (to < text.size() && isAddressCharacter(text[to])) ++to;
      while (to > domain && !isLetterOrDigit(text[to - 1])) --to;  // excludes the end of the sentence
      // Also the password in "http://me:password@localhost".
      const bool isPassword = from > 0 && text[from - 1] == ':';
      if (from < i && (isPassword || text.substr(domain, to - domain).find('.') != std::string_view::npos))
        mask(from, to);
    } else if ((text[i] | 0x20) == 'b' && (i == 0 || !isLetterOrDigit(text[i - 1]))) {
      const size_t from = i + schemeLength(text.substr(i)), to = endOfWord(text, from);
      if (from > i && to - from >= 8) mask(from, to);
    }
  }
  return result.append(text.substr(copied));
}

}  // namespace sdk
