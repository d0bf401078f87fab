// Gifts fly to where the player can find them: a building flies to the button that opens the storage.
#include "engine/scene/world.h"
#include "engine/ui/layout_groups.h"
#include "game/play/hud/screen_requests.h"
#include "game/play/quests/quest_screens.h"
#include "game/play/quests/reward_cells.h"
#include "game/shell/model_root.h"
#include "game/ui/binding/view_model.h"
#include "game/ui/context/dialog_data.h"
#include "game/ui/context/ui_context.h"
#include "game/ui/motion/motions.h"
#include "game/ui/pickups/doober.h"

namespace game {

// The arguments are taken by value, because the coroutine goes on after its caller has returned.
// `landed` is also called when the object has vanished during the delay, so whoever waits for the
// landing is not left waiting.
static engine::Routine fly(engine::Ref<engine::SceneObject> flying, DooberParams params, float delaySeconds,
                           std::function<void()> landed) {
  co_yield engine::Seconds{delaySeconds};
  if (flying) {
    ControlDoober(params, *flying, 0, std::move(landed));
  } else {
    landed();
  }
}

// If the container, the "Storage" parameters, the start or the new object is lacking, `landed`
// runs at once and the caller's next step still happens.
void FlyBuilding(const std::string& buildingId, engine::SceneObject* from, std::function<void()> landed) {
  const UIContext& context = UIContext::Instance();
  const auto* container = context.DooberRoot ? context.DooberRoot->below<DooberParamContainer>() : nullptr;
  const DooberParams* authored = container ? container->GetDooberParamsByName("Storage") : nullptr;
  engine::SceneObject* flying =
      authored && from ? SpawnFromRecord("BuildingDoober", context.DooberRoot.get()) : nullptr;
  if (!flying) return landed();

  DooberParams params = *authored;
  params.StartTarget = engine::Ref<engine::SceneObject>(from);
  // Without a build button the target from the authored parameters stays.
  if (context.BuildButton) params.EndTarget = context.BuildButton;
  params.DelayBetweenSpawns = 0;
  params.SpawnPattern = DooberSpawnPattern::Single;
  flying->transform().setPosition(from->transform().position());
  if (auto* cell = flying->below<QuestRewardCellBuilding>(engine::Search::All)) cell->Initialize(buildingId);
  // The request goes out now, while the flight begins a second later.
  ModelRoot::Instance().ScreenRequests->BuildPanelRequested.raise();
  context.DooberRoot->start(fly(engine::Ref<engine::SceneObject>(flying), std::move(params), 1, std::move(landed)));
}

void LetGiftsFly(engine::SceneObject& sheet) {
  constexpr float kFirstDelaySeconds = 0.08f, kNextDelaySeconds = 0.12f, kLeaveSeconds = 0.15f;
  const UIContext& context = UIContext::Instance();
  const auto* container = context.DooberRoot ? context.DooberRoot->below<DooberParamContainer>() : nullptr;
  std::vector<FlyingGift*> gifts;
  // Collected first, since the loop below moves the cards to another parent and would change the
  // tree during the walk.
  sheet.each<FlyingGift>([&](FlyingGift& gift) { gifts.push_back(&gift); });
  if (!container || gifts.empty()) return;
  // Only the parent of the first gift keeps its size, so the gifts are expected to share one row.
  engine::SceneObject& row = *gifts.front()->object().parent();
  if (const auto* rect = row.get<engine::Rect>())
    row.getOrAdd<engine::LayoutWish>().least = rect->size();  // keeps the sheet's size without them
  float delaySeconds = kFirstDelaySeconds;
  for (const FlyingGift* gift : gifts) {
    engine::SceneObject& card = gift->object();
    // The card leaves the sheet but keeps its place in the world, so it can fly on while the sheet
    // closes.
    card.setParent(context.DooberRoot.get(), engine::Keep::World);
    if (const DooberParams* authored = container->GetDooberParamsByName(gift->flight)) {
      DooberParams params = *authored;
      params.SpawnPattern = DooberSpawnPattern::Single;
      context.DooberRoot->start(fly(engine::Ref<engine::SceneObject>(&card), std::move(params), delaySeconds, [] {}));
      // Flying cards start at 0.08, 0.20 and 0.32 seconds. A card without a flight of its own
      // fades at once and takes no turn in this order.
      delaySeconds += kNextDelaySeconds;
    } else {
      PlayExits(card, kLeaveSeconds);
      engine::destroyLater(&card, kLeaveSeconds);
    }
  }
}

}  // namespace game
