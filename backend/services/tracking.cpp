// Takes the game's events and keeps the newest for tests.
#include <deque>
#include <unordered_set>

#include "backend/front/backend.h"
#include "base/data/hash.h"

namespace backend {
namespace {

using base::Value;

// Events arrive by two ways. Batches go through recordBatches, which drops records it has seen
// before and can refuse some for a test; the other routes record what they get, even when it is
// sent twice. A fault set by setFault waits in refusedRecord_ until a batch uses it up.
class Tracking : public Service {
 public:
  explicit Tracking(Backend& backend) : Service("tracking"), backend_(backend) {
    on("POST", "track/events", [this](const Call& call) { return recordBatches(call.json()); });
    on("POST", "track/logBatch", [this](const Call& call) { return recordBatches(call.json()); });
    on("POST", "track/logMulti", [this](const Call& call) { return recordCalls(call.json()["data"]); });
    on("POST", "track/logMultiCount", [this](const Call& call) { return recordCalls(call.json()["logs"]); });
    // Both operations share keyCount_, so the keys differ across them too: "key-1" from one, then
    // "key-2" from the other.
    for (const std::string operation : {"buildSendKey", "rebuildSendKey"}) {
      on("POST", "track/" + operation, [this](const Call& call) {
        backend_.recordReceived(name(), call.json());
        return Response{200, "key-" + std::to_string(++keyCount_), "text/plain"};
      });
    }
    for (const std::string operation : {"getAnalyticsFlow", "getSandboxAndAnalyticsFlow"}) {
      on("POST", "track/" + operation, [](const Call&) {
        return plainResponse(Value::map({{"data", Value::map({{"analyticsFlow", "standard"}, {"isSandbox", true}})}}));
      });
    }
    on("POST", "track/{operation}", [this](const Call& call) {
      // Works on a copy of the body, since the operation stands only in the path and has to be
      // added to the record.
      Value record = call.json();
      record.asMap().set("operation", call["operation"]);
      backend_.recordReceived(name(), record);
      return plainResponse(true);
    });
  }

  // "refuseBatch" and "refuseRecord" (the detail is its index) hold for the next batch.
  bool setFault(const std::string& name, const Value& detail) override {
    // An unknown name returns false and leaves a waiting fault as it is.
    if (name != "refuseBatch" && name != "refuseRecord") return false;
    // -1 stands for the whole batch. Without a detail the record with index 0 is refused; a detail
    // of 3 refuses the one with index 3.
    refusedRecord_ = name == "refuseBatch" ? -1 : detail.isNull() ? 0 : detail.asInt();
    return true;
  }

 private:
  // Accepts everything; the response lists only problems.
  Response recordBatches(const Value& body) {
    Value results = Value::list();
    const auto& batches = body["batches"].asList();
    for (const Value& batch : batches) {
      const std::string_view uuid = batch["batchUuid"].asText();
      // Takes the fault out at once, so of several batches in one body just the first is hit. A
      // body without batches leaves it waiting.
      const auto refusedIndex = std::exchange(refusedRecord_, std::nullopt);
      if (refusedIndex == -1) {
        results.asList().push_back(
            Value::map({{"batchUuid", uuid}, {"httpCode", 500}, {"errorCode", 7}, {"errorMsg", "refused"}}));
        // Nothing of a refused batch is remembered, so all its records count as new when it is
        // sent again.
        continue;
      }
      for (const Value& record : batch["records"].asList()) {
        // Skipped before rememberIfNew for the same reason: the refused record must still be new
        // when it is repeated.
        if (refusedIndex && record["index"].asInt() == *refusedIndex) continue;
        // Indexes repeat from batch to batch, so the id needs both parts, such as "u1/3".
        if (rememberIfNew(std::string(uuid) + "/" + std::to_string(record["index"].asInt())))
          backend_.recordReceived(name(), record);
      }
      if (refusedIndex) {
        // The batch as a whole gets 200; the 400 applies to this one record.
        const Value record = Value::map({{"index", *refusedIndex}, {"httpCode", 400}, {"errorCode", 7}});
        results.asList().push_back(
            Value::map({{"batchUuid", uuid}, {"httpCode", 200}, {"records", Value::list({record})}}));
      }
    }
    // Counts the batches received, refused ones included. "batchResults" is left out if there were
    // no problems.
    Value response = Value::map({{"batches", static_cast<int64_t>(batches.size())}});
    if (results.size() > 0) response.asMap().set("batchResults", results);
    return plainResponse(response);
  }

  // Answers with one true for each call, in their order; an empty list gets an empty list.
  Response recordCalls(const Value& calls) {
    Value accepted = Value::list();
    for (const Value& call : calls.asList()) {
      backend_.recordReceived(name(), call);
      accepted.asList().push_back(true);
    }
    return plainResponse(accepted);
  }

  // False for a batch that was sent again because the device did not get the response.
  bool rememberIfNew(const std::string& record) {
    std::string id = base::sha1(record);  // the record's name may be long
    if (!rememberedIds_.insert(id).second) return false;
    idsByAge_.push_back(std::move(id));
    // The set and the queue hold the same ids. The 10,001st pushes out the one first seen longest
    // ago; a repeat does not make an id younger.
    if (idsByAge_.size() > kMaxRemembered) {
      rememberedIds_.erase(idsByAge_.front());
      idsByAge_.pop_front();
    }
    return true;
  }

  static constexpr size_t kMaxRemembered = 10'000;
  std::unordered_set<std::string> rememberedIds_;
  std::deque<std::string> idsByAge_;
  Backend& backend_;
  int keyCount_ = 0;
  std::optional<int64_t> refusedRecord_;
};

}  // namespace

std::unique_ptr<Service> makeTracking(Backend& backend) { return std::make_unique<Tracking>(backend); }

}  // namespace backend
