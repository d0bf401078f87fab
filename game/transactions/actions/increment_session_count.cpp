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
  turn.checkpoint();
  SessionInfo& session = turn.blob.SessionInfo;
  const base::DateFields now = Timestamp.fields();
  const base::DateFields first = session.SessionTimestamp.Value().fields();
  if (now.year == first.year && now.dayOfYear == first.dayOfYear) {
    session.SessionCount.SetValue(session.SessionCount.Value() + 1);
  } else {
    session.SessionCount.SetValue(1);
    session.SessionTimestamp.SetValue(Timestamp);
  }
  return turn.done();
}

}  // namespace game

CITY_TABLE(IncrementSessionCount);
