/*
 * Reads recorded purchases back from the payments service, either one by its transaction id or a
 * player's history. Both methods build a ServiceOperation on the shared client and hand it a
 * callback that turns the JSON answer into plain structs of text. A single purchase counts as
 * found only if the answer names a product.
 */
#include "sdk/services/payments/validation/receipt_lookup.h"

#include "sdk/core/collections_util.h"

namespace sdk {

using base::Value;
using Util = CollectionsUtil;

namespace {

// Maps and lists are written out as text, so a field such as custom_attributes may arrive as an
// object or as a plain string.
std::string textOf(const Value& json, std::string_view key) {
  const Value& value = json[key];
  return value.isMap() || value.isList() ? Util::GetContentsAsString(value) : Util::GetString(json, key);
}

std::string amountIn(const Value& entry) {
  const Value& money = entry["amount"]["amount"]["value"];
  const std::string currency = Util::GetString(entry["amount"]["currency"], "currencyCode");
  if (!money.isNumber() || currency.empty()) return {};
  return base::toText(static_cast<float>(money.asDouble())) + " " + currency;
}

}  // namespace

Task<Result<RecordedPurchase, ValidationError>> PaymentsValidationService::ValidateReceipt(std::string transactionId) {
  using R = Result<RecordedPurchase, ValidationError>;
  const auto readTask =
      ServiceOperation<ValidationError>(client_, WebMethod::Get, "iap/v3/transactions/{}", transactionId)
          .ReadWithoutErrorTable([](const Value& response) {
            return RecordedPurchase{textOf(response, "product_id"),       textOf(response, "transaction_id"),
                                    textOf(response, "game_id"),          textOf(response, "player_id"),
                                    textOf(response, "transaction_date"), textOf(response, "custom_attributes")};
          });
  const R found = co_await readTask.inlined();
  // Failures and complete purchases are passed on unchanged. What remains is a successful answer
  // with an empty product id, which becomes NoProductId.
  if (!found.IsSuccessful() || !found.SuccessValue().ProductId.empty()) co_return found;
  co_return R::Error(ValidationError::NoProductId);
}

Task<Result<std::vector<TransactionEntry>, ValidationError>> PaymentsValidationService::GetTransactionHistory(
    Pid player, int32_t maxEntries) {
  // At most 100 entries are requested: a maxEntries of 250 is sent as 100, one of 20 as 20.
  return ServiceOperation<ValidationError>(client_, WebMethod::Get, "iap/admin/apps/{app}/transactions")
      .Query("qid", player.ToString())
      .Query("per_page", std::min(maxEntries, 100))
      .ReadWithoutErrorTable([](const Value& response) {
        std::vector<TransactionEntry> entries;
        for (const Value& entry : Util::GetListOrDefault<Value>(response, "transaction_history")) {
          // Elements that are no maps are skipped, so the result can be shorter than the list
          // received.
          if (!entry.isMap()) continue;
          entries.push_back({Util::GetString(entry, "transaction_identifier"), Util::GetString(entry, "product_id"),
                             Util::GetString(entry, "transaction_date"), Util::GetString(entry, "status"),
                             amountIn(entry)});
        }
        return entries;
      });
}

}  // namespace sdk
