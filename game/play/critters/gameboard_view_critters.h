// Shows the balloons and all animals: those on open land, one in each park, and those on their way there.
//
//   auto& critters = engine::makeObject("Critters", &board.root).add<GameboardViewCritters>();
//   critters.Initialize(root);
#pragma once

#include <map>

#include "engine/draw/camera.h"
#include "game/city/critters/critter_system.h"
#include "game/play/critters/animal.h"
#include "game/play/critters/balloon_compass.h"
#include "game/play/critters/park_offset.h"
#include "game/shell/bindable.h"
#include "game/view/board/shown_board.h"

namespace game {

class CitySystems;
struct CityRoot;
struct Tappable;

struct ParkSpot {
  std::string Building;  // name of its model
  engine::Ref<ParkOffset> Offset;
};

class GameboardViewCritters final : public engine::Component, public ICritterView {
 public:
  std::vector<ParkSpot> ParkSpots;
  std::vector<glm::vec4> BalloonColors;

  void Initialize(const CityRoot& root);  // call once the board is shown; `root` must outlive this
  void AddTappable(std::vector<Tappable>& found) const;

  bool CanSpawnWildernessCritters() const override;
  bool CanSpawnHotAirBalloon() const;
  Critter* ActiveBalloon() const override { return balloons_.empty() ? nullptr : balloons_.front().get(); }
  void SpawnWildernessCritter(const ProtoCritter& critter, TileCoordinates tile) override;
  void SpawnParkCritter(const ProtoCritter& critter, TileCoordinates tile) override;
  void SpawnHotAirBalloon(const ProtoCritter& balloon, TileCoordinates tile, bool usePresetColors) override;
  void OnEmptyTileFilled(TileCoordinates tile) override;
  void OnParkTileChanged(TileCoordinates tile) override;
  void OnInspect(std::optional<TileCoordinates> tile) override;
  void OnZoopStart(const glm::vec3& park, float seconds) override;  // the camera follows
  void OnZoopComplete(Critter& critter) override { toClaim_.emplace_back(&critter); }
  bool HoldsBalloon() const override;  // true while the player builds or a dialog covers the city
  void OnBalloonExit(Critter& balloon) override { toDelete_.emplace_back(&balloon); }
  void ClearAllCritters() override;

  void onUpdate() override;
  void onPaused(bool paused) override;
  void onDestroyed() override;

 private:
  using Animals = std::vector<engine::Ref<Animal>>;
  template <class T>
  T* spawn(const ProtoCritter& critter, TileCoordinates tile, float height);
  void spawnWhenDue(float seconds);
  void claim(Critter& critter);
  void collectUnseen(Animal& animal) const;
  void populate(TileCoordinates tile);
  void moveIntoPark(Animal& animal, TileCoordinates tile);
  engine::Routine celebrate(TileCoordinates tile, const ProtoCritter& kind);
  void markAnimalForEmptyPark(float seconds);
  void showCompass(Critter& balloon);
  const TileData* growingPark(TileCoordinates tile) const;  // a park below its last level

  const CityRoot* root_ = nullptr;
  const CitySystems* systems_ = nullptr;
  const ShownBoard* shown_ = nullptr;
  Animals wildAnimals_;
  std::map<int32_t, engine::Ref<Animal>> parkAnimals_;  // by tile
  std::vector<engine::Ref<HotAirBalloon>> balloons_;    // the newest first; a gift may come while another one flies
  engine::Ref<BalloonCompassViewModel> compass_;
  std::vector<engine::Ref<Critter>> toClaim_, toDelete_;  // handled in the next frame, as the lists are in use now
  engine::Ref<Critter> markedAnimal_;                     // marked to show that a park is empty
  float atEdgeSeconds_ = 0;                               // how long no animal could be marked
  std::optional<TileCoordinates> inspectedTile_;
  float nextAnimalSeconds_ = 0, nextBalloonSeconds_ = 0;
};

}  // namespace game

AUTHORED(ParkSpot, Building, Offset);
AUTHORED(GameboardViewCritters, ParkSpots, BalloonColors);
