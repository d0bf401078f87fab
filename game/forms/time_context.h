// The time for code that runs on both device and server, where it may differ from the system's clock.
#pragma once

#include "base/text/date.h"

namespace game {

class ITimeContext {
 public:
  virtual ~ITimeContext() = default;
  virtual base::OffsetDate Now() const = 0;  // local time
  virtual base::OffsetDate UtcNow() const = 0;
};

class DefaultTimeContext : public ITimeContext {
 public:
  base::OffsetDate Now() const override;
  base::OffsetDate UtcNow() const override;
};

class AdjustableTimeContext final : public DefaultTimeContext {
 public:
  base::TimeSpan Offset;
  base::OffsetDate UtcNow() const override { return DefaultTimeContext::UtcNow().plus(Offset); }
};

// A clock that does not advance.
class FixedTimeContext final : public ITimeContext {
 public:
  base::OffsetDate Now() const override { return now_; }
  void SetNow(const base::OffsetDate& now) { now_ = now; }
  base::OffsetDate UtcNow() const override { return now_.withOffset(0); }
  void SetUtcNow(const base::OffsetDate& now);  // with offset 0; `Now` then returns the same

 private:
  base::OffsetDate now_ = base::OffsetDate::of(base::Date::of(2019, 9, 1).ticks, -7 * 60);
};

}  // namespace game
