// Marks the result of a contest as seen. The winner gets a building.
#pragma once

#include "game/transactions/actions/action.h"

namespace game {

struct AcknowledgeContest final : TimedAction<Loss::Major> {
  int32_t ContestNum = 0;
  int32_t Place = 0;

  AcknowledgeContest() = default;
  AcknowledgeContest(int32_t contestNum, int32_t place, const base::OffsetDate& timestamp)
      : TimedAction(timestamp), ContestNum(contestNum), Place(place) {}

  static constexpr const char* Trophy = "BuildingHighrise";  // the winner's prize, also announced before

  // Contests are numbered. Their count begins on 2 January 2020, at 17:00 UTC.
  static constexpr int32_t ContestSeconds = 3 * 86'400;
  static constexpr int32_t OpenContests = 5;  // that have ended, but whose results a player may not have seen yet
  static constexpr base::OffsetDate Epoch = base::OffsetDate::utc(int64_t{637'135'812'000'000'000});
  static int32_t GetContestNum(const base::OffsetDate& time);
  static int32_t GetSecondsRemaining(const base::OffsetDate& time);

  std::string ToString() const override { return DescribeAction("AcknowledgeContest", ContestNum, Place); }

 protected:
  Outcome Process(Turn& turn) override;
};

}  // namespace game

CITY_FIELDS_DERIVED(AcknowledgeContest, TimeBasedTransaction, 441);
