#include "base/data/hash.h"
#include "game/data/wire/generated_serializer.h"
#include "game/transactions/actions/accept_terms_of_service.h"
#include "game/transactions/actions/collect_bank.h"
#include "game/transactions/actions/increment_session_count.h"
#include "game/transactions/actions/modify_city.h"
#include "game/transactions/actions/registry.h"
#include "game/transactions/actions/upgrade_caps.h"

namespace game {
namespace {

std::string bytesOf(const Transaction& action) { return base::hex(GeneratedSerializer::Serialize(action)); }

TEST(Wire, ActionsKeepTheirBytes) {
  registerActions();
  EXPECT_EQ(bytesOf(AcceptTermsOfService()), "e21b00");
  UpgradeCaps caps("c1");
  caps.ChecksumAtBeginning = 5;
  caps.ChecksumAtEnd = 300;
  EXPECT_EQ(bytesOf(caps),
            "ca1d040a0263311005"
            "18ac02");
  IncrementSessionCount session;
  session.DeviceId = 1;
  EXPECT_EQ(bytesOf(session), "b21907ca1a000a001802");
}

TEST(Wire, ActionsAndResultsComeBackWhole) {
  registerActions();
  const auto tile = std::make_shared<TileData>("BuildingShop_0", 5);
  tile->PaletteId = "";
  tile->Bonus = true;
  const ModifyCity sent("0", {{3, -4, tile}});
  const auto action = GeneratedSerializer::Deserialize<Transaction>(GeneratedSerializer::Serialize(sent));
  const auto* modify = dynamic_cast<const ModifyCity*>(action.get());
  ASSERT_TRUE(modify);
  EXPECT_EQ(modify->CityId, "0");
  EXPECT_EQ(modify->Actions.at(0).Z, -4);
  EXPECT_EQ(modify->Actions[0].Data->Id, "BuildingShop_0");
  EXPECT_EQ(modify->Actions[0].Data->PaletteId, "") << "empty and absent differ";
  EXPECT_FALSE(modify->Actions[0].Data->Bonus);

  CollectBankResult paid(TransactionResultType::Success);
  paid.CurrencyChangeEvents.resize(1);
  paid.CurrencyChangeEvents[0].FreeAfter = 7;
  const auto result = GeneratedSerializer::Deserialize<TransactionResult>(GeneratedSerializer::Serialize(paid));
  const auto* same = dynamic_cast<const CollectBankResult*>(result.get());
  ASSERT_TRUE(same);
  EXPECT_EQ(same->CurrencyChangeEvents.at(0).FreeAfter, 7);
}

}  // namespace
}  // namespace game
