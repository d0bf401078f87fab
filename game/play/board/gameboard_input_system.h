// Touches on the board, in tiles. CityHand calls it; screens and tools subscribe:
//
//   clicked_ = input.OnClick.on([this](TileCoordinates tile) { close(); });
//
// `CityHand::OnPointerClicked` decides who gets a tap.
#pragma once

#include <glm/vec2.hpp>

#include "game/city/planning/build_mode_model.h"
#include "game/input/input_limits.h"

namespace game {

class Agent;
class ToDoList;

class GameboardInputSystem {
 public:
  static constexpr double kHoldTime = 0.2;  // seconds until a held building is picked up
  static GameboardInputSystem& Instance();  // the one of this session

  GameboardInputSystem(const IProtoDatabase& db, GameboardModel& board, BuildModeModel& plan, const InputLimits& limits,
                       const ToDoList& screens)
      : db_(db), board_(board), plan_(plan), limits_(limits), screens_(screens) {}

  // ---- events ----
  base::Event<TileCoordinates> OnClick;  // an open screen that uses the tap calls `ConsumeClick`
  void ConsumeClick() { isClickConsumed_ = true; }
  base::Event<TileCoordinates, float> OnHold;  // the share of the hold time that has passed
  base::Event<> OnPressed, OnReleased;
  base::Event<TileCoordinates> OnPickedUp, OnSetDown;
  base::Event<TileCoordinates> UnfinishedBuildingTouched;
  base::Event<TileCoordinates> ClickedOutsideLesson;  // a lesson allows only clicks on other tiles
  base::Event<TileCoordinates> ClickedOutsideCity;    // clicked beyond the land that can ever belong to the city
  base::Event<TileCoordinates, glm::vec2> OnDragBegin;
  base::Event<TileCoordinates, engine::PointerEvent&> OnDrag;
  base::Event<engine::PointerEvent&> OnDragEnd;

  Observable<float> HoldPercent{0};  // 1 or more: completed or refused
  glm::vec2 HoldPoint{0};
  TileCoordinates HoldCoord;

  // ---- what the player inspects; the screen clears it when it closes ----
  Observable<std::optional<TileCoordinates>> inspectCoords;
  Observable<std::shared_ptr<Agent>> inspectCar, inspectCitizen;
  void Inspect(TileCoordinates tile);
  void InspectCar(const std::shared_ptr<Agent>& car);
  void InspectCitizen(const std::shared_ptr<Agent>& hero);
  bool IsInspecting() const;
  // Views that can show it subscribe to these events.
  base::Event<const BuildModeModel::Focus&> HoldRequested;  // the building to hold
  base::Event<TileCoordinates> InspectRequested;
  base::Event<TileCoordinates> LandRequested;  // the sign of land that the player wants to open
  base::Event<const std::shared_ptr<Agent>&> CarInspectRequested, CitizenInspectRequested;

  // ---- called for touches on the board ----
  void PointerPressed(TileCoordinates tile, glm::vec2 screenPosition);
  void PointerHeld();  // call it every frame
  void PointerReleased();
  void EndLostPress();                        // call it every frame: a press also ends if its release never arrives
  bool PointerClicked(TileCoordinates tile);  // true if a screen has taken it
  void BeginDrag(TileCoordinates tile, glm::vec2 screenPosition) { OnDragBegin.raise(tile, screenPosition); }
  void Drag(TileCoordinates tile, engine::PointerEvent& event);
  void DragEnd(engine::PointerEvent& event) { OnDragEnd.raise(event); }

 private:
  bool canPickUpNow() const;
  bool canPickUpHere() const;
  bool isHoldingSite() const;
  const IProtoDatabase& db_;
  GameboardModel& board_;
  BuildModeModel& plan_;
  const InputLimits& limits_;
  const ToDoList& screens_;
  double holdStartedAt_ = 0;
  int64_t lastHeldFrame_ = 0;
  bool isHolding_ = false;
  bool isClickConsumed_ = false;
};

}  // namespace game
