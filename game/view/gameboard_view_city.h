// The player's city: roads, buildings, and sites where buildings go up.
#pragma once

#include "game/view/gameboard_view.h"

namespace game {

class GameboardViewCity final : public GameboardView {
 public:
  engine::SceneObject* GetBuilding(TileCoordinates tile) const;
  // Bare grass under a building that leaves its plot with its yard; whoever moves it takes that away again.
  engine::SceneObject* LayLawn(TileCoordinates tile);
  // A tap on a site whose time is over unwraps the building. False when there is none.
  bool HandlePop(TileCoordinates tile);
  bool WaitsForHand(TileCoordinates tile) const;  // its time is over, but it does not come out by itself
  // A building has come out of its site.
  struct Unwrapping {
    TileCoordinates tile;
    const ProtoBuilding& building;
    engine::SceneObject& object;
    bool isFirst, byHand;  // the player has never had one before; he has tapped it himself
  };
  base::Event<const Unwrapping&> Unwrapped;
  std::function<bool()>
      MayUnwrap;  // buildings that come out by themselves wait while this says no; none: they never do
  // What has come last, and when it stands there in all its colours.
  static constexpr double kBorn = 0.8;  // seconds at most, until what an action has built can be seen
  struct Newest {
    glm::vec3 place;
    double whole;
    std::vector<glm::vec3> others = {};  // of the same row
  };
  const std::optional<Newest>& newest() const { return newest_; }
  // Something else has come, and is whole after so long.
  void Admire(const glm::vec3& place, double seconds, std::vector<glm::vec3> others = {});
  // Something has been put there: whoever sent it may move it.
  base::Event<TileCoordinates, engine::SceneObject&> Spawned;
  base::Event<TileCoordinates, const std::string&> AnimalChanged;  // a park stays, and another one lives there, or none
  // A gleam runs over it: one more than the merge would have given, or a park that can grow. Lies under any other look.
  void Gleam(TileCoordinates tile, bool on);

 private:
  void onAttached() override;
  void makeWay(TileCoordinates tile) const;
  void arrive(TileCoordinates tile, engine::SceneObject* made);
  void noteNewest(const engine::SceneObject& made, double painted);
  void Set(TileCoordinates tile, const TilePtr& data, Data& shown, bool initialChange) override;
  void RealizeChanges(bool anyChangesLeft) override;
  bool changeInPlace(TileCoordinates tile, const TilePtr& data, Data& shown);
  engine::SceneObject* open(TileCoordinates tile, const TileData& data, GameboardRandom random);  // it is finished
  engine::SceneObject* spawnConstruction(TileCoordinates tile, const TileData& data, GameboardRandom random);
  void popFinished();
  void doPop(TileCoordinates tile, bool byHand);
  double secondsLeft(const TileData& data) const;

  engine::Routine endGleam(TileCoordinates tile, engine::Ref<engine::SceneObject> building);

  base::Subscription planned_;
  std::set<int32_t> sites_;  // whose buildings come out by themselves
  double popsAgain_ = 0;     // not before
  bool startedConstruction_ = false, startedMerge_ = false;
  int32_t newStreets_ = 0;  // of this frame
  std::optional<Newest> newest_;
};

}  // namespace game
