// Marks a schedule's new project as seen.
#pragma once

#include "game/transactions/actions/action.h"

namespace game {

struct ViewProject final : Action<Loss::Trivial> {
  std::string ProjectScheduleId;

  // Leaves the id unchecked, for an action whose fields are filled in afterwards. `Process`
  // therefore looks the id up itself and refuses one that has no schedule definition.
  ViewProject() = default;
  explicit ViewProject(std::string projectScheduleId)
      : ProjectScheduleId(Required(std::move(projectScheduleId), "ProjectScheduleId is invalid!")) {}

  std::string ToString() const override { return DescribeAction("ViewProject", ProjectScheduleId); }

 protected:
  Outcome Process(Turn& turn) override;
};

}  // namespace game

CITY_FIELDS_DERIVED(ViewProject, Transaction, 475);
