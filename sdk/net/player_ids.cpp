/*
 * Checks the numbers and texts behind the id types, so that invalid input ends as 0 or as an unset
 * text.
 */
#include "sdk/net/player_ids.h"

#include "base/text/number.h"
#include "sdk/core/preconditions.h"

namespace sdk {
namespace detail {

int64_t CheckedId(int64_t id, const char* condition) { return Preconditions::True(id > 0, condition) ? id : 0; }

int64_t ParsedId(std::string_view text, const char* condition) {
  int64_t id = 0;
  // "42" gives 42; "-5" can be parsed but fails the check and gives 0, as "abc" does.
  if (base::parse(text, id) == base::Parse::Ok) return CheckedId(id, condition);
  Preconditions::True(false, "unable to parse '" + std::string(text) + "' as long");
  return 0;
}

}  // namespace detail

Snuid::Snuid(const base::OptText& snuid) {
  // The three checks are separate statements, so a failed one does not skip the others.
  const bool isGiven = Preconditions::NotNullOrEmpty(snuid);
  const bool isNotZero = Preconditions::True(snuid != "0", "'0' is invalid Snuid");
  const bool isNotOne = Preconditions::True(snuid != "1", "'1' is invalid Snuid");
  if (isGiven && isNotZero && isNotOne) text_ = snuid;
}

}  // namespace sdk
