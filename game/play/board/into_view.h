// Moves the camera to a building that is cut off by the edge of the screen or covered by a button, or back to the town.
#pragma once

#include <optional>

#include "engine/ui/rect.h"
#include "game/data/records/tile_coordinates.h"

namespace game {

struct CityRoot;
class UIContext;

// Takes the shortest way to show the whole building. If that is far from what the player is looking at, the camera only
// goes there with `IfFarAway::Go`: pass that if the player has chosen the building.
enum class IfFarAway : uint8_t { Stay, Go };
void BringIntoView(const CityRoot& root, TileCoordinates tile, float roofHeight, IfFarAway ifFarAway = IfFarAway::Stay);

// If the player has followed something out over the water or wild land, the camera returns to the middle of the town.
void BringTownIntoView(const CityRoot& root);

// After a scene at the edge of the town: the camera goes back until the town fills the picture again.
void FillViewWithTown(const CityRoot& root);

// A lesson allows only some tiles: shows all of them, as a new player cannot move the camera yet.
void BringLessonIntoView(const CityRoot& root);

// Brings a place of the board into the lower half of the screen, as words about it cover the upper one.
void ShowBelowWords(const CityRoot& root, const glm::vec2& place);

// If no place for a new building is in sight, the camera moves to the nearest one.
void BringFreePlotIntoView(const CityRoot& root);

// A building has returned to this place: if that is out of sight, the camera returns to where it was before.
void BringReturnedIntoView(const CityRoot& root, const glm::vec2& position, const glm::vec2& focus);

// How far the camera has to move over the ground, at least, until that part of the screen (in interface units) is free
// of counters and buttons, with a margin. Empty if it would have to look above the horizon.
std::optional<glm::vec2> ShiftIntoView(const UIContext& context, const engine::Box& picture, const glm::vec2& margin);

}  // namespace game
