// What actions may ask of the maker's services. The device's packages stand behind it, or the server's own stores.
#pragma once

#include <optional>
#include <string>

#include "base/data/value.h"
#include "sdk/services/storage/storage_service.h"

namespace sdk {
class IConversationService;
}

namespace game {

// A purchase as the payments service knows it.
struct PurchaseRecord {
  std::string ProductId, TransactionId, GameId, PlayerId, TransactionDate;
  base::Value CustomAttributes;
};

class IServiceLocator {
 public:
  virtual ~IServiceLocator() = default;
  virtual sdk::IStorageService& Storage() = 0;
  virtual sdk::IConversationService* Conversation() { return nullptr; }  // none: there is no chat
  // Does the filter of a language object to a text? None: it does not answer.
  virtual base::Task<std::optional<bool>> ContainsProfanity(std::string text, std::string languageCode) = 0;
  // None: there is no such purchase, or the service does not answer.
  virtual base::Task<std::optional<PurchaseRecord>> ValidateReceipt(sdk::Pid playerId, std::string transactionId) = 0;
  // The other player's account and token as JSON, or the service's word why not. Developers only.
  virtual base::Task<sdk::Result<std::string, std::string>> Impersonate(sdk::Pid playerId) = 0;
  virtual void Track(std::string event, std::string version, base::Value data) = 0;
};

}  // namespace game
