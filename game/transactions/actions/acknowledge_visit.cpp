#include "game/transactions/actions/acknowledge_visit.h"

#include <algorithm>

#include "game/transactions/actions/turn.h"

namespace game {

AcknowledgeVisit::AcknowledgeVisit(std::string cityId, const TileCoordinates& tile, int64_t visitor)
    : CityId(needed(std::move(cityId), "City Id is invalid!")), X(tile.x), Z(tile.y), Visitor(visitor) {}

Outcome AcknowledgeVisit::Process(Turn& turn) {
  const auto city = turn.city(CityId);
  if (!city) return TransactionResultType::UnknownCity;
  const int32_t index = TileCoordinates::Index(X, Z);
  const auto* visits = city->VisitData.TryGetValue(index);
  if (!visits || !*visits) return TransactionResultType::Success;
  auto left = std::make_shared<std::vector<TileVisit>>(**visits);
  const auto seen =
      std::find_if(left->begin(), left->end(), [&](const TileVisit& one) { return one.Visitor == Visitor; });
  if (seen == left->end()) return TransactionResultType::Success;
  left->erase(seen);
  if (left->empty()) {
    city->VisitData.Remove(index);
  } else {
    city->VisitData.Set(index, left);
  }
  return turn.done();
}

}  // namespace game

CITY_TABLE(AcknowledgeVisit, field<&T::CityId>("CityId").wire(2), field<&T::X>("X").wire(3), field<&T::Z>("Z").wire(4),
           field<&T::Visitor>("Visitor").wire(5));
