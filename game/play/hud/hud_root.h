// What the player has of his city: who lives there, how he is doing, which buildings he may still put up. It stands on
// the root of the interface. Its buttons ask for screens that stand above it: those listen to the events.
#pragma once

#include <glm/vec2.hpp>
#include <glm/vec3.hpp>

#include "base/tasks/life.h"
#include "engine/motion/curve.h"
#include "game/city/planning/build_mode_model.h"
#include "game/data/observable/observable.h"
#include "game/data/records/zones.h"
#include "game/ui/binding/view_model.h"
#include "game/ui/widgets/basic_slider.h"

namespace game {

struct ModelRoot;
struct Twins;
class GameController;

// How far a button is out of its place.
struct BuildToolShake {
  glm::vec3 offset{0};
  float zRot = 0, scale = 1;
  friend bool operator==(const BuildToolShake&, const BuildToolShake&) = default;
};

class UIRootViewModel final : public ViewModelBase {
 public:
  enum class ZoneToolStatus : int32_t { Locked, Active, New, Max };

  static UIRootViewModel* Instance();

  // ---- buildings ----
  ZoneToolStatus GetZoneStatus(ZoneType zone) const;
  int32_t ZoneCountRemaining(ZoneType zone) const;
  bool NotAtZoneLimit(ZoneType zone) const;
  float GetZonePercent(ZoneType zone) const;
  int32_t CakeCost(ZoneType zone) const;
  int32_t ZoneCountRemainingAll() const;
  bool NotAtZoneLimitAny() const { return ZoneCountRemainingAll() > 0; }
  int32_t NumBuildingsStored() const;
  bool HasStorageBuilding() const;
  std::function<base::OptText()> HeldFromStore;  // what is in the player's hand, but in no city yet
  // Screens force a tool shut (true) or new (false), until it is chosen.
  void ForceLockZone(ZoneType zone, bool locked);
  void RefreshZoneProperties();  // the player may build more, or something else
  base::Event<> ZonesChanged;
  void TakeTool(BuildModeType mode, ZoneType zone);

  // ---- people ----
  int32_t GetPopulation() const;
  std::string PopulationString() const;
  float PopulationMilestoneRatio() const;
  bool MeetsPopultationThreshold() const;
  bool GiftInvites() const;  // once the purse has room for it
  int32_t GetCityScore() const;
  float GetQuality() const { return 50; }  // older templates show it
  void OnPopulationPressed();

  // ---- buttons ----
  void OnBuildPressed();  // the tool box
  void OnBuildRoadsPressed() { TakeTool(BuildModeType::ROAD, ZoneType::ROAD); }
  void OnBuildErasePressed() { TakeTool(BuildModeType::ERASE, ZoneType::EMPTY); }
  void OnStorageButtonPressed();
  bool TakeStorage();           // he wants to see the store, and may
  void OnStoreButtonPressed();  // the shop: to it, and back to the city
  void GoToStorePanel();
  void GoToCityPanel();
  std::function<void()> OnGoToStorePanel, OnGoToCityPanel;  // while the shop is open
  void OnTeamButtonPressed() { TeamAsked.raise(); }
  void OnSettingsPressed();
  void ExitGame();
  void ExitVisit() { VisitExit.raise(); }
  void OpenDebugMenu() { DebugAsked.raise(); }
  base::Event<> BuildAsked, MergeAsked, StoreAsked, TeamAsked, VisitExit, DebugAsked, MilestoneReached;
  void OnMergePressed();                 // which two? The cheapest
  base::Event<const Twins*> TwinsAsked;  // how are these merged? None: there are no two yet
  base::Event<> ReadyBookAsked;          // the one whose page can be paid for
  base::Event<> TeamPlayAsked;           // the games of the neighbours
  Observable<bool> GameWaitsAtNeighbours;
  void SetBlockStorage(bool blocked);  // the quest wants something else first
  bool BlocksStorage() const { return storageBlocked_; }

  // ---- a finger that rests on the board ----
  void ShowHold(float percent, glm::vec2 screenPoint);
  float GetHoldPercent() const { return ShowHoldTool ? hold_ : 0; }
  float GetHoldFill() const;
  float GetHoldAlpha() const;
  glm::vec2 GetHoldPosition() const { return holdPlace_; }
  bool ShowHoldTool = true;

  // ---- the panel below, and who is on the way ----
  void ShowCityPanel();
  void ShowBuildPanel();
  Observable<int32_t> TaskAssistantHides;  // screens in whose way the quest's card would be
  int32_t GetTaskAssistantHides() const { return TaskAssistantHides.Value(); }
  float GetTaskAssistantAlpha() const { return TaskAssistantHides.Value() > 0 ? 0 : 1; }
  void HideTaskAssistant() { TaskAssistantHides.SetValue(TaskAssistantHides.Value() + 1); }
  void ShowTaskAssistant() { TaskAssistantHides.SetValue(TaskAssistantHides.Value() - 1); }
  std::string GetInspectState() const;
  engine::Ref<engine::SceneObject> inspectTargetTop,
      inspectTargetBottom;              // what the player looks at stands between them
  engine::Ref<BasicSlider> tiltSlider;  // how flat he looks at the city
  int32_t backplateIndex = 0;           // of four pictures behind the panels
  int32_t BackplateIndex() const { return backplateIndex % 4; }
  void SetBackplateIndex(int32_t index) { SetProperty(backplateIndex, index, "BackplateIndex"); }

  // ---- tools that remind of themselves ----
  engine::Curve toolShakePosX, toolShakePosY, toolShakeRotZ, toolShakeScale;  // over 0 to 1
  float toolShakeDuration = 0.6f;
  BuildToolShake GetBuildShake() const { return shake_; }
  BuildToolShake GetToolShake(ZoneType zone) const { return zone == shaken_ ? shake_ : BuildToolShake(); }

  void onStarted() override;
  void onDestroyed() override;

 private:
  void askToBuild();
  bool hasBookedMilestone() const;
  void cityChanged();
  void countClick(const char* what) const;
  base::Task<> advancePopulation();
  void updateChecker();
  engine::Routine remind();
  void shakeEmptiest();
  engine::Routine shakeOnce(ZoneType zone);

  const ModelRoot* root_ = nullptr;
  base::Subscriptions ofCity_;
  std::unordered_map<ZoneType, bool> forced_;
  bool busy_ = false, storageBlocked_ = false;
  float hold_ = 0;
  glm::vec2 holdPlace_{0};
  BuildToolShake shake_;
  ZoneType shaken_ = ZoneType::EMPTY;  // of which the fewest stand
  double lastTouch_ = 0, lastShake_ = -1e9;
  engine::RoutineRef checker_;
  base::Life life_;
};

}  // namespace game
