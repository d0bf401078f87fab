// Points at what the quest wants done next, and keeps the player's fingers to it meanwhile: hands at buttons, marks on
// tiles, and shown gestures. It works out anew what to show whenever somebody says that things have changed; at most
// once a frame it puts that on the screen.
//
//   if (QuestHints* hints = QuestHints::Instance()) hints->SetHints();
#pragma once

#include <set>
#include <unordered_map>

#include "engine/scene/object.h"
#include "game/data/records/quest.h"
#include "game/input/input_limits.h"
#include "game/shell/bindable.h"

namespace game {

struct ModelRoot;

class QuestHints final : public engine::Component {
 public:
  static QuestHints* Instance();

  engine::Ref<engine::SceneObject> hintPrefab;  // the hand at a button

  void SetHints();
  void ClearHints();
  void ForceAllowInput(bool on);  // nothing is restricted, and nothing shown

  // One hand more, for now: until the button says that it was pressed.
  void ForceHint(QuestHintType type, std::string target, float delay);
  void ProcessForcedHint(QuestHintType type, std::string_view source);
  void HintTool(ZoneType zone, float delay);  // of that kind of building; first the way to the tool box

  // While frozen, they stay with the quest of that moment.
  void FreezeHints();
  void ThawHints();

  // None: no limit. An empty one lets nothing pass.
  const std::optional<InputLimits::Roots>& EnabledUI() const { return enabledUI_; }
  const std::optional<TileSet>& EnabledTiles() const { return enabledTiles_; }
  bool IsQuestWaitingForGameboardInteraction() const;
  bool IsUnderWay(const ProtoQuest& quest) const;  // what it asks for is being built

  // The building in the player's hand: none, on its way, or at rest. Whoever lets him carry one answers.
  enum class Carried { Nothing, Moving, Resting };
  std::function<Carried()> CarriedBuilding;

  void onStarted() override;
  void onUpdate() override;
  void onDestroyed() override;

 private:
  using Object = engine::Ref<engine::SceneObject>;
  const ProtoQuest* quest() const;
  void compute();
  void limitToBoard();
  InputLimits::Roots board() const;
  std::optional<ZoneType> toolWanted() const;
  bool holdsTool() const;
  bool hintTiles();
  void hintButtons(QuestHintType type);
  void hintForced(QuestHintType type, engine::SceneObject* wayThere = nullptr);
  bool canBuyPage() const;
  void hintGestures();
  void reconcile();
  void publish();
  void place() const;
  engine::SceneObject* spawn(const std::string& prefabId);
  engine::Routine retry();
  engine::Routine forceLater(QuestHintType type, std::string target, float delay);

  const ModelRoot* root_ = nullptr;
  std::optional<InputLimits::Roots> enabledUI_{std::in_place};
  std::optional<TileSet> enabledTiles_{std::in_place};

  // What is wished, and what is there.
  std::vector<Object> wishedButtons_;
  std::unordered_map<int32_t, std::string> wishedTiles_;
  std::set<std::string> wishedGestures_;
  std::vector<std::pair<Object, Object>> hands_;  // the button, and the hand at it
  std::unordered_map<int32_t, Object> marks_;
  std::unordered_map<std::string, Object> gestures_;

  bool anyPlanned_ = false, allowInput_ = false, retries_ = false;
  std::optional<std::pair<QuestHintType, std::string>> forced_;
  engine::RoutineRef forcing_;
  int frozen_ = 0;
  const ProtoQuest* frozenQuest_ = nullptr;
};

}  // namespace game

AUTHORED(QuestHints, hintPrefab);
