// Gives a thing of the board a look of its own: the same place always gives the same one, on every device.
#pragma once

#include "engine/scene/object.h"
#include "game/shell/bindable.h"

namespace game {

class RandomStartingTransform final : public engine::Component {
 public:
  enum class TransformType : int32_t { POSITION, ROTATION, SCALE };
  TransformType Type = TransformType::POSITION;
  glm::vec3 Min{0}, Max{0};
  int32_t randomOffset = 0;  // tells things at one place apart
  void onStarted() override;
};

}  // namespace game

template <>
struct base::Names<game::RandomStartingTransform::TransformType> {
  using E = game::RandomStartingTransform::TransformType;
  static constexpr EnumName list[] = {{"POSITION", E::POSITION}, {"ROTATION", E::ROTATION}, {"SCALE", E::SCALE}};
};
AUTHORED(RandomStartingTransform, Type, Min, Max, randomOffset);
