// Gives a thing of the board a look of its own: the same place always gives the same one, on every device.
#pragma once

#include <optional>

#include "engine/scene/object.h"
#include "game/city/board/gameboard_random.h"
#include "game/data/records/tile_coordinates.h"
#include "game/shell/bindable.h"

namespace game {

class GameboardModel;
class TileData;

// The numbers of a place in the city, by its tile or more exactly; none on a stage without one.
std::optional<GameboardRandom> NumbersAt(const glm::vec3& place, TileCoordinates::RandomType type);

class RandomStartingTransform final : public engine::Component {
 public:
  enum class TransformType : int32_t { POSITION, ROTATION, SCALE };
  TransformType Type = TransformType::POSITION;
  glm::vec3 Min{0}, Max{0};
  int32_t randomOffset = 0;  // tells things at one place apart
  void onStarted() override;
};

// One of several templates takes the place of this object, or stands below it.
class AttachRandomPrefab final : public engine::Component {
 public:
  using RandomType = TileCoordinates::RandomType;
  std::vector<engine::Ref<engine::SceneObject>> Prefabs;
  RandomType randomType = RandomType::RANDOM;  // another one each time; by the tile; by the place on it
  int32_t randomOffset = 0;
  bool ReplaceSelfWithAttached = true;
  bool PrefabIsAttached = false;  // as in the copy of a living model
  void onStarted() override;
};

// Which picture of its material's sheet the sign of a shop shows.
constexpr int32_t kShopIcons = 16;
int32_t ShopIconOf(const GameboardModel& board, const TileData& shop);
void ShowShopIcon(engine::SceneObject& shop, int32_t icon);  // on every part of it that is called an icon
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
