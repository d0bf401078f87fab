// Highlights the next step of the quest and restricts input to it: hands at buttons, marks on tiles, and gestures. It
// is recalculated whenever something changes, but updates the screen at most once per frame.
//
//   if (QuestHints* hints = QuestHints::Instance()) hints->SetHints();
#pragma once

#include "game/city/board/tile_getter.h"
#include "game/data/records/quest.h"
#include "game/input/input_limits.h"
#include "game/play/quests/shown_hints.h"
#include "game/shell/bindable.h"

namespace game {

struct CityRoot;

class QuestHints final : public engine::Component {
 public:
  static QuestHints* Instance();

  engine::Ref<engine::SceneObject> hintPrefab;  // the hand at a button

  void SetHints();
  void ClearHints();
  void ForceAllowInput(bool isAllowed);  // removes all restrictions and hints

  // Shows an additional hand until ProcessForcedHint reports the press.
  void ForceHint(QuestHintType type, std::string target, float delaySeconds);
  void ProcessForcedHint(QuestHintType type, std::string_view source);
  void HintTool(ZoneType zone, float delaySeconds);  // at the tool for that kind, after the way to the toolbox

  // While frozen, the hints stay with the quest of that moment.
  void FreezeHints();
  void ThawHints();

  // Null means no limit; an empty set blocks everything.
  const std::optional<InputLimits::Roots>& EnabledUI() const { return enabledUI_; }
  const std::optional<TileSet>& EnabledTiles() const;  // kept by the plan, which also limits tools
  base::Event<> LimitChanged;                          // EnabledUI has become null, or is no longer null
  bool IsQuestWaitingForGameboardInteraction() const;
  bool IsUnderWay(const ProtoQuest& quest) const;  // enough for its goal is planned or under construction

  // Whether the player holds a building; set by `PlayerCity`.
  enum class Carried { Nothing, Moving, Resting };
  std::function<Carried()> CarriedBuilding;

  void onStarted() override;
  void onUpdate() override;
  void onDestroyed() override;

 private:
  const ProtoQuest* quest() const;
  void chooseHints();
  void holdBackHints();
  void limitToBoard();
  InputLimits::Roots board() const;
  std::optional<ZoneType> wantedTool() const;
  bool holdsWantedTool() const;
  bool hintTiles();
  void hintButtons(QuestHintType type);
  void addForcedHint(QuestHintType type, engine::SceneObject* wayThere = nullptr);
  bool canBuyPage() const;
  bool isCarriedBuildingPlaced() const { return CarriedBuilding && CarriedBuilding() == Carried::Resting; }
  void hintGestures();
  void reportLimit();
  engine::Routine retryNextFrame();
  engine::Routine forceLater(QuestHintType type, std::string target, float delaySeconds);

  const CityRoot* root_ = nullptr;
  std::optional<InputLimits::Roots> enabledUI_{std::in_place};

  WantedHints wanted_;
  ShownHints shown_;
  bool hasPlannedTiles_ = false, isAllInputAllowed_ = false, isRetrying_ = false, isLimited_ = true;
  std::optional<std::pair<QuestHintType, std::string>> forcedHint_;
  engine::RoutineRef forcedHintRoutine_;
  int freezeCount_ = 0;
  const ProtoQuest* frozenQuest_ = nullptr;
};

}  // namespace game

AUTHORED(QuestHints, hintPrefab);
