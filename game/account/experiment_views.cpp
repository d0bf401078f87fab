#include "game/account/experiment_views.h"

#include "sdk/bootstrap/sdk.h"
#include "sdk/services/experiments/experiments_client.h"

namespace game {

void ExperimentViews::Report(const base::Value& variants) {
  if (!sdk_.Abex()) return;
  std::vector<std::string> seen;
  for (const auto& [experiment, variant] : variants.asMap()) {
    if (std::string name{std::string_view(experiment)}; reported_.insert(name).second) seen.push_back(std::move(name));
  }
  if (seen.empty()) return;
  sdk_.WhenTrackingAllowed([this, life = life_.ref(), seen](const sdk::ServiceSession&) {
    if (life && sdk_.Abex()) sdk::LogExceptions(logViews(sdk_.Abex()->Service(), seen));
  });
}

// Each event needs the proof that came with the assignment.
base::Task<> ExperimentViews::logViews(std::shared_ptr<sdk::AbexServiceBase> service,
                                       std::vector<std::string> experiments) {
  const auto asking = service->Assignments(std::move(experiments));
  const auto assigned = co_await base::within(life_, asking);
  if (!assigned.IsSuccessful()) co_return;
  std::vector<sdk::AbexEvent> events;
  for (const auto& [experiment, assignment] : assigned.SuccessValue()) {
    if (assignment.IsSuccessful() && assignment.SuccessValue().Payload)
      events.push_back({experiment, sdk::AbexEventType::View, *assignment.SuccessValue().Payload});
  }
  if (events.empty() || !sdk_.HasAgreedToTracking()) co_return;
  const auto telling = service->LogEvents(std::move(events));
  co_await base::within(life_, telling);
}

}  // namespace game
