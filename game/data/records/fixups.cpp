// References between records, resolved after loading.
#include "game/data/records/i_proto_database.h"
#include "game/data/records/loot.h"
#include "game/data/records/presentation.h"
#include "game/data/records/project.h"
#include "sdk/tasks/logging/log.h"

namespace game {

// Fills Item of each drop in both lists from its ItemName. A drop that fails is logged and the
// loops go on, so readers of Item must expect null.
void ProtoChestLootTable::PostLoadFixup(IProtoDatabaseFixupMapper& db) {
  const auto resolve = [&](ProtoFixedLootInfo& drop, std::string_view list) {
    const std::string fault =
        "ProtoChestLootTable " + id + " " + std::string(list) + " has an invalid ProtoInventoryItem.ItemName";
    // Leaves Item as it was, which is null for a fresh or reset record.
    if (drop.ItemName.empty()) return sdk::Log<ProtoChestLootTable>::Error(fault);
    // Passing this table's id lets the mapper note who uses the item. A record of another kind
    // gives null too.
    drop.Item = db.GetDataByTypeAndId<ProtoInventoryItem>(drop.ItemName, id);
    if (!drop.Item) sdk::Log<ProtoChestLootTable>::Error("{0}: {1}", fault, drop.ItemName);
  };
  for (ProtoFixedLootInfo& drop : FixedDrops) resolve(drop, "FixedDrops");
  for (ProtoRandomLootInfoList& group : RandomDrops)
    for (ProtoFixedLootInfo& drop : group.protoRandomLootInfos) resolve(drop, "RandomDrops");
}

// Must cover the same lists as PostLoadFixup. The pointers do not own the items, so they are only
// cleared.
void ProtoChestLootTable::ResetFixup() {
  for (ProtoFixedLootInfo& drop : FixedDrops) drop.Item = nullptr;
  for (ProtoRandomLootInfoList& group : RandomDrops)
    for (ProtoFixedLootInfo& drop : group.protoRandomLootInfos) drop.Item = nullptr;
}

// Clears what ProtoProjectSchedule::PostLoadFixup writes into the project. Without this, a project
// dropped from its schedule would keep the old index and schedule id.
void ProtoProject::ResetFixup() {
  ProjectIndex = 0;
  ProjectScheduleId.clear();
}

// If several steps name the same project, it keeps the index of the last one.
void ProtoProjectSchedule::PostLoadFixup(IProtoDatabaseFixupMapper& db) {
  // Returns whether the step may go on: true for an empty id, false for one that finds no project.
  const auto stamp = [&](const std::string& projectId, size_t step) {
    if (projectId.empty()) return true;
    auto* project = db.GetDataByTypeAndId<ProtoProject>(projectId, {});
    if (!project) return false;
    project->ProjectIndex = static_cast<int32_t>(step);
    project->ProjectScheduleId = id;
    return true;
  };
  for (size_t step = 0; step < ProjectChoices.size(); ++step) {
    // Both projects of a step get the same index. An unknown Project1 skips Project2, but an empty
    // Project1 does not.
    if (stamp(ProjectChoices[step].Project1, step)) stamp(ProjectChoices[step].Project2, step);
  }
}

// A pair already in current wins. Otherwise the step at progress gives "a:b" for projects "a" and
// "b", or "a" if there is no second. A progress outside the list or an empty Project1 gives no
// value.
base::OptText ProtoProjectSchedule::StatProjectPair(int32_t progress, const base::OptText& current) const {
  if (current) return current;
  if (progress < 0 || static_cast<size_t>(progress) >= ProjectChoices.size()) return {};
  const ProtoProjectChoice& step = ProjectChoices[static_cast<size_t>(progress)];
  if (step.Project1.empty()) return {};
  return step.Project2.empty() ? step.Project1 : step.Project1 + ":" + step.Project2;
}

// Records may point at each other in a circle, since only the address is stored and the target
// need not be resolved first.
void ProtoCyclicFixupExample::PostLoadFixup(IProtoDatabaseFixupMapper& db) {
  if (StrRef.empty()) return;
  ResolvedRef = db.GetDataByTypeAndId<ProtoCyclicFixupExample>(StrRef, id);
  if (!ResolvedRef) {
    sdk::Log<ProtoCyclicFixupExample>::Error("Could not find ProtoCyclicFixupExample \"{0}\"", StrRef);
  }
}

}  // namespace game
