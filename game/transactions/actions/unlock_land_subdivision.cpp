/*
 * Adds a piece of land to the unlocked ones of a city. The city must be in the save, and its
 * record must list the land, before anything is recorded or changed.
 */
#include "game/transactions/actions/unlock_land_subdivision.h"

#include <algorithm>

#include "game/data/records/city.h"
#include "game/transactions/actions/turn.h"

namespace game {

Outcome UnlockLandSubdivision::Process(Turn& turn) {
  const auto cityData = turn.City(CityId);
  if (!cityData) return TransactionResultType::UnknownCity;
  // The definitions are looked up by an id derived from the city's id in the save, not by that id
  // itself.
  const auto* record = turn.ProtoDB.GetDataByTypeAndId<ProtoCity>(CityData::GetCityProtoDataIdFromCityId(CityId));
  if (!record) return TransactionResultType::UnknownProtoDataID;
  if (std::none_of(record->Subdivisions.begin(), record->Subdivisions.end(),
                   [&](const ProtoSubdivision& land) { return land.SubdivisionId == SubdivisionId; })) {
    return {TransactionResultType::UnknownProtoDataID,
            "Unknown ProtoSubdivision " + SubdivisionId + " in City " + CityId};
  }
  const bool isUnlocked = cityData->UnlockedSubdivisions.Contains(SubdivisionId);
  if (turn.RecordOrCheckLate(isUnlocked ? "unlocked" : "")) return TransactionResultType::Success;
  // Reached when the land was already open on the first run, or when no text is stored to compare.
  // If the device found it locked and it is open now, the line above has already answered with
  // success.
  if (isUnlocked) return TransactionResultType::InvalidProtoData;
  turn.Checkpoint();
  cityData->UnlockedSubdivisions.Add(SubdivisionId);
  return turn.Done();
}

}  // namespace game

CITY_TABLE(UnlockLandSubdivision, field<&T::CityId>("CityId").wire(1),
           field<&T::SubdivisionId>("SubdivisionId").wire(2));
