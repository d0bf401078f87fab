/*
 * Passes each lesson through one check, which lets it start, drops it, or files it in one of four
 * maps under the first condition it fails. Begin starts the idle routine and then tries all
 * lessons once. After that the handlers set up in the constructor do the work: a change in the
 * save or in the controller on top empties the matching bucket and sends its lessons through
 * TryStart again. The buckets hold plain pointers into the database, so they are emptied whenever
 * its loaded state changes.
 */
#include "game/play/quests/tutorial/ftue_system.h"

#include "engine/scene/safely.h"
#include "engine/scene/world.h"
#include "game/city/city_systems.h"
#include "game/city/projects/project_monitoring_system.h"
#include "game/data/definitions/proto_database.h"
#include "game/input/input_system.h"
#include "game/play/quests/notice_order.h"
#include "game/play/quests/tutorial/ftue_controller.h"
#include "game/shell/local_player_info.h"
#include "game/shell/player_prefs.h"
#include "game/transactions/actions/cheat_progress.h"
#include "game/transactions/actions/complete_ftue.h"
#include "game/transactions/processor/detached.h"
#include "game/ui/context/ui_context.h"
#include "game/ui/screens/to_do_list.h"

namespace game {

static constexpr const char* kIdleMode = "Idle";

FTUESystem* FTUESystem::Instance() { return ModelRoot::Current() ? ModelRoot::Current()->FTUESystem : nullptr; }

FTUESystem::FTUESystem(const CityRoot& root) : Root(root) {
  const PlayerBlob& blob = root.LocalPlayerInfo->Blob;
  subscriptions_ += root.ProtoDB->IsLoaded().Changed.on(engine::safely([this] { retryEverything(); }));
  subscriptions_ += blob.CompletedFTUEs.CollectionModified.on(engine::safely([this](const auto& change) {
    using enum HashSetModification;
    // A change carries either a single id or a list of them; this visits whichever applies, with a
    // null id as an empty string.
    const auto each = [&](const auto& visit) {
      if (change.Modification == Add || change.Modification == Remove) return visit(change.SingleItem.value_or(""));
      for (const base::OptText& id : change.MultipleItems) visit(id.value_or(""));
    };
    if (change.Modification == Add || change.Modification == AddRange)
      return each([this](const std::string& id) { retryBucket(byParent_, id); });
    // A completed lesson is dropped without being filed, so no bucket holds it. When its id leaves
    // the set, the lesson itself has to be tried.
    each([this](const std::string& id) {
      if (const auto* lesson = Root.ProtoDB->GetDataByTypeAndId<ProtoFTUE>(id)) TryStart(*lesson);
    });
  }));
  subscriptions_ += blob.Flags.CollectionModified.on(engine::safely([this](const auto& change) {
    using enum DictionaryModification;
    // The new value is not looked at: if the flag is still 0, the check files the lesson under it
    // again.
    if (change.Modification == Set || change.Modification == Add) retryBucket(byFlag_, change.Key);
    if (change.Modification != AddRange && change.Modification != ReplaceRange) return;
    for (const auto& [flag, value] : change.MultipleItems) retryBucket(byFlag_, flag);
  }));
  // What changed is ignored here and in the next two handlers; every lesson that waits for a
  // project is checked again.
  subscriptions_ +=
      blob.ProjectScheduleProgress.CollectionModified.on(engine::safely([this](const auto&) { retryProjects(); }));
  subscriptions_ += blob.Cities.CollectionModified.on(engine::safely([this](const auto&) { retryProjects(); }));
  subscriptions_ += blob.DiscoveredIds.CollectionModified.on(engine::safely([this](const auto&) { retryProjects(); }));
  subscriptions_ += root.InputSystem->AnyClick.on(
      engine::safely([this](const engine::PointerEvent& finger) { completeLessonsAt(finger.position); }));
  subscriptions_ +=
      root.InnerToDoList->OnControllerChanged.on(engine::safely([this] { retryBucket(byState_, currentState()); }));
}

// The routine runs in the session and uses this object, so it must not outlive it.
FTUESystem::~FTUESystem() { idleRoutine_.stop(); }

// The name of a controller on top wins over idleness; with neither, the state is empty.
std::string FTUESystem::currentState() const {
  const GameController* top = Root.InnerToDoList->Controller();
  return top ? top->Name() : isIdle_ ? kIdleMode : "";
}

engine::Routine FTUESystem::followIdleness() {
  for (const engine::Wait turn = TurnOf(Notice::Lesson, Root);; co_yield engine::NextFrame{}) {
    // Idleness begins only if a lesson waits for it, but then lasts as long as the turn is ready.
    // The retry below empties the bucket, so without the first operand the state would be lost in
    // the next frame.
    isIdle_ = (isIdle_ || byState_.contains(kIdleMode)) && turn.ready();
    if (isIdle_) retryBucket(byState_, kIdleMode);
  }
}

// Returns true in every case, so that the check can file a lesson and answer "not now" in one
// expression. A lesson already in the bucket is not added twice.
bool FTUESystem::addToBucket(Bucket& bucket, const std::string& key, const ProtoFTUE& lesson) {
  auto& waiting = bucket[key];
  if (std::find(waiting.begin(), waiting.end(), &lesson) == waiting.end()) waiting.push_back(&lesson);
  return true;
}

// The order matters, as a lesson is filed under one condition at a time. If it lacks both its
// parent and its flag, it waits for the parent first, and is filed under the flag when the parent
// is done. A plain "return true" drops it from all buckets.
bool FTUESystem::CheckCriteriaAndBucket(const ProtoFTUE& lesson) {
  const PlayerBlob& blob = Root.LocalPlayerInfo->Blob;
  const IProtoDatabase& db = *Root.ProtoDB;
  if (lesson.startState == ProtoFTUEStartState::None || blob.CompletedFTUEs.Contains(lesson.id)) return true;
  // One completed lesson of a feature covers all others of that feature. Completed ids without a
  // record are passed over.
  if (lesson.feature != ProtoFTUEFeature::None) {
    for (const base::OptText& id : blob.CompletedFTUEs) {
      const auto* completed = id ? db.GetDataByTypeAndId<ProtoFTUE>(*id) : nullptr;
      if (completed && completed->feature == lesson.feature) return true;
    }
  }
  if (!lesson.spawnsFrom.empty() && !blob.CompletedFTUEs.Contains(lesson.spawnsFrom))
    return addToBucket(byParent_, lesson.spawnsFrom, lesson);
  if (!lesson.flag.empty() && blob.GetFlag(lesson.flag) < 1) return addToBucket(byFlag_, lesson.flag, lesson);
  if (const auto* book = db.GetDataByTypeAndId<ProtoProjectSchedule>(lesson.job)) {
    if (blob.ProjectScheduleProgress.Items().valueOr(book->id, 0) > 0) return true;  // the player already knows it
    if (!Root.ProjectMonitoringSystem->IsUnlocked(*book)) return addToBucket(byProject_, lesson.job, lesson);
  } else if (!lesson.job.empty()) {
    // An id that is neither a schedule nor a project waits here too, and is looked up again at
    // each retry.
    const auto* project = db.GetDataByTypeAndId<ProtoProject>(lesson.job);
    if (!project || !Root.ProjectMonitoringSystem->IsUnlocked(*project))
      return addToBucket(byProject_, lesson.job, lesson);
  }
  if (lesson.startState == ProtoFTUEStartState::Any) return false;
  const std::string startState = base::nameOf(lesson.startState);
  // In the right state this is false and the lesson may start; otherwise it is filed and the
  // result is true.
  return currentState() != startState && addToBucket(byState_, startState, lesson);
}

void FTUESystem::TryStart(const ProtoFTUE& lesson) {
  if (!CheckCriteriaAndBucket(lesson)) FTUEController::Show(*this, lesson);
}

bool FTUESystem::isUnlocked(const ProtoFTUE& lesson) const {
  const auto* book = Root.ProtoDB->GetDataByTypeAndId<ProtoProjectSchedule>(lesson.job);
  return (lesson.flag.empty() || Root.LocalPlayerInfo->Blob.GetFlag(lesson.flag) > 0) &&
         (!book || Root.ProjectMonitoringSystem->IsUnlocked(*book));
}

// A lesson is not needed for a button that the player has already found alone.
void FTUESystem::completeLessonsAt(const glm::vec2& finger) {
  const auto& hud = Root.UIContext->HUDRoot;
  const auto button = hud ? ButtonUnder(finger, *hud) : engine::Ref<engine::SceneObject>();
  if (!button || Root.OuterToDoList->Controller()) return;  // during a lesson, the touch belongs to it
  for (const ProtoFTUE& lesson : Root.ProtoDB->GetDataByType<ProtoFTUE>()) {
    if (Root.LocalPlayerInfo->Blob.CompletedFTUEs.Contains(lesson.id) || !isUnlocked(lesson)) continue;
    const bool explainsIt = std::ranges::any_of(lesson.actions, [&](const ProtoAction& action) {
      const engine::SceneObject* target =
          action.actionType == "ShowTooltip" ? engine::World::current().find(action.locator) : nullptr;
      // The locator may name a part of the button or something around it, so both directions
      // count.
      return target && (target->isBelow(*button) || button->isBelow(*target));
    });
    if (explainsIt) CommitDetached(Root.TransactionProcessor, std::make_shared<CompleteFTUE>(lesson.id));
  }
}

// Removed from the bucket first, as TryStart adds those that still have to wait again.
void FTUESystem::retryBucket(Bucket& bucket, const std::string& key) {
  const auto found = bucket.find(key);
  if (found == bucket.end()) return;
  const auto waiting = std::move(found->second);
  bucket.erase(found);
  for (const ProtoFTUE* lesson : waiting) TryStart(*lesson);
}

void FTUESystem::retryEverything() {
  for (Bucket* bucket : {&byState_, &byParent_, &byFlag_, &byProject_}) bucket->clear();  // their records may be gone
  // While the records are not loaded, the buckets stay empty; the same event fills them again
  // after loading.
  if (!Root.ProtoDB->IsLoaded().Value()) return;
  for (const ProtoFTUE& lesson : Root.ProtoDB->GetDataByType<ProtoFTUE>()) TryStart(lesson);
}

void FTUESystem::Begin() {
  // A second call must not leave two idle routines running.
  idleRoutine_.stop();
  idleRoutine_ = Root.Systems->Session.StartRoutine(followIdleness());
  retryEverything();
}

void FTUESystem::retryProjects() {
  // The keys are copied first, because each retry erases from the map and may insert into it,
  // which would break a loop over the map itself.
  std::vector<std::string> projects;
  for (const auto& [project, waiting] : byProject_) projects.push_back(project);
  for (const std::string& project : projects) retryBucket(byProject_, project);
}

void FTUESystem::ResetFTUE(const std::string& id) {
  CommitDetached(Root.TransactionProcessor, std::make_shared<CheatResetFTUEs>(id, false));
  OnFTUEReset.raise(id);
}

// A preference that was never set counts as enabled.
bool FTUESystem::IsFTUEDisabled() { return PlayerPrefsManager::FTUEDisabled.Value().value_or(false); }

void FTUESystem::SetFTUEDisabled(bool isDisabled) {
  if (isDisabled == IsFTUEDisabled()) return;
  PlayerPrefsManager::FTUEDisabled.Set(isDisabled);
  // The preference is stored even without a current system; only the skipping needs one.
  if (isDisabled && Instance()) Instance()->SkipActiveFTUE();
}

}  // namespace game
