// Markers that wait for a tap on the bubble or its building and then act on the tile.
#pragma once

#include "game/play/markers/building_markers.h"
#include "game/play/markers/guitar_pick.h"
#include "game/play/markers/tap_target.h"

namespace game {

class TapMarkers : public IMarkerKind {
 public:
  void Update(engine::SceneObject& anchor, int32_t tileIndex) override {
    anchor.getOrAdd<TapTarget>().Tapped = [this, tileIndex] { OnTapped(TileCoordinates(tileIndex)); };
  }
  GuitarPick* SpawnBubble(engine::SceneObject&, int32_t) override { return &GuitarPick::Spawn(bubble_); }
  bool HandleTap(engine::SceneObject& anchor) override {
    anchor.get<TapTarget>()->Tapped();
    return true;
  }
  void CollectBeforeMove(engine::SceneObject&) override {}

 protected:
  TapMarkers(const MarkerContext& context, const char* bubble) : systems_(context.systems), bubble_(bubble) {}
  virtual void OnTapped(TileCoordinates tile) = 0;
  const CitySystems& systems_;

 private:
  const char* const bubble_;
};

}  // namespace game
