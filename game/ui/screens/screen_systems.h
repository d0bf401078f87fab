// What the screens of a session are built on: their roots, the lists of waiting screens, the dark overlay and the back
// key.
#pragma once

#include "game/shell/root_entries.h"
#include "game/ui/context/ui_context.h"
#include "game/ui/screens/loading_transitions.h"
#include "game/ui/screens/scrim.h"
#include "game/ui/screens/to_do_list.h"

namespace game {

struct ModelRoot;
class UIDialogSpawnBinder;

class ScreenSystems {
 public:
  // Enters itself into `root`. `host` runs the routines and must outlive this.
  ScreenSystems(ModelRoot& root, engine::SceneObject& host, const IProtoDatabase& db);
  ~ScreenSystems();

  void Enable();  // call once the city is shown: waiting screens may open then
  void Update();  // each frame, last: the back key

  UIContext Context;
  BackButtonStack BackButton;
  ToDoList Outer, Inner;
  DialogScrimSystem Scrim;
  LoadingScreenSystem LoadingScreen;
  SceneTransitionHelper Scenes;

 private:
  void openFor(const UIDialogSpawnBinder& binder, const std::string& screen) const;
  base::Subscription screenSubscription_, addressSubscription_;
  struct InputDisabledHandler final : IBackButtonHandler {
    bool OnBackButton() override;
  } inputDisabledHandler_;
  struct CityBackHandler final : IBackButtonHandler {
    explicit CityBackHandler(const BackButtonStack& stack) : stack(stack) {}
    bool OnBackButton() override;
    const BackButtonStack& stack;
  } cityBackHandler_{BackButton};
  RootEntries entries_;
};

}  // namespace game
