// What older templates asked of a building in the hand, and of the panels about one that stands.
#pragma once

#include <array>
#include <span>

#include "game/play/inspect/building_bubble.h"
#include "game/play/inspect/inspect_panel.h"
#include "game/play/merge/merge_compass.h"
#include "game/play/merge/merge_handle.h"

namespace game::forms {

// ---- in the hand ----

struct MergeHandleViewModel {
  game::MergeHandleViewModel& handle;
  static game::MergeHandleViewModel* activeHandle() { return game::MergeHandleViewModel::Active(); }
  bool CheckFootprints(bool checkForSwap, bool checkForMerge) const;
  void TryAutoConfirm() const {
    if (!(handle.Held().Target() == handle.Held().Origin())) handle.ConfirmButton();
  }
};

struct MergeCompassViewModel {
  struct Bucket {
    int32_t numTargets = 0;
    glm::vec3 averageTarget{0};
  };
  // Those out of sight, by the edge behind which they are: top, bottom, left, right.
  static std::array<Bucket, 4> BucketTargets(std::span<const glm::vec3> targets);
};

// ---- on the board ----

void CloseInspection(std::string_view screen);  // if that one is open
struct InspectCarViewModel {
  static void OnInspectClose() { CloseInspection("CarInspect"); }
};

struct InspectPanelViewModel {
  const game::InspectPanelViewModel& panel;
  bool ShouldShowTabbedContent() const { return panel.GetContent() == game::InspectPanelViewModel::Content::PAINT; }
  bool ShouldShowSubdivision() const { return panel.IsLocked(); }
  bool ShouldShowFlavor() const;  // words about the building itself
  int32_t GetSubdivisionTileCount() const { return panel.GetTiles(); }
  int32_t CurrentCityScore() const { return panel.GetScore(); }
  int32_t RequiredCityScore() const { return panel.GetRequired(); }
};

struct InspectBuildingViewModel {
  const game::InspectBuildingViewModel& bubble;
  std::string GetTypeNameLocKey() const { return bubble.ShowLevel() ? "InspectTitle" : "InspectTitleNoLevel"; }
  int32_t GetPopulation() const { return bubble.Data().Population; }
  bool ShowRotate() const;
  int32_t GetCurrencyPerHour(const std::string& key, bool all) const;  // `all`: on each of its tiles
  void OnRotateButton() const;
  static void OnInspectClose() { CloseInspection("BuildingInspect"); }
};

struct InspectHappinessViewModel {
  enum class State : int32_t {
    BLIGHTED_NO_EXTRA_CARS,
    BLIGHTED_EXTRA_CARS,
    NORMAL_NO_EXTRA_CARS,
    NORMAL_EXTRA_CARS,
    RECALCULATING
  };
  const game::InspectBuildingViewModel& bubble;
  State GetState() const;
  int32_t GetHappiness() const;
  std::string GetCarIcon() const { return bubble.GetCarIcon(); }
  int32_t GetExtraCars() const { return bubble.Rates().MoreCars(); }
};

}  // namespace game::forms
