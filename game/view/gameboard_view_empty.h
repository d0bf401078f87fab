// The land on which nothing stands: lawn where the player may build, paper with its signs where he may not yet.
#pragma once

#include <map>

#include "game/view/gameboard_view.h"
#include "game/view/ghost_houses.h"

namespace game {

// A piece of land may show how far the city is, by the classes of `GameboardView::wilderness`.
class IKnowsCityDistance {
 public:
  virtual ~IKnowsCityDistance() = default;
  virtual void SetCityProximityNumber(int32_t distance) = 0;
};

class GameboardViewEmpty final : public GameboardView {
 public:
  // Newly opened land turns over tile by tile, away from its sign: at once, or when somebody says so who has asked for
  // it by this answer.
  std::function<bool(const std::string& subdivisionId)> Waits;
  void Unfold(const ProtoSubdivision& area);
  // Whoever builds, or leaves for a game, does not wait until it has unfolded.
  void FinishUnlocks() { finishTurns(false); }
  // Nothing grows where a house is offered.
  void MakeRoomFor(GhostHouses& offered);
  bool IsTurning() const { return !turns_.empty(); }
  base::Event<TileCoordinates> Turns;  // this tile begins to
  engine::SceneObject* SignAt(TileCoordinates tile) const;

 private:
  void onAttached() override;
  void Set(TileCoordinates tile, const TilePtr& data, Data& shown, bool initialChange) override;
  engine::SceneObject* spawnLocked(TileCoordinates tile, GameboardRandom& random);
  void writePrice(engine::SceneObject& sign, int32_t price) const;
  void onPlanned(TileCoordinates tile, int32_t neighborhood);
  static void tellDistance(const Data& shown, int32_t distance);
  void RealizeChanges(bool anyChangesLeft) override;

  // ---- opening land ----
  struct Turn {
    float time;                             // seconds since it began; below 0 it still waits
    glm::vec2 away;                         // from the sign
    engine::Ref<engine::SceneObject> plug;  // so that nobody looks through the gap
  };
  bool waits(const std::string& subdivisionId) const { return Waits && Waits(subdivisionId); }
  void unlock(const std::string& subdivisionId);
  void finishTurns(bool alsoUntold);
  void foldSign(TileCoordinates tile);
  bool turn(TileCoordinates tile, Turn& turn, float before);
  void grow(engine::SceneObject& land) const;

  // ---- how the city will go on ----
  struct Draft {
    int32_t street = -1;  // the side from which a street comes, by its place among the neighbours
    int32_t house = -1;   // the side to which a house looks
    friend bool operator==(const Draft&, const Draft&) = default;
  };
  int32_t streetFrom(TileCoordinates tile) const;
  Draft draftOf(TileCoordinates tile) const;
  void drawDraft(engine::SceneObject& land, TileCoordinates tile, const Draft& draft) const;
  void drawRim(engine::SceneObject& land, TileCoordinates tile) const;
  void redrawDrafts();  // those that other streets have changed

  // ---- which land is opened next ----
  void markBorder(engine::SceneObject& land, TileCoordinates tile) const;
  void showBorders(const std::vector<ProtoTileCoordinate>& tiles, bool on, bool lightsUp) const;
  void onBuildModeChanged();

  std::map<int32_t, Turn> turns_;
  std::map<int32_t, engine::Ref<engine::SceneObject>> signs_;
  std::map<int32_t, Draft> drafts_;
  std::map<int32_t, int32_t> distances_;  // of open land from the city, as it was drawn
  bool otherRoads_ = false;
  engine::Ref<GhostHouses> offered_;
  bool edits_ = false;  // a tool is in use for which free land matters
  base::Subscriptions land_;
  base::Subscription offers_;
};

}  // namespace game
