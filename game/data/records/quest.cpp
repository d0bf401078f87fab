/*
 * Lists the stored fields of quests and of the parts they are built from: hints, gestures,
 * rewards, story steps and the statistics a step carries. The parts are stored inside the quest,
 * while buildings, items, buffs, prefabs, advisors and the next quest are referred to by id. Each
 * field has a wire number of its own within its type, independent of its place in the list.
 */
#include "game/data/records/quest.h"

#include "game/data/records/buff.h"
#include "game/data/records/building.h"
#include "game/data/records/field_facts.h"
#include "game/data/records/loot.h"
#include "game/data/records/presentation.h"
#include "game/data/records/project.h"

CITY_TABLE(ProtoQuestHint, field<&T::Type>("Type").wire(1), field<&T::GameObjectName>("GameObjectName").wire(2));

// X and Z are marked as signed, like those of ProtoTileCoordinate, whose tiles lie on both sides
// of zero.
CITY_TABLE(ProtoQuestHintCoord, field<&T::X>("X").wire(1).about(&kSigned), field<&T::Z>("Z").wire(2).about(&kSigned),
           field<&T::hintPrefabId>("hintPrefabId").wire(3).about(&kRefersTo<ProtoPrefab>));

// hintPrefabId has number 3 here as in ProtoQuestHintCoord, and number 2 is not used.
CITY_TABLE(ProtoQuestHintGesture, field<&T::Type>("Type").wire(1),
           field<&T::hintPrefabId>("hintPrefabId").wire(3).about(&kRefersTo<ProtoPrefab>));

// Only buildingId and buffId are declared as references; subdivisionCity and subdivisionId are
// listed as plain texts. Numbers 6 and 7 are not used, so the list goes from 5 to 8.
CITY_TABLE(ProtoQuestReward, field<&T::flag>("flag").wire(1),
           field<&T::buildingId>("buildingId").wire(2).about(&kRefersTo<ProtoBuilding>),
           field<&T::buildingAmount>("buildingAmount").wire(3), field<&T::sideEffect>("sideEffect").wire(4),
           field<&T::coinAmount>("coinAmount").wire(5),
           field<&T::buffId>("buffId").wire(8).about(&kRefersTo<ProtoBuff>),
           field<&T::subdivisionCity>("subdivisionCity").wire(9), field<&T::subdivisionId>("subdivisionId").wire(10));

CITY_TABLE(ProtoTrackStatTaxonomy, field<&T::Kingdom>("Kingdom").wire(1), field<&T::Phylum>("Phylum").wire(2),
           field<&T::Class>("Class").wire(3), field<&T::Family>("Family").wire(4), field<&T::Genus>("Genus").wire(5));

// Taxonomy is a nested message of its own, not five more fields of the count.
CITY_TABLE(ProtoTrackStatCount, field<&T::Counter>("Counter").wire(1), field<&T::Value>("Value").wire(2),
           field<&T::Taxonomy>("Taxonomy").wire(3), field<&T::Attribute>("Attribute").wire(4));

CITY_TABLE(ProtoQuestSequence, field<&T::type>("type").wire(1), field<&T::param>("param").wire(2),
           field<&T::delay>("delay").wire(3), field<&T::stats>("stats").wire(4));

// goalTileId refers to a ProtoBuilding in spite of its name. nextQuestId refers to the same kind
// of record as this one, which is how the quests are chained.
CITY_TABLE(ProtoQuest, field<&T::locKey>("locKey").wire(1), field<&T::goalType>("goalType").wire(2),
           field<&T::goalAmount>("goalAmount").wire(3),
           field<&T::goalTileId>("goalTileId").wire(5).about(&kRefersTo<ProtoBuilding>),
           field<&T::Hints>("Hints").wire(6),
           field<&T::goalItemId>("goalItemId").wire(7).about(&kRefersTo<ProtoCityItem>),
           field<&T::MakeZoneHints>("MakeZoneHints").wire(8), field<&T::CityHints>("CityHints").wire(9),
           field<&T::nextQuestId>("nextQuestId").wire(10).about(&kRefersTo<ProtoQuest>),
           field<&T::first>("first").wire(11), field<&T::Rewards>("Rewards").wire(16),
           field<&T::Advisor>("Advisor").wire(17).about(&kRefersTo<ProtoAdvisor>), field<&T::Icon>("Icon").wire(18),
           field<&T::Icon2>("Icon2").wire(19), field<&T::Gestures>("Gestures").wire(26),
           field<&T::Intro>("Intro").wire(27), field<&T::Outro>("Outro").wire(28),
           field<&T::GoalZoneType>("GoalZoneType").wire(29));
