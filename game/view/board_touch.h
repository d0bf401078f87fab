// What a finger touches on the board: the thing that one sees there, not the ground behind it.
#pragma once

#include <optional>

#include "engine/draw/camera.h"
#include "game/view/shown_board.h"

namespace game {

// Pixels that a finger moves here for a length meant for a screen 1920 pixels high.
inline float onThisScreen(float length) { return length * static_cast<float>(engine::screenSize().y) / 1920; }

// How far along the ray it meets the object's meshes, by their boxes.
std::optional<float> meets(const engine::Ray& ray, const engine::SceneObject& object);

// How far along the ray it meets the hills, the shore or the water around the city, face by face.
std::optional<float> meetsLandscape(const engine::Ray& ray);

// The tile of the house that is offered there. None: one sees something else.
std::optional<TileCoordinates> touchedOffer(const engine::Ray& ray, const ShownBoard& board);

// The tile of the house of which one sees a wall or the roof there. None: one sees ground or a street.
std::optional<TileCoordinates> touchedHouse(const engine::Ray& ray, const ShownBoard& board, const BoardModels& models);

// The tile of the nearest building, site or sign. None: the ray meets nothing but ground.
std::optional<TileCoordinates> touched(const engine::Ray& ray, const ShownBoard& board, const BoardModels& models);

}  // namespace game
