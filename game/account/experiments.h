// Applies the experiments that the server has chosen for the player: they change the definitions. If the program has
// switched the experiment service on and the player has agreed to tracking, the service is told which variants the
// player really sees, each once per run.
#pragma once

#include <set>

#include "base/data/event.h"
#include "base/data/value.h"
#include "base/tasks/life.h"

namespace sdk {
class AbexServiceBase;
class ZarediVireve;
}  // namespace sdk

namespace game {

class ClientTransactionProcessor;
class IProtoDatabase;

class Experiments {
 public:
  Experiments(IProtoDatabase& db, const ClientTransactionProcessor& processor, sdk::ZarediVireve& sdk);
  // Call at the start, and when new definitions are loaded, as they come without the experiments. Another choice of the
  // server is applied automatically.
  void Apply();

 private:
  void reportViews(const base::Value& variants);
  base::Task<> logViews(std::shared_ptr<sdk::AbexServiceBase> service, std::vector<std::string> experiments);

  IProtoDatabase& db_;
  const ClientTransactionProcessor& processor_;
  sdk::ZarediVireve& sdk_;
  std::set<std::string> reported_;
  base::Subscription variantsSubscription_;
  base::Life life_;
};

}  // namespace game
