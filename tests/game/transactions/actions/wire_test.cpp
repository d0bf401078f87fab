/*
 * Pins down two forms in which actions leave the program: the bytes of the wire format and the
 * text for the log. Actions are serialised through their base type once RegisterActions has run,
 * and are then compared with fixed hex text or read back and compared by field. The expected
 * values are literals, so a changed field number, type or spelling fails here before it can upset
 * stored or sent data.
 */
#include "base/data/hash.h"
#include "game/data/wire/generated_serializer.h"
#include "game/transactions/actions/accept_terms_of_service.h"
#include "game/transactions/actions/acknowledge_visit.h"
#include "game/transactions/actions/app_rating.h"
#include "game/transactions/actions/change_player_name.h"
#include "game/transactions/actions/cheat_grants.h"
#include "game/transactions/actions/cheat_progress.h"
#include "game/transactions/actions/collect_bank.h"
#include "game/transactions/actions/collect_critter.h"
#include "game/transactions/actions/complete_project.h"
#include "game/transactions/actions/ensure_ftue_flags_set.h"
#include "game/transactions/actions/execute_citizen_action.h"
#include "game/transactions/actions/increment_session_count.h"
#include "game/transactions/actions/merge_tiles.h"
#include "game/transactions/actions/modify_city.h"
#include "game/transactions/actions/new_player.h"
#include "game/transactions/actions/paint_building.h"
#include "game/transactions/actions/registry.h"
#include "game/transactions/actions/train_citizen.h"
#include "game/transactions/actions/unlock_land_subdivision.h"
#include "game/transactions/actions/upgrade_caps.h"
#include "game/transactions/actions/visit_city.h"

namespace game {
namespace {

// The parameter is the base type, so the serialiser has to write which concrete action it holds. A
// reader that asks for a Transaction depends on that.
std::string bytesOf(const Transaction& action) { return base::hex(GeneratedSerializer::Serialize(action)); }

TEST(Wire, ActionsKeepTheirBytes) {
  // The concrete types must be registered before the first serialisation. Both wire tests do this
  // themselves, so either can run alone.
  RegisterActions();
  EXPECT_EQ(bytesOf(AcceptTermsOfService()), "e21b00");
  UpgradeCaps caps("c1");
  caps.ChecksumAtBeginning = 5;
  // 300 does not fit into one byte while 5 does, so a short and a longer number are both covered.
  caps.ChecksumAtEnd = 300;
  EXPECT_EQ(bytesOf(caps),
            "ca1d040a0263311005"
            "18ac02");
  IncrementSessionCount session;
  session.DeviceId = 1;
  EXPECT_EQ(bytesOf(session), "b21907ca1a000a001802");
  EXPECT_EQ(bytesOf(ChangePlayerName("Ann", "")), "8219071a03416e6e2200")
      << "the server must see the empty text as well";
}

TEST(Wire, ActionsAndResultsComeBackWhole) {
  RegisterActions();
  const auto tile = std::make_shared<TileData>("BuildingShop_0", 5);
  tile->PaletteId = "";
  // Bonus is set although it does not travel. A true value is needed to show this, because the
  // tile that is read back must have false.
  tile->Bonus = true;
  const ModifyCity original("0", {{3, -4, tile}});
  // Reading by the base type leaves the choice of class to the bytes, and the cast then proves
  // that a ModifyCity has come back.
  const auto action = GeneratedSerializer::Deserialize<Transaction>(GeneratedSerializer::Serialize(original));
  const auto* modify = dynamic_cast<const ModifyCity*>(action.get());
  ASSERT_TRUE(modify);
  EXPECT_EQ(modify->CityId, "0");
  EXPECT_EQ(modify->Actions.at(0).Z, -4);
  EXPECT_EQ(modify->Actions[0].Data->Id, "BuildingShop_0");
  EXPECT_EQ(modify->Actions[0].Data->PaletteId, "") << "an empty text is not the same as none";
  EXPECT_FALSE(modify->Actions[0].Data->Bonus);

  CollectBankResult paid(TransactionResultType::Success);
  // The event sits in a list inside a derived result, so nesting is covered as well. The value 7
  // could not appear by itself if the field were lost.
  paid.CurrencyChangeEvents.resize(1);
  paid.CurrencyChangeEvents[0].FreeAfter = 7;
  const auto result = GeneratedSerializer::Deserialize<TransactionResult>(GeneratedSerializer::Serialize(paid));
  const auto* bankResult = dynamic_cast<const CollectBankResult*>(result.get());
  ASSERT_TRUE(bankResult);
  EXPECT_EQ(bankResult->CurrencyChangeEvents.at(0).FreeAfter, 7);
}

// Every run writes its action to the log, so an action without a valid text would stop the game.
TEST(Texts, ActionsKeepTheirTextInTheLog) {
  const auto time = base::OffsetDate::utc(base::Date::of(2024, 5, 6, 12));
  // The pair owns its text, because the action that printed it is a temporary. Some rows hold
  // awkward values: an absent palette prints as nothing, a TrainCitizen without data as a question
  // mark, and bools as True or False.
  const std::pair<std::string, const char*> cases[] = {
      {MergeTiles("0", "home", {1, 2}).ToString(), "MergeTiles(0, home, 2)"},
      {PaintBuilding("0", 1, -2, std::nullopt).ToString(), "PaintBuilding(0, 1, -2, )"},
      {UnlockLandSubdivision("0", "hill").ToString(), "UnlockLandSubdivison(0,hill)"},
      {NewPlayer(true).ToString(), "NewPlayer(True)"},
      {ExecuteCitizenAction("walk", 3, 9, time).ToString(), "ExecuteCitizenAction(3,walk)"},
      {TrainCitizen().ToString(), "TrainCitizen(?)"},
      {CollectCritter("0", 1, 2, "fox", false).ToString(), "CollectCritter(0, 1, 2, fox False)"},
      {EnsureFTUEFlagsSet().ToString(), "EnsureFTUEFlagsSet()"},
      {AppRating("Android", "1.0", time).ToString(), "AppRating(Android, 1.0, 2024-05-06T12:00:00.0000000+00:00)"},
      {CompleteProject("parks", "a", time).ToString(), "CompleteProject(parks,a)"},
      {VisitCity(7, "0", time).ToString(), "VisitCity(7, 0)"},
      {AcknowledgeVisit("0", TileCoordinates(1, 2), 42).ToString(), "AcknowledgeVisit(0, 1,2, 42)"},
      {CheatGrantStorageItem("statue", 2).ToString(), "CheatGrantStorageItem(statue 2)"},
      {CheatResetFTUEs("", true).ToString(), "CheatResetFTUEs(, True)"},
      {CheatSetTimestampCheckingMode(TimestampCheckingMode::DisableAll).ToString(),
       "CheatSetTimestampCheckingMode(DisableAll)"},
      {MergeTilesResult(TransactionResultType::UnknownCity, "x").ToString(),
       "MergeTilesResult(TransactionResultType.UnknownCity, Message: x)"},
  };
  for (const auto& [text, expected] : cases) EXPECT_EQ(text, expected);
}

}  // namespace
}  // namespace game
