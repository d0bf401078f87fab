// The markers over buildings. Each kind lists the tiles that need one; a tile shows the first kind that lists it.
#pragma once

#include <map>
#include <set>

#include "engine/scene/component.h"
#include "game/play/markers/sites_in_view.h"
#include "game/shell/bindable.h"

namespace game {

class CitySystems;
class GameboardViewCity;
class GuitarPick;
class PlayerNameCache;
class Purse;
class ToDoList;
struct ScreenRequests;

// What markers can use. Kinds and their components may keep a reference: it lives as long as `BuildingMarkers`.
struct MarkerContext {
  const CitySystems& systems;  // the board and what happens there; `systems.Session` has the save and what changes it
  GameboardViewCity& view;     // the buildings as they are shown
  const Purse& purse;          // room for the coins that a tap collects
  ScreenRequests& requests;    // opens tools and screens
  const ToDoList& screens;     // what is open now
  PlayerNameCache* names;      // of other players; may be null
};

struct MarkedTile {
  MarkedTile(int32_t index, bool showsBubble = true) : index(index), showsBubble(showsBubble) {}
  int32_t index;
  bool showsBubble;  // false: a tap on the building still counts
};

// `anchor`: an invisible object over the roof, which keeps what the marker knows of its tile.
class IMarkerKind {
 public:
  virtual ~IMarkerKind() = default;
  virtual bool CanSpawn() const { return true; }  // there are none during visits
  // Of a large building, only the first tile.
  virtual std::vector<MarkedTile> GetTiles() = 0;
  virtual void Update(engine::SceneObject& anchor, int32_t tileIndex) = 0;  // for a new anchor, and with each refresh
  virtual GuitarPick* SpawnBubble(engine::SceneObject& anchor, int32_t tileIndex) = 0;  // null if there is none now
  virtual bool HandleTap(engine::SceneObject& anchor) = 0;  // a tap on its building; true if handled
  // Called before its building moves or merges: the player gets what a tap would collect. A marker that only opens
  // something does nothing.
  virtual void CollectBeforeMove(engine::SceneObject& anchor) { HandleTap(anchor); }
};

class BuildingMarkers final : public engine::Component {
 public:
  static constexpr int kLateOrder = engine::UpdateOrder::Layers + 1;

  void Initialize(const MarkerContext& given);  // all of it must outlive this
  void Refresh() { areOutdated_ = true; }       // takes effect at the end of the frame
  bool HandleTap(TileCoordinates tile);
  void CollectBeforeMove(TileCoordinates tile);  // call before its building moves or merges
  void onLateUpdate() override;
  void onDestroyed() override;

 private:
  struct Marker {
    engine::Ref<engine::SceneObject> anchor;
    IMarkerKind* kind = nullptr;
    engine::Ref<GuitarPick> bubble;
  };
  void updateMarkers();
  void mark(IMarkerKind& kind, std::set<int32_t>& markedTiles);  // the tiles that no earlier kind has listed
  void removeAnchor(const Marker& marker);
  static void showBubble(Marker& marker, const MarkedTile& tile);
  engine::SceneObject& makeAnchor(TileCoordinates tile);

  std::optional<MarkerContext> context_;
  std::vector<std::unique_ptr<IMarkerKind>> kinds_;  // by priority
  std::map<int32_t, Marker> markers_;
  SitesInView sites_;
  bool areOutdated_ = true;
  double nextCheckAt_ = 0;  // no event tells when a roof has enough coins, or a site is finished
};

}  // namespace game

AUTHORED(BuildingMarkers);
