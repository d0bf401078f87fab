/*
 * Compares what is left in a stream with a text or with a second stream. Both checks consume what
 * they read, so a caller who needs the data again must rewind.
 */
#include "game/forms/data_verification_helper.h"

#include <algorithm>
#include <iterator>
#include <string_view>

#include "base/error/error.h"

namespace game {

bool DataVerificationHelper::StreamContainsString(std::istream* stream, const base::OptText& str,
                                                  bool allowExcessDataInStream) {
  if (!stream) throw base::BadArgument("stream");
  if (!str) throw base::BadArgument("str");
  // Reads to the end even when excess data is allowed.
  const std::string content(std::istreambuf_iterator<char>(*stream), {});
  std::string_view text = content;
  if (text.starts_with("\xEF\xBB\xBF")) text.remove_prefix(3);
  return text.starts_with(*str) && (allowExcessDataInStream || text.size() == str->size());
}

bool DataVerificationHelper::StreamContainsStream(std::istream* stream1, std::istream* stream2, int64_t length,
                                                  bool allowExcessData) {
  if (!stream1) throw base::BadArgument("stream1");
  if (!stream2) throw base::BadArgument("stream2");
  // One stream on both sides would hand out alternating blocks, not the same bytes twice.
  if (stream1 == stream2) throw base::BadArgument("stream2 must not be the same as stream1.");
  char block1[1024], block2[1024];
  // A length of 2500 is compared as 1024, 1024 and 452 bytes. With zero or less, nothing is
  // compared and the end check below decides.
  for (int64_t left = length; left > 0;) {
    const std::streamsize size = std::min<int64_t>(left, sizeof block1);
    if (!stream1->read(block1, size) || !stream2->read(block2, size)) return false;
    if (!std::equal(block1, block1 + size, block2)) return false;
    left -= size;
  }
  constexpr auto kEndOfFile = std::istream::traits_type::eof();
  return allowExcessData || (stream1->peek() == kEndOfFile && stream2->peek() == kEndOfFile);
}

}  // namespace game
