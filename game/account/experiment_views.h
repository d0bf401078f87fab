// Tells the experiment service which variants this player really sees, each once per run, and only if the player has
// agreed to tracking. Only programs that have switched the service on do so.
#pragma once

#include <set>

#include "base/data/value.h"
#include "base/tasks/life.h"

namespace sdk {
class AbexServiceBase;
class ZarediVireve;
}  // namespace sdk

namespace game {

class ExperimentViews {
 public:
  explicit ExperimentViews(sdk::ZarediVireve& sdk) : sdk_(sdk) {}
  void Report(const base::Value& variants);  // by experiment, as taken from the definitions

 private:
  base::Task<> logViews(std::shared_ptr<sdk::AbexServiceBase> service, std::vector<std::string> experiments);
  sdk::ZarediVireve& sdk_;
  std::set<std::string> reported_;
  base::Life life_;
};

}  // namespace game
