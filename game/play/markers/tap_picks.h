// Markers that wait for a tap on the bubble or its building and then act on the tile.
#pragma once

#include "game/play/markers/building_markers.h"
#include "game/play/markers/guitar_pick.h"
#include "game/play/markers/tap_target.h"

namespace game {

// UpdatePick records the tile of an anchor; a tap takes that entry out and hands the tile to
// Tapped, so a second tap does nothing until UpdatePick has recorded the tile again.
class TapPicks : public IBuildingPickType {
 public:
  bool CanSpawn() const override { return !models_.board.visiting(); }
  void AttachDataController(engine::SceneObject& handle) override {
    handle.add<TapTarget>().Tapped = [this, &handle] { HandleClick(handle); };
  }
  GuitarPick* SpawnPickVisual(engine::SceneObject&) override { return &GuitarPick::Spawn(bubble_); }
  void UpdatePick(engine::SceneObject& handle, int32_t tile) override { tiles_[&handle] = tile; }
  // The entry is gone before Tapped runs, so TileOf, which throws for an unknown anchor, cannot be
  // asked about this anchor in there. Returns false if there was no entry.
  bool HandleClick(engine::SceneObject& handle) override {
    const auto found = tiles_.extract(&handle);
    if (found) Tapped(TileCoordinates(found.mapped()));
    return !found.empty();
  }
  void Dismiss(engine::SceneObject&) override {}

 protected:
  TapPicks(const BoardModels& models, const char* bubble) : models_(models), bubble_(bubble) {}
  virtual void Tapped(TileCoordinates tile) = 0;
  int32_t TileOf(const engine::SceneObject& handle) const { return tiles_.at(&handle); }
  const BoardModels models_;

 private:
  const char* const bubble_;
  std::map<const engine::SceneObject*, int32_t> tiles_;
};

}  // namespace game
