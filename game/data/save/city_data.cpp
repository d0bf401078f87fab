/*
 * Reads a city with its visits and tappable currencies from JSON and writes it back under the same
 * keys. Missing numbers load as 0, and a missing bank time as a default date. Loading fills the
 * gaps between saved tiles with empty plots, and saving leaves out visits that isKept rejects, so
 * the text written need not match the text read. Tiles are written through StoredTiles, which the
 * checksum also uses.
 */
#include "game/data/save/city_data.h"

#include "base/text/number.h"
#include "game/data/records/city.h"
#include "game/data/save/save_values.h"
#include "sdk/core/json.h"

namespace game {
namespace {

using base::Value;

std::string sameKey(std::string_view key) { return std::string(key); }

// Throws on a key that is not a number; otherwise a bad key would pass for tile 0.
int32_t indexKey(std::string_view key) {
  int32_t tileIndex = 0;
  if (base::parse(key, tileIndex) != base::Parse::Ok) throw base::BadFormat("Not a tile index.");
  return tileIndex;
}

// Takes the key because the dictionary loader hands it over with each value, and ignores it. Each
// entry gets an object of its own.
template <class T>
auto fromSaved(const Value& json, int32_t) {
  return std::make_shared<T>(json);
}

// False for visits that are not stored.
bool isKept(const TileVisit& visit) { return visit.Visitor > 0 && visit.Data && !visit.Data->empty(); }

}  // namespace

// A visit without a visitor loads with 0, which isKept rejects, so it is gone after the next save.
TileVisit::TileVisit(const Value& json)
    : Visitor(SaveValues::ExtractLong(json, "v").value_or(0)),
      Data(SaveValues::ExtractString(json, "d").value_or("")) {}

void TileVisit::Serialize(sdk::JsonObject& out) const {
  // The binding must name every member, so adding one stops the build here until someone has dealt
  // with it. The other Serialize methods use the same guard.
  const auto& [visitor, data] = *this;  // a new one raises PlayerBlob::kVersion
  out.Member("v", visitor);
  out.Member("d", data);
}

TapToCollectData::TapToCollectData(const Value& json) {
  SaveValues::PopulateDictionary(json, Payload, "payload", sameKey, [](const Value& value, const std::string&) {
    return SaveValues::ChangeType<int32_t>(value);
  });
}

void TapToCollectData::Serialize(sdk::JsonObject& out) const {
  const auto& [payload] = *this;  // a new one raises PlayerBlob::kVersion
  out.Member("payload", payload);
}

CityData::CityData(const Value& json, const ProtoCity* cityRecord)
    : Salt(SaveValues::ExtractInt(json, "salt").value_or(0)),
      LastBankTime(SaveValues::ExtractDateTimeOffset(json, "time").value_or(base::OffsetDate())),
      VisitWeek(SaveValues::ExtractInt(json, "visitw").value_or(0)),
      VisitIndex(SaveValues::ExtractInt(json, "visiti").value_or(0)) {
  SaveValues::PopulateDictionary(
      json, AverageCurrencyPerHour, "currencyperhour", sameKey,
      [](const Value& value, const std::string&) { return SaveValues::ChangeType<int32_t>(value); });
  SaveValues::PopulateDictionary(json, Placed, "used", sameKey,
                                 [](const Value& value, const std::string&) { return sdk::Convert<int32_t>(value); });
  populateTiles(json, cityRecord);
  SaveValues::PopulateDictionary(
      json, MinigameHosts, "minigamehosts", sameKey,
      [](const Value& value, const std::string&) { return SaveValues::ChangeType<int64_t>(value); });
  SaveValues::PopulateDictionary(json, VisitData, "visitd", indexKey, [](const Value& value, int32_t) {
    auto visits = std::make_shared<std::vector<TileVisit>>();
    // Anything but a list gives an empty vector, not null; Serialize relies on this, as it
    // dereferences the pointer unchecked.
    if (value.isList()) {
      for (const Value& visit : value.asList()) visits->emplace_back(visit);
    }
    return visits;
  });
  SaveValues::PopulateList(json, UnlockedSubdivisions, "landunlock", SaveValues::ChangeType<base::OptText>);
  SaveValues::PopulateDictionary(json, TapToCollect, "taptocollect", indexKey, fromSaved<TapToCollectData>);
}

void CityData::populateTiles(const Value& json, const ProtoCity* cityRecord) {
  // Saved tiles must come first, as the loop below adds a plot just where no tile exists yet.
  // Saved tiles outside the bounds stay too.
  SaveValues::PopulateDictionary(json, TileDict, "citytiles", indexKey, fromSaved<TileData>);
  const CityDimensions area = cityRecord ? cityRecord->GetDimensions() : CityDimensions(30, 30);
  // Both bounds are inclusive: MinX 0 and MaxX 2 make three columns.
  for (int32_t x = area.MinX; x <= area.MaxX; ++x) {
    for (int32_t z = area.MinZ; z <= area.MaxZ; ++z) {
      const int32_t tileIndex = TileCoordinates::Index(x, z);
      if (!TileDict.ContainsKey(tileIndex))
        TileDict.Add(tileIndex, std::make_shared<TileData>(TileData::kEmptyPlotId, tileIndex));
    }
  }
}

void CityData::Serialize(sdk::JsonObject& out) const {
  // A new member that is stored raises PlayerBlob::kVersion.
  const auto& [salt, bankTime, perHour, tiles, placed, tapToCollect, tapToCollectChanged, hosts, visitMarks, visitWeek,
               visitIndex, land, storedTiles] = *this;
  out.Member("salt", salt);
  out.Member("currencyperhour", perHour);
  out.Member("time", DateText(bankTime.Value()));
  out.Member("used", placed);
  // Goes through the method, not the bound member, so that the stored tiles are brought up to date
  // with TileDict first.
  out.Member("citytiles", StoredTiles());
  out.Member("minigamehosts", hosts);
  base::OrderedMap<int32_t, std::vector<TileVisit>> visits;
  for (const auto& [tileIndex, tileVisits] : visitMarks) {
    // Creates the entry before filtering, so a tile whose visits are all dropped is still written,
    // with an empty list. The city's own visits stay as they are.
    std::vector<TileVisit>& keptVisits = visits[tileIndex];
    for (const TileVisit& visit : *tileVisits)
      if (isKept(visit)) keptVisits.push_back(visit);
  }
  out.Member("visitd", visits);
  out.Member("visitw", visitWeek);
  out.Member("visiti", visitIndex);
  out.Member("landunlock", land);
  out.Member("taptocollect", tapToCollect);
}

// Although const, this updates a mutable member, so threads that share a city must not call it at
// the same time. The reference points into the city, and a later call may change what it shows.
const game::StoredTiles& CityData::StoredTiles() const {
  storedTiles_.Update(TileDict);
  return storedTiles_;
}

TilePtr TileDataAt(const CityData& cityData, int32_t tileIndex) {
  // The lookup gives a pointer to the stored TilePtr, or null. Returning a copy keeps the tile
  // alive even if the dictionary entry is replaced afterwards.
  const auto* tileData = cityData.TileDict.TryGetValue(tileIndex);
  return tileData ? *tileData : nullptr;
}

}  // namespace game
