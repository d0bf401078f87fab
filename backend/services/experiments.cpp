/*
 * Gives each player a variant of an experiment and accepts the events that the game later reports
 * about it. The experiments come from a JSON file named in the options, read once on construction;
 * without one the map stays empty. Assignments are not stored: variantOf computes them anew from a
 * hash, for the assignments call as well as for variantsOf. With each variant goes a payload,
 * which log computes again and compares before it records an event.
 */
#include "backend/services/experiments.h"

#include "backend/front/backend.h"
#include "base/data/hash.h"
#include "base/data/json.h"
#include "base/io/files.h"

namespace backend {

using base::Value;

namespace {

Value errorOf(const char* code, const char* message) { return Value::map({{"code", code}, {"message", message}}); }

}  // namespace

Experiments::Experiments(Backend& backend) : Service("experiments"), backend_(backend), experiments_(Value::map()) {
  const std::string& file = backend.options().experiments;
  if (!file.empty()) experiments_ = base::parseAuthoredJson(base::readText(file), file);
  on("POST", "optimize/v3/assignments", [this](const Call& call) { return assign(call); });
  on("POST", "optimize/v3/events", [this](const Call& call) { return log(call); });
}

std::string Experiments::variantOf(const std::string& player, std::string_view experiment) const {
  const Value& variants = experiments_[experiment]["variants"];
  // An experiment without variants gives an empty text, which assign turns into
  // EXPERIMENT_DOES_NOT_EXIST.
  if (variants.size() == 0) return {};
  const std::string hash = base::sha1(std::string(experiment) + "/" + player);
  // The first byte of the hash picks the place in the list: 7 with two variants gives 7 % 2 = 1,
  // the second. The cast keeps bytes from 128 up from turning negative where char is signed.
  // Adding or reordering variants in the file moves players to other variants.
  return std::string(variants.asList()[static_cast<unsigned char>(hash[0]) % variants.size()].asText());
}

base::OptText Experiments::variantsOf(const std::string& player) const {
  if (experiments_.size() == 0) return std::nullopt;
  Value chosen = Value::map();
  for (const auto& [name, experiment] : experiments_.asMap()) chosen.asMap().set(name, variantOf(player, name));
  return base::writeJson(chosen);
}

// Proves the assignment when the game later reports on the experiment.
std::string Experiments::payloadFor(const std::string& player, std::string_view experiment) {
  return base::hex(base::sha1(player + " tries " + std::string(experiment)));
}

Response Experiments::assign(const Call& call) const {
  const std::string player = call.player();
  std::vector<std::string> names;
  for (const Value& assignment : limitedList(call.json()["assignments"]))
    names.emplace_back(assignment["experiment"].asText());
  // These names are added to those asked for, so an experiment named in both ways is answered
  // twice.
  if (call.json()["includeGamewideExperiments"] == Value(true)) {
    for (const auto& [name, experiment] : experiments_.asMap()) names.emplace_back(std::string_view(name));
  }
  Value list = Value::list();
  for (const std::string& name : names) {
    const std::string variant = variantOf(player, name);
    Value assignment = Value::map({{"experiment", name}});
    if (variant.empty()) {
      assignment.asMap().set("error", errorOf("EXPERIMENT_DOES_NOT_EXIST", "There is no such experiment."));
    } else {
      assignment.asMap().set("variant", variant);
      assignment.asMap().set("variables", experiments_[name]["variables"][variant]);
      assignment.asMap().set("eventPayload", payloadFor(player, name));
    }
    list.asList().push_back(assignment);
  }
  return plainResponse(Value::map({{"data", list}}));
}

Response Experiments::log(const Call& call) {
  const std::string player = call.player();
  Value list = Value::list();
  for (const Value& event : limitedList(call.json()["events"])) {
    const std::string_view name = event["experiment"].asText();
    // The payload depends on the caller's own id and the experiment. An event that fails is not
    // recorded but still gets its entry with an error, and the events after it are handled as
    // usual.
    const bool isGenuine = event["eventPayload"].isText() && event["eventPayload"].asText() == payloadFor(player, name);
    if (isGenuine) backend_.recordReceived(this->name(), event);
    Value result = Value::map({{"experiment", name}, {"success", isGenuine}});
    if (!isGenuine) result.asMap().set("error", "INVALID_EVENT_PAYLOAD_MAC");
    list.asList().push_back(result);
  }
  return plainResponse(Value::map({{"data", list}}));
}

std::unique_ptr<Service> makeExperiments(Backend& backend) { return std::make_unique<Experiments>(backend); }

}  // namespace backend
