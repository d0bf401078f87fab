// The player's city: roads, buildings, and sites where buildings go up.
#pragma once

#include "game/view/board/gameboard_view.h"
#include "game/view/buildings/placement_animation.h"

namespace game {

class GameboardViewCity final : public GameboardView {
 public:
  engine::SceneObject* GetBuilding(TileCoordinates tile) const;
  // For a plot whose building is moved together with its yard. The caller must remove it.
  engine::SceneObject* CoverWithLawn(TileCoordinates tile);
  // Unwraps a finished site after a tap. False if there is none.
  bool HandlePop(TileCoordinates tile);
  bool WaitsForTap(TileCoordinates tile) const;  // finished, but only a tap unwraps it
  // A building was unwrapped.
  struct Unwrapping {
    TileCoordinates tile;
    const ProtoBuilding& building;
    engine::SceneObject& object;
    bool isFirst, byHand;  // the player's first of its kind; unwrapped by a tap
  };
  base::Event<const Unwrapping&> Unwrapped;
  std::function<bool()> MayUnwrap;  // set by `PlayerCity`; false delays automatic unwrapping
  enum class Bubbles : uint8_t { StayAway, MayShow };
  // The newest object, and when it will be fully painted.
  struct Newest {
    glm::vec3 place;
    double paintedAt;
    std::vector<glm::vec3> others = {};  // built in the same row
    Bubbles bubbles = Bubbles::StayAway;
  };
  const std::optional<Newest>& GetNewest() const { return newest_; }
  // Has houses fold down that hide this place, for `seconds` and a while longer. It then counts as the newest object,
  // so dialogs may wait, too. Let its bubbles show if they are what the player needs to see there.
  void RevealPlace(const glm::vec3& position, double seconds, std::vector<glm::vec3> others = {},
                   Bubbles bubbles = Bubbles::StayAway);
  // Sets how the next object on that tile appears, if it comes within a second.
  void AnimateNext(TileCoordinates tile, const PlacementAnimation::Options& options);
  // A new object on a tile; subscribers may animate it.
  base::Event<TileCoordinates, engine::SceneObject&> Spawned;
  base::Event<TileCoordinates, const std::string&> AnimalChanged;  // the park stays, but its animal has changed or left
  // Adds a sheen to a building, for a bonus from a merge or a park that can grow. Other swapped materials stay on top.
  void ShowSheen(TileCoordinates tile, bool hasSheen);

 private:
  void onInitialized() override;
  void updateVisibility(TileCoordinates tile) const;
  void showSpawned(TileCoordinates tile, engine::SceneObject* instance);
  void noteNewestObject(const engine::SceneObject& instance, double paintingSeconds);
  void Set(TileCoordinates tile, const TilePtr& data, Data& tileView, bool initialChange) override;
  void RealizeChanges(bool anyChangesLeft) override;
  bool changeInPlace(TileCoordinates tile, const TilePtr& data, Data& tileView);
  engine::SceneObject* spawnFinished(TileCoordinates tile, const TileData& data, GameboardRandom random);
  engine::SceneObject* spawnConstruction(TileCoordinates tile, const TileData& data, GameboardRandom random);
  void unwrapFinished();
  enum class UnwrappedBy : uint8_t { Timer, Hand };
  void unwrapSite(TileCoordinates tile, UnwrappedBy by);
  double secondsLeft(const TileData& data) const;

  engine::Routine endSheen(TileCoordinates tile, engine::Ref<engine::SceneObject> object);

  base::Subscription planSubscription_;
  std::set<int32_t> automaticSites_;  // tiles with automatic unwrapping
  double retriesAt_ = 0;              // earliest time for the next try
  bool hasStartedConstruction_ = false, hasStartedMerge_ = false;
  int32_t newStreetCount_ = 0;  // number in this frame
  std::optional<Newest> newest_;
  struct Expected {
    PlacementAnimation::Options options;
    double since;
  };
  std::map<int32_t, Expected> expectedObjects_;  // by tile
};

}  // namespace game
