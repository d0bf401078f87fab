// The smile that a visitor leaves on a building they like. It is pulled out of the panel and dragged over the city;
// where it is dropped, it stays above the building, smaller. One for each host and hour; it can be moved for a moment.
#pragma once

#include "engine/motion/color.h"
#include "engine/ui/pointer/pointer_handlers.h"
#include "game/data/records/tile_coordinates.h"
#include "game/ui/binding/view_model.h"
#include "game/ui/context/overlay_place.h"
#include "game/view/tween/tween.h"

namespace game {

struct CityRoot;

class EmojiHandleViewModel final : public ViewModelBase,
                                   public engine::IPressHandler,
                                   public engine::IDragStartHandler,
                                   public engine::IDragMoveHandler,
                                   public engine::IDragStopHandler {
 public:
  enum class State : int32_t { IDLE, MOVING, PLACED, COOLDOWN };
  static constexpr int kLateOrder = engine::UpdateOrder::Followers;  // the camera has moved by then

  engine::Ref<engine::SceneObject> footprint;          // the template of what marks the building below
  engine::Ref<engine::SceneObject> MergeEffectPrefab;  // plays where it is dropped
  engine::Ref<engine::SceneObject> dropShadow;         // on the panel, beside it
  std::string emojiSoundId = "BuildingUpgrade";

  using ViewModelBase::Initialize;
  void Initialize(const CityRoot& root, int64_t host);                          // the owner of the city
  std::optional<TileCoordinates> GetEmojiCoord() const { return placedTile_; }  // where it is, until it is sent

  State GetState() const { return state_; }
  int32_t GetCooldownSeconds() const { return secondsLeft_; }
  // During the cooldown only its outline is visible.
  engine::Color32 GetTint() const { return {255, 255, 255, static_cast<uint8_t>(state_ == State::COOLDOWN ? 0 : 255)}; }

  void OnPointerPressed(engine::PointerEvent&) override {}
  void OnDragStarted(engine::PointerEvent& event) override;
  void OnDragMoved(engine::PointerEvent& event) override;
  void OnDragStopped(engine::PointerEvent& event) override;
  void onEnabled() override;  // restarts the countdown after the panel was hidden
  void onLateUpdate() override;
  void onDestroyed() override;

 private:
  void setState(State state);
  void startCooldown();
  engine::Routine runCooldown();
  void markHovered(const engine::PointerEvent& event);
  std::optional<TileCoordinates> buildingAt(const glm::vec2& point) const;
  void dropOnBuilding(TileCoordinates tile);
  void celebrate(TileCoordinates tile, const glm::vec3& middle) const;  // at the building
  void followRoof();                                                    // keeps it above the building
  void castShadow(float pulled);
  glm::vec3 interfacePosition(const glm::vec2& screen) const;

  const CityRoot* root_ = nullptr;
  int64_t host_ = 0;
  State state_ = State::IDLE;
  int32_t secondsLeft_ = 0;
  std::optional<TileCoordinates> placedTile_, hovered_;  // where it was dropped, until it is sent; what it is held over
  std::optional<double> placedAt_;                       // unix seconds
  std::optional<glm::vec3> homePosition_;                // its place on the panel
  std::optional<glm::vec3> shadowPosition_;
  glm::vec3 grip_{0}, roofPosition_{0};
  glm::vec2 dropPosition_{0};
  float landingShare_ = 1;  // of the way from `dropPosition_` to its place over the roof
  engine::Ref<engine::SceneObject> marker_;
  engine::RoutineRef cooldownRoutine_;
  Sequence landing_;           // shrinks and lands
  OverlayPlace overlayPlace_;  // avoids what is there already
};

}  // namespace game

template <>
struct base::Names<game::EmojiHandleViewModel::State> {
  using E = game::EmojiHandleViewModel::State;
  static constexpr EnumName list[] = {
      {"IDLE", E::IDLE}, {"MOVING", E::MOVING}, {"PLACED", E::PLACED}, {"COOLDOWN", E::COOLDOWN}};
};
BINDABLE(EmojiHandleViewModel, ViewModelBase, footprint, MergeEffectPrefab, dropShadow, emojiSoundId, GetState,
         GetCooldownSeconds, GetTint);
