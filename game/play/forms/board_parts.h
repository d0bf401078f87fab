// Components for external templates of the board.
#pragma once

#include "engine/draw/camera.h"
#include "engine/draw/coarse_world.h"
#include "engine/draw/quality.h"
#include "engine/ui/pointer/pointer_handlers.h"
#include "game/play/tools/road_arrows.h"
#include "game/ui/binding/view_model.h"
#include "game/view/board/gameboard_view_empty.h"
#include "game/view/buildings/i_building_action.h"

namespace game {

// ---- appearance ----

class RoadViewModel final : public ViewModelBase {
 public:
  enum class State : int32_t { NORMAL, GLOW };
  static constexpr int32_t kMaxGlow = 5;
  engine::Ref<engine::SceneObject> GlowTerminatorAnchor;
  void SetGlowLevel(int32_t level);  // below 1 it is dark but keeps its level
  State GetState() const { return state_; }
  int32_t GetGlowLevel() const { return glowLevel_; }
  void onStarted() override;

 private:
  State state_ = State::NORMAL;
  int32_t glowLevel_ = 0;
};

class RoadArrowsViewModel final : public ViewModelBase {
 public:
  using State = RoadArrows::State;
  engine::Ref<engine::SceneObject> ToolAnchor;
  void SetState(State state);
  State GetState() const { return state_; }
  void onStarted() override;
  void onUpdate() override;  // follows the arrows of the road tool

 private:
  State state_ = State::NONE, ofTool_ = State::NONE;
};

// Distance to the city, from 3 tiles down to adjacent.
class WildernessViewModel final : public ViewModelBase, public ICityDistanceDisplay {
 public:
  void SetCityProximityNumber(int32_t distance) override { SetProperty(distance_, distance, "GetCityProximity"); }
  int32_t CityProximityNumber() const { return distance_; }
  int32_t GetCityProximity() const;
  void onCreated() override { Initialize(); }

 private:
  int32_t distance_ = -1;
};

// ---- taps ----

class TapUnlockSubdivision final : public engine::Component, public IBuildingAction {
 public:
  void StartForGameboard() override {}
  bool HandleTap(TileCoordinates coord) override;  // false: the city's score is not high enough
};
class TapShowSubdivisionPurchaseDialog final : public engine::Component, public IBuildingAction {
 public:
  void StartForGameboard() override {}
  bool HandleTap(TileCoordinates coord) override;
};
class TapUpgradeXp final : public engine::Component, public IBuildingAction {
 public:
  void StartForGameboard() override {}
  bool HandleTap(TileCoordinates coord) override;  // false: too few animals have been collected
  static void ForceCheckState();                   // updates its star in this frame
};

// Takes presses on the board for small moving things: the nearest registered one gets them.
class CityMembrane final : public engine::Component, public engine::IPressHandler, public engine::IClickHandler {
 public:
  static CityMembrane* Instance();
  float tapRadius = 1;  // share of the screen's width
  void AddHandler(engine::IClickHandler& handler, engine::Transform& transform);
  void RemoveHandler(engine::IClickHandler& handler);
  void onCreated() override;
  void OnPointerPressed(engine::PointerEvent& event) override;
  void OnPointerClicked(engine::PointerEvent& event) override;

 private:
  using Handler = std::pair<engine::IClickHandler*, engine::Ref<engine::SceneObject>>;  // goes with its object
  std::vector<Handler> handlers_;
  Handler selected_{};
};

// ---- movement ----

// One piece of a fan: it bends aside, each a little later than the one before.
class BlipBend final : public engine::Component {
 public:
  void SetBend(int32_t bendIndex, int32_t delayIndex, int32_t count, float largestBend, float largestDelay);
  void SetExtraHeight(float height) { extraHeight_ = height; }
  float Bend() const { return bend_; }
  float Duration() const { return duration_; }
  void onUpdate() override;

 private:
  float bend_ = 0, duration_ = 1, time_ = 0, extraHeight_ = 0;
  std::optional<glm::vec3> from_;
};

// Faces the city's camera fully, from above too.
class GameboardCameraFacingBillboard final : public engine::Component {
 public:
  static constexpr int kLateOrder = engine::UpdateOrder::Followers;
  void onStarted() override { onLateUpdate(); }
  void onLateUpdate() override;
};

// Hides itself when no house is offered any more.
class FTUECupcakeMonitor final : public engine::Component {
 public:
  void onCreated() override;
};

// On weak chips the city is drawn at a lower resolution than the interface. Only the first instance has an effect.
class CameraRTController final : public engine::Component {
 public:
  static CameraRTController* Instance();
  static float& ResolutionScale() { return engine::graphicsQuality().worldScale; }
  static float& minScale() { return engine::graphicsQuality().minWorldScale; }
  static float& maxScale() { return engine::graphicsQuality().maxWorldScale; }
  static int32_t& minShortSide() { return engine::graphicsQuality().minWorldSide; }
  static int32_t& maxShortSide() { return engine::graphicsQuality().maxWorldSide; }
  static bool& tempDisableRT() { return engine::graphicsQuality().sharpWorld; }
  static float ClampedResolutionScale() { return engine::worldScale(engine::screenSize()); }
  static glm::vec2 GetMainGameViewSize() { return engine::screenSize(); }
  static glm::vec2 GetRenderTargetOrScreenSize() { return engine::worldPicturePixels(); }

  bool debugDisableRT = false;  // full resolution while this exists

  void onCreated() override;
  void onLateUpdate() override;
  void onDestroyed() override;
};

// ---- marks ----

class KeepSceneAlive final : public engine::Component {};
class RenderTargetCamera final : public engine::Component {  // may draw the city at a lower resolution
 public:
  static RenderTargetCamera* Instance();
  void onCreated() override;
};
class RenderTextureCameraSettings final : public engine::Component {
 public:
  float RenderTextureParticleSimSeconds = 0;
};

void RegisterBoardParts();

}  // namespace game

template <>
struct base::Names<game::RoadViewModel::State> {
  using E = game::RoadViewModel::State;
  static constexpr EnumName list[] = {{"NORMAL", E::NORMAL}, {"GLOW", E::GLOW}};
};
template <>
struct base::Names<game::RoadArrows::State> {
  using E = game::RoadArrows::State;
  static constexpr EnumName list[] = {{"NONE", E::NONE}, {"ALL", E::ALL}, {"X", E::X}, {"Z", E::Z}};
};
BINDABLE(RoadViewModel, ViewModelBase, GlowTerminatorAnchor, GetState, GetGlowLevel);
BINDABLE(RoadArrowsViewModel, ViewModelBase, ToolAnchor, GetState);
BINDABLE(WildernessViewModel, ViewModelBase, GetCityProximity);
AUTHORED(TapUnlockSubdivision);
AUTHORED(TapShowSubdivisionPurchaseDialog);
AUTHORED(TapUpgradeXp);
AUTHORED(CityMembrane, tapRadius);
AUTHORED(BlipBend);
AUTHORED(GameboardCameraFacingBillboard);
AUTHORED(FTUECupcakeMonitor);
AUTHORED(KeepSceneAlive);
AUTHORED(CameraRTController, debugDisableRT);
AUTHORED(RenderTargetCamera);
AUTHORED(RenderTextureCameraSettings, RenderTextureParticleSimSeconds);
