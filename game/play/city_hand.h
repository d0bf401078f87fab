// What a finger does on the ground of the city: a tap uses the tool in hand, a long press lifts a building, a stroke
// lays roads where it began on one, and everything else moves the camera.
#pragma once

#include "engine/ui/pointer/roles.h"
#include "game/screens/city_screen.h"
#include "game/view/camera/gameboard_camera_controller.h"
#include "game/view/shown_board.h"

namespace game {

class BuildingMarkers;
class CityLife;

// Carries one gesture from callback to callback: the press and its time, then whether the stroke
// drives the camera or the tool. Begin has to come first, because the references below start null
// and both optionals start empty. The two classes named above are only declared, so a source file
// that calls into them needs their own headers.
class CityHand final : public engine::Component,
                       public engine::IPressHandler,
                       public engine::IReleaseHandler,
                       public engine::IClickHandler,
                       public engine::IDragStartHandler,
                       public engine::IDragMoveHandler,
                       public engine::IDragStopHandler,
                       public engine::ITwistPinchHandler,
                       public engine::ITiltPeekHandler,
                       public engine::IScrollHandler {
 public:
  void Begin(CityScreen& screen, GameboardCameraController& eye, const ShownBoard& board, const BoardModels& models,
             BuildingMarkers& markers, CityLife& life);

  void OnPointerPressed(engine::PointerEvent& event) override;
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
  void onUpdate() override;

 private:
  // Two lookups for one point, and either may find nothing, so a caller has to test the result
  // before it uses the tile. Both are const and leave the gesture as it was.
  std::optional<TileCoordinates> thingAt(const glm::vec2& point) const;
  std::optional<TileCoordinates> tileAt(const glm::vec2& point) const;
  void letGo();
  void showHeld();

  engine::Ref<CityScreen> screen_;
  engine::Ref<GameboardCameraController> eye_;
  engine::Ref<CityLife> life_;
  // Optional because the component is constructed before it is given a board; dereferencing either
  // one while it is empty is undefined.
  std::optional<ShownBoard> board_;
  std::optional<BoardModels> models_;
  engine::Ref<BuildingMarkers> markers_;
  engine::Ref<engine::SceneObject> held_;
  // Has a value even when nothing is lifted, so it cannot tell by itself whether a building is in
  // hand.
  TileCoordinates lifted_;                                // from where
  std::vector<engine::Ref<engine::SceneObject>> frames_;  // around the buildings that would merge
  // Empty is distinct from a press at 0, 0.
  std::optional<glm::vec2> pressed_;
  double pressedAt_ = 0;
  enum class Stroke { None, Camera, Tool } stroke_ = Stroke::None;
  bool dragging_ = false;
  // Declared last and so destroyed first, while the fields above still exist.
  base::Subscription heldChanged_;
};

}  // namespace game

template <>
struct base::Fields<game::CityHand> {
  static constexpr std::span<const Entry> list{};
};
