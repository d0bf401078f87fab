// The chain of quests.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "game/data/records/proto_data.h"
#include "game/data/records/zones.h"

namespace game {

// What a quest asks for. The values follow from the order, from BUILD at 0 to MERGE_ZONE at 8, so
// an insertion in the middle renumbers all that come after it. A new goal also needs a row in the
// name list below.
enum class QuestGoalType : int32_t {
  BUILD,
  COLLECT,
  COINS_PER_HOUR,
  MINIGAME,
  CITY_SCORE,
  PROJECT_VIEW,
  PROJECT_COMPLETE,
  BUILD_ANY_EXCEPT,
  MERGE_ZONE
};
// Shared by ProtoQuestHint and ProtoQuestHintGesture, so a new value becomes available to both.
// CITY is 0 and the default in each.
enum class QuestHintType : int32_t { CITY, PLAN, ZONE, ENHANCEMENT, TOOLS, BUILD, PLAN_NEW };
// An effect given along with a reward's other contents; NONE is the default, so a reward has no
// effect unless its data names one.
enum class ProtoQuestRewardEffect : int32_t { NONE, TRIGGER_BALLOON };
// The steps of a quest's story. What each does in the intro and in the outro is in one row of
// `play/quests/quest_steps.cpp`; many do something in only one of them.
enum class ProtoQuestSequenceType : int32_t {
  // WAIT is 0 and the default type of a step, so a step whose data gives no type is a WAIT. The
  // values run by position up to ALLOW_STORAGE at 37; moving a line changes the values of the
  // steps around it.
  WAIT,
  ADVISOR_POP_OPEN,
  ADVISOR_POP_CLOSE,
  QUEST_ONSCREEN,
  QUEST_OFFSCREEN,
  ADVISOR_SCENE,
  ANNOUNCE,
  QUEST_COMPLETE,
  TAP_BUILD,
  BREAK_IF_DONE,
  FREEZE_HINTS,
  THAW_HINTS,
  WAIT_FOR_IDLE,
  WAIT_FOR_MERGE_UNLOCKED,
  ENSURE_HOME_CUPCAKE,
  TRIGGER_OUTING,
  TRIGGER_OUTINGS,
  QUEST_SILENT,
  RECALCULATE,
  LOCK_HOME_ZONE_BUTTON,
  UNLOCK_HOME_ZONE_BUTTON,
  LOCK_SHOP_ZONE_BUTTON,
  UNLOCK_SHOP_ZONE_BUTTON,
  FOLLOW_CAR,
  RESET_CAMERA,
  FOCUS_TILE,
  LOCK_CAMERA,
  UNLOCK_CAMERA,
  RESET_ZOOM,
  ZOOM_CAMERA,
  BLOCK_YELLOW_EP,
  ALLOW_YELLOW_EP,
  BLOCK_HINTS,
  ALLOW_HINTS,
  FTUE_COMPLETE,
  WAIT_UNTIL_MERGE_CONTROLLER,
  BLOCK_STORAGE,
  ALLOW_STORAGE
};

// Points at its target by a plain name, whereas the other two kinds of hint refer to a prefab
// record by id.
struct ProtoQuestHint {
  QuestHintType Type = QuestHintType::CITY;
  std::string GameObjectName;
};

// A hint at a place, given as whole numbers along X and Z. A default one lies at 0, 0, which is
// also a valid place, so the coordinates alone can't tell whether a position was given.
struct ProtoQuestHintCoord {
  int32_t X = 0;
  int32_t Z = 0;
  // Id of a ProtoPrefab.
  std::string hintPrefabId;
};

// Combines the Type of ProtoQuestHint with the prefab reference of ProtoQuestHintCoord; it has no
// position.
struct ProtoQuestHintGesture {
  QuestHintType Type = QuestHintType::CITY;
  std::string hintPrefabId;
};

// One entry can give several things at once, as the fields don't exclude each other: for example a
// building, coins and a buff. What an entry doesn't give keeps its default: an empty id, an amount
// of 0 or NONE.
struct ProtoQuestReward {
  std::string flag;
  std::string buildingId;
  // Defaults to 0, not 1, so an entry that sets only buildingId has an amount of 0.
  int32_t buildingAmount = 0;
  ProtoQuestRewardEffect sideEffect = ProtoQuestRewardEffect::NONE;
  int32_t coinAmount = 0;
  // Id of a ProtoBuff.
  std::string buffId;
  std::string subdivisionCity;  // city whose land subdivision is unlocked
  std::string subdivisionId;    // land subdivision unlocked
};

// Levels that sort a statistic from the broadest to the narrowest. A level that isn't given is an
// empty text.
struct ProtoTrackStatTaxonomy {
  std::string Kingdom;  // first taxonomy level
  std::string Phylum;
  std::string Class;
  std::string Family;
  std::string Genus;
};

// One counter with its amount, carried by a story step in its stats.
struct ProtoTrackStatCount {
  std::string Counter;
  // 64 bits wide, unlike the 32-bit amounts of goals and rewards.
  int64_t Value = 0;
  // Absent is distinct from present with five empty levels, so test the optional before reading a
  // level.
  std::optional<ProtoTrackStatTaxonomy> Taxonomy;
  std::string Attribute;
};

// One step of a quest's Intro or Outro. The same type serves both lists, so the list a step is in
// decides which of the two it belongs to.
struct ProtoQuestSequence {
  ProtoQuestSequenceType type = ProtoQuestSequenceType::WAIT;
  // A single text whatever the type of the step, so a step that needs a number or an id has to get
  // it out of this text.
  std::string param;  // the step's argument
  float delay = 0;
  std::vector<ProtoTrackStatCount> stats;
};

// Quests form a chain by id: `first` marks its start and nextQuestId leads on from each quest. The
// references stay ids, because this type doesn't override PostLoadFixup; they have to be looked up
// when they are needed.
struct ProtoQuest : ProtoData {
  std::string locKey;
  QuestGoalType goalType = QuestGoalType::BUILD;
  int32_t goalAmount = 0;  // progress needed to complete the quest
  // Id of a ProtoBuilding, not a position on the board.
  std::string goalTileId;
  std::vector<ProtoQuestHint> Hints;
  std::string goalItemId;  // id of the item that a collect goal counts
  // Has the same entry type as CityHints, so only the list an entry is in tells the two apart.
  std::vector<ProtoQuestHintCoord> MakeZoneHints;
  std::vector<ProtoQuestHintCoord> CityHints;
  // Id of another ProtoQuest; empty by default.
  std::string nextQuestId;
  bool first = false;  // marks the first quest of the chain
  // Starts with one default reward, not with an empty list. A size of 1 therefore doesn't show
  // that the quest gives anything: the entry may hold only empty ids, zero amounts and NONE.
  std::vector<ProtoQuestReward> Rewards = std::vector<ProtoQuestReward>(1);
  std::string Advisor;
  std::string Icon;
  std::string Icon2;
  std::vector<ProtoQuestHintGesture> Gestures;
  std::vector<ProtoQuestSequence> Intro;    // steps run when the quest starts
  std::vector<ProtoQuestSequence> Outro;    // steps run when the quest completes
  ZoneType GoalZoneType = ZoneType::EMPTY;  // zone that a zone goal names
};

}  // namespace game

// The parts of a quest have no ProtoData base and so no id of their own; they take the plain form,
// and only ProtoQuest names a base.
CITY_FIELDS(ProtoQuestHint);
CITY_FIELDS(ProtoQuestHintCoord);
CITY_FIELDS(ProtoQuestHintGesture);
CITY_FIELDS(ProtoQuestReward);
CITY_FIELDS(ProtoTrackStatTaxonomy);
CITY_FIELDS(ProtoTrackStatCount);
CITY_FIELDS(ProtoQuestSequence);
// The number differs from those of the other records: 445, 446 and 450 belong to the project
// records, 300 to settings and 312 to sounds.
CITY_FIELDS_DERIVED(ProtoQuest, ProtoData, 410);

// Pairs each goal with its text, spelled exactly like the enumerator. The list is written by hand,
// so it has to be kept in step with the enum.
template <>
struct base::Names<game::QuestGoalType> {
  using enum game::QuestGoalType;
  static constexpr EnumName list[] = {{"BUILD", BUILD},
                                      {"COLLECT", COLLECT},
                                      {"COINS_PER_HOUR", COINS_PER_HOUR},
                                      {"MINIGAME", MINIGAME},
                                      {"CITY_SCORE", CITY_SCORE},
                                      {"PROJECT_VIEW", PROJECT_VIEW},
                                      {"PROJECT_COMPLETE", PROJECT_COMPLETE},
                                      {"BUILD_ANY_EXCEPT", BUILD_ANY_EXCEPT},
                                      {"MERGE_ZONE", MERGE_ZONE}};
};
template <>
struct base::Names<game::QuestHintType> {
  using enum game::QuestHintType;
  // Has one row for each of the seven hint types, in the order of the enum.
  static constexpr EnumName list[] = {
      {"CITY", CITY},   {"PLAN", PLAN},   {"ZONE", ZONE},        {"ENHANCEMENT", ENHANCEMENT},
      {"TOOLS", TOOLS}, {"BUILD", BUILD}, {"PLAN_NEW", PLAN_NEW}};
};
template <>
struct base::Names<game::ProtoQuestRewardEffect> {
  using enum game::ProtoQuestRewardEffect;
  static constexpr EnumName list[] = {{"NONE", NONE}, {"TRIGGER_BALLOON", TRIGGER_BALLOON}};
};
template <>
struct base::Names<game::ProtoQuestSequenceType> {
  using enum game::ProtoQuestSequenceType;
  // Has a row for each of the 38 steps, in the order of the enum. Each row names the enumerator
  // itself and not its number, so the pairs stay right when the enum is reordered, but a renamed
  // text no longer matches data that uses the old one.
  static constexpr EnumName list[] = {{"WAIT", WAIT},
                                      {"ADVISOR_POP_OPEN", ADVISOR_POP_OPEN},
                                      {"ADVISOR_POP_CLOSE", ADVISOR_POP_CLOSE},
                                      {"QUEST_ONSCREEN", QUEST_ONSCREEN},
                                      {"QUEST_OFFSCREEN", QUEST_OFFSCREEN},
                                      {"ADVISOR_SCENE", ADVISOR_SCENE},
                                      {"ANNOUNCE", ANNOUNCE},
                                      {"QUEST_COMPLETE", QUEST_COMPLETE},
                                      {"TAP_BUILD", TAP_BUILD},
                                      {"BREAK_IF_DONE", BREAK_IF_DONE},
                                      {"FREEZE_HINTS", FREEZE_HINTS},
                                      {"THAW_HINTS", THAW_HINTS},
                                      {"WAIT_FOR_IDLE", WAIT_FOR_IDLE},
                                      {"WAIT_FOR_MERGE_UNLOCKED", WAIT_FOR_MERGE_UNLOCKED},
                                      {"ENSURE_HOME_CUPCAKE", ENSURE_HOME_CUPCAKE},
                                      {"TRIGGER_OUTING", TRIGGER_OUTING},
                                      {"TRIGGER_OUTINGS", TRIGGER_OUTINGS},
                                      {"QUEST_SILENT", QUEST_SILENT},
                                      {"RECALCULATE", RECALCULATE},
                                      {"LOCK_HOME_ZONE_BUTTON", LOCK_HOME_ZONE_BUTTON},
                                      {"UNLOCK_HOME_ZONE_BUTTON", UNLOCK_HOME_ZONE_BUTTON},
                                      {"LOCK_SHOP_ZONE_BUTTON", LOCK_SHOP_ZONE_BUTTON},
                                      {"UNLOCK_SHOP_ZONE_BUTTON", UNLOCK_SHOP_ZONE_BUTTON},
                                      {"FOLLOW_CAR", FOLLOW_CAR},
                                      {"RESET_CAMERA", RESET_CAMERA},
                                      {"FOCUS_TILE", FOCUS_TILE},
                                      {"LOCK_CAMERA", LOCK_CAMERA},
                                      {"UNLOCK_CAMERA", UNLOCK_CAMERA},
                                      {"RESET_ZOOM", RESET_ZOOM},
                                      {"ZOOM_CAMERA", ZOOM_CAMERA},
                                      {"BLOCK_YELLOW_EP", BLOCK_YELLOW_EP},
                                      {"ALLOW_YELLOW_EP", ALLOW_YELLOW_EP},
                                      {"BLOCK_HINTS", BLOCK_HINTS},
                                      {"ALLOW_HINTS", ALLOW_HINTS},
                                      {"FTUE_COMPLETE", FTUE_COMPLETE},
                                      {"WAIT_UNTIL_MERGE_CONTROLLER", WAIT_UNTIL_MERGE_CONTROLLER},
                                      {"BLOCK_STORAGE", BLOCK_STORAGE},
                                      {"ALLOW_STORAGE", ALLOW_STORAGE}};
};
