/*
 * Turns a set of chosen variants into view events: Report keeps the names not yet in reported_ and
 * waits until tracking is allowed, then logViews fetches their assignments and uploads the events.
 */
#include "game/account/experiment_views.h"

#include "sdk/bootstrap/sdk.h"
#include "sdk/services/experiments/experiments_client.h"

namespace game {

void ExperimentViews::Report(const base::Value& variants) {
  if (!sdk_.Abex()) return;
  std::vector<std::string> experiments;
  for (const auto& [experiment, variant] : variants.asMap()) {
    // Names are marked before the request is made, and the variant plays no part: after {"a": 1},
    // a later {"a": 2, "b": 1} yields only b.
    if (std::string name{std::string_view(experiment)}; reported_.insert(name).second)
      experiments.push_back(std::move(name));
  }
  if (experiments.empty()) return;
  // The callback may run later, so it first checks that this object still lives and the service is
  // still on.
  sdk_.WhenTrackingAllowed([this, life = life_.ref(), experiments](const sdk::ServiceSession&) {
    if (life && sdk_.Abex()) sdk::LogExceptions(logViews(sdk_.Abex()->Service(), experiments));
  });
}

// Each event needs the proof that came with the assignment.
base::Task<> ExperimentViews::logViews(std::shared_ptr<sdk::AbexServiceBase> service,
                                       std::vector<std::string> experiments) {
  const auto request = service->Assignments(std::move(experiments));
  const auto assigned = co_await base::within(life_, request);
  if (!assigned.IsSuccessful()) co_return;
  std::vector<sdk::AbexEvent> events;
  for (const auto& [experiment, assignment] : assigned.SuccessValue()) {
    if (assignment.IsSuccessful() && assignment.SuccessValue().Payload)
      events.push_back({experiment, sdk::AbexEventType::View, *assignment.SuccessValue().Payload});
  }
  if (events.empty() || !sdk_.HasAgreedToTracking()) co_return;
  const auto upload = service->LogEvents(std::move(events));
  co_await base::within(life_, upload);
}

}  // namespace game
