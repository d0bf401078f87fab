// Pays for a project with coins and points, grants its rewards and advances its schedule.
#pragma once

#include "game/transactions/actions/action.h"
#include "game/transactions/actions/currency_change_event.h"

namespace game {

// Carries two events, one for the coins and one for the schedule's points, even if a balance ends
// where it began.
struct CompleteProjectResult final : CurrencyEventsResult {
  using CurrencyEventsResult::CurrencyEventsResult;
  std::string ToString() const override { return DescribeResult("CompleteProjectResult", *this); }
};

struct CompleteProject final : TimedAction<Loss::Major> {
  // Names a ProtoProjectSchedule and is also the key of the player's step in
  // ProjectScheduleProgress.
  std::string ProjectScheduleId;
  // Must be in the schedule's current choice or the one before it, or Process answers
  // InvalidEnhancementIndex.
  std::string ProjectId;

  CompleteProject() = default;
  CompleteProject(std::string projectScheduleId, std::string projectId, const base::OffsetDate& timestamp)
      : TimedAction(timestamp),
        ProjectScheduleId(Required(std::move(projectScheduleId), "ProjectScheduleId is invalid!")),
        ProjectId(Required(std::move(projectId), "ProjectId is invalid!")) {}

  std::string ToString() const override { return "CompleteProject(" + ProjectScheduleId + "," + ProjectId + ")"; }

 protected:
  Outcome Process(Turn& turn) override;
};

}  // namespace game

CITY_FIELDS_DERIVED(CompleteProjectResult, TransactionResult, 112);
CITY_FIELDS_DERIVED(CompleteProject, TimeBasedTransaction, 449);
