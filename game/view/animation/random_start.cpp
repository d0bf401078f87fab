/*
 * Gives objects on the board a repeatable look by seeding a generator from their position or from
 * their tile's stored seed, then drawing from it once at the start. The order and number of draws
 * are therefore part of the look: an extra draw changes what existing places show. Without a city,
 * transforms and signs stay as they are, while prefabs fall back to ordinary random numbers.
 */
#include "game/view/animation/random_start.h"

#include <cmath>

#include "base/data/random.h"
#include "engine/draw/mesh_renderer.h"
#include "engine/scene/world.h"
#include "game/city/board/gameboard_model.h"
#include "game/shell/model_root.h"

namespace game {

using RandomType = TileCoordinates::RandomType;

// Checks the whole chain, so callers need to test only one pointer.
static const GameboardModel* shownCity() {
  const ModelRoot* root = ModelRoot::Current();
  return root && root->GameboardModel && root->GameboardModel->City() ? root->GameboardModel : nullptr;
}

std::optional<GameboardRandom> RandomAt(const glm::vec3& position, RandomType type) {
  const GameboardModel* board = shownCity();
  if (!board || type == RandomType::RANDOM) return std::nullopt;
  // The cast drops the fraction: x = 3.7 gives 3 at scale 1, shared by the whole tile, and 3700 at
  // scale 1000, which tells apart objects within it.
  const auto index = [&](float scale) {
    return TileCoordinates::Index(static_cast<int32_t>(position.x * scale), static_cast<int32_t>(position.z * scale));
  };
  return board->GetRNG(type == RandomType::WORLD_COORD ? index(1) + std::abs(index(1000)) : index(1));
}

void RandomStartingTransform::onStarted() {
  auto random = RandomAt(transform().position(), RandomType::WORLD_COORD);
  if (!random) return;
  // Counting starts at 1, so offsets 0 and 1 give the same result and 3 skips two numbers.
  // AttachRandomPrefab counts from 0 instead.
  for (int32_t skipped = 1; skipped < randomOffset; ++skipped) random->Next();
  glm::vec3 value{0};
  for (int axis = 0; axis < 3; ++axis) {
    // Min and Max may be given in either order on each axis. With 4 and 2, a draw of 500000 gives
    // 3.
    const float lowest = std::min(Min[axis], Max[axis]), highest = std::max(Min[axis], Max[axis]);
    value[axis] =
        std::clamp(lowest + (highest - lowest) * static_cast<float>(random->Next(1000000)) / 1000000, lowest, highest);
  }
  switch (Type) {
    case TransformType::POSITION:
      return transform().setLocalPosition(value);
    case TransformType::ROTATION:
      return transform().setLocalEuler(value);
    case TransformType::SCALE:
      return transform().setLocalScale(value);
  }
}

void AttachRandomPrefab::onStarted() {
  // The empty check comes first, so the flag is set only when there is something to choose from.
  if (Prefabs.empty() || std::exchange(PrefabIsAttached, true)) return;
  auto numbers = RandomAt(transform().position(), randomType);
  for (int32_t skipped = 0; numbers && skipped < randomOffset; ++skipped) numbers->Next();
  const auto count = static_cast<uint32_t>(Prefabs.size());
  // Unsigned numbers keep the remainder a valid index: -1 becomes 4294967295, which selects index
  // 3 of 4.
  const uint32_t variation =
      numbers ? static_cast<uint32_t>(numbers->Next()) : static_cast<uint32_t>(base::random().next());
  // An empty entry attaches nothing, yet this object is still removed below if it is to be
  // replaced.
  if (const auto& chosen = Prefabs[variation % count]) {
    engine::SceneObject& instance = engine::copy(*chosen, &object(), engine::Attach::Fresh);
    // Moves the copy out from under this object before that is destroyed, keeping its place in the
    // world.
    if (ReplaceSelfWithAttached) instance.setParent(object().parent(), engine::Keep::World);
  }
  if (ReplaceSelfWithAttached) engine::destroy(object());
}

// Uses the same seed and first draw as ShopIconRandomizer does for material slot 0, so the two
// agree there. Change them together.
int32_t ShopIconOf(const GameboardModel& board, const TileData& shop) {
  return board.GetRNG(shop.Seed).Next(kShopIconCount);
}

static void writeIcon(engine::MeshRenderer& sign, int slot, int32_t icon) {
  engine::ValueBlock values;
  // Reads the slot's values first, so that writing the block back keeps the others.
  sign.read(slot, values);
  values.set(engine::propertyId("_Index"), static_cast<float>(icon));
  sign.write(slot, values);
}

void ShowShopIcon(engine::SceneObject& shop, int32_t icon) {
  shop.each<engine::MeshRenderer>([icon](engine::MeshRenderer& part) {
    if (part.object().name().find("icon") == std::string::npos) return;
    for (int slot = 0; slot < static_cast<int>(part.materials().size()); ++slot) writeIcon(part, slot, icon);
  });
}

void ShopIconRandomizer::onStarted() {
  const GameboardModel* board = shownCity();
  auto* sign = object().get<engine::MeshRenderer>();
  const glm::vec3 position = transform().position();
  const TileCoordinates coordinates = TileCoordinates::At(position.x, position.z);
  const TilePtr tileData = board && sign ? board->Get(coordinates) : nullptr;
  if (!tileData) return;
  GameboardRandom numbers = board->GetRNG(tileData->Seed);
  // Each slot takes the next number, so slots can show different icons, unlike in ShowShopIcon().
  for (int slot = 0; slot < static_cast<int>(sign->materials().size()); ++slot)
    writeIcon(*sign, slot, numbers.Next(kShopIconCount));
}

}  // namespace game
