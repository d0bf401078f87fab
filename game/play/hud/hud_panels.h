// The panels at the lower edge. One chain is shown at a time: a panel on top of its parent, and so on down to the edge.
// Templates may declare panels anywhere; they are moved here automatically.
//
//   HUDPanels::Show(pieces::kInspectPanel);   // an unknown id hides all panels
#pragma once

#include <unordered_map>

#include "game/play/hud/pieces.h"
#include "game/shell/bindable.h"
#include "game/view/tween/tween.h"

namespace game {

class HUDPanel;

class HUDPanels final : public engine::Component {
 public:
  static HUDPanels* Instance();
  static void Show(const std::string& id);

  Ease EaseInType = Ease::EaseOutQuad, EaseOutType = Ease::EaseInQuad;
  float InSpeed = 1800, OutSpeed = 2600;  // units a second

  void Register(HUDPanel& panel);
  HUDPanel* Find(const std::string& id) const;
  const std::string& GetTopId() const { return topId_; }
  bool Showing(const std::string& id) const;  // anywhere in the chain
  base::Event<> Changed;

  void onCreated() override;
  void onUpdate() override;

 private:
  friend class HUDPanel;
  std::vector<HUDPanel*> chain(HUDPanel* top) const;  // the panel and those below it, down to the edge
  float hideChain();                                  // returns how many seconds it takes
  void showChain(float delaySeconds);
  float bottom() const;

  std::unordered_map<std::string, engine::Ref<HUDPanel>> panels_;
  std::vector<engine::Ref<HUDPanel>> newPanels_;
  engine::Ref<HUDPanel> top_;
  std::string topId_, nextId_;
};

class HUDPanel final : public engine::Component {
 public:
  std::string id, parent;
  void onCreated() override;

 private:
  friend class HUDPanels;
  float bottom() const;
  float height() const;
  void setBottom(float y);
  enum class Way : uint8_t { In, Out };
  void slide(float to, float seconds, Ease ease, Way way, float delaySeconds = 0);
  void cleanUp();
  engine::Ref<engine::SceneObject> owner_;  // the object that declared it; the panel is removed with it
  Sequence slide_;
};

}  // namespace game

AUTHORED(HUDPanels, EaseInType, EaseOutType, InSpeed, OutSpeed);
AUTHORED(HUDPanel, id, parent);
