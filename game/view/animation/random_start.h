// Random looks for objects on the board: the same place always gives the same look, on every device.
#pragma once

#include <optional>

#include "engine/scene/object.h"
#include "game/city/board/gameboard_random.h"
#include "game/data/records/tile_coordinates.h"
#include "game/shell/bindable.h"

namespace game {

class GameboardModel;
class TileData;

// Random numbers for a place in the city, by its tile or by its exact position; null on a stage without a city.
std::optional<GameboardRandom> RandomAt(const glm::vec3& position, TileCoordinates::RandomType type);

class RandomStartingTransform final : public engine::Component {
 public:
  enum class TransformType : int32_t { POSITION, ROTATION, SCALE };
  TransformType Type = TransformType::POSITION;
  glm::vec3 Min{0}, Max{0};
  int32_t randomOffset = 0;  // to vary objects at the same place
  void onStarted() override;
};

// Adds one of several templates as a child, or replaces this object with it.
class AttachRandomPrefab final : public engine::Component {
 public:
  using RandomType = TileCoordinates::RandomType;
  std::vector<engine::Ref<engine::SceneObject>> Prefabs;
  RandomType randomType = RandomType::RANDOM;  // random each time, by tile, or by exact position
  int32_t randomOffset = 0;
  bool ReplaceSelfWithAttached = true;
  bool PrefabIsAttached = false;  // already done, for example in a copy of a running model
  void onStarted() override;
};

// Chooses the picture on a shop's sign, from the sheet of its material.
constexpr int32_t kShopIconCount = 16;
int32_t ShopIconOf(const GameboardModel& board, const TileData& shop);
void ShowShopIcon(engine::SceneObject& shop, int32_t icon);  // applies to all parts with "icon" in their name
class ShopIconRandomizer final : public engine::Component {
 public:
  void onStarted() override;
};

}  // namespace game

template <>
struct base::Names<game::RandomStartingTransform::TransformType> {
  using E = game::RandomStartingTransform::TransformType;
  static constexpr EnumName list[] = {{"POSITION", E::POSITION}, {"ROTATION", E::ROTATION}, {"SCALE", E::SCALE}};
};
template <>
struct base::Names<game::TileCoordinates::RandomType> {
  using E = game::TileCoordinates::RandomType;
  static constexpr EnumName list[] = {
      {"RANDOM", E::RANDOM}, {"TILE_COORD", E::TILE_COORD}, {"WORLD_COORD", E::WORLD_COORD}};
};
AUTHORED(RandomStartingTransform, Type, Min, Max, randomOffset);
AUTHORED(AttachRandomPrefab, Prefabs, randomType, randomOffset, ReplaceSelfWithAttached, PrefabIsAttached);
AUTHORED(ShopIconRandomizer);
