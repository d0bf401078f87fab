// Checks a name that the player has written, as neighbours may see it: the filter and the list of forbidden words
// decide.
#pragma once

#include <string>

#include "base/tasks/life.h"
#include "base/tasks/task.h"
#include "game/transactions/processor/transaction_result.h"

namespace game {

class TransactionContext;

struct ChangeNameHelper {
  enum class NameCategory : int32_t { PlayerName };

  // Success, or why the name is refused. While the filter does not answer, only the server refuses.
  static base::Task<TransactionResultPtr> ValidateName(const TransactionContext* context, NameCategory category,
                                                       std::string name, std::string languageCode, base::LifeRef life);
};

}  // namespace game

template <>
struct base::Names<game::ChangeNameHelper::NameCategory> {
  static constexpr EnumName list[] = {{"PlayerName", game::ChangeNameHelper::NameCategory::PlayerName}};
};
