// Takes log lines and performance records and keeps the newest for tests.
#include "backend/front/backend.h"

namespace backend {
namespace {

using base::Value;

// Keeps no entries itself: each goes to the backend's record of received data, under this
// service's name. Batches get a verdict per entry, single entries an empty map.
class Logs : public Service {
 public:
  explicit Logs(Backend& backend) : Service("logs"), backend_(backend) {
    on("POST", "log/v1/app/{app}/levels", [this](const Call& call) { return recordBatch(call.json()); });
    on("POST", "log/v1/app/{app}/level/{level}", [this](const Call& call) { return recordOne(call, "level"); });
    on("POST", "log/v1/app/{app}/perf/sn/{network}/client/{client}/metrics",
       [this](const Call& call) { return recordBatch(call.json()); });
    on("POST", "log/v1/app/{app}/perf/sn/{network}/client/{client}/metric/{metric}",
       [this](const Call& call) { return recordOne(call, "metric"); });
  }

 private:
  // One verdict for each entry, in order; without them the client gives the entries up.
  Response recordBatch(const Value& body) {
    Value verdicts = Value::list();
    // The modifiers belong to the whole batch, so they are recorded once, under a name of their
    // own and ahead of the entries.
    if (!body["modifiers"].isNull()) backend_.recordReceived("loggingDevices", body["modifiers"]);
    for (const Value& entry : body["data"].asList()) {
      backend_.recordReceived(name(), entry);
      verdicts.asList().push_back(Value::map({{"status_code", 0}}));
    }
    return plainResponse(Value::map({{"data", verdicts}}));
  }

  Response recordOne(const Call& call, std::string_view kind) {
    // The level or metric stands only in the path, so it is added to the entry, replacing a field
    // of that name. A POST to ".../level/high" records "level" as "high".
    Value entry = call.json();
    entry.asMap().set(kind, call[kind]);
    backend_.recordReceived(name(), entry);
    return plainResponse(Value::map());
  }

  Backend& backend_;
};

}  // namespace

std::unique_ptr<Service> makeLogs(Backend& backend) { return std::make_unique<Logs>(backend); }

}  // namespace backend
