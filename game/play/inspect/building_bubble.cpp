/*
 * Supplies the texts, icons and numbers for the bubble over an inspected building. The building's
 * view model stores the systems and the tile, calculates the rates, chooses the rows, and
 * refreshes itself on events of the simulation and the board. A row's view model keeps just its
 * kind and reads the rest through its parent bubble, so a refresh has to update the rates before
 * it notifies. A tap on a row writes its explanation into the shown tooltip, which remembers that
 * row as its Owner; a later refresh uses this to write the text again.
 */
#include "game/play/inspect/building_bubble.h"

#include "base/text/format.h"
#include "engine/scene/safely.h"
#include "engine/ui/rect.h"
#include "game/city/board/gameboard_model.h"
#include "game/city/city_systems.h"
#include "game/city/happiness/happiness_system.h"
#include "game/city/land/land_subdivision_system.h"
#include "game/data/definitions/proto_database.h"
#include "game/data/records/agents.h"
#include "game/data/records/building.h"
#include "game/data/records/city.h"
#include "game/neighbours/players/player_name_cache.h"
#include "game/play/hud/hud_panels.h"
#include "game/play/minigame/minigame_system.h"
#include "game/shell/translate.h"
#include "game/view/animation/random_start.h"

namespace game {

namespace {

constexpr const char* kBallGame = "Pachinko";

// Takes a double because both int32_t counts and float rates pass through here, and a double holds
// either without loss.
std::string number(double amount, const char* form = "N0") { return base::toText(amount, form, PlayersCulture()); }

std::string withIcon(const ProtoCityItem& item, const std::string& amount) {
  return "<sprite name=\"" + item.FontSprite + "\"> " + amount;
}

}  // namespace

// ---- the bubble

void InspectBuildingViewModel::Initialize(const CitySystems& systems, TileCoordinates tile) {
  // Only the address is kept, so the systems must outlive this bubble. Both this and the tile have
  // to be set before chooseRows(), which reads the building through them.
  systems_ = &systems;
  tile_ = tile;
  // Makes chooseRows() calculate rates even while a simulation is running. Rates() dereferences
  // the optional without a test, so it needs a value from the start.
  knowsRates_ = false;
  chooseRows();
  listen(systems.CitySimFast->OnSimulatingFinished, [this] { refresh(); });
  listen(systems.CitySimFast->Progress.Changed, [this, was = IsRecalculating()]() mutable {
    if (std::exchange(was, IsRecalculating()) != was) refresh();
  });
  listen(systems.GameboardModel->TilesChanged, [this] { refresh(); });
  // This is the base class's Initialize, made visible by the using declaration in the class. It
  // comes after chooseRows(), so that whatever reads this object during the call finds rows and
  // rates in place.
  Initialize();
  NotifyAllPropertiesChanged();
}

// Also updates an open tooltip.
void InspectBuildingViewModel::refresh() {
  // The rows and rates must be new before the notification, because the bound getters read them.
  chooseRows();
  NotifyAllPropertiesChanged();
  const engine::SceneObject* tooltip = Tooltip::Shown();
  const auto* words = tooltip ? tooltip->get<InspectTooltipViewModel>() : nullptr;
  auto* row = words ? dynamic_cast<InspectRowViewModel*>(words->Owner.get()) : nullptr;
  // The shown tooltip may belong to something else, or to a row of another bubble. Only if its
  // Owner is a row of this bubble is its text written again.
  if (row && row->Parent() == this) row->Explain();
}

// Without systems, or when the board has no tile here any more, this gives a shared empty tile
// without an Id, so callers need no null test. Otherwise the reference points to the tile itself
// and not to a copy: use it at once and don't keep it across a change of the board.
const TileData& InspectBuildingViewModel::Data() const {
  static const TileData emptyTile;
  const TilePtr tileData = systems_ ? systems_->GameboardModel->Get(tile_) : nullptr;
  return tileData ? *tileData : emptyTile;
}

// Needs systems_, unlike Data(). The getters bound to the screen can be asked before Initialize,
// so they test systems_ first.
const ProtoBuilding& InspectBuildingViewModel::Building() const { return Data().Building(systems_->Session.ProtoDB); }

// Rebuilds the list from nothing each time. The order of the row() calls below is the order in
// GetRows(), and it has to match the order of InspectRow.
void InspectBuildingViewModel::chooseRows() {
  rows_.clear();
  const ProtoBuilding& building = Building();
  // Once rates are known, a running simulation leaves them alone, so the rows keep their former
  // numbers until it has finished. In the other cases they are calculated from the present state
  // of the board.
  if (!knowsRates_ || !IsRecalculating()) {
    rates_.emplace(systems_->Session.ProtoDB, *systems_->GameboardModel, systems_->Session.LocalBlob,
                   *systems_->CitySimFast, tile_);
    // Rates first taken in the middle of a simulation don't count as known: the rows show "…" for
    // them, and the next refresh calculates them again.
    knowsRates_ = !IsRecalculating();
  }
  const BuildingRates& rates = *rates_;
  const auto row = [this](InspectRow kind, bool isWanted) {
    if (isWanted) rows_.push_back(kind);
  };
  row(InspectRow::GAME, building.id == PlayerNameCache::kMinigameBuilding && !systems_->GameboardModel->IsVisiting());
  row(InspectRow::LAND, systems_->LandSubdivisionSystem->IsActiveSign(tile_.index));
  if (!systems_->GameboardModel->IsVisiting()) {  // a neighbour's city has no traffic figures
    row(InspectRow::EARNED, !rates.fromGuests.empty());
    // The second condition keeps the arrivals beside the earnings from guests: if the guests' rate
    // rounds to 0 but there are such earnings, both rows are shown.
    row(InspectRow::ARRIVING, RoundRateForDisplay(rates.guests) > 0 || !rates.fromGuests.empty());
    row(InspectRow::LOADS, !rates.fromCars.empty() && rates.fromGuests.empty());  // a shop lives on its guests
    // A home earns one coin with each trip: the row above already shows that number.
    const bool isFactory = Data().ZoneType(systems_->Session.ProtoDB) == ZoneType::FACTORY;
    // Without earnings from cars, the row appears if the rate rounds to more than 0, or if the
    // building's definition has cars at all; so it can show a 0 when none are leaving. With such
    // earnings, only a factory gets it.
    row(InspectRow::LEAVING,
        rates.fromCars.empty() ? RoundRateForDisplay(rates.cars) > 0 || building.NumCars > 0 : isFactory);
  }
  row(InspectRow::MOOD, building.AffectedByHappiness());
  row(InspectRow::PEOPLE, Data().Population > 0);
  row(InspectRow::FAME, HasCityScore());
}

bool InspectBuildingViewModel::IsRecalculating() const { return systems_ && systems_->CitySimFast->Simulating(); }

// The id of the land while it is still closed; empty for open land, on a visit, and before
// Initialize.
base::OptText InspectBuildingViewModel::lockedLand() const {
  if (!systems_ || systems_->GameboardModel->IsVisiting()) return {};
  const LandSubdivisionSystem& land = *systems_->LandSubdivisionSystem;
  return land.IsUnlocked(tile_.index) ? base::OptText() : land.GetSubdivisionId(tile_.index);
}

// On closed land the name of the land replaces that of the building. An id "x" is looked up as
// "x_name".
std::string InspectBuildingViewModel::GetTypeName() const {
  return systems_ ? Capitalized(T("Dialogs", lockedLand().value_or(Building().id) + "_name")) : "";
}
// IsLand() tests whether this text is empty, so it must stay empty for open land.
std::string InspectBuildingViewModel::GetLandWords() const {
  const base::OptText land = lockedLand();
  return land ? T("Dialogs", *land + "_desc") : "";
}

// Leaves out the first earning, because the row for earnings already shows it. With 36 of a first
// item, 4 of a second and 0.0 of a third per hour, only the second is listed, as its sprite and
// "4".
std::string InspectBuildingViewModel::GetPoints() const {
  if (!systems_ || !knowsRates_ || systems_->GameboardModel->IsVisiting()) return "";
  const auto& earnings = rates_->fromGuests.empty() ? rates_->fromCars : rates_->fromGuests;
  std::string points;
  for (const auto& earning : earnings) {
    // Comparing addresses finds the first element, which works because the loop goes by reference
    // over the vector itself. With no earnings the body doesn't run, so front() is not called on
    // an empty vector.
    if (&earning != &earnings.front() && RoundRateForDisplay(earning.perHour) > 0)
      points += (points.empty() ? "" : "   ") + withIcon(*earning.item, number(RoundRateForDisplay(earning.perHour)));
  }
  return points;
}

// Blight comes before parks: a blighted tile is "sad" even with happiness above 0. "park" means
// that no happiness reaches the tile, and GetFace() turns it into "sad" as well.
std::string InspectBuildingViewModel::GetMood() const {
  if (!systems_) return "";
  if (systems_->HappinessSystem->IsBlighted(tile_.index)) return "sad";
  return systems_->HappinessSystem->GetHappiness(tile_.index) > 0 ? "happy" : "park";
}

// The Id is tested before the zone, since Data() gives an empty tile once the building has gone.
bool InspectBuildingViewModel::IsShop() const {
  return systems_ && Data().Id && Data().ZoneType(systems_->Session.ProtoDB) == ZoneType::SHOP;
}
int32_t InspectBuildingViewModel::GetShopSign() const {
  return IsShop() ? ShopIconOf(*systems_->GameboardModel, Data()) : 0;
}

bool InspectBuildingViewModel::ShowLevel() const { return systems_ && Building().HasLevels(); }
// Levels count from 0 in the data and from 1 for the player, so the first level shows as 1. That
// is also the answer before Initialize.
int32_t InspectBuildingViewModel::LevelNum() const {
  return systems_ ? Building().Level(systems_->Session.ProtoDB) + 1 : 1;
}
int32_t InspectBuildingViewModel::CityScore() const { return systems_ ? Building().CityScore : 0; }

// ShowLevelSlider() and IsMaxLevel() divide these buildings by whether there is a next one in
// UpgradeTo, so the two are not true together. For other buildings both are false.
static bool growsByItself(const ProtoBuilding& building) {
  return building.ConstructionData.UpgradeXpProgression != BuildingXPProgression::NONE;
}
bool InspectBuildingViewModel::ShowLevelSlider() const {
  return systems_ && growsByItself(Building()) && !Building().ConstructionData.UpgradeTo.empty();
}
bool InspectBuildingViewModel::IsMaxLevel() const {
  return systems_ && growsByItself(Building()) && Building().ConstructionData.UpgradeTo.empty();
}
// 30 of 40 points fill 0.75 of the slider, and 50 of 40 are capped at 1. If no points are needed
// the result is 0, which avoids dividing by zero; without a next level it is full.
float InspectBuildingViewModel::SliderFill() const {
  if (!ShowLevelSlider()) return 1;
  const int32_t needed = Building().ConstructionData.UpgradeXp;
  return needed > 0 ? std::min(1.0f, static_cast<float>(Data().Xp) / static_cast<float>(needed)) : 0;
}
// A building that doesn't grow at all also gets the text for the highest level, so ask
// ShowGrowth() before showing it.
std::string InspectBuildingViewModel::SliderText() const {
  if (!ShowLevelSlider()) return T("Dialogs", "MAX_CAPS");
  return T("Dialogs", "RatioSprite",
           {{"num1", base::Any(Data().Xp)},
            {"num2", base::Any(Building().ConstructionData.UpgradeXp)},
            {"sprite", base::Any(std::string("xpcritter"))}});
}

namespace {
// Plain pointers, so fill them with string literals only: those live as long as the program, while
// the c_str() of a local string would not.
struct ZoneKeys {
  const char *key, *icon, *guest;
};
ZoneKeys zoneKeysOf(const TileData& tileData, const IProtoDatabase& db) {
  if (!tileData.Id) return {"", "ui_icon_inspect_homes", "InspectArrivalShoppers_name"};  // the building has just gone
  switch (tileData.ZoneType(db)) {
    case ZoneType::HOME:
      return {"Home", "ui_icon_inspectpop_homes", "InspectArrivalVisitor_name"};
    case ZoneType::SHOP:
      return {"Shop", "ui_icon_inspectpop_shop", "InspectArrivalShopper_name"};
    case ZoneType::OFFICE:
      return {"Office", "ui_icon_inspectpop_office", "InspectArrivalEmployee_name"};
    case ZoneType::FACTORY:
      return {"Factory", "ui_icon_inspectpop_factories", "InspectArrivalWorker_name"};
    default:
      return {"", "ui_icon_inspectpop_homes", "InspectArrivalVisitor_name"};
  }
}
}  // namespace

std::string InspectBuildingViewModel::GetBuildingKey() const {
  return zoneKeysOf(Data(), systems_->Session.ProtoDB).key;
}

std::string InspectBuildingViewModel::GetPopulationIcon() const {
  return zoneKeysOf(Data(), systems_->Session.ProtoDB).icon;
}

// A definition without a car type gives the usual car, so the texts and icons built from this name
// don't start from an empty one.
std::string InspectBuildingViewModel::GetCar() const {
  const std::string& carType = Building().CarType;
  return carType.empty() ? kUsualCar : carType;
}

// moodText() puts this name into a sprite tag, so a car without a definition or without its own
// icon still needs a name here.
std::string InspectBuildingViewModel::GetCarIcon() const {
  const auto* car = systems_->Session.ProtoDB.GetDataByTypeAndId<ProtoCar>(GetCar());
  return car && !car->DepartIcon.empty() ? car->DepartIcon : "car";
}

std::string InspectBuildingViewModel::GetGuestTextKey() const {
  return zoneKeysOf(Data(), systems_->Session.ProtoDB).guest;
}

// For a shop with the usual car, "Info" and "Rates" are tried as "InfoShopRates", then
// "InfoCarSedanRates", then "InfoRates". If none of them exists the result is empty, so callers
// must expect an empty key.
std::string InspectBuildingViewModel::GetLocKey(const std::string& prefix, const std::string& suffix) const {
  for (const std::string& kind : {GetBuildingKey(), GetCar()}) {
    if (LocKeyExists("Dialogs", prefix + kind + suffix)) return prefix + kind + suffix;
  }
  return LocKeyExists("Dialogs", prefix + suffix) ? prefix + suffix : "";
}

// ---- its rows

namespace {
// The suffix of its text keys.
const char* keySuffixOf(InspectRow row) {
  // There is no default, so that a compiler can warn when a new kind of row is missing here. These
  // suffixes are parts of text keys: changing one means changing the keys in "Dialogs" too.
  switch (row) {
    case InspectRow::GAME:
      return "Minigame";
    case InspectRow::LAND:
      return "Subdivision";
    case InspectRow::EARNED:
    case InspectRow::LOADS:
      return "Rates";
    case InspectRow::ARRIVING:
      return "CarsArrive";
    case InspectRow::LEAVING:
      return "CarsSent";
    case InspectRow::MOOD:
      return "Happiness";
    case InspectRow::PEOPLE:
      return "Population";
    case InspectRow::FAME:
      return "CityScore";
  }
  return "";
}
}  // namespace

void InspectRowViewModel::Initialize(ViewModelBase* parent, std::span<const base::Any> models) {
  int32_t index = 0;
  // Reads the kind of row from the models. It has to come before the keys below, which are chosen
  // by row_; until then row_ is PEOPLE.
  ValidateArguments(models, row_, index);
  ViewModelBase::Initialize(parent, models);
  // bubble() goes through Parent(), so it is asked after the base class has received the parent.
  // It is null if the parent is another kind of view model.
  if (auto* button = object().get<TooltipButton>(); button && bubble()) {
    const bool isBlighted =
        row_ == InspectRow::MOOD && bubble()->Systems().HappinessSystem->IsBlighted(bubble()->Tile().index);
    const bool isEarnings = row_ == InspectRow::EARNED || row_ == InspectRow::LOADS;
    // Both earnings rows share the title suffix "Revenue_title", while the others use their own:
    // the arrivals at a shop try "TooltipInspectShopCarsArrive_title" first.
    button->headerKey =
        bubble()->GetLocKey("TooltipInspect", std::string(isEarnings ? "Revenue" : keySuffixOf(row_)) + "_title");
    button->locKey = isBlighted ? "TooltipInspectBlighted" : bubble()->GetLocKey("TooltipInspect", keySuffixOf(row_));
    tapSubscription_ = button->OnClicked.on(engine::safely([this] { Explain(); }));
  }
  // The waiting time of the game runs down without any event to announce it, so this value is
  // observed each second. The other rows rely on notifications.
  if (row_ == InspectRow::GAME) observe("GetValue", ObserveFrequency::Second);
  NotifyAllPropertiesChanged();
}

std::string InspectRowViewModel::GetIcon() const {
  if (!bubble()) return "";
  const BuildingRates& rates = bubble()->Rates();
  switch (row_) {
    case InspectRow::GAME:
      return "icon_minigame";
    case InspectRow::LAND:
      return "star";
    case InspectRow::EARNED:
      // Icon and value both come from the first earning, so they must go on using the same
      // element. An empty list gives a coin, since front() needs an element.
      return rates.fromGuests.empty() ? "coin" : rates.fromGuests.front().item->Icon;
    case InspectRow::LOADS:
      return rates.fromCars.empty() ? "coin" : rates.fromCars.front().item->Icon;
    case InspectRow::ARRIVING:
      return bubble()->GetPopulationIcon();
    case InspectRow::LEAVING:
      return "";  // shows the car's model
    case InspectRow::MOOD:
      return bubble()->GetMood();
    case InspectRow::PEOPLE:
      return "citizen";
    case InspectRow::FAME:
      return "star";
  }
  return "";
}

// GetIcon() is empty for this same kind of row. Change the two together, or a row would have both
// a picture and a model, or neither.
std::string InspectRowViewModel::GetModel() const {
  return bubble() && row_ == InspectRow::LEAVING ? bubble()->GetCar() : "";
}

std::string InspectRowViewModel::GetLocKey() const {
  return bubble() ? bubble()->GetLocKey("Info", keySuffixOf(row_)) : "";
}

std::string InspectRowViewModel::GetValue() const {
  if (!bubble()) return "";
  const BuildingRates& rates = bubble()->Rates();
  // The "…" stands only until rates are known for the first time. In later simulations the old
  // number stays, and GetValueAlpha() makes it pale.
  const auto hourly = [this](float amount) {
    return bubble()->KnowsRates() ? number(RoundRateForDisplay(amount)) : "…";
  };
  const auto earned = [&](const std::vector<BuildingRates::Earning>& earnings) {
    return bubble()->KnowsRates() && !earnings.empty() ? number(RoundRateForDisplay(earnings.front().perHour)) : "…";
  };
  switch (row_) {
    case InspectRow::GAME: {
      const float cooldownSeconds = MinigameSystem::Instance().GetCooldownSeconds(kBallGame);
      // The cast drops the fraction, so 59.8 seconds are passed on as 59.
      return cooldownSeconds > 0 ? SecondsAsFormattedString(static_cast<int32_t>(cooldownSeconds), 2)
                                 : T("Dialogs", "InspectPlayNow");
    }
    case InspectRow::LAND: {
      const ProtoSubdivision* land = bubble()->Systems().LandSubdivisionSystem->GetSubdivision(bubble()->Tile().index);
      return number(land ? land->UnlockAmount : 0);
    }
    case InspectRow::EARNED:
      return earned(rates.fromGuests);
    case InspectRow::LOADS:
      return earned(rates.fromCars);
    case InspectRow::ARRIVING:
      return hourly(rates.guests);
    case InspectRow::LEAVING:  // without the cars added by happiness, which are in the mood row
      return hourly(rates.neutralCars);
    case InspectRow::MOOD:
      return moodText();
    case InspectRow::PEOPLE:
      return number(bubble()->Data().Population);
    case InspectRow::FAME:
      return number(bubble()->CityScore());
  }
  return "";
}

float InspectRowViewModel::GetValueAlpha() const {
  using enum InspectRow;
  const bool isRate = row_ == EARNED || row_ == LOADS || row_ == ARRIVING || row_ == LEAVING;
  return isRate && bubble() && bubble()->IsRecalculating() ? 0.5f : 1;
}

static std::string nearbyParksText(int32_t parks) {
  return T("Dialogs", "InspectParks",
           {{"parks", base::Any(TK("Dialogs", "InspectPark_name", parks))}, {"num", base::Any(parks)}});
}

// The parks nearby, and the extra cars thanks to happiness.
std::string InspectRowViewModel::moodText() const {
  const HappinessSystem& happiness = *bubble()->Systems().HappinessSystem;
  const int32_t tileIndex = bubble()->Tile().index, parks = happiness.GetHappiness(tileIndex),
                more = bubble()->Rates().ExtraCars();
  const std::string cars = more > 0 ? "  <sprite name=\"" + bubble()->GetCarIcon() + "\"> +" + number(more) : "";
  // With 2 parks and 3 extra cars the row shows the park sprite with 2 and the car sprite with +3;
  // with 2 parks alone, a phrase for them. Blight is tested first and hides the parks. The text
  // for the cars brings its own leading spaces and is empty without extra cars, so it can be
  // appended in any case.
  if (happiness.IsBlighted(tileIndex)) return T("Dialogs", "InspectSpoilt") + cars;
  if (parks > 0 && more > 0) return "<sprite name=\"park\"> " + number(parks) + cars;
  return parks > 0 ? nearbyParksText(parks) : T("Dialogs", "InspectNoPark") + cars;
}

static base::Any buildingNameOf(const InspectBuildingViewModel& bubble) {
  return base::Any(TK("Dialogs", bubble.Building().id + "_name", 1));
}

// Shows the calculation: 3 from each of 12 guests makes 36.
static InspectTooltipViewModel::Words explainEarnings(const InspectBuildingViewModel& bubble,
                                                      const std::vector<BuildingRates::Earning>& earnings, float cars,
                                                      std::string car) {
  InspectTooltipViewModel::Words words;
  if (bubble.ShowLevel())
    words.lines.push_back(Capitalized(
        T("Dialogs", "InspectTitle", {{"building", buildingNameOf(bubble)}, {"level", base::Any(bubble.LevelNum())}})));
  // The total is the rounded hourly rate itself, not the product of the two numbers shown beside
  // it. Those are formatted separately, so multiplying them by hand may give a slightly different
  // result.
  for (const auto& earning : earnings)
    words.lines.push_back(
        T("Dialogs", "InspectEarned",
          {{"amount", base::Any(withIcon(*earning.item, number(earning.perCar, "0.#")))},
           {"cars", base::Any(number(cars, "0.#"))},
           {"all", base::Any(withIcon(*earning.item, number(RoundRateForDisplay(earning.perHour))))}}));
  words.car = std::move(car);
  const bool isFactory = bubble.Data().ZoneType(bubble.Systems().Session.ProtoDB) == ZoneType::FACTORY;
  words.advice = T("Dialogs", std::string("InspectRevenueTooltipTipDescription") + (isFactory ? "Factory" : ""));
  return words;
}

InspectTooltipViewModel::Words InspectRowViewModel::explanation() const {
  const BuildingRates& rates = bubble()->Rates();
  InspectTooltipViewModel::Words words;
  // Leaves the words unchanged when happiness adds no cars. Among the departures this line follows
  // the number without happiness, so the player sees the two parts separately.
  const auto tellMoreCars = [&] {
    if (rates.ExtraCars() > 0)
      words.lines.push_back(T("Dialogs", "InspectMoreCars", {{"num", base::Any(number(rates.ExtraCars()))}}));
  };
  switch (row_) {
    case InspectRow::EARNED:
      return explainEarnings(*bubble(), rates.fromGuests, rates.guests, InspectBuildingViewModel::kUsualCar);
    case InspectRow::LOADS:
      return explainEarnings(*bubble(), rates.fromCars, rates.cars, bubble()->GetCar());
    case InspectRow::ARRIVING: {
      // Rounded once and used for both the number and the noun, so that the two agree.
      const int32_t guests = RoundRateForDisplay(rates.guests);
      words.lines.push_back(T("Dialogs", "InspectArrivals",
                              {{"num", base::Any(number(guests))},
                               {"guests", base::Any(TK("Dialogs", bubble()->GetGuestTextKey(), guests))},
                               {"building", buildingNameOf(*bubble())}}));
      words.car = InspectBuildingViewModel::kUsualCar;
      break;
    }
    case InspectRow::LEAVING:
      words.lines.push_back(T(
          "Dialogs", "InspectOutings",
          {{"num", base::Any(number(RoundRateForDisplay(rates.neutralCars)))},
           {"cars", base::Any(TK("Dialogs", bubble()->GetCar() + "_name", RoundRateForDisplay(rates.neutralCars)))}}));
      tellMoreCars();
      words.car = bubble()->GetCar();
      break;
    case InspectRow::MOOD:
      if (const int32_t parks = bubble()->Systems().HappinessSystem->GetHappiness(bubble()->Tile().index); parks > 0)
        words.lines.push_back(nearbyParksText(parks));
      tellMoreCars();
      break;
    // The remaining rows have no calculation. Their empty words make HasLines(), HasCar() and
    // HasAdvice() false.
    default:
      break;
  }
  return words;
}

// Fills a tooltip that is already on screen and does not open one; if another kind is shown, or
// none, nothing happens. The Owner is set before the words, because SetWords() notifies at once.
void InspectRowViewModel::Explain() {
  engine::SceneObject* tooltipObject = Tooltip::Shown();
  auto* tooltip = tooltipObject ? tooltipObject->get<InspectTooltipViewModel>() : nullptr;
  if (!tooltip || !bubble()) return;
  tooltip->Owner = this;
  tooltip->SetWords(explanation());
}

// Without the sheet or a target it follows as the base class does. Otherwise corners at x 100 and
// 500, with the first at y 200, put the tooltip at (300, 244).
bool OverInspectSheet::UpdatePosition() {
  const HUDPanel* sheet = HUDPanels::Instance() ? HUDPanels::Instance()->Find(pieces::kInspectPanel) : nullptr;
  if (!sheet || !target) return ViewportFollower::UpdatePosition();
  constexpr float kHeightOverSheetEdge = 44;
  const auto corners = sheet->object().need<engine::Rect>().corners();
  transform().setPosition({(corners[0].x + corners[2].x) / 2, corners[0].y + kHeightOverSheetEdge, 0});
  return true;
}

void InspectTooltipViewModel::SetWords(Words words) {
  words_ = std::move(words);
  NotifyAllPropertiesChanged();
}

// The break goes in front of a line once there is text, so two lines "a" and "b" become "a<br>b",
// with none at either end.
std::string InspectTooltipViewModel::GetLines() const {
  std::string text;
  for (const std::string& line : words_.lines) text += (text.empty() ? "" : "<br>") + line;
  return text;
}

}  // namespace game
