// The player's city: roads, buildings, and sites where buildings go up.
#pragma once

#include "game/view/gameboard_view.h"

namespace game {

class GameboardViewCity final : public GameboardView {
 public:
  engine::SceneObject* GetBuilding(TileCoordinates tile) const;
  // Covers a plot with grass while its building is moved together with its yard. The caller must remove it.
  engine::SceneObject* LayLawn(TileCoordinates tile);
  // Unwraps a finished site after a tap. False if there is none.
  bool HandlePop(TileCoordinates tile);
  bool WaitsForHand(TileCoordinates tile) const;  // finished, but only a tap unwraps it
  // A building was unwrapped.
  struct Unwrapping {
    TileCoordinates tile;
    const ProtoBuilding& building;
    engine::SceneObject& object;
    bool isFirst, byHand;  // the player's first of its kind; unwrapped by a tap
  };
  base::Event<const Unwrapping&> Unwrapped;
  std::function<bool()> MayUnwrap;  // false delays automatic unwrapping; if empty, nothing is unwrapped automatically
  // The newest object, and when it will be fully painted.
  static constexpr double kBorn = 0.8;  // maximum seconds until a new building is visible
  struct Newest {
    glm::vec3 place;
    double whole;
    std::vector<glm::vec3> others = {};  // built in the same row
  };
  const std::optional<Newest>& GetNewest() const { return newest_; }
  // Records another new object, complete after `seconds`.
  void Admire(const glm::vec3& place, double seconds, std::vector<glm::vec3> others = {});
  // A new object on a tile; subscribers may animate it.
  base::Event<TileCoordinates, engine::SceneObject&> Spawned;
  base::Event<TileCoordinates, const std::string&> AnimalChanged;  // the park stays, but its animal has changed or left
  // Adds a sheen to a building, for a bonus from a merge or a park that can grow. Other swapped materials stay on top.
  void Gleam(TileCoordinates tile, bool on);

 private:
  void onAttached() override;
  void makeWay(TileCoordinates tile) const;
  void arrive(TileCoordinates tile, engine::SceneObject* made);
  void noteNewest(const engine::SceneObject& made, double painted);
  void Set(TileCoordinates tile, const TilePtr& data, Data& shown, bool initialChange) override;
  void RealizeChanges(bool anyChangesLeft) override;
  bool changeInPlace(TileCoordinates tile, const TilePtr& data, Data& shown);
  engine::SceneObject* open(TileCoordinates tile, const TileData& data, GameboardRandom random);  // its finished model
  engine::SceneObject* spawnConstruction(TileCoordinates tile, const TileData& data, GameboardRandom random);
  void popFinished();
  void popSite(TileCoordinates tile, bool byHand);
  double secondsLeft(const TileData& data) const;

  engine::Routine endGleam(TileCoordinates tile, engine::Ref<engine::SceneObject> building);

  base::Subscription planned_;
  std::set<int32_t> sites_;  // tiles with automatic unwrapping
  double popsAgain_ = 0;     // earliest time for the next try
  bool startedConstruction_ = false, startedMerge_ = false;
  int32_t newStreets_ = 0;  // number in this frame
  std::optional<Newest> newest_;
};

}  // namespace game
