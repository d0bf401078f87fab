#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <string_view>

struct evp_md_ctx_st;

namespace base {

// Digests are raw bytes in a string; `hex` makes them readable (lower case).
std::string sha1(std::string_view bytes);
std::string sha256(std::string_view bytes);
std::string md5(std::string_view bytes);
std::string hmacSha256(std::string_view key, std::string_view bytes);

// Over bytes that arrive in pieces.
class RunningHash {
 public:
  enum class Kind : uint8_t { Sha1, Sha256 };
  explicit RunningHash(Kind kind);
  void add(std::string_view bytes);
  std::string soFar() const;
  std::string finish();  // the next bytes begin a new hash

 private:
  struct Free {
    void operator()(evp_md_ctx_st* context) const;
  };
  Kind kind_;
  std::unique_ptr<evp_md_ctx_st, Free> context_;
};

std::string hex(std::string_view bytes);
std::string fromHex(std::string_view text);     // throws BadFormat
std::string base64(std::string_view bytes);     // padded
std::string fromBase64(std::string_view text);  // throws BadFormat; blanks are skipped

}  // namespace base
