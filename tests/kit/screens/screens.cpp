/*
 * Assembles the interface without starting the game. Types, asset folders and records come first,
 * then the model root and the screen systems that use them; the systems are enabled once the
 * canvas has its roots. The readers below look only at the topmost dialog.
 */
#include "tests/kit/screens/screens.h"

#include "base/io/files.h"
#include "engine/ui/label.h"
#include "engine/ui/theme.h"
#include "game/entry/entry_types.h"
#include "game/view/tween/tween.h"
#include "tests/kit/game_server/link.h"

namespace kit {

// Two folders up from the definitions: "content/a/b" gives "content".
Screens::Screens() : content(base::folderOf(base::folderOf(shippedDefinitions()))) {
  game::RegisterGameTypes();
  steps.emplace(*stage.app);
  for (const char* folder : {"built-in", "clips"}) stage.app->assets().addFolder(base::joinPath(content, folder));
  engine::Theme::use("ui/theme");
  texts.emplace(base::joinPath(content, "built-in"), base::joinPath(content, "text"));
  if (!db.LoadFile(shippedDefinitions())) throw base::BadFormat("The records cannot be read.");
  root.ProtoDB = &db;
  root.RealtimeTimeline = &realtime;
  root.BogTimeline = &bog;
  engine::SceneObject& host = engine::makeObject("Host");
  host.add<game::QTween>();
  systems.emplace(root, host, db);
  canvas = engine::copy(*engine::load<engine::SceneObject>("ui/screen")).find("Canvas");
  engine::copy(*engine::load<engine::SceneObject>("Interface/Roots"), canvas);
  systems->Enable();
  stage.frame();
}

engine::SceneObject* Screens::dialog() const {
  const auto children = systems->Context.DialogRoot->children();
  // The last child is on top. If it is already gone but still listed, the answer is null, not the
  // dialog beneath it.
  return children.empty() || children.back()->gone() ? nullptr : children.back();
}

std::string Screens::text(std::string_view path) const {
  const engine::SceneObject* part = dialog() ? dialog()->find(path) : nullptr;
  // A missing dialog, part or label also gives an empty text, so a test for "" cannot tell these
  // apart.
  return part && part->get<engine::Label>() ? part->get<engine::Label>()->text() : "";
}

}  // namespace kit
