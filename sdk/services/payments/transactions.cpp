/*
 * Supplies the working parts of the purchase records: a store's TransactionData, and the
 * PassthroughData that travels beside it. Errors are reduced to the simpler form for players,
 * product ids are reversed and cut, and both records are turned into log text, with secrets
 * shortened through BeginningOf.
 */
#include "sdk/services/payments/transactions.h"

#include "base/text/format.h"
#include "sdk/core/preconditions.h"
#include "sdk/core/time_util.h"

namespace sdk::payments {

std::string BeginningOf(const std::string& secret) { return secret.substr(0, 8); }

std::optional<TransactionError> TransactionData::Error() const {
  if (!Failed) return std::nullopt;
  // PrePurchaseAuthFailed (-3001) has no number of its own in TransactionError, so it becomes
  // RiskScreenFailed (-3000). Other errors keep their number, and one such as StripeJsError
  // (-7005) gives no value here although Failed is set.
  const bool isRefused = Failed->Error == PurchaseError::PrePurchaseAuthFailed;
  const auto error = isRefused ? TransactionError::RiskScreenFailed : static_cast<TransactionError>(Failed->Error);
  return base::isDeclared(error) ? std::optional(error) : std::nullopt;
}

// Works on a copy and changes only State, so a Failed entry is carried over.
TransactionData TransactionData::ToCompleted() const {
  TransactionData completed = *this;
  if (Purchase) completed.State = TransactionState::Completed;
  return completed;
}

std::string TransactionData::ToString() const {
  std::string text = "ProductId: " + ProductId + ", State: " + base::nameOf(State);
  if (Failed) text += ", Error: " + base::nameOf(Failed->Error) + ", ErrorMessage: " + Failed->ErrorMessage;
  if (!Purchase) return text;
  text += ", TransactionId: " + Purchase->TransactionId + ", ReceiptData: " + BeginningOf(Purchase->ReceiptData) +
          ", Date: " + Purchase->Date;
  if (const auto& google = Purchase->GooglePlay) {
    text += ", Signature: " + BeginningOf(google->Signature) + ", PurchaseToken: " + BeginningOf(google->PurchaseToken);
  }
  return text;
}

std::string sanitizedProductId(std::string_view productId) {
  constexpr size_t kMaxId = 45;
  std::string reversed;
  for (size_t end = productId.size();;) {
    // Searches backwards from just before end. Without the test for 0, an id that starts with a
    // dot would make end - 1 wrap around and find the last dot again. For "a.b" the passes append
    // "b", "." and "a".
    const size_t dot = end == 0 ? std::string_view::npos : productId.rfind('.', end - 1);
    const size_t begin = dot == std::string_view::npos ? 0 : dot + 1;
    reversed.append(productId.substr(begin, end - begin));
    if (begin == 0) break;
    reversed += '.';
    end = dot;
  }
  return reversed.substr(0, kMaxId);
}

PassthroughData::PassthroughData(std::string requestId, std::string productId, base::Date startTime,
                                 base::Value metadata, PurchasableItemPtr item)
    : PurchaseRequestId(std::move(requestId)),
      ProductId(std::move(productId)),
      StartTime(startTime),
      Metadata(std::move(metadata)),
      PurchasableItem(std::move(item)) {
  // Checks the member, because the parameter item has already been moved from.
  Preconditions::NotNull(PurchasableItem, "PurchasableItem is null when constructing PassthroughData. ProductId={0}",
                         ProductId);
}

int64_t PassthroughData::MillisecondsSinceStart() const {
  // Multiplies before the cast, so 1.25 seconds would give 1250. The result is negative if
  // StartTime lies ahead of the current time.
  return static_cast<int64_t>((TimeUtil::CurrentDateTime() - StartTime).totalSeconds() * 1000);
}

std::string PassthroughData::ToString() const {
  return base::format("PurchaseRequestId: {0}, ProductId: {1}, StartTime: {2}, Metadata: {3}, PurchasableItem: {4}",
                      PurchaseRequestId, ProductId, StartTime, LogText(Metadata),
                      PurchasableItem ? PurchasableItem->ProductId : "");
}

std::string RequestIdOf(const Passthrough& request) { return request ? request->PurchaseRequestId : std::string(); }

}  // namespace sdk::payments
