// Visitors leave their reactions in a text that belongs to the host, one text per week:
//
//   ~1|7|3|42|4,-2,like|5,0,like
//
// is a visit to the city with salt 7, the third of player 42 this week, with likes on two tiles. Anybody can append to
// such a text, so malformed entries are skipped. Positions are in UTF-16 units.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "base/data/ordered.h"
#include "base/text/date.h"
#include "game/data/save/city_data.h"

namespace game {

struct VisitCityAction;

using VisitMarks = base::OrderedMap<int32_t, std::vector<TileVisit>>;  // by packed tile index

struct VisitText {
  static constexpr int64_t kLifetimeSeconds = 1209600;  // two weeks in seconds

  // Weeks count from the beginning of 2020.
  static int32_t Week(const base::OffsetDate& time);
  static std::string BlobName(const std::string& cityId, int32_t week);

  // False if the action's data would break the format.
  static bool IsWritable(const VisitCityAction& action);
  static std::string Entry(int32_t salt, int32_t visitNumber, int64_t visitor,
                           const std::vector<VisitCityAction>& actions);
  // Adds the reactions of the entries between two positions. Duplicate entries count once.
  static void Read(std::string_view text, int32_t from, int32_t to, int32_t salt, VisitMarks& marks);
  // Drops what is above `kMaxMarks`, first from the visitors who left the most. Strangers could fill the host's save.
  static constexpr size_t kMaxMarks = 3000;
  static void Limit(VisitMarks& marks);
};

}  // namespace game
