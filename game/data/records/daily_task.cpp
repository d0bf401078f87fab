/*
 * Gives the fields of the daily task and quest records their names and wire numbers, and marks
 * which strings are ids of items, buildings or critters.
 */
#include "game/data/records/daily_task.h"

#include "game/data/records/agents.h"
#include "game/data/records/building.h"
#include "game/data/records/field_facts.h"
#include "game/data/records/loot.h"

// The three ids refer to different kinds of record, so an id put in the wrong field is looked up
// among the wrong records.
CITY_TABLE(ProtoDailyTaskGoal, field<&T::hard>("hard").wire(1), field<&T::minAmount>("minAmount").wire(2),
           field<&T::maxAmount>("maxAmount").wire(3), field<&T::goalType>("goalType").wire(4),
           field<&T::item>("item").wire(5).about(&kRefersTo<ProtoCityItem>),
           field<&T::building>("building").wire(6).about(&kRefersTo<ProtoBuilding>),
           field<&T::critter>("critter").wire(7).about(&kRefersTo<ProtoCritter>), field<&T::first>("first").wire(10),
           field<&T::icon>("icon").wire(11));

// Numbers start at 2 here but at 1 in ProtoDynamicQuestGoal, though both hold an item and an
// amount.
CITY_TABLE(ProtoDailyTaskRewardPair, field<&T::item>("item").wire(2).about(&kRefersTo<ProtoCityItem>),
           field<&T::amount>("amount").wire(3));

CITY_TABLE(ProtoDailyTaskReward, field<&T::hard>("hard").wire(1), field<&T::grant>("grant").wire(2));

CITY_TABLE(ProtoDynamicQuestGoal, field<&T::item>("item").wire(1).about(&kRefersTo<ProtoCityItem>),
           field<&T::amount>("amount").wire(2));

CITY_TABLE(ProtoDynamicQuest, field<&T::locKey>("locKey").wire(1), field<&T::image>("image").wire(2),
           field<&T::goal1>("goal1").wire(3), field<&T::goal2>("goal2").wire(4), field<&T::reward>("reward").wire(5));
