/*
 * Turns events of the board, the score and the cars into rising texts, announcements, dialogs and
 * camera moves. AnnounceCityNews connects the handlers; what they must remember between events
 * (announced types, announced land, the marked car) sits in shared objects that the handlers
 * capture. What takes time runs as a routine on the board's root or is inserted into the timeline,
 * and checks again on waking whether its building, sign or car still exists. News of land takes
 * the longest path: a score change leads through update to announce, then to the dialog, and from
 * there to present.
 */
#include "game/play/city/city_news.h"

#include <set>

#include "engine/scene/frame_time.h"
#include "engine/scene/safely.h"
#include "engine/scene/world.h"
#include "game/city/agents/car_tap_reminder.h"
#include "game/city/agents/city_sim.h"
#include "game/city/city_systems.h"
#include "game/city/planning/build_mode_model.h"
#include "game/data/definitions/proto_database.h"
#include "game/data/progress/daily_task_helper.h"
#include "game/data/records/building.h"
#include "game/data/records/city.h"
#include "game/data/save/player_blob.h"
#include "game/data/schedule/timeline.h"
#include "game/play/board/into_view.h"
#include "game/play/city/city_life.h"
#include "game/play/markers/guitar_pick.h"
#include "game/play/markers/tap_target.h"
#include "game/play/quests/newest_seen.h"
#include "game/play/quests/notice_order.h"
#include "game/play/quests/quest_card.h"
#include "game/play/quests/quest_screens.h"
#include "game/play/quests/quest_story.h"
#include "game/shell/model_root.h"
#include "game/shell/player_prefs.h"
#include "game/shell/sound.h"
#include "game/shell/statistics.h"
#include "game/shell/translate.h"
#include "game/transactions/processor/save_replaced.h"
#include "game/ui/context/city_covered.h"
#include "game/ui/context/ui_context.h"
#include "game/ui/pickups/flyoff.h"
#include "game/ui/pickups/reward_run.h"
#include "game/ui/screens/forced_dialog.h"
#include "game/ui/screens/open_screens.h"
#include "game/ui/screens/to_do_list.h"
#include "game/view/board/shown_board.h"
#include "game/view/buildings/roof_height.h"
#include "game/view/camera/gameboard_camera_system.h"
#include "game/view/life/bounce.h"
#include "game/view/tween/grow.h"

namespace game {

using engine::Ref;
using engine::SceneObject;

namespace {

constexpr float kNameBeforeScoreSeconds = 1.5f;
constexpr float kLookAtNewsSeconds = 1;

// A fixed point above the building for rising texts, even if the building changes meanwhile.
SceneObject& anchorOver(const ShownBoard& shown, SceneObject& object) {
  // The roof's local height is added to the building's position; a building without a roof gets a
  // height of 1.
  const SceneObject* roof = RoofOf(&object);
  SceneObject& anchor = engine::makeObject("flyoffAnchor", &shown.root);
  anchor.transform().setPosition(object.transform().position() +
                                 glm::vec3(0, roof ? roof->transform().localPosition().y : 1, 0));
  // The anchor removes itself, so callers need not clean up, but a reference kept for longer must
  // be tested before use.
  engine::destroyLater(&anchor, 3);
  return anchor;
}

// Levels count from 0 in the data but from 1 on the screen, so level 0 is shown as 1.
void showName(SceneObject& anchor, const ProtoBuilding& building, const IProtoDatabase& db) {
  SpawnFlyoff<FlyoffTextLocToken>("ui/flyoff_found", anchor)
      .Initialize(building.HasLevels() ? "DiscoveryFlyoffLevels" : "DiscoveryFlyoff",
                  TK("Dialogs", building.id + "_name"), building.Level(db) + 1);
}

// If neighbouring buildings are finished together, their texts would overlap, so the scores are added up.
void showNewScore(const CityRoot& root, SceneObject& object, int32_t score) {
  constexpr glm::vec2 kOverlapDistance{0.3f, 0.08f};  // of the screen
  // Both statics carry over from call to call. lastPosition means something only while `last`
  // refers to a living text, which is why `joins` tests `last` first.
  static Ref<FlyoffTextSimple> last;
  static glm::vec3 lastPosition;
  SceneObject& anchor = anchorOver(*root.ShownBoard, object);
  const glm::vec3 position = anchor.transform().position();
  const engine::Camera* camera = root.UIContext->CityCamera.get();
  // Measured on the screen, not in the city, since overlap depends on the view. Texts 0.2 apart
  // across and 0.05 apart in height join; with 0.1 in height they do not. Without a camera the
  // distance of 1 exceeds both limits, so nothing joins.
  const glm::vec2 distance =
      camera ? glm::abs(glm::vec2(camera->worldToViewport(position) - camera->worldToViewport(lastPosition)))
             : glm::vec2(1);
  const bool joins =
      last && last->object().active() && distance.x < kOverlapDistance.x && distance.y < kOverlapDistance.y;
  auto& words = SpawnFlyoff<FlyoffTextSimple>("ui/flyoff", anchor);
  // The old amount is read before the old text shrinks away. With 20 on the screen, a new 15 shows
  // 35; a further 10 nearby then shows 45, because `last` is by then the text with the sum.
  words.Initialize("CityScoreFlyoff", score + (joins ? last->GetAmount() : 0));
  if (joins) ShrinkAway(Ref<SceneObject>(last->object().parent()));
  if (joins && lastPosition.y > position.y) anchor.transform().setPosition(lastPosition);  // above the higher roof
  last = Ref<FlyoffTextSimple>(&words);
  // Taken after the possible move, so that the next score is compared with where this text really
  // is.
  lastPosition = anchor.transform().position();
}

// Once the player has seen the new building, the camera returns to the town, unless something else has moved it.
engine::Routine returnToTown(const CityRoot& root, glm::vec2 position) {
  constexpr float kSeenSeconds = 4;
  co_yield engine::Seconds{kSeenSeconds};
  const engine::Wait free([&root] { return !root.InnerToDoList->Controller(); });
  co_yield free;
  // The exact comparison works because announceUnwrapped gives the same coordinates to LookAtMe
  // and to this routine. Any other focus means that something else has taken the camera since.
  if (root.GameboardCameraSystem->FocusTarget() == position && !root.QuestStory->IsPlaying()) FillViewWithTown(root);
}

// A first building gets either the announcement or a rising name, and its score follows. After
// that the ways part: a building unwrapped by hand is tracked and may move the camera to itself,
// any other is at most brought into view.
void announceUnwrapped(CityRoot& root, ShownBoard& shown, const GameboardViewCity::Unwrapping& news) {
  const ProtoBuilding& building = news.building;
  const bool celebrates = news.isFirst && building.ConstructionData.Celebrate;
  const glm::vec3 middle = news.object.transform().localPosition();
  GameboardCameraSystem& camera = *root.GameboardCameraSystem;
  constexpr float kFullSizeSeconds = 0.62f;  // then the camera has almost arrived, too
  // Decided before anything is announced, so that it reflects the camera as the player left it.
  const bool movesCamera = news.byHand && !camera.IsPresenting();
  // Runs later from the timeline, when the building may be gone, hence the tested reference. The
  // prototype is captured by reference and must still exist then.
  const auto announceName = [&root, &shown, &building, over = Ref<SceneObject>(&news.object)] {
    if (over) showName(anchorOver(shown, *over), building, *root.ProtoDB);
  };
  if (celebrates)
    ShowAnnouncement(AnnouncementType::BuildingDiscovered, building.id);
  else if (news.isFirst)
    root.BogTimeline->Insert(kFullSizeSeconds, announceName);
  const auto showScore = [&root, over = Ref<SceneObject>(&news.object), score = building.CityScore] {
    if (over) showNewScore(root, *over, score);
  };
  // The score waits for the name only where a name rises: 0.62 + 1.5 = 2.12 seconds for a first
  // building without celebration, otherwise 0.62 seconds.
  if (building.CityScore > 0)
    root.BogTimeline->Insert(kFullSizeSeconds + (news.isFirst && !celebrates ? kNameBeforeScoreSeconds : 0), showScore);
  // While the player is planning, the view stays where it is.
  if (!news.byHand) {
    if (!root.BuildModeModel->IsBuildPanel.Value()) BringIntoView(root, news.tile, HeightOfRoof(news.object));
    return;
  }
  // Tracked before the camera is considered, so that unwrapping during a presentation counts as
  // well. Without a saved city the score is sent as 0.
  const auto& blob = root.GameboardModel->Blob();
  TrackCount({.counter = "game_action",
              .kingdom = building.GetZoneTrackingName(),
              .phylum = building.id,
              .class_ = "unwrap",
              .genus = std::to_string(blob ? DailyTaskHelper::CalculateCityScore(*root.ProtoDB, *blob) : 0)});
  if (!movesCamera) return;
  camera.LookAtMe({middle.x, middle.z}, kLookAtNewsSeconds);
  shown.root.start(returnToTown(root, {middle.x, middle.z}));
}

// The land whose news the player has not answered yet.
constexpr PrefKey<std::string> kUnansweredLand{"unansweredLand"};

// Announces land that has just become available through the score. Each is announced once; land that was already
// available on entering the city is not, unless the player has not answered its news yet.
class LandAnnouncer {
 public:
  // Marks the land that is within the score at the start, so that the next change of the score
  // does not announce it as new.
  LandAnnouncer(CityRoot& root, const ShownBoard& shown) : root_(root), shown_(shown) { noteReadyLand(); }
  void announceNewLand() { update(true); }
  void noteReadyLand() { update(false); }  // without announcing it
  void resetForOtherSave() {
    // The list is emptied before the routines are stopped, so nothing that stopping sets off can
    // change it during the loop. They must stop before the new save's land is noted, as they speak
    // of the old one.
    for (engine::RoutineRef& old : std::exchange(announcements_, {})) old.stop();
    announcedAreas_.clear();
    noteReadyLand();
  }
  // `self` lives as long as the subscriptions.
  static void connect(const std::shared_ptr<LandAnnouncer>& self, base::Subscriptions& subscriptions) {
    GameboardModel& board = *self->root_.GameboardModel;
    // Only a change of the score announces. Loading the board or unlocking land may also bring up
    // signs that the score already covers, and those are merely noted.
    subscriptions += board.CityScore.Changed.on(engine::safely([self] { self->announceNewLand(); }));
    subscriptions += board.OnGameboardInitialized.on(engine::safely([self] { self->noteReadyLand(); }));
    subscriptions += self->root_.LandSubdivisionSystem->SubdivisionUnlock.on(
        engine::safely([self](const std::string&) { self->noteReadyLand(); }));
    for (base::Event<>* event : SaveReplacedEvents(*self->root_.TransactionProcessor))
      subscriptions += event->on(engine::safely([self] { self->resetForOtherSave(); }));
  }

 private:
  void update(bool announces) {
    const GameboardModel& board = *root_.GameboardModel;
    // Another player's city must not mark land as announced here.
    if (board.IsVisiting()) return;
    for (const ProtoSubdivision* area : root_.LandSubdivisionSystem->GetActiveSignSubdivisions()) {
      // The order matters: insert also marks the land, so it may run only once the score suffices.
      // With an UnlockAmount of 500, a score of 480 leaves the land unmarked, 500 marks and
      // announces it, and at 520 insert fails and the land is skipped.
      if (board.CityScore.Value() < area->UnlockAmount || !announcedAreas_.insert(area->SubdivisionId).second) continue;
      // The land is already marked here, so a quiet pass keeps it from being announced later as
      // well. Only the unanswered land goes on.
      if (!announces && area->SubdivisionId != kUnansweredLand.Value()) continue;
      const auto sign = area->SignCoordinate.value_or(ProtoTileCoordinate());
      // The reference is kept so that resetForOtherSave can stop the routine while it waits.
      announcements_.push_back(shown_.root.start(announce(root_, area->SubdivisionId, sign)));
    }
  }
  // Waits until the building that made the score has been unwrapped, shown and, if it is a special one, celebrated.
  static engine::Routine announce(CityRoot& root, std::string land, ProtoTileCoordinate sign) {
    constexpr float kUnpackedSeconds = 0.5f, kSeenSeconds = 2.5f;
    // Stored before the first wait, so that the news comes again on the next entry if the player
    // leaves before answering. It holds one land, the latest.
    kUnansweredLand.Set(land);
    co_yield engine::Seconds{kUnpackedSeconds};
    const engine::Wait quiet([&root] { return IsTimeFor(Notice::News, root); });
    co_yield quiet;
    const auto newest = root.ShownBoard ? root.ShownBoard->city.GetNewest() : std::nullopt;
    // Waits only for the rest of the time: painted at 100 and now 101.2 leaves 100 + 2.5 - 101.2 =
    // 1.3 seconds. Without a newest building there is no wait.
    if (const double left = newest ? newest->paintedAt + kSeenSeconds - engine::frameTime().now : 0; left > 0)
      co_yield engine::Seconds{left};
    co_yield UntilBuildingSeen(root.ShownBoard);
    // A loop, since another celebration may become pending while the player looks at the building.
    while (IsCelebrationPending()) {
      const engine::Wait celebrated([] { return !IsCelebrationPending(); });
      co_yield celebrated;
      co_yield engine::Seconds{kSeenSeconds};  // time to look at the building itself
    }
    // It may have been opened meanwhile, or the player may be in another city.
    if (!root.LandSubdivisionSystem->IsActiveSign(sign.ToTileCoordinates().index)) co_return;
    RaiseAudio("SubdivisionReady");
    // Called after this routine has ended, so land and sign are copied. The board is looked up
    // again, as it may have gone or changed by then.
    const auto show = [&root, land, sign] {
      if (kUnansweredLand.Value() == land) kUnansweredLand.Set("");  // more land may have opened meanwhile
      if (root.ShownBoard) root.ShownBoard->root.start(present(root, sign));
    };
    ShowForcedDialog(show, "ForcedDialog_SubdivisionReady_Title", "ForcedDialog_SubdivisionReady_Desc", "ShowMe",
                     "icon_expansion_ready");
  }

  // Waits until the dialog has left, as its end would stop the camera.
  static engine::Routine present(CityRoot& root, ProtoTileCoordinate sign) {
    constexpr float kPresentsSeconds = 4;
    // Remembers which dialog is in front and waits until it is replaced or gone. Another screen
    // that follows it does not prolong the wait.
    const auto* dialog = root.InnerToDoList->Controller();
    while (dialog && root.InnerToDoList->Controller() == dialog) co_yield engine::NextFrame{};
    GameboardCameraSystem& camera = *root.GameboardCameraSystem;
    // Half a tile is added to aim at the middle: a sign on tile 12, 7 is looked at from 12.5, 7.5.
    camera.LookAtMe({static_cast<float>(sign.X) + 0.5f, static_cast<float>(sign.Z) + 0.5f}, 0.5f);
    // Held until the routine ends, so the wait at the end is what makes the presentation last.
    // Meanwhile announceUnwrapped leaves the camera alone.
    const base::Hold presentation = camera.Present();
    SceneObject* signObject = root.ShownBoard ? root.ShownBoard->land.SignAt(sign.ToTileCoordinates()) : nullptr;
    if (signObject) signObject->start(hopRepeatedly(Ref<SceneObject>(signObject)));
    co_yield engine::Seconds{kPresentsSeconds};
  }

  // Makes the sign hop, so that the player taps it.
  static engine::Routine hopRepeatedly(Ref<SceneObject> sign) {
    // Each wait comes before its hop, so the hops start after 1.2 to 6 seconds and go on after the
    // 4 seconds of the presentation.
    constexpr int kHops = 5;
    constexpr float kBetweenHopsSeconds = 1.2f;
    for (int i = 0; i < kHops; ++i) {
      co_yield engine::Seconds{kBetweenHopsSeconds};
      if (!sign) co_return;
      Bounce::Begin(*sign);
    }
  }

  CityRoot& root_;
  const ShownBoard& shown_;
  std::vector<engine::RoutineRef> announcements_;
  std::set<std::string> announcedAreas_;
};

// A bubble over the first car that is worth a tap.
class CarHint {
 public:
  CarHint(const CarTapReminder& reminder, CityLife& life) : reminder_(reminder), life_(life) {}
  ~CarHint() { remove(); }

  // Takes a shared pointer by value, so that the hint lives as long as the routine. The old bubble
  // goes first, even if no car is tagged now.
  static engine::Routine show(std::shared_ptr<CarHint> self) {
    self->remove();
    const Car* car = self->reminder_.TaggedCar();
    // Gives up when the tag moves to another car, as that change starts a routine of its own.
    while (car && car == self->reminder_.TaggedCar()) {
      SceneObject* carView = self->life_.ViewOf(*car);
      if (!carView) {  // the car has only just appeared
        co_yield engine::NextFrame{};
        continue;
      }
      GuitarPick& pick = GuitarPick::Spawn("CarTapGuitarPick");
      pick.Owner = pick.Follow = self->markedCar_ = Ref<SceneObject>(carView);
      pick.isVisible = [carrier = self->markedCar_] { return carrier && carrier->active(); };
      // The handler stays on the car's view and may outlast the hint, so it holds only a weak
      // pointer. The tagged car is asked for at the moment of the tap, as there may be none by
      // then.
      carView->getOrAdd<TapTarget>().Tapped = [hint = std::weak_ptr(self)] {
        const auto alive = hint.lock();
        if (const Car* rich = alive ? alive->reminder_.TaggedCar() : nullptr) alive->life_.Touch(*rich);
      };
      co_return;
    }
  }

 private:
  // May be called repeatedly: an empty reference, or one whose car has left, is skipped.
  void remove() {
    if (markedCar_) GuitarPick::Kill(*markedCar_);
    markedCar_ = {};
  }
  const CarTapReminder& reminder_;
  CityLife& life_;
  Ref<SceneObject> markedCar_;
};

// Buildings are not unwrapped while a dialogue is on the screen.
bool mayUnwrap(const CityRoot& root) {
  if (root.BuildModeModel->IsBuildPanel.Value()) return true;  // while planning, the city may change
  if (IsAdvisorPending()) return false;
  const QuestViewModel* card = QuestViewModel::Instance();
  // No card counts as off the screen. Buildings wait only if a screen is up and the card is open
  // or silent; a screen without such a card does not hold them back.
  const auto state = card ? card->GetState() : QuestViewModel::State::OFFSCREEN;
  return !(root.InnerToDoList->Controller() &&
           (state == QuestViewModel::State::OPEN || state == QuestViewModel::State::SILENT));
}

}  // namespace

base::Subscriptions AnnounceCityNews(CityRoot& root, ShownBoard& shown, CityLife& life) {
  base::Subscriptions subscriptions;
  subscriptions += shown.city.Unwrapped.on(engine::safely(
      [&root, &shown](const GameboardViewCity::Unwrapping& news) { announceUnwrapped(root, shown, news); }));
  // Announces buildings that were already finished when placed. Roads are not announced.
  const auto announcedTypes = std::make_shared<std::set<std::string>>();  // each type is announced only once
  subscriptions += root.BuildModeModel->Discovered.on(
      engine::safely([&root, &shown, announcedTypes](TileCoordinates tile, const ProtoBuilding& building) {
        const bool isRoad = building.ZoneData && building.ZoneData->Type == ZoneType::ROAD;
        // Roads are sorted out before insert, so they never enter the set.
        if (isRoad || !announcedTypes->insert(building.id).second) return;
        if (building.ConstructionData.Celebrate)
          return ShowAnnouncement(AnnouncementType::BuildingDiscovered, building.id);
        // Only the tile is known here, not a building whose roof could be measured, so the name
        // starts 1 above the middle of the tile.
        SceneObject& anchor = engine::makeObject("flyoffAnchor", &shown.root);
        anchor.transform().setPosition(MiddleOf(shown.root.transform(), tile) + glm::vec3(0, 1, 0));
        engine::destroyLater(&anchor, 3);
        showName(anchor, building, *root.ProtoDB);
      }));
  // With another save, the types count as not yet announced.
  for (base::Event<>* event : SaveReplacedEvents(*root.TransactionProcessor))
    subscriptions += event->on(engine::safely([announcedTypes] { announcedTypes->clear(); }));
  // Earnings collected without a dialog: only shows the icons.
  subscriptions +=
      root.GameboardModel->OfflineEarningsBanked.on(engine::safely([&root](const DooberWorker::Winnings& earned) {
        SceneObject* middle = root.UIContext->FlyoffRoot.get();
        if (middle)
          std::make_shared<DooberWorker>(*root.City, earned)->OnlyFly([middle](const std::string&) { return middle; });
      }));
  LandAnnouncer::connect(std::make_shared<LandAnnouncer>(root, shown), subscriptions);
  // One hint serves all changes, so that each new routine finds and removes the bubble of the one
  // before.
  const auto hint = std::make_shared<CarHint>(*root.City->CarTapReminder, life);
  subscriptions +=
      root.City->CarTapReminder->Changed.on(engine::safely([hint, &shown] { shown.root.start(CarHint::show(hint)); }));
  // These two are assigned, not subscribed: they stay set when the subscriptions end, so root must
  // exist for as long as mayUnwrap can be asked.
  root.CitySim->Earnings.IsCityCovered = [] { return CityCoverHolds().held(); };
  shown.city.MayUnwrap = [&root] { return mayUnwrap(root); };
  return subscriptions;
}

}  // namespace game
