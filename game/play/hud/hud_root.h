// The view model on the root of the HUD: population, build tools and buttons. The rules behind the tools are in
// game/city/planning/tool_box.h, and the screens that the buttons ask for in screen_requests.h.
#pragma once

#include <functional>
#include <glm/vec2.hpp>

#include "base/data/hold.h"
#include "base/tasks/life.h"
#include "engine/motion/curve.h"
#include "game/city/planning/build_mode_model.h"
#include "game/city/planning/tool_box.h"
#include "game/data/observable/observable.h"
#include "game/play/hud/tool_shake.h"
#include "game/ui/binding/view_model.h"
#include "game/ui/widgets/basic_slider.h"

namespace game {

struct CityRoot;
struct ScreenRequests;
class GameController;
class HoldRing;

class UIRootViewModel final : public ViewModelBase {
 public:
  using ZoneToolStatus = ToolBox::Status;

  static UIRootViewModel* Instance();

  // ---- build tools, see ToolBox ----
  ZoneToolStatus GetZoneStatus(ZoneType zone) const;
  int32_t ZoneCountRemaining(ZoneType zone) const;
  bool NotAtZoneLimit(ZoneType zone) const { return ZoneCountRemaining(zone) > 0; }
  float GetZonePercent(ZoneType zone) const;
  int32_t CakeCost(ZoneType zone) const;
  int32_t ZoneCountRemainingAll() const;
  bool NotAtZoneLimitAny() const { return ZoneCountRemainingAll() > 0; }
  int32_t NumBuildingsStored() const;
  bool HasStorageBuilding() const;
  void ForceLockZone(ZoneType zone, bool locked);
  void RefreshZoneProperties();
  void SelectTool(BuildModeType mode, ZoneType zone);  // opens the toolbox with it

  // ---- people ----
  int32_t GetPopulation() const;
  std::string PopulationString() const;
  float PopulationMilestoneRatio() const;
  int32_t GetNextTitleAt() const;  // its population; 0 after the last title
  int32_t GetNextTitleIn() const;  // people missing
  std::string GetNextTitleKey() const;
  bool MeetsPopultationThreshold() const;
  int32_t GetCityScore() const;
  float GetQuality() const { return 50; }  // for older templates
  void OnPopulationPressed();

  // ---- buttons ----
  void OnBuildPressed() { SelectTool(BuildModeType::NONE, ZoneType::EMPTY); }
  void OnBuildRoadsPressed() { SelectTool(BuildModeType::ROAD, ZoneType::ROAD); }
  void OnBuildErasePressed() { SelectTool(BuildModeType::ERASE, ZoneType::EMPTY); }
  void OnStorageButtonPressed();
  void OnStoreButtonPressed();
  void GoToStorePanel() {}  // for older templates
  void GoToCityPanel();     // closes the shop
  // What the buttons of the shop and the city do while the shop is open, which sets them.
  std::function<void()> OnGoToStorePanel, OnGoToCityPanel;
  void OnTeamButtonPressed();
  void OnSettingsPressed();
  void ExitGame();
  void ExitVisit();
  void OpenDebugMenu();

  // ---- a finger that rests on the board ----
  float GetHoldPercent() const;
  float GetHoldFill() const;
  float GetHoldAlpha() const;
  glm::vec2 GetHoldPosition() const;
  bool ShowHoldTool = true;

  // ---- the lower panel, and inspecting ----
  void ShowCityPanel();
  void ShowBuildPanel();
  Observable<int32_t> TaskAssistantHides;  // number of screens that hide the quest's card
  int32_t GetTaskAssistantHides() const { return TaskAssistantHides.Value(); }
  void HideTaskAssistant() { TaskAssistantHides.SetValue(TaskAssistantHides.Value() + 1); }
  void ShowTaskAssistant() { TaskAssistantHides.SetValue(TaskAssistantHides.Value() - 1); }
  std::string GetInspectState() const;
  engine::Ref<engine::SceneObject> inspectTargetTop,
      inspectTargetBottom;                             // the inspected object is placed between them
  engine::Ref<BasicSlider> tiltSlider;                 // the camera's tilt
  engine::Ref<engine::SceneObject> freeWithoutSlider;  // the room for bubbles that the slider would cover
  int32_t backplateIndex = 0;                          // of four pictures behind the panels
  // The room for bubbles beside the panels.
  engine::Ref<engine::SceneObject> freeAtHome, freeOnVisit;
  int32_t BackplateIndex() const { return backplateIndex % 4; }
  void SetBackplateIndex(int32_t index) { SetProperty(backplateIndex, index, "BackplateIndex"); }

  // ---- shaking tools ----
  engine::Curve toolShakePosX, toolShakePosY, toolShakeRotZ, toolShakeScale;  // over 0 to 1
  float toolShakeDuration = 0.6f;
  BuildToolShake GetBuildShake() const { return shake_ ? shake_->Now() : BuildToolShake(); }
  BuildToolShake GetToolShake(ZoneType zone) const { return shake_ ? shake_->Of(zone) : BuildToolShake(); }

  void onStarted() override;
  void onDestroyed() override;

 private:
  void request(base::Event<> ScreenRequests::*what) const;
  bool isMilestoneInSave() const;
  void cityChanged();
  void connectTiltSlider();
  void trackClick(const char* button) const;
  base::Task<> claimMilestone();
  void addParts();

  const CityRoot* root_ = nullptr;
  base::Subscriptions citySubscriptions_;
  engine::Ref<ToolShake> shake_;
  engine::Ref<HoldRing> ring_;
  base::Hold hiddenQuestCard_;
  bool isClaiming_ = false;
  base::Life life_;
};

}  // namespace game
