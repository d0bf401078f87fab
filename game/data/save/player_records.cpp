#include "game/data/save/player_records.h"

#include "game/data/save/save_values.h"
#include "sdk/core/json.h"

namespace game {
namespace {

using base::Value;

int32_t number(const Value& saved, std::string_view key) { return SaveValues::ExtractInt(saved, key).value_or(0); }
base::OffsetDate date(const Value& saved, std::string_view key) {
  return SaveValues::ExtractDateTimeOffset(saved, key).value_or(base::OffsetDate());
}

}  // namespace

CitizenData::CitizenData(const Value& saved)
    : Number(number(saved, "x")),
      Id(SaveValues::ExtractString(saved, "id")),
      Name(SaveValues::ExtractString(saved, "n")),
      Level(number(saved, "l")) {}

void CitizenData::Serialize(sdk::JsonObject& out) const {
  out.member("x", Number);
  out.member("id", Id);
  out.member("n", Name);
  out.member("l", Level);
}

CitizenActionData::CitizenActionData(const Value& saved)
    : ActionNumber(number(saved, "a")),
      Number(number(saved, "x")),
      Level(number(saved, "l")),
      Id(SaveValues::ExtractString(saved, "id")),
      Tile(number(saved, "i")),
      EndTime(date(saved, "t")) {}

void CitizenActionData::Serialize(sdk::JsonObject& out) const {
  out.member("a", ActionNumber);
  out.member("x", Number);
  out.member("l", Level);
  out.member("id", Id);
  out.member("i", Tile);
  out.member("t", dateText(EndTime));
}

DailyTaskData::DailyTaskData(const Value& saved)
    : GoalId(SaveValues::ExtractString(saved, "g")),
      Requirement(number(saved, "x")),
      StartAmount(number(saved, "s")),
      Progress(number(saved, "p")),
      RewardId(SaveValues::ExtractString(saved, "r")),
      Collected(SaveValues::ExtractBool(saved, "c").value_or(false)) {}

void DailyTaskData::Serialize(sdk::JsonObject& out) const {
  out.member("g", GoalId);
  out.member("x", Requirement);
  out.member("s", StartAmount);
  out.member("p", Progress.Value());
  out.member("r", RewardId);
  out.member("c", Collected.Value());
}

AppRatingData::AppRatingData(const Value& saved)
    : ReleaseVersion(SaveValues::ExtractString(saved, "releaseVersion")),
      LastRating(SaveValues::ExtractDateTimeOffset_LegacyWasUnixMilliseconds(saved, "lastRatingTimestamp")
                     .value_or(base::OffsetDate())) {}

void AppRatingData::Serialize(sdk::JsonObject& out) const {
  out.member("releaseVersion", ReleaseVersion);
  out.member("lastRatingTimestamp", dateText(LastRating));
}

std::string AppRatingData::ToString() const {
  return "ReleaseVersion: " + ReleaseVersion.value_or("") + ", LastRating: " + base::toText(LastRating);
}

void SessionInfo::Serialize(sdk::JsonObject& out) const {
  out.member("SessionCount", SessionCount.Value());
  out.member("SessionTimestamp", dateText(SessionTimestamp.Value()));
}

void SessionInfo::Deserialize(const Value& saved) {
  SessionCount.SetValue(number(saved, "SessionCount"));
  SessionTimestamp.SetValue(date(saved, "SessionTimestamp"));
}

void SessionInfo::CopyFrom(const SessionInfo& source) {
  SessionCount.SetValue(source.SessionCount.Value());
  SessionTimestamp.SetValue(source.SessionTimestamp.Value());
}

}  // namespace game
