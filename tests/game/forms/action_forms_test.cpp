// Promised API names for the player's actions.
#include <gtest/gtest.h>

#include "game/forms/action_forms.h"
#include "game/transactions/actions/set_blob_flag.h"

namespace {

using namespace game;
using enum TransactionResultType;

TEST(ActionForms, GiveTheSameTextsAsTheGame) {
  using forms::Transaction;
  const base::OffsetDate inWeek312 = base::OffsetDate::utc(base::Date::of(2025, 12, 30));
  const base::Value reply = base::Value::map({{"a", 1}});
  const std::pair<std::string, std::string> cases[] = {
      {Transaction::TaskifyResult(InCooldown).value()->ToString(), TransactionResult(InCooldown).ToString()},
      {Transaction::TaskifyResult(InCooldown, "why").value()->Message.value(), "why"},
      {Transaction::TaskifyResult(std::make_shared<TransactionResult>(Success, "x")).value()->Message.value(), "x"},
      {forms::MD5Util::HashString("abc"), "900150983cd24fb0d6963f7d28e17f72"},
      {forms::VisitCity::GetVisitBlobName("c1", forms::VisitCity::GetVisitWeek(inWeek312)), "visitTest2_c1_312"},
      {forms::VisitCity::GetVisitBlobId(sdk::Pid(int64_t{7}), "c1", inWeek312).BlobName, "visitTest2_c1_312"},
      {forms::VisitCity::AppendBlobName({7, "c1", inWeek312}), "visitTest2_c1_312"},
      {forms::ConsumeCityVisits::AppendBlobNameCurrent({"c1", 0, 0, inWeek312}), "visitTest2_c1_312"},
      {forms::ConsumeCityVisits::AppendBlobNamePrev({"c1", 0, 0, inWeek312}), "visitTest2_c1_311"}};
  for (const auto& [is, expected] : cases) EXPECT_EQ(is, expected);
  EXPECT_EQ(forms::EndpointResultParser::GetValueOrDefault(reply, "a"), base::Value(1));
  EXPECT_TRUE(forms::EndpointResultParser::GetValueOrDefault(reply, "b").isNull());
  ModifyCityAction action;
  forms::SetCoord(action, {4, -2});
  EXPECT_EQ(action.Coord(), TileCoordinates(4, -2));
  EXPECT_FALSE(forms::ModifyCity::Validate({}, {}, action.Coord(), action.Data.get()));
}

TEST(ActionForms, TellWhatIsLost) {
  using forms::ProgressLossInfo;
  base::OrderedMap<TransactionPtr, TransactionResultPtr> results;
  EXPECT_EQ(ProgressLossInfo::FromTransactionResults(results).Severity, ProgressLossInfo::None.Severity);
  results.set(std::make_shared<SetBlobFlag>("intro", 1), std::make_shared<TransactionResult>(UnrecoverableError));
  EXPECT_EQ(ProgressLossInfo::FromTransactionResults(results).Severity, ProgressLossSeverity::Major);
}

TEST(ActionForms, ShowAChangeOfABalanceAsAnEvent) {
  CurrencyChangeEvent change;
  change.Currency = "gold";
  change.FreeBefore = 10;
  change.FreeAfter = 4;
  change.PaidBefore = 5;
  change.PaidAfter = 2;
  const sdk::track::GameEconomyAction event = forms::CurrencyChangeEventUtils::AsEvent(change);
  EXPECT_EQ(event.Amount, -9);
  EXPECT_EQ(event.CurrencyFlow, "mixed");
  EXPECT_EQ(event.PaidAmountIfMixedSpend, -3);
  EXPECT_EQ(event.TotalEndingBalance, 6);
}

}  // namespace
