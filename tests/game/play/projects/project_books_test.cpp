// The books of projects, their cards, and what a finished project leads to.
#include "game/play/projects/project_books.h"

#include <gmock/gmock-matchers.h>

#include "base/data/random.h"
#include "engine/device/screen.h"
#include "engine/draw/camera.h"
#include "engine/scene/layers.h"
#include "engine/ui/label.h"
#include "engine/ui/picture.h"
#include "engine/ui/widgets/button.h"
#include "game/city/agents/city_sim.h"
#include "game/city/city_systems.h"
#include "game/city/critters/critter_system.h"
#include "game/city/planning/build_mode_model.h"
#include "game/city/projects/project_monitoring_system.h"
#include "game/data/records/agents.h"
#include "game/data/records/daily_task.h"
#include "game/play/board/gameboard_input_system.h"
#include "game/play/hud/hud_root.h"
#include "game/play/hud/screen_requests.h"
#include "game/play/projects/project_result.h"
#include "game/play/projects/project_screens.h"
#include "game/play/quests/quest_screens.h"
#include "game/shell/translate.h"
#include "game/transactions/processor/client_transaction_processor.h"
#include "game/ui/context/free_room.h"
#include "game/ui/context/ui_context.h"
#include "game/ui/pickups/flyoff.h"
#include "game/ui/screens/out_of_currency.h"
#include "game/ui/screens/scrim.h"
#include "tests/game/play/quests/quests.h"
#include "tests/game/play/quests/shown_hint.h"
#include "tests/kit/scene/fingers.h"

namespace game {
namespace {

using ProjectBooks = Quests;

// Only two colours are unlocked, so locked books lie between or around the open ones. The focus is
// compared by id, because a position counted over a different set of books would lead to the wrong
// one.
TEST_F(ProjectBooks, ACardOpensItsOwnBookWhileOneBeforeItIsLocked) {
  unlockBooks({"EPYellow", "EPViolet"});
  ShowProjectBooks(db.GetDataByTypeAndId<ProtoProjectSchedule>("ScheduleViolet"));
  city.stage.frames(60);
  EXPECT_EQ(city.find("Panels")->below<EnhancementDialogViewModel>()->CurrentFocus(), "ScheduleViolet");
  // The click goes straight to the board's input system, past the fingers and the interface. Its
  // return value says that the click was used up, and the wait below shows what it was used for.
  EXPECT_TRUE(city.root->GameboardInputSystem->PointerClicked({-8, -2})) << "it only closes the books";
  until([&] { return top().empty(); });
}

TEST_F(ProjectBooks, TheCountersAndTheBuildButtonAnswerBesideABook) {
  // A finger works in screen points, so the centre of the button's box goes from its own space to
  // the world and then through the interface camera. The button is looked up at each tap, as the
  // panels may have been rebuilt in between.
  const auto tap = [&](const char* name) {
    const engine::SceneObject& button = *engine::World::current().find(name);
    const glm::vec3 middle = button.transform().toWorld(glm::vec3(button.need<engine::Rect>().box().centre(), 0));
    kit::Fingers(city.stage).tap(UIContext::Instance().UICamera->worldToScreen(middle));
  };
  blob.Flags.Set("jobs", 1);
  unlockBooks({"EPYellow"});
  UIRootViewModel::Instance()->ShowCityPanel();
  city.stage.frames(60);
  for (int taps = 0; taps < 2; ++taps) tap("Cards/Yellow");
  city.stage.frames(60);
  EXPECT_EQ(top(), "EnhancementDialog") << "a double tap opens the book";
  // The counter has to answer while the book is still open. One step back must then lead to the
  // book and not to the bare city.
  tap("HUD/Safe/TopBar/People");
  EXPECT_EQ(top(), "PopulationInfoDialog");
  ToDoList::Instance().Controller()->OnBackButton();
  until([&] { return top() == "EnhancementDialog"; });
  // Raised while the book is open, so that the celebration has to clear it away by itself.
  city.root->ScreenRequests->MilestoneReached.raise();
  until([&] { return top() == "ProjectCompleteDialog"; });
  city.stage.frames(60);
  EXPECT_FALSE(city.find("Panels")->below<EnhancementDialogViewModel>())
      << "a new title is celebrated without the book";
  ToDoList::Instance().Controller()->OnBackButton();
  until([&] { return top().empty(); });
  // The celebration has closed the book, so it is opened again to have the build button tested
  // beside one, too.
  ShowProjectBooks(db.GetDataByTypeAndId<ProtoProjectSchedule>("ScheduleYellow"));
  city.stage.frames(60);
  for (int taps = 0; taps < 2; ++taps) tap("HUD/Safe/Build");
  until([&] { return top() == "BuildAll"; });
  ToDoList::Instance().Controller()->OnBackButton();
  until([&] { return top() != "BuildAll"; });
  // If the second tap had queued the tools once more, they would appear during these frames, after
  // the first ones were closed.
  city.stage.frames(30);
  EXPECT_EQ(top(), "") << "a double tap opens the tools once";
}

TEST_F(ProjectBooks, FirstPointsThatFillAPageMakeItReady) {
  blob.Flags.Set("jobs", 1);
  // The points are in the save before the book is unlocked, so no later change of the inventory
  // can trigger the mark. The coins stay as the fixture left them; the next test covers a player
  // without any.
  blob.Inventory.Set("EPGreen", 50);
  unlockBooks({"EPGreen"});
  UIRootViewModel::Instance()->ShowCityPanel();
  city.stage.frames(30);
  const engine::SceneObject* card = engine::World::current().find("Cards/Green");
  ASSERT_TRUE(card);
  EXPECT_TRUE(card->find("Ready")->activeSelf());
}

TEST_F(ProjectBooks, AFullPageIsReadyOnceItCanBePaid) {
  blob.Flags.Set("jobs", 1);
  blob.Inventory.Set("Coin", 0);
  blob.Inventory.Set("EPGreen", 50);
  unlockBooks({"EPGreen"});
  UIRootViewModel::Instance()->ShowCityPanel();
  city.root->ProjectMonitoringSystem->UpdateProjectState("ScheduleGreen", false);  // the player has seen the book
  const engine::SceneObject* card = engine::World::current().find("Cards/Green");
  ASSERT_TRUE(card);
  // The coins go up and down again, as the card must also take back what it has shown. With 0
  // coins it shows the price, with 1000 the ready mark, and with 0 the price once more; the two
  // are never shown together.
  for (const int32_t coins : {0, 1000, 0}) {
    blob.Inventory.Set("Coin", coins);
    city.stage.frames(30);
    EXPECT_EQ(card->find("Ready")->activeSelf(), coins > 0);
    EXPECT_EQ(card->find("Price")->activeSelf(), coins == 0);
  }
}

TEST_F(ProjectBooks, OnlyTheNewestPageIsMarkedAsNew) {
  blob.Flags.Set("jobs", 1);
  unlockBooks({"EPYellow", "EPGreen", "EPPink"});
  UIRootViewModel::Instance()->ShowCityPanel();
  // The map is sorted by name, so the loop below enters Green (day 3), Pink (day 1) and Yellow
  // (day 2). The newest comes first, and a mark that merely followed the latest update would end
  // up on Yellow.
  const std::map<std::string, int> days = {{"Yellow", 2}, {"Green", 3}, {"Pink", 1}};
  const auto update = [&](const std::string& book) {
    city.root->ProjectMonitoringSystem->UpdateProjectState("Schedule" + book, false);
  };
  // Joins the names of all the marked cards, so that a second mark fails the test as well: Green
  // and Yellow together would give "GreenYellow".
  const auto marked = [&] {
    city.stage.frames(30);
    std::string cards;
    for (const auto& [book, day] : days)
      cards += engine::World::current().find("Cards/" + book)->find("New")->activeSelf() ? book : "";
    return cards;
  };
  for (const auto& [book, day] : days) {
    // A day has 86400 seconds, so Green's date is 259200 seconds after the epoch, later than the
    // other two.
    blob.NewProjects.set("Schedule" + book, base::OffsetDate::fromUnixSeconds(day * 86400));
    update(book);
  }
  EXPECT_EQ(marked(), "Green");
  blob.NewProjects.remove("ScheduleGreen");  // the player has looked at it
  // Only Green is updated, yet the mark has to move to Yellow, the next newest. Updating one book
  // therefore has to reach the cards of the others.
  update("Green");
  EXPECT_EQ(marked(), "Yellow");
}

TEST_F(ProjectBooks, TheFirstPageIsPointedOutOnceItCanBeBought) {
  city.startAt("Quest009");
  unlockBooks({"EPYellow"});
  // Both the coins and the points must suffice, or the page could not be bought and there would be
  // nothing to point out.
  for (const char* item : {"Coin", "EPYellow"}) blob.Inventory.Set(item, 1000);
  acceptSave();
  // The hints come in two steps: first the way to the books, and once the book is open, the button
  // in it. Opening the book before the first hint has shown would skip that step.
  until([&] { return isHintShown(city, "show_books"); });
  ShowProjectBooks(db.GetDataByTypeAndId<ProtoProjectSchedule>("ScheduleYellow"));
  until([&] { return isHintShown(city, "show_buy"); });
}

// A swipe on a book turns to the next one; only a touch beside it reaches the city, which closes them.
TEST_F(ProjectBooks, ASwipeTurnsToTheNextBook) {
  unlockBooks({"EPYellow", "EPGreen"});
  ShowProjectBooks(db.GetDataByTypeAndId<ProtoProjectSchedule>("ScheduleYellow"));
  city.stage.frames(60);
  const auto& books = *city.find("Panels")->below<EnhancementDialogViewModel>();
  kit::Fingers fingers(city.stage);
  // A plain tap on the book must leave it open. If it closed, the first swipe below would return
  // an empty name.
  fingers.tap({540, 700});
  // Gives the book in focus after the swipe, or an empty string if another screen is on top. The
  // view is only asked while its dialog is on top, as the reference may not outlive it.
  const auto swipe = [&](float height, float from, float to) {
    fingers.drag({from, height}, {to, height});
    city.stage.frames(60);
    return top() == "EnhancementDialog" ? books.CurrentFocus() : "";
  };
  EXPECT_EQ(swipe(700, 800, 300), "ScheduleGreen");
  // The height of the points is taken from the page now in view, so the swipe back starts in the
  // row of its buttons. The tap at the same height then opens the tooltip, which shows that this
  // row does answer to touches.
  const engine::Transform& points = books.object().find("Swipe/Books/GreenBook/Sheet/Points")->transform();
  const float row = engine::Camera::forLayer(engine::Layer::Interface)->worldToScreen(points.position()).y;
  EXPECT_EQ(swipe(row, 300, 800), "ScheduleYellow") << "a swipe may also start on a button";
  fingers.tap({540, row});
  until([&] { return top() == "EnhancementDialogTooltip"; });
  ToDoList::Instance().Controller()->OnBackButton();
  until([&] { return top() == "EnhancementDialog"; });
  // This point lies beside the book, so the touch passes to the city, unlike the first tap at
  // {540, 700}.
  fingers.tap({1040, 1500});
  until([&] { return top().empty(); });
}

// The project may be just what somebody has asked for. The thanks come first, and do not close the tools again.
TEST_F(ProjectBooks, AProjectThatMakesRoomLeadsToTheTools) {
  city.startAt("Quest009");
  // The goal is reached before the project is shown, so the thanks for the quest are already due
  // when the tools want to open.
  reachGoal();
  ShowProjectComplete(*db.GetDataByTypeAndId<ProtoProject>("ProjectMarketDay"));
  until([&] { return top() == "ProjectCompleteDialog"; });
  ToDoList::Instance().Controller()->OnBackButton();
  until([&] { return top() == "BuildAll"; });
  // The tools must open at the zone of the project, so that the player needn't search for it.
  EXPECT_EQ(city.root->BuildModeModel->BuildZone.Value(), ZoneType::SHOP);
  city.stage.frames(120);
  EXPECT_EQ(top(), "BuildAll") << "the thanks must wait until the player has built";
  ToDoList::Instance().Controller()->OnBackButton();
  // Once the tools are closed, the thanks may come, and behind them the next quest. Its directive
  // on the card shows that the story was delayed and not lost.
  city.skipDialogs();
  EXPECT_EQ(card.GetDirectiveKey(), "Quest010_directive");
}

TEST_F(ProjectBooks, AProjectThatGivesNewPointsOpensTheBookForThem) {
  // This is what follows a finished project, without the celebration before it. The promise below
  // is only the celebration. Testing them apart shows that the words on the button and what
  // happens afterwards agree.
  const auto finish = [&] {
    ShowProjectResult(*city.root, *db.GetDataByTypeAndId<ProtoProject>("ProjectSavingsBook"), true);
  };
  // Returns the text of the celebration's button and closes it again, so that the next step starts
  // from the bare city.
  const auto promise = [&] {
    city.skipDialogs();
    CelebrateProject(*db.GetDataByTypeAndId<ProtoProject>("ProjectSavingsBook"), {}, {});
    until([&] { return top() == "ProjectCompleteDialog"; });
    city.stage.frames(2);
    const std::string text = city.find("ProjectCompleteDialog")->find("Go")->below<engine::Label>()->text();
    ToDoList::Instance().Controller()->OnBackButton();
    until([&] { return top().empty(); });
    return text;
  };
  unlockBooks({"EPYellow"});
  // While the green points are unknown, the button must not announce a book that would not open,
  // so it bears the general word.
  EXPECT_EQ(promise(), T("Dialogs", "Awesome"));
  finish();
  city.stage.frames(30);
  EXPECT_EQ(top(), "") << "the player has no such point yet";
  unlockBooks({"EPGreen"});
  EXPECT_EQ(promise(), T("Enhancements", "ProjectSavingsBook_cta"));
  finish();
  until([&] { return top() == "EnhancementDialog"; });
  city.stage.frames(60);
  EXPECT_EQ(city.find("Panels")->below<EnhancementDialogViewModel>()->CurrentFocus(), "ScheduleGreen");
}

TEST_F(ProjectBooks, TheFirstWindTurbineBringsABalloon) {
  const ICritterView& animals = *city.root->Systems->CritterSystem->View();
  city.stage.frames(60);
  // Without this check, a balloon that was there from the start would let the test pass.
  ASSERT_FALSE(animals.ActiveBalloon());
  ShowProjectResult(*city.root, *db.GetDataByTypeAndId<ProtoProject>("ProjectWindTurbine"), true);
  city.stage.frames(60);
  EXPECT_TRUE(animals.ActiveBalloon());
}

TEST_F(ProjectBooks, TheToolsForAProjectOpenAfterTheStory) {
  city.startAt("Quest009");
  reachGoal();
  until([&] { return top() == "AdvisorScene"; });
  ShowProjectResult(*city.root, *db.GetDataByTypeAndId<ProtoProject>("ProjectMarketDay"), true);
  // The condition also acts: it sends away each advisor that comes up, however many the story has,
  // and ends only when the tools are on top.
  until([&] {
    if (top() == "AdvisorScene") ToDoList::Instance().Controller()->OnBackButton();
    return top() == "BuildAll";
  });
  EXPECT_FALSE(story.IsPlaying()) << "the next advisor would close the tools";
}

TEST_F(ProjectBooks, AProjectOffersNoToolThatCannotBePaid) {
  city.startAt("Quest009");  // does not ask for roads, for which the tools would stay closed, too
  blob.Inventory.Set("Coin", 10);
  // Looks at each change of the screen, so that tools which open just for a moment are noticed,
  // too. The check at the end would miss them. The subscription has to stay in a variable to last
  // until then.
  const base::Subscription screenSubscription =
      ToDoList::Instance().OnControllerChanged.on([this] { EXPECT_NE(top(), "BuildAll"); });
  ShowProjectComplete(*db.GetDataByTypeAndId<ProtoProject>("ProjectMarketDay"));
  until([&] { return top() == "ProjectCompleteDialog"; });
  ToDoList::Instance().Controller()->OnBackButton();
  city.skipDialogs();
  city.stage.frames(600);
  EXPECT_EQ(top(), "");
}

TEST_F(ProjectBooks, AProjectIsPaidForAndItsBookTurnsThePage) {
  // The points are added straight to the save, without the helper of the other tests, so their
  // announcement still comes. It has to be closed first, or it would stand in the way of the book.
  blob.DiscoveredIds.Add("EPYellow");
  city.skipDialogs();
  until([&] { return top() == "ProjectCompleteDialog"; });  // these points are new to the player
  ToDoList::Instance().Controller()->OnBackButton();
  city.stage.frames(30);
  const auto* schedule = db.GetDataByTypeAndId<ProtoProjectSchedule>("ScheduleYellow");
  ShowProjectBooks(schedule);
  until([&] { return top() == "EnhancementDialog"; });
  city.stage.frames(60);
  auto* offer = city.find("Panels")->below<EnhancementContentViewModel>();
  ASSERT_TRUE(offer);
  const engine::Ref<engine::SceneObject> page(offer->object());
  // Two frames pass before the button is read, so that it can follow a change of the coins or
  // points.
  const auto canBuy = [&] {
    city.stage.frames(2);
    return offer->object().find("Begin/Buy")->activeSelf();
  };
  const std::string icon = page->find("Lines/First/Icon")->get<engine::Picture>()->sprite;
  EXPECT_EQ(icon, "stickers/icn-zone-commercial-01");
  for (const char* call : {"SpawnContent", "HandleCellCountChanged"})
    EXPECT_EQ(engine::callByName(page, call), 1) << "older templates call this function";
  EXPECT_FALSE(offer->MeetsAllRequirements());
  const int32_t price = db.GetDataByTypeAndId<ProtoProject>("ProjectMarketDay")->GoldCost;
  // There are enough coins but no points, so the refusal can only be due to the points. The player
  // gets a rising text, and the book stays at page 0.
  blob.Inventory.Set("Coin", price);
  offer->TryCompleteProject();
  city.stage.frame();
  EXPECT_TRUE(Flyoff::IsShowing("NotEnoughPointsFlyoff"));
  EXPECT_EQ(blob.ProjectScheduleProgress.Items().valueOr("ScheduleYellow", 0), 0);
  // One point leaves no surplus to warn about. With 100 there are more than the page needs, and
  // the hint says that the rest is not carried over in full.
  for (const int32_t points : {1, 100}) {
    blob.Inventory.Set("EPYellow", points);
    EXPECT_EQ(offer->GetHint(), points > 1 ? "The next page starts fresh" : "");
  }
  // Exactly 20 coins are missing now, the number the dialog has to name. The space before the 20
  // in the check below keeps 120 from passing.
  blob.Inventory.Set("Coin", price - 20);
  acceptSave();
  city.stage.frames(2);
  EXPECT_FALSE(offer->MeetsGoldRequirements());
  offer->TryCompleteProject();
  until([&] { return top() == "OutOfCurrencyDialog"; });
  city.stage.frames(30);
  const std::string missing =
      UIContext::Instance().DialogRoot->children().back()->find("Much")->get<engine::Label>()->text();
  EXPECT_TRUE(missing.ends_with(" 20")) << missing;
  ToDoList::Instance().Controller()->OnBackButton();
  until([&] { return top() == "EnhancementDialog"; });
  // The book has been covered by another dialog, so its view is looked up afresh and the old
  // pointer is not used again.
  offer = city.find("Panels")->below<EnhancementContentViewModel>();
  // The counter now shows the whole price, while the save still holds 20 less. The page looks
  // affordable, but the transaction is refused.
  city.root->GameboardModel->ChangeShownAmount("Coin", 20);  // the save has less than the counter
  ASSERT_TRUE(offer->MeetsAllRequirements());
  EXPECT_TRUE(canBuy());
  offer->TryCompleteProject();
  city.stage.frames(60);
  EXPECT_EQ(top(), "EnhancementDialog") << "what was refused must not be celebrated";
  city.root->GameboardModel->ChangeShownAmount("Coin", -20);
  EXPECT_FALSE(canBuy());
  // The save holds price - 20, and price + 20 comes on top, which makes twice the price. Paying
  // once leaves exactly the price, as checked below.
  city.root->CitySim->Earnings.Grant(CityEarnings::CollectReason::CAR_TAP, "Coin", price + 20);  // not yet saved
  ASSERT_TRUE(offer->MeetsAllRequirements());
  offer->TryCompleteProject();
  // The second call stands for a hasty second tap. Were it to count, the coins would be gone and
  // the book would be two pages further.
  offer->TryCompleteProject();
  until([&] { return top() == "ProjectCompleteDialog"; });
  city.stage.frames(2);
  const engine::SceneObject& news = *city.find("Dialogs")->children().back();
  EXPECT_EQ(news.find("Header")->get<engine::Label>()->text(), "Project complete");
  EXPECT_EQ(blob.ProjectScheduleProgress.Items().valueOr("ScheduleYellow", 0), 1);
  EXPECT_EQ(blob.Inventory["Coin"], price);
  // Of the 100 points, 3 are left: neither the whole surplus nor nothing.
  EXPECT_EQ(blob.Inventory["EPYellow"], 3) << "the next page must not begin at 0";
}

TEST_F(ProjectBooks, APageThatGivesAParkShowsItsStickerBesideIt) {
  blob.DiscoveredIds.Add("EPYellow");
  city.skipDialogs();
  until([&] { return top() == "ProjectCompleteDialog"; });  // these points are new to the player
  ToDoList::Instance().Controller()->OnBackButton();
  // Page 0 shows the sticker alone, and page 7, which gives a park, shows the other picture. The
  // progress is set directly, so the pages between needn't be bought.
  for (const auto& [page, pictureName] : {std::pair(0, "Sticker"), std::pair(7, "AndPark")}) {
    SCOPED_TRACE(page);
    city.stage.frames(60);
    blob.ProjectScheduleProgress.Set("ScheduleYellow", page);
    ShowProjectBooks(db.GetDataByTypeAndId<ProtoProjectSchedule>("ScheduleYellow"));
    until([&] { return top() == "EnhancementDialog"; });
    city.stage.frames(60);
    const auto& offer = *city.find("Panels")->below<EnhancementContentViewModel>();
    // Goes through all the pictures, as the wrong ones have to be hidden, too.
    for (const engine::SceneObject* picture : offer.object().find("Picture")->children())
      EXPECT_EQ(picture->active(), picture->name() == pictureName) << picture->name();
    ToDoList::Instance().Controller()->OnBackButton();
  }
}

TEST_F(ProjectBooks, APlayerWhoLacksCoinsReadsHowLongTheCityTakesToEarnThem) {
  city.skipDialogs();
  blob.Inventory.Set("Coin", 0);
  blob.Cities["0"]->AverageCurrencyPerHour.Set("Coin", 100);
  acceptSave();
  // At 100 coins an hour, 520 take 5.2 hours, which is given as 5, and 30 take 0.3 hours, which is
  // 18 minutes.
  for (const auto& [missing, time] : {std::pair(520, "about 5 h."), std::pair(30, "about 18 min.")}) {
    ShowOutOfCurrency(missing);
    until([&] { return top() == "OutOfCurrencyDialog"; });
    city.stage.frames(30);
    const engine::SceneObject* dialog = UIContext::Instance().DialogRoot->children().back();
    const std::string hint = dialog->find("Hint")->get<engine::Label>()->text();
    EXPECT_THAT(hint, testing::HasSubstr(time));
    ToDoList::Instance().Controller()->OnBackButton();
    city.stage.frames(60);
  }
}

}  // namespace
}  // namespace game
