// A game in the player's own city, with a real save.
#include "game/play/minigame/pachinko.h"

#include <gmock/gmock-matchers.h>

#include "engine/scene/frame_time.h"
#include "engine/ui/label.h"
#include "engine/ui/widgets/button.h"
#include "game/city/agents/city_sim.h"
#include "game/city/board/gameboard_model.h"
#include "game/data/definitions/proto_database.h"
#include "game/data/progress/buff_helper.h"
#include "game/data/records/project.h"
#include "game/data/records/setting.h"
#include "game/play/markers/guitar_pick.h"
#include "game/play/minigame/minigame_day.h"
#include "game/play/minigame/minigame_system.h"
#include "game/shell/local_player_info.h"
#include "game/shell/sound.h"
#include "game/transactions/actions/set_minigame_result.h"
#include "game/transactions/processor/client_transaction_processor.h"
#include "game/ui/context/ui_context.h"
#include "game/ui/screens/out_of_currency.h"
#include "tests/kit/editable.h"
#include "tests/kit/screens/played_city.h"

namespace game {
namespace {

// The fixture gives each test a whole city, and blob refers straight into its save. Tests can
// therefore compare what the running game shows with what is already stored, or change the save
// behind the game's back.
struct Pachinko : testing::Test {
  kit::PlayedCity city;
  PlayerBlob& blob = city.root->LocalPlayerInfo->Blob;

  // The object only exists some frames after the request, and the result is null if no game has
  // opened.
  MinigamePachinko* openGame() {
    ShowMinigame(0, "Pachinko");
    city.stage.frames(3);
    return city.stage.app->world().first<MinigamePachinko>();
  }
  // Returns -1 if the game or the key is missing, which keeps "nothing stored" apart from a stored
  // 0.
  int32_t storedAmount(std::string_view key) {
    const auto* game = blob.Minigames.TryGetValue("Pachinko");
    const auto* value = game ? (*game)->find(key) : nullptr;
    return value ? value->Value() : -1;
  }
  // Plays until the ball has found a pocket; turns that win nothing are repeated.
  void winGame(MinigamePachinko& game) {
    // A ball without winnings leaves the state at MULLIGAN, and Restore must give it back before
    // the next throw. The 40 frames are needed because a Drop right after a turn begins is
    // ignored. On return the result of the winning ball is still being shown, so callers go on
    // with Next or the back button.
    do {
      if (game.GetState() == MinigamePachinko::State::MULLIGAN) game.Restore();
      city.stage.frames(40);
      game.Drop();
      while (game.GetState() == MinigamePachinko::State::PLAYING) city.stage.frame();
    } while (game.GetState() == MinigamePachinko::State::MULLIGAN);
  }
};

// The two flags are whether a ball is falling when the prizes are collected, and whether the other
// place has already begun another game. Combined, they give four runs.
struct PachinkoElsewhere : Pachinko, testing::WithParamInterface<std::tuple<bool, bool>> {};

TEST_P(PachinkoElsewhere, EndsAGameWhosePrizesWereCollectedThere) {
  MinigamePachinko* game = openGame();
  ASSERT_TRUE(game);
  city.stage.frames(40);
  const auto [ballFalls, ballWasLate] = GetParam();
  if (ballFalls) game->Drop();
  city.stage.frames(5);
  // This is the state a collection leaves in the save: a new time for the game, and no entry for
  // it.
  blob.LastMinigameTimes.set("Pachinko", base::offsetNow());
  blob.Minigames.Remove("Pachinko");
  if (ballWasLate) {  // it has begun the next game
    const auto next = std::make_shared<MinigameWinnings>();
    (*next)["usedBalls"].SetValue(1);
    blob.Minigames.Set("Pachinko", next);
  }
  city.stage.frames(300);
  EXPECT_FALSE(city.stage.app->world().first<MinigamePachinko>());
  // The open game must close without writing its own state back. A removed entry stays missing
  // (-1), and the entry of the next game keeps its 1 even if a ball was falling here.
  EXPECT_EQ(storedAmount("usedBalls"), ballWasLate ? 1 : -1);
  EXPECT_FALSE(ToDoList::Busy());
}
INSTANTIATE_TEST_SUITE_P(Fair, PachinkoElsewhere, testing::Combine(testing::Bool(), testing::Bool()));

TEST_F(Pachinko, WinningsAreStoredBeforeTheyAreShown) {
  MinigamePachinko* game = openGame();
  ASSERT_TRUE(game);
  // With the same factor on every pocket, the expected total does not depend on where the ball
  // lands.
  game->object().each<MinigameTriggerCylinder>([](MinigameTriggerCylinder& pocket) { pocket.SetMultiplier(2); });
  winGame(*game);
  // Winnings still holds the sum before the pocket's factor, while the save must already hold the
  // doubled one: 12 on the board means 24 stored.
  int32_t sum = 0;
  for (const auto& [item, amount] : game->Winnings()) sum += amount.Value();
  const int32_t coins = storedAmount("Coin"), points = storedAmount("EPYellow");
  EXPECT_GT(sum, 0);
  EXPECT_EQ(coins + points, 2 * sum);
  int32_t explained = 0;  // as "12 × 2"
  // The floating scores, each multiplied by its factor, must add up to exactly what was stored, or
  // the player would see numbers that don't explain the prize.
  game->object().each<MinigameScore>(
      [&](const MinigameScore& score) { explained += score.GetWon() * score.GetFactor(); });
  EXPECT_EQ(explained, 2 * sum);
  EXPECT_EQ(storedAmount("usedBalls"), 1);
  // Kept for the reopened board below, where this pocket must be the only one with a raised
  // multiplier.
  const std::string used = game->GetPocketId();
  game->Next();  // does not wait until the numbers have risen
  city.stage.frames(5);
  int32_t shown = 0;
  for (const auto& [item, amount] : game->Winnings()) shown += amount.Value();
  // Next must bring the displayed winnings to their final value at once, although the rollup was
  // skipped.
  EXPECT_EQ(shown, 2 * sum);

  std::string song;
  // Remembers the last theme that was requested, so the check after closing proves that the city's
  // music has come back.
  const auto subscription = AudioRaised().on([&](const AudioRequest& sound) {
    if (sound.id.ends_with("Theme")) song = sound.id;
  });
  city.root->BackButtonStack->OnBackButton();  // while the result is shown
  city.until([&] { return !city.stage.app->world().first<MinigamePachinko>(); });
  EXPECT_EQ(song, "MainTheme");
  game = openGame();
  game->object().each<MinigameTriggerCylinder>([&](const MinigameTriggerCylinder& pocket) {
    // Compares two truths, so it fails both if the used pocket lost its raise and if another
    // pocket gained one.
    EXPECT_EQ(pocket.GetMultiplier() > pocket.startMultiplier, pocket.id == used) << pocket.id;
  });
  // One of three balls is used, and reopening must neither return it nor pay its coins again.
  EXPECT_EQ(game->GetBalls(), 2);
  EXPECT_EQ(storedAmount("Coin"), coins);

  game->Drop();
  // While a ball falls, the back button must have no effect. The state is still PLAYING 30 frames
  // later.
  city.root->BackButtonStack->OnBackButton();
  city.stage.frames(30);
  ASSERT_EQ(game->GetState(), MinigamePachinko::State::PLAYING) << "the ball would be lost, with all that it has hit";
  game->Controller.lock()->Close();  // as if the app was closed: only that ball is lost
  city.stage.frames(30);
  game = openGame();
  // The ball counted as used from the moment it was dropped, so closing in mid-fall leaves 1 of 2,
  // and the coins stay as they were.
  EXPECT_EQ(game->GetBalls(), 1);
  EXPECT_EQ(storedAmount("Coin"), coins);

  // The third ball is spent the same way, which leaves a stored game with no balls but with prizes
  // to collect.
  game->Drop();
  game->Controller.lock()->Close();
  city.stage.frames(30);
  ASSERT_EQ(storedAmount("usedBalls"), 3);
  openGame();
  city.until([&] { return city.top() == "CollectDialog"; });  // only the chest is left
}

TEST_F(Pachinko, ADialogDoesNotCutAResultShort) {
  MinigamePachinko* game = openGame();
  winGame(*game);
  // Taken as soon as the ball has its result, as the start for measuring how long that result
  // stays.
  const double landed = engine::frameTime().now;
  // The dialog has to open while the result is still running, or the test would not interrupt
  // anything.
  city.stage.frames(20);
  ShowOutOfCurrency(1);
  city.until([&] { return city.top() == "OutOfCurrencyDialog"; });
  city.root->BackButtonStack->OnBackButton();
  city.run([&] { return game->GetState() == MinigamePachinko::State::STARTING; });  // the next ball
  // The four phases of a result must have run in full despite the dialog, so the next ball may
  // only come after more than their sum.
  EXPECT_GT(engine::frameTime().now - landed, game->resultAnimationSeconds + game->resultPauseSeconds +
                                                  game->resultRollupSeconds + game->resultDurationSeconds);
  EXPECT_TRUE(city.stage.app->world().all<MinigameFlyoffText>().empty()) << "the numbers of the last ball have faded";
  game->Drop();
  EXPECT_EQ(game->GetState(), MinigamePachinko::State::STARTING) << "that tap was meant for the dialog";
  // After these 40 frames the same call is accepted, which shows that the earlier Drop was refused
  // for its timing alone.
  city.stage.frames(40);
  game->Drop();
  EXPECT_EQ(game->GetState(), MinigamePachinko::State::PLAYING);
}

TEST_F(Pachinko, AGameThatWasLeftGoesOnWithItsOwnPrizes) {
  // Opens the game at a host, notes its prizes and leaves with the back button without throwing a
  // ball. The names are copied before closing because the game object does not outlive it.
  const auto play = [&](int64_t host) {
    ShowMinigame(host, "PachinkoVisit");
    city.stage.frames(3);
    const auto* game = city.stage.app->world().first<MinigamePachinko>();
    std::vector<std::string> prizes = game->Winnings().keys();
    city.root->BackButtonStack->OnBackButton();
    city.stage.frames(30);
    return prizes;
  };
  const auto paysOf = [](int64_t host) {
    return MinigameDay::GetCurrenciesForPlayer(MinigameDay::Seed(MinigameDay::Today(), host));
  };
  // Looks for a host whose currencies differ from those of host 1000. With equal ones, the
  // comparison below would pass even if the prizes were drawn again.
  int64_t other = 1001;
  while (paysOf(other) == paysOf(1000)) ++other;
  const auto first = play(1000);
  for (const std::string& prize : paysOf(1000)) EXPECT_TRUE(std::ranges::count(first, prize)) << prize;
  // The second host would pay other currencies, but the unfinished game keeps the prizes it began
  // with.
  EXPECT_EQ(play(other), first);
  EXPECT_TRUE(WasClosedToday("PachinkoVisit")) << "the game must not open by itself";
  ShowMinigame(1000, "BasketballVisit");
  city.stage.frames(3);
  city.root->BackButtonStack->OnBackButton();
  city.stage.frames(30);
  EXPECT_TRUE(WasClosedToday("PachinkoVisit")) << "the player has closed another game since";
  ShowMinigame(1000, "PachinkoVisit");
  city.stage.frames(3);
  EXPECT_FALSE(WasClosedToday("PachinkoVisit")) << "if the app is closed now, the game must continue next time";
  city.root->BackButtonStack->OnBackButton();
  city.stage.frames(30);

  // A saved game with one used ball and no prize entries. If it were continued, 2 balls would be
  // left instead of 3.
  const std::vector<MinigameResult> old{{"usedBalls", 1}};
  city.root->TransactionProcessor->CommitAsync(std::make_shared<SetMinigameResult>(0, "0", "Pachinko", old)).value();
  EXPECT_EQ(openGame()->GetBalls(), 3) << "the saved game could not store this board's prizes, so a new one begins";
  city.root->BackButtonStack->OnBackButton();
  city.stage.frames(30);

  ShowMinigame(1000, "PachinkoVisit");
  city.stage.frames(3);
  auto* game = city.stage.app->world().first<MinigamePachinko>();
  // Next runs only between balls: the loop ends as soon as a win leaves no ball, so the last
  // result is still open when the back button is pressed.
  for (winGame(*game); game->GetBalls() > 0; winGame(*game)) game->Next();
  city.root->BackButtonStack->OnBackButton();
  city.until([&] { return !city.stage.app->world().first<MinigamePachinko>(); });
  EXPECT_FALSE(WasClosedToday("PachinkoVisit")) << "it has ended";
}

// A page takes all points of its colour, however many there are.
TEST_F(Pachinko, AHitIsWorthAsMuchAsTheNextPageCanUse) {
  auto& schedule = *kit::editable<ProtoProjectSchedule>(*city.root->ProtoDB, "ScheduleYellow");
  // A copy, because the loop overwrites the points of the first choice. It is put back afterwards,
  // and its size tells when the book is full.
  const auto originalChoices = schedule.ProjectChoices;
  // Large pages give a 400th per hit, as 6000 / 400 = 15 and 400000 / 400 = 1000. Small ones must
  // be worth more than that share: 60 gives 2, and even 2 gives 1.
  for (const auto& [page, hit] : std::map<int32_t, int32_t>{{2, 1}, {60, 2}, {6000, 15}, {400000, 1000}}) {
    schedule.ProjectChoices[0].Points = page;
    const MinigamePachinko* game = openGame();
    int32_t highest = 0;
    game->object().each<MinigameCollisionSphere>([&](const MinigameCollisionSphere& prize) {
      if (prize.id == "EPYellow") highest = std::max(highest, prize.amount);
    });
    EXPECT_EQ(highest, hit) << page;
    city.root->BackButtonStack->OnBackButton();
    city.stage.frames(30);
  }
  schedule.ProjectChoices = originalChoices;
  // A setting decides what points are worth once their book is full.
  blob.ProjectScheduleProgress.Set(schedule.id, static_cast<int32_t>(originalChoices.size()));
  auto& factor =
      kit::editable<ProtoSetting>(*city.root->ProtoDB, "MinigamePegMultiplierFromCompletedProjectChains")->stringValue;
  // Writes the new factor into the database and keeps the old text, which is restored once the
  // board has been checked.
  const std::string originalFactor = std::exchange(factor, "3");
  openGame()->object().each<MinigameCollisionSphere>([&](const MinigameCollisionSphere& prize) {
    // Passes over prizes of other kinds. Those in yellow must carry the setting as a factor of
    // their multiplier.
    EXPECT_TRUE(prize.id != "EPYellow" || prize.multiplier % 3 == 0) << prize.multiplier;
  });
  factor = originalFactor;
  city.root->BackButtonStack->OnBackButton();
  city.stage.frames(30);
  // 1'200'000 an hour is 20'000 a minute, hence 10'000 for the half minute expected below.
  city.root->GameboardModel->City()->AverageCurrencyPerHour.Set("Coin", 1'200'000);
  int32_t coins = 0;
  openGame()->object().each<MinigameCollisionSphere>([&](const MinigameCollisionSphere& prize) {
    if (prize.id == "Coin") coins = std::max(coins, prize.amount);
  });
  EXPECT_EQ(coins, 10'000) << "half a minute of what the city earns";
}

// The board may let the player's button decide whether such a ball counts for its pocket.
TEST_F(Pachinko, ABallWithoutWinningsIsGivenBackAndItsPocketMayCount) {
  MinigamePachinko* game = openGame();
  // With every prize at 0 no ball can win, so each one that finds a pocket ends in MULLIGAN.
  game->object().each<MinigameCollisionSphere>([](MinigameCollisionSphere& prize) { prize.amount = 0; });
  // Throws until a ball without winnings lies in a pocket, and returns that pocket. Restore is
  // skipped if the game is already waiting for a throw, as it is after the button was pressed.
  const auto lose = [&] {
    do {  // again if the ball came to rest beside all pockets
      if (game->GetState() != MinigamePachinko::State::STARTING) game->Restore();
      city.stage.frames(40);
      game->Drop();
      while (game->GetState() == MinigamePachinko::State::PLAYING) city.stage.frame();
    } while (game->GetPocketId().empty());
    EXPECT_EQ(game->GetState(), MinigamePachinko::State::MULLIGAN);
    city.stage.frames(60);
    return game->GetPocketId();
  };
  lose();
  const std::string text = game->object().find("All/Again/Sheet/Body")->get<engine::Label>()->text();
  EXPECT_THAT(text, testing::HasSubstr("no prize"));
  const engine::SceneObject& again = *game->object().find("All/Again");
  engine::PointerEvent finger;
  // This button gives the ball back without counting the pocket, and must also hide the sheet.
  again.find("Sheet/Buttons")->below<engine::Button>()->OnPointerClicked(finger);
  city.stage.frames(15);
  EXPECT_EQ(game->GetState(), MinigamePachinko::State::STARTING);
  EXPECT_FALSE(again.active());

  const std::string pocket = lose();
  // The second tap comes before the game has moved on, and must not count the pocket twice.
  for (int tap = 0; tap < 2; ++tap) game->CountUsedPocket();
  city.stage.frames(5);
  EXPECT_EQ(game->GetState(), MinigamePachinko::State::STARTING);
  // Pockets are counted in the save under "x" and their id. The ball itself is returned, so
  // usedBalls is 0 rather than missing.
  EXPECT_EQ(storedAmount("x" + pocket), 1);
  EXPECT_EQ(storedAmount("usedBalls"), 0);
}

TEST_F(Pachinko, TheLastBallLeadsToThePrizesAndARest) {
  // The bubble that invites to the game needs a stadium in the city.
  city.place({-5, -2}, "BuildingStadiumSoccer");
  city.stage.frames(5);
  // Searches anew on each call and returns null while no bubble is shown. Don't keep the pointer,
  // as the bubble disappears during the rest and comes back later.
  const auto bubble = [&]() -> GuitarPick* {
    for (GuitarPick* candidate : city.stage.app->world().all<GuitarPick>())
      if (candidate->object().name() == "MinigameGuitarPick") return candidate;
    return nullptr;
  };
  ASSERT_TRUE(bubble());
  MinigamePachinko* game = openGame();
  ASSERT_TRUE(game);
  // Every hit now pays coins and plenty of them, so the winnings are sure to matter once the purse
  // is full.
  game->object().each<MinigameCollisionSphere>(
      [](MinigameCollisionSphere& prize) { prize.id = "Coin", prize.amount = 450; });
  for (int ball = 0; ball < 3; ++ball) {
    winGame(*game);
    // Meanwhile the server has sent the save again.
    if (ball == 1)
      blob.Minigames.Set("Pachinko", std::make_shared<MinigameWinnings>(**blob.Minigames.TryGetValue("Pachinko")));
    ball < 2 ? game->Next() : city.root->BackButtonStack->OnBackButton();
    if (ball < 2) city.stage.frames(40);  // the pocket shows its new number
  }
  // Read before collecting, because the stored game is removed with it.
  const int32_t wonCoins = storedAmount("Coin");
  const int32_t maxGold = BuffHelper::GetMaxGold(*city.root->ProtoDB, blob);
  CityEarnings& earnings = city.root->CitySim->Earnings;
  // Fills the purse to its limit first, so that none of the won coins fit and they have to go
  // elsewhere.
  earnings.Grant(CityEarnings::CollectReason::CAR_TAP, "Coin", maxGold);
  earnings.CollectAccumulatedGold();
  city.until([&] { return city.top() == "CollectDialog"; });
  const std::string text = city.find("Chest")->parent()->parent()->find("Body")->get<engine::Label>()->text();
  EXPECT_THAT(text, testing::HasSubstr("waiting on a roof"));
  city.root->BackButtonStack->OnBackButton();  // collects them, too
  city.stage.frames(300);
  EXPECT_EQ(blob.GetInventoryAmount("Coin"), maxGold);
  int32_t onRoofs = 0;
  for (const auto& [tile, waiting] : city.root->GameboardModel->City()->TapToCollect)
    onRoofs += waiting->Payload.valueOr("Coin", 0);
  // Not an equality, since coins from other sources may wait on the roofs as well.
  EXPECT_GE(onRoofs, wonCoins) << "coins that do not fit into the purse must wait on the roofs";
  EXPECT_EQ(storedAmount("Coin"), -1);
  MinigameSystem& games = *city.root->MinigameSystem;
  const float cooldown = games.GetCooldownSeconds("Pachinko");
  EXPECT_GT(cooldown, 400);
  bool wasOffered = false;
  const base::Subscription ready = games.OnMinigameReady.on([&](const auto& id) { wasOffered |= id == "Pachinko"; });
  for (const bool isCooldownOver : {false, true}) {
    // The first step stops 10 seconds short of the end, and the second goes 10 beyond it. The
    // margin is wide enough for the frames that run in between.
    city.stage.clock->advance(isCooldownOver ? 20 : cooldown - 10);
    city.stage.frames(30);
    EXPECT_EQ(wasOffered, isCooldownOver);
    EXPECT_EQ(bubble() != nullptr, isCooldownOver);
  }
  bool isNewDay = false;
  const base::Subscription day = games.OnMinigameRollOver.on([&] { isNewDay = true; });
  // Goes right to the change of day, and the frames that follow let the system notice it.
  city.stage.clock->advance(MinigameDay::SecondsUntilTomorrow());
  city.stage.frames(30);
  EXPECT_TRUE(isNewDay) << "the lists of neighbours must show their new games";
  city.skipDialogs();
  engine::PointerEvent tap;
  ASSERT_TRUE(bubble());
  bubble()->OnPointerClicked(tap);
  city.stage.frames(30);
  // The purse is still full from the collection above, so a tap on the bubble must ask before it
  // opens the game.
  ASSERT_EQ(city.top(), "GenericConfirmDialog");
  const std::string question = UIContext::Instance().DialogRoot->find("Body")->get<engine::Label>()->text();
  EXPECT_THAT(question, testing::HasSubstr("Your purse is full"));
}

}  // namespace
}  // namespace game
