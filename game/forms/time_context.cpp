/*
 * Supplies the current time in UTC and local form, and lets a fixed clock be set by a UTC time.
 */
#include "game/forms/time_context.h"

#include "base/tasks/clock.h"

namespace game {

base::OffsetDate DefaultTimeContext::UtcNow() const { return base::offsetNow(); }

base::OffsetDate DefaultTimeContext::Now() const {
  // UtcNow is virtual, so an adjusted clock also shifts local time, and the local offset is looked
  // up for the shifted moment.
  const base::OffsetDate now = UtcNow();
  return now.withOffset(base::localOffset(now.ticks));
}

void FixedTimeContext::SetUtcNow(const base::OffsetDate& now) {
  if (now.offset != 0) throw base::BadArgument("Value must have an offset of zero.");
  // Keeps the clock's own offset: with the initial -420 minutes, setting 12:00 UTC makes Now read
  // 05:00.
  now_ = now.withOffset(now_.offset);
}

}  // namespace game
