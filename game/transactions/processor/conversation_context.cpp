/*
 * Reads all requested conversations with one call and answers lookups from the result. Requests
 * must come before the fetch.
 */
#include "game/transactions/processor/conversation_context.h"

namespace game {

base::Task<> ConversationContext::FetchRequestedData() {
  if (conversations_.empty()) co_return;
  sdk::IConversationService* service = context_.ServiceLocator().Conversation();
  if (!service) {
    log_.AppendLine(sdk::LogLevel::Error, "Failed to fetch conversations (result == null)");
    co_return;
  }
  // The server reads on behalf of the player; a device names nobody.
  const std::optional<sdk::Pid> inTheNameOf = context_.IsServer() ? std::optional(context_.PrimaryPid()) : std::nullopt;
  const auto reading =
      service->Get(conversations_.keys(), sdk::FilterAttribute::Messages | sdk::FilterAttribute::Meta, inTheNameOf);
  const sdk::ConversationsResult read = co_await base::within(life_, reading);
  // Success replaces the whole map. After a failure the ids keep their null values, so lookups
  // return null and nothing is thrown.
  if (read.IsSuccessful())
    conversations_ = read.SuccessValue();
  else
    log_.AppendLine(sdk::LogLevel::Error, "Failed to fetch conversations (IsSuccessful == false)");
}

sdk::ConversationPtr ConversationContext::GetRequestedConversation(std::string_view conversationId) const {
  const sdk::ConversationPtr* found = conversations_.find(conversationId);
  return found ? *found : nullptr;
}

}  // namespace game
