// Stubs for code shared with the publisher's other games, for features that this game does not have: they report and do
// nothing.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "base/data/event.h"
#include "engine/scene/component.h"
#include "engine/scene/component_type.h"
#include "game/play/quests/tutorial/ftue_system.h"
#include "game/shell/bindable.h"

namespace game {

struct GameNotifications {
  // Unlike the empty methods below, the one that raises this event does reach its subscribers.
  // Being an inline static, it is one event for the whole program.
  static inline base::Event<> TranstionToRoomFromGame;  // the misspelling is part of the shared name
  static void RaiseTransitionToRoomFromGame() { TranstionToRoomFromGame.raise(); }
  static void RaisePowerupBar() {}
  static void RaisePowerupHide() {}
  static void RaiseBannerFullyDone() {}
  static void RaisePlayLevelEvent() {}
};

struct RewardsManager {
  enum class BoxType { NONE };
};

// `Single` has one shared instance; `Absent` returns null, for objects that this game never creates.
template <class T>
struct Single {
  // The object is made on the first call and lives until the program ends. Each `T` has its own,
  // and `T` must be constructible without arguments.
  static T* Instance() {
    static T one;
    return &one;
  }
};
template <class T>
struct Absent {
  // Callers must test for null before they use instance members. Static members of the derived
  // types work without an object.
  static T* Instance() { return nullptr; }
  static T* GetInstance() { return nullptr; }
};

struct AskForHelpManager : Absent<AskForHelpManager> {
  bool IsHelpingFriend() const { return false; }
};
struct CollectionsManager : Absent<CollectionsManager> {
  RewardsManager::BoxType GetSavedBoxForLevel() const { return RewardsManager::BoxType::NONE; }
};
// A component as well as an absent manager: templates may contain it, yet `Instance` does not lead
// to such an object and stays null.
struct EoCCManager final : engine::Component, Absent<EoCCManager> {
  std::vector<std::string> MusicIDs;
  bool InEoCCRegion() const { return false; }
};
// Counts are not stored: after adding 3 to a name, `GetCount` still returns 0 for it.
struct GameAchievementManager : Single<GameAchievementManager> {
  void Add(std::string_view, int32_t) {}
  void Remove(std::string_view, int32_t) {}
  int32_t GetCount(std::string_view) const { return 0; }
};
struct GameHardwareManager : Single<GameHardwareManager> {
  void DismissUI() {}
  void DisableBackButton() {}
  void RevertBackButtonToItsPrevState() {}
};
// No file is written, so the existence check stays false even after a call to create one.
struct GameStateManager {
  static void CreateStartUpFile(std::string_view) {}
  static bool DoesStartupFileExist() { return false; }
};
struct JXQuestManager final : engine::Component, Absent<JXQuestManager> {
  // Asks this game's own tutorial system, so the answer is not fixed like those of the stubs
  // around it. It is static and thus works although there is no instance.
  static bool IsFTUEDisabled() { return FTUESystem::IsFTUEDisabled(); }
  bool PendingQuest(std::string_view) const { return false; }
  void ClearFTUE() {}
};
// There is a real shared object here, so `Counters` keeps what callers write to it for as long as
// the program runs.
struct LeaguesManager : Single<LeaguesManager> {
  int32_t Counters[3] = {};
  bool IsPowerupAvailable(int32_t) const { return false; }
};
struct LegendsManager : Absent<LegendsManager> {
  // As a compile-time constant it can be used without an instance, which matters because
  // `Instance` returns null.
  static constexpr int32_t SugarBagsCount = 0;
  bool UserTriggered = false;
  int32_t BonanzaReduceColorCount = 0;
  static bool UsingLegends() { return false; }
  bool CanPerformLegendSpecial() const { return false; }
  bool AreLegendItemsCollectable() const { return false; }
  bool CanSpawnCollectItems() const { return false; }
  bool IsMeterFull() const { return false; }
  void SetMeterGoalCount(int32_t) {}
  void IncrementLegendMeter() {}
};
struct LevelLoadToaster final : engine::Component, Absent<LevelLoadToaster> {
  engine::Ref<engine::SceneObject> Objects[4];
  void PlayEarlyExit() {}
  void Setup() {}
};
struct MapRegionManager final : engine::Component, Absent<MapRegionManager> {
  // Can be asked through the class alone, whereas `IsLevelSelectActive` needs an object.
  static bool InEventRegion() { return false; }
  bool IsLevelSelectActive() const { return false; }
};
struct MiniEventManager : Absent<MiniEventManager> {
  static constexpr bool Active = false;
  bool IsPumpkinBomb() const { return false; }
  bool ShouldIncreaseScore() const { return false; }
  int32_t GetActiveMultiplier() const { return 0; }
  std::vector<std::string> GetBombSettings() const { return {}; }
  void CheckForActiveEvent() {}
};
struct NeighborBoostManager : Absent<NeighborBoostManager> {
  // Empty, because it only gives `PendingBoost` a type to point to. That method returns null, so
  // no caller gets to see a boost.
  struct BoostInfo {};
  const BoostInfo* PendingBoost() const { return nullptr; }
  void ConsumeBoost() {}
};
struct PlayerAssistanceManager {
  static constexpr float LAPSED_PLAYER_CPU_VALUE = 0, LEVEL_ATTEMPTS_PLAYER_CPU_VALUE = 0;
  static bool IsPlayerAidEnabled() { return false; }
  static bool LevelAttemptsPlayerAid() { return false; }
};
struct TuningManager : Absent<TuningManager> {
  static constexpr bool DynamicTuningEnabled = false;
  static bool TargetedAssistanceApplied() { return false; }
  int32_t GetDynamicTuningValue(std::string_view) const { return 0; }
};
struct UnifiedEventManager : Single<UnifiedEventManager> {
  const void* GetEvent() const { return nullptr; }
  bool InEventRegion() const { return false; }
};
struct UnifiedEventHelper : Single<UnifiedEventHelper> {
  // Null even though `UnifiedEventManager::Instance()` returns an object. Code that goes through
  // this helper must therefore test the pointer first.
  UnifiedEventManager* ActiveEventManager = nullptr;
};
struct UnifiedGatheringEvent {
  // Callers name these values when they raise events or add bonuses, so the names must stay even
  // though the methods ignore them.
  enum class GatherType { None, Seeker, MagicBeam, Bubble };
  static void RaiseGatheringEvent(int32_t, GatherType) {}
  void IncrementBonus(GatherType) {}
  void SetHeroModeActive(bool) {}
};

// Tuning values of a running game.
struct JXQRuntime {
  static int32_t GetOrDefault(std::string_view, int32_t) { return 0; }
  // The list is empty for every key, so loops over it do not run, but code that takes a first
  // element must check the size.
  template <class T>
  static std::vector<T> GetList(std::string_view) {
    return {};
  }
};

}  // namespace game

// These lines stand outside the namespace, between its two blocks. The field named here must match
// the member of the class, so rename both together.
AUTHORED(EoCCManager, MusicIDs);
AUTHORED(JXQuestManager);
AUTHORED(LevelLoadToaster);
AUTHORED(MapRegionManager);

namespace game {

// Registers the components that the other games' templates use.
inline void RegisterOtherGames() {
  engine::registerComponent<EoCCManager>();
  engine::registerComponent<JXQuestManager>();
  engine::registerComponent<LevelLoadToaster>();
  engine::registerComponent<MapRegionManager>();
}

// Has no state to release, so `Dispose` may be called at any time and more than once.
struct NetStatus {
  void Dispose() {}
};

}  // namespace game
