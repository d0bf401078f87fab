// A player's city on the screen, with all its counters, tools and screens, but without a network.
#pragma once

#include "game/shell/model_root.h"
#include "tests/kit/place.h"
#include "tests/kit/scene/faults.h"
#include "tests/kit/start/start.h"

namespace kit {

struct PlayedCity : Start {
  PlayedCity();
  void skipDialogs();                    // skips lessons and dialogs until none is left
  void startAt(std::string_view quest);  // the earlier ones are done, and this one has been explained
  void place(game::TileCoordinates tile, const std::string& building, std::optional<int> secondsToGo = {}) {
    kit::place(*root->TransactionProcessor, tile, building, secondsToGo);
  }
  // Throws if it does not come within 2 minutes of the game.
  void until(const std::function<bool()>& isDone, Place place = Place::current());
  std::string top() const;                           // name of the open screen; empty in the city
  engine::SceneObject* find(std::string_view path);  // below the interface's roots

  Faults faults;  // before `root`, which starts the game
  game::ModelRoot* root = nullptr;
};

}  // namespace kit
