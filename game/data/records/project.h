// Projects, their advisors and their order.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "game/data/records/building.h"
#include "game/data/records/loot.h"
#include "game/data/records/proto_data.h"

namespace game {

enum class ProtoProjectCompleteAction : int32_t {
  None,
  FindBuildingPlacement,
  ShowNewAdvisor,
  StartZonePlacement,
  SendBalloon,
  PickMayorName,
  CheckAutoCollect
};

struct ProtoAdvisor : ProtoData {
  std::string Name;
  std::string UIVisual;
  std::string HUDCardVisual;
};

struct ProtoProjectDescriptionIcon {
  std::string Icon;
  std::string CarId;
  std::string BuildingId;
  std::string CritterId;
  std::string CityItemId;
};

struct ProtoProject : ProtoData {
  int32_t GoldCost = 0;
  std::string Icon;
  std::optional<ProtoBuildingReward> BuildingReward;
  std::optional<ProtoCurrencyItemReward> CurrencyReward;
  std::string BuffReward;
  ProtoProjectCompleteAction OnComplete = ProtoProjectCompleteAction::None;
  std::vector<std::optional<ProtoProjectDescriptionIcon>> DescriptionIcons{std::nullopt};
  bool UsePrefabIcon = false;
  float PrefabIconScale = 0;

  // The page and the book that offer the project, set by the book after loading.
  int32_t ProjectIndex = 0;
  std::string ProjectScheduleId;

  std::string Title() const { return id + "_title"; }
  std::string Description() const { return id + "_description"; }
  std::string SpeechBubble() const { return id + "_speechbubble"; }
  std::string SpeechBubbleComplete() const { return id + "_speechcomplete"; }
  std::string Completion() const { return id + "_completion"; }
  std::string RewardModel() const;  // shown instead of the icon; empty if it has none
  void ResetFixup() override;
};

// A page of a project book.
struct ProtoProjectChoice {
  int32_t Points = 0;        // count of the book's ItemId needed for this page
  std::string Project1;      // id of the first project of this page
  std::string Project2;      // id of the second project of this page, if it offers a choice
  std::string ChoiceLocKey;  // base of the page's text keys

  std::string SpeechBubble() const { return ChoiceLocKey + "_speechbubble"; }
  std::string SpeechBubbleComplete() const { return ChoiceLocKey + "_speechcomplete"; }
};

// A project book.
struct ProtoProjectSchedule : ProtoData {
  std::string ItemId;  // inventory item counted against each page's Points
  std::string Advisor;
  std::string UnlockRequirement;
  std::vector<ProtoProjectChoice> ProjectChoices;
  int32_t UISortIndex = 0;

  void PostLoadFixup(IProtoDatabaseFixupMapper& db) override;
  // The name of a page's projects in the statistics: `current` if given, else "a" or "a:b"; empty for a missing page.
  base::OptText StatProjectPair(int32_t progress, const base::OptText& current) const;
};

}  // namespace game

CITY_FIELDS_DERIVED(ProtoAdvisor, ProtoData, 450);
CITY_FIELDS(ProtoProjectDescriptionIcon);
CITY_FIELDS_DERIVED(ProtoProject, ProtoData, 446);
CITY_FIELDS(ProtoProjectChoice);
CITY_FIELDS_DERIVED(ProtoProjectSchedule, ProtoData, 445);

template <>
struct base::Names<game::ProtoProjectCompleteAction> {
  using enum game::ProtoProjectCompleteAction;
  static constexpr EnumName list[] = {{"None", None},
                                      {"FindBuildingPlacement", FindBuildingPlacement},
                                      {"ShowNewAdvisor", ShowNewAdvisor},
                                      {"StartZonePlacement", StartZonePlacement},
                                      {"SendBalloon", SendBalloon},
                                      {"PickMayorName", PickMayorName},
                                      {"CheckAutoCollect", CheckAutoCollect}};
};
