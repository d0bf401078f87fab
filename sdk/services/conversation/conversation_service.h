// Chat conversations, as far as the player's actions ask for them.
#pragma once

#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "base/data/ordered.h"
#include "base/tasks/task.h"
#include "sdk/core/result.h"
#include "sdk/net/player_ids.h"

namespace sdk {

struct Conversation;
using ConversationPtr = std::shared_ptr<const Conversation>;

// What is told of a conversation. The values join to a mask.
enum class FilterAttribute : int32_t {
  Subscribers = 1,
  Likes = 2,
  Readers = 4,
  BlockedUsers = 8,
  HiddenUsers = 16,
  Messages = 32,
  Unread = 64,
  Meta = 128,
  Creator = 256,
  Translations = 512
};
constexpr FilterAttribute operator|(FilterAttribute a, FilterAttribute b) {
  return static_cast<FilterAttribute>(static_cast<int32_t>(a) | static_cast<int32_t>(b));
}

enum class ConversationReadError : int32_t {
  Unknown = -1,
  InternalError = -2,
  ReadAccessDenied = -3,
  ConversationDoesNotExist = -4,
  PreconditionFailure = -5
};

using Conversations = base::OrderedMap<std::string, ConversationPtr>;  // by id
using ConversationsResult = Result<Conversations, ConversationReadError>;

class IConversationService {
 public:
  virtual ~IConversationService() = default;
  // `appAuthTarget`: the player in whose name the server asks.
  virtual base::Task<ConversationsResult> Get(std::vector<std::string> conversationIds, FilterAttribute filters,
                                              std::optional<Pid> appAuthTarget) = 0;
};

}  // namespace sdk
