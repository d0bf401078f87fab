// The promised API for templates: the held building, and the panels about a building on the board.
#pragma once

#include <array>
#include <span>

#include "game/data/records/loot.h"
#include "game/play/inspect/building_bubble.h"
#include "game/play/inspect/citizen_card.h"
#include "game/play/inspect/inspect_panel.h"
#include "game/play/tools/merge_compass.h"
#include "game/play/tools/merge_handle.h"
#include "game/shell/translate.h"

namespace game::forms {

// ---- the held building ----

struct MergeHandleViewModel {
  game::MergeHandleViewModel& handle;
  static game::MergeHandleViewModel* activeHandle() { return game::MergeHandleViewModel::Active(); }
  bool CheckFootprints(bool checkForSwap, bool checkForMerge) const;
  void TryAutoConfirm() const {
    if (!(handle.Held().Target() == handle.Held().Origin())) handle.ConfirmButton();
  }
  void ForceTryAutoConfirm() const { handle.ConfirmButton(); }  // also where it was picked up
  void AddChange() const;                                       // adds it to the plan at its current place
};

struct MergeCompassViewModel {
  const game::MergeCompassViewModel& compass;
  bool ShouldShowCompassNum() const { return compass.ShouldShowCompass(); }  // the label always has a number

  struct Bucket {
    int32_t numTargets = 0;
    glm::vec3 averageTarget{0};
  };
  // Targets off the screen, by the edge they are beyond: top, bottom, left, right.
  static std::array<Bucket, 4> BucketTargets(std::span<const glm::vec3> targets);
};

// ---- on the board ----

void CloseInspection(std::string_view screen);  // if it is open
struct InspectCarViewModel {
  static void OnInspectClose() { CloseInspection("CarInspect"); }
};

struct InspectPanelViewModel {
  const game::InspectPanelViewModel& panel;
  TilePtr GetInspectData() const { return panel.Tile(); }
  std::string GetJobKey() const;   // text key for its car's job, phrased for the building or for the car
  std::string GetNameKey() const;  // name of its car
  std::string GetDescKey() const;
  std::string GetSubdivisionDescKey() const;
  std::string GetSubdivisionName() const;
  bool ShouldShowTabbedContent() const { return panel.GetContent() == game::InspectPanelViewModel::Content::PAINT; }
  bool ShouldShowSubdivision() const { return panel.IsLocked(); }
  bool ShouldShowFlavor() const;  // the description of the building itself
  ZoneType GetZoneType() const;
  int32_t SubType() const;
  bool HasDeliveryRoute() const;
  bool IsPremium() const;
  static bool PickersUnlocked();
  bool ShouldShowColorPicker() const { return maybePainted() && !(GetZoneType() == ZoneType::SHOP && IsPremium()); }
  bool ShouldShowIconPicker() const { return maybePainted() && GetZoneType() == ZoneType::SHOP && !IsPremium(); }
  int32_t GetSubdivisionTileCount() const { return panel.GetTiles(); }
  int32_t CurrentCityScore() const { return panel.GetScore(); }
  int32_t RequiredCityScore() const { return panel.GetRequired(); }

 private:
  const ProtoBuilding* building() const;
  bool maybePainted() const;  // the player may paint it
};

struct InspectBuildingViewModel {
  const game::InspectBuildingViewModel& bubble;
  std::string GetTypeNameLocKey() const { return bubble.ShowLevel() ? "InspectTitle" : "InspectTitleNoLevel"; }
  int32_t GetPopulation() const { return bubble.Data().Population; }
  bool ShowRotate() const;
  int32_t GetCurrencyPerHour(const std::string& key, bool all) const;  // `all`: sum over all its tiles
  void OnRotateButton() const;
  std::string GetBuildingKey() const { return bubble.GetBuildingKey(); }
  const ProtoCar* GetVehicleData() const;
  int32_t GetHappinessInternal() const;
  std::string GetTooltipKey(const std::string& suffix) const { return bubble.GetLocKey("TooltipInspect", suffix); }
  glm::vec2 GetInspectPosition() const;  // in interface units
  static void OnInspectClose() { CloseInspection("BuildingInspect"); }
};
struct InspectCitizenViewModel {
  enum class State : int32_t { HAS_ACTIONS, NO_ACTIONS };
  const game::InspectCitizenViewModel& card;
  State GetState() const { return card.HasActions() ? State::HAS_ACTIONS : State::NO_ACTIONS; }
};

// Its rows about cars, and what each car earns in one currency.
struct InspectInfoViewModel {
  const game::InspectBuildingViewModel& bubble;
  int32_t number = 0;  // cars an hour
  int32_t GetNumber() const { return number; }
  bool IsRecalculating() const { return bubble.IsRecalculating(); }
  std::string GetCarIcon() const { return bubble.GetCarIcon(); }
  sdk::localization::TokenPtr GetCarName() const { return TK("Dialogs", bubble.GetCar() + "_name", number); }
};
using InspectRevenueViewModel = InspectInfoViewModel;
struct InspectRevenueCellViewModel {
  const game::InspectBuildingViewModel& bubble;
  std::string icon;
  int32_t amount = 0;
  bool recalculating = bubble.IsRecalculating();  // as of creation
  const std::string& GetIcon() const { return icon; }
  int32_t GetAmount() const { return amount; }
  bool GetRecalulating() const { return recalculating; }
};

// Explains how its numbers are calculated.
struct InspectArrivalsTooltipViewModel {
  const game::InspectBuildingViewModel& bubble;
  int32_t GetAmount() const { return RoundRateForDisplay(bubble.Rates().guests); }
  sdk::localization::TokenPtr GetBuildingName() const { return TK("Dialogs", bubble.Building().id + "_name", 1); }
  sdk::localization::TokenPtr GetVisiterName() const { return TK("Dialogs", bubble.GetGuestTextKey()); }
  std::string GetPopulationIcon() const { return bubble.GetPopulationIcon(); }
};
struct InspectOutingsTooltipViewModel {
  const game::InspectBuildingViewModel& bubble;
  int32_t GetBaseCars() const { return RoundRateForDisplay(bubble.Rates().neutralCars); }
  int32_t GetExtraCars() const { return bubble.Rates().ExtraCars(); }
  bool HasExtraCars() const { return GetExtraCars() > 0; }
};
struct InspectRevenueTooltipViewModel {
  const game::InspectBuildingViewModel& bubble;
  int32_t times = 0;  // cars an hour
  int32_t GetVehicleRate() const { return times; }
  sdk::localization::TokenPtr GetBuildingName() const { return TK("Dialogs", bubble.Building().id + "_name", 1); }
  std::string GetDescriptionKey() const;
};
struct InspectRevenueTooltipCellViewModel {
  const game::InspectBuildingViewModel& bubble;
  std::string currencyId;
  int32_t amount = 0, times = 0;
  int32_t GetLevel() const { return bubble.LevelNum(); }
  int32_t GetBase() const { return amount; }
  int32_t GetMultiplied() const { return amount * times; }
  std::string GetPopulationIcon() const { return bubble.GetPopulationIcon(); }
  std::string GetCurrencyIcon() const { return item() ? item()->Icon : ""; }
  std::string GetCurrencyFontSprite() const { return item() ? item()->FontSprite : ""; }

 private:
  const ProtoCityItem* item() const;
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
  int32_t GetExtraCars() const { return bubble.Rates().ExtraCars(); }
};

}  // namespace game::forms
