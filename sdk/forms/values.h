// Numbers, dates and flags under their promised names.
#pragma once

#include "base/data/names.h"
#include "base/text/format.h"
#include "sdk/core/vlq.h"
#include "sdk/forms/enum_utils.h"
#include "sdk/forms/string_util.h"

namespace sdk {

struct DateTimeOffsetExtensions {
  static inline const base::OffsetDate UnixEpoch = base::OffsetDate::fromUnixSeconds(0);
  static int64_t ToUnixSecondsInt64(const base::OffsetDate& date) { return date.unixSeconds(); }
  static int64_t ToUnixMillisecondsInt64(const base::OffsetDate& date) {
    // Counts from a fresh epoch instead of UnixEpoch, so it also works before that constant is
    // initialized. The division cuts towards zero: 1.5 ms after the epoch gives 1, and 1.5 ms
    // before it gives -1.
    return (date - base::OffsetDate::fromUnixSeconds(0)).ticks / base::TimeSpan::kMillisecond;
  }
  static base::OffsetDate UnixSecondsToDateTimeOffset(int64_t seconds) {
    return base::OffsetDate::fromUnixSeconds(seconds);
  }
  static base::OffsetDate UnixMillisecondsToDateTimeOffset(int64_t milliseconds) {
    return base::OffsetDate::fromUnixMilliseconds(milliseconds);
  }
};

inline uint16_t ReadVLQUInt16(std::string_view& bytes) {
  const uint64_t value = ReadVLQUInt64(bytes);
  // The number is read in full first and then tested: 65535 passes, 65536 throws. Without the test
  // the cast would silently turn 65536 into 0.
  if (value > UINT16_MAX) throw base::Overflow("The number has more than 16 bits.");
  return static_cast<uint16_t>(value);
}

}  // namespace sdk

namespace sdk::forms {

struct StringUtil : sdk::StringUtil {
  using sdk::StringUtil::ToStringInvariant;
  // With a format: "N2", "yyyy-MM-dd".
  template <class T>
  static std::string ToStringInvariant(const T& formattable, std::string_view format) {
    // Puts the format into a placeholder: "N2" becomes "{0:N2}".
    return base::format("{0:" + std::string(format) + "}", formattable);
  }
};

struct EnumUtils : sdk::EnumUtils {
  // All members with at most one bit, whatever the argument.
  template <base::Named E>
  static std::vector<E> GetFlagsIndividual(E) {
    // The argument only selects the type. The mask holds the bits of all members, so members 1, 2
    // and 4 give 7.
    return GetFlags(static_cast<E>(everyBit<E>()), true);
  }

 private:
  template <base::Named E>
  static int64_t everyBit() {
    int64_t bits = 0;
    for (const base::EnumName& entry : base::Names<E>::list) bits |= entry.value;
    return bits;
  }
};

}  // namespace sdk::forms
