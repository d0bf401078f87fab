// A building that was given away flies to the button behind which the player finds it.
#include "engine/scene/assets.h"
#include "engine/scene/world.h"
#include "game/data/records/presentation.h"
#include "game/play/hud/hud_root.h"
#include "game/play/quests/reward_cells.h"
#include "game/play/quests/show.h"
#include "game/ui/binding/view_model.h"
#include "game/ui/context/dialog_data.h"
#include "game/ui/context/ui_context.h"
#include "game/ui/pickups/doober.h"

namespace game {

static engine::Routine fly(engine::Ref<engine::SceneObject> flying, DooberParams params, std::function<void()> landed) {
  co_yield engine::Seconds{1};
  if (flying) {
    ControlDoober(params, *flying, 0, std::move(landed));
  } else {
    landed();
  }
}

void FlyBuilding(const std::string& building, engine::SceneObject* from, std::function<void()> landed) {
  const UIContext& context = UIContext::Instance();
  const ProtoPrefab* data = GetDialogData("BuildingDoober");
  const auto original = data ? engine::load<engine::SceneObject>(data->prefabPath) : engine::Ref<engine::SceneObject>();
  const auto* container = context.DooberRoot ? context.DooberRoot->below<DooberParamContainer>() : nullptr;
  const DooberParams* authored = container ? container->GetDooberParamsByName("Storage") : nullptr;
  if (!original || !authored || !from) return landed();

  DooberParams params = *authored;
  params.StartTarget = engine::Ref<engine::SceneObject>(from);
  if (context.BuildButton) params.EndTarget = context.BuildButton;
  params.DelayBetweenSpawns = 0;
  params.SpawnPattern = DooberSpawnPattern::Single;
  engine::SceneObject& flying = engine::copy(*original, context.DooberRoot.get(), engine::Attach::Fresh);
  flying.setLayers(context.DooberRoot->layer());
  flying.transform().setPosition(from->transform().position());
  if (auto* cell = flying.below<QuestRewardCellBuilding>(engine::Search::All)) cell->Initialize(building);
  if (UIRootViewModel* hud = UIRootViewModel::Instance()) hud->ShowBuildPanel();
  context.DooberRoot->start(fly(engine::Ref<engine::SceneObject>(&flying), std::move(params), std::move(landed)));
}

}  // namespace game
