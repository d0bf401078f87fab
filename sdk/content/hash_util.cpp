/*
 * Turns bytes or a whole stream into SHA-1 text and compares such text with a raw digest.
 */
#include "sdk/content/hash_util.h"

#include "base/data/hash.h"
#include "base/text/text.h"

namespace sdk::content {

std::string HashUtil::BytesToString(std::string_view digest) { return base::upperInvariant(base::hex(digest)); }

std::string HashUtil::ComputeSHA1HashString(std::string_view bytes) { return BytesToString(base::sha1(bytes)); }

std::string HashUtil::ComputeSHA1HashString(base::Stream& stream) {
  base::RunningHash sha1(base::RunningHash::Kind::Sha1);
  // One buffer of 64 KB serves the whole stream, so memory use does not grow with the file.
  std::string piece(64 << 10, '\0');
  while (const size_t count = stream.read(piece.data(), piece.size())) sha1.add({piece.data(), count});
  return BytesToString(sha1.finish());
}

bool HashUtil::HashesAreEquivalent(std::string_view text, std::string_view digest) {
  return text.size() == 2 * digest.size() && base::equalIgnoringCase(text, base::hex(digest));
}

}  // namespace sdk::content
