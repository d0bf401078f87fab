/*
 * Puts the server's choice of variants into the definitions and reports it. A change of
 * processor_.Variants or a direct call leads to Apply, which parses the JSON text, overrides the
 * database and passes the same variants to reportViews. That filters the names through reported_
 * and, once tracking is allowed, starts logViews, which fetches the assignments and uploads the
 * events.
 */
#include "game/account/experiments.h"

#include "engine/scene/safely.h"
#include "game/data/records/i_proto_database.h"
#include "game/transactions/processor/client_transaction_processor.h"
#include "sdk/bootstrap/sdk.h"
#include "sdk/core/json.h"
#include "sdk/services/experiments/experiments_client.h"
#include "sdk/tasks/logging/log.h"

namespace game {

Experiments::Experiments(IProtoDatabase& db, const ClientTransactionProcessor& processor, sdk::ZarediVireve& sdk)
    : db_(db),
      processor_(processor),
      sdk_(sdk),
      variantsSubscription_(processor.Variants.Changed.on(engine::safely([this] { Apply(); }))) {}

void Experiments::Apply() {
  using Log = sdk::Log<Experiments>;
  const base::OptText& chosen = processor_.Variants.Value();
  Log::Info("Applying experiments: {0}", chosen.value_or(""));
  // Without a choice, the overrides of an earlier one must not stay in force.
  if (!chosen || chosen->empty()) return db_.RestoreOriginalOverrideValues();
  try {
    const base::Value variants = sdk::Json::Deserialize(*chosen);
    // Text such as [1] parses but names no experiments, so it is turned away before the
    // definitions change.
    if (!variants.isMap()) throw base::BadFormat("The variants are not a JSON object.");
    db_.ApplyOverrides(variants);
    // Comes after the overrides: if applying them throws, no variant is reported as seen.
    reportViews(variants);
  } catch (const base::Error& error) {
    Log::Error("Failed to apply experiment variants: {0}", error.message());
  }
}

void Experiments::reportViews(const base::Value& variants) {
  if (!sdk_.Abex()) return;
  std::vector<std::string> experiments;
  for (const auto& [experiment, variant] : variants.asMap()) {
    if (std::string name{std::string_view(experiment)}; reported_.insert(name).second)
      experiments.push_back(std::move(name));
  }
  if (experiments.empty()) return;
  sdk_.WhenTrackingAllowed([this, life = life_.ref(), experiments](const sdk::ServiceSession&) {
    if (life && sdk_.Abex()) sdk::LogExceptions(logViews(sdk_.Abex()->Service(), experiments));
  });
}

// Each event needs the proof that came with the assignment.
base::Task<> Experiments::logViews(std::shared_ptr<sdk::AbexServiceBase> service,
                                   std::vector<std::string> experiments) {
  const auto request = service->Assignments(std::move(experiments));
  const auto assigned = co_await base::within(life_, request);
  if (!assigned.IsSuccessful()) co_return;
  std::vector<sdk::AbexEvent> events;
  for (const auto& [experiment, assignment] : assigned.SuccessValue()) {
    // An assignment that failed or has no payload is left out without holding up the others.
    if (assignment.IsSuccessful() && assignment.SuccessValue().Payload)
      events.push_back({experiment, sdk::AbexEventType::View, *assignment.SuccessValue().Payload});
  }
  // Consent is checked again, as the player may have withdrawn it while the assignments were
  // fetched.
  if (events.empty() || !sdk_.HasAgreedToTracking()) co_return;
  const auto upload = service->LogEvents(std::move(events));
  co_await base::within(life_, upload);
}

}  // namespace game
