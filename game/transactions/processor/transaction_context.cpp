/*
 * Checks what a session's actions need before they run, and keeps the text of a setting split into
 * words, renewed when the loaded state of the definitions changes.
 */
#include "game/transactions/processor/transaction_context.h"

#include "game/transactions/processor/transaction_result.h"

namespace game {

// The handler holds this, so the object must stay at its address.
SplitProtoSetting::SplitProtoSetting(const IProtoDatabase& db, std::string settingId)
    : db_(db), settingId_(std::move(settingId)), loadSubscription_(db.IsLoaded().Changed.on([this] { splitWords(); })) {
  // Covers definitions that were loaded before the subscription.
  splitWords();
}

void SplitProtoSetting::splitWords() {
  words_.clear();
  if (!db_.IsLoaded().Value() || !db_.GetSetting(settingId_)) return;
  const std::string text = db_.SettingAsText(settingId_).value_or("");
  for (size_t from = 0; from < text.size();) {
    const size_t to = std::min(text.find_first_of(", ;|\t", from), text.size());
    // Neighbouring separators give no empty words: "a, b" yields "a", then nothing between comma
    // and space, then "b".
    if (to > from) words_.push_back(text.substr(from, to - from));
    from = to + 1;
  }
}

// blacklist_ is built from needs_, which must therefore stay declared first.
TransactionContext::TransactionContext(Needs needs)
    : needs_(std::move(needs)), blacklist_(*needs_.ProtoDB, "BlacklistedPlayerNames") {}

ProtoExpressionBaseEvalContext& TransactionContext::ExpressionContext() const {
  if (!needs_.ExpressionContext) throw base::NoObject("The session has no expression context.");
  return *needs_.ExpressionContext;
}

void TransactionContext::EnsureProtoDBIsLoadedOrThrow() const {
  if (!ProtoDB().IsLoaded().Value()) throw TransactionResultException(TransactionResultType::ProtoDBNotLoaded);
}

void TransactionContext::EnsureCheatsAllowedOrThrow() const {
  if (!AllowCheats()) throw TransactionResultException(TransactionResultType::CheatsNotAllowed);
}

}  // namespace game
