/*
 * Writes the waiting ids in short steps on the loop, and the rest at destruction. A step goes
 * round the ids in order until none is left or its time is up. It relies on the callback taking
 * each written id out of the set.
 */
#include "backend/players/delayed_writes.h"

#include "backend/front/report.h"
#include "base/error/error.h"
#include "base/tasks/clock.h"

namespace backend {

static constexpr base::TimeSpan kWritingTimePerStep{10 * base::TimeSpan::kMillisecond};
static constexpr base::TimeSpan kFlushingTimeAtEnd{250 * base::TimeSpan::kMillisecond};

DelayedWrites::~DelayedWrites() {
  const base::TimeSpan begin = base::steadyNow();
  // A copy, as the callback erases ids from `ids_` during this loop.
  for (const std::string& id : std::set(ids_)) {
    try {
      write_(id, base::steadyNow() - begin < kFlushingTimeAtEnd ? base::Flush::Now : base::Flush::Never);
    } catch (const base::Error& error) {
      report(error.what());
    }
  }
}

bool DelayedWrites::writeSome() {
  const base::TimeSpan begin = base::steadyNow();
  while (!ids_.empty()) {
    if (base::steadyNow() - begin > kWritingTimePerStep) return false;
    const auto next = ids_.upper_bound(lastTriedId_);  // so one that cannot be written does not hold up the others
    // Set before the write, so that the next step goes on behind an id that threw: if b fails
    // among a, b and c, c is next.
    lastTriedId_ = next == ids_.end() ? *ids_.begin() : *next;
    write_(lastTriedId_, base::Flush::Now);
  }
  return true;
}

void DelayedWrites::writePeriodically(Loop& loop, double seconds) {
  loop.after(seconds, [this, &loop, alive = life_.ref()] {
    // The object may be gone by now, so this check comes before any use of its members.
    if (!alive) return;
    bool areWritten = true;
    try {
      areWritten = writeSome();
    } catch (const base::Error& error) {
      report(error.what());
    }
    writePeriodically(loop, areWritten ? kWriteIntervalSeconds : 0.1);
  });
}

}  // namespace backend
