// A building with a minigame: its bubble shows when the next game is possible, and a tap asks whether to play.
#include "game/city/board/gameboard_model.h"
#include "game/data/definitions/proto_database.h"
#include "game/data/records/presentation.h"
#include "game/play/markers/guitar_pick.h"
#include "game/play/minigame/minigame.h"
#include "game/play/minigame/minigame_system.h"
#include "game/shell/model_root.h"
#include "game/ui/screens/minigame_confirm.h"
#include "game/view/buildings/i_building_action.h"
#include "game/view/buildings/roof_height.h"

namespace game {

class MinigameGuitarPickViewModel final : public ViewModelBase {
 public:
  // The change is announced under the getter's name, not the field's, because the icon is what is
  // bound; renaming GetGameIcon means changing this string too.
  void SetGame(std::string minigame) {
    Initialize();
    SetProperty(minigame_, std::move(minigame), "GetGameIcon");
  }
  std::string GetGameIcon() const {
    const auto* record = ModelRoot::Instance().ProtoDB->GetDataByTypeAndId<ProtoMinigame>(minigame_);
    return record ? record->Icon : std::string();
  }

 private:
  std::string minigame_;
};

// The owner and the followed object may differ: the bubble can hang at a roof anchor while it
// still belongs to the building.
GuitarPick& SpawnMinigamePick(const std::string& minigame, engine::SceneObject& owner, engine::SceneObject& follow) {
  GuitarPick& bubble = GuitarPick::Spawn("MinigameGuitarPick");
  if (auto* viewModel = bubble.object().below<MinigameGuitarPickViewModel>(engine::Search::All))
    viewModel->SetGame(minigame);
  bubble.Owner = engine::Ref<engine::SceneObject>(owner);
  bubble.Follow = engine::Ref<engine::SceneObject>(follow);
  return bubble;
}

class TapOpenMinigame final : public engine::Component, public IBuildingAction, public engine::IClickHandler {
 public:
  std::string minigameId;

  void StartForGameboard() override {
    MinigameSystem* games = ModelRoot::Instance().MinigameSystem;
    // The order matters: without a system the flag stays false, so a later call can still start;
    // after a success, further calls would only add second listeners.
    if (!games || std::exchange(hasStarted_, true)) return;
    listen(games->OnMinigameReady, [this](const std::string& id) {
      if (id == minigameId) mark();
    });
    listen(games->OnMinigamePlayed, [this](const std::string& id) {
      if (id == minigameId) unmark();
    });
    // A game whose cooldown is already over is marked at once. If the ready event for it follows,
    // isMarked_ keeps a second bubble away.
    if (games->GetCooldownSeconds(minigameId) <= 0) mark();
  }

  bool HandleTap(TileCoordinates) override {
    const ModelRoot& root = ModelRoot::Instance();
    // hasStarted_ comes first because it is set only once a system was found, which the last test
    // dereferences.
    if (!hasStarted_ || root.GameboardModel->IsVisiting() || root.MinigameSystem->GetCooldownSeconds(minigameId) > 0)
      return false;
    // The cooldown is tested again on the answer, as the game may have been played while the
    // question stood open. The id is copied so that the callback does not depend on this
    // component.
    ShowMinigameConfirm(minigameId, [id = minigameId] {
      if (MinigameSystem::Instance().GetCooldownSeconds(id) <= 0) ShowMinigame(0, id);
    });
    return true;
  }
  void OnPointerClicked(engine::PointerEvent&) override { HandleTap({}); }  // a tap on the bubble
  void onDestroyed() override { unmark(); }

 private:
  void mark() {
    // Visiting is tested before the flag changes; otherwise a refused mark would count as a bubble
    // that exists.
    if (ModelRoot::Instance().GameboardModel->IsVisiting() || std::exchange(isMarked_, true)) return;
    engine::SceneObject* anchor = RoofAnchor(&object());
    SpawnMinigamePick(minigameId, object(), anchor ? *anchor : object());
  }
  void unmark() {
    // Kill goes by the building, which mark() made the owner. The flag makes repeated calls
    // harmless, such as a played game followed by destruction.
    if (std::exchange(isMarked_, false)) GuitarPick::Kill(object());
  }
  bool hasStarted_ = false, isMarked_ = false;
};

}  // namespace game

BINDABLE(MinigameGuitarPickViewModel, ViewModelBase, GetGameIcon);
AUTHORED(TapOpenMinigame, minigameId);

namespace game {

void RegisterMinigameMarker() { engine::registerComponents<MinigameGuitarPickViewModel, TapOpenMinigame>(); }

}  // namespace game
