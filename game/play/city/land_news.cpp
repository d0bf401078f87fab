// Tells the player when the score opens new land.
#include <set>

#include "engine/scene/safely.h"
#include "game/city/board/gameboard_model.h"
#include "game/city/land/land_subdivision_system.h"
#include "game/play/city/city_news.h"
#include "game/play/quests/notice_order.h"
#include "game/shell/model_root.h"
#include "game/shell/player_prefs.h"
#include "game/shell/sound.h"
#include "game/transactions/processor/save_replaced.h"
#include "game/ui/screens/forced_dialog.h"
#include "game/ui/screens/to_do_list.h"
#include "game/view/board/shown_board.h"
#include "game/view/camera/gameboard_camera_system.h"
#include "game/view/life/bounce.h"

namespace game {

using engine::Ref;
using engine::SceneObject;

namespace {

// The land whose news the player has not answered yet.
constexpr PrefKey<std::string> kUnansweredLand{"unansweredLand"};

// Announces land that has just become available through the score. Each is announced once; land that was already
// available on entering the city is not, unless the player has not answered its news yet.
class LandAnnouncer {
 public:
  LandAnnouncer(CityRoot& root, const ShownBoard& shown) : root_(root), shown_(shown) { noteReadyLand(); }
  void announceNewLand() { update(true); }
  void noteReadyLand() { update(false); }  // without announcing it
  void resetForOtherSave() {
    for (engine::RoutineRef& old : std::exchange(announcements_, {})) old.stop();
    announcedAreas_.clear();
    noteReadyLand();
  }

 private:
  void update(bool announces) {
    const GameboardModel& board = *root_.GameboardModel;
    if (board.IsVisiting()) return;
    for (const ProtoSubdivision* area : root_.LandSubdivisionSystem->GetActiveSignSubdivisions()) {
      if (board.CityScore.Value() < area->UnlockAmount || !announcedAreas_.insert(area->SubdivisionId).second) continue;
      if (!announces && area->SubdivisionId != kUnansweredLand.Value()) continue;
      const auto sign = area->SignCoordinate.value_or(ProtoTileCoordinate());
      announcements_.push_back(shown_.root.start(announce(root_, area->SubdivisionId, sign)));
    }
  }
  static engine::Routine announce(CityRoot& root, std::string land, ProtoTileCoordinate sign) {
    kUnansweredLand.Set(land);
    co_yield TurnOf(Notice::NewLand, root);
    // It may have been opened meanwhile, or the player may be in another city.
    if (!root.LandSubdivisionSystem->IsActiveSign(sign.ToTileCoordinates().index)) co_return;
    RaiseAudio("SubdivisionReady");
    // From now on, nothing may come between the player and the land.
    const auto presentation = std::make_shared<base::Hold>(root.GameboardCameraSystem->Present());
    const auto show = [&root, land, sign, presentation] {
      if (kUnansweredLand.Value() == land) kUnansweredLand.Set("");  // more land may have opened meanwhile
      if (root.ShownBoard) root.ShownBoard->root.start(present(root, sign, presentation));
    };
    ShowForcedDialog(show, "ForcedDialog_SubdivisionReady_Title", "ForcedDialog_SubdivisionReady_Desc", "ShowMe",
                     "icon_expansion_ready");
  }

  // Waits until the dialog has left, as its end would stop the camera.
  static engine::Routine present(CityRoot& root, ProtoTileCoordinate sign, std::shared_ptr<base::Hold> /*kept*/) {
    constexpr float kPresentsSeconds = 4;
    const auto* dialog = root.InnerToDoList->Controller();
    while (dialog && root.InnerToDoList->Controller() == dialog) co_yield engine::NextFrame{};
    GameboardCameraSystem& camera = *root.GameboardCameraSystem;
    camera.LookAtMe({static_cast<float>(sign.X) + 0.5f, static_cast<float>(sign.Z) + 0.5f}, 0.5f);
    SceneObject* signObject = root.ShownBoard ? root.ShownBoard->land.SignAt(sign.ToTileCoordinates()) : nullptr;
    if (signObject) signObject->start(hopRepeatedly(Ref<SceneObject>(signObject)));
    co_yield engine::Seconds{kPresentsSeconds};
  }

  // Makes the sign hop, so that the player taps it.
  static engine::Routine hopRepeatedly(Ref<SceneObject> sign) {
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

}  // namespace

base::Subscriptions AnnounceLand(CityRoot& root, const ShownBoard& shown) {
  const auto announcer = std::make_shared<LandAnnouncer>(root, shown);
  const auto noteReadyLand = engine::safely([announcer](const auto&...) { announcer->noteReadyLand(); });
  base::Subscriptions subscriptions;
  subscriptions +=
      root.GameboardModel->CityScore.Changed.on(engine::safely([announcer] { announcer->announceNewLand(); }));
  subscriptions += root.GameboardModel->OnGameboardInitialized.on(noteReadyLand);
  subscriptions += root.LandSubdivisionSystem->SubdivisionUnlock.on(noteReadyLand);
  for (base::Event<>* event : SaveReplacedEvents(*root.TransactionProcessor))
    subscriptions += event->on(engine::safely([announcer] { announcer->resetForOtherSave(); }));
  return subscriptions;
}

}  // namespace game
