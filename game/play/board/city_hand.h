// Handles touches on the ground of the city. A drag moves the camera, unless a drawing tool is in use; a tap reaches
// the visible object at that point. Everything is passed to the board's input system, in tiles.
#pragma once

#include "base/data/hold.h"
#include "engine/ui/pointer/pointer_handlers.h"
#include "game/play/board/gameboard_input_system.h"
#include "game/shell/bindable.h"
#include "game/view/board/shown_board.h"
#include "game/view/camera/gameboard_camera_controller.h"

namespace game {

class BuildingMarkers;
class ToDoList;
struct CityRoot;
struct ScreenRequests;

class CityHand final : public engine::Component,
                       public engine::IPressHandler,
                       public engine::IReleaseHandler,
                       public engine::IClickHandler,
                       public engine::IHoldHandler,
                       public engine::IDragStartHandler,
                       public engine::IDragMoveHandler,
                       public engine::IDragStopHandler,
                       public engine::ITwistPinchHandler,
                       public engine::ITiltPeekHandler,
                       public engine::IScrollHandler {
 public:
  void Initialize(const CityRoot& root, GameboardCameraController& camera, BuildingMarkers& markers);
  // Set by `PlayerCity`: returns true if the tap has hit a person, a car or an animal.
  std::function<bool(const engine::Camera& camera, glm::vec2 point)> AgentTapHandler;
  std::function<bool()> AllowsBuildingTaps;  // set by `PlayerCity`; false while an advisor speaks
  // Set by `VisitController` in a neighbour's city: returns true if the tap did more than open the building's card.
  std::function<bool(TileCoordinates)> GuestTapHandler;

  void OnPointerPressed(engine::PointerEvent& event) override;
  void OnPointerHeld(engine::PointerEvent& event) override;
  void OnPointerReleased(engine::PointerEvent& event) override;
  void OnPointerClicked(engine::PointerEvent& event) override;
  void OnDragStarted(engine::PointerEvent& event) override;
  void OnDragMoved(engine::PointerEvent& event) override;
  void OnDragStopped(engine::PointerEvent& event) override;
  void OnTwistPinch(engine::PointerEvent& pair) override;
  void OnBeginTiltPeek(engine::PointerEvent& middle) override;
  void OnTiltPeek(engine::PointerEvent& middle) override;
  void OnEndTiltPeek(engine::PointerEvent& middle) override;
  void OnScroll(glm::vec2 position, float scrollAmount) override;
  void onDisabled() override { endSwipe(); }
  void onLateUpdate() override;

 private:
  std::optional<TileCoordinates> buildingOrSignAt(const glm::vec2& point) const;
  std::optional<TileCoordinates> tileToPlan(const engine::Ray& ray, const glm::vec2& point) const;
  std::optional<TileCoordinates> tileAt(const glm::vec2& point) const;
  std::optional<TileCoordinates> plotAt(const glm::vec2& point) const;

  struct Tap {
    std::optional<TileCoordinates> tile;  // null in the sky
    TilePtr tileData;                     // a building, a street or open land; null outside the city
    TileCoordinates origin;               // the first tile of a building, or this tile
    const engine::Camera& camera;
    glm::vec2 point;
    bool isScreenOpen;
  };
  bool hasOpenScreen() const;
  // Return true if they have used the tap.
  bool tapAgent(const Tap& tap) const;
  bool tapLandscape(const Tap& tap) const;
  bool refuseTap(const Tap& tap) const;
  bool tapAsGuest(const Tap& tap) const;
  bool tapAction(const Tap& tap) const;

  void inspect(const Tap& tap) const;  // opens the card of a building or of locked land
  void showEffect(const Tap& tap, bool givesCoins = false) const;
  bool isSign(TileCoordinates tile) const;  // of land that can be opened
  void endSwipe();

  GameboardInputSystem* input_ = nullptr;
  const InputLimits* limits_ = nullptr;
  const ToDoList* screens_ = nullptr;
  ScreenRequests* requests_ = nullptr;
  engine::Ref<GameboardCameraController> camera_;
  std::optional<ShownBoard> shown_;
  const CitySystems* systems_ = nullptr;
  engine::Ref<BuildingMarkers> markers_;
  std::optional<TileCoordinates> swipeStart_;  // the drag began on an offered building: it accepts all that it crosses
  base::Hold cameraLock_;
  std::optional<TileCoordinates> clickedTile_;  // the last one
};

}  // namespace game

AUTHORED(CityHand);
