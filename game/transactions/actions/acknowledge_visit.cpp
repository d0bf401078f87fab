/*
 * Takes one gift of one visitor off a tile's list and stores the shortened list. A gift that is
 * already gone counts as success, so repeating the action does no harm.
 */
#include "game/transactions/actions/acknowledge_visit.h"

#include <algorithm>

#include "base/text/number.h"
#include "game/transactions/actions/turn.h"

namespace game {

// The second coordinate is called `y` in the tile and `Z` here.
AcknowledgeVisit::AcknowledgeVisit(std::string cityId, const TileCoordinates& tile, int64_t visitor)
    : CityId(Required(std::move(cityId), "City Id is invalid!")), X(tile.x), Z(tile.y), Visitor(visitor) {}

Outcome AcknowledgeVisit::Process(Turn& turn) {
  const auto cityData = turn.City(CityId);
  if (!cityData) return TransactionResultType::UnknownCity;
  const int32_t tileIndex = TileCoordinates::Index(X, Z);
  const auto* visits = cityData->VisitData.TryGetValue(tileIndex);
  // Works on a copy, so the stored list stays as it was until `Set`. A missing or null list reads
  // as empty.
  auto remaining = std::make_shared<std::vector<TileVisit>>(visits && *visits ? **visits : std::vector<TileVisit>());
  const auto isTheirs = [&](const TileVisit& visit) { return visit.Visitor == Visitor; };
  const auto count = static_cast<int32_t>(std::ranges::count_if(*remaining, isTheirs));
  int32_t countThen = 0;
  // If the device saw two gifts of this visitor and one is left, 1 < 2 ends the action. If there
  // are three by now, one is still removed.
  const bool hasChanged =
      turn.RecordOrCheckLate(std::to_string(count)) && base::parse(turn.Found(), countThen) == base::Parse::Ok;
  // The player has tapped this gift on another device, too. What is left is the visitor's next one, which waits for a
  // tap of its own.
  if (hasChanged && count < countThen) return TransactionResultType::Success;
  const auto found = std::ranges::find_if(*remaining, isTheirs);
  if (found == remaining->end()) return TransactionResultType::Success;
  remaining->erase(found);
  // The last gift takes the tile's entry with it, so no empty list is stored here.
  if (remaining->empty()) {
    cityData->VisitData.Remove(tileIndex);
  } else {
    cityData->VisitData.Set(tileIndex, remaining);
  }
  return turn.Done();
}

}  // namespace game

CITY_TABLE(AcknowledgeVisit, field<&T::CityId>("CityId").wire(2), field<&T::X>("X").wire(3), field<&T::Z>("Z").wire(4),
           field<&T::Visitor>("Visitor").wire(5));
