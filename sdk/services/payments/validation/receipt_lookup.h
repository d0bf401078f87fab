// Looks up a purchase at the payments service. For servers that grant goods, which must check it themselves.
#pragma once

#include "sdk/services/call.h"
#include "sdk/services/package.h"

namespace sdk {

// NotFound also stands for general failures, see ServiceErrors below. NoProductId is set by
// ValidateReceipt itself, after the service has answered successfully.
enum class ValidationError : int32_t { NotFound = -100, NoProductId = -101 };

// Every field is text as read from the answer; dates are not parsed. CustomAttributes holds the
// written-out contents if the service sent a map or list.
struct RecordedPurchase {
  std::string ProductId, TransactionId, GameId, PlayerId, TransactionDate, CustomAttributes;
};
// Status is the service's own word and is not converted to an enum, so callers compare text.
struct TransactionEntry {
  std::string TransactionIdentifier, ProductId, TransactionDate, Status;
  std::string Amount;  // "4.99 USD"; empty if unknown
};

// Callers can depend on this interface alone; PaymentsValidationPackage pairs it with the
// implementation.
class PaymentsValidationServiceBase {
 public:
  virtual ~PaymentsValidationServiceBase() = default;
  virtual Task<Result<RecordedPurchase, ValidationError>> ValidateReceipt(std::string transactionId) = 0;
  virtual Task<Result<std::vector<TransactionEntry>, ValidationError>> GetTransactionHistory(Pid player,
                                                                                             int32_t maxEntries) = 0;
};

class PaymentsValidationService final : public PaymentsValidationServiceBase {
 public:
  explicit PaymentsValidationService(ServiceClientPtr client) : client_(std::move(client)) {}
  Task<Result<RecordedPurchase, ValidationError>> ValidateReceipt(std::string transactionId) override;
  Task<Result<std::vector<TransactionEntry>, ValidationError>> GetTransactionHistory(Pid player,
                                                                                     int32_t maxEntries) override;

 private:
  // The only state, and never replaced after construction.
  const ServiceClientPtr client_;
};

using PaymentsValidationPackage = ServicePackage<PaymentsValidationServiceBase, PaymentsValidationService>;

}  // namespace sdk

template <>
struct base::Names<sdk::ValidationError> {
  static constexpr EnumName list[] = {{"NotFound", sdk::ValidationError::NotFound},
                                      {"NoProductId", sdk::ValidationError::NoProductId}};
};
// Unknown, internal and refused all lead to NotFound, so this code alone does not tell a missing
// purchase from a service that failed. The table is empty, and both methods read their answers
// without one.
template <>
struct sdk::ServiceErrors<sdk::ValidationError> {
  static constexpr sdk::ValidationError unknown = sdk::ValidationError::NotFound;
  static constexpr sdk::ValidationError internal = sdk::ValidationError::NotFound;
  static constexpr sdk::ValidationError refused = sdk::ValidationError::NotFound;
  static constexpr std::span<const sdk::ServiceError<sdk::ValidationError>> table{};
};
