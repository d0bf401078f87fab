#pragma once

#include <memory>
#include <string>
#include <string_view>

namespace base {

// Digests are raw bytes in a string; `hex` makes them readable (lower case).
std::string sha1(std::string_view bytes);
std::string sha256(std::string_view bytes);
std::string md5(std::string_view bytes);
std::string hmacSha256(std::string_view key, std::string_view bytes);

// SHA-1 over bytes that arrive in pieces. Reusable: `finish` resets it.
class Sha1 {
 public:
  Sha1();
  ~Sha1();
  void add(std::string_view bytes);
  std::string finish();

 private:
  struct State;
  std::unique_ptr<State> state_;
};

std::string hex(std::string_view bytes);
std::string fromHex(std::string_view text);     // throws BadFormat
std::string base64(std::string_view bytes);     // padded
std::string fromBase64(std::string_view text);  // throws BadFormat; blanks are skipped

}  // namespace base
