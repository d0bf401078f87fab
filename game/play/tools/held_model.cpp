/*
 * Places the model of the held building under a moving parent object, the hand, and animates that
 * parent. `Step` eases the hand towards the target on the board and derives the tilt from the
 * distance really covered in the frame. `Refresh` turns the model inside the hand, so rotation and
 * tilt do not disturb each other, and swaps its materials when the building begins or ceases to
 * fit.
 */
#include "game/play/tools/held_model.h"

#include <algorithm>
#include <glm/geometric.hpp>

#include "engine/draw/camera.h"
#include "engine/draw/models_below.h"
#include "game/city/happiness/happiness_system.h"
#include "game/data/definitions/proto_database.h"
#include "game/view/board/board_touch.h"
#include "game/view/board/building_model.h"
#include "game/view/buildings/roof_height.h"
#include "game/view/colors/global_shader_manager.h"
#include "game/view/life/mood.h"

namespace game {

HeldModel::HeldModel(const CitySystems& systems, const HeldBuilding& held, engine::SceneObject& hand, glm::vec2 place)
    : hand_(hand), object_(SpawnBuildingModel(systems, held.Data(), {}, hand)), place_(place) {
  hand_.transform().setLocalPosition({place.x, 0, place.y});
  // Without a model the hand still moves, and the roof height keeps its default of 1.
  if (!object_) return;
  object_->transform().setLocalPosition({0, 0, 0});
  if (!held.IsNew() && held.Data().Building(systems.Session.ProtoDB).AffectedByHappiness())
    Mood::ShowOn(*object_, systems.HappinessSystem->GetHappiness(held.Origin().index));
  MaterialMapper::Instance().ForgetUnused();  // each model of a stadium has a picture of its own on its screen
  MaterialMapper::Instance().RemapMaterials(*object_, MaterialMapType::BEND);
  roofHeight_ = HeightOfRoof(*object_);
}

void HeldModel::Refresh(const HeldBuilding& held) {
  constexpr float kPaleColourShare = 0.5f;
  if (!object_) return;
  object_->transform().setLocalEuler({0, YawOf(held.Rotation()), 0});
  // `isPale_` names the set of materials in use, and the constructor's BEND matches its initial
  // false. The old set must be restored before the other is applied, so nothing happens unless the
  // state changes.
  if (std::exchange(isPale_, !held.Fits()) == !held.Fits()) return;
  MaterialMapper& materials = MaterialMapper::Instance();
  materials.RestoreMaterials(*object_, isPale_ ? MaterialMapType::BEND : MaterialMapType::FADE);
  materials.RemapMaterials(*object_, isPale_ ? MaterialMapType::FADE : MaterialMapType::BEND);
  engine::setValue(*object_, "_Fade", isPale_ ? kPaleColourShare : 1.0f);
}

float HeldModel::HoverHeight(const engine::Camera* camera) {
  constexpr float kHighest = 0.7f, kShareOfCamera = 0.14f;
  // A camera at height 3 gives 0.42; from height 5 upwards the limit of 0.7 holds.
  return camera ? std::min(kHighest, kShareOfCamera * camera->transform().position().y) : kHighest;
}

bool HeldModel::Step(float seconds, glm::vec2 target, bool movesAtOnce, float height) {
  constexpr float kStepSeconds = 1.0f / 60, kFollowShare = 0.125f;  // of the distance, per step
  constexpr float kArrivedTiles = 0.01f;
  constexpr float kRiseRate = 12;
  // Degrees for each tile per second, and how quickly it follows a change.
  constexpr float kLeanPerSpeed = 2.2f, kMaxLeanDegrees = 13, kLeanRate = 9;
  const glm::vec2 before = place_;
  glm::vec2 offset = place_ - target;
  // Whole steps of 1/60 s make the lag independent of the frame rate, and the rest of the time
  // waits for the next frame. An offset of 8 tiles shrinks to 7 after one step and to 6.125 after
  // two.
  for (stepSeconds_ += seconds; stepSeconds_ >= kStepSeconds; stepSeconds_ -= kStepSeconds)
    offset *= movesAtOnce ? 0 : 1 - kFollowShare;
  const bool hasArrived = glm::dot(offset, offset) < kArrivedTiles * kArrivedTiles;
  place_ = hasArrived ? target : target + offset;
  height_ += (height - height_) * std::min(1.0f, kRiseRate * seconds);
  if (seconds > 0) {
    // At 5 tiles per second this asks for 11 degrees; from about 5.9 the limit of 13 applies. A
    // frame without time is left out, as it would divide by zero.
    const glm::vec2 wantedLean = (place_ - before) / seconds * kLeanPerSpeed;
    const float length = glm::length(wantedLean);
    const glm::vec2 bounded = length > kMaxLeanDegrees ? wantedLean * (kMaxLeanDegrees / length) : wantedLean;
    lean_ += (bounded - lean_) * std::min(1.0f, kLeanRate * seconds);
  }
  hand_.transform().setLocalPosition({place_.x, height_, place_.y});
  // Movement along x tilts the model about z, and movement along the board's other axis tilts it
  // about x.
  hand_.transform().setLocalEuler({lean_.y, 0, -lean_.x});
  return hasArrived;
}

}  // namespace game
