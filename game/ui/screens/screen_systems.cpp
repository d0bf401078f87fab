#include "game/ui/screens/screen_systems.h"

#include "engine/device/input.h"
#include "game/input/input_system.h"
#include "game/input/locks.h"
#include "game/shell/model_root.h"
#include "game/ui/screens/show.h"

namespace game {

ScreenSystems::ScreenSystems(ModelRoot& root, engine::SceneObject& host, const IProtoDatabase& db)
    : Outer(host, BackButton),
      Inner(host, BackButton, &Outer),
      Scrim(host, db),
      LoadingScreen(host, db),
      Scenes(host, &LoadingScreen) {
  root.UIContext = &Context;
  root.BackButtonStack = &BackButton;
  root.OuterToDoList = &Outer;
  root.InnerToDoList = &Inner;
  root.DialogScrimSystem = &Scrim;
  root.SceneTransitionHelper = &Scenes;
  BackButton.InputDisablerHandler = &disabled_;
  BackButton.DefaultHandler = &leaveGame_;
  InputLimits& limits = InputSystem::Instance().Limits;
  limits.ScreenUI = [this]() -> const InputLimits::Roots* {
    if (const GameController* outer = Outer.Controller()) {
      if (const auto* roots = outer->EnabledUI()) return roots;
    }
    return Inner.Controller() ? Inner.Controller()->EnabledUI() : nullptr;
  };
  limits.Filter = [this](InputRole role, engine::SceneObject& object) {
    GameController* top = Outer.Controller() ? Outer.Controller() : Inner.Controller();
    return !top || top->FilterInput(role, object);
  };
}

ScreenSystems::~ScreenSystems() {
  InputLimits& limits = InputSystem::Instance().Limits;
  limits.ScreenUI = nullptr;
  limits.Filter = nullptr;
}

void ScreenSystems::Enable() {
  Outer.Enable();
  Inner.Enable();
}

void ScreenSystems::Update() {
  if (engine::input().wentDown(engine::Key::Back)) BackButton.OnBackButton();
}

bool ScreenSystems::Disabled::OnBackButton() { return InputDisablerSystem::IsDisabled(); }

bool ScreenSystems::LeaveGame::OnBackButton() {
  ShowExitGame();
  return true;
}

}  // namespace game
