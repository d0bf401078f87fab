// The player follows one chain of quests. Actions report what happens; the current quest counts what its goal is about.
//
// `quest` is the caller's current quest, or null to look it up. A quest that completes is replaced by the next one, so
// later events of the same action count for that.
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

  static const ProtoQuest* GetQuest(const PlayerBlob& blob, Db db);  // null before the first and behind the last

  // Whether a project is left in any book whose points can be earned by now.
  static bool OffersProject(const PlayerBlob& blob, Db db);

  static void Build(PlayerBlob& blob, Db db, const TileData& tileData, Quest quest);
  static void BuildAnyExcept(PlayerBlob& blob, Db db, const TileData& tileData, Quest quest);
  static void Collect(PlayerBlob& blob, Db db, std::string_view itemId, int32_t amount, Quest quest);
  static void CoinsPerHour(PlayerBlob& blob, Db db, int32_t amount, Quest quest);
  static void MergeZone(PlayerBlob& blob, Db db, int32_t numResults, std::string_view buildingId, Quest quest);
  // Whether the city is already what the quest asks for: known well enough, or home of what only merging makes.
  static bool IsReached(const PlayerBlob& blob, Db db, const ProtoQuest& quest);
  static void CityScore(PlayerBlob& blob, Db db, Quest quest);  // the city has changed
  static void CompleteProject(PlayerBlob& blob, Db db, Quest quest);
  static void ViewProject(PlayerBlob& blob, Db db, Quest quest);
  static void Minigame(PlayerBlob& blob, Db db, Quest quest);

  static bool AsksForPoints(const ProtoQuest& quest);  // of the books; coins come by themselves

  // Counts towards the quest whatever its goal; at its goal it grants the rewards.
  static void AddProgress(PlayerBlob& blob, Db db, int32_t amount, Quest quest);
  static void ForceComplete(PlayerBlob& blob, Db db, Quest quest);
};

}  // namespace game
