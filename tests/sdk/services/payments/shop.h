// An app store with its native plugin. It keeps paid purchases until they are consumed, whatever happens to the game,
// and answers when the test lets it.
#pragma once

#include <deque>

#include "backend/services/payments.h"
#include "sdk/core/json.h"
#include "sdk/core/native_plugins.h"
#include "sdk/core/plugin_callbacks.h"

namespace sdk::payments {

// Call does nothing but queue its answers in pendingAnswers_; the game hears of them one at a
// time, when the test calls step. The object hands itself out as its own plugin, so it must be
// owned by a shared_ptr before Create runs.
class Shop : public NativePlugins, public NativeObject, public std::enable_shared_from_this<Shop> {
 public:
  static constexpr const char* kKey = "store key";

  // How often a new purchase is reported. The order is paid and stored in all three cases.
  enum class Answers { Once, Twice, Never } purchases = Answers::Once;
  bool dead = false;                          // the calling game has ended
  std::map<std::string, std::string> unused;  // paid, but not consumed: order and product
  std::vector<std::string> paid;              // every order
  std::vector<std::string> calls;
  PluginCallbacks* game = nullptr;

  // Delivers the oldest answer, or does nothing if none is waiting. The entry is copied and
  // removed before the callback runs, because the game may call the plugin again from inside it
  // and so change the queue. While an answer waits, game must not be null.
  void step() {
    if (pendingAnswers_.empty()) return;
    const auto [callback, data] = pendingAnswers_.front();
    pendingAnswers_.pop_front();
    game->InvokeCallback(Json::Serialize(
        base::Value::map({{"callbackId", callback}, {"data", Json::Serialize(data)}, {"error", "{}"}})));
  }
  // Drops the undelivered answers but leaves paid and unused alone, so that getPurchases can still
  // report what was bought.
  void forget() { pendingAnswers_.clear(); }

  // Expects the callback ids as the last argument, in one text with '|' between them. They replace
  // the ids of an earlier store object, and answer picks them by position.
  NativeObjectPtr Create(const std::string&, const NativeArguments& arguments) override {
    ids_.clear();
    const auto ids = std::get<std::string>(arguments.back());
    // After the last '|' find returns npos, which min turns into the end of the text. "1|2|3"
    // gives three ids; then start is 6, beyond the size of 5, and the loop ends.
    for (size_t start = 0, end; start <= ids.size(); start = end + 1) {
      end = std::min(ids.find('|', start), ids.size());
      ids_.push_back(ids.substr(start, end - start));
    }
    return shared_from_this();
  }

  NativeValue Call(const std::string& method, const NativeArguments& arguments) override {
    using base::Value;
    if (dead) return {};
    calls.push_back(method);
    const Value request = arguments.empty() ? Value() : Json::Deserialize(std::get<std::string>(arguments[0]));
    if (method == "startServiceConnection") {
      answer(0, Value::map({{"status", true}}));
    } else if (method == "getItemSkus") {
      Value products = Value::list();
      for (const Value& id : request.asList()) {
        products.asList().push_back(Value::map({{"productId", id},
                                                {"title", "Pouch"},
                                                {"description", "of gems"},
                                                {"price", "2,50 €"},
                                                {"price_currency_code", "EUR"},
                                                {"price_amount_micros", 2500000}}));
      }
      answer(1, Value::map({{"status", true}, {"products", products}}));
    } else if (method == "purchase") {
      const std::string order = "order-" + std::to_string(paid.size() + 1);
      paid.push_back(order);
      // This must come before reportPurchase, which looks the product up here.
      unused[order] = request["product_id"].asText();
      if (purchases != Answers::Never) reportPurchase(order);
      if (purchases == Answers::Twice) reportPurchase(order);
    } else if (method == "getPurchases") {
      for (const auto& [order, product] : unused) reportPurchase(order);
    } else if (method == "consumeAsync") {
      const std::string token(request["token"].asText());
      // A token is the order with "/token" behind it, so "order-1/token" erases "order-1". An
      // order that is unknown or already consumed erases nothing and is answered with status false
      // and code 8.
      const bool wasUnused = unused.erase(token.substr(0, token.find('/'))) > 0;
      answer(4, Value::map({{"status", wasUnused}, {"token", token}, {"errorCode", wasUnused ? "" : "8"}}));
    }
    return {};
  }

 private:
  void answer(size_t callback, const base::Value& data) { pendingAnswers_.emplace_back(ids_.at(callback), data); }
  // Throws if the order is no longer in unused. The receipt is serialized once, so that the signed
  // text and the sent text are the same to the last character.
  void reportPurchase(const std::string& order) {
    const std::string receipt = Json::Serialize(base::Value::map({{"orderId", order},
                                                                  {"packageName", "com.example.city"},
                                                                  {"productId", unused.at(order)},
                                                                  {"purchaseTime", 1700000000500},
                                                                  {"purchaseToken", order + "/token"}}));
    answer(2, base::Value::map({{"status", true},
                                {"RESULT_CODE", -1},
                                {"RESPONSE_CODE", 0},
                                {"INAPP_PURCHASE_DATA", receipt},
                                {"INAPP_DATA_SIGNATURE", backend::Payments::sign(kKey, receipt)}}));
  }

  std::vector<std::string> ids_;
  std::deque<std::pair<std::string, base::Value>> pendingAnswers_;
};

}  // namespace sdk::payments
