/*
 * Runs a visit to a neighbour's city, from the request until the player is home again. The
 * constructor starts reading the host's save at once, while CheckState() decides when the visit
 * may begin. Enter() clears the screen and, behind clouds, starts load(), which puts the host's
 * city on the board and hands over to begin(). The phase connects these steps: fetch() sets Loaded
 * or Failed, load() can still turn Loaded into Failed, and begin() either sets Arrived or leaves.
 * Exit() undoes the changes in an order that matters, and also serves visits that never entered.
 */
#include "game/social/visit.h"

#include <algorithm>
#include <glm/geometric.hpp>

#include "base/tasks/clock.h"
#include "engine/scene/frame_time.h"
#include "engine/scene/safely.h"
#include "engine/scene/world.h"
#include "game/account/client_packages.h"
#include "game/data/definitions/proto_database.h"
#include "game/neighbours/players/player_name_cache.h"
#include "game/play/board/city_hand.h"
#include "game/play/hud/hud_panels.h"
#include "game/play/hud/hud_room.h"
#include "game/play/hud/hud_screens.h"
#include "game/play/hud/screen_requests.h"
#include "game/play/markers/guitar_pick.h"
#include "game/play/minigame/minigame.h"
#include "game/play/minigame/minigame_system.h"
#include "game/shell/local_player_info.h"
#include "game/shell/model_root.h"
#include "game/shell/sound.h"
#include "game/social/emoji_handle.h"
#include "game/social/notifications/push_messages.h"
#include "game/social/social_screens.h"
#include "game/social/visit_views.h"
#include "game/transactions/processor/client_transaction_processor.h"
#include "game/transactions/processor/detached.h"
#include "game/ui/context/dialog_data.h"
#include "game/ui/context/ui_context.h"
#include "game/ui/motion/arrival.h"
#include "game/ui/screens/game_sounds.h"
#include "game/ui/screens/offline.h"
#include "game/ui/screens/simple_dialog.h"
#include "game/view/board/shown_board.h"
#include "game/view/buildings/roof_height.h"
#include "game/view/camera/gameboard_camera_system.h"
#include "sdk/tasks/logging/log.h"
#include "sdk/tasks/task.h"

namespace game {

using engine::SceneObject;

namespace {
using Log = sdk::Log<VisitController>;
constexpr float kMinLoadingSeconds = 1;        // of the loading screen
constexpr float kMusicPatienceSeconds = 0.6f;  // until the waiting music starts
constexpr int kDrawingFrames = 10;             // frames over which the city is drawn behind the loading screen
constexpr float kCameraJumpSeconds = 0.01f;    // ends any other movement of the camera

// The building nearest to the centre: the centre itself may be a meadow between two quarters.
std::optional<glm::vec2> middleHouse(const BoardTiles& board) {
  std::vector<glm::vec2> houses;
  glm::vec2 sum(0);
  for (const ZoneType type : {ZoneType::HOME, ZoneType::SHOP, ZoneType::OFFICE, ZoneType::FACTORY}) {
    for (const int32_t index : board.GetTilesByType(type)) {
      const TileCoordinates tile(index);
      sum += houses.emplace_back(static_cast<float>(tile.x) + 0.5f, static_cast<float>(tile.y) + 0.5f);
    }
  }
  // Without houses there is no average, as the division below would be by zero; the caller then
  // leaves the camera where it is.
  if (houses.empty()) return std::nullopt;
  const glm::vec2 middle = sum / static_cast<float>(houses.size());
  // Houses at 0.5, 2.5 and 9.5 along one street average about 4.17, so the one at 2.5 is chosen.
  return *std::ranges::min_element(houses, {}, [&](const glm::vec2& house) { return glm::distance(house, middle); });
}

// Returns a function that moves the camera back to its current view.
std::function<void()> makeCameraReset(GameboardCameraSystem& camera) {
  // The values are copied now, before the visit moves the camera. The camera itself is held by
  // reference and must outlive the returned function.
  return [&camera, focus = camera.FocusPoint.Value(), zoom = camera.Zoom.Value(), yaw = camera.Yaw.Value(),
          pitch = camera.Pitch.Value()] {
    camera.LookAtMe(focus, kCameraJumpSeconds);
    camera.SetExtraZoom(0, 0);  // ends a close look at a house
    camera.ExtraZoom.SetValue(0);
    camera.Zoom.SetValue(zoom);
    camera.SetYaw(yaw);
    camera.Pitch.SetValue(pitch);  // the zoom has changed it
  };
}
}  // namespace

// The bubble over the stadium.
class VisitMinigameController final : public engine::Component, public engine::IClickHandler {
 public:
  void OnPointerClicked(engine::PointerEvent&) override {
    // Emptying the pointer makes a second click do nothing. The local copy keeps the visit alive
    // during the call, which also destroys the object that carries this component.
    if (const auto visit = std::exchange(Visit, {}).lock()) visit->PlayMinigame();
  }
  std::weak_ptr<VisitController> Visit;
};

void ShowVisit(int64_t host, const std::string& cityId, const std::string& minigame, VisitBegunBy begunBy) {
  // The visit only joins the queue here, but its constructor already begins to read the city.
  ToDoList::Instance().Add(std::make_shared<VisitController>(ModelRoot::Instance(), host, cityId, minigame, begunBy));
}

VisitController::VisitController(const ModelRoot& root, int64_t host, std::string cityId, std::string minigameId,
                                 VisitBegunBy begunBy)
    : root_(root),
      host_(host),
      cityId_(std::move(cityId)),
      minigameId_(std::move(minigameId)),
      begunBy_(begunBy),
      begunAt_(base::utcNow()),
      hostName_(root.PlayerNameCache->GetPlayerName(host)) {
  const auto& hosts = root.GameboardModel->City()->MinigameHosts;
  // The neighbour at whose city this game was left, or 0 if there is none. If it was left at 7, a
  // visit to 7 continues it; a visit to 8 does not count as continuing, but still plans the game
  // despite a cooldown.
  const int64_t pending = minigameId_.empty() ? 0 : hosts.valueOr(minigameId_, 0);
  continuesGame_ = pending == host && pending > 0;
  // A game that the player has left at another neighbour's continues here.
  if (pending > 0 || (!minigameId_.empty() && GetTeamGameCooldown() <= 0)) plannedMinigame_ = minigameId_;
  // Comes last because fetch() can run up to its first wait right here and needs the members set
  // above.
  sdk::LogExceptions(fetch());
}

VisitController::~VisitController() {
  loadRoutine_.stop();
  // Ends the wait in fetch(), which uses this object without keeping it alive.
  life_.end();
}

int32_t VisitController::GetTeamGameCooldown() const {
  const MinigameSystem* games = root_.MinigameSystem;
  // Without a minigame system there is no cooldown, so a new game may be planned.
  return games ? static_cast<int32_t>(games->GetCooldownSeconds(minigameId_)) : 0;
}

// ---- on the way ----------------------------------------------------------------------------------------------------

base::Task<> VisitController::fetch() {
  // An exception leaves these values as they are: the visit has failed, but nothing is known about
  // whether the city still exists.
  bool hasFailed = true, isGone = false;
  try {
    const auto reading =
        root_.ClientPackages->Storage().GetBlob({host_, PlayerBlob::kBlobName}, sdk::BlobType::Regular, {});
    const sdk::BlobDataResult read = co_await base::within(life_, reading);
    if (read.IsSuccessful()) {
      hostBlob_ = std::make_shared<PlayerBlob>(host_, root_.ProtoDB, nullptr);
      hostBlob_->Deserialize(read.SuccessValue().Blob, /*throwIfBadJson=*/false);
      // A save that lacks this city counts as a failure too, so showHostCity() can rely on finding
      // it.
      hasFailed = !hostBlob_->Cities.ContainsKey(cityId_);
    }
    // Only a definite answer counts as gone: the save was read without this city in it, or it does
    // not exist. Any other error may pass, and must not end a game that was begun there.
    isGone = hasFailed && (read.IsSuccessful() || read.ErrorValue() == sdk::StorageError::DoesNotExist);
  } catch (const base::Error& error) {
    Log::Error("The city of {0} could not be read: {1}", host_, error.message());
  }
  phase_ = hasFailed ? Phase::Failed : Phase::Loaded;
  if (hasFailed) giveUp(isGone);
}

void VisitController::giveUp(bool isGone) {
  // The callback below copies this text, because it may run after the visit has ended.
  const std::string& game = minigameId_;
  // The game that was begun there ends, and pays what was won.
  if (isGone && continuesGame_ && !isFinished())
    return ShowMinigameWinnings("0", game, [game] { MinigameSystem::Instance().MinigamePlayed(game); });
  // A visit that the game itself began fails without a message. For others the general dialog only
  // follows if TellIfOffline() has not already dealt with the failure.
  if (begunBy_ == VisitBegunBy::Game || TellIfOffline(!root_.ClientPackages->HasLostConnection())) return;
  ShowDialog({.TextBundle = "Dialogs",
              .TitleKey = "Visit_Failed_Title",
              .BodyKey = "Visit_Failed_Text",
              .Buttons = {{"Dialogs", "Okay"}},
              .BackButton = 0,
              .WaitsForLessons = true});
}

// The phone starts with its own save; a newer one may arrive from the server while the visit loads.
bool VisitController::isFinished() const {
  const auto* cityData = root_.LocalPlayerInfo->Blob.Cities.TryGetValue("0");
  // The save names the host of each game that was left. Another host, or no entry, means that this
  // one is over; the 0 for a missing entry cannot equal Host(), which is above 0 whenever a game
  // continues. If the city's data is missing, the game counts as unfinished.
  return continuesGame_ && cityData && (*cityData)->MinigameHosts.valueOr(minigameId_, 0) != Host();
}

GameController::State VisitController::CheckState() {
  if (root_.TransactionProcessor->IsRerunningActions())
    return State::PENDING;  // an action that is still to come may end it
  if (isFinished() || phase_ == Phase::Failed) return State::ABORT;
  // A city that cannot be reached is usually known at once, and then no trip begins.
  constexpr double kSoonSeconds = 1;
  // While offline, the visit waits for as long as the reading lasts. Online it waits only for the
  // first second: a failure after 0.4 seconds ends it before any clouds appear, while a city still
  // being read after 1.2 seconds lets the trip begin.
  const bool mayFail = phase_ == Phase::Loading &&
                       (!root_.ClientPackages->IsOnline() || (base::utcNow() - begunAt_).totalSeconds() < kSoonSeconds);
  return mayFail ? State::PENDING : State::READY;
}

void VisitController::Enter() {
  // Tells Exit() that there is something to undo.
  hasEntered_ = true;
  homeSubscription_ = root_.ScreenRequests->HomeRequested.on(engine::safely([this] { goHome(); }));
  // The board keeps a function with a bare pointer to this visit, so Exit() has to clear it.
  root_.GameboardModel->SendLike = [this](TileCoordinates tile, std::string data) { SendLike(tile, std::move(data)); };
  makeRoom();
  UIContext& context = *root_.UIContext;
  if (context.VisitBar) {
    if (auto* bar = context.VisitBar->below<VisitBarViewModel>(engine::Search::All)) bar->SetHost(Host(), hostName_);
  }
  // The clouds may close after the visit is gone, hence the weak pointer.
  if (context.TooltipRoot)
    ChangeBehindClouds(*context.TooltipRoot, [visit = weak_from_this()] {
      const auto controller = std::static_pointer_cast<VisitController>(visit.lock());
      if (controller) controller->showLoadingScreen();
    });
  CommitDetached(root_.TransactionProcessor,
                 std::make_shared<VisitCity>(Host(), root_.GameboardModel->CityId.Value(), base::offsetNow()));
}

// A game that the player has left before its last ball waits at the stadium.
void VisitController::Resume() {
  constexpr float kPickDelaySeconds = 0.6f;
  // PlayMinigame() takes the bubble away, so it has to be put back when the player returns from a
  // game that was closed early.
  if (hasArrived() && !minigamePick_ && !plannedMinigame_.empty() && WasClosedToday(plannedMinigame_))
    ShowMinigamePick(kPickDelaySeconds);
}

void VisitController::showLoadingScreen() {
  const UIContext& context = *root_.UIContext;
  loadingScreen_ = SpawnFromRecord("LoadingScreen", context.DialogRoot.get());
  if (loadingScreen_) {
    // Until the arrival, EnabledUI() offers this list, so the loading screen is the only entry in
    // it.
    enabledUI_ = {loadingScreen_};
    if (auto* viewModel = loadingScreen_->below<LoadingScreenViewModel>(engine::Search::All))
      viewModel->Initialize(hostName_, progress_);
  }
  if (context.DialogRoot) loadRoutine_ = context.DialogRoot->start(load());
}

engine::Routine VisitController::load() {
  // Keeps the visit alive between frames, as the routine works on its members.
  const auto self = std::static_pointer_cast<VisitController>(shared_from_this());
  float elapsedSeconds = 0;
  // Lasts until both the minimum time is over and the ten drawing frames are done. The frames only
  // count down once the reading has ended, so a slow answer prolongs the loop.
  for (int left = kDrawingFrames; elapsedSeconds < kMinLoadingSeconds || left >= 1;) {
    elapsedSeconds = std::min(elapsedSeconds + engine::frameSeconds(), kMinLoadingSeconds);
    // The slower of the two sets the bar: after 0.5 seconds with 6 frames left it shows 0.4.
    // During the reading all 10 are left and it stays at 0. If the frames finish first, their
    // share passes 1 and the time alone decides.
    progress_.SetValue(
        std::min(elapsedSeconds / kMinLoadingSeconds, static_cast<float>(kDrawingFrames - left) / kDrawingFrames));
    GameSounds* sounds = root_.GameSounds;
    if (phase_ == Phase::Loading && !waitingMusic_ && sounds && elapsedSeconds > kMusicPatienceSeconds)
      waitingMusic_ = sounds->PlayWaitingMusic();
    if (phase_ != Phase::Loading) {
      // If this game can't show the city, the visit ends: the player must not get stuck on the way.
      if (left == kDrawingFrames && phase_ == Phase::Loaded &&
          (isFinished() || !engine::guarded("visit", [this] { showHostCity(); })))
        phase_ = Phase::Failed;
      // The result is not used: a failure while drawing a slice does not fail the visit, and the
      // loop goes on to its end.
      engine::guarded("visit", [this, left] {
        if (!root_.ShownBoard) return;
        root_.ShownBoard->buildings.HandleLoadingSlice(left);
        root_.ShownBoard->land.HandleLoadingSlice(left);
      });
      // Also counts after a failure, as the loop could not end otherwise.
      --left;
    }
    co_yield engine::NextFrame{};
  }
  waitingMusic_ = {};
  auto* clouds = loadingScreen_ ? loadingScreen_->get<Arrival>() : nullptr;
  // With no clouds to wait for, the arrival follows at once.
  if (!clouds) co_return begin();
  clouds->Begin([visit = std::weak_ptr(self)] {
    if (const auto controller = visit.lock()) controller->begin();
  });
}

void VisitController::begin() {
  loadingScreen_ = {};  // it ends by itself when its clouds have parted
  if (phase_ == Phase::Failed) return Exit();
  // Must be set before makeRoom(), which shows the visit's bar and panel only after the arrival.
  phase_ = Phase::Arrived;
  makeRoom();
  if (HUDPanels* panels = HUDPanels::Instance()) {
    const HUDPanel* panel = panels->Find(pieces::kVisitPanel);
    if (auto* viewModel = panel ? panel->object().below<VisitPanelViewModel>(engine::Search::All) : nullptr) {
      viewModel->Initialize(root_, Host());
      // Kept for Exit(), which reads the chosen emoji from it.
      emoji_ = viewModel->object().below<EmojiHandleViewModel>(engine::Search::All);
    }
  }
  if (plannedMinigame_.empty()) return;
  if (continuesGame_) {
    PlayMinigame();
  } else {
    ShowMinigamePick();
  }
}

void VisitController::showHostCity() {
  const std::shared_ptr<CityData> cityData = hostBlob_->Cities[cityId_];
  root_.GameboardModel->BankEarnings();  // counts what the player's own city has earned, before it is hidden
  GameboardCameraSystem& camera = *root_.GameboardCameraSystem;
  // Has to be taken while the player's own city is still shown, before the lines below move the
  // camera.
  restoreView_ = makeCameraReset(camera);
  root_.GameboardModel->Visit(host_, hostBlob_, cityId_, cityData);
  camera.ResetZoom.raise();
  camera.SetCameraOffset(glm::vec2(0), 0);  // an advisor may just have moved the view aside
  if (const auto street = middleHouse(*root_.GameboardModel)) camera.LookAtMe(*street, kCameraJumpSeconds);
  RaiseAudio("VisitTheme");
}

void VisitController::makeRoom() {
  using Pieces = std::vector<std::string>;
  // Runs on entering, without bar and panel, and again on arrival with both. The new hold is made
  // before it replaces the old one.
  roomHold_ = HoldRoom({.alsoHidden = {pieces::kTopBar},
                        .shownInstead = hasArrived() ? Pieces{pieces::kVisitBar} : Pieces(),
                        .panel = hasArrived() ? pieces::kVisitPanel : pieces::kNoPanel,
                        .pausesQuests = true,
                        .hidesQuestCard = true});
}

// ---- there ---------------------------------------------------------------------------------------------------------

void VisitController::SendLike(TileCoordinates tile, std::string data) const {
  if (PushMessages* messages = root_.PushMessages)
    messages->SendToFriend(std::to_string(Host()), PushMessages::CityLiked);
  // The action is committed even if there are no push messages to send.
  CommitDetached(
      root_.TransactionProcessor,
      std::make_shared<VisitCity>(Host(), root_.GameboardModel->CityId.Value(), root_.GameboardModel->City()->Salt,
                                  std::vector<VisitCityAction>{{tile.x, tile.y, std::move(data)}},
                                  root_.LocalPlayerInfo->Blob.VisitNum, base::offsetNow()));
}

std::optional<TileCoordinates> VisitController::PickMinigameBuilding() const {
  const TileSet* stadiums = root_.GameboardModel->GetTilesById(PlayerNameCache::kMinigameBuilding);
  // If the city has several stadiums, the first in the set is used.
  return stadiums && !stadiums->empty() ? std::optional<TileCoordinates>(*stadiums->begin()) : std::nullopt;
}

void VisitController::ShowMinigamePick(float cameraSeconds) {
  const auto stadium = PickMinigameBuilding();
  const ShownBoard* shown = root_.ShownBoard;
  if (!stadium || !shown) return;
  const TileCoordinates tile = *stadium;
  const GameboardModel& board = *root_.GameboardModel;
  const glm::vec3 middle = FootprintCentre(tile, board.BuildingAt(tile), board.Get(tile)->Rotation);
  SceneObject& handle = engine::makeObject("VisitPickHandle", &shown->root);
  handle.transform().setLocalPosition(middle);
  if (const SceneObject* roof = RoofAnchor(shown->buildings.GetBuilding(tile))) {
    // Only the height is taken from the roof, so the bubble stays above the middle of the
    // footprint.
    const glm::vec3 position = handle.transform().position();
    handle.transform().setPosition({position.x, roof->transform().position().y, position.z});
  }
  const auto self = std::static_pointer_cast<VisitController>(shared_from_this());
  handle.add<VisitMinigameController>().Visit = self;
  minigamePick_ = &handle;
  GuitarPick& ball = SpawnMinigamePick(minigameId_, handle, handle);
  ball.SetLayer(*this);
  ball.MaxShift = INFINITY;  // the way to the game stays in view, wherever the guest looks
  if (SceneObject* hand = ball.object().find("Face/Hand")) hand->setActive(true);  // a hint, as the player came to play
  if (auto* hand = engine::World::current().first<CityHand>()) {
    // A tap on the stadium's tile works like one on the bubble. True reports the tap as used; for
    // other tiles, or once the visit is gone, the answer is false.
    hand->GuestTapHandler = [self = std::weak_ptr(self), tile](TileCoordinates tapped) {
      const auto visit = tapped == tile ? self.lock() : nullptr;
      if (visit) visit->PlayMinigame();
      return visit != nullptr;
    };
  }
  root_.GameboardCameraSystem->LookAtMe({middle.x, middle.z}, cameraSeconds);
}

void VisitController::removePick() {
  if (!minigamePick_) return;
  // The handler goes together with the bubble, or the stadium would still react to taps.
  if (auto* hand = engine::World::current().first<CityHand>()) hand->GuestTapHandler = nullptr;
  GuitarPick::Kill(*minigamePick_);
  // Empties the reference as well, which lets Resume() show a new bubble and makes a second call
  // harmless.
  engine::destroy(std::exchange(minigamePick_, {}));
}

void VisitController::PlayMinigame() {
  // A game that was ended on another phone does not open, but its bubble disappears all the same.
  if (!plannedMinigame_.empty() && !isFinished()) ShowMinigame(Host(), plannedMinigame_);
  removePick();
}

// ---- home ----------------------------------------------------------------------------------------------------------

void VisitController::goHome() {
  // Exit() may release the last other reference to the visit while this function is still running.
  const auto alive = shared_from_this();
  if (hasArrived()) Exit();
}

bool VisitController::OnBackButton() {
  if (hasArrived()) LeaveVisit();
  // The button counts as handled even on the way, when it does nothing.
  return true;
}

void VisitController::Exit() {
  // A visit that was given up before Enter() has changed nothing on the board. Clearing the flag
  // also keeps a second call from undoing everything twice.
  if (!std::exchange(hasEntered_, false)) return GameController::Exit();
  const auto alive = shared_from_this();
  removePick();
  engine::destroy(loadingScreen_);
  homeSubscription_.end();
  if (emoji_) {
    // The like is sent only now, and must precede EndVisit(): SendLike() takes the city's id and
    // salt from the board, which still shows the host's city.
    if (const auto tile = emoji_->GetEmojiCoord()) SendLike(*tile, "like");
  }
  root_.GameboardModel->SendLike = nullptr;
  root_.GameboardModel->EndVisit();
  // Follows EndVisit(), so that the view returns to the player's own city. It is empty if the
  // host's city was never shown.
  if (const auto lookBack = std::exchange(restoreView_, {})) lookBack();
  waitingMusic_ = {};
  GameController::Exit();
}

}  // namespace game
