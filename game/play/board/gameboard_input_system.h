// What fingers do on the board, in tiles. Whoever watches the board feeds it; screens and tools listen:
//
//   clicked_ = input.OnClick.on([this](TileCoordinates tile) { close(); });
//
// A finger that rests on a building for a moment picks it up.
#pragma once

#include <glm/vec2.hpp>

#include "game/city/planning/build_mode_model.h"
#include "game/input/input_limits.h"

namespace game {

class Agent;

class GameboardInputSystem {
 public:
  static constexpr double kHoldTime = 0.2;
  static GameboardInputSystem& Instance();  // of this session

  GameboardInputSystem(const IProtoDatabase& db, GameboardModel& board, BuildModeModel& plan, const InputLimits& limits)
      : db_(db), board_(board), plan_(plan), limits_(limits) {}

  // ---- what has happened ----
  base::Event<TileCoordinates> OnClick;
  base::Event<TileCoordinates, float> OnHold;  // how much of the time has passed
  base::Event<> OnPressed, OnReleased;
  base::Event<TileCoordinates> OnPickedUp, OnSetDown;
  base::Event<TileCoordinates> HeldTooEarly;  // it is still being built
  base::Event<TileCoordinates, glm::vec2> OnDragBegin;
  base::Event<TileCoordinates, engine::PointerEvent&> OnDrag;
  base::Event<engine::PointerEvent&> OnDragEnd;

  Observable<float> HoldPercent{0};  // from 1 on it has ended, or was refused
  glm::vec2 HoldPoint{0};
  TileCoordinates HoldCoord;

  // ---- what the player looks at; its screen clears it when it closes ----
  Observable<std::optional<TileCoordinates>> inspectCoords;
  Observable<std::shared_ptr<Agent>> inspectCar, inspectCitizen;
  void Inspect(TileCoordinates tile);
  void InspectCar(const std::shared_ptr<Agent>& car);
  void InspectCitizen(const std::shared_ptr<Agent>& hero);
  bool Inspecting() const;
  // Those who can show it hang themselves in here.
  base::Event<> MergeAsked;  // the building is the plan's target
  base::Event<TileCoordinates> InspectAsked;
  base::Event<const std::shared_ptr<Agent>&> CarInspectAsked, CitizenInspectAsked;

  // ---- for whoever watches the board ----
  void PointerPressed(TileCoordinates tile, glm::vec2 screenPosition);
  void PointerHeld();  // each frame
  void PointerReleased();
  void PointerClicked(TileCoordinates tile);
  void BeginDrag(TileCoordinates tile, glm::vec2 screenPosition) { OnDragBegin.raise(tile, screenPosition); }
  void Drag(TileCoordinates tile, engine::PointerEvent& event);
  void DragEnd(engine::PointerEvent& event) { OnDragEnd.raise(event); }

 private:
  bool mayLift() const;  // now, if anything that can be lifted is there
  bool mayHold() const;
  bool holdsSite() const;
  const IProtoDatabase& db_;
  GameboardModel& board_;
  BuildModeModel& plan_;
  const InputLimits& limits_;
  double holdStart_ = 0;
  bool holding_ = false;
};

}  // namespace game
