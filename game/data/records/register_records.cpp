/*
 * Registers the kinds of definition record as subtypes with the wire layer, in one call that takes
 * effect once per run. The headers above are needed because the list names each type as a template
 * argument.
 */
#include "game/data/records/register_records.h"

#include "game/data/records/agents.h"
#include "game/data/records/buff.h"
#include "game/data/records/building.h"
#include "game/data/records/city.h"
#include "game/data/records/daily_task.h"
#include "game/data/records/device.h"
#include "game/data/records/enhancement.h"
#include "game/data/records/experiment.h"
#include "game/data/records/loot.h"
#include "game/data/records/presentation.h"
#include "game/data/records/project.h"
#include "game/data/records/quest.h"
#include "game/data/records/setting.h"
#include "game/data/records/sound.h"
#include "game/data/records/tutorial.h"

namespace game {

void RegisterRecords() {
  // The initializer of a function-local static runs once, on the first call. The language also
  // makes threads that arrive meanwhile wait until it has finished, so no caller returns before
  // the registration is complete.
  static const bool done = [] {
    // A new kind of record has to be added to this list, with its header included above. Parts
    // stored inside records, such as ProtoQuestHint, don't derive from ProtoData and don't belong
    // here.
    wire::RegisterSubtypes<ProtoSetting, ProtoPrefab, ProtoSound, ProtoAbexExperiment, ProtoDataOverride,
                           ProtoActionSequenceMacro, ProtoFTUE, ProtoImpactText, ProtoInventoryItem, ProtoBuff,
                           ProtoCity, ProtoNamedCoordinate, ProtoPopulationMilestones, ProtoBuilding, ProtoQuest,
                           ProtoCityItem, ProtoCityLootTable, ProtoCritter, ProtoParticles, ProtoCar, ProtoMinigame,
                           ProtoChestLootTable, ProtoChestType, ProtoProjectSchedule, ProtoProject, ProtoAdvisor,
                           ProtoEnhancementTrack, ProtoCitizen, ProtoCitizenRarity, ProtoCitizenAction,
                           ProtoColorPalette, ProtoDevicePerformance, ProtoPushNotification, ProtoLoadingScreenTip,
                           ProtoDynamicQuest, ProtoDailyTaskGoal, ProtoDailyTaskReward, ProtoInAppPurchase,
                           ProtoPlayerStat, ProtoCooldown, ProtoCyclicFixupExample>();
    // The value has no meaning; it only gives the static something to be initialized with.
    return true;
  }();
  (void)done;
}

}  // namespace game
