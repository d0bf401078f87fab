/*
 * Turns times into contest numbers by dividing the seconds since the epoch, and uses the current
 * number to drop old points and ranks before it marks a contest as seen. The save keeps only the
 * highest number seen.
 */
#include "game/transactions/actions/acknowledge_contest.h"

#include "game/transactions/actions/buildings.h"
#include "game/transactions/actions/turn.h"

namespace game {

namespace {

constexpr int32_t kFirstContest = 39;  // the number of the contest that began at `Epoch`; stored in saves
constexpr int32_t kKeptContests = 6;   // contests whose points are kept

double secondsSinceEpoch(const base::OffsetDate& time) { return (time - AcknowledgeContest::Epoch).totalSeconds(); }

template <class Dictionary>
void forgetBefore(Dictionary& byContest, int32_t first) {
  for (const int32_t contest : byContest.Keys()) {
    if (contest < first) byContest.Remove(contest);
  }
}

}  // namespace

int32_t AcknowledgeContest::GetContestNum(const base::OffsetDate& time) {
  // 600,000 seconds after the epoch are 2.31 contests of 259,200 seconds, which gives 2 + 39 = 41.
  return static_cast<int32_t>(secondsSinceEpoch(time) / ContestSeconds) + kFirstContest;
}

int32_t AcknowledgeContest::GetSecondsRemaining(const base::OffsetDate& time) {
  const double seconds = secondsSinceEpoch(time);
  const auto contest = static_cast<int32_t>(seconds / ContestSeconds);
  // At 600,000 seconds, 81,600 of the running contest have passed and 177,600 remain. At the exact
  // start the full length is returned, not 0.
  return ContestSeconds - static_cast<int32_t>(seconds - static_cast<double>(contest) * ContestSeconds);
}

Outcome AcknowledgeContest::Process(Turn& turn) {
  turn.Checkpoint();
  PlayerBlob& blob = turn.Blob;
  const int32_t current = GetContestNum(Timestamp);
  // In contest 50, entries below 44 go.
  forgetBefore(blob.Rep, current - kKeptContests);
  forgetBefore(blob.LastSeenRank, current - kKeptContests);
  // The number only rises, so a repeated action adds no second trophy.
  if (blob.ContestAck < ContestNum) {
    if (Place == 1 && BelongsInStorage(turn.ProtoDB, Trophy))
      blob.Storage.Set(Trophy, blob.Storage.Items().valueOr(Trophy, 0) + 1);
    blob.ContestAck = ContestNum;
  }
  return turn.Done();
}

}  // namespace game

CITY_TABLE(AcknowledgeContest, field<&T::ContestNum>("ContestNum").wire(3), field<&T::Place>("Place").wire(4));
