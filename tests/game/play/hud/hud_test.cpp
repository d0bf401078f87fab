/*
 * Plays a whole city and watches its counters, dialogs, panels and floating icons frame by frame.
 * Two numbers matter in many of the tests: the amount in the player's save and the amount the
 * board shows, which may lag behind while icons are in the air. The fixture's helpers change the
 * save or the city as play would, then frames are run until the screen has caught up. Waiting
 * loops have an upper limit of frames, so that something that never happens fails the test instead
 * of hanging it.
 */
#include <set>

#include <gmock/gmock-matchers.h>

#include "engine/device/screen.h"
#include "engine/draw/camera.h"
#include "engine/scene/layers.h"
#include "engine/scene/safely.h"
#include "engine/scene/world.h"
#include "engine/ui/card.h"
#include "engine/ui/label.h"
#include "engine/ui/opacity_group.h"
#include "engine/ui/picture.h"
#include "game/city/agents/city_sim.h"
#include "game/city/board/gameboard_model.h"
#include "game/city/land/land_subdivision_system.h"
#include "game/city/planning/build_mode_model.h"
#include "game/data/definitions/proto_database.h"
#include "game/data/progress/buff_helper.h"
#include "game/data/records/daily_task.h"
#include "game/data/records/project.h"
#include "game/data/records/quest.h"
#include "game/data/records/setting.h"
#include "game/input/input_system.h"
#include "game/performance/frame_rate.h"
#include "game/play/hud/coin_wallet.h"
#include "game/play/hud/collect_score.h"
#include "game/play/hud/hold_ring.h"
#include "game/play/hud/hud_panels.h"
#include "game/play/hud/hud_root.h"
#include "game/play/hud/hud_screens.h"
#include "game/play/hud/hud_tween.h"
#include "game/play/hud/tool_shake.h"
#include "game/play/tools/tool_screens.h"
#include "game/shell/city_covered.h"
#include "game/shell/local_player_info.h"
#include "game/shell/short_number.h"
#include "game/shell/translate.h"
#include "game/transactions/actions/set_blob_flag.h"
#include "game/transactions/processor/client_transaction_processor.h"
#include "game/ui/context/free_room.h"
#include "game/ui/context/ui_context.h"
#include "game/ui/motion/arrival.h"
#include "game/ui/pickups/doober_worker.h"
#include "game/ui/pickups/flag_disabler.h"
#include "game/ui/pickups/flyoff.h"
#include "game/ui/screens/full_purse.h"
#include "game/ui/screens/modal_controller.h"
#include "game/ui/screens/out_of_currency.h"
#include "game/ui/screens/settings.h"
#include "game/ui/screens/to_do_list.h"
#include "game/ui/widgets/basic_button.h"
#include "game/ui/widgets/tooltip.h"
#include "game/view/camera/gameboard_camera_system.h"
#include "tests/kit/changed_save.h"
#include "tests/kit/editable.h"
#include "tests/kit/scene/fingers.h"
#include "tests/kit/screens/empty_screen.h"
#include "tests/kit/screens/played_city.h"

namespace game {
namespace {

struct Hud : testing::Test {
  kit::PlayedCity city;
  // This is the amount on the board, which the counter shows. The amount in the save is
  // `Blob.Inventory`, and tests change the two separately on purpose.
  const Observable<int32_t>& coins = city.root->GameboardModel->GetInventoryObservable("Coin");
  engine::SceneObject& flyingIcons = *city.root->UIContext->DooberRoot;

  // Pays as an action does, while the counters wait for the icons.
  std::shared_ptr<DooberWorker> flyCoins(int32_t amount, std::function<void()> onDone) {
    auto run = std::make_shared<DooberWorker>(*city.root->Systems, DooberWorker::Winnings{{"Coin", amount}});
    run->Run([&](const std::string&) { return city.find("HUD"); }, {}, std::move(onDone));
    // The save gets the whole sum at once, after the worker has started. The board's amount stays
    // where it was and rises as the icons land.
    auto& save = city.root->LocalPlayerInfo->Blob.Inventory;
    save.Set("Coin", save["Coin"] + amount);
    return run;
  }
  void moveIn(int32_t people) {
    CityData& town = *city.root->GameboardModel->City();
    // All the people go into the first tile of the city. Accepting the save afterwards makes them
    // count for rewards, unlike a value set on the board's `Population` alone.
    ChangeTile(town, town.TileDict.begin()->first, [&](TileData& home) { home.Population = people; });
    kit::acceptSave(*city.root->TransactionProcessor);
  }
  // Comes back after five hours in which the city earned `anHour` an hour.
  void returnWithEarnings(const char* currency, int32_t anHour) {
    city.root->LocalPlayerInfo->Blob.Flags.Set("offlinecollect", 1);
    CityData& town = *city.root->GameboardModel->City();
    town.AverageCurrencyPerHour.Set(currency, anHour);
    // Five hours back, so the amount due is five times the hourly rate: 10 gives 50, 247 gives
    // 1,235. Banking comes last, since it needs both the rate and this time.
    town.LastBankTime.SetValue(base::offsetNow().plusSeconds(-5 * 3600));
    kit::acceptSave(*city.root->TransactionProcessor);
    city.root->GameboardModel->BankGoldOffline();
  }
};

TEST_F(Hud, ARewardArrivesIconByIconAndEndsAtWhatTheSaveHolds) {
  const int32_t before = coins.Value();
  bool isDone = false;
  flyCoins(1000, [&] {
    isDone = true;
    // The callback must not run before the last coin is counted, so the sum is compared inside it.
    EXPECT_EQ(coins.Value(), before + 1000);
  });
  EXPECT_EQ(coins.Value(), before);
  size_t maxIcons = 0;
  for (int frame = 0; frame < 400 && !isDone; ++frame) {
    // The counter may stand still from one frame to the next but never fall.
    const int32_t last = coins.Value();
    city.stage.frame();
    maxIcons = std::max(maxIcons, flyingIcons.children().size());
    EXPECT_GE(coins.Value(), last);
    // One icon is destroyed on its way. Its coins must still arrive, or the sum in the callback
    // would be too low and the worker might wait for it forever.
    if (frame == 40) engine::destroy(engine::Ref<engine::SceneObject>(flyingIcons.children().front()));  // one is lost
  }
  EXPECT_TRUE(isDone);
  EXPECT_GT(maxIcons, 5u);
  city.stage.frames(2);
  EXPECT_EQ(coins.Value(), city.root->LocalPlayerInfo->Blob.GetInventoryAmount("Coin"));

  // Three coins are too few for a swarm: a single icon carries them.
  flyCoins(3, {});
  city.stage.frame();
  EXPECT_EQ(flyingIcons.children().size(), 1u);
}

TEST_F(Hud, NoIconFliesAcrossADialog) {
  const int32_t before = coins.Value();
  bool isDone = false;
  flyCoins(1000, [&] { isDone = true; });
  // After this time some icons are in the air and others have yet to start, so both kinds meet the
  // dialog.
  city.stage.frames(60);
  ASSERT_FALSE(flyingIcons.children().empty());
  // Covers the city as a dialog does, without opening one.
  base::Hold dialog = CityCoverHolds().take();
  for (int i = 0; i < 60; ++i) {
    city.stage.frame();
    EXPECT_TRUE(flyingIcons.children().empty());
  }
  EXPECT_GT(coins.Value(), before) << "those in the air have landed";
  EXPECT_FALSE(isDone) << "the others wait";
  dialog.release();
  city.stage.frames(200);
  EXPECT_TRUE(isDone);
  EXPECT_EQ(coins.Value(), before + 1000);
}

// As many icons fly to the neighbours' wish, too.
TEST_F(Hud, AWantedRewardIsCountedOnce) {
  // Makes the neighbours wish for coins. If several wishes do, the last one stays; if none does,
  // the assertion below stops the test before it can pass for no reason.
  for (const ProtoDynamicQuest& wish : city.root->ProtoDB->GetDataByType<ProtoDynamicQuest>())
    if (wish.goal1 && wish.goal1->item == "Coin") city.root->GameboardModel->DynamicQuestId.SetValue(wish.id);
  ASSERT_GT(GetDynamicQuestItemCap(*city.root->Systems, "Coin"), 0);
  const int32_t before = coins.Value();
  // The highest value is kept, because coins that were counted twice for a moment could be
  // corrected again before the end.
  int32_t highest = 0;
  flyCoins(100, {});
  for (int frame = 0; frame < 400; ++frame) city.stage.frame(), highest = std::max(highest, coins.Value());
  EXPECT_EQ(highest, before + 100);
}

TEST_F(Hud, WhatTheCityEarnsMeanwhileIsNotTakenBackWhenAGiftHasLanded) {
  CityEarnings& earnings = city.root->CitySim->Earnings;
  // Watches every change during the test, including several within one frame, which a comparison
  // once per frame would miss.
  const auto followed = coins.ChangedValue.on([](const auto& change) { EXPECT_GE(change.NewValue, change.OldValue); });
  const int32_t before = coins.Value();
  int32_t earned = 0;
  bool isDone = false;
  flyCoins(100, [&] { isDone = true; });
  // The save is accepted while the icons are still flying. That must not pull the counter to
  // another value.
  kit::acceptSave(*city.root->TransactionProcessor);
  for (int frame = 0; frame < 300 && !isDone; ++frame) {
    // The city earns 14 more at frames 0, 50, 100 and so on, until the gift has landed.
    if (frame % 50 == 0) earnings.Grant(CityEarnings::CollectReason::NORMAL, "Coin", 14), earned += 14;
    city.stage.frame();
  }
  ASSERT_TRUE(isDone);
  city.stage.frame();
  EXPECT_GE(coins.Value(), before + 100 + earned);
}

TEST_F(Hud, ALargeRewardFliesAsALimitedNumberOfIcons) {
  // More than eleven thousand units in four currencies. The icons in the air must stay below 80
  // all the same, so each has to stand for many units.
  const DooberWorker::Winnings night{{"Coin", 9000}, {"EPYellow", 700}, {"EPGreen", 700}, {"EPPink", 700}};
  std::make_shared<DooberWorker>(*city.root->Systems, night)
      ->Run([&](const std::string&) { return city.find("HUD"); }, {}, {});
  size_t maxIcons = 0;
  for (int frame = 0; frame < 120; ++frame) {
    city.stage.frame();
    maxIcons = std::max(maxIcons, flyingIcons.children().size());
  }
  EXPECT_LT(maxIcons, 80u);
}

// While they fly the house earns again, and its bubble goes. A canvas may contain objects on any layer.
TEST_F(Hud, CoinsLeaveFromWhereTheirBubbleWas) {
  engine::SceneObject& bubble = engine::makeObject("Bubble", city.find("HUD"));
  bubble.setLayers(0);
  // Far from the middle of the counters, so that icons starting at a default place would be more
  // than 200 away and be noticed.
  const glm::vec3 corner = bubble.transform().position() + glm::vec3(300, 500, 0);
  bubble.transform().setPosition(corner);
  const engine::Ref<engine::SceneObject> from(bubble);
  std::make_shared<DooberWorker>(*city.root->Systems, DooberWorker::Winnings{{"Coin", 1000}})
      ->Run([from](const std::string&) { return from.get(); }, {}, {});
  std::set<const engine::SceneObject*> seenIcons;
  for (int frame = 0; frame < 60; ++frame) {
    // The source vanishes after a few frames, while more icons are still to start. From then on
    // the reference gives null, and the worker has to remember the place.
    if (frame == 5) engine::destroy(from);
    city.stage.frame();
    for (const engine::SceneObject* icon : flyingIcons.children()) {
      // Each icon is measured in the first frame it is seen, before it has flown far. Later frames
      // skip it.
      if (!seenIcons.insert(icon).second) continue;
      EXPECT_LT(glm::distance(icon->transform().position(), corner), 200) << frame;
    }
  }
  // Without enough icons the distance check above would prove little.
  EXPECT_GT(seenIcons.size(), 10u);
}

TEST_F(Hud, AFaultInAScreenDoesNotUndoAnAction) {
  auto& flags = city.root->LocalPlayerInfo->Blob.Flags;
  // Follows the save like any screen, and fails.
  const base::Subscription screen =
      flags.CollectionModified.on(engine::safely([] { throw base::NoObject("the label has another name"); }));
  const auto result = city.root->TransactionProcessor->CommitAsync(std::make_shared<SetBlobFlag>("seen", 3)).value();
  EXPECT_TRUE(result->IsSuccess()) << result->ToString();
  EXPECT_EQ(flags["seen"], 3);
  // One report, and it names the source file in which the error was thrown.
  EXPECT_THAT(city.faults, testing::ElementsAre(testing::HasSubstr("hud_test.cpp:")));
  city.faults.clear();
}

// During a lesson the dialog that usually pays it can't open.
TEST_F(Hud, OfflineEarningsArePaidDuringALesson) {
  // The lesson occupies the outer list of screens, so the earnings have to reach the save without
  // a dialog: 5 hours at 10 make 50.
  ToDoList::OuterInstance().Add(std::make_shared<kit::EmptyScreen>("FTUE"));
  returnWithEarnings("Rep", 10);
  city.stage.frames(300);
  EXPECT_EQ(city.root->LocalPlayerInfo->Blob.Inventory["Rep"], 50);
}

// If nothing fits, no chest of gold is offered; the player is told how much it was.
TEST_F(Hud, OfflineEarningsOfferNoChestIfThePurseIsFull) {
  PlayerBlob& blob = city.root->LocalPlayerInfo->Blob;
  blob.CompletedQuest.SetValue(base::OptText("Quest004"));  // from then on no taps are needed
  // The purse is filled to its limit, so not one of the 1,235 coins fits.
  blob.Inventory.Set("Coin", BuffHelper::GetMaxGold(*city.root->ProtoDB, blob));
  returnWithEarnings("Coin", 247);
  for (int frame = 0; frame < 600 && !ToDoList::Busy(); ++frame) city.stage.frame();
  ASSERT_EQ(city.top(), "CollectDialog");
  EXPECT_FALSE(HUDTween::Showing("BuildButton")) << "it would be in the dialog's way";
  const engine::SceneObject* chest = city.find("Chest");
  EXPECT_FALSE(chest->active());
  const std::string text = chest->parent()->parent()->find("Body")->get<engine::Label>()->text();
  // 5 hours at 247 make 1,235. The text names the sum because there is no chest to count it.
  EXPECT_THAT(text, testing::HasSubstr("1,235"));
  city.stage.frames(20);
  EXPECT_EQ(chest->parent()->parent()->find("Done")->transform().localScale().x, 1) << "nothing else is coming";
  ToDoList::Instance().Controller()->OnBackButton();
  city.stage.frames(5);
  // Closing the dialog must move the time of the last banking to the present, even though nothing
  // was paid. Otherwise the same five hours would be offered again.
  EXPECT_GT(city.root->GameboardModel->City()->LastBankTime.Value(), base::offsetNow().plusSeconds(-60))
      << "the earnings must be collected";
}

// Advice to build before leaving is only for players who could have done so.
TEST_F(Hud, OnlyPlayersWhoHadCoinsLeftAreToldToSpendThem) {
  PlayerBlob& blob = city.root->LocalPlayerInfo->Blob;
  blob.CompletedQuest.SetValue(base::OptText("Quest004"));
  const int32_t maxGold = BuffHelper::GetMaxGold(*city.root->ProtoDB, blob);
  for (const auto& [left, hint] :
       {std::pair(maxGold / 10, "larger ones"), std::pair(maxGold / 2, "before you leave")}) {
    blob.Inventory.Set("Coin", left);
    // Five hours at a full purse per hour bring five times what it holds, so coins are lost in
    // both rounds. The rounds differ in what was left before: a tenth of the purse was hardly
    // worth spending, half of it was.
    returnWithEarnings("Coin", maxGold);
    for (int frame = 0; frame < 1200 && !city.find("Chest"); ++frame) {
      city.stage.frame();
      const auto open = ToDoList::Instance().Controller();
      if (open && open->Name() != "CollectDialog") open->OnBackButton();  // another dialog may come first
    }
    ASSERT_TRUE(city.find("Chest")) << hint;
    const engine::SceneObject* lost = city.find("Chest")->parent()->parent()->find("TooMuch");
    ASSERT_TRUE(lost->active());
    const std::string& text = lost->get<engine::Label>()->text();
    EXPECT_THAT(text, testing::HasSubstr(hint));
    ToDoList::Instance().Controller()->OnBackButton();
    // The chest must be gone before the next round, whose search would otherwise find the old one.
    for (int frame = 0; frame < 900 && city.find("Chest"); ++frame) city.stage.frame();
  }
}

TEST_F(Hud, ATouchClosesTheEmptyingChestWhileItsCoinsFly) {
  city.root->LocalPlayerInfo->Blob.CompletedQuest.SetValue(base::OptText("Quest004"));
  returnWithEarnings("Coin", 100);
  city.until([&] { return city.top() == "CollectDialog"; });
  city.stage.frames(180);  // the coins have been counted
  // This empties the chest but doesn't close the dialog yet: it is still on top 60 frames later,
  // while the coins fly. The touch then ends it early.
  ToDoList::Instance().Controller()->OnBackButton();
  city.stage.frames(60);
  EXPECT_EQ(city.top(), "CollectDialog");
  kit::Fingers(city.stage).tap({10, 10});
  city.stage.frames(20);
  EXPECT_EQ(city.top(), "");
}

// The player may leave the chest open and come back hours later.
TEST_F(Hud, AChestLeftOpenNamesTheEarningsOfBothAbsences) {
  city.root->LocalPlayerInfo->Blob.CompletedQuest.SetValue(base::OptText("Quest004"));
  // Adds up the amounts of all prizes in the dialog, or gives 0 while there is no chest. The
  // numbers count up, so the loops below wait for the sum.
  const auto shownTotal = [&] {
    int32_t sum = 0;
    if (const engine::SceneObject* chest = city.find("Chest"))
      chest->parent()->parent()->each<CollectScore>([&](const CollectScore& prize) { sum += prize.GetAmount(); });
    return sum;
  };
  returnWithEarnings("Coin", 20);
  for (int frame = 0; frame < 900 && shownTotal() < 100; ++frame) city.stage.frame();
  EXPECT_EQ(shownTotal(), 100);
  // The first 100 were never collected, so these five hours at 40 stand for the whole time. The
  // chest must go from 100 to 200, and not to 300.
  returnWithEarnings("Coin", 40);  // as if it had been twice as long
  for (int frame = 0; frame < 900 && shownTotal() != 200; ++frame) city.stage.frame();
  EXPECT_EQ(shownTotal(), 200);
}

// Nothing needs them any more. The city goes on earning them.
TEST_F(Hud, OfflineEarningsDoNotNamePointsOfAFinishedBook) {
  PlayerBlob& blob = city.root->LocalPlayerInfo->Blob;
  blob.CompletedQuest.SetValue(base::OptText("Quest004"));
  // Progress far beyond the last page, so the yellow book is finished. The green one isn't, and
  // its points, earned at the same rate, must still be named.
  blob.ProjectScheduleProgress.Set("ScheduleYellow", 99);
  for (const char* points : {"EPYellow", "EPGreen"}) {
    blob.DiscoveredIds.Add(points);
    city.root->GameboardModel->City()->AverageCurrencyPerHour.Set(points, 2);
  }
  returnWithEarnings("Coin", 20);
  // Filled in the first frame that shows any prize. The exact comparison at the end also finds a
  // sprite too many.
  std::set<std::string> sprites;
  for (int frame = 0; frame < 1200 && sprites.empty(); ++frame) {
    city.stage.frame();
    const auto open = ToDoList::Instance().Controller();
    if (open && open->Name() != "CollectDialog") open->OnBackButton();  // another dialog may come first
    if (const engine::SceneObject* chest = city.find("Chest"))
      chest->parent()->parent()->each<CollectScore>(
          [&](const CollectScore& prize) { sprites.insert(prize.GetSprite()); });
  }
  EXPECT_EQ(sprites, (std::set<std::string>{"coin", "ep_green"}));
}

// The purse takes what fits, a roof the rest: not a coin more than was won.
TEST_F(Hud, ALargePrizeIsPaidOnce) {
  PlayerBlob& blob = city.root->LocalPlayerInfo->Blob;
  // There is room for 100 coins and the prize is 400, so 100 go to the purse and 300 must lie on
  // roofs.
  const int32_t maxGold = BuffHelper::GetMaxGold(*city.root->ProtoDB, blob), before = maxGold - 100;
  blob.Inventory.Set("Coin", before);
  const auto winnings = std::make_shared<MinigameWinnings>();
  (*winnings)["Coin"].SetValue(400);
  blob.Minigames.Set("Pachinko", winnings);
  kit::acceptSave(*city.root->TransactionProcessor);
  bool isCollected = false;
  ShowMinigameWinnings(city.root->GameboardModel->CityId.Value(), "Pachinko", [&] { isCollected = true; });
  for (int frame = 0; frame < 3600 && !isCollected; ++frame) {
    city.stage.frame();
    // Answers whatever dialog is open, in each frame, until the prize reports that it is
    // collected.
    if (ToDoList::Busy()) ToDoList::Instance().Controller()->OnBackButton();
  }
  ASSERT_TRUE(isCollected);
  city.stage.frames(60);
  int32_t roofCoins = 0;
  // The rest may be spread over several roofs, so all are added up. Purse and roofs together must
  // hold what was there before plus 400.
  for (const auto& [tile, roof] : city.root->GameboardModel->City()->TapToCollect)
    roofCoins += roof->Payload.valueOr("Coin", 0);
  EXPECT_EQ(blob.Inventory["Coin"], maxGold);
  EXPECT_EQ(blob.Inventory["Coin"] + roofCoins, before + 400);
}

// Even if the next page of the book needs fewer: the player has counted them.
TEST_F(Hud, AllPointsThatAGameHasWonAreNamed) {
  PlayerBlob& blob = city.root->LocalPlayerInfo->Blob;
  // The points must be known to the player, and the book stands at its first page.
  blob.DiscoveredIds.Add("EPYellow");
  blob.ProjectScheduleProgress.Set("ScheduleYellow", 0);
  const auto winnings = std::make_shared<MinigameWinnings>();
  (*winnings)["EPYellow"].SetValue(500);
  blob.Minigames.Set("Pachinko", winnings);
  ShowMinigameWinnings(city.root->GameboardModel->CityId.Value(), "Pachinko", [] {});
  for (int frame = 0; frame < 1200 && !city.find("Chest"); ++frame) {
    city.stage.frame();
    const auto open = ToDoList::Instance().Controller();
    if (open && open->Name() != "CollectDialog") open->OnBackButton();  // another dialog may come first
  }
  ASSERT_TRUE(city.find("Chest"));
  const engine::Transform& answer = city.find("Chest")->parent()->parent()->find("Done")->transform();
  city.stage.frame();
  // Checked one frame after the chest appears, long before its numbers have finished counting.
  EXPECT_EQ(answer.localScale().x, 1) << "the button must not wait for the chest";
  EXPECT_TRUE(city.find("Chest")->parent()->parent()->find("Kept")->active()) << "there is no book on the screen yet";
  city.stage.frames(120);
  // Prizes of the same kind may be shown in several parts, so the sum is what counts. It has to be
  // the full 500, whatever the page still needs.
  int32_t total = 0;
  city.find("Chest")->parent()->parent()->each<CollectScore>(
      [&](const CollectScore& prize) { total += prize.GetAmount(); });
  EXPECT_EQ(total, 500);
}

TEST_F(Hud, CoinsSparkleAndPeopleAreCounted) {
  const auto& wallet = *city.find("HUD/Safe/TopBar/Coins")->get<CoinWalletViewModel>();
  GameboardModel& board = *city.root->GameboardModel;
  board.AddCurrency("Coin", 5);
  const float burst = wallet.GetCoinParticleRate();
  EXPECT_GT(burst, 0);
  // A tenth of a second leaves four fifths of the burst. If the next coins started a new one, the
  // rate would be back at its full value.
  city.stage.frame(0.1);
  board.AddCurrency("Coin", 5);
  EXPECT_FLOAT_EQ(wallet.GetCoinParticleRate(), burst * 0.8f)
      << "coins that arrive in the meantime do not start a new burst";
  // A reward arrives in icons of a few coins each. What the city earns by itself only counts.
  for (const auto& [amount, isCollected] : {std::pair{4, false}, {1, true}, {8, true}, {12, true}}) {
    // Lets the previous burst die down, as the highest rate of each round must be its own.
    city.stage.frames(60);
    bool isDone = !isCollected;
    if (isCollected) flyCoins(amount, [&] { isDone = true; });
    if (!isCollected) board.AddCurrency("Coin", amount);
    float highestRate = wallet.GetCoinParticleRate();
    for (int frame = 0; frame < 600 && !isDone; ++frame) {
      city.stage.frame();
      highestRate = std::max(highestRate, wallet.GetCoinParticleRate());
    }
    EXPECT_TRUE(isDone);
    EXPECT_EQ(highestRate > 0, isCollected) << amount;
  }

  board.Population.SetValue(99'999);
  city.stage.frames(60);
  const std::string text = city.find("HUD/Safe/TopBar/People/Amount")->get<engine::Label>()->text();
  EXPECT_EQ(text, "99,999") << "each newcomer shall be seen";
}

TEST_F(Hud, ThePurseTellsWhatWasPaidAndNothingElse) {
  const auto& wallet = *city.find("HUD/Safe/TopBar/Coins")->get<CoinWalletViewModel>();
  auto& save = city.root->LocalPlayerInfo->Blob.Inventory;
  city.root->GameboardModel->AddCurrency("Coin", 76);  // the bank doesn't know of these yet
  // The board is 76 ahead of the save at this point. The wallet has to compare the save with its
  // own earlier value; measured against the board, this gift would look like a payment.
  save.Set("Coin", save["Coin"] + 10);
  EXPECT_GE(wallet.GetPaidTime(), 2) << "a gift is not a payment";
  save.Set("Coin", save["Coin"] - 40);
  // The time since the last payment starts again at 0, and the amount is the 40 that left the
  // save.
  EXPECT_EQ(wallet.GetPaidTime(), 0);
  EXPECT_EQ(wallet.GetPaid(), 40);
  save.Set("Coin", save["Coin"] - 2);
  EXPECT_EQ(wallet.GetPaid(), 42) << "both belong to one purchase";
}

TEST_F(Hud, APopulationGiftIsShownUntilItIsTaken) {
  const engine::SceneObject& gift = *city.find("HUD/Safe/TopBar/People/Gift");
  auto& milestoneIndex = city.root->LocalPlayerInfo->Blob.PopulationMilestoneIndex;
  EXPECT_FALSE(gift.active());
  // The first gift is due at 40 people, so 60 are enough. Once it is taken the next one needs 80,
  // and the gift disappears.
  city.root->GameboardModel->Population.SetValue(60);
  EXPECT_TRUE(gift.active());
  city.stage.frames(2);
  milestoneIndex.SetValue(1);
  EXPECT_FALSE(gift.active());
  EXPECT_FLOAT_EQ(UIRootViewModel::Instance()->PopulationMilestoneRatio(), 0.5f) << "halfway from 40 to 80";
  // Showing and hiding a part of the counters must not switch the gift on again, as it is hidden
  // for a reason of its own.
  HUDTween::Show("BuildTip");
  city.stage.frame();
  HUDTween::Hide("BuildTip");
  EXPECT_FALSE(gift.active()) << "closing the tools earns no gift";
  // A step back of the index, as when a claim is undone. The gift has to return without any change
  // of the population.
  milestoneIndex.SetValue(0);
  EXPECT_TRUE(gift.active()) << "the server refused the gift";
  city.root->GameboardModel->AddCurrency("Coin", 1'000'000);
  EXPECT_TRUE(gift.active()) << "a full purse must not make it look lost";
  engine::PointerEvent tap;
  city.find("HUD/Safe/TopBar/People/Gift/Touched")->need<BasicButton>().OnPointerClicked(tap);
  city.until([&] { return ToDoList::Busy(); });
  // Only the board's population was raised, not the people in the houses of the save. So the tap
  // explains the population instead of paying.
  EXPECT_EQ(city.top(), "PopulationInfoDialog") << "the new people are not in the save yet";
}

TEST_F(Hud, ThePopulationAnswersBesideTheTools) {
  ShowBuildTools();
  city.until([&] { return city.top() == "BuildAll"; });
  // Nobody new has moved in during the first round, so the press explains. With 5,000 people in
  // the save, it pays a gift. Both times the tools must be back once the dialog closes.
  for (const auto& [people, screen] : {std::pair(0, "PopulationInfoDialog"), {5000, "ProjectCompleteDialog"}}) {
    if (people > 0) moveIn(people);
    UIRootViewModel::Instance()->OnPopulationPressed();
    city.until([&, screen = screen] { return city.top() == screen; });
    ToDoList::Instance().Controller()->OnBackButton();
    city.until([&] { return city.top() == "BuildAll"; });
  }
}

TEST_F(Hud, ADoubleTapOnACounterShowsItsTipAndALaterTapHidesIt) {
  city.skipDialogs();
  city.stage.frames(60);
  const engine::SceneObject& stars = *city.find("HUD/Safe/TopBar/Stars");
  // The counter's centre goes from its own space to the world and then to the screen, where
  // fingers tap.
  const glm::vec3 middle = stars.transform().toWorld(glm::vec3(stars.need<engine::Rect>().box().centre(), 0));
  // The first round opens the tip with two taps. It is still open in the second, where one tap is
  // enough to close it.
  for (const int taps : {2, 1}) {
    for (int i = 0; i < taps; ++i) {
      kit::Fingers(city.stage).tap(UIContext::Instance().UICamera->worldToScreen(middle));
      city.stage.frames(6);
    }
    city.stage.frames(30);
    EXPECT_EQ(Tooltip::Shown() != nullptr, taps == 2);
  }
}

TEST_F(Hud, OnePopulationGiftFollowsAnother) {
  // Enough people for several gifts at once. Each press may take one, so the index goes to 1 and
  // then to 2.
  moveIn(5000);
  const auto& milestoneIndex = city.root->LocalPlayerInfo->Blob.PopulationMilestoneIndex;
  for (const int32_t gifts : {1, 2}) {
    UIRootViewModel::Instance()->OnPopulationPressed();
    city.until([&] { return city.top() == "ProjectCompleteDialog"; });
    EXPECT_EQ(milestoneIndex.Value(), gifts);
    ToDoList::Instance().Controller()->OnBackButton();
    city.stage.frames(300);
  }
}

TEST_F(Hud, AGiftThatDoesNotFitIntoThePurseWaits) {
  const int32_t maxGold = BuffHelper::GetMaxGold(*city.root->ProtoDB, city.root->LocalPlayerInfo->Blob);
  // Leaves room for exactly 50 coins: 50 still fit, and 51 bring up the message.
  city.root->GameboardModel->AddCurrency("Coin", maxGold - 50 - coins.Value());
  EXPECT_FALSE(TellIfPurseFull(*city.root->Purse, 50));
  EXPECT_TRUE(TellIfPurseFull(*city.root->Purse, 51));
  EXPECT_TRUE(ToDoList::Busy()) << "the player must see the message";
  city.stage.frames(2);
  EXPECT_EQ(UIContext::Instance().DialogRoot->find("Title")->get<engine::Label>()->text(),
            T("Dialogs", "PurseSmall_Title"));
  // Past the 40 people that the first gift needs, so only the full purse can keep it back. The
  // index must stay 0, or the gift would count as taken.
  moveIn(60);
  UIRootViewModel::Instance()->OnPopulationPressed();
  EXPECT_EQ(city.root->LocalPlayerInfo->Blob.PopulationMilestoneIndex.Value(), 0) << "the gift must wait for room";
}

TEST_F(Hud, TheEarningsOfARicherNeighbourAreNoRise) {
  GameboardModel& board = *city.root->GameboardModel;
  city.root->LocalPlayerInfo->Blob.Flags.Set("recalculating", 1);
  const auto& wallet = *city.find("HUD/Safe/TopBar/Coins")->get<CoinWalletViewModel>();
  board.City()->AverageCurrencyPerHour.Set("Coin", 100);
  // The neighbour's city is a copy, so the new rate leaves the player's own city at 100. The
  // wallet shows 900 during the visit, but the 800 between them is no progress.
  const auto theirs = std::make_shared<CityData>(*board.City());
  theirs->AverageCurrencyPerHour.Set("Coin", 900);
  board.Visit(sdk::Pid(20000000002), board.Blob(), "0", theirs);
  EXPECT_EQ(wallet.GetBankSpeed(), 900);
  EXPECT_EQ(wallet.GetSpeedDelta(), 0);
  board.EndVisit();
}

TEST_F(Hud, ASecondTapOnTheWayHomeBringsNoClouds) {
  // No visit is going on, which is how the second of two taps finds the game. The call must do
  // nothing.
  LeaveVisit();
  EXPECT_FALSE(city.find("Dialogs")->below<Arrival>());
}

TEST_F(Hud, ALargerPurseIsSuggestedIfThePriceDoesNotFit) {
  city.root->GameboardModel->GetAverageCurrencyPerHourObservable("Coin").SetValue(100);
  const int32_t room = BuffHelper::GetMaxGold(*city.root->ProtoDB, city.root->LocalPlayerInfo->Blob) - coins.Value();
  for (const bool isBeyondPurse : {false, true}) {
    // The flag adds 0 or 1. A price equal to the free room can still be saved up for, and one coin
    // more can't.
    ShowOutOfCurrency(room + isBeyondPurse);
    city.stage.frames(3);
    const auto* hint = city.find("Hint");
    ASSERT_TRUE(hint && hint->active());
    EXPECT_EQ(hint->get<engine::Label>()->text().find("too small") != std::string::npos, isBeyondPurse);
    ToDoList::Instance().Controller()->Exit();
    city.stage.frames(3);
  }
}

TEST_F(Hud, AFullPurseHasRoomAgainOnceItGrows) {
  const auto& wallet = *city.find("HUD/Safe/TopBar/Coins")->get<CoinWalletViewModel>();
  const int32_t maxGold = wallet.maxGold();
  city.root->GameboardModel->AddCurrency("Coin", maxGold - coins.Value());
  EXPECT_TRUE(wallet.IsFull());
  // The purse grows through a quest's reward, so a quest is searched that gives such a buff.
  // Completing it must take effect at once, although the coins don't change.
  const auto larger = [](const ProtoQuestReward& reward) { return reward.buffId.starts_with("buff_purse"); };
  const auto quests = city.root->ProtoDB->GetDataByType<ProtoQuest>();
  const auto gives =
      std::ranges::find_if(quests, [&](const ProtoQuest& quest) { return std::ranges::any_of(quest.Rewards, larger); });
  city.root->LocalPlayerInfo->Blob.CompletedQuest.SetValue((*gives).id);
  // Makes sure that the limit really rose, as otherwise the last check would say nothing about
  // growth.
  ASSERT_GT(wallet.maxGold(), maxGold);
  EXPECT_FALSE(wallet.IsFull());
}

// What uses the most coins: without room merging, then new houses, later the page of a book.
TEST_F(Hud, AFullPurseNamesWhatHelps) {
  const auto& wallet = *city.find("HUD/Safe/TopBar/Coins")->get<CoinWalletViewModel>();
  PlayerBlob& blob = city.root->LocalPlayerInfo->Blob;
  // The keys of three stages are collected in one string, so a single comparison covers their
  // order too.
  std::string keys = wallet.GetFullKey();
  blob.CompletedQuest.SetValue("Quest001");
  keys += " " + wallet.GetFullKey();
  blob.CompletedQuest.SetValue("Quest045");
  blob.DiscoveredIds.Add("EPYellow");
  blob.ProjectScheduleProgress.Set("ScheduleYellow", 4);
  const IProtoDatabase& db = *city.root->ProtoDB;
  const ProtoProjectChoice& page = db.GetDataByTypeAndId<ProtoProjectSchedule>("ScheduleYellow")->ProjectChoices.at(4);
  // Just as many points as the page asks for, and below at least its price in coins. With both at
  // hand the book is the best advice.
  blob.Inventory.Set("EPYellow", page.Points);
  city.root->GameboardModel->AddCurrency("Coin", db.GetDataByTypeAndId<ProtoProject>(page.Project1)->GoldCost);
  EXPECT_EQ(keys + " " + wallet.GetFullKey(), "PurseFullMerge PurseFull PurseFullBook");
}

// Otherwise a player who has seen the whole story would have no goal in sight.
TEST_F(Hud, TheNextTitleFollowsTheLastQuest) {
  city.skipDialogs();
  const engine::SceneObject& next = *city.find("HUD/Safe/QuestCard/NextTitle");
  EXPECT_FALSE(next.active());
  PlayerBlob& blob = city.root->LocalPlayerInfo->Blob;
  blob.PopulationMilestoneIndex.SetValue(2);
  const auto quests = city.root->ProtoDB->GetDataByType<ProtoQuest>();
  // The quest without a successor is the last one. It is looked up, so the test holds when the
  // story gets longer.
  const auto last = std::ranges::find_if(quests, [](const ProtoQuest& quest) { return quest.nextQuestId.empty(); });
  blob.CompletedQuest.SetValue((*last).id);
  for (int frame = 0; frame < 1200 && !next.active(); ++frame) city.stage.frame();
  ASSERT_TRUE(next.active());
  EXPECT_EQ(next.find("Card/Words")->get<engine::Label>()->text(), "Next title: Town");
  // `Town` needs 150 people. The city's own population is subtracted, so the test doesn't depend
  // on how many live there.
  const int32_t missing = 150 - city.root->GameboardModel->Population.Value();
  EXPECT_EQ(next.find("Card/Way/Count")->get<engine::Label>()->text(), std::to_string(missing) + " to go");
}

TEST_F(Hud, ATownWhoseTitleNeedsMorePeopleInANewReleaseKeepsIt) {
  // The sixth title is already taken, but just 120 people live here. The dialog names these 120
  // beside the current title instead of a number the town hasn't reached, and the next goal stays
  // 1,500.
  city.root->LocalPlayerInfo->Blob.PopulationMilestoneIndex.SetValue(6);
  city.root->GameboardModel->Population.SetValue(120);
  ShowPopulationInfo();
  city.stage.frames(3);
  EXPECT_EQ(city.find("Since")->get<engine::Label>()->text(), "120");
  EXPECT_EQ(city.find("Next")->get<engine::Label>()->text(), "1,500");
}

TEST_F(Hud, TheScoreSaysWhatItOpens) {
  const LandSubdivisionSystem& lands = *city.root->LandSubdivisionSystem;
  // The threshold is read from the next area, and the text is checked one point below it and right
  // on it.
  const int32_t needed = lands.NextArea()->UnlockAmount;
  const auto shows = [&](int32_t score, const char* words) {
    city.root->GameboardModel->CityScore.SetValue(score);
    Tooltip::Show(*city.find("HUD/Safe/TopBar"), {}, "ScoreTooltip", "", "CityScoreTip");
    city.stage.frames(2);
    const std::string text = Tooltip::Shown()->find("Body")->get<engine::Label>()->text();
    EXPECT_THAT(text, testing::HasSubstr(words));
    Tooltip::Hide();
  };
  shows(needed - 1, "new land opens");
  shows(needed, "It has opened new land");
  // Unlocks area after area. Each one added is no longer the next, so the loop ends when
  // `NextArea` gives null.
  while (const ProtoSubdivision* land = lands.NextArea())
    city.root->GameboardModel->City()->UnlockedSubdivisions.Add(land->SubdivisionId);
  shows(needed, "All the land is yours");
}

TEST_F(Hud, AWidgetInsideAHiddenPanelCanBeHidden) {
  engine::SceneObject& panel = engine::makeObject("Panel", city.find("HUD"));
  panel.setActive(false);
  // The copy is made inside a panel that is switched off, so the usual start of its components
  // can't be relied on. Hiding it by its id must work regardless.
  engine::SceneObject& original = engine::World::makeTemplate("Later");
  original.add<engine::Rect>();
  original.add<HUDTween>().id = "Later";
  const engine::SceneObject& piece = engine::copy(original, &panel);
  engine::World::deleteTemplate(original);
  city.stage.frames(3);
  HUDTween::Hide("Later");
  city.stage.frames(60);
  // `activeSelf` asks for the widget's own switch. `active` would be false in any case, because
  // the panel around it is off.
  EXPECT_FALSE(piece.activeSelf()) << "it would flash up together with the panel";
  HUDTween::Show("Later");
  EXPECT_TRUE(piece.activeSelf());
}

// Its close button is tapped while it already slides out, and a callback waits for its end.
TEST_F(Hud, ASheetThatClosesCannotBeClosedOnceMore) {
  const ProtoSubdivision& land = *city.root->LandSubdivisionSystem->GetActiveSignSubdivisions().front();
  ShowSubdivisionPurchase(land);
  city.stage.frames(30);
  auto* sheet = dynamic_cast<ModalController*>(ToDoList::Instance().Controller());
  ASSERT_TRUE(sheet);
  int32_t closed = 0;
  // A checked reference, as the sheet's object is used again after closing has begun.
  const engine::Ref<engine::SceneObject> object = sheet->EnabledUI()->front();
  std::string words;
  object->each<engine::Label>([&](const engine::Label& label) { words += label.text() + "\n"; });
  for (const std::string& fact : {T("Dialogs", land.SubdivisionId + "_desc"), std::to_string(land.UnlockAmount)})
    EXPECT_THAT(words, testing::HasSubstr(fact));
  sheet->Close([&] { ++closed; });
  city.stage.frame();
  // The second close arrives one frame into the first. The callback must still run exactly once,
  // and the camera has to return to its place.
  DialogBase::Close(*object);
  city.stage.frames(60);
  EXPECT_EQ(closed, 1);
  EXPECT_FALSE(ToDoList::Busy());
  EXPECT_NEAR(city.root->GameboardCameraSystem->Offset.Value().y, 0, 1e-3f);

  ShowSubdivisionPurchase(land);
  city.stage.frames(30);
  kit::Fingers(city.stage).tap({200, 1200});
  city.stage.frames(30);
  EXPECT_FALSE(ToDoList::Busy()) << "a tap beside it closes it, too";
}

TEST_F(Hud, TimesNameTheirLargestParts) {
  // 3,661 s are 1 h, 1 min and 1 s, and two parts leave out the second. Parts that are zero don't
  // count, so 3,601 s give `1 h 1 s`. 180,000 s are 50 h, or 2 days and 2 h where days are
  // allowed.
  const struct {
    int32_t seconds, parts;
    bool allowsDays;
    const char* shown;
  } cases[] = {{0, 2, true, "0 s"},
               {3'661, 2, true, "1 h 1 min"},
               {3'601, 2, true, "1 h 1 s"},
               {180'000, 2, true, "2 days 2 h"},
               {180'000, 2, false, "50 h"}};
  for (const auto& [seconds, parts, allowsDays, expected] : cases)
    EXPECT_EQ(SecondsAsFormattedString(seconds, parts, allowsDays), expected);
}

TEST_F(Hud, SevenDigitsFitWhereFourDid) {
  // Up to 9,999 the number is written in full. Above that it is cut and not rounded: 45,678 gives
  // 45.6K and 999,999 gives 999K, so a player is never shown more than there is. Negative numbers
  // follow the same rule.
  constexpr std::pair<int64_t, const char*> kCases[] = {{0, "0"},          {9'999, "9,999"},    {45'000, "45K"},
                                                        {45'678, "45.6K"}, {999'999, "999K"},   {1'299'999, "1.2M"},
                                                        {-10'000, "-10K"}, {3'500'000, "3.5M"}, {1'000'000'000, "1B"}};
  for (const auto& [number, expected] : kCases) EXPECT_EQ(BriefNumber(number), expected);
}

TEST_F(Hud, ButtonsAreHiddenUntilThePlayerHasReachedThem) {
  engine::SceneObject& original = engine::World::makeTemplate("Books");
  // The flag's name is set on the template, so the copy has it from the start. Afterwards the
  // button follows the flag in both directions.
  original.add<FlagDisabler>().flag = "books";
  const engine::SceneObject& books = engine::copy(original, city.find("HUD"));
  engine::World::deleteTemplate(original);
  auto& flags = city.root->LocalPlayerInfo->Blob.Flags;
  EXPECT_FALSE(books.activeSelf());
  flags.Set("books", 1);
  EXPECT_TRUE(books.activeSelf());
  flags.Remove("books");
  EXPECT_FALSE(books.activeSelf());
}

TEST_F(Hud, TheFrameRateIsSeenWhereASettingAllowsIt) {
  FrameRateSystem& frames = *city.root->FrameRateSystem;
  ASSERT_TRUE(frames.FrameRateLabel);
  auto* allowed = kit::editable<ProtoSetting>(*city.root->ProtoDB, "showFPS_in_prod");
  for (const char* value : {"0", "1"}) {
    // The definition is edited in place, and `Changed` tells its readers. The toggle is then
    // called under either value, but the label may appear only with `1`.
    allowed->stringValue = value;
    city.root->ProtoDB->Changed.raise();
    frames.ToggleDisplayMode();
    city.stage.frame();
    EXPECT_EQ(frames.FrameRateLabel->object().active(), allowed->stringValue == "1");
  }
}

TEST_F(Hud, APrizeOfBillionsShowsToTheLastCoin) {
  Observable<float> left{1};
  auto& score = engine::makeObject("Prize").add<CollectScore>();
  // The largest 32-bit number. A `float` can't hold it exactly and would round it up to
  // 2,147,483,648, which no longer fits.
  score.Initialize("Coin", 2'147'483'647, nullptr, &left);
  EXPECT_EQ(score.GetAmount(), 2'147'483'647);
  // A quarter is 536,870,911.75, which is cut. Calculated in `float` it would be 536,870,912, one
  // coin too many.
  left.SetValue(0.25f);
  EXPECT_EQ(score.GetAmount(), 536'870'911) << "the other coins have flown to the purse";
}

TEST_F(Hud, ThePurseShowsWhatAPlanWouldTake) {
  const auto filled = [&](const std::string& part) {
    return city.find("HUD/Safe/TopBar/Coins/Fill/" + part)->get<engine::Bar>()->amount();
  };
  const engine::SceneObject& tooLittle = *city.find("HUD/Safe/TopBar/Coins/TooLittle");
  const TileCoordinates tile(-5, -1);
  city.root->BuildModeModel->Set(tile, std::make_shared<TileData>("BuildingHomeBasic_0", tile.index));
  city.stage.frames(60);
  EXPECT_LT(filled("Left"), filled("Spent"));
  EXPECT_FALSE(tooLittle.activeSelf());
  // Sets the coins to exactly the price of the plan, whatever the city had before.
  city.root->GameboardModel->AddCurrency("Coin", city.root->BuildModeModel->GetPlanningCost() - coins.Value());
  EXPECT_FALSE(tooLittle.activeSelf()) << "the last coin can be spent, too";
  city.root->GameboardModel->AddCurrency("Coin", -coins.Value());
  EXPECT_TRUE(tooLittle.activeSelf());
}

TEST_F(Hud, PanelsRiseTogetherWithTheirParents) {
  engine::SceneObject& container = engine::makeObject("Panels", city.find("Panels"));
  container.add<engine::Rect>().setSizeDelta({100, 10});
  auto& panels = container.add<HUDPanels>();
  // Builds each panel as a template and copies it, so that its id and parent are known before the
  // copy starts.
  const auto panel = [&](const char* id, float height, const char* parent) -> engine::Rect& {
    engine::SceneObject& original = engine::World::makeTemplate(id);
    original.add<engine::Rect>().setSizeDelta({100, height});
    auto& component = original.add<HUDPanel>();
    component.id = id;
    component.parent = parent;
    engine::SceneObject& instance = engine::copy(original, &container);
    engine::World::deleteTemplate(original);
    return *instance.get<engine::Rect>();
  };
  const engine::Rect &child = panel("child", 2, "parent"), &parent = panel("parent", 3, "");
  const float edge = container.get<engine::Rect>()->corners()[0].y;
  const auto above = [&](const engine::Rect& rect) { return rect.corners()[0].y - edge; };
  // The child is 2 high and the parent 3, so the pair travels 5. At first both are below the edge,
  // the child at -2 and the parent under it at -5. At the end the parent stands at 0 and the child
  // on top of it at 3.
  panels.InSpeed = 5;  // the whole way takes a second
  HUDPanels::Show("child");
  city.stage.frame(0.001);
  EXPECT_NEAR(above(child), -2, 0.1);
  EXPECT_NEAR(above(parent), -5, 0.1);
  city.stage.frames(12, 0.1);
  EXPECT_NEAR(above(child), 3, 0.01);
  EXPECT_NEAR(above(parent), 0, 0.01);
  EXPECT_TRUE(panels.Showing("parent"));

  // Whatever the order of their declarations, each is drawn behind the one below it.
  for (const auto& [id, below] : {std::pair("ground", ""), {"roof", "wall"}, {"wall", "ground"}}) panel(id, 1, below);
  city.stage.frame();
  // Siblings with a lower index are drawn earlier and so lie behind. The roof is declared before
  // its wall, so the order has to come from the parents.
  const auto drawOrder = [&](const char* id) { return panels.Find(id)->object().siblingIndex(); };
  EXPECT_LT(drawOrder("roof"), drawOrder("wall"));
  EXPECT_LT(drawOrder("wall"), drawOrder("ground"));
}

TEST_F(Hud, ASliderTiltsTheCamera) {
  const GameboardCameraSystem& camera = *city.root->GameboardCameraSystem;
  auto& slider = city.find("HUD/Safe/Tilt/Learnt/Slider")->need<BasicSlider>();
  EXPECT_TRUE(slider.object().activeSelf()) << "the slider is for players without a touch screen";
  const glm::vec2 middle(slider.transform().position());
  EXPECT_EQ(FreeRoom::VisibleShare({middle - 15.0f, middle + 15.0f}), 0)
      << "signs and bubbles must not be under the slider";
  // The goal is on the other side of the middle, at least 0.3 away, so a slider that does nothing
  // can't pass.
  const float before = camera.GetPitchPercent(), wanted = before < 0.5f ? 0.8f : 0.2f;
  EXPECT_FLOAT_EQ(slider.Value.Value(), before);
  slider.Value.SetValue(wanted);
  EXPECT_FLOAT_EQ(camera.GetPitchPercent(), wanted);
  city.root->GameboardCameraSystem->SetPitch(before);
  EXPECT_FLOAT_EQ(slider.Value.Value(), before) << "tilting with two fingers must move the slider as well";
}

// They would shine through its words.
TEST_F(Hud, NewsWaitUntilNoDialogCoversTheCity) {
  engine::SceneObject& house = engine::makeObject("House");
  auto& coins = SpawnFlyoff<FlyoffTextSimple>("ui/flyoff", house);
  coins.Initialize("CarTapFlyoff_Coin", 12);
  auto& found = SpawnFlyoff<FlyoffTextLocToken>("ui/flyoff_found", house);
  found.Initialize("DiscoveryFlyoff", TK("Dialogs", "BuildingHomeBasic_0_name"));
  // References that turn false when the object is destroyed. The sum of coins may run out unseen
  // behind the dialog; the discovery has to wait.
  const engine::Ref<engine::SceneObject> earned(coins.object()), news(found.object());
  const auto opacity = [&] { return float(city.root->UIContext->FlyoffRoot->get<engine::OpacityGroup>()->alpha); };
  Tooltip::Show(house, {}, "", "", "ZoneLocked");
  ASSERT_TRUE(Tooltip::Shown());
  ShowSettings();
  EXPECT_FALSE(Tooltip::Shown());
  city.stage.frames(240);
  EXPECT_EQ(opacity(), 0);
  EXPECT_FALSE(earned);
  ASSERT_TRUE(news);
  ToDoList::Instance().Controller()->OnBackButton();
  // The news is still there a second after the dialog has gone and ends only later, so its time
  // didn't run while it was covered.
  city.stage.frames(60);
  EXPECT_EQ(opacity(), 1);
  EXPECT_TRUE(news);
  city.stage.frames(120);
  EXPECT_FALSE(news);
}

// Coins from many roofs, and the names of visitors.
TEST_F(Hud, WordsThatRiseTogetherCanAllBeRead) {
  engine::SceneObject& house = engine::makeObject("House");
  std::vector<const engine::SceneObject*> rising;
  for (int32_t i = 0; i < 4; ++i) {
    auto& sum = SpawnFlyoff<FlyoffTextSimple>("ui/flyoff", house);
    sum.Initialize("CarTapFlyoff_Coin", 40 + i);
    rising.push_back(&sum.object());
    // They start two frames apart at the same house, so without a correction they would overlap
    // almost completely.
    city.stage.frames(2);
  }
  city.stage.frames(20);
  std::vector<float> heights;
  for (const engine::SceneObject* object : rising) heights.push_back(object->transform().position().y);
  // Which of them is on top doesn't matter, just that neighbours are more than 30 apart.
  std::ranges::sort(heights);
  for (size_t i = 1; i < heights.size(); ++i) EXPECT_GT(heights[i] - heights[i - 1], 30);
}

// Somebody moves into a house behind the quest card.
TEST_F(Hud, WordsThatRiseKeepClearOfTheCounters) {
  auto& people = SpawnFlyoff<FlyoffTextSimple>("ui/flyoff", *city.find("HUD/Safe/QuestCard/Quest"));
  people.Initialize("PopulationFlyoff", 17);
  // Looks twice, after 10 and after 40 frames. Each time a square of 30 by 30 around the words
  // must be completely free, although they started behind the card.
  for (const int frames : {10, 30}) {
    city.stage.frames(frames);
    const glm::vec2 position(people.transform().position());
    EXPECT_EQ(FreeRoom::VisibleShare({position - 15.0f, position + 15.0f}), 1) << position.x << " " << position.y;
  }
}

// In each case a panel is shown, and the one it depends on is added later.
TEST_F(Hud, APanelThatComesLateTakesItsPlace) {
  engine::SceneObject& container = engine::makeObject("Panels", city.find("Panels"));
  container.add<engine::Rect>().setSizeDelta({100, 10});
  auto& panels = container.add<HUDPanels>();
  // So fast that a panel 20 high arrives within one step of a tenth of a second.
  panels.InSpeed = panels.OutSpeed = 1000;
  const auto panel = [&](const char* id, const char* parent, engine::SceneObject* owner) {
    engine::SceneObject& original = engine::World::makeTemplate(id);
    original.add<engine::Rect>().setSizeDelta({100, 20});
    auto& component = original.add<HUDPanel>();
    component.id = id;
    component.parent = parent;
    engine::SceneObject& instance = engine::copy(original, owner);
    engine::World::deleteTemplate(original);
    return engine::Ref<engine::SceneObject>(instance);
  };
  engine::SceneObject& first = engine::makeObject("First", city.find("Panels"));
  // The panel has another owner than the container, and its parent `Base` doesn't exist yet. It
  // must be shown nevertheless.
  const auto old = panel("Probe", "Base", &first);
  HUDPanels::Show("Probe");
  city.stage.frames(10, 0.1);
  ASSERT_TRUE(old->activeSelf());
  const auto parentPanel = panel("Base", "", &container);
  city.stage.frames(10, 0.1);
  EXPECT_TRUE(parentPanel->activeSelf()) << "a parent panel must appear below its child";
  // The child's lower edge rests on the parent's upper edge. Nobody called `Show` for the parent:
  // it appears because its child is already shown.
  EXPECT_NEAR(old->get<engine::Rect>()->corners()[0].y - parentPanel->get<engine::Rect>()->corners()[1].y, 0, 0.01);

  // The old panel goes with its owner. A new one with the same id must then be found in its place.
  engine::destroy(engine::Ref<engine::SceneObject>(first));
  city.stage.frame();
  const auto next = panel("Probe", "Base", &container);
  HUDPanels::Show("Probe");
  city.stage.frames(10, 0.1);
  EXPECT_FALSE(old) << "a panel without an owner must make room";
  EXPECT_TRUE(next->activeSelf());
}

// Screens at the lower edge: their buttons must not be in the area of the home bar.
TEST_F(Hud, ScreensKeepClearOfTheHomeBar) {
  // Gives the lower and the upper edge in screen pixels, after a few frames in which the layout
  // can follow.
  const auto edges = [&](const char* path) {
    city.stage.frames(3);
    const engine::Camera& camera = *engine::Camera::forLayer(engine::Layer::Interface);
    const auto corners = city.find(path)->need<engine::Rect>().corners();
    return glm::vec2(camera.worldToScreen(corners[0]).y, camera.worldToScreen(corners[2]).y);
  };
  const auto height = static_cast<float>(engine::screen().size().y);
  for (const char* root : {"Panels", "DialogArea"}) {
    EXPECT_NEAR(edges(root).x, 0, 1) << root;
    // The second number is the inset at the bottom and the fourth the one at the top. They differ,
    // so a mix-up of the two would be seen.
    engine::screen().setInsets({0, 102, 0, 132});
    EXPECT_NEAR(edges(root).x, 102, 1) << root;
    EXPECT_NEAR(edges(root).y, height - 132, 1) << root;
    engine::screen().setInsets(glm::vec4(0));
    EXPECT_NEAR(edges(root).y, height, 1) << root;
  }
}

TEST_F(Hud, AToolShakesOnlyWhileThePlayerIsIdle) {
  InputSystem::Instance().Limits.HintUI = nullptr;
  city.root->GameboardModel->GhostTileList = nullptr;
  city.root->LocalPlayerInfo->Blob.Flags.Set("MaxCaps", 3);  // the city takes more buildings
  const engine::Transform& button = city.find("HUD/Safe/Build")->transform();
  city.stage.frames(60);  // it slides in
  const glm::vec3 restPosition = button.localPosition();
  // Runs the given time in steps of a tenth of a second and tells whether the button moved by more
  // than 1 at any of them.
  const auto shakes = [&](int seconds) {
    bool hasMoved = false;
    for (int frame = 0; frame < seconds * 10; ++frame) {
      city.stage.frames(1, 0.1);
      hasMoved |= glm::distance(button.localPosition(), restPosition) > 1;
    }
    return hasMoved;
  };
  EXPECT_FALSE(shakes(5));
  engine::PointerEvent touch;
  // The touch starts the wait again. Without it 5 and 9 seconds would add up to 14, and the button
  // would have shaken by then: it does so between 9 and 12 seconds after a touch.
  InputSystem::Instance().AnyTouch.raise(touch);
  EXPECT_FALSE(shakes(9));
  EXPECT_TRUE(shakes(3));
  EXPECT_FALSE(shakes(20)) << "it must not shake again so soon";
  // Compared exactly, since small errors would add up and let the button wander.
  EXPECT_EQ(button.localPosition(), restPosition);
  // Homes are over their limit now and the other three zones are locked, so even a direct request
  // must not shake anything.
  city.root->LocalPlayerInfo->Blob.Flags.Set("MaxCaps", 1);  // the city has more homes than that
  for (const ZoneType zone : {ZoneType::SHOP, ZoneType::OFFICE, ZoneType::FACTORY})
    city.root->ToolBox->ForceLockZone(zone, true);
  ToolShake::Instance()->ShakeEmptiest();
  EXPECT_FALSE(shakes(1)) << "nothing can be built";
}

TEST_F(Hud, ARingFillsAroundAFingerThatHoldsABuilding) {
  auto& ring = city.find("HUD/Hold")->need<engine::Picture>();
  const glm::vec2 finger = glm::vec2(engine::screen().size()) * 0.25f;
  // At 0.4 the ring is still empty, at 0.75 half full and at 1 complete, which fits a ring that
  // begins at 0.5. A short touch therefore shows nothing.
  for (const auto& [held, filled] : {std::pair(0.4f, 0.0f), {0.75f, 0.5f}, {1.0f, 1.0f}}) {
    HoldRing::Instance()->Show(held, finger);
    city.stage.frame();
    EXPECT_NEAR(ring.amount(), filled, 1e-5) << held;
  }
  const engine::Camera& camera = *engine::Camera::forLayer(engine::Layer::Interface);
  EXPECT_LT(glm::distance(glm::vec2(camera.worldToScreen(ring.transform().position())), finger), 1);
  // Zero means that the finger has let go. The ring fades over several frames instead of
  // vanishing.
  HoldRing::Instance()->Show(0, finger);
  city.stage.frame();
  EXPECT_GT(ring.alpha(), 0) << "it fades";
  city.stage.frames(20);
  EXPECT_EQ(ring.alpha(), 0);
}

TEST_F(Hud, CountersStayClearOfTheNotch) {
  const auto top = [&] {
    city.stage.frames(2);
    const auto& rect = *city.find("HUD/Safe/TopBar/Settings")->get<engine::Rect>();
    const glm::vec3 corner = rect.object().transform().toWorld(glm::vec3(rect.box().high, 0));
    return engine::Camera::forLayer(engine::Layer::Interface)->worldToScreen(corner).y;
  };
  // Measured too early, the rest of this slide would be part of the difference below.
  city.stage.frames(30);  // the counters slide in
  const float originalTop = top();
  engine::screen().setInsets({0, 0, 0, 120});
  EXPECT_NEAR(originalTop - top(), 120, 1);
  // The screen is shared and outlives this test, so the inset is taken back.
  engine::screen().setInsets(glm::vec4(0));
}

}  // namespace
}  // namespace game
