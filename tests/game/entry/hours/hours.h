// Some hours in a small town, with its services. The player returns in the morning: the town has earned for eight
// hours, and yesterday's tasks are still unpaid.
//
//   Hours hours(*foundTown(true));
//   hours.open();
//   hours.closeScreens();
#pragma once

#include "backend/services/table.h"
#include "game/shell/model_root.h"
#include "tests/kit/place.h"
#include "tests/kit/start/start.h"

namespace game {

constexpr double kHour = 3600;

struct Belongings {
  int64_t coins = 0, points = 0;  // in the purse and on the roofs
  int64_t hidden = 0;             // on the roofs, but not shown there
  std::string goals;              // the quest and the daily tasks
};

class Hours {
 public:
  explicit Hours(const base::TempFolder* town = nullptr);  // a copy of it, eight hours later
  ~Hours() { end(); }

  void open();
  void close();  // as the player does
  void kill();   // only what is on the disk remains; opens it again

  void pass(double seconds, double frameSeconds = 1);
  void leave(double seconds);  // the game is in the background
  void awaitScreen(std::string_view name, kit::Place place = kit::Place::current());
  void back();          // closes the open screen, as the back key does
  void closeScreens();  // as they come, until the city stays free
  void place(TileCoordinates tile, const std::string& building, std::optional<int> secondsToGo = {}) {
    kit::place(*root->TransactionProcessor, tile, building, secondsToGo);
  }
  void openFairsChest();  // unless it was collected
  void openCitizensCard();
  void visitNeighbour(double seconds);
  Belongings count() const;

  base::TempFolder folder;
  kit::Start game;
  std::optional<backend::Backend> services;
  ModelRoot* root = nullptr;

 private:
  void end();
};

// The town on the evening before.
std::unique_ptr<base::TempFolder> foundTown(bool hasFullPurse);

}  // namespace game
