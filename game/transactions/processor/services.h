// The online services that actions may use. Implemented by the device's packages, or by the server's own stores.
#pragma once

#include <optional>
#include <string>

#include "base/data/value.h"
#include "sdk/services/storage/storage_service.h"

namespace sdk {
class IConversationService;
}

namespace game {

// A purchase as stored by the payments service.
struct PurchaseRecord {
  std::string ProductId, TransactionId, GameId, PlayerId, TransactionDate;
  base::Value CustomAttributes;
};

class IServiceLocator {
 public:
  virtual ~IServiceLocator() = default;
  virtual sdk::IStorageService& Storage() = 0;
  virtual sdk::IConversationService* Conversation() { return nullptr; }  // null: no chat
  // Whether the filter for that language rejects the text; null if it does not answer.
  virtual base::Task<std::optional<bool>> ContainsProfanity(std::string text, std::string languageCode) = 0;
  // Null if there is no such purchase, or the service does not answer.
  virtual base::Task<std::optional<PurchaseRecord>> ValidateReceipt(sdk::Pid playerId, std::string transactionId) = 0;
  // The other player's account and token as JSON, or the reason for the refusal. For developers only.
  virtual base::Task<sdk::Result<std::string, std::string>> Impersonate(sdk::Pid playerId) = 0;
  virtual void Track(std::string event, std::string version, base::Value data) = 0;
};

}  // namespace game
