/*
 * Exercises the actions that depend on something besides the player's blob: a name filter,
 * purchases, chests, tracking and shared saves. The tests steer the outside world through the
 * town's services, then check result codes, balances and what was logged or tracked. Most go
 * through the town's own run helpers. Where the moment between fetching and processing matters, or
 * a server context is needed, a test builds the operation itself and calls the steps in that
 * order.
 */
#include <gmock/gmock-matchers.h>

#include "game/transactions/actions/buy_inventory_item.h"
#include "game/transactions/actions/change_player_name.h"
#include "game/transactions/actions/cheat_grants.h"
#include "game/transactions/actions/cheat_saves.h"
#include "game/transactions/actions/chest_claim.h"
#include "game/transactions/actions/collect_bank.h"
#include "game/transactions/actions/credit.h"
#include "game/transactions/actions/grant_purchased_goods.h"
#include "game/transactions/actions/shared_blob_list.h"
#include "tests/game/transactions/actions/action_town.h"

namespace game {
namespace {

using enum TransactionResultType;

TEST(ChangePlayerName, AsksTheFilterAndTheForbiddenWords) {
  ActionTown town([](ContentMaker& content) { content.addSetting("BlacklistedPlayerNames", "admin, mayor"); });
  // The optional stands for the filter's answer: clean, profane, or none at all. The helper joins
  // result name and message, so a success without a message ends in a space.
  const auto rename = [&](const char* name, std::optional<bool> profane) {
    town.services.profane = profane;
    ChangePlayerName change(name, "en");
    const auto result = town.run(change);
    return base::nameOf(result->ResultType) + " " + result->Message.value_or("");
  };
  EXPECT_EQ(rename("Anna", false), "Success ");
  EXPECT_EQ(rename("Rude", true), "NameContainsProfanity PlayerName");
  // The filter lets this name pass, so the refusal comes from the word list alone. Case, spaces
  // and line breaks must not hide a word: "The A d\nMin" reads as "theadmin", which contains
  // "admin".
  EXPECT_EQ(rename("The A d\nMin", false), "NameContainsBlacklistedText PlayerName admin");
  EXPECT_EQ(rename("Berta", std::nullopt), "Success ")
      << "without an answer from the filter, the device must accept the name";
  EXPECT_EQ(town.blob.PlayerName.Value(), "Berta");
}

// A slow filter must delay neither other actions nor the screen, so it is asked before the action runs.
TEST(ChangePlayerName, KnowsTheFiltersAnswerWhenItRuns) {
  ActionTown town;
  ChangePlayerName change("Anna", "en");
  // The town's run helper is not used here, because the test has to step in between fetching and
  // processing. It therefore prepares the load state and the checksum itself.
  town.blob.LoadState.SetValue(BlobLoadState::LoadedExisting);
  change.ChecksumAtBeginning = town.blob.ComputeChecksum();
  OperationLog log;
  OperationContext operation(log, town.context, town.blob);
  const auto fetched = ActionTown::fetch(change, operation);
  fetched.value();
  // The answer is turned round after the fetch has finished. If processing asked the filter again,
  // it would hear "profane" and fail, so success shows that it uses the earlier answer.
  town.services.profane = true;
  const auto task = change.ProcessAsync(operation);
  EXPECT_TRUE(task.value()->IsSuccess());
}

TEST(GrantPurchasedGoods, GrantsEachPurchaseOnce) {
  ActionTown town([](ContentMaker& content) {
    content.add<ProtoInventoryItem>("gold");
    auto& chest = content.add<ProtoChestLootTable>("chest_starter");
    chest.FixedDrops.resize(1);
    chest.FixedDrops[0].ItemName = "gold";
    chest.FixedDrops[0].Amount = 50;
    auto& product = content.add<ProtoInAppPurchase>("starter");
    product.ProductCode = "pack1";
    product.ChestGrantId = "chest_starter";
    product.Type = ProtoIapType::StarterPack;
    auto& always = content.add<ProtoInAppPurchase>("always");
    always.ProductCode = "pack2";
    always.ChestGrantId = "chest_starter";
    // The history keeps only two entries, which the loop over p4 to p6 below goes beyond.
    content.addSetting("maxPurchaseHistoryLogs", "2");
  });
  EXPECT_EQ(town.code(GrantPurchasedGoods("p1", "pack1", "play", kNoon)), Success);
  EXPECT_EQ(town.blob.PurchaseHistory[0], "[p1 (05/06/2024 12:00:00 +00:00)]: gold-50");
  EXPECT_EQ(town.blob.GrantedChests.Items(), std::vector<base::OptText>{"chest_starter"});
  // A repeated p1 also meets the starter pack rule, yet must be reported as already granted, so
  // the purchase id is checked first. The new id p2 gets past that check and is stopped by the
  // starter pack rule.
  EXPECT_EQ(town.code(GrantPurchasedGoods("p1", "pack1", "play", kNoon)), GoodsAlreadyGranted);
  EXPECT_EQ(town.code(GrantPurchasedGoods("p2", "pack1", "play", kNoon)), StarterPackAlreadyPurchased);
  EXPECT_EQ(town.code(GrantPurchasedGoods("p3", "pack9", "play", kNoon)), InvalidProtoData);
  EXPECT_FALSE(GrantPurchasedGoods::IsGranted(town.blob, "p")) << "only a part of another id";
  // The returned 5 is the whole balance, which shows that the chest from p1 is still unopened at
  // this point.
  EXPECT_EQ(town.blob.AddInventoryAmount("gold", 5, false), 5) << "this item has no limit";
  // Each id is repeated at once, while the limit of two forces older entries out. The newest entry
  // must therefore be among those that are kept.
  for (const char* id : {"p4", "p5", "p6"}) {
    EXPECT_EQ(town.code(GrantPurchasedGoods(id, "pack2", "play", kNoon)), Success);
    EXPECT_EQ(town.code(GrantPurchasedGoods(id, "pack2", "play", kNoon)), GoodsAlreadyGranted) << "the list is full";
  }
  // p4 opens the chest of p1, p5 that of p4 and p6 that of p5, which makes three chests of 50.
  // With the 5 added by hand that is 155, and the chest of p6 still waits.
  EXPECT_EQ(town.blob.GetInventoryAmount("gold"), 5 + 3 * 50) << "each purchase opens the chest before it";

  // The code is what follows the last dot; an id without a dot is returned unchanged.
  EXPECT_EQ(GrantPurchasedGoods::ProductIdToProductCode("com.maker.city.pack1"), "pack1");
  EXPECT_EQ(GrantPurchasedGoods::ProductIdToProductCode("pack1"), "pack1");
}

TEST(ChestClaim, OpensWhatWasGranted) {
  ActionTown town([](ContentMaker& content) {
    for (const char* id : {"gold", "paint"}) {
      auto& item = content.add<ProtoInventoryItem>(id);
      // The string_view makes this compare the text; two plain pointers would be compared by
      // address.
      item.Cost = id == std::string_view("gold") ? 0 : 2;
      item.MaxInventoryCount = 100;
    }
    const auto chest = [&](const char* id, ChestType type) -> ProtoChestLootTable& {
      auto& table = content.add<ProtoChestLootTable>(id);
      table.ChestType = type;
      return table;
    };
    // Both tables are added before the loop body runs, so the first reference has to stay valid
    // while the second table is added.
    for (auto* table : {&chest("bought", ChestType::IAP), &chest("gift", ChestType::InboxMessage)}) {
      table->FixedDrops.resize(1);
      table->FixedDrops[0].ItemName = "gold";
      table->FixedDrops[0].Amount = 5;
    }
    // This chest has no drops, so claiming it further down gives BadLootTableRoll.
    chest("empty", ChestType::InboxMessage);
    content.addSetting("HardCostCurrency", "gold");
  });
  EXPECT_EQ(town.code(ChestClaim("gift", kNoon)), ChestValidationFailed) << "the player does not have this chest";
  EXPECT_EQ(town.code(ChestClaim("none", kNoon)), UnknownProtoDataID);
  for (const char* id : {"gift", "bought", "empty"}) town.blob.GrantedChests.Add(id);
  EXPECT_EQ(town.code(ChestClaim("gift", kNoon)), Success);
  // Both chests hold 5 gold, but only the one of type IAP counts as paid. After the two claims the
  // player has 10 gold, 5 of it paid.
  EXPECT_EQ(town.blob.GetPaidInventoryAmount("gold"), 0);
  EXPECT_EQ(town.code(ChestClaim("bought", kNoon)), Success);
  EXPECT_EQ(town.blob.GetPaidInventoryAmount("gold"), 5);
  EXPECT_EQ(town.code(ChestClaim("empty", kNoon)), BadLootTableRoll);
  // Successful claims take their chest off the list; the failed roll leaves "empty" on it.
  EXPECT_EQ(town.blob.GrantedChests.Items(), std::vector<base::OptText>{"empty"});

  EXPECT_EQ(town.code(BuyInventoryItem("none", 1)), UnknownProtoDataID);
  EXPECT_EQ(town.code(BuyInventoryItem("gold", 1)), InvalidProtoData) << "what has no price is not for sale";
  EXPECT_EQ(town.code(BuyInventoryItem("paint", 0)), InvalidQuantity);
  // Six paints cost 12 gold and the player has 10. In the next line the price would exceed a
  // 32-bit int, and it must be refused rather than wrap round to a negative amount that looks
  // affordable.
  EXPECT_EQ(town.code(BuyInventoryItem("paint", 6)), NotEnoughCurrency);
  EXPECT_EQ(town.code(BuyInventoryItem("paint", 2147483647)), NotEnoughCurrency);
  EXPECT_EQ(town.code(BuyInventoryItem("paint", 3)), Success);
  EXPECT_EQ(town.blob.GetInventoryAmount("gold"), 4);
  // The price was 3 * 2 = 6 gold, of which at most 5 can have been paid gold. Still, all three
  // paints count as paid.
  EXPECT_EQ(town.blob.GetPaidInventoryAmount("paint"), 3) << "the purchase was paid for with paid currency";
  EXPECT_EQ(town.code(BuyInventoryItem("paint", 2)), Success) << "the player can spend the last gold";
  EXPECT_EQ(town.blob.GetInventoryAmount("gold"), 0);
  // 120 is above the limit of 100. Adding 5 must neither raise it to 125 nor cut it down to 100.
  town.blob.SetInventoryAmount("gold", 120);
  EXPECT_EQ(town.blob.AddInventoryAmount("gold", 5, false), 120) << "what the player has above the limit stays";
}

TEST(Actions, ReportBalancesOnceTheServerHasConfirmed) {
  ActionTown town;
  Credit credited;
  credited.before = 300;
  credited.after = 350;
  CollectBankResult confirmed;
  confirmed.CurrencyChangeEvents.emplace_back("Coin", credited, "game_grant", "session_start", std::nullopt);
  CollectBank collect("0", kNoon);
  OperationLog log;
  OperationContext operation(log, town.context, town.blob);
  // The confirmed result is built by hand and passed in directly, so the action itself never runs.
  // The amount tracked is the difference, 350 - 300 = 50, while the balance afterwards is sent as
  // text.
  collect.HandleServerResultAsync(operation, confirmed).value();
  ASSERT_EQ(town.services.tracked.size(), 1u);
  EXPECT_EQ(town.services.tracked[0]["amount1"], base::Value(50));
  EXPECT_EQ(town.services.tracked[0]["genus"], base::Value("350"));
  EXPECT_EQ(town.services.tracked[0]["class"], base::Value());
  // The change event is still in the result and only the code is now a failure, so the tracked
  // count has to stay at 1.
  confirmed.ResultType = UnknownCity;
  collect.HandleServerResultAsync(operation, confirmed).value();
  EXPECT_EQ(town.services.tracked.size(), 1u);
}

TEST(Cheats, NeedPermission) {
  ActionTown town;
  CheatInventoryItem cheat("Coin", 1000);
  const auto task = [&] {
    OperationLog log;
    OperationContext operation(log, town.context, town.blob);
    return cheat.ProcessAsync(operation);
  }();
  // The refusal arrives as an exception from value(), not as a returned result, so a normal return
  // counts as a failure.
  try {
    task.value();
    ADD_FAILURE() << "the device must refuse the action";
  } catch (const TransactionResultException& refusal) {
    EXPECT_EQ(refusal.ResultType, CheatsNotAllowed);
  }
  EXPECT_EQ(town.coins(), 300);
}

TEST(Cheats, RemoveASharedSaveFromTheListEvenIfItsFileRemains) {
  ActionTown town;
  // Makes the deletion of the file fail, which the log message at the end confirms.
  town.services.broken = true;
  // Built by hand because this cheat is to run as the server, with cheats allowed; the remaining
  // entries borrow the town's own objects.
  const TransactionContext server{{.ClientServer = ClientServerType::Server,
                                   .AppId = "city",
                                   .PrimaryPid = &town.player,
                                   .DeviceId = &town.device,
                                   .ProtoDB = &town.db,
                                   .Patcher = nullptr,
                                   .ExpressionContext = &town.expressions,
                                   .ServiceLocator = &town.services,
                                   .AllowCheats = true}};
  OperationLog log;
  OperationContext operation(log, server);
  CheatDeleteSharedBlob deletion("old town");
  // The fetch has to come before the list is requested, since GetRegularBlobOrThrow throws if the
  // operation does not hold that blob.
  ActionTown::fetch(deletion, operation).value();
  auto& list = operation.BlobContext().GetRegularBlobOrThrow<SharedBlobListBlob>(SharedBlobHelpers::ListBlobId());
  // Filled after the fetch, so the list holds exactly these two names: the one to delete and one
  // that must stay.
  list.Contents.Blobs = {{deletion.BlobName}, {"other"}};
  // The action succeeds although the file could not be deleted. The name leaves the list, and the
  // failure appears only in the log.
  EXPECT_TRUE(deletion.ProcessAsync(operation).value()->IsSuccess());
  EXPECT_EQ(list.Contents.ToString(), "other");
  EXPECT_THAT(log.TextSince(0),
              testing::HasSubstr("Failed to delete shared blob: " + deletion.BlobName + ", The disk is gone."));
}

}  // namespace
}  // namespace game
