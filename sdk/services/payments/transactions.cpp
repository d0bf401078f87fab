#include "sdk/services/payments/transactions.h"

#include "sdk/core/time_util.h"

namespace sdk::payments {

namespace {

// Whoever holds a whole receipt or token may present it again.
std::string beginning(const std::string& secret) { return secret.substr(0, 8); }

}  // namespace

std::optional<TransactionError> TransactionData::Error() const {
  if (!Failed) return std::nullopt;
  const bool refused = Failed->Error == PurchaseError::PrePurchaseAuthFailed;
  const auto same = refused ? TransactionError::RiskScreenFailed : static_cast<TransactionError>(Failed->Error);
  return base::isDeclared(same) ? std::optional(same) : std::nullopt;
}

TransactionData TransactionData::ToCompleted() const {
  TransactionData completed = *this;
  if (Purchase) completed.State = TransactionState::Completed;
  return completed;
}

std::string TransactionData::ToString() const {
  std::string text = "ProductId: " + ProductId + ", State: " + base::nameOf(State);
  if (Failed) text += ", Error: " + base::nameOf(Failed->Error) + ", ErrorMessage: " + Failed->ErrorMessage;
  if (!Purchase) return text;
  text += ", TransactionId: " + Purchase->TransactionId + ", ReceiptData: " + beginning(Purchase->ReceiptData) +
          ", Date: " + Purchase->Date;
  if (const auto& google = Purchase->GooglePlay) {
    text += ", Signature: " + beginning(google->Signature) + ", PurchaseToken: " + beginning(google->PurchaseToken);
  }
  return text;
}

std::string sanitizedProductId(std::string_view productId) {
  constexpr size_t kLongest = 45;
  std::string reversed;
  for (size_t end = productId.size();;) {
    const size_t dot = end == 0 ? std::string_view::npos : productId.rfind('.', end - 1);
    const size_t begin = dot == std::string_view::npos ? 0 : dot + 1;
    reversed.append(productId.substr(begin, end - begin));
    if (begin == 0) break;
    reversed += '.';
    end = dot;
  }
  return reversed.substr(0, kLongest);
}

PassthroughData::PassthroughData(const PurchaseRequest& request)
    : PurchaseRequestId(request.RequestId),
      ProductId(request.ProductId),
      StartTime(request.StartTime),
      Metadata(request.Metadata),
      PurchasableItem(request.PurchasableItem) {}

int64_t PassthroughData::MillisecondsSinceStart() const {
  return static_cast<int64_t>((TimeUtil::CurrentDateTime() - StartTime).totalSeconds() * 1000);
}

std::string requestIdOf(const Passthrough& request) { return request ? request->PurchaseRequestId : std::string(); }

}  // namespace sdk::payments
