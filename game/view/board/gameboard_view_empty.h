// The land without buildings: lawn where the player may build, and paper with signs where land is locked.
#pragma once

#include <map>

#include "game/view/board/gameboard_view.h"
#include "game/view/board/land_draft.h"
#include "game/view/tween/tween.h"

namespace game {

// For land that shows its distance from the city, as returned by `TileModels::DistanceFromBuildings`.
class ICityDistanceDisplay {
 public:
  virtual ~ICityDistanceDisplay() = default;
  virtual void SetCityProximityNumber(int32_t distance) = 0;
};

class GameboardViewEmpty final : public GameboardView {
 public:
  static constexpr float kNextSignScale = 1.3f;  // of the sign on the land that opens next

  // Newly unlocked land flips tile by tile, away from its sign. It does so at once, or if this returns true for the
  // area, when `StartFlips` is called. Set by `PlayerCity`.
  std::function<bool(const std::string& subdivisionId)> IsAnnouncementPending;
  void StartFlips(const ProtoSubdivision& area);
  // Finishes all flips at once, when the player starts building or a minigame.
  void FinishUnlocks() { finishFlips(Flips::Announced); }
  bool IsFlipping() const { return !flips_.empty(); }
  base::Event<TileCoordinates> FlipStarted;  // a tile starts to flip
  engine::SceneObject* SignAt(TileCoordinates tile) const;

 private:
  void onInitialized() override;
  void Set(TileCoordinates tile, const TilePtr& data, Data& tileView, bool initialChange) override;
  engine::SceneObject* spawnLocked(TileCoordinates tile, GameboardRandom& random);
  void drawRim(engine::SceneObject& land, TileCoordinates tile) const;
  void redrawDrafts();  // only those changed by new roads
  void onPlanned(TileCoordinates tile, int32_t distanceFromChange);
  bool isFree(TileCoordinates tile) const;  // also in the player's plan
  static void passDistance(const Data& tileView, int32_t distance);
  void RealizeChanges(bool anyChangesLeft) override;

  // ---- unlocking land ----
  struct Flip {
    float elapsedSeconds;                   // seconds since the start; negative while waiting
    glm::vec2 away;                         // direction away from the sign
    engine::Ref<engine::SceneObject> plug;  // hides the gap in the ground
    engine::Ref<engine::SceneObject> back;  // the side that the board does not show at the moment
  };
  bool waitsForAnnouncement(const std::string& subdivisionId) const {
    return IsAnnouncementPending && IsAnnouncementPending(subdivisionId);
  }
  void unlock(const std::string& subdivisionId);
  enum class Flips : uint8_t { Announced, All };
  void finishFlips(Flips which);
  void enlargeSign(TileCoordinates tile) const;
  void foldSign(TileCoordinates tile);
  void beginFlip(TileCoordinates tile, const engine::SceneObject& paper, Flip& flip);
  bool advanceFlip(TileCoordinates tile, Flip& flip, float formerSeconds);
  static void endFlip(const Flip& flip);

  // ---- borders of the next land ----
  void markBorder(engine::SceneObject& land, TileCoordinates tile) const;
  void showBorders(const std::vector<ProtoTileCoordinate>& tiles, bool areShown, bool lightsUp = false);
  void onBuildModeChanged();

  std::map<int32_t, Flip> flips_;
  std::map<int32_t, engine::Ref<engine::SceneObject>> signs_;
  std::map<int32_t, LandDraft> drafts_;
  std::map<int32_t, Sequence> borderSequences_;  // those that change at the moment
  std::map<int32_t, int32_t> shownDistances_;    // distance of open land from buildings, as last drawn
  bool haveRoadsChanged_ = false;
  bool isPlanning_ = false;  // the current tool builds on free land
  base::Subscriptions landSubscriptions_;
};

}  // namespace game
