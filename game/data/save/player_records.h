// The smaller records of a save: citizens, daily tasks, ratings, sessions.
#pragma once

#include <string>

#include "base/data/ordered.h"
#include "base/data/value.h"
#include "base/text/date.h"
#include "game/data/observable/observable.h"

namespace sdk {
class JsonObject;
}

namespace game {

struct CitizenData {
  int32_t Number = 0;  // within the city
  base::OptText Id, Name;
  int32_t Level = 0;

  CitizenData() = default;
  explicit CitizenData(const base::Value& json);
  void Serialize(sdk::JsonObject& out) const;
};

// An errand, which keeps a citizen busy until `EndTime`.
struct CitizenActionData {
  int32_t ActionNumber = 0, Number = 0, Level = 0;
  base::OptText Id;
  int32_t Tile = 0;
  base::OffsetDate EndTime;

  CitizenActionData() = default;
  explicit CitizenActionData(const base::Value& json);
  void Serialize(sdk::JsonObject& out) const;
};

struct DailyTaskData {
  base::OptText GoalId = "";
  int32_t Requirement = 0, StartAmount = 0;
  Observable<int32_t> Progress;
  base::OptText RewardId = "";
  Observable<bool> Collected;

  DailyTaskData() = default;
  explicit DailyTaskData(const base::Value& json);
  void Serialize(sdk::JsonObject& out) const;
};

using MinigameWinnings = base::OrderedMap<std::string, Observable<int32_t>>;  // amounts by name

// When the player was last asked for a rating, and for which version.
struct AppRatingData {
  base::OptText ReleaseVersion;
  base::OffsetDate LastRating;

  AppRatingData() = default;
  AppRatingData(base::OptText releaseVersion, const base::OffsetDate& lastRating)
      : ReleaseVersion(std::move(releaseVersion)), LastRating(lastRating) {}
  explicit AppRatingData(const base::Value& json);
  void Serialize(sdk::JsonObject& out) const;
  std::string ToString() const;
  friend bool operator==(const AppRatingData&, const AppRatingData&) = default;
};
inline std::string toText(const AppRatingData& rating) { return rating.ToString(); }

// Its two values are stored directly among the fields of the save.
struct SessionInfo {
  Observable<int32_t> SessionCount;
  Observable<base::OffsetDate> SessionTimestamp;

  void Serialize(sdk::JsonObject& out) const;
  void Deserialize(const base::Value& json);
  void CopyFrom(const SessionInfo& source);
};

}  // namespace game
