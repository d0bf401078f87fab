/*
 * Counts sessions within one day and starts again at 1 on another day. SessionTimestamp keeps the
 * time of the day's first counted session, since later ones on that day raise only the count. A
 * refused time is the only result reported as a loss.
 */
#include "game/transactions/actions/increment_session_count.h"

#include "game/transactions/actions/turn.h"

namespace game {

ProgressLossInfo IncrementSessionCount::GetProgressLossInfo(const TransactionResult& result) const {
  switch (result.ResultType) {
    case TransactionResultType::InvalidTimestampBeforeEarliestPossibleTime:
    case TransactionResultType::InvalidTimestampNotAfterMostRecentTimestamp:
    case TransactionResultType::InvalidTimestampAfterGraceWindow:
      return ProgressLossInfo(Loss::Major, Timestamp);
    default:
      return ProgressLossInfo();
  }
}

Outcome IncrementSessionCount::Process(Turn& turn) {
  SessionInfo& session = turn.Blob.SessionInfo;
  // A late session from before the stored time is left uncounted. Otherwise one from Monday,
  // arriving after Tuesday's first, would reset the count to 1 and put the stored day back to
  // Monday.
  if (turn.RecordOrCheckLate(toText(session.SessionTimestamp.Value(), "o")) &&
      Timestamp < session.SessionTimestamp.Value())
    return TransactionResultType::Success;
  turn.Checkpoint();
  const base::DateFields now = Timestamp.fields();
  const base::DateFields first = session.SessionTimestamp.Value().fields();
  // The year is needed too, as the same day number comes round again each year.
  if (now.year == first.year && now.dayOfYear == first.dayOfYear) {
    session.SessionCount.SetValue(session.SessionCount.Value() + 1);
  } else {
    session.SessionCount.SetValue(1);
    session.SessionTimestamp.SetValue(Timestamp);
  }
  return turn.Done();
}

}  // namespace game

CITY_TABLE(IncrementSessionCount);
