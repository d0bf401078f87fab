/*
 * Moves the small records of a save between JSON members and fields. The constructors read through
 * SaveValues and fill gaps with 0, false or a default date, while an absent text stays null. Each
 * Serialize writes the keys that its reader looks up, so a key must change in both places.
 * SessionInfo is read into an existing object instead of being built from JSON.
 */
#include "game/data/save/player_records.h"

#include "game/data/save/save_values.h"
#include "sdk/core/json.h"

namespace game {
namespace {

using base::Value;

int32_t number(const Value& json, std::string_view key) { return SaveValues::ExtractInt(json, key).value_or(0); }
// An absent or null date gives the default one, but a malformed date text throws, and value_or
// does not catch that.
base::OffsetDate date(const Value& json, std::string_view key) {
  return SaveValues::ExtractDateTimeOffset(json, key).value_or(base::OffsetDate());
}

}  // namespace

CitizenData::CitizenData(const Value& json)
    : Number(number(json, "x")),
      Id(SaveValues::ExtractString(json, "id")),
      Name(SaveValues::ExtractString(json, "n")),
      Level(number(json, "l")) {}

void CitizenData::Serialize(sdk::JsonObject& out) const {
  // The binding must name every field, so a field added to the struct stops this from compiling
  // until it is handled here.
  const auto& [number, id, name, level] = *this;  // a new one raises PlayerBlob::kVersion
  out.Member("x", number);
  out.Member("id", id);
  out.Member("n", name);
  out.Member("l", level);
}

CitizenActionData::CitizenActionData(const Value& json)
    : ActionNumber(number(json, "a")),
      Number(number(json, "x")),
      Level(number(json, "l")),
      Id(SaveValues::ExtractString(json, "id")),
      Tile(number(json, "i")),
      EndTime(date(json, "t")) {}

void CitizenActionData::Serialize(sdk::JsonObject& out) const {
  // Names are bound in the order of declaration. The first three fields are all int32_t, so
  // swapping them in the struct would still compile and write them under each other's keys.
  const auto& [action, number, level, id, tileIndex, end] = *this;  // a new one raises PlayerBlob::kVersion
  out.Member("a", action);
  out.Member("x", number);
  out.Member("l", level);
  out.Member("id", id);
  out.Member("i", tileIndex);
  out.Member("t", DateText(end));
}

// An absent "g" or "r" gives a null id here, not the empty text that a default-built task has.
DailyTaskData::DailyTaskData(const Value& json)
    : GoalId(SaveValues::ExtractString(json, "g")),
      Requirement(number(json, "x")),
      StartAmount(number(json, "s")),
      Progress(number(json, "p")),
      RewardId(SaveValues::ExtractString(json, "r")),
      Collected(SaveValues::ExtractBool(json, "c").value_or(false)) {}

void DailyTaskData::Serialize(sdk::JsonObject& out) const {
  const auto& [goal, required, start, progress, reward, isCollected] = *this;  // a new one raises PlayerBlob::kVersion
  out.Member("g", goal);
  out.Member("x", required);
  out.Member("s", start);
  out.Member("p", progress.Value());
  out.Member("r", reward);
  out.Member("c", isCollected.Value());
}

// An old save may hold the rating time as a number of unix milliseconds. Serialize writes the text
// form, so the number is gone after the next save.
AppRatingData::AppRatingData(const Value& json)
    : ReleaseVersion(SaveValues::ExtractString(json, "releaseVersion")),
      LastRating(SaveValues::ExtractDateTimeOffset_LegacyWasUnixMilliseconds(json, "lastRatingTimestamp")
                     .value_or(base::OffsetDate())) {}

void AppRatingData::Serialize(sdk::JsonObject& out) const {
  const auto& [release, rated] = *this;  // a new one raises PlayerBlob::kVersion
  out.Member("releaseVersion", release);
  out.Member("lastRatingTimestamp", DateText(rated));
}

std::string AppRatingData::ToString() const {
  return "ReleaseVersion: " + ReleaseVersion.value_or("") + ", LastRating: " + base::toText(LastRating);
}

void SessionInfo::Serialize(sdk::JsonObject& out) const {
  const auto& [count, start] = *this;  // a new one raises PlayerBlob::kVersion
  out.Member("SessionCount", count.Value());
  out.Member("SessionTimestamp", DateText(start.Value()));
}

// Only the values inside the two Observable members are replaced. A missing member overwrites the
// former value with 0 or the default date.
void SessionInfo::Deserialize(const Value& json) {
  SessionCount.SetValue(number(json, "SessionCount"));
  SessionTimestamp.SetValue(date(json, "SessionTimestamp"));
}

// Copies the values and not the Observable objects, so each SessionInfo keeps its own.
void SessionInfo::CopyFrom(const SessionInfo& source) {
  SessionCount.SetValue(source.SessionCount.Value());
  SessionTimestamp.SetValue(source.SessionTimestamp.Value());
}

}  // namespace game
