/*
 * Spreads new people over the homes of a city and counts that for the daily tasks. Process picks a
 * fallback home first, then gives each entry of Homes its share, and the fallback takes the shares
 * of entries that aren't finished homes. In a city without homes nobody is added, but the daily
 * tasks still advance.
 */
#include "game/transactions/actions/emit_population.h"

#include "base/data/saturating_add.h"
#include "game/data/progress/daily_task_helper.h"
#include "game/data/records/building.h"
#include "game/transactions/actions/turn.h"

namespace game {

EmitPopulation::EmitPopulation(std::string cityId, int32_t amount, std::vector<int32_t> homes)
    : CityId(Required(std::move(cityId), "City Id is invalid!")), Amount(amount), Homes(std::move(homes)) {
  if (amount <= 0) throw base::BadArgument("Amount is invalid!");
}

// The first families take the remainder: 10 people in 4 homes are 3, 3, 2 and 2. Homes must not be
// empty, as its size is the divisor; the loop in Process ensures that.
int32_t EmitPopulation::People(size_t family) const {
  const auto families = static_cast<int32_t>(Homes.size());
  return Amount / families + (static_cast<int32_t>(family) < Amount % families ? 1 : 0);
}

Outcome EmitPopulation::Process(Turn& turn) {
  const auto cityData = turn.City(CityId);
  if (!cityData) return TransactionResultType::UnknownCity;
  // Repeats the constructor's check for actions made with the default constructor.
  if (Amount <= 0) return TransactionResultType::InvalidCityModification;
  turn.Checkpoint();
  const auto isHome = [&](const TilePtr& tileData) {
    if (!tileData || tileData->Offset != TileReference::O) return false;
    const auto& zone = tileData->Building(turn.ProtoDB).ZoneData;
    return zone && zone->Type == ZoneType::HOME;
  };
  const auto isSite = [](const TileData& tileData) { return !tileData.ConstructionTime.isNone(); };
  // The first finished home, as two devices may hold the tiles in different orders. If no home is finished yet, the
  // people belong to a site, and count once that is built.
  std::optional<std::pair<bool, int32_t>> anyHome;
  for (const auto& [tileIndex, tileData] : cityData->TileDict) {
    if (!isHome(tileData)) continue;
    // False sorts before true, so a finished home wins over any site, and then the lowest index:
    // (true, 3), (false, 12) and (false, 9) give tile 9.
    const std::pair home(isSite(*tileData), tileIndex);
    anyHome = std::min(anyHome.value_or(home), home);
  }
  for (size_t i = 0; anyHome && i < Homes.size(); ++i) {
    const auto home = TileDataAt(*cityData, Homes[i]);
    // isHome is false for a null tile, so it must come before isSite, which dereferences it.
    ChangeTile(*cityData, isHome(home) && !isSite(*home) ? Homes[i] : anyHome->second,
               [&](TileData& tileData) { tileData.Population = base::saturatingAdd(tileData.Population, People(i)); });
  }
  DailyTaskHelper::EmitPopulation(turn.ProtoDB, turn.Blob, 1);
  DailyTaskHelper::GainPopulation(turn.ProtoDB, turn.Blob);
  return turn.Done();
}

}  // namespace game

CITY_TABLE(EmitPopulation, field<&T::CityId>("CityId").wire(1), field<&T::Amount>("Amount").wire(2),
           field<&T::Homes>("Homes").wire(3));
