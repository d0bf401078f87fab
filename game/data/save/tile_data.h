// One tile of a city with the building on it. Tiles are never changed in place but replaced by a changed clone, so that
// whoever follows the city hears of it.
#pragma once

#include <memory>
#include <optional>
#include <string>

#include "base/data/value.h"
#include "base/text/date.h"
#include "game/data/records/zones.h"
#include "game/data/wire/message.h"

namespace sdk {
class JsonObject;
}

namespace game {

class IProtoDatabase;

// The part of a building's footprint: its origin, or further along x, z or both.
enum class TileReference : int32_t { O, X, Z, XZ };

// What an object works out once about itself. A copy begins without it, since it is made to be changed.
template <class T>
struct Remembered : std::optional<T> {
  using std::optional<T>::operator=;
  Remembered() = default;
  Remembered(const Remembered&) : std::optional<T>() {}
  Remembered& operator=(const Remembered&) { return this->reset(), *this; }
};

class TileData {
 public:
  static constexpr const char* kEmpty = "BuildingEmpty";
  static constexpr base::OffsetDate kReady = base::OffsetDate::utc(int64_t{1});  // a site to be unwrapped at once

  TileReference Offset = TileReference::O;  // which part of a larger building stands here
  base::OffsetDate ConstructionTime;        // when the site will be ready; none: the building stands
  base::OptText Id;
  int32_t Rotation = 0;  // quarter turns
  int32_t Seed = 0;
  base::OptText PaletteId, CritterId;
  int32_t Xp = 0, Population = 0;
  // Marks of the running game: never stored, cloned or summed up.
  bool Moved = false, Rebuild = false, Bonus = false;

  TileData() = default;
  explicit TileData(const base::Value& saved);
  TileData(std::string id, int32_t seed) : Id(std::move(id)), Seed(seed) {}
  TileData(std::string id, TileReference offset) : Offset(offset), Id(std::move(id)) {}

  std::shared_ptr<TileData> Clone() const;
  void Serialize(sdk::JsonObject& out) const;
  // A save holds hundreds of tiles, and a tap changes one of them.
  const std::string& JsonText() const;
  int32_t Checksum() const;
  bool IsEmptyPlot() const { return Id == kEmpty; }

  // Remembered after the first question; a clone asks anew.
  game::ZoneType ZoneType(const IProtoDatabase& db) const;

  // A rotation that faces a road, or any where there is none; -1 when the drawn one does not fit. Bit i of `neighbors`
  // tells of a road in direction i.
  static int32_t PickRotation(int32_t neighbors, int32_t rand);

 private:
  mutable Remembered<game::ZoneType> zoneType_;
  mutable Remembered<std::string> json_;
  mutable Remembered<int32_t> checksum_;
};

}  // namespace game

CITY_FIELDS(TileData);

template <>
struct base::Names<game::TileReference> {
  using enum game::TileReference;
  static constexpr EnumName list[] = {{"O", O}, {"X", X}, {"Z", Z}, {"XZ", XZ}};
};
