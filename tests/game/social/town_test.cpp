// Two players on one backend, each with the whole game on their own device. One of them plays at a time.
#include <gtest/gtest.h>

#include <glm/common.hpp>
#include <glm/geometric.hpp>
#include <set>

#include "engine/device/preferences.h"
#include "engine/device/screen.h"
#include "engine/scene/world.h"
#include "engine/ui/label.h"
#include "engine/ui/pointer/event_system.h"
#include "engine/ui/widgets/text_field.h"
#include "game/city/agents/city_sim.h"
#include "game/city/board/gameboard_model.h"
#include "game/input/input_system.h"
#include "game/neighbours/players/player_name_cache.h"
#include "game/play/board/gameboard_input_system.h"
#include "game/play/hud/hud_root.h"
#include "game/play/hud/hud_screens.h"
#include "game/play/hud/screen_requests.h"
#include "game/play/markers/guitar_pick.h"
#include "game/play/projects/project_screens.h"
#include "game/play/tools/tool_screens.h"
#include "game/shell/city_covered.h"
#include "game/shell/local_player_info.h"
#include "game/shell/player_prefs.h"
#include "game/shell/sound.h"
#include "game/social/chat_row.h"
#include "game/social/contest_results.h"
#include "game/social/emoji_handle.h"
#include "game/social/player_name.h"
#include "game/social/social_button.h"
#include "game/social/social_panel.h"
#include "game/social/social_screens.h"
#include "game/social/visit.h"
#include "game/social/visit_views.h"
#include "game/transactions/actions/acknowledge_contest.h"
#include "game/transactions/actions/acknowledge_minigame_result.h"
#include "game/transactions/actions/set_minigame_result.h"
#include "game/transactions/actions/wander_citizen.h"
#include "game/transactions/processor/client_transaction_processor.h"
#include "game/ui/context/ui_context.h"
#include "game/view/audio/sound_system.h"
#include "game/view/camera/gameboard_camera_system.h"
#include "sdk/bootstrap/sdk.h"
#include "tests/kit/changed_save.h"
#include "tests/kit/game_server/game_calls.h"
#include "tests/kit/scene/fingers.h"
#include "tests/kit/start/served.h"

namespace game {
namespace {

using base::Value;
// Plays visits, contests, names and chat through the whole game, against a backend whose services
// can be made to fail or answer late. Only one game runs at a time; changing players ends it and
// starts another from that player's folder, so whatever one player does reaches the other through
// the backend alone. Tests act through the screens, the models or simulated fingers, then run the
// game until a condition holds. To show that something does not happen, they let a number of
// frames pass and look again.
constexpr int64_t kSelma = 30000000003;  // a neighbour whom the computer plays

// Each folder keeps one player's device, so a player who comes back finds the same account and
// save. The root belongs to the running game: after it ends, the root and all references taken
// from it are dead and must be fetched again, as playAs does.
struct Town : kit::ServedGame {
  ModelRoot& playAs(const base::TempFolder& device) {
    game.end();
    // The preferences are shared by both players here, unlike the folders. Left alone, the
    // settings of the last player would show up in the next one's game.
    engine::preferences().removeAll();
    // The folder must be set before the login, or the game would start from the other player's
    // device.
    game.locations.player = device.path();
    root = &logIn();
    sync();
    game.stage.frames(100);
    skipDialogs("");
    return *root;
  }
  // Closes everything else on top. The results of a contest come only once, maybe at once, so they are left open.
  void skipDialogs(const std::string& screen, kit::Place place = kit::Place::current()) {
    // An empty name asks for no screen at all, since topScreen gives an empty text when nothing is
    // open.
    const auto isThere = [&] { return topScreen() == screen || topScreen() == "ContestResultsDialog"; };
    const auto closeOthers = [&] {
      // A non-empty name means that there is a controller, so it can be used here without a test.
      // One screen is closed per call, and the answer is worked out again afterwards because
      // closing may have brought up the wanted one.
      if (!isThere() && !topScreen().empty()) root->InnerToDoList->Controller()->OnBackButton();
      return isThere();
    };
    game.run(closeOthers, place);
  }
  // Goes to the host's city \"0\" without a game to play there, and returns once the city is on
  // the board and no longer covered.
  void beginVisit(int64_t host) {
    ShowVisit(host, "0", "");
    game.run([&] { return root->GameboardModel->IsVisiting(); });
    awaitNeighboursCity();
  }
  void awaitNeighboursCity() {  // until the loading screen is gone
    // Uses the controller without a test, so some screen must be on top, as the visit's own is
    // here.
    game.run([&] { return root->InnerToDoList->Controller()->EnabledUI() == nullptr; });
    game.stage.frames(2);
  }
  // The centre goes from the widget's own space to the world and then through the camera of the
  // UI, which gives the pixels that the fingers need.
  static glm::vec2 middleOf(const engine::SceneObject& widget) {  // on the screen
    const engine::Rect& rect = widget.need<engine::Rect>();
    return UIContext::Instance().UICamera->worldToScreen(rect.transform().toWorld({rect.box().centre(), 0}));
  }
  TileCoordinates tileInView() const {  // where the camera looks
    // Rounds down, not towards zero, so that places left of the origin find their tile too: -7.5
    // lies on tile -8.
    const glm::vec2 focus = glm::floor(root->GameboardCameraSystem->FocusPoint.Value());
    return {static_cast<int32_t>(focus.x), static_cast<int32_t>(focus.y)};
  }
  void sync() { wait(root->TransactionProcessor->SynchronizeAsync()); }
  int64_t playerId() const { return root->LocalPlayerInfo->Pid.Value().Value(); }
  ChatModel& teamChat() { return *root->ChatManager->GetChat(ChatManager::kTempTallmastConversationId); }
  bool hasMessage(const std::string& text) {
    return std::ranges::any_of(teamChat().Messages.Items(), [&](const auto& message) { return message->Text == text; });
  }
  std::string topScreen() const {
    const GameController* screen = root->InnerToDoList->Controller();
    return screen ? screen->Name() : "";
  }

  base::TempFolder ada, ben;
  ModelRoot* root = nullptr;
};

TEST_F(Town, AVisitToACityThatCannotBeShownLeadsHome) {
  playAs(ada);
  // Throwing while the neighbour's city is being bound stands for a city that cannot be built. At
  // home the handler does nothing, so the way back works.
  const base::Subscription boundSubscription = root->GameboardModel->Bound.on([this] {
    if (root->GameboardModel->IsVisiting()) throw base::NotFound("a house of another version");
  });
  ShowVisit(kSelma, "0", "");
  // The visit has to be seen on top first. Waiting only for its absence would succeed at once,
  // before the trip had begun.
  game.run([&] { return topScreen() == "Visit"; });
  game.run([&] { return topScreen() != "Visit"; });  // not stuck on the way
  // Compares addresses: the board must hold the player's own save again, not one that looks the
  // same.
  EXPECT_EQ(root->GameboardModel->Blob().get(), &root->LocalPlayerInfo->Blob);
  game.end();
}

TEST_F(Town, AVisitorLooksAroundAndLikesTheCityOnceAnHour) {
  playAs(ben);
  const int64_t benId = playerId();
  // Kept to recognise this city later: when the other player arrives, the same number shows that
  // the board holds Ben's city.
  const int32_t salt = root->GameboardModel->City()->Salt;
  game.run([&] { return teamChat().LastFetchSucceeded.Value(); });
  wait(teamChat().SendMessage("Come and see!", ChatMessage::Meta(ChatMessage::MessageType::Chat), "en"));

  playAs(ada);
  game.run([&] { return hasMessage("Come and see!"); });
  ShowVisit(benId, "0", "");
  skipDialogs("Visit");
  game.run([&] { return root->GameboardModel->IsVisiting() && topScreen() == "Visit"; });
  EXPECT_EQ(root->GameboardModel->City()->Salt, salt);
  root->GameboardModel->SendLike({-5, 2}, "like");
  game.run([&] { return root->InnerToDoList->Controller()->EnabledUI() == nullptr; });  // the loading screen is gone
  game.stage.frames(60);
  // The point is the middle of tile -8, -2 on the ground, turned into pixels. The loading screen
  // must be gone by now, or it would take the tap.
  kit::Fingers(game.stage).tap(UIContext::Instance().CityCamera->worldToScreen({-7.5f, 0, -1.5f}));
  game.run([&] { return topScreen() == "BuildingInspect"; });  // the neighbour's shop
  root->InnerToDoList->Controller()->OnBackButton();
  game.run([&] { return topScreen() == "Visit"; });
  root->BackButtonStack->OnBackButton();
  EXPECT_TRUE(root->GameboardModel->IsVisiting()) << "the city must not change before the clouds cover it";
  game.run([&] { return !root->GameboardModel->IsVisiting(); });
  // There is nobody to send a like to at home, so the handler must be empty again once the visit
  // is over.
  EXPECT_FALSE(root->GameboardModel->SendLike);
  EXPECT_EQ(root->GameboardModel->Blob().get(), &root->LocalPlayerInfo->Blob);
  // The time of the visit is written to the visitor's own save. The second visit below finds it
  // there and shows the handle in its cooldown.
  game.run([&] { return root->LocalPlayerInfo->Blob.LastVisitTimes.contains(benId); });
  game.run([&] { return !backend.received("messaging").empty(); });
  EXPECT_EQ(backend.received("messaging").back()["player"].asText(), std::to_string(benId)) << "his phone tells him";
  sync();
  LeaveVisit();  // a second tap, already at home: it must not hold up the next visit
  ShowVisit(benId, "0", "");
  skipDialogs("Visit");
  game.run([&] { return root->GameboardModel->IsVisiting() && !root->InnerToDoList->Controller()->EnabledUI(); });
  game.stage.frames(2);
  EXPECT_EQ(engine::World::current().first<EmojiHandleViewModel>()->GetState(), EmojiHandleViewModel::State::COOLDOWN);
  LeaveVisit();
  game.run([&] { return !root->GameboardModel->IsVisiting(); });

  playAs(ben);
  // Ben's game learns of the visit only through the backend, as it was not running when Ada came.
  game.run([&] { return root->GameboardModel->VisitData.Count() >= 1; });
  game.end();
}

TEST_F(Town, TheWinnerOfAContestHoldsThePrize) {
  playAs(ben);
  // The number belonging to the present moment is the contest still going on, so the one before is
  // the last that has ended.
  const int32_t lastContest = AcknowledgeContest::GetContestNum(base::offsetNow()) - 1;
  // The points are written to the save on the backend, and the sync that follows brings them to
  // the device.
  kit::editSave(backend, sdk::Pid(playerId()), [&](PlayerBlob& blob) { blob.Rep.Set(lastContest, 900); });
  sync();
  game.run([&] { return AnyCompletedContests(root->LocalPlayerInfo->Blob); });
  for (const bool isPaused : {true, false}) game.stage.app->setPaused(isPaused);  // the contest ended in between
  skipDialogs("ContestResultsDialog");
  const auto towers = [&] { return root->LocalPlayerInfo->Blob.Storage.Items().valueOr("BuildingHighrise", 0); };
  EXPECT_EQ(towers(), 0);
  // The call gives the number of receivers, so 1 shows that the button led somewhere. The tower is
  // counted before and after, because it may come only with this press.
  EXPECT_EQ(engine::callByName(engine::World::current().find("ContestResultsDialog"), "OnButtonPressed"), 1);
  game.run([&] { return towers() == 1 && topScreen() == "Merge"; });
  EXPECT_FALSE(AnyCompletedContests(root->LocalPlayerInfo->Blob));
  // A small action after the prize gives the push something to send. Had game and server worked
  // out different saves, the push would not report all changes as taken.
  wait(root->TransactionProcessor->CommitAsync(std::make_shared<WanderCitizen>(1, 0)));
  EXPECT_EQ(wait(root->TransactionProcessor->PushAsync()).ResultType, PushResultType::PushedAllChanges)
      << "the winner's save must still match the server's";
  game.end();
}

TEST_F(Town, TheChestWonAtANeighboursOpensAtHome) {
  playAs(ben);
  const int64_t benId = playerId();
  playAs(ada);
  // Three balls were used, and six kinds of prize were won, seven of each. The entry is stored
  // under the visitor, with Ben as the host.
  std::vector<MinigameResult> results{{"usedBalls", 3}};
  for (const char* item : {"Coin", "EPYellow", "EPGreen", "EPViolet", "EPPink", "EPWhite"})
    results.push_back({item, 7});
  wait(root->TransactionProcessor->CommitAsync(
      std::make_shared<SetMinigameResult>(benId, "0", "PachinkoVisit", results)));
  const int32_t points = root->LocalPlayerInfo->Blob.Inventory["EPYellow"];
  ShowVisit(benId, "0", "PachinkoVisit");
  game.run([&] { return root->GameboardModel->IsVisiting(); });
  game.run([&] { return topScreen() == "CollectDialog"; });
  // The dialog is already open here, so the board must have gone home before it, not after.
  EXPECT_FALSE(root->GameboardModel->IsVisiting()) << "the player's own counters are at home";
  root->InnerToDoList->Controller()->OnBackButton();
  game.run([&] { return topScreen() != "CollectDialog"; });
  EXPECT_EQ(root->LocalPlayerInfo->Blob.Inventory["EPYellow"], points + 7);
  // Collecting takes the entry away. If it stayed, the same chest could be opened again.
  EXPECT_FALSE(root->LocalPlayerInfo->Blob.Minigames.ContainsKey("PachinkoVisit"));
  game.end();
}

// A phone opens with its own save, and the newer one arrives a moment later.
TEST_F(Town, AGameFinishedOnAnotherPhoneDoesNotBeginAgain) {
  playAs(ada);
  const auto commit = [&](auto action) { return wait(root->TransactionProcessor->CommitAsync(action)); };
  commit(
      std::make_shared<SetMinigameResult>(kSelma, "0", "PachinkoVisit", std::vector<MinigameResult>{{"usedBalls", 1}}));
  {
    // The inner block ends the subscription, which refers to local variables, before the real
    // visit below binds the board again.
    const auto visit = std::make_shared<VisitController>(*root, kSelma, "0", "PachinkoVisit", VisitBegunBy::Player);
    // Starts with the answer that would be wrong, so the check also fails if the board is never
    // bound.
    auto state = GameController::State::READY;
    const base::Subscription boundSubscription = root->GameboardModel->Bound.on([&] { state = visit->CheckState(); });
    // Goes back to the last synced save and then repeats the newer actions on it. The board is
    // bound in between, when the save does not know the game yet, and the visit must wait instead
    // of giving up.
    wait(root->TransactionProcessor->LoadLastSyncedBlobAndRebaseAsync());
    EXPECT_EQ(state, GameController::State::PENDING) << "the action that began the game has yet to be repeated";
  }
  ShowVisit(kSelma, "0", "PachinkoVisit");
  // Finishes the game while the trip is still under way, as another phone would.
  commit(std::make_shared<AcknowledgeMinigameResult>("0", "PachinkoVisit", base::offsetNow()));
  bool hasVisited = false;
  game.run([&] {
    // Asked on every pass, because a short visit could begin and end before the run is over and
    // leave no trace.
    hasVisited |= root->GameboardModel->IsVisiting();
    return topScreen() != "Visit" && !root->InnerToDoList->Contains("Visit");
  });
  EXPECT_FALSE(hasVisited);
  game.end();
}

TEST_F(Town, AGameLeftEarlyWaitsAtTheStadium) {
  playAs(ada);
  // The handle exists only while the guest is being invited to play, so looking for it answers the
  // question.
  const auto invited = [] { return engine::World::current().find("VisitPickHandle") != nullptr; };
  ShowVisit(kSelma, "0", "PachinkoVisit");
  game.run(invited);
  engine::PointerEvent finger;
  engine::eachWithRole<engine::IClickHandler>(*engine::World::current().find("VisitPickHandle"),
                                              [&](engine::IClickHandler& role) { role.OnPointerClicked(finger); });
  game.run([&] { return topScreen() != "Visit"; });
  game.stage.frames(60);
  EXPECT_FALSE(invited());
  root->InnerToDoList->Controller()->OnBackButton();
  game.run([&] { return topScreen() == "Visit"; });
  EXPECT_TRUE(invited());
  const auto* bubble = engine::World::current().find("MinigameGuitarPick")->get<GuitarPick>();
  // Two places far apart, so that the stadium lies on different sides of the view. The bubble must
  // keep to the edge of the screen instead of leaving it.
  for (const glm::vec2 place : {glm::vec2(-20, 0), glm::vec2(20, 20)}) {
    root->GameboardCameraSystem->LookAtMe(place, 0.01f);
    game.stage.frames(120);
    // The viewport runs from 0 to 1 both ways, whatever the size of the screen, so being in view
    // means lying strictly between them.
    const glm::vec3 shownAt = UIContext::Instance().UICamera->worldToViewport(bubble->transform().position());
    EXPECT_TRUE(bubble->RoomScale == 1 && shownAt.x > 0 && shownAt.x < 1 && shownAt.y > 0 && shownAt.y < 1)
        << "the way to the game must stay in view, wherever the guest looks";
  }
  LeaveVisit();
  game.run([&] { return topScreen() != "Visit"; });
  EXPECT_FALSE(invited()) << "the ball belongs to the neighbour's stadium";
  // Leaving does not end the game: the player's own city still names Selma as its host. The next
  // check needs this, as without an unfinished game there would be nothing to offer.
  ASSERT_EQ(root->GameboardModel->City()->MinigameHosts.valueOr("PachinkoVisit", 0), kSelma);
  // Raised by hand, as if a start had come upon the unfinished game.
  root->GameboardModel->UnfinishedVisitFound.raise(sdk::Pid(kSelma), "0", "PachinkoVisit");
  EXPECT_FALSE(root->InnerToDoList->Contains("Visit")) << "the next start must not take the player there again";
  game.end();
}

TEST_F(Town, AVisitBeginsAtTheStreetAndEndsWhereTheCameraWas) {
  playAs(ada);
  root->LocalPlayerInfo->Blob.Flags.Set("camera", 1);  // no lesson moves the camera any more
  kit::acceptSave(*root->TransactionProcessor);
  GameboardCameraSystem& camera = *root->GameboardCameraSystem;
  const glm::vec2 meadow(5, 9);
  // A smaller zoom shows more of the city, so the visit, which begins nearer to the street, must
  // have a greater one.
  constexpr float kFar = 0.3f;
  camera.LookAtMe(meadow, 0.01f);
  camera.Zoom.SetValue(kFar);
  game.stage.frames(2);
  // Noted before anything moves the camera, to be compared after the visit.
  const float pitch = camera.Pitch.Value(), yaw = camera.Yaw.Value();
  camera.SetCameraOffset({0.3f, 0.1f}, 0);  // an advisor speaks
  beginVisit(kSelma);
  EXPECT_EQ(camera.Offset.Value(), glm::vec2(0));
  const TileCoordinates tile = tileInView();
  // Asking for the zone makes sense only for a tile that the board has, so the test stops here if
  // it does not.
  ASSERT_TRUE(root->GameboardModel->Has(tile.index));
  EXPECT_GE(root->GameboardModel->ZoneAt(tile.index), ZoneType::HOME)
      << "the camera looks at a meadow at " << tile.x << ", " << tile.y;
  EXPECT_GT(camera.Zoom.Value(), kFar);
  EXPECT_EQ(UIContext::Instance().VisitBar->below<VisitBarViewModel>(engine::Search::All)->GetFigure(),
            PersonModelOf(kSelma));
  // Selma's land reaches further than the player's own.
  glm::vec2 farthest = camera.FocusPoint.Value();
  // Looks for the house farthest from the origin, measured at the middle of its tile. This place
  // lies beyond the land of the player's own city.
  for (const int32_t home : root->GameboardModel->GetTilesByType(ZoneType::HOME)) {
    const glm::vec2 place = glm::vec2(TileCoordinates(home).x, TileCoordinates(home).y) + 0.5f;
    if (glm::length(place) > glm::length(farthest)) farthest = place;
  }
  camera.LookAtMe(farthest, 0.01f);
  game.stage.frames(2);
  const glm::vec2 middle = glm::vec2(engine::screenSize()) * 0.5f;
  // A short drag makes the camera apply its limits. If those were still the limits of the player's
  // own city, it would be pulled back by more than one tile.
  kit::Fingers(game.stage).drag(middle, middle + glm::vec2(30, 0));
  game.stage.frames(60);
  EXPECT_LT(glm::distance(camera.FocusPoint.Value(), farthest), 1);
  // The panel is left open on purpose, because leaving must close it too.
  root->GameboardInputSystem->Inspect(tile);
  game.run([&] { return topScreen() == "BuildingInspect"; });
  game.stage.frames(60);
  // A quarter turn, so that the yaw compared below must have been put back and not merely left
  // alone.
  camera.SetYaw(yaw + 90);
  LeaveVisit();
  game.run([&] { return !root->GameboardModel->IsVisiting(); });
  game.stage.frames(2);  // later, the first quest shows its road
  EXPECT_LT(glm::distance(camera.FocusPoint.Value(), meadow), 0.01f);
  EXPECT_EQ(camera.Zoom.Value(), kFar);
  EXPECT_NEAR(camera.Pitch.Value(), pitch, 0.1f);
  EXPECT_NEAR(camera.Yaw.Value(), yaw, 0.1f);
  game.stage.frames(60);
  EXPECT_NE(topScreen(), "BuildingInspect") << "the panel of the neighbour's house must close when the visit ends";
  game.end();
}

TEST_F(Town, CoinsCaughtOnTheWayToANeighbourAreKept) {
  playAs(ada);
  // Slow storage draws out the trip, which leaves time to catch coins on the way.
  backend.fault("storage", "delay", -1, 3);
  ShowVisit(kSelma, "0", "");
  const int32_t coins = root->LocalPlayerInfo->Blob.Inventory["Coin"];
  int32_t caught = 0;
  const auto muted = [&] { return root->SoundSystem->GetGroupMute(ProtoSoundGroup::fx); };
  game.run([&] {
    if (muted()) backend.fault("storage", "delay", 0);  // while the waiting music plays
    // Tested before the next coin is granted, so that each coin counted was earned before the
    // neighbour's city appeared.
    if (root->GameboardModel->IsVisiting()) return true;
    root->CitySim->Earnings.Grant(CityEarnings::CollectReason::CAR_TAP, "Coin", 1);
    // Counts the coin, then answers false, so the run goes on to the next frame.
    return ++caught, false;
  });
  // At least this many, since the city may earn coins of its own in the meantime.
  game.run([&] { return root->LocalPlayerInfo->Blob.Inventory["Coin"] >= coins + caught; });
  awaitNeighboursCity();
  EXPECT_FALSE(muted()) << "the waiting music is over";
  game.end();
}

TEST_F(Town, ASmileIsLeftAtABuilding) {
  playAs(ben);
  const int64_t benId = playerId();
  playAs(ada);
  beginVisit(benId);
  const TileCoordinates house = tileInView(), meadow(5, 9);
  auto& smile = *engine::World::current().first<EmojiHandleViewModel>();
  const UIContext& context = UIContext::Instance();
  game.stage.frames(60);  // until the panels are in their places
  kit::Fingers fingers(game.stage);
  int pressesInCity = 0;
  // Counts the presses that get through to the city. Both taps land on panels, so none may.
  const base::Subscription presses = root->GameboardInputSystem->OnPressed.on([&] { ++pressesInCity; });
  const glm::vec2 panel = middleOf(*smile.object().parent()->find("Card/Tip"));
  for (const glm::vec2 touched : {panel, middleOf(*context.VisitBar->find("City"))}) fingers.tap(touched);
  EXPECT_EQ(pressesInCity, 0) << "the panels take all touches";
  // A house, the panel, a meadow and the house again. The two bad places come after a good one,
  // which shows that a smile already placed is taken back; the last one leaves it on the house for
  // the end of the visit.
  for (const auto& tile : std::vector<std::optional<TileCoordinates>>{house, std::nullopt, meadow, house}) {
    const glm::vec2 to =
        tile ? glm::vec2(context.CityCamera->worldToScreen({tile->x + 0.5f, 0, tile->y + 0.5f})) : panel;
    // The handle is measured anew each time, because the drag before may have left it elsewhere.
    fingers.drag(middleOf(smile.object()), to);
    EXPECT_EQ(smile.GetState() == EmojiHandleViewModel::State::PLACED, tile == house);
    EXPECT_EQ(smile.GetEmojiCoord(), tile == house ? tile : std::nullopt);
    game.stage.frames(30);
  }
  // The smile is sent when the visit is recorded. From then on its tile must be forgotten.
  game.run([&] { return root->LocalPlayerInfo->Blob.LastVisitTimes.contains(benId); });  // the game may end there
  EXPECT_EQ(smile.GetEmojiCoord(), std::nullopt) << "it would be sent twice";
  game.end();
}

TEST_F(Town, AsksForANameOnceWherePeoplePlayTogether) {
  playAs(ada);
  root->GameboardModel->SocialEnabled = true;
  // Banking gold is one of the moments that ask for a name, provided that the social part is
  // enabled. It is used again below to show that a known name brings no second question.
  root->GameboardModel->BankGoldOffline();
  game.run([&] { return topScreen() == "NameSetDialog"; });
  root->InnerToDoList->Controller()->OnBackButton();
  game.stage.frames(10);
  EXPECT_EQ(topScreen(), "NameSetDialog") << "the dialog must stay open until there is a name";
  PlayerPrefsManager::PreferredName.Set("Ada");
  root->InnerToDoList->Controller()->Exit();
  root->GameboardModel->BankGoldOffline();
  game.stage.frames(10);
  EXPECT_EQ(topScreen(), "");
  game.end();
}

// The name is written on the town square.
TEST_F(Town, AsksAgainForANameIfTheGameEndedOnTheQuestion) {
  playAs(ada);
  NameRequested().raise();
  game.run([&] { return topScreen() == "NameSetDialog"; });
  // The game ends with the question unanswered, so the next start has to remember that a name is
  // still wanted.
  game.end();
  root = &logIn();
  root->LocalPlayerInfo->Blob.Flags.Set("camera", 1);  // no lesson holds the camera
  // Eight rounds of opening the storage and closing it again. The pause of thirty frames after
  // each is too short for the question to come in between.
  for (int tool = 0; tool < 8; ++tool) {
    ShowStorage();
    game.stage.frames(15, 0.1);
    skipDialogs("");
    game.stage.frames(30, 0.1);
    ASSERT_NE(topScreen(), "NameSetDialog") << "the player is busy";
  }
  // Now the player is left alone, and the question must come by itself.
  skipDialogs("NameSetDialog");
  const auto enter = [](const char* name) {
    auto* field = engine::World::current().first<engine::TextField>();
    field->setText(name);
    // The field may sit deep inside the dialog, so this climbs from parent to parent until one of
    // them takes the call, and stops there so that the name is submitted once.
    for (auto* object = &field->object(); object && engine::callByName(object, "OnSubmit") == 0;)
      object = object->parent();
  };
  enter("  ");
  EXPECT_EQ(engine::World::current().first<engine::TextField>()->text(), "") << "blanks are not a name";
  enter("Merde");
  // Waits for either outcome, so that a name wrongly accepted fails in the next line instead of
  // keeping the run waiting.
  game.run([&] { return engine::World::current().find("Refused") || topScreen() != "NameSetDialog"; });
  ASSERT_EQ(topScreen(), "NameSetDialog") << "neighbours must not read this name";
  engine::World::current().first<engine::TextField>()->edited.raise();
  game.stage.frames(2);
  EXPECT_FALSE(engine::World::current().find("Refused")) << "the player is writing another one";
  enter("Ada");
  game.run([&] { return topScreen() != "NameSetDialog"; });
  EXPECT_FALSE(IsNameMissing(*root->LocalPlayerInfo));
  game.end();
}

TEST_F(Town, AsksAgainForANameAlsoIfThePlayerWasNotLoggedInYet) {
  backend.setUnreachable(true);
  // Only starts the game. A login could not succeed while the backend is out of reach.
  game.play();
  // Asks before the player's account is known. The need for a name must outlast this game and be
  // found again after the login.
  RequirePlayerName();
  game.end();
  backend.setUnreachable(false);
  EXPECT_TRUE(IsNameMissing(*logIn().LocalPlayerInfo));
}

TEST_F(Town, LearnsANameThatWasChosenWithoutTheServices) {
  playAs(ada);
  ChatModel& notices = *root->ChatManager->GetChat(ChatManager::kTempNameChangeConversationId);
  game.run([&] { return notices.LastFetchSucceeded.Value(); });
  // The name is carried in the metadata of the notices, so that is where it is looked for, not in
  // their text.
  const auto isKnownAs = [&](const char* name) {
    return std::ranges::any_of(notices.Messages.Items(), [&](const ChatMessagePtr& message) {
      return message->Metadata[ChatMessage::kMetadataKeyName] == base::Value(name);
    });
  };
  const auto choose = [&](const char* name) {
    ShowNameChange();
    game.run([&] { return topScreen() == "NameChangeDialog"; });
    engine::World::current().first<engine::TextField>()->setText(name);
    engine::callByName(engine::World::current().find("NameChangeDialog"), "OnSubmit");
    game.run([&] { return topScreen() != "NameChangeDialog"; });
  };
  backend.setUnreachable(true);
  choose("Ada");
  // Gives the first attempt to send time to fail, so that the notice must be sent again once the
  // services are back.
  game.stage.frames(100, 0.1);
  backend.setUnreachable(false);
  game.run([&] { return isKnownAs("Ada"); });

  // Another phone has a newer name.
  backend.setUnreachable(true);
  choose("Anna");
  // Changed on the backend while this phone is still cut off, so after the return the save from
  // the backend meets the name chosen here, and wins.
  kit::editSave(backend, sdk::Pid(playerId()), [](PlayerBlob& blob) { blob.PlayerName.SetValue("Ann"); });
  backend.setUnreachable(false);
  game.run([&] { return root->LocalPlayerInfo->Blob.PlayerName.Value() == "Ann"; });
  // The old notice could still be waiting to be sent. These frames give it the time to appear if
  // it had not been dropped.
  game.stage.frames(300, 0.1);
  EXPECT_FALSE(isKnownAs("Anna"));
  game.end();
}

TEST_F(Town, HearsOfPointsThatWereWonWithoutTheServices) {
  playAs(ada);
  ChatModel& notices = *root->ChatManager->GetChat(ChatManager::kTempNotificationConversationId);
  game.run([&] { return notices.LastFetchSucceeded.Value(); });
  const auto noticeCount = [&] {
    return std::ranges::count(notices.Messages.Items(), "ScoreChange",
                              [](const auto& message) { return message->Text; });
  };
  // Notices from before may be in the conversation already, so only a rise above this count shows
  // that a new one arrived.
  const auto before = noticeCount();
  backend.setUnreachable(true);
  root->GameboardModel->ContestPointsChanged.raise();
  game.stage.frames(100, 0.1);
  backend.setUnreachable(false);
  game.run([&] { return noticeCount() > before; });
  game.end();
}

TEST_F(Town, ReadsWhatWasSaidWhileAnotherPageWasOpen) {
  playAs(ada);
  game.run([&] { return teamChat().LastFetchSucceeded.Value(); });
  ShowSocialPanel();
  skipDialogs("SocialPanel");
  auto& panel = *UIContext::Instance().PanelRoot->below<SocialPanelViewModel>();
  panel.SelectGames();
  game.stage.frames(30);
  sdk::conversation::Message message;
  message.Pid = sdk::Pid(playerId() + 1);
  // One above the last id, so that it counts as a new message. The sender is somebody else,
  // because one's own messages do not raise the badge.
  message.MessageId = teamChat().LastChatMessageId + 1;
  message.Text = "Hello";
  message.Meta = ChatMessage::Meta(ChatMessage::MessageType::Chat);
  teamChat().Received(message);
  EXPECT_EQ(panel.GetChatBadge(), 1);
  panel.SelectChat();
  game.stage.frames(2);
  EXPECT_EQ(panel.GetChatBadge(), 0);
  const auto rows = engine::World::current().all<ChatMessageViewModel>();
  const auto row = std::ranges::find(rows, message.Text, &ChatMessageViewModel::Message);
  ASSERT_NE(row, rows.end());
  // A set, since a property may be announced many times while the question is only whether both
  // were announced at all.
  std::set<std::string> renewed;
  base::Subscriptions subscriptions;
  for (const char* name : {"GetAge", "GetAgeKey"})
    subscriptions += (*row)->OnProperty(name, [&renewed, name] { renewed.insert(name); });
  // 650 steps of 0.1 come to 65 seconds, enough for an age told in minutes to change.
  game.stage.frames(650, 0.1);
  EXPECT_EQ(renewed.size(), 2u) << "an old message must not say that it was written now";

  // The number on the button leads to the messages, whichever page was open last.
  panel.SelectContest();
  root->InnerToDoList->Controller()->OnBackButton();
  skipDialogs("");
  game.run([] { return !CityCoverHolds().held(); });
  // An hour ahead of this phone, which would make the age negative if it were simply subtracted.
  message.CreationTime = {base::utcNow().ticks + base::TimeSpan::kHour};
  // The player's own message comes first and must neither ring nor count. The neighbour's then
  // does both, which leaves the badge at 1.
  for (const bool isOwn : {true, false}) {
    bool hasRung = false;
    const auto soundSubscription = AudioRaised().on([&](const auto& sound) { hasRung |= sound.id == "Message"; });
    ++message.MessageId;
    message.Pid = sdk::Pid(playerId() + (isOwn ? 0 : 1));
    teamChat().Received(message);
    EXPECT_EQ(hasRung, !isOwn);
  }
  const SocialButtonViewModel& button = *SocialButtonViewModel::Instance();
  ASSERT_EQ(button.GetBadge(), 1);
  root->ScreenRequests->TeamRequested.raise();
  skipDialogs("SocialPanel");
  // The contest was open last, yet the unread message takes the player to the chat.
  EXPECT_EQ(button.LastPanel(), SocialPage::CHAT);
  game.stage.frames(2);
  for (const ChatMessageViewModel* row : engine::World::current().all<ChatMessageViewModel>())
    EXPECT_GE(row->GetAge(), 0) << "the clock of the neighbour's phone is fast";

  root->InnerToDoList->Controller()->OnBackButton();
  skipDialogs("");
  ++message.MessageId;
  teamChat().Received(message);
  root->ScreenRequests->TeamGamesRequested.raise();
  skipDialogs("SocialPanel");
  EXPECT_EQ(button.UnreadMessageCount.Value(), 1) << "only the games were shown";

  root->InnerToDoList->Controller()->OnBackButton();
  skipDialogs("");
  // The button is gone from here on, so the reference taken above must not be used any more. The
  // request below has to open the panel without it.
  engine::destroy(engine::Ref<engine::SceneObject>(SocialButtonViewModel::Instance()->object()));
  game.stage.frames(2);
  root->ScreenRequests->TeamRequested.raise();
  skipDialogs("SocialPanel");  // a task may lead there without the button
  game.end();
}

TEST_F(Town, TheListOfGamesLeadsToTheNeighbour) {
  playAs(ada);
  // Asks for the neighbour's game ahead of time, so that the list has something to show once the
  // answer is in.
  root->PlayerNameCache->GetPlayerMinigame(kSelma, "0");
  ShowSocialPanel();
  skipDialogs("SocialPanel");
  UIContext::Instance().PanelRoot->below<SocialPanelViewModel>()->SelectGames();
  auto& page = *engine::World::current().first<GamePanelViewModel>();
  game.run([&] { return !page.IsEmpty(); });
  // The last row of the list is the one tapped, and it must lead to the city of the player it
  // names.
  page.ChatContent->children().back()->get<ChatMessageViewModel>()->PlayTeamGame();
  game.run([&] { return root->GameboardModel->IsVisiting(); });
  game.end();
}

TEST_F(Town, ShowsTheLastWinnersWhenTheirPointsArriveLate) {
  playAs(ada);
  ShowSocialPanel();
  skipDialogs("SocialPanel");
  auto& panel = *UIContext::Instance().PanelRoot->below<SocialPanelViewModel>();
  panel.SelectContest();
  game.stage.frames(2);
  const auto ownRows = [] {
    return std::ranges::count_if(engine::World::current().all<ChatMessageViewModel>(), &ChatMessageViewModel::IsSelf);
  };
  EXPECT_EQ(ownRows(), 1) << "players without points are in the list, too";
  PlayerNameCache& players = *root->PlayerNameCache;
  Contest& last = players.GetContest(players.CurrentContestNum.Value() - 1);
  // Points arrive only now, with the page already open: 900, 800, 700 and 600 for ranks one to
  // four. Three of the four become winners, and the first is the player with 900.
  for (const int32_t rank : {1, 2, 3, 4}) last.UpdatePlayer(playerId() + rank, 1000 - 100 * rank);
  game.stage.frames(2);
  const auto& page = *engine::World::current().first<ContestPanelViewModel>();
  const std::vector<std::string> winners = page.GetPreviousWinners();
  ASSERT_EQ(winners.size(), 3u);
  EXPECT_EQ(winners.front(), players.GetPlayerName(playerId() + 1).Value());

  Contest& contest = players.CurrentContest();
  // Twenty others with 899 down to 880 points fill the list, so the own row no longer fits beside
  // the leaders.
  for (int32_t other = 1; other <= 20; ++other) contest.UpdatePlayer(playerId() + other, 900 - other);
  game.run([&] {  // or the button would announce this rank again
    return root->LocalPlayerInfo->Blob.LastSeenRank[contest.contestNum] == contest.GetRank(playerId());
  });
  EXPECT_EQ(ownRows(), 1);
  game.stage.frames(4);
  // A position of 1 is the top of the list and 0 the bottom.
  EXPECT_GT(page.ScrollView->position().y, 0.9f) << "players without points see who leads";
  game.run([&] {                            // until the player's own row, below the others, is in view
    // 500 points are fewer than any of the twenty have, so the own row belongs below them and the
    // list must scroll down to it.
    contest.UpdatePlayer(playerId(), 500);  // a late answer of the services may have replaced it
    return page.ScrollView->position().y < 0.5f;
  });
  EXPECT_EQ(ownRows(), 1);
  // Leaving the page and coming back must not lose the winners.
  panel.SelectChat();
  panel.SelectContest();
  EXPECT_EQ(page.GetPreviousWinners(), winners);
  game.end();
}

TEST_F(Town, KnowsTheOwnPointsButNoMedalBeforeTheLogin) {
  playAs(ada);
  kit::editSave(backend, sdk::Pid(playerId()),
                [](PlayerBlob& blob) { blob.Rep.Set(AcknowledgeContest::GetContestNum(base::offsetNow()), 14); });
  // Brings the points into the save on the device, which is all the next start has to go by.
  sync();
  game.end();
  backend.fault("identity", "503", -1);
  // The identity service keeps failing, so the game is only started, without waiting for a login.
  root = &game.play();
  game.stage.frames(100);
  skipDialogs("");
  ShowSocialPanel();
  skipDialogs("SocialPanel");
  UIContext::Instance().PanelRoot->below<SocialPanelViewModel>()->SelectContest();
  game.stage.frames(2);
  const auto rows = engine::World::current().all<ChatMessageViewModel>();
  const auto own = std::ranges::find_if(rows, &ChatMessageViewModel::IsSelf);
  ASSERT_NE(own, rows.end());
  EXPECT_EQ((*own)->GetRep(), 14);
  EXPECT_EQ((*own)->GetMedal(), 0) << "the neighbours may have more";
  game.end();
}

// Without the others' scores, this player would win.
TEST_F(Town, ShowsNoContestResultsUntilTheNeighboursAreKnown) {
  playAs(ada);
  const int32_t lastContest = AcknowledgeContest::GetContestNum(base::offsetNow()) - 1;
  kit::editSave(backend, sdk::Pid(playerId()), [&](PlayerBlob& blob) { blob.Rep.Set(lastContest, 1); });
  sync();
  // Each service fails on its own, with a fresh start, because the results depend on all three.
  // One alone must be enough to hold them back.
  for (const char* service : {"conversation", "storage", "game"}) {
    SCOPED_TRACE(service);
    game.end();
    backend.fault(service, "503", -1);
    root = &logIn();
    for (int frame = 0; frame < 300; ++frame) {
      game.stage.frame(0.1);
      // Looked at in every frame, since a dialog that opened and closed again would escape a
      // single look at the end.
      ASSERT_NE(topScreen(), "ContestResultsDialog");
    }
    backend.fault(service, "503", 0);
  }
  // The last game is still running and its service answers again, so the results come now without
  // another start.
  skipDialogs("ContestResultsDialog");
  root->InnerToDoList->Controller()->OnBackButton();
  game.run([&] { return !AnyCompletedContests(root->LocalPlayerInfo->Blob); });
  // One point did not win, so closing the dialog settles the contest without a prize.
  EXPECT_EQ(root->LocalPlayerInfo->Blob.Storage.Items().valueOr(AcknowledgeContest::Trophy, 0), 0);
  game.end();
}

TEST_F(Town, ShowsNoContestResultsWithoutAConnection) {
  playAs(ada);
  PlayerNameCache& players = *root->PlayerNameCache;
  players.ReloadAllPlayers();
  // The neighbours' points are known before the connection goes, so that only the lost connection
  // can be what holds the results back.
  game.run([&] { return players.AreContestsReady(); });
  backend.setUnreachable(true);
  backend.fault("realtime", "drop");
  game.run([&] { return !root->ClientPackages->IsOnline(); });
  // Done to the backend's save and to the local one alike, so that both agree about the points
  // when the connection returns.
  const auto win = [&](PlayerBlob& blob) { blob.Rep.Set(players.CurrentContestNum.Value() - 1, 900); };
  kit::editSave(backend, sdk::Pid(playerId()), win);
  win(root->LocalPlayerInfo->Blob);
  ASSERT_TRUE(AnyCompletedContests(root->LocalPlayerInfo->Blob));
  ShowContestResults();
  for (int frame = 0; frame < 300 && topScreen() != "ContestResultsDialog"; ++frame) {
    // An advisor on top would keep the dialog from showing, and the check would then prove
    // nothing.
    if (topScreen() == "AdvisorScene") root->InnerToDoList->Controller()->OnBackButton();
    game.stage.frame(0.1);
  }
  EXPECT_NE(topScreen(), "ContestResultsDialog");

  // Nor during a visit: the winner would place the prize in the neighbour's city.
  GameboardModel& board = *root->GameboardModel;
  // The player's own city serves as the neighbour's: what matters is only that the board is on a
  // visit.
  board.Visit(sdk::Pid(playerId() + 1), board.Blob(), "0", board.Blob()->Cities["0"]);
  backend.setUnreachable(false);
  game.run([&] { return root->ClientPackages->IsOnline(); });
  game.stage.frames(300, 0.1);
  EXPECT_NE(topScreen(), "ContestResultsDialog");
  // With the connection back, the visit was the last thing in the way, so the dialog must come
  // without being asked for again.
  board.EndVisit();
  game.run([&] { return topScreen() == "ContestResultsDialog"; });

  // The dialog is still open here when the prize has been placed on another phone.
  root->LocalPlayerInfo->Blob.ContestAck = players.CurrentContestNum.Value() - 1;
  ASSERT_FALSE(AnyCompletedContests(root->LocalPlayerInfo->Blob));
  EXPECT_EQ(engine::callByName(engine::World::current().find("ContestResultsDialog"), "OnButtonPressed"), 1);
  game.run([&] { return topScreen() != "ContestResultsDialog"; });
  game.stage.frames(60);
  EXPECT_NE(topScreen(), "Merge");

  // It does not come again after the back key either.
  root->LocalPlayerInfo->Blob.ContestAck = players.CurrentContestNum.Value() - 2;
  kit::acceptSave(*root->TransactionProcessor);
  // While this is held, the game is showing something to the player, and results that nobody
  // tapped for must wait.
  const base::Hold presentation = root->GameboardCameraSystem->Present();
  ShowContestResults();
  game.stage.frames(300, 0.1);
  EXPECT_NE(topScreen(), "ContestResultsDialog");
  game.run([&] {  // a player who taps for it needn't wait
    // Held just for this call, so that it counts as the answer to a tap. The run repeats it until
    // the dialog is accepted.
    const base::Hold tap = root->InputSystem->AnswerTap();
    return ShowContestResults();
  });
  game.run([&] { return topScreen() == "ContestResultsDialog"; });
  root->InnerToDoList->Controller()->OnBackButton();
  // The back key settles the contest as the button does, or the results would come at the next
  // chance.
  game.run([&] { return root->LocalPlayerInfo->Blob.ContestAck == players.CurrentContestNum.Value() - 1; });
  game.end();
}

TEST(ChatRow, NamesAPlaceByItsEnding) {
  using enum ChatMessageViewModel::RankState;
  // The last digit decides, except where the last two are 11 to 13: 21 and 121 end like 1, while
  // 11, 13 and 111 do not.
  for (const auto& [rank, ending] : {std::pair(1, FIRST),
                                     {2, SECOND},
                                     {3, THIRD},
                                     {4, OTHER},
                                     {11, OTHER},
                                     {13, OTHER},
                                     {21, FIRST},
                                     {111, OTHER},
                                     {121, FIRST}})
    EXPECT_EQ(ChatMessageViewModel::OrdinalOf(rank), ending) << rank;
}

TEST_F(Town, SaysThatAMessageWasNotSentBelowTheOthers) {
  playAs(ada);
  game.run([&] { return teamChat().LastFetchSucceeded.Value(); });
  sdk::conversation::Message message{.MessageId = teamChat().LastChatMessageId, .Text = "Hello"};
  message.Pid = sdk::Pid(playerId() + 1);
  message.Meta = ChatMessage::Meta(ChatMessage::MessageType::Chat);
  for (int i = 0; i < 15; ++i) {  // more than fit
    ++message.MessageId;
    teamChat().Received(message);
  }
  ShowSocialPanel();
  skipDialogs("SocialPanel");
  auto& panel = *UIContext::Instance().PanelRoot->below<SocialPanelViewModel>();
  backend.fault("conversation", "503", -1);
  panel.Input->setText("Hi!");
  panel.OnChatSubmit();
  game.run([&] { return panel.HasUnsentText(); });
  game.stage.frames(30);
  const auto* newest = panel.Chat->ChatContent->children().back()->get<engine::Rect>();
  const auto* notice = panel.Chat->object().find("Unheard")->get<engine::Rect>();
  // Compares the lower edge of the newest message with the upper edge of the notice. Equal heights
  // are allowed, as the two then only touch.
  EXPECT_GE(newest->corners()[0].y, notice->corners()[1].y) << "the notice covers the newest message";

  panel.OnChatSubmit();
  // Written before the answer to the second attempt arrives. When that fails, the old text must
  // not replace the new one.
  panel.Input->setText("Hello!");
  // This one is sent last, so once its failure is known, the attempt before it has been answered
  // as well.
  EXPECT_FALSE(wait(teamChat().SendMessage("Bye!", message.Meta, "en")).IsSuccessful());  // later than the first
  game.stage.frames(30);
  EXPECT_EQ(panel.Input->text(), "Hello!") << "the player has written something else meanwhile";
  panel.Chat->ScrollView->setPosition(1, 1);
  // The neighbour's message comes first and must leave the list at the top. The player's own then
  // takes it to the bottom, where the new message is.
  for (const bool isOwn : {false, true}) {
    message.Pid = sdk::Pid(playerId() + (isOwn ? 0 : 1));
    ++message.MessageId;
    teamChat().Received(message);
    game.stage.frames(2);
    EXPECT_EQ(panel.Chat->ScrollView->position().y < 0.5f, isOwn) << "the player reads older messages, then writes one";
  }
  game.end();
}

TEST_F(Town, AMessageThatWasNotSentIsKeptUntilItIs) {
  playAs(ada);
  game.run([&] { return teamChat().LastFetchSucceeded.Value(); });
  const auto open = [&]() -> SocialPanelViewModel& {
    ShowSocialPanel();
    skipDialogs("SocialPanel");
    return *UIContext::Instance().PanelRoot->below<SocialPanelViewModel>();
  };
  // The draft is kept by the button and not by the panel, which is why it outlives a panel that
  // closes before the answer.
  const std::string& draft = SocialButtonViewModel::Instance()->UnsentMessage;
  backend.fault("conversation", "503", -1);
  SocialPanelViewModel& closed = open();
  closed.Input->setText("Hi!");
  closed.OnChatSubmit();
  // The panel is gone after this, so the text below is read from a newly opened one.
  root->InnerToDoList->Controller()->Exit();  // before the answer
  game.run([&] { return !draft.empty(); });
  SocialPanelViewModel& panel = open();
  EXPECT_EQ(panel.Input->text(), "Hi!");
  panel.OnChatSubmit();
  game.run([&] { return panel.HasUnsentText(); });
  backend.fault("conversation", "503", 0);
  panel.OnChatSubmit();
  game.run([&] { return hasMessage("Hi!"); });
  EXPECT_FALSE(panel.HasUnsentText());
  // Once the message has been sent, the draft must be empty, or the next panel would offer it
  // again.
  EXPECT_EQ(draft, "");
  game.end();
}

TEST_F(Town, AGameEndsWithItsNeighboursCityAndPays) {
  constexpr int64_t kGone = 29999999999;
  playAs(ada);
  const std::vector<MinigameResult> results{{"usedBalls", 1}, {"EPYellow", 7}};
  // Listens during the whole test, because a trip that began and was broken off at once would be
  // missed by looking only at the end.
  const base::Subscription tripSubscription =
      root->InnerToDoList->OnControllerChanged.on([&] { EXPECT_NE(topScreen(), "Visit") << "no trip may begin"; });
  // The prizes must be paid whether the player asked for the trip or the game began it by itself,
  // for instance at a start.
  for (const auto begunBy : {VisitBegunBy::Player, VisitBegunBy::Game}) {
    const auto left = std::make_shared<SetMinigameResult>(kGone, "0", "PachinkoVisit", results);
    wait(root->TransactionProcessor->CommitAsync(left));
    ShowVisit(kGone, "0", "PachinkoVisit", begunBy);
    skipDialogs("CollectDialog");  // an advisor may speak first, and waits for the player's answer
    root->InnerToDoList->Controller()->OnBackButton();
    game.run([&] { return !root->LocalPlayerInfo->Blob.Minigames.ContainsKey("PachinkoVisit"); });
    skipDialogs("");
  }

  // Another phone has finished that game and begun the next one, at Selma's, whose prizes are not complete yet.
  ShowSocialPanel();
  skipDialogs("SocialPanel");
  base::OrderedMap<std::string, int64_t>& hosts = root->GameboardModel->City()->MinigameHosts;
  // The host is this one when the trip is asked for and Selma when the slow answer comes. The late
  // news about the first host must not open the prizes of the second.
  hosts.set("PachinkoVisit", kGone);
  backend.fault("storage", "delay", -1, 1);  // the news comes before the answer
  ShowVisit(kGone, "0", "PachinkoVisit");
  hosts.set("PachinkoVisit", kSelma);
  // Looks through the whole list and not only at the top, as the prizes might be waiting behind
  // another dialog.
  const auto showsPrizes = [&] { return root->InnerToDoList->Contains("CollectDialog"); };
  game.run([&] { return topScreen() == "GenericDialog" || showsPrizes(); });
  EXPECT_FALSE(showsPrizes());
  backend.fault("storage", "delay", 0);
  skipDialogs("");

  // No game is named this time, so there are no prizes to collect and only the message remains.
  ShowVisit(kGone, "0", "");
  game.run([&] { return topScreen() == "GenericDialog"; });  // says that nobody can go there
  game.end();
}

}  // namespace
}  // namespace game
