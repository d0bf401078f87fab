/*
 * Decides whether a written name is acceptable. The profanity service is asked first, then the
 * name is searched for each forbidden word, and the first refusal ends the check.
 */
#include "game/transactions/actions/change_name_helper.h"

#include "game/transactions/actions/action.h"
#include "game/transactions/actions/turn.h"

namespace game {

base::Task<TransactionResultPtr> ChangeNameHelper::ValidateName(const TransactionContext* context,
                                                                NameCategory category, std::string name,
                                                                std::string languageCode, base::LifeRef life) {
  const std::string subject = base::nameOf(category);
  auto question = context->ServiceLocator().ContainsProfanity(name, languageCode);
  const std::optional<bool> isProfane = co_await base::within(life, question);
  // A missing answer ends the check on the server only; elsewhere the name goes on to the word
  // list.
  if (!isProfane && context->IsServer()) {
    co_return Outcome(TransactionResultType::ServiceNotResponding, "ProfanityFilter").AsResult();
  }
  if (isProfane.value_or(false)) co_return Outcome(TransactionResultType::NameContainsProfanity, subject).AsResult();

  // Done after the service has seen the name as written, so that "b a d" still matches a forbidden
  // "bad".
  std::erase_if(name, [](char c) { return c == ' ' || c == '\t' || c == '\n' || c == '\r'; });
  for (const std::string& forbidden : context->PlayerNameBlacklist().Words()) {
    if (base::findIgnoringCase(name, forbidden) != std::string::npos) {
      co_return Outcome(TransactionResultType::NameContainsBlacklistedText, subject + " " + forbidden).AsResult();
    }
  }
  co_return Outcome(TransactionResultType::Success).AsResult();
}

}  // namespace game
