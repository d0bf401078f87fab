/*
 * Plays a set of glows over the shown board as one routine: after an optional wait, a timeline
 * releases them at their own delays. Roads and arms become road lights, while a building gets a
 * face that follows its roof and shows only while its spot on the screen is free. A new run first
 * ends the old one, and ending stops the routine, sends the faces away and restores the roads.
 */
#include "game/play/inspect/glow_lights.h"

#include "engine/scene/frame_time.h"
#include "engine/scene/world.h"
#include "game/data/schedule/timeline.h"
#include "game/play/inspect/building_bubble.h"
#include "game/play/markers/guitar_pick.h"
#include "game/shell/model_root.h"
#include "game/view/board/shown_board.h"
#include "game/view/buildings/roof_height.h"

namespace game {

void GlowLights::Begin(std::vector<Glow> lights, float waitSeconds) {
  End();
  if (root_.ShownBoard) lightsRoutine_ = root_.ShownBoard->root.start(showLights(std::move(lights), waitSeconds));
}

void GlowLights::End() {
  lightsRoutine_.stop();
  lightsRoutine_ = {};
  // The list is emptied before the faces leave, and a reference that is empty by now is skipped.
  for (const auto& face : std::exchange(faces_, {})) {
    if (face) face->Leave();
  }
  if (root_.ShownBoard) root_.ShownBoard->glow.RestoreAllRoads();
}

engine::Routine GlowLights::showLights(std::vector<Glow> lights, float waitSeconds) {
  if (waitSeconds > 0) {
    co_yield engine::Seconds{waitSeconds};
    co_yield engine::NextFrame{};
  }
  Timeline timeline;
  for (const Glow& glow : lights) timeline.Insert(glow.delaySeconds, [this, glow] { lightTile(glow); });
  while (timeline.HasEvents()) {
    timeline.Update(engine::frameSeconds());
    co_yield engine::NextFrame{};
  }
}

bool GlowLights::hasRoom(const GuitarPick& face) const {
  constexpr float kHalfFaceWidth = 32;
  // A FullScale of 1 gives a half of 32, so the square tested around the middle is 64 wide.
  const glm::vec2 middle(face.transform().position()), half(kHalfFaceWidth * face.FullScale());
  return overlayPlace_.IsFree(OverlayKind::Bubble, {middle - half, middle + half});
}

void GlowLights::lightTile(const Glow& glow) {
  RoadGlow& roads = root_.ShownBoard->glow;
  if (glow.kind == Glow::Kind::Road) return roads.SetRoadGlow(glow.at, glow.level);
  if (glow.kind == Glow::Kind::Arm)
    return roads.SpawnRoadGlowTerminator(glow.at, glow.towards, glow.isFromSource, glow.level);
  engine::SceneObject* roof = RoofAnchor(root_.ShownBoard->buildings.GetBuilding(glow.at));
  if (!roof) return;
  GuitarPick& face = GuitarPick::Spawn("InspectForPark");
  face.Owner = face.Follow = engine::Ref<engine::SceneObject>(roof);
  face.SetLayer(screen_);
  face.isVisible = [this, &face] { return hasRoom(face); };
  if (auto* viewModel = face.object().below<InspectBuildingViewModel>(engine::Search::All))
    viewModel->Initialize(*root_.Systems, glow.at);
  faces_.emplace_back(&face);
}

}  // namespace game
