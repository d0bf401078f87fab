// Where code that lives on both sides gets the time from, when it must not be the device's own.
#pragma once

#include "base/text/date.h"

namespace game {

class ITimeContext {
 public:
  virtual ~ITimeContext() = default;
  virtual base::OffsetDate Now() const = 0;  // by the local clock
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

// A clock that stands.
class FixedTimeContext final : public ITimeContext {
 public:
  base::OffsetDate Now() const override { return now_; }
  void SetNow(const base::OffsetDate& now) { now_ = now; }
  base::OffsetDate UtcNow() const override { return now_.withOffset(0); }
  void SetUtcNow(const base::OffsetDate& now);  // at offset zero; the local clock keeps its own

 private:
  base::OffsetDate now_ = base::OffsetDate::of(base::Date::of(2019, 9, 1).ticks, -7 * 60);
};

}  // namespace game
