// Tracks of enhancements. The content still has them, but the screens use projects.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "game/data/records/project.h"

namespace game {

using ProtoEnhancementCompleteAction = ProtoProjectCompleteAction;

struct ProtoEnhancementUnlock {
  std::string EnhancementTrackId;
  // A track holds this struct as an optional, so a track with no requirement differs from one
  // whose index is 0.
  int32_t UnlockAfterIndexComplete = 0;
};

struct ProtoEnhancementCurrencyReward {
  std::string ItemId;
  int32_t Amount = 0;
};

struct ProtoEnhancement {
  std::string LocId;  // base of the text keys
  std::string Icon;
  int32_t EnhancementCost = 0;
  int32_t GoldCost = 0;
  std::string BuildingReward;  // building id
  // Absent when no currency is given, which is not the same as a reward whose Amount is 0.
  std::optional<ProtoEnhancementCurrencyReward> CurrencyReward;
  std::string BuffReward;
  ProtoEnhancementCompleteAction OnComplete = ProtoEnhancementCompleteAction::None;
  int32_t CityScore = 0;
  bool Blocker = false;
  std::vector<std::string> InfoPrefabs;
  // Id of a track. DependencyIndex is 0 by default and may also be 0 in the content, so look at
  // this id, not at the index, to see whether a dependency was set.
  std::string DependencyTrack;
  int32_t DependencyIndex = 0;

  // The keys are built anew on each call: LocId "park" gives "park_title" here, and an empty LocId
  // gives just "_title".
  std::string Title() const { return LocId + "_title"; }
  std::string Description() const { return LocId + "_description"; }
  std::string SpeechBubble() const { return LocId + "_speechbubble"; }
  std::string Completion() const { return LocId + "_completion"; }
};

// Only the track derives from ProtoData and has an id; an enhancement is a plain element of its
// track's list.
struct ProtoEnhancementTrack : ProtoData {
  std::string ItemId;
  std::string Advisor;
  std::optional<ProtoEnhancementUnlock> UnlockRequirement;
  std::vector<ProtoEnhancement> Enhancements;
  int32_t UISortIndex = 0;
};

}  // namespace game

CITY_FIELDS(ProtoEnhancementUnlock);
CITY_FIELDS(ProtoEnhancementCurrencyReward);
CITY_FIELDS(ProtoEnhancement);
CITY_FIELDS_DERIVED(ProtoEnhancementTrack, ProtoData, 451);
