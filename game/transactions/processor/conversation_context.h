// The chat conversations that the actions of one operation have asked for. As with blobs, all are read at once before
// the first action runs.
#pragma once

#include "base/tasks/life.h"
#include "game/data/save/operation_log.h"
#include "game/transactions/processor/transaction_context.h"
#include "sdk/services/conversation/conversation_service.h"

namespace game {

class ConversationContext {
 public:
  ConversationContext(const TransactionContext& context, OperationLog& log) : context_(context), log_(log) {}
  ConversationContext(const ConversationContext&) = delete;

  void RequestConversation(const std::string& conversationId) { conversations_.add(conversationId, nullptr); }
  base::Task<> FetchRequestedData();
  // Null if it was not requested or could not be read.
  sdk::ConversationPtr GetRequestedConversation(std::string_view conversationId) const;

 private:
  const TransactionContext& context_;
  OperationLog& log_;
  sdk::Conversations conversations_;
  base::Life life_;
};

}  // namespace game
