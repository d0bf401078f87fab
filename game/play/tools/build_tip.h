// One line over the city that explains the current tool, or why the held building cannot merge.
#pragma once

#include <optional>

#include "game/data/records/tile_coordinates.h"
#include "game/ui/binding/view_model.h"
#include "game/ui/context/overlay_place.h"

namespace game {

class CitySystems;
class HeldBuilding;
class IProtoDatabase;
struct ProtoBuilding;

// What the last picked-up building can do, before it is held over another one.
struct MergeOutlook {
  MergeOutlook() = default;
  explicit MergeOutlook(const CitySystems& systems);
  const ProtoBuilding* building = nullptr;
  bool canMerge = false;  // its kind can merge at all
  bool isMaxLevel = true;
  bool hasNoTargets = true;
  bool canAfford = true, isBeyondPurse = false;
  int32_t cost = 0, missing = 0;  // in coins

  bool IsHopeless() const { return canMerge && (hasNoTargets || isMaxLevel || !canAfford); }
  std::string Text() const;  // the reason; empty if a merge is possible
};

// A road of a planned street that nobody can reach; null if there is none.
std::optional<TileCoordinates> FindSeparatePlannedRoad(const CitySystems& systems);

// What to say when the city may have no more buildings of the chosen kind.
const char* TextKeyWhenFull(const CitySystems& systems);

// The buildings that a new one would replace, separated by commas.
std::string NamesOfReplaced(const IProtoDatabase& db, const HeldBuilding& held);

class BuildTipViewModel final : public ViewModelBase {
 public:
  float GlowFrequency = 1;
  static void Refresh();    // call when the held building changes
  static void Highlight();  // the player has overlooked it

  std::string GetText() const;
  std::string GetShownText() const { return shownText_; }  // the last text fades before the next one comes
  float GetGlow() const { return glow_; }                  // pulses while a merge is impossible, or to be read
  void onStarted() override;
  void onEnabled() override;
  void onUpdate() override;

 private:
  bool coversHeldBuilding() const;

  const CitySystems* systems_ = nullptr;
  std::string shownText_, nextText_;
  float glow_ = 0;
  double glowsUntil_ = 0;  // 0: the player has not overlooked it
  OverlayPlace overlayPlace_;
  bool isAppearing_ = true;  // from outside the screen, where nobody sees its text change
  bool isHopeless_ = false;
};

}  // namespace game

BINDABLE(BuildTipViewModel, ViewModelBase, GlowFrequency, GetText, GetShownText, GetGlow);
