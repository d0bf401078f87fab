/*
 * Runs the game offscreen for a few frames of fixed length and has the result written as a
 * picture. The function given to runGame sets up the world: it registers the game's types,
 * prepares fonts and texts, then loads a scene or copies a template. A piece of the interface is
 * put on the canvas of a screen; another template stands alone and gets a camera if there is none.
 */
#include "content/picture/game_picture.h"

#include <cmath>

#include "base/io/files.h"
#include "content/picture/stage.h"
#include "engine/app/game.h"
#include "engine/draw/camera.h"
#include "engine/draw/mesh_renderer.h"
#include "engine/scene/layers.h"
#include "engine/ui/rect.h"
#include "engine/ui/text/font.h"
#include "game/entry/entry_types.h"
#include "game/shell/texts.h"
#include "game/ui/binding/spawn_binders.h"
#include "game/view/tween/tween.h"
#include "sdk/tasks/logging/config.h"

namespace content {

using namespace engine;

namespace {

constexpr double kFrameSeconds = 1.0 / 60;

// Adds a camera that sees the whole template, if it has none.
void addCamera(const GamePictureOptions& picture) {
  if (Camera::main()) return;
  std::vector<glm::vec3> corners;
  for (const MeshRenderer* renderer : World::current().all<MeshRenderer>()) {
    const auto* filter = renderer->object().get<MeshFilter>();
    if (!filter || !filter->mesh()) continue;
    const Bounds& b = filter->mesh()->bounds();
    // The bits of i choose the corner: 5 takes low x, high y and low z. The corners go to world
    // space because each renderer has its own transform.
    for (int i = 0; i < 8; ++i) {
      corners.push_back(renderer->transform().toWorld(
          {i & 1 ? b.low.x : b.high.x, i & 2 ? b.low.y : b.high.y, i & 4 ? b.low.z : b.high.z}));
    }
  }
  // Without meshes, a cube of two units around the origin is framed instead.
  if (corners.empty()) corners = {glm::vec3(-1), glm::vec3(1)};
  Aim aim;
  aim.yaw = picture.yaw;
  aim.pitch = picture.pitch;
  aim.view = 25;
  // Yaw, pitch and view must be set by now, since see only works out focus and distance from them.
  aim.see(corners, static_cast<float>(picture.width) / static_cast<float>(picture.height));
  Camera& camera = makeObject("Camera").add<Camera>();
  camera.fieldOfView = aim.view;
  camera.background = {0.74f, 0.73f, 0.91f};
  camera.shadowDistance = aim.distance * 2;
  camera.farthest = aim.distance * 3 + 50;
  camera.transform().setEuler({aim.pitch, aim.yaw, 0});
  // Needs the rotation from the line before, because forward follows from it.
  camera.transform().setPosition(aim.focus - camera.transform().forward() * aim.distance);
}

// Without a player the lists are empty: shows some rows as their template has them.
void fillLists(SceneObject& screen) {
  constexpr int kRows = 3;
  const auto lists = screen.all<game::UILayoutViewModelBinder>();
  for (game::UILayoutViewModelBinder* list : lists) {
    // A list without a template for its rows is left empty.
    for (int row = 0; row < kRows && list->prefabToSpawn; ++row)
      copy(*list->prefabToSpawn, &list->object()).setLayers(Layer::Interface);
  }
}

}  // namespace

bool isTemplate(const GamePictureOptions& picture) {
  return base::fileExists(base::joinPath(picture.contentFolder, picture.name + ".json"));
}

void drawGame(const GamePictureOptions& picture) {
  sdk::Config::SetCurrent(sdk::Config::Load({"|enable|Warn|.*|console"}).Loaded);
  const base::TempFolder player;
  GameOptions options;
  options.size = {picture.width, picture.height};
  options.offscreen = true;
  options.frames = picture.frames + 1;  // the first one loads the scene
  options.step = kFrameSeconds;
  options.picture = picture.out;
  options.contentFolders = {picture.contentFolder, base::joinPath(base::folderOf(picture.contentFolder), "clips")};
  options.dataFolder = player.path();
  // Both live outside the function below, so they last until runGame returns and not just until
  // the world is set up.
  base::Subscription fontSubscription;
  std::optional<game::GameTexts> texts;
  runGame(options, [&](App& app) {
    game::RegisterGameTypes();
    fontSubscription = app.at(Phase::After).on(awaitDeviceFonts);
    texts.emplace(picture.contentFolder, base::joinPath(base::folderOf(picture.contentFolder), "text"));
    constexpr std::string_view kScenes = "scenes/";
    if (picture.name.rfind(kScenes, 0) == 0) {
      // The scene is loaded by its bare name: "scenes/Tallmast" becomes "Tallmast".
      app.scenes().load(picture.name.substr(kScenes.size()));
    } else {
      const Ref<SceneObject> original = load<SceneObject>(picture.name);
      if (!original) throw base::NotFound("\"" + picture.name + "\" is not a template");
      if (original->get<Rect>()) {  // a piece of the interface
        makeObject("Motion").add<game::QTween>();
        SceneObject& screen = copy(*load<SceneObject>("ui/screen"));
        screen.below<Camera>()->clear = View::Clear::Color;
        SceneObject& piece = copy(*original, screen.find("Canvas"));
        piece.setLayers(Layer::Interface);
        fillLists(piece);
      } else {
        copy(*original);
        // Comes after the copy, because the camera is fitted to the meshes that are in the world
        // by then.
        addCamera(picture);
      }
    }
  });
}

}  // namespace content
