// The bubble over an inspected building: its name and level, and rows for earnings, visitors and residents. The rates
// are updated while it is shown.
#pragma once

#include "game/data/records/tile_coordinates.h"
#include "game/play/inspect/building_rates.h"
#include "game/ui/binding/view_model.h"
#include "game/ui/widgets/tooltip.h"

namespace game {

class CitySystems;

// The tooltip of a row: a text, and how the number is calculated.
class InspectTooltipViewModel final : public TooltipViewModel {
 public:
  struct Words {
    std::vector<std::string> lines;
    std::string car;     // the car in the text
    std::string advice;  // how to increase the number
  };
  void SetWords(Words words);
  std::string GetLines() const;
  bool HasLines() const { return !words_.lines.empty(); }
  std::string GetCar() const { return words_.car; }
  bool HasCar() const { return !words_.car.empty(); }
  std::string GetAdvice() const { return words_.advice; }
  bool HasAdvice() const { return !words_.advice.empty(); }

 private:
  Words words_;
};

// Rows, from top to bottom.
enum class InspectRow : int32_t {
  GAME,      // time until the next game
  LAND,      // what opens this land
  EARNED,    // what guests spend here
  ARRIVING,  // guests per hour
  LOADS,     // what its cars bring back
  LEAVING,   // cars sent per hour
  MOOD,
  PEOPLE,
  FAME,  // what it adds to the city's score
};

// Shows the tooltip above the sheet; beside its row it would cover the other rows or the building.
class OverInspectSheet final : public ViewportFollower {
 public:
  bool UpdatePosition() override;
};

class InspectBuildingViewModel final : public ViewModelBase {
 public:
  using ViewModelBase::Initialize;
  void Initialize(const CitySystems& systems, TileCoordinates tile);

  std::vector<InspectRow> GetRows() const { return rows_; }
  std::string GetTypeName() const;
  std::string GetMood() const;  // name of a face, or of what is missing
  std::string GetFace() const { return GetMood() == "happy" ? "happy" : "sad"; }
  std::string GetLandWords() const;  // for locked land
  bool IsLand() const { return !GetLandWords().empty(); }
  std::string GetPoints() const;  // what it earns beside coins, each hour
  bool EarnsPoints() const { return !GetPoints().empty(); }
  bool IsShop() const;
  int32_t GetShopSign() const;  // picture over its door
  bool ShowLevel() const;
  int32_t LevelNum() const;
  int32_t CityScore() const;
  bool HasCityScore() const { return CityScore() > 0; }

  // ---- a park grows by the animals that live there ----
  bool ShowLevelSlider() const;  // progress to its next level
  bool IsMaxLevel() const;
  bool ShowGrowth() const { return ShowLevelSlider() || IsMaxLevel(); }
  float SliderFill() const;
  std::string SliderText() const;

  // ---- for the rows ----
  static constexpr const char* kUsualCar = "CarSedan";
  const BuildingRates& Rates() const { return *rates_; }
  bool IsRecalculating() const;
  bool KnowsRates() const { return knowsRates_; }  // maybe those from before a change, until the new ones are known
  const CitySystems& Systems() const { return *systems_; }
  TileCoordinates Tile() const { return tile_; }
  const TileData& Data() const;
  const ProtoBuilding& Building() const;
  std::string GetBuildingKey() const;  // "Home", "Shop", "Office", "Factory", or nothing
  std::string GetPopulationIcon() const;
  std::string GetCar() const;  // the kind it sends out
  std::string GetCarIcon() const;
  std::string GetGuestTextKey() const;
  // The key for this kind of building, or else for its car, or else the general one.
  std::string GetLocKey(const std::string& prefix, const std::string& suffix) const;

 private:
  void chooseRows();
  base::OptText lockedLand() const;
  void refresh();
  const CitySystems* systems_ = nullptr;
  TileCoordinates tile_;
  std::optional<BuildingRates> rates_;
  bool knowsRates_ = false;
  std::vector<InspectRow> rows_;
};

class InspectRowViewModel final : public ViewModelBase {
 public:
  void Initialize(ViewModelBase* parent, std::span<const base::Any> models) override;

  std::string GetIcon() const;
  std::string GetModel() const;  // shown instead of the icon, if not empty
  bool HasModel() const { return !GetModel().empty(); }
  std::string GetLocKey() const;
  std::string GetValue() const;
  float GetValueAlpha() const;  // pale while a new value is being calculated
  void Explain();               // shows its tooltip

 private:
  const InspectBuildingViewModel* bubble() const { return dynamic_cast<const InspectBuildingViewModel*>(Parent()); }
  std::string moodText() const;
  InspectTooltipViewModel::Words explanation() const;
  InspectRow row_ = InspectRow::PEOPLE;
  base::Subscription tapSubscription_;
};

}  // namespace game

BINDABLE(InspectBuildingViewModel, ViewModelBase, GetRows, GetTypeName, GetMood, GetFace, GetLandWords, IsLand,
         GetPoints, EarnsPoints, IsShop, GetShopSign, ShowLevel, LevelNum, CityScore, HasCityScore, ShowLevelSlider,
         IsMaxLevel, ShowGrowth, SliderFill, SliderText);
BINDABLE(InspectTooltipViewModel, TooltipViewModel, GetLines, HasLines, GetCar, HasCar, GetAdvice, HasAdvice);
AUTHORED(OverInspectSheet);
BINDABLE(InspectRowViewModel, ViewModelBase, GetIcon, GetModel, HasModel, GetLocKey, GetValue, GetValueAlpha);
