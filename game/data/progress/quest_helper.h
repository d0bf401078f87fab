// The player follows one chain of quests. Actions report events here; the current quest counts those that match its
// goal.
//
// `quest` is the caller's current quest, or null to look it up. It is replaced by the next quest on completion, so
// later events of the same action count for that one.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

namespace game {

class IProtoDatabase;
class PlayerBlob;
class TileData;
struct ProtoQuest;

struct QuestHelper {
  using Db = const IProtoDatabase&;
  using Quest = const ProtoQuest*&;

  static const ProtoQuest* GetQuest(const PlayerBlob& blob, Db db);  // null after the last quest

  // Whether the city already meets the goal: its score is high enough, or it has a building that only merging makes,
  // or a better one.
  static bool IsReached(const PlayerBlob& blob, Db db, const ProtoQuest& quest);
  static bool AsksForPoints(const ProtoQuest& quest);  // points of the project books; coins do not count
  // Whether any book whose points can already be earned has a project left.
  static bool OffersProject(const PlayerBlob& blob, Db db);

  // The next functions are named after what has just happened. They change only the progress, and what it earns.
  static void Build(PlayerBlob& blob, Db db, const TileData& tileData, Quest quest);
  static void BuildAnyExcept(PlayerBlob& blob, Db db, const TileData& tileData, Quest quest);
  static void Collect(PlayerBlob& blob, Db db, std::string_view itemId, int32_t amount, Quest quest);
  static void CoinsPerHour(PlayerBlob& blob, Db db, int32_t amount, Quest quest);
  static void MergeZone(PlayerBlob& blob, Db db, int32_t numResults, std::string_view buildingId, Quest quest);
  static void CityScore(PlayerBlob& blob, Db db, Quest quest);  // call when the city has changed
  static void CompleteProject(PlayerBlob& blob, Db db, Quest quest);
  static void ViewProject(PlayerBlob& blob, Db db, Quest quest);
  static void Minigame(PlayerBlob& blob, Db db, Quest quest);

  // Adds progress regardless of the goal's type, and grants the rewards on completion.
  static void AddProgress(PlayerBlob& blob, Db db, int32_t amount, Quest quest);
  static void ForceComplete(PlayerBlob& blob, Db db, Quest quest);
};

}  // namespace game
