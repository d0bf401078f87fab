// Changes the player's name after a check for bad words.
#pragma once

#include "base/tasks/life.h"
#include "game/transactions/actions/action.h"

namespace game {

class TransactionContext;

struct ChangeNameHelper {
  enum class NameCategory : int32_t { PlayerName };

  // Success, or why the name is refused. While the filter does not answer, only the server refuses.
  static base::Task<TransactionResultPtr> ValidateName(const TransactionContext* context, NameCategory category,
                                                       std::string name, std::string languageCode, base::LifeRef life);
};

struct ChangePlayerName final : Transaction {
  std::string Name;
  std::string LanguageCode;  // language for the filter

  ChangePlayerName() = default;
  ChangePlayerName(std::string name, std::string languageCode)
      : Name(Required(std::move(name), "Name is invalid!")), LanguageCode(std::move(languageCode)) {}

  base::Task<> RequestData(OperationContext& operation) override;  // asks the filter
  base::Task<TransactionResultPtr> ProcessAsync(OperationContext& operation) override;
  ProgressLossInfo GetProgressLossInfo(const TransactionResult&) const override {
    return ProgressLossInfo(Loss::Trivial);
  }
  std::string ToString() const override { return DescribeAction("ChangePlayerName", Name, LanguageCode); }

 private:
  base::Task<TransactionResultPtr> verdict_;
};

}  // namespace game

template <>
struct base::Names<game::ChangeNameHelper::NameCategory> {
  static constexpr EnumName list[] = {{"PlayerName", game::ChangeNameHelper::NameCategory::PlayerName}};
};

CITY_FIELDS_DERIVED(ChangePlayerName, Transaction, 400);
