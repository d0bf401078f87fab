/*
 * Wraps OpenSSL's digests and HMAC as functions that return raw bytes, and turns bytes into
 * hexadecimal or base64 text and back. The one-shot hashes share one helper. Hashing in pieces
 * keeps an OpenSSL context that is fed, copied for an interim result, or finished and started
 * again. Both decoders throw BadFormat on malformed text instead of returning the part they could
 * read.
 */
#include "base/data/hash.h"

#include <openssl/crypto.h>
#include <openssl/evp.h>
#include <openssl/hmac.h>

#include "base/error/error.h"

namespace base {
namespace {

// Threads may still write files, and hash them, while the program ends: OpenSSL must not clean up before them.
[[maybe_unused]] const int keepsOpenSsl = OPENSSL_init_crypto(OPENSSL_INIT_NO_ATEXIT, nullptr);

// OpenSSL writes at most EVP_MAX_MD_SIZE bytes and reports the real length in `size`: 16 for MD5,
// 20 for SHA-1, 32 for SHA-256.
std::string digest(const EVP_MD* kind, std::string_view bytes) {
  unsigned char out[EVP_MAX_MD_SIZE];
  unsigned size = 0;
  if (!EVP_Digest(bytes.data(), bytes.size(), out, &size, kind, nullptr))
    throw BadOperation("The hash could not be computed.");
  // The length must be passed along, since a digest may contain zero bytes.
  return std::string(reinterpret_cast<char*>(out), size);
}

// Yields 0 to 15, or -1 for other characters, so callers must check the sign before they combine
// digits.
int hexDigitValue(char c) {
  if (c >= '0' && c <= '9') return c - '0';
  if (c >= 'a' && c <= 'f') return c - 'a' + 10;
  if (c >= 'A' && c <= 'F') return c - 'A' + 10;
  return -1;
}

constexpr char kBase64[] = "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/";

}  // namespace

std::string sha1(std::string_view bytes) { return digest(EVP_sha1(), bytes); }
std::string sha256(std::string_view bytes) { return digest(EVP_sha256(), bytes); }
std::string md5(std::string_view bytes) { return digest(EVP_md5(), bytes); }

std::string hmacSha256(std::string_view key, std::string_view bytes) {
  unsigned char out[EVP_MAX_MD_SIZE];
  unsigned size = 0;
  HMAC(EVP_sha256(), key.data(), static_cast<int>(key.size()), reinterpret_cast<const unsigned char*>(bytes.data()),
       bytes.size(), out, &size);
  return std::string(reinterpret_cast<char*>(out), size);
}

// Defined here because hash.h merely forward-declares the context type.
void RunningHash::Free::operator()(EVP_MD_CTX* context) const { EVP_MD_CTX_free(context); }

// Also restarts a context that has already been finished, which is how `finish` makes the object
// usable again.
static void begin(EVP_MD_CTX* context, RunningHash::Kind kind) {
  EVP_DigestInit_ex(context, kind == RunningHash::Kind::Sha1 ? EVP_sha1() : EVP_sha256(), nullptr);
}

// Finalizing uses the context up: no bytes may be added until `begin` has run on it again.
static std::string end(EVP_MD_CTX* context) {
  unsigned char out[EVP_MAX_MD_SIZE];
  unsigned size = 0;
  EVP_DigestFinal_ex(context, out, &size);
  return std::string(reinterpret_cast<char*>(out), size);
}

RunningHash::RunningHash(Kind kind) : kind_(kind), context_(EVP_MD_CTX_new()) { begin(context_.get(), kind); }

void RunningHash::add(std::string_view bytes) { EVP_DigestUpdate(context_.get(), bytes.data(), bytes.size()); }

std::string RunningHash::soFar() const {
  // A copy is finalized in place of the member, so `add` can go on with the same hash afterwards.
  const std::unique_ptr<EVP_MD_CTX, Free> copy(EVP_MD_CTX_new());
  EVP_MD_CTX_copy_ex(copy.get(), context_.get());
  return end(copy.get());
}

std::string RunningHash::finish() {
  std::string hash = end(context_.get());
  begin(context_.get(), kind_);
  return hash;
}

std::string hex(std::string_view bytes) {
  static constexpr char digits[] = "0123456789abcdef";
  std::string text;
  text.reserve(bytes.size() * 2);
  for (const char c : bytes) {
    // Without the cast, a byte such as 0xE9 could be a negative char and give a negative index.
    // With it, 0xE9 gives digits[14] and digits[9], "e9".
    text += digits[static_cast<unsigned char>(c) >> 4];
    text += digits[c & 15];
  }
  return text;
}

std::string fromHex(std::string_view text) {
  // Checked before the loop, which reads text[i + 1] without a test of its own. Empty text passes
  // and gives no bytes.
  if (text.size() % 2) throw BadFormat("Hexadecimal text needs an even number of digits.");
  std::string bytes;
  for (size_t i = 0; i < text.size(); i += 2) {
    const int high = hexDigitValue(text[i]), low = hexDigitValue(text[i + 1]);
    if (high < 0 || low < 0) throw BadFormat("Not a hexadecimal digit.");
    bytes += static_cast<char>(high << 4 | low);
  }
  return bytes;
}

std::string base64(std::string_view bytes) {
  std::string text;
  // Each started group of three bytes becomes four characters: 4 bytes need (4 + 2) / 3 * 4 = 8.
  text.reserve((bytes.size() + 2) / 3 * 4);
  for (size_t i = 0; i < bytes.size(); i += 3) {
    const size_t left = bytes.size() - i;
    // Places behind the end count as 0, so a short last group is built like a full one.
    const auto byte = [&](size_t n) { return n < left ? static_cast<unsigned char>(bytes[i + n]) : 0u; };
    // The single byte "M" (0x4D) gives 0x4D0000, whose top six-bit parts are 19 and 16: "TQ",
    // followed by two padding characters.
    const uint32_t group = byte(0) << 16 | byte(1) << 8 | byte(2);
    text += kBase64[group >> 18];
    text += kBase64[group >> 12 & 63];
    text += left > 1 ? kBase64[group >> 6 & 63] : '=';
    text += left > 2 ? kBase64[group & 63] : '=';
  }
  return text;
}

std::string fromBase64(std::string_view text) {
  // The inverse of kBase64, built on the first call; -1 marks characters outside the alphabet.
  static const auto values = [] {
    std::array<int8_t, 256> table;
    table.fill(-1);
    for (int i = 0; i < 64; ++i) table[static_cast<unsigned char>(kBase64[i])] = static_cast<int8_t>(i);
    return table;
  }();
  std::string bytes;
  bytes.reserve(text.size() / 4 * 3);
  uint32_t group = 0;
  int digits = 0, padding = 0;
  for (const char c : text) {
    if (c == ' ' || c == '\n' || c == '\r' || c == '\t') continue;
    // Padding adds six zero bits and counts as a digit, so that a padded group also reaches four.
    const int value = c == '=' ? 0 : values[static_cast<unsigned char>(c)];
    if (c == '=') {
      // Padding can stand only third and fourth in a group, since one byte already takes two
      // digits.
      if (++padding > 2 || digits < 2) throw BadFormat("Misplaced padding in base64 text.");
    } else if (value < 0 || padding > 0) {
      throw BadFormat("The text is not base64.");
    }
    group = group << 6 | static_cast<uint32_t>(value);
    if (++digits == 4) {
      bytes += static_cast<char>(group >> 16);
      // "TQ==" collects 0x4D0000 with two paddings, so just the byte 0x4D is kept.
      if (padding < 2) bytes += static_cast<char>(group >> 8);
      if (padding < 1) bytes += static_cast<char>(group);
      if (padding > 0) padding = 3;  // nothing may follow the padding
      group = 0;
      digits = 0;
    }
  }
  // Text without its padding, such as "TQ", ends here with two digits pending and is refused.
  if (digits != 0) throw BadFormat("The base64 text is cut off.");
  return bytes;
}

}  // namespace base
