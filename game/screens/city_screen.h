// Lies over the player's city: which quest is next, and the tools to build with. Whoever watches the board
// tells it what the finger does there.
#pragma once

#include "engine/scene/component.h"
#include "game/city/tools/build_tool.h"
#include "game/city/tools/held_building.h"
#include "game/shell/texts.h"

namespace game {

class GameController;
struct ModelRoot;
struct ProtoQuest;

class CityScreen final : public engine::Component {
 public:
  // Both outlive this.
  void Show(ModelRoot& root, const GameTexts& texts);

  // ---- buttons ----
  void OpenTools();
  void CloseTools();
  void Apply();

  // ---- the finger on the board ----
  void Tap(TileCoordinates tile);
  bool BeginDrag(TileCoordinates tile);  // false: the camera may have it
  void Drag(TileCoordinates tile);
  void EndDrag();
  bool Lift(TileCoordinates tile);  // after a long press; false when nothing stands there that can be lifted
  const HeldBuilding* Held() const { return held_ ? &*held_ : nullptr; }
  base::Event<> HeldChanged;  // lifted, moved or put down

  void onUpdate() override;
  void onDestroyed() override;

 private:
  class Planning;
  void take(BuildModeType mode, ZoneType zone, const char* name);
  void say(const std::string& text);
  void write(const char* label, const std::string& text);
  void showTools();
  void showQuest();
  void showPlan();

  ModelRoot* root_ = nullptr;
  const GameTexts* texts_ = nullptr;
  std::optional<BuildTool> tool_;
  std::shared_ptr<GameController> planning_;  // while the tools are open
  std::optional<HeldBuilding> held_;
  base::Subscriptions following_;
  std::string taken_;
  const ProtoQuest* quest_ = nullptr;
  double toastEnds_ = 0;
};

void registerScreens();

}  // namespace game

template <>
struct base::Fields<game::CityScreen> {
  using S = game::CityScreen;
  static constexpr Entry list[] = {call<&S::OpenTools>("OpenTools"), call<&S::CloseTools>("CloseTools"),
                                   call<&S::Apply>("Apply")};
};
