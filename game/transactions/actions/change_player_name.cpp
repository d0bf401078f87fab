#include "game/transactions/actions/change_player_name.h"

#include "base/tasks/when_ended.h"
#include "game/transactions/actions/turn.h"

namespace game {

base::Task<TransactionResultPtr> ChangeNameHelper::ValidateName(const TransactionContext* context,
                                                                NameCategory category, std::string name,
                                                                std::string languageCode, base::LifeRef life) {
  const std::string subject = base::nameOf(category);
  auto question = context->ServiceLocator().ContainsProfanity(name, languageCode);
  const std::optional<bool> profane = co_await base::within(life, question);
  if (!profane && context->IsServer()) {
    co_return Outcome(TransactionResultType::ServiceNotResponding, "ProfanityFilter").AsResult();
  }
  if (profane.value_or(false)) co_return Outcome(TransactionResultType::NameContainsProfanity, subject).AsResult();

  std::erase_if(name, [](char c) { return c == ' ' || c == '\t' || c == '\n' || c == '\r'; });
  for (const std::string& forbidden : context->PlayerNameBlacklist().Words()) {
    if (base::findIgnoringCase(name, forbidden) != std::string::npos) {
      co_return Outcome(TransactionResultType::NameContainsBlacklistedText, subject + " " + forbidden).AsResult();
    }
  }
  co_return Outcome(TransactionResultType::Success).AsResult();
}

base::Task<> ChangePlayerName::RequestData(OperationContext& operation) {
  const auto primary = Transaction::RequestData(operation);
  co_await base::within(operation.Life(), primary);
  verdict_ = ChangeNameHelper::ValidateName(&operation.TransactionContext(), ChangeNameHelper::NameCategory::PlayerName,
                                            Name, LanguageCode, operation.Life());
  const auto judged = base::whenEnded(verdict_);
  co_await base::within(operation.Life(), judged);
}

base::Task<TransactionResultPtr> ChangePlayerName::ProcessAsync(OperationContext& operation) {
  const TransactionResultPtr verdict = co_await base::within(operation.Life(), verdict_);
  if (!verdict->IsSuccess()) co_return verdict;

  Turn turn(*this, operation);
  const bool isLate = turn.RecordOrCheckLate(turn.Blob.PlayerName.Value().value_or(""));
  turn.Checkpoint();
  const bool changes = !isLate && turn.Blob.PlayerName.Value() != Name;
  if (changes) turn.Blob.PlayerName.SetValue(Name);
  co_return Outcome(changes ? turn.Done() : TransactionResultType::Success).AsResult();
}

}  // namespace game

CITY_TABLE(ChangePlayerName, field<&T::Name>("Name").wire(3), field<&T::LanguageCode>("LanguageCode").wire(4));
