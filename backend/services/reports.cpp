// Accepts players' reports about each other. Only tests read them: there is no support team on this machine.
#include "backend/front/backend.h"
#include "base/data/guid.h"

namespace backend {
namespace {

using base::Value;

class Reports : public Service {
 public:
  explicit Reports(Backend& backend) : Service("reports") {
    on("POST", "csreport/create", [this, &backend](const Call& call) {
      if (call.json()["reporterQid"].asText() != call.player())
        return plainError(403, "csreport.notYou", "Players can only send their own reports.");
      backend.recordReceived(name(), call.json());
      return plainResponse(Value::map({{base::Guid::random().text(), true}}));
    });
  }
};

}  // namespace

std::unique_ptr<Service> makeReports(Backend& backend) { return std::make_unique<Reports>(backend); }

}  // namespace backend
