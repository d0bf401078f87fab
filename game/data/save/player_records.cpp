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
  const auto& [number, id, name, level] = *this;  // a new one raises PlayerBlob::kVersion
  out.member("x", number);
  out.member("id", id);
  out.member("n", name);
  out.member("l", level);
}

CitizenActionData::CitizenActionData(const Value& saved)
    : ActionNumber(number(saved, "a")),
      Number(number(saved, "x")),
      Level(number(saved, "l")),
      Id(SaveValues::ExtractString(saved, "id")),
      Tile(number(saved, "i")),
      EndTime(date(saved, "t")) {}

void CitizenActionData::Serialize(sdk::JsonObject& out) const {
  const auto& [action, number, level, id, tile, end] = *this;  // a new one raises PlayerBlob::kVersion
  out.member("a", action);
  out.member("x", number);
  out.member("l", level);
  out.member("id", id);
  out.member("i", tile);
  out.member("t", DateText(end));
}

DailyTaskData::DailyTaskData(const Value& saved)
    : GoalId(SaveValues::ExtractString(saved, "g")),
      Requirement(number(saved, "x")),
      StartAmount(number(saved, "s")),
      Progress(number(saved, "p")),
      RewardId(SaveValues::ExtractString(saved, "r")),
      Collected(SaveValues::ExtractBool(saved, "c").value_or(false)) {}

void DailyTaskData::Serialize(sdk::JsonObject& out) const {
  const auto& [goal, required, start, progress, reward, isCollected] = *this;  // a new one raises PlayerBlob::kVersion
  out.member("g", goal);
  out.member("x", required);
  out.member("s", start);
  out.member("p", progress.Value());
  out.member("r", reward);
  out.member("c", isCollected.Value());
}

AppRatingData::AppRatingData(const Value& saved)
    : ReleaseVersion(SaveValues::ExtractString(saved, "releaseVersion")),
      LastRating(SaveValues::ExtractDateTimeOffset_LegacyWasUnixMilliseconds(saved, "lastRatingTimestamp")
                     .value_or(base::OffsetDate())) {}

void AppRatingData::Serialize(sdk::JsonObject& out) const {
  const auto& [release, rated] = *this;  // a new one raises PlayerBlob::kVersion
  out.member("releaseVersion", release);
  out.member("lastRatingTimestamp", DateText(rated));
}

std::string AppRatingData::ToString() const {
  return "ReleaseVersion: " + ReleaseVersion.value_or("") + ", LastRating: " + base::toText(LastRating);
}

void SessionInfo::Serialize(sdk::JsonObject& out) const {
  const auto& [count, start] = *this;  // a new one raises PlayerBlob::kVersion
  out.member("SessionCount", count.Value());
  out.member("SessionTimestamp", DateText(start.Value()));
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
