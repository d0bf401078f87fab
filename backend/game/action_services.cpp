/*
 * Answers what actions ask for with tasks that are already finished. Appends are collected until
 * `publish`; the other questions go to the injected functions, and an unset function gives a fixed
 * answer.
 */
#include "backend/game/action_services.h"

#include <utility>

namespace backend {

base::Task<sdk::AppendResult> DelayedStorage::AppendToBlob(sdk::BlobId blobId, std::string text,
                                                           std::optional<int64_t> ttl) {
  appends_.push_back({std::move(blobId), std::move(text), ttl.value_or(0)});
  // Success is reported before anything is written, so the action never learns of a later failure.
  return base::finished(sdk::AppendResult::Success(0));
}

void DelayedStorage::publish() {
  // The list is emptied before the first append, so a second `publish` repeats nothing.
  for (const Pending& next : std::exchange(appends_, {}))
    sdk::ResultHelper::DropErrors(append(next.id, next.text, next.ttl));
}

base::Task<std::optional<bool>> ActionServices::ContainsProfanity(std::string text, std::string) {
  return base::finished(std::optional(isProfane_ && isProfane_(text)));
}
base::Task<std::optional<game::PurchaseRecord>> ActionServices::ValidateReceipt(sdk::Pid, std::string transactionId) {
  return base::finished(findPurchase_ ? findPurchase_(transactionId) : std::nullopt);
}
base::Task<ActionServices::Account> ActionServices::Impersonate(sdk::Pid player) {
  return base::finished(openAccount_ ? openAccount_(player) : Account::Error("There are no accounts here."));
}

}  // namespace backend
