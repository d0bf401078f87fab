/*
 * Registers the shop's routes in the constructor and answers them from purchases_, which is loaded
 * once from one JSON file per transaction and then kept in step with those files. A purchase
 * usually passes through initialize, then create, which has isGenuine check the receipt before
 * anything is stored. Later steps only add marks to the stored record: "consumed" by a route,
 * "refunded" by setFault. Changes to a purchase go through writePurchase, so memory and disk are
 * updated in one place. Two faults, pendingResponses_ and refusesNextPurchase_, are used up by the
 * requests that meet them.
 */
#include "backend/services/payments.h"

#include "backend/front/backend.h"
#include "backend/players/json_file.h"
#include "backend/players/players.h"
#include "base/data/hash.h"
#include "base/tasks/clock.h"

namespace backend {
namespace {

using base::Value;

// Names the set of files both for loading in the constructor and for writing in writePurchase; if
// the two differed, purchases would be lost at the next start.
constexpr const char* kPurchases = "purchases";
// Bounds the receipt before it is hashed and parsed, and in create also the transaction id.
constexpr size_t kMaxReceiptBytes = 8000;

// A missing field or one of another type reads as empty text, so callers compare without checking
// types. The result is a view and must not outlive the text it points to.
std::string_view textIn(const Value& json, std::string_view key) {
  const Value& value = json[key];
  return value.isText() ? value.asText() : std::string_view();
}
// The body is an empty map whatever the code, so the status alone carries the outcome.
Response emptyResponse(int code) {
  Response response = plainResponse(Value::map());
  response.status = code;
  return response;
}
Value success() { return Value::map({{"success", true}}); }

}  // namespace

// The HMAC covers the receipt byte for byte, so even a changed space in its JSON gives another
// signature. Callers compare the hexadecimal text itself.
std::string Payments::sign(const std::string& storeKey, std::string_view receipt) {
  return base::hex(base::hmacSha256(storeKey, receipt));
}

// Dereferences the result of find for Players, so that service must exist before this one is made.
Payments::Payments(Backend& backend)
    : Service("payments"), backend_(backend), folder_(backend.find<Players>()->folder()) {
  // The key comes from the record's own "transaction_id", the same field that writePurchase uses,
  // so a reloaded purchase is found under its old id.
  for (const Value& purchase : JsonFile::all(folder_, kPurchases))
    purchases_.set(std::string(textIn(purchase, "transaction_id")), purchase);

  on("POST", "iap/v3/transactions/initialize", [this](const Call& call) { return initialize(call); });
  on("POST", "iap/v3/transactions", [this](const Call& call) { return create(call); });
  on("POST", "iap/v3/failed_transactions", [this](const Call& call) {
    call.player();
    // The report is only handed to the backend under this service's name; purchases_ does not
    // change.
    backend_.recordReceived(name(), call.json());
    return plainResponse(Value::map());
  });
  on("GET", "iap/v3/transactions", [this](const Call& call) { return history(call); });
  // Unconsumed purchases are only known for stores without their own records.
  on("GET", "iap/v3/transactions/unconsumed", [this](const Call& call) {
    const std::string player = call.player();
    if (call.request.queryValue("store") != "simulator") return emptyResponse(403);
    Value open = Value::list();
    // A mark is either absent or true, so isNull() means "not consumed yet".
    for (const auto& [id, purchase] : purchases_) {
      if (textIn(purchase, "player_id") == player && textIn(purchase, "store") == "simulator" &&
          purchase["consumed"].isNull())
        open.asList().push_back(purchase);
    }
    return plainResponse(Value::map({{"transactions", open}}));
  });
  on("POST", "iap/v3/transactions/unconsumed/{transaction}/consume", [this](const Call& call) {
    const Value* found = purchases_.find(call["transaction"]);
    // Ownership is checked before the mark, so a foreign transaction gets the same 422 as an
    // unknown one, and only the buyer can learn from the 403 that it was already consumed.
    if (!found || textIn(*found, "player_id") != call.player()) return emptyResponse(422);
    if (!(*found)["consumed"].isNull()) return emptyResponse(403);
    markPurchase(*found, "consumed");
    return emptyResponse(200);
  });
  on("GET", "iap/v3/transactions/{transaction}", [this](const Call& call) {
    // Unknown, refunded and foreign purchases all end in the same 404, because find returns null
    // for refunded ones.
    const Value found = find(call["transaction"]);
    if (found.isNull() || textIn(found, "player_id") != call.player()) return emptyResponse(404);
    return plainResponse(found);
  });
  // Shares the handler of the player's own history: the page is chosen by call.player(), and {app}
  // is not read.
  on("GET", "iap/admin/apps/{app}/transactions", [this](const Call& call) { return history(call); });

  on("POST", "iap/v3/products", [](const Call& call) {
    Value products = Value::list();
    // Any id asked for exists: it is echoed as name and description with one fixed price. The
    // price stands here twice, as text and as a number, and both must be changed together.
    for (const Value& id : limitedList(call.json()["product_ids"])) {
      products.asList().push_back(Value::map({{"product_id", id},
                                              {"name", id},
                                              {"description", id},
                                              {"display_price", "$0.99"},
                                              {"currency", "USD"},
                                              {"price_amount", 0.99}}));
    }
    return plainResponse(Value::map({{"products", products}}));
  });
  on("POST", "iap/v3/subscriptions/google_play/reclaim", [this](const Call& call) {
    call.player();
    for (const Value& receipt : limitedList(call.json()["receipts"])) {
      if (sign(backend_.options().storeKey, textIn(receipt, "receipt_data")) != textIn(receipt, "receipt_signature"))
        return emptyResponse(422);
    }
    return emptyResponse(200);
  });
  // This shop has no subscriptions, and no cards.
  on("POST", "iap/v3/subscriptions/ios/reclaim", [](const Call&) { return emptyResponse(404); });
  on("GET", "iap/v3/subscriptions/getUserSubscriptions", [](const Call&) {
    return plainResponse(Value::map({{"subscriptions", Value::list()}}));
  });
  on("GET", "iap/v3/subscriptions/{sku}/getSubscriptionIntroPriceEligible",
     [](const Call&) { return plainResponse(Value::map()); });
  on("GET", "iap/v3/config", [](const Call&) { return plainResponse(Value::map()); });
  on("POST", "iap/v3/cards", [](const Call&) { return plainResponse(Value::map({{"active_cards", Value::list()}})); });
  on("POST", "iap/v3/purchases", [](const Call&) { return emptyResponse(403); });
}

// False means that nothing was changed, either because the fault is unknown or because there is no
// transaction to refund.
bool Payments::setFault(const std::string& name, const Value& detail) {
  if (name == "pending") {
    // Replaces the count instead of adding to it, so 0 ends a fault that is still running.
    pendingResponses_ = detail.asInt();
  } else if (name == "risk") {
    refusesNextPurchase_ = true;
  } else if (name == "refund") {
    const Value* found = purchases_.find(detail.asText());
    if (!found) return false;
    // From now on find returns null for this purchase and create refuses its id, while history
    // still lists it as refunded.
    markPurchase(*found, "refunded");
  } else {
    return false;
  }
  return true;
}

Response Payments::initialize(const Call& call) {
  call.player();
  // Reading and clearing in one step makes the fault hit a single request; the next one succeeds
  // again. The refusal is reported in the body, not by the status.
  const bool isRefused = std::exchange(refusesNextPurchase_, false);
  return plainResponse(Value::map(
      {{"screen_result", isRefused ? Value::map({{"success", false}, {"error", "Too many purchases."}}) : success()}}));
}

// The receipt must be signed by the store, and belong to this very purchase.
bool Payments::isGenuine(const Value& body) const {
  const std::string_view store = textIn(body["device"], "store");
  // Returns before the receipt is looked at: simulator purchases depend on the allowCheats option
  // alone.
  if (store == "simulator") return backend_.options().allowCheats;
  const std::string_view receipt = textIn(body, "receipt_data");
  // Without a store key no receipt is accepted, as anyone could compute an HMAC with an empty key.
  // The size is checked here so that longer receipts are neither hashed nor parsed.
  if (store != "google_play" || backend_.options().storeKey.empty() || receipt.size() > kMaxReceiptBytes) return false;
  if (sign(backend_.options().storeKey, receipt) != textIn(body, "receipt_signature")) return false;
  // Parsed only once the signature matches, so the values compared below are those the store
  // signed.
  const Value sold = base::parseJson(receipt);
  // Ties the receipt to this request: one signed for order "A" is refused when the body reports it
  // as transaction "B", although its signature is correct.
  return textIn(sold, "productId") == textIn(body, "product_id") &&
         textIn(sold, "orderId") == textIn(body, "transaction_identifier");
}

// Answers 200 for a purchase that is recorded, 202 for one still undecided and 428 for a refused
// one. Reporting a purchase again is harmless, as a stored one is not written a second time.
Response Payments::create(const Call& call) {
  constexpr int kRefusedStatus = 428;
  const std::string player = call.player();
  const Value& body = call.json();
  const std::string id(textIn(body, "transaction_identifier"));
  // The length of the id is checked here too, because isGenuine does not limit it, and for the
  // simulator checks no length at all.
  if (id.empty() || id.size() > kMaxReceiptBytes || !isGenuine(body)) return emptyResponse(kRefusedStatus);
  // Comes after the validity check, so refused requests do not use up the count, and before
  // anything is stored. With a count of 2, two valid reports get 202 and the third is recorded.
  if (pendingResponses_ > 0) {
    --pendingResponses_;
    return emptyResponse(202);
  }
  // The stored record is left as it is, which keeps its "occurred_at" and its marks. After
  // forgetPlayer its "player_id" is empty and no longer matches the buyer, so the answer is 428.
  if (const Value* storedPurchase = purchases_.find(id)) {
    // A purchase belongs to one player, however often and from whatever device it is reported.
    return emptyResponse(textIn(*storedPurchase, "player_id") == player && (*storedPurchase)["refunded"].isNull()
                             ? 200
                             : kRefusedStatus);
  }
  // "occurred_at" is this server's time and decides the order in history; both other dates are the
  // client's "transaction_date", taken over as sent.
  const Value purchase = Value::map({{"transaction_id", id},
                                     {"transaction_date", body["transaction_date"]},
                                     {"occurred_at", base::toText(base::utcNow(), "o")},
                                     {"product_id", body["product_id"]},
                                     {"player_id", player},
                                     {"purchase_request_id", textIn(body, "request_id")},
                                     {"purchase_request_date", body["transaction_date"]},
                                     {"store", textIn(body["device"], "store")},
                                     {"custom_attributes", body["metadata"]}});
  writePurchase(purchase);
  return emptyResponse(200);
}

// The purchase stays, or another player could claim it with the same receipt.
void Payments::forgetPlayer(const std::string& player) {
  // Goes through the keys instead of the map, since writePurchase sets entries of purchases_
  // during the loop.
  for (const std::string& id : purchases_.keys()) {
    Value purchase = purchases_.at(id);
    if (textIn(purchase, "player_id") != player) continue;
    // Emptied, not removed with the record: find takes an empty "player_id" as no purchase, and
    // create still finds the id taken.
    purchase.asMap().set("player_id", "");
    // These attributes are the "metadata" the client sent, so they go with the account.
    purchase.asMap().remove("custom_attributes");
    writePurchase(purchase);
  }
}

// Writes the file first: if that fails, the purchase is not recorded, and the game reports it again.
void Payments::writePurchase(const Value& purchase) {
  const std::string id(textIn(purchase, "transaction_id"));
  JsonFile(folder_, kPurchases, id).write(purchase);
  purchases_.set(id, purchase);
}
void Payments::markPurchase(const Value& purchase, const char* mark) {
  // Works on a copy, because the argument can be the entry inside purchases_ that writePurchase is
  // about to replace. If writing fails, the entry is still unmarked.
  Value marked = purchase;
  marked.asMap().set(mark, true);
  writePurchase(marked);
}

Value Payments::find(std::string_view transactionId) const {
  const Value* found = purchases_.find(transactionId);
  // A consumed purchase still counts; only a refund or a deleted buyer hides it.
  const bool counts = found && (*found)["refunded"].isNull() && !textIn(*found, "player_id").empty();
  return counts ? *found : Value();
}

// A page of the player's purchases, the newest first.
Response Payments::history(const Call& call) const {
  const std::string& player = call.player();
  std::vector<Value> purchases;
  for (const auto& [id, purchase] : purchases_) {
    if (textIn(purchase, "player_id") == player) purchases.push_back(purchase);
  }
  // Compares the times as text, which works because create writes them all in UTC and in one
  // format. Purchases with equal times keep their order in purchases_.
  std::ranges::stable_sort(purchases, std::greater(),
                           [](const Value& purchase) { return textIn(purchase, "occurred_at"); });
  // Zero and negative numbers fall back to the default, larger ones are cut: "per_page" 500 gives
  // 100, and so does -3.
  const auto clampedQuery = [&](const char* name, int64_t otherwise, int64_t maximum) {
    const int64_t number = call.request.queryNumber(name, 0);
    return static_cast<size_t>(number > 0 ? std::min(number, maximum) : otherwise);
  };
  // The page is at least 1, so the subtraction cannot wrap, and at most a million, so the product
  // stays small. With "per_page" 20 and "page" 3, first is 40.
  const size_t size = clampedQuery("per_page", 100, 100), first = (clampedQuery("page", 1, 1'000'000) - 1) * size;
  Value list = Value::list();
  // With 45 purchases and first = 40 this lists 40 to 44. A page beyond the end gives an empty
  // list, not an error.
  for (size_t i = first; i < std::min(purchases.size(), first + size); ++i) {
    const Value& purchase = purchases[i];
    list.asList().push_back(Value::map({{"transaction_identifier", purchase["transaction_id"]},
                                        {"os", purchase["store"]},
                                        {"product_id", purchase["product_id"]},
                                        {"occurred_at", purchase["occurred_at"]},
                                        {"transaction_date", purchase["transaction_date"]},
                                        {"status", purchase["refunded"].isNull() ? "completed" : "refunded"}}));
  }
  return plainResponse(Value::map({{"transaction_history", list}}));
}

std::unique_ptr<Service> makePayments(Backend& backend) { return std::make_unique<Payments>(backend); }

}  // namespace backend
