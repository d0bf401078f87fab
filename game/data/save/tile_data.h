// One tile of a city, with its building. The tiles of a city are constant (`TilePtr`), as the save and the view only
// notice a new object. To change one, replace it by a changed clone: `ChangeTile`.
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
struct ProtoBuilding;

// Which part of a building's footprint a tile is: its origin, or further along x, z or both.
enum class TileReference : int32_t { O, X, Z, XZ };

// A value an object caches about itself. Copies start without it, as they are made to be changed.
template <class T>
struct Cached : std::optional<T> {
  using std::optional<T>::operator=;
  Cached() = default;
  Cached(const Cached&) : std::optional<T>() {}
  Cached& operator=(const Cached&) {
    this->reset();
    return *this;
  }
};

class TileData {
 public:
  static constexpr const char* kEmptyPlotId = "BuildingEmpty";
  static constexpr int32_t kSeedLimit = 65535;  // the seed of a new building is below this
  // A site to be unwrapped at once.
  static constexpr base::OffsetDate kReadyToUnwrap = base::OffsetDate::utc(int64_t{1});

  TileReference Offset = TileReference::O;  // part of a larger building
  base::OffsetDate ConstructionTime;        // when the site is finished; none for a finished building
  base::OptText Id;
  int32_t Rotation = 0;  // quarter turns
  int32_t Seed = 0;
  base::OptText PaletteId, CritterId;
  int32_t Xp = 0, Population = 0;
  // Marks for the next change of the city only: never stored, sent, cloned or part of the checksum.
  bool Moved = false;    // the player has only moved the building, so it needs no construction time
  bool Rebuild = false;  // built again even if the same building is there
  bool Bonus = false;    // a merge has granted it in addition, so it shines when it appears

  TileData() = default;
  explicit TileData(const base::Value& json);
  TileData(std::string id, int32_t seed) : Id(std::move(id)), Seed(seed) {}
  TileData(std::string id, TileReference offset) : Offset(offset), Id(std::move(id)) {}

  std::shared_ptr<TileData> Clone() const;
  void Serialize(sdk::JsonObject& out) const;
  bool IsEmptyPlot() const { return Id == kEmptyPlotId; }

  const ProtoBuilding& Building(const IProtoDatabase& db) const;  // that of an empty plot if the content lacks it
  // Cached; a clone looks it up again.
  game::ZoneType ZoneType(const IProtoDatabase& db) const;

  // A rotation that faces a road, or any if there is none; -1 if the random one does not fit. Bit i of `neighbors` is
  // set if there is a road in direction i.
  static int32_t PickRotation(int32_t neighbors, int32_t rand);

 private:
  mutable Cached<game::ZoneType> zoneType_;
};
using TilePtr = std::shared_ptr<const TileData>;

}  // namespace game

CITY_FIELDS(TileData);

template <>
struct base::Names<game::TileReference> {
  using enum game::TileReference;
  static constexpr EnumName list[] = {{"O", O}, {"X", X}, {"Z", Z}, {"XZ", XZ}};
};
