/*
 * Builds the screen systems of a session, enters them into the `ModelRoot` and connects them to
 * input. Requests from spawn binders and web addresses that fail to open become screens here. The
 * limits on input follow the current screen, with the outer list asked before the inner one.
 * `Update` runs each frame and passes keys on to the back button stack or to the bright button of
 * the dialog in front. In the city, the back key closes a tooltip or whatever listeners can close,
 * and otherwise offers to leave the game.
 */
#include "game/ui/screens/screen_systems.h"

#include "engine/device/browser.h"
#include "engine/device/input.h"
#include "engine/draw/camera.h"
#include "engine/scene/safely.h"
#include "engine/ui/canvas.h"
#include "engine/ui/card.h"
#include "engine/ui/text/markup.h"
#include "engine/ui/widgets/button.h"
#include "engine/ui/widgets/text_field.h"
#include "game/input/input_module.h"
#include "game/input/input_system.h"
#include "game/input/locks.h"
#include "game/shell/model_root.h"
#include "game/ui/binding/spawn_binders.h"
#include "game/ui/context/ui_context.h"
#include "game/ui/screens/back_button.h"
#include "game/ui/screens/screen.h"
#include "game/ui/screens/simple_dialog.h"
#include "game/ui/widgets/tooltip.h"

namespace game {

// Some members take others in their constructors, so their order in the class matters:
// `BackButton` comes before both lists, `Outer` before `Inner`, and `LoadingScreen` before
// `Scenes`.
ScreenSystems::ScreenSystems(ModelRoot& root, engine::SceneObject& host, const IProtoDatabase& db)
    : Outer(host, BackButton),
      Inner(host, BackButton, &Outer),
      Scrim(host, db),
      LoadingScreen(host, db),
      Scenes(host, &LoadingScreen) {
  // `entries_` is declared last and so is destroyed first, while the systems it refers to still
  // exist.
  entries_.Add(root.UIContext, &Context);
  entries_.Add(root.BackButtonStack, &BackButton);
  entries_.Add(root.OuterToDoList, &Outer);
  entries_.Add(root.InnerToDoList, &Inner);
  entries_.Add(root.DialogScrimSystem, &Scrim);
  entries_.Add(root.SceneTransitionHelper, &Scenes);
  BackButton.InputDisablerHandler = &inputDisabledHandler_;
  BackButton.DefaultHandler = &cityBackHandler_;
  screenSubscription_ = UIDialogSpawnBinder::ScreenRequested().on(
      engine::safely([this](const auto& binder, const std::string& screen) { openFor(binder, screen); }));
  // The address is escaped, since characters in it could otherwise be read as markup in the body
  // text.
  addressSubscription_ = engine::addressFailed().on(engine::safely([](const std::string& address) {
    ShowDialog({.TextBundle = "Dialogs",
                .TitleKey = "Browser_Error_Title",
                .BodyKey = "Browser_Error_Text",
                .BodyTextReplacements = {{"address", base::Any(engine::escapeMarkup(address))}},
                .Buttons = {{"Dialogs", "Okay"}},
                .BackButton = 0,
                .Priority = GameController::SUPERMAX + 2});  // also in front of a suspended player's dialog
  }));
  InputLimits& limits = InputSystem::Instance().Limits;
  // An outer screen that names no roots leaves the choice to the inner one. `Filter` below
  // differs: if there is an outer screen, it alone decides.
  limits.ScreenUI = [this]() -> const InputLimits::Roots* {
    if (const GameController* outer = Outer.Controller()) {
      if (const auto* roots = outer->EnabledUI()) return roots;
    }
    return Inner.Controller() ? Inner.Controller()->EnabledUI() : nullptr;
  };
  limits.Filter = [this](InputRole role, engine::SceneObject& object) {
    GameController* top = Outer.Controller() ? Outer.Controller() : Inner.Controller();
    // With no screen in either list, the filter lets all input pass.
    return !top || top->FilterInput(role, object);
  };
}

ScreenSystems::~ScreenSystems() {
  InputLimits& limits = InputSystem::Instance().Limits;
  // Both functions have captured `this`, so they must not stay in the input system after it is
  // gone.
  limits.ScreenUI = nullptr;
  limits.Filter = nullptr;
}

// Opens the screen above the one that asks for it.
void ScreenSystems::openFor(const UIDialogSpawnBinder& binder, const std::string& screen) const {
  if (binder.OnlyOpenOneAtATime && Inner.Contains(screen)) return;
  const GameController* top = Inner.Controller();
  // One step above the screen on top, so that the new one interrupts it: over a priority of 20 it
  // gets 21. If the asking dialog closes itself, its successor gets the usual `MID`.
  const int32_t priority = top && !binder.closeDialog ? top->GetPriority() + 1 : GameController::MID;
  if (binder.closeDialog) DialogBase::Close(binder.object());
  ShowScreen<ScreenModel>({.id = screen, .priority = priority});
}

void ScreenSystems::Enable() {
  Outer.Enable();
  Inner.Enable();
}

static bool isPrimary(const engine::SceneObject& object) {
  const auto* card = object.get<engine::Card>();
  return card && *card->style == "primary";
}

static void findPrimaryButtons(engine::SceneObject& object, std::vector<engine::SceneObject*>& found) {
  if (!object.active()) return;
  // A button counts as bright through its own card or through that of its first child.
  const bool isBright = isPrimary(object) || (!object.children().empty() && isPrimary(*object.children()[0]));
  if (isBright && object.get<engine::Button>()) found.push_back(&object);
  for (engine::SceneObject* child : object.children()) findPrimaryButtons(*child, found);
}

// With a keyboard, Enter or the space key presses the one bright button of the dialog on top. If it has several, the
// keys do nothing.
static void pressPrimaryButton() {
  engine::SceneObject* dialogs = UIContext::Instance().DialogRoot.get();
  std::vector<engine::SceneObject*> found;
  // The last child of the root is taken as the dialog in front; those behind it are not searched.
  if (dialogs && !dialogs->children().empty()) findPrimaryButtons(*dialogs->children().back(), found);
  if (found.size() != 1 || !InputSystem::Instance().CheckEnabledUI(found[0])) return;
  engine::PointerEvent event;
  if (const engine::Camera* camera = engine::cameraOf(*found[0]))
    event.position = event.pressPosition = camera->worldToScreen(found[0]->transform().position());
  std::vector<engine::Hit> hits;
  engine::EventSystem::current().findHits(event.position, hits);
  if (hits.empty() || hits[0].object != found[0]) return;  // it is still moving, or covered
  engine::eachWithRole<engine::IClickHandler>(*found[0],
                                              [&](engine::IClickHandler& role) { role.OnPointerClicked(event); });
}

void ScreenSystems::Update() {
  if (engine::input().wentDown(engine::Key::Back)) BackButton.OnBackButton();
  // While the player types into a text field, Enter and space belong to the text. The back key
  // above doesn't depend on this.
  const bool takesKeys = InputSystem::Instance().TakesTouches() && !engine::wantsKeyboard();
  const bool isSpace = engine::input().wentDown(engine::Key::Space) && !InputModule::PinsWithSpace;
  if (takesKeys && (isSpace || engine::input().wentDown(engine::Key::Enter))) pressPrimaryButton();
}

// True means that the key press is used up, so the back key does nothing more while input is
// disabled.
bool ScreenSystems::InputDisabledHandler::OnBackButton() { return InputDisablerSystem::IsDisabled(); }

bool ScreenSystems::CityBackHandler::OnBackButton() {
  if (Tooltip::Shown() && Tooltip::Shown()->active()) {  // closes first
    Tooltip::Hide();
    return true;
  }
  bool hasClosed = false;
  // Listeners set `hasClosed` if they had something to close. Only if it stays false does the key
  // offer to leave the game.
  stack.PressedInCity.raise(hasClosed);
  if (!hasClosed) ShowExitGame();
  return true;
}

}  // namespace game
