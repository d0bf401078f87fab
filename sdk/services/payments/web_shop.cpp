// Requests of browser shops to the payments service, which takes the payment itself.
#include "sdk/core/collections_util.h"
#include "sdk/services/payments/payments_client.h"

namespace sdk::payments {

using base::Value;
using Util = CollectionsUtil;
using ServiceLog = Log<InAppPurchaseService>;

// The key names come from the caller, so one card type can be read from differently named fields.
// The values are given by position: id, brand, number. ToDictionary with the same keys writes the
// names that are read here.
WebStoreCardInfo WebStoreCardInfo::FromDictionary(const Value& card, const Keys& keys) {
  return {Util::GetString(card, keys.IdKey), Util::GetString(card, keys.BrandKey),
          Util::GetString(card, keys.CardNumber)};
}
Value WebStoreCardInfo::ToDictionary(const Keys& keys) const {
  return Value::map({{keys.IdKey, Id}, {keys.BrandKey, Brand}, {keys.CardNumber, CardNumber}});
}

// Cards from the service are read with ServerKeySchema, both for the payment form and after a
// deletion. Elements that are no maps are left out.
static std::vector<WebStoreCardInfo> cardsIn(const Value& json, std::string_view key) {
  std::vector<WebStoreCardInfo> cards;
  for (const Value& card : Util::GetListOrDefault<Value>(json, key)) {
    if (card.isMap()) cards.push_back(WebStoreCardInfo::FromDictionary(card, WebStoreCardInfo::ServerKeySchema));
  }
  return cards;
}

StripeDisplayParameters ReadDisplayParameters(const Value& screeningResponse) {
  // Any value that is not a map, including a list or text, fails this check and yields parameters
  // with their default values.
  if (!Preconditions::True(screeningResponse.isMap(),
                           "StripeDisplayParameters.FromDictionary: Input dictionary cannot be null"))
    return {};
  // The answer is split into three parts: the player's cards and address, what the check demands
  // to be filled in, and the price shown.
  const Value player = Util::GetDictionaryOrDefault(screeningResponse, "player_data");
  const Value proof = Util::GetDictionaryOrDefault(screeningResponse, "auth_result");
  const Value price = Util::GetDictionaryOrDefault(screeningResponse, "product_pricing");
  return {.SavedCards = cardsIn(player, "saved_cards"),
          .Email = Util::GetString(player, "receipt_email"),
          .DisplayPrice = Util::GetString(price, "total"),
          .TaxDescription = Util::GetString(price, "description"),
          .IsZipRequired = Util::GetBool(proof, "zip_required"),
          .IsEmailRequired = Util::GetBool(proof, "email_required")};
}

Task<PaymentsResponse> InAppPurchaseService::MakeWebPurchase(const WebPurchase& purchase) const {
  Call call = this->call(WebMethod::Post, "purchases");
  // The same purchase.Id is sent as card_to_charge for a saved card and as payment_source_id for a
  // new one. save_card is true only for a new card, so ShouldSaveCard has no effect when a saved
  // card is charged.
  call.With("device", device())
      .With("product_id", purchase.ProductId)
      .With("request_id", purchase.RequestId)
      .With("client_id", static_cast<int32_t>(DeviceInfo::ClientId()))
      .With("save_card", purchase.ShouldSaveCard && !purchase.IsUsingSavedCard)
      .With(purchase.IsUsingSavedCard ? "card_to_charge" : "payment_source_id", purchase.Id)
      .WithNonEmpty("receipt_email", purchase.Email);
  // Null metadata is left out of the request; an empty map is not null and is still sent.
  if (!purchase.Metadata.isNull()) call.With("metadata", purchase.Metadata);
  return WithErrorText(RequestJson(call), "MakeWebPurchase Web Request task was cancelled or faulted.");
}

// Separates two cases: a failed request gives an error with its text, while a successful answer
// without a key gives success with no value. Callers must therefore check the value even after
// success.
static Task<Result<base::OptText, std::string>> publicKeyIn(Task<PaymentsResponse> requestTask) {
  using R = Result<base::OptText, std::string>;
  const PaymentsResponse response = co_await requestTask;
  if (!response.IsSuccessful) co_return R::Error(response.Error);
  const std::string key = Util::GetString(response.Body["stripe"], "pub_key");
  co_return R::Success(key.empty() ? std::nullopt : base::OptText(key));
}

Task<Result<base::OptText, std::string>> InAppPurchaseService::GetWebConfig() const {
  Call call = this->call(WebMethod::Get, "config");
  // Without a player nothing is sent. The prepared response passes through publicKeyIn as well, so
  // the caller handles one kind of result.
  if (!hasPlayer())
    return publicKeyIn(ResponseWithoutRequest("No session is available to request the IAP SDK web config info."));
  call.Query("store", settings_->ActiveStoreName());
  return publicKeyIn(WithErrorText(RequestJson(call), "GetWebConfig Web Request task was cancelled or faulted."));
}

// An empty list means that the service listed no remaining cards; no value means that the deletion
// failed. The reason for a failure goes to the log and not to the caller.
static Task<std::optional<std::vector<WebStoreCardInfo>>> cardsLeft(Task<PaymentsResponse> requestTask) {
  const PaymentsResponse response = co_await requestTask;
  if (response.IsSuccessful) co_return cardsIn(response.Body, "active_cards");
  // An outcome other than Done means that the request did not run to its end, so the log line
  // carries no error text from the response.
  if (response.Outcome != base::Outcome::Done)
    ServiceLog::Error("Could not delete the saved card. Task was cancelled or faulted. code=delete_card_exception");
  else
    ServiceLog::Error("Could not delete the saved card. Task was unsuccessful. code=delete_card_failed error={0}",
                      response.Error);
  co_return std::nullopt;
}

// Returns the cards that remain, read from active_cards, and not the deleted ones.
Task<std::optional<std::vector<WebStoreCardInfo>>> InAppPurchaseService::DeleteSavedCard(
    const std::vector<std::string>& cards) const {
  Call call = this->call(WebMethod::Post, "cards");
  call.With("cards_to_delete", cards);
  ServiceLog::Debug("Calling 'Delete saved card' endpoint {0}", call.Path());
  return cardsLeft(RequestJson(call));
}

}  // namespace sdk::payments
