/*
 * Covers the way of a reward to the player: icons that fly to a target and raise a temporary
 * count, the waves they leave in, the meters and flyoffs that report progress, and the limits on
 * what can be taken in. The flying and fading parts run on a stage in steps of a tenth of a
 * second, so whole animations pass without real waiting. The purse and the item caps need no
 * animation; they are worked out from the save, the board and the content.
 */
#include "game/ui/pickups/doober_worker.h"

#include <gtest/gtest.h>

#include "engine/ui/opacity_group.h"
#include "engine/ui/rect.h"
#include "game/data/records/daily_task.h"
#include "game/data/records/project.h"
#include "game/data/save/player_blob.h"
#include "game/shell/sound.h"
#include "game/ui/pickups/filling_meter.h"
#include "game/ui/pickups/flyoff.h"
#include "game/ui/pickups/item_cap.h"
#include "game/ui/pickups/purse.h"
#include "tests/kit/district/district.h"
#include "tests/kit/screens/screens.h"

namespace game {
namespace {

// Six icons in pairs; each adds its share to the amount that the player sees.
TEST(Pickups, FlyWithoutAReward) {
  kit::Screens screens;
  ModelRootInventoryHelper counts(screens.db);
  // The count starts as a temporary one, so the 60 read later comes from the icons alone: six of
  // them with 10 each.
  counts.StartTemporaryInventory("Coin");
  screens.root.InventoryHelper = &counts;
  engine::SceneObject& icon = engine::World::makeTemplate("Icon");
  icon.add<engine::Rect>();
  engine::AnimatorController lid;
  lid.parameters = {{"open"}};
  lid.states = {{"Shut"}};
  auto& chest = engine::makeObject("Chest").add<engine::Animator>();
  chest.controller = &lid;
  DooberMotionParameters motion;
  motion.PositionCurve = engine::Curve::linear();

  DooberParams params;
  params.EndTargetAnimator = chest;
  params.TriggerNameToSendToEndTarget = "open";
  params.DooberMotion = &motion;
  params.InflightSfx = "Hello";
  params.CollectSfx = "Peg";
  params.TempInventoryInfo = TempInventory{"Coin", 60, 6};
  params.NumDoobersToSpawn = 6;
  params.DoobersPerSpawn = 2;
  using Places = std::vector<int32_t>;
  Places left, arrived;
  SpawnedDoobers options{.prefab = &icon};
  options.beforeSpawn = [&](engine::SceneObject&, const DooberParams&, int32_t index) { left.push_back(index); };
  options.reached = [&](const DooberParams&, int32_t index) { arrived.push_back(index); };
  std::string sounds;
  // The first letter of a sound's id is enough to tell departures (H) from landings (P). The
  // subscription is kept in a variable so that it lasts for the test.
  const auto subscription = AudioRaised().on([&](const AudioRequest& sound) { sounds += sound.id.front(); });

  screens.canvas->root().start(SpawnDoobers(params, options));
  screens.stage.frames(20, 0.1);
  // Three spawns of two icons: the index is consecutive within a pair and moves on by four from
  // pair to pair. It has gaps, so it must not be taken for a running count.
  EXPECT_EQ(left, (Places{0, 1, 4, 5, 8, 9}));
  std::ranges::sort(arrived);  // two land in one frame
  EXPECT_EQ(arrived, left);
  // All six departures sound before the first landing, so the spawns follow each other faster than
  // one icon flies.
  EXPECT_EQ(sounds, "HHHHHHPPPPPP");
  EXPECT_EQ(counts.GetCount("Coin"), 60);
  EXPECT_TRUE(chest.getBool("open"));

  screens.canvas->root().start(SpawnDoobers(std::vector(2, params), 0.5f, options));
  screens.stage.frames(4, 0.1);
  // After 0.4 seconds the gap of 0.5 has not passed, so only the first kind has left: 6 from
  // before and 6 now. Once both have landed, 6 + 12 makes 18.
  EXPECT_EQ(left.size(), 12u) << "the second kind must wait";
  screens.stage.frames(20, 0.1);
  EXPECT_EQ(arrived.size(), 18u);

  screens.canvas->root().start(SpawnDoobers(params, options));
  screens.stage.frames(4, 0.1);
  // Icons destroyed on their way must still be reported as reached, which brings the count from 18
  // to 24.
  engine::destroyChildren(*screens.systems->Context.DooberRoot);
  screens.stage.frame();
  EXPECT_EQ(arrived.size(), 24u) << "a counter would wait for them for ever";
  // The controller and the inventory helper are locals that are destroyed before the screens, so
  // the pointers to them are cleared first.
  chest.controller = nullptr;
  screens.root.InventoryHelper = nullptr;
  engine::World::deleteTemplate(icon);
}

TEST(FillingMeter, IsFullOnceThereIsSomethingToFill) {
  FillingMeterModel meter;
  // A maximum of 0 is not full even though 0 of 0 has been reached, while 9 of 3 counts as full.
  for (const auto& [maximum, now, full] : {std::tuple{0, 0, false}, {3, 2, false}, {3, 3, true}, {3, 9, true}}) {
    meter.CountMax.SetValue(maximum);
    meter.CountCurrent.SetValue(now);
    EXPECT_EQ(meter.IsMeterFull(), full) << now << " of " << maximum;
  }
}

TEST(Flyoffs, ABarFillsAndGoesAndAVisitorHasAName) {
  kit::Screens screens;
  auto& bar = engine::makeObject("Bar", screens.canvas).add<FlyOffProgressBar>();
  bar.durationSeconds = 2;
  bar.riseCurve = engine::Curve::linear(0, 100);
  bar.alphaCurve = engine::Curve::linear(1, 0);
  bar.transform().setLocalPosition({50, 60, 0});
  float opacity = 1;
  // Alpha is read only when the bar announces a change, so this also checks that fading raises the
  // property.
  const auto fades = bar.OnProperty("Alpha", [&] { opacity = bar.Alpha(); });
  bar.Initialize("Grown", 3, 10, 4, 1, "");
  // The bar begins at the old value, 3 of 10, and fills by the 4 gained to 7 of 10.
  EXPECT_FLOAT_EQ(bar.Ratio, 0.3f) << "it must not begin empty";
  screens.stage.frames(15, 0.1);
  EXPECT_TRUE(Flyoff::IsShowing("Grown"));
  EXPECT_FLOAT_EQ(bar.Ratio, 0.7f);
  EXPECT_EQ(bar.CurrentValue, 7);
  EXPECT_NEAR(opacity, 0.3f, 0.06f);
  EXPECT_NEAR(bar.transform().localPosition().x, 50, 0.1f);
  // After 1.5 of 2 seconds the linear curves stand near 75 for the rise and 0.25 for alpha, which
  // the tolerances around 70 and 0.3 allow for. After 3 seconds the bar must be gone.
  EXPECT_NEAR(bar.transform().localPosition().y, 60 + 70, 6);
  screens.stage.frames(15, 0.1);
  EXPECT_FALSE(Flyoff::IsShowing("Grown"));

  Observable<std::string> name{""};
  auto& guest = engine::makeObject("Guest", screens.canvas).add<FlyoffTextVisitor>();
  guest.waitsForEyes = true;
  guest.Initialize("Visit", name);
  std::string shownName;
  const auto subscription = guest.OnProperty("GetVisitorName", [&] { shownName = guest.GetVisitorName(); });
  name.SetValue("Ada");
  EXPECT_EQ(shownName, "Ada") << "it is known only now";
  auto& group = screens.systems->Context.FlyoffRoot->getOrAdd<engine::OpacityGroup>();
  // With the group invisible, three seconds do not use up the flyoff's time, and it still shows.
  // Once the group is visible again, the same three seconds let it finish.
  for (const float visible : {0.0f, 1.0f}) {
    group.alpha = visible;  // a dialog opens, and closes again
    screens.stage.frames(30, 0.1);
    EXPECT_EQ(Flyoff::IsShowing("Visit"), visible == 0);
  }
}

// They start one by one, then in larger groups, then one by one again.
TEST(RewardRun, SendsItsIconsInWaves) {
  using Waves = std::vector<int32_t>;
  EXPECT_EQ(GetNumDoobersPerSpawnForDooberAmount(0), Waves());
  EXPECT_EQ(GetNumDoobersPerSpawnForDooberAmount(3), (Waves{1, 1, 1}));
  // Each entry is the size of one wave: two single icons, then 3, 2 and 2, then a last single one.
  // An amount of 0 gives no waves at all.
  EXPECT_EQ(GetNumDoobersPerSpawnForDooberAmount(10), (Waves{1, 1, 3, 2, 2, 1}));
  EXPECT_EQ(GetNumDoobersPerSpawnForDooberAmount(20), (Waves{1, 1, 3, 3, 3, 3, 3, 1, 1}));
}

TEST(Purse, HasRoomForAGiftIfNoCoinIsLost) {
  kit::District town({"H"});
  const Purse purse(town.device.blob(), town.board);
  const int32_t limit = purse.Limit();
  town.board.AddCurrency("Coin", limit / 3);
  // With a limit of 1200 the town is given 400 coins. Another 600 makes 1000 and fits, while 900
  // would make 1300 and does not.
  EXPECT_TRUE(purse.Fits(limit / 2));
  EXPECT_FALSE(purse.Fits(limit * 3 / 4));
  // A gift larger than the whole limit could never fit, however much the player spends, so it is
  // let through.
  EXPECT_TRUE(purse.Fits(10 * limit)) << "it would have to wait forever";
  // Room is inclusive: a gift of exactly that size is accepted, and one coin more is refused.
  EXPECT_FALSE(purse.TextForGift(purse.Room()).isRefusal);
  EXPECT_TRUE(purse.TextForGift(purse.Room() + 1).isRefusal);
  // While the hold lives, the board's count stays behind the save. The save then jumps to the
  // limit, so Fits must look at more than the count on show.
  const base::Hold flying = town.board.FreezeInventory({"Coin"});
  town.device.blob().Inventory.Set("Coin", limit);
  EXPECT_FALSE(purse.Fits(1)) << "coins that still fly to the counter need room, too";
}

// A player who has only opened a book sees what its first page needs, and is promised no more than that.
TEST(ItemCap, IsThePriceOfTheNextPage) {
  kit::Screens screens;
  const auto& book = *screens.db.GetDataByTypeAndId<ProtoProjectSchedule>("ScheduleGreen");
  const auto pages = static_cast<int32_t>(book.ProjectChoices.size());
  PlayerBlob blob;
  // The blob is captured by reference, so each call sees the progress set just before it.
  const auto cap = [&] { return GetEnhancementItemCap(screens.db, blob, book.ItemId); };
  EXPECT_EQ(cap(), 0) << "the player has never had such a point";
  blob.DiscoveredIds.Add(book.ItemId);
  EXPECT_EQ(cap(), book.ProjectChoices[0].Points);
  // The progress is the index of the next page, so 3 asks for the price of ProjectChoices[3], and
  // pages - 1 for that of the last one.
  for (const int32_t page : {3, pages - 1}) {
    blob.ProjectScheduleProgress.Set(book.id, page);
    EXPECT_EQ(cap(), book.ProjectChoices[static_cast<size_t>(page)].Points);
  }
  // Progress equal to the number of pages lies one past the last choice and must give 0 instead of
  // reading there.
  blob.ProjectScheduleProgress.Set(book.id, pages);
  EXPECT_EQ(cap(), 0) << "the book is complete";
}

TEST(ItemCap, OfADeliveryIsWhatItNeedsOfThisItem) {
  // The quest goes into the content through this callback, so its id can be found when the board
  // is pointed at it below.
  kit::District town({"H"}, [](ContentMaker& content) {
    auto& delivery = content.add<ProtoDynamicQuest>("picnic");
    delivery.goal1 = {"Coin", 100};
    delivery.goal2 = {"EPGreen", 2};
  });
  town.board.DynamicQuestId.SetValue("picnic");
  EXPECT_EQ(GetDynamicQuestItemCap(town.systems, "Coin"), 100);
  // The cap is looked up by item, so the second goal must answer with its own amount and not with
  // that of the first.
  EXPECT_EQ(GetDynamicQuestItemCap(town.systems, "EPGreen"), 2);
}

}  // namespace
}  // namespace game
