/*
 * Starts the whole game on the stage and drives it frame by frame. The constructor sets what the
 * process shares, begin loads the first scene, and waitForCity steps until startup is complete and
 * remembers the model root. From then on `run` throws when that root changes. The dialog helpers
 * also wait through `run`, so each acts only on a widget that is there.
 */
#include "tests/kit/start/start.h"

#include "engine/draw/camera.h"
#include "engine/sound/audio_clip.h"
#include "engine/ui/label.h"
#include "engine/ui/theme.h"
#include "engine/ui/widgets/button.h"
#include "engine/ui/widgets/text_field.h"
#include "game/entry/entry_types.h"
#include "game/entry/game_component.h"
#include "game/social/compliance/consent.h"
#include "game/ui/context/ui_context.h"
#include "game/ui/screens/to_do_list.h"
#include "sdk/tasks/logging/config.h"
#include "tests/kit/game_server/link.h"
#include "tests/kit/wave.h"

namespace kit {

Start::Start(const base::LocalAddress& services) {
  const std::string content(base::folderOf(base::folderOf(shippedDefinitions())));
  // The player's folder is not renewed by end or begin, so files stored there are found at the
  // next start.
  locations = {player.path(), base::joinPath(content, "program"), base::joinPath(content, "packaged"), services};
  game::RegisterGameTypes();
  // Nobody listens, and unpacking all sounds would take most of the time of a start.
  const auto silence = [](const std::string&, std::string) -> std::unique_ptr<engine::Asset> {
    // Each sound becomes a tiny wave with a single zero sample per list, whatever the file holds.
    return std::make_unique<engine::AudioClip>(asWave({std::vector<float>(1), std::vector<float>(1)}));
  };
  for (const char* extension : {".ogg", ".song"}) engine::registerAssetFile(extension, silence);
  engine::setScreenSize({1080, 1920});
  sdk::Config::SetCurrent(std::make_shared<sdk::Config>());
}

// Members go in reverse order, which would delete the player's folder before the interface; this
// reset puts the interface first.
Start::~Start() { interface.reset(); }

void Start::end() {
  // The old root dies with the app, so it must be forgotten, or the next `run` would take the new
  // one for an unexpected restart.
  expectedRoot_ = nullptr;
  // It was built on the app that restart destroys, so it has to go first.
  interface.reset();
  stage.restart();
}

void Start::begin() {
  end();
  interface.emplace(*stage.app);
  game::GameLocations::Current() = locations;
  // Copied at each begin, so changing acceptedTerms later has no effect until the next one.
  game::AcceptsTermsUnasked() = acceptedTerms;
  stage.app->assets().addFolder(locations.program);
  engine::Theme::use("ui/theme");
  stage.app->scenes().load("Tallmast");
}

std::string Start::describeScreen() {
  const game::ModelRoot* root = game::ModelRoot::Current();
  if (!root) return "The game has not started.";
  // The outer list comes first: its screen is named even if the inner list has one, too.
  for (const game::ToDoList* list : {root->OuterToDoList, root->InnerToDoList}) {
    if (const game::GameController* screen = list ? list->Controller() : nullptr)
      return "The open screen is " + screen->Name() + ".";
  }
  return "No screen is open.";
}

game::ModelRoot& Start::play() {
  begin();
  return waitForCity();
}

game::ModelRoot& Start::waitForCity() {
  // After begin or expectRestart no root is expected, so `run` accepts a new one while this waits.
  run([] {
    const game::GameComponent* game = game::GameComponent::Instance();
    return game && game->DLCStartupComplete.Value();
  });
  sdk::Config::SetCurrent(std::make_shared<sdk::Config>());
  game::ModelRoot& root = game::ModelRoot::Instance();
  expectedRoot_ = &root;
  return root;
}

// Looks only in the topmost dialog. No game, no dialog, an unknown path and an inactive object all
// give null, so the callers keep waiting in each case.
static engine::SceneObject* findInDialog(std::string_view path) {
  const game::ModelRoot* root = game::ModelRoot::Current();
  const auto dialogs = root ? root->UIContext->DialogRoot->children() : std::span<engine::SceneObject* const>();
  engine::SceneObject* found = dialogs.empty() ? nullptr : dialogs.back()->find(path);
  return found && found->active() ? found : nullptr;
}

engine::SceneObject& Start::awaitWidget(std::string_view path, Place place) {
  run([&] { return findInDialog(path) != nullptr; }, place);
  // No frame runs between the last check and this second search, so it finds the object again.
  return *findInDialog(path);
}

void Start::awaitWords(std::string_view words, Place place) {
  run(
      [&] {
        const engine::SceneObject* body = findInDialog("Body");
        return body && body->need<engine::Label>().text().find(words) != std::string::npos;
      },
      place);
}

void Start::press(std::string_view button, Place place) {
  engine::PointerEvent tap;
  // Calls the button's handler directly, so whatever might cover the button on the screen does not
  // matter.
  awaitWidget(button, place).need<engine::Button>().OnPointerClicked(tap);
}

void Start::fillIn(std::string_view field, const std::string& text, Place place) {
  awaitWidget(field, place).need<engine::TextField>().setText(text);
}

}  // namespace kit
