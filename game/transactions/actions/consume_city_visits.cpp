/*
 * Reads what visitors have written since the last time and merges it into the visits stored on the
 * city's tiles. RequestData asks for the texts of the action's week and the week before, which
 * Process then fetches. VisitWeek and VisitIndex together are the reading position, and it moves
 * on even if the new text holds no marks.
 */
#include "game/transactions/actions/consume_city_visits.h"

#include <algorithm>

#include "game/transactions/actions/turn.h"
#include "game/transactions/actions/visit_text.h"
#include "game/transactions/processor/future_times.h"

namespace game {

ConsumeCityVisits::ConsumeCityVisits(std::string cityId, int32_t salt, int32_t index, const base::OffsetDate& timestamp)
    : TimedAction(timestamp), CityId(Required(std::move(cityId), "City Id is invalid!")), Index(index), Salt(salt) {}

// RequestData and Process both build the id here, so the text that is fetched is the one that was
// requested.
sdk::BlobId ConsumeCityVisits::blobId(const OperationContext& operation, int32_t week) const {
  return sdk::BlobId(operation.TransactionContext().PrimaryPid(), VisitText::BlobName(CityId, week));
}

base::Task<> ConsumeCityVisits::RequestData(OperationContext& operation) {
  const int32_t week = VisitText::Week(Timestamp);
  operation.BlobContext().RequestPrimaryPlayerBlob();
  operation.BlobContext().RequestAppendBlob(blobId(operation, week));
  operation.BlobContext().RequestAppendBlob(blobId(operation, week - 1));
  co_return;
}

Outcome ConsumeCityVisits::Process(Turn& turn) {
  const auto cityData = turn.City(CityId);
  if (!cityData) return TransactionResultType::UnknownCity;
  const int32_t week = VisitText::Week(Timestamp);
  // Another device has read further. A week in the future was stored by a device whose clock was ahead.
  const bool wasRead = cityData->VisitWeek > week && cityData->VisitWeek <= VisitText::Week(LatestPossible());
  if (wasRead) return TransactionResultType::Success;
  turn.Checkpoint();

  const auto textOf = [&](int32_t weekNumber) {
    base::OptText text;
    turn.Operation.BlobContext().TryGetAppendBlob(blobId(turn.Operation, weekNumber), text);
    return text.value_or("");
  };
  VisitMarks marks;
  if (cityData->VisitWeek < week) {
    const std::string before = textOf(week - 1);
    // Finishes last week's text from where reading stopped. A position from an older week says
    // nothing about this text, so it is read from the start.
    const int32_t from = cityData->VisitWeek == week - 1 ? cityData->VisitIndex : 0;
    // Positions count UTF-16 units, not bytes, so size() would give a wrong end for text beyond
    // ASCII.
    VisitText::Read(before, from, static_cast<int32_t>(base::utf16Length(before)), Salt, marks);
  }
  const std::string now = textOf(week);
  int32_t from = cityData->VisitWeek == week ? cityData->VisitIndex : 0;
  // The server has dropped old visits from a full list, so those that are left have other places.
  if (!now.empty() && static_cast<int32_t>(base::utf16Length(now)) < from) from = 0;
  // An index that was already processed adds nothing and moves nothing back.
  const int32_t to = std::max(from, std::min(Index, static_cast<int32_t>(base::utf16Length(now))));
  VisitText::Read(now, from, to, Salt, marks);
  cityData->VisitIndex = to;
  cityData->VisitWeek = week;

  if (marks.empty()) return TransactionResultType::Success;
  auto tileVisits = cityData->VisitData.Items();
  VisitMarks merged;
  // Copies each list, so the new visits aren't appended to lists that the city still holds.
  for (const auto& [tileIndex, visits] : tileVisits) merged.set(tileIndex, *visits);
  for (const auto& [tileIndex, visits] : marks) {
    auto& mergedVisits = merged[tileIndex];
    mergedVisits.insert(mergedVisits.end(), visits.begin(), visits.end());
  }
  VisitText::Limit(merged);
  tileVisits.clear();
  for (auto& [tileIndex, visits] : merged) {
    // Tiles whose list is empty after Limit get no entry.
    if (!visits.empty()) tileVisits.set(tileIndex, std::make_shared<std::vector<TileVisit>>(std::move(visits)));
  }
  cityData->VisitData.ReplaceWith(tileVisits);
  return turn.Done();
}

}  // namespace game

CITY_TABLE(ConsumeCityVisits, field<&T::CityId>("CityId").wire(3), field<&T::Index>("Index").wire(4),
           field<&T::Salt>("Salt").wire(5));
