/*
 * Picks a sound and a movement for a touch by what lies under the finger. ShowTouchEffect deals
 * with signs and buildings and hands roads, empty tiles and tiles without an object to
 * ShowGroundEffect. That function prefers a swaying object near the finger, and only if there is
 * none does it cast a ray at the landscape to choose between land, water and sky. Both use
 * touchedSway, without a distance limit for the ground and with the wall as the limit for a
 * building. No state is kept here between touches.
 */
#include "game/play/board/touch_effect.h"

#include <cmath>
#include <glm/geometric.hpp>
#include <limits>

#include "engine/draw/camera.h"
#include "engine/draw/mesh_renderer.h"
#include "engine/scene/assets.h"
#include "engine/scene/world.h"
#include "game/data/records/building.h"
#include "game/data/records/city.h"
#include "game/shell/sound.h"
#include "game/view/animation/faces_eye.h"
#include "game/view/animation/sway.h"
#include "game/view/board/board_touch.h"
#include "game/view/life/bounce.h"
#include "game/view/tween/tween.h"

namespace game {

using engine::SceneObject;

namespace {

// Used only if the building names no sound of its own. The default also serves an active sign on a
// tile without data, whose zone counts as EMPTY.
std::string_view soundOf(ZoneType zone) {
  switch (zone) {
    case ZoneType::HOME:
      return "TapHome";
    case ZoneType::SHOP:
      return "TapShop";
    case ZoneType::OFFICE:
      return "TapOffice";
    case ZoneType::FACTORY:
      return "TapFactory";
    case ZoneType::FROSTING:
      return "TapPark";
    default:
      return "Knock";
  }
}

// Shakes the sign of land that cannot be opened yet.
void shakeLockedSign(SceneObject& sign) {
  constexpr float kSeconds = 0.4f, kSwings = 3, kDegrees = 9;
  RaiseAudio("No");
  // The plate may be gone before the tween ends, so the reference is tested at each step.
  const engine::Ref<FacesEye> plate(sign.get<FacesEye>());
  QTween::Instance().Number(engine::Ref<SceneObject>(&sign), 0, 1, kSeconds, Ease::Linear, [plate](float share) {
    // Three full swings that fade out: at a share of 1/12 the sine is 1 and the lean 9 * 11/12 =
    // 8.25 degrees. At a share of 1 the factor is 0, so the sign ends upright.
    if (plate) plate->lean = kDegrees * (1 - share) * std::sin(share * kSwings * glm::two_pi<float>());
  });
}

struct GroundEffect {
  const char *effect, *sound;
};
constexpr GroundEffect kLand{"effects/tap_land", "Knock"}, kWater{"effects/tap_water", "TapWater"},
    kSky{"effects/tap_sky", "TapSky"};
constexpr float kShoreHeight = -0.05f;   // all land is above it
constexpr float kSkyDistanceTiles = 12;  // from the camera
constexpr float kNearViewTiles = 10;     // per screen height; further away the effect is enlarged to stay visible

// The lamp, plant or person at this point of the screen, at most this far from the camera. Many are thinner than a
// finger, so the nearest middle counts, not the nearest box.
Sway* touchedSway(const ShownBoard& shown, const engine::Camera& camera, const glm::vec2& point,
                  float distance = std::numeric_limits<float>::max()) {
  constexpr float kFingerPixels = 18;  // on a screen 1920 high
  const engine::Ray ray = camera.ray(point);
  Sway* found = nullptr;
  float nearest = std::numeric_limits<float>::max();
  // Treats each object as a line from its foot to the top of its mesh, and keeps the one whose
  // line is nearest to the finger on the screen.
  const auto consider = [&](Sway& sway) {
    const engine::Bounds* box = nullptr;
    // Without a mesh the height is unknown, so such an object cannot be touched.
    if (const auto* meshFilter = sway.object().below<engine::MeshFilter>(); meshFilter && meshFilter->mesh())
      box = &meshFilter->mesh()->bounds();
    if (!box) return;
    const glm::vec3 ground = sway.transform().position(), tip = sway.transform().toWorld({0, box->high.y, 0}),
                    foot = camera.worldToScreen(ground), top = camera.worldToScreen(tip);
    const glm::vec2 up = glm::vec2(top - foot), away = point - glm::vec2(foot);
    // Where along the line the finger is nearest: 0 at the foot, 1 at the top. With up = (0, 100)
    // and away = (10, 50) the share is 0.5 and the finger is 10 pixels away. The lower limit of 1
    // avoids a division by zero when foot and top meet in one point, as when seen from straight
    // above.
    const float share = std::clamp(glm::dot(away, up) / std::max(glm::dot(up, up), 1.0f), 0.0f, 1.0f);
    const float fingerDistance = glm::distance(away, up * share);
    // Measured at the touched height rather than at the foot, so that a tall object is compared
    // where the finger is.
    if (glm::distance(ray.from, glm::mix(ground, tip, share)) > distance) return;
    // Wide objects also count beyond the finger's width if the ray meets their boxes, but one
    // whose line is nearer still wins.
    if (foot.z > 0 && fingerDistance < nearest &&
        (fingerDistance < ToScreenPixels(kFingerPixels) || DistanceToBoxes(ray, sway.object()))) {
      nearest = fingerDistance;
      found = &sway;
    }
  };
  const auto searchObject = [&](TileCoordinates, const GameboardView::Data& entry) {
    if (entry.object) entry.object->each<Sway>(consider);
  };
  // Both layers share `nearest`, so the result is the closest object of either; at equal distance
  // the one found first stays.
  shown.land.ForEach(searchObject);
  shown.buildings.ForEach(searchObject);
  return found;
}

}  // namespace

void ShowGroundEffect(const ShownBoard& shown, const engine::Camera& camera, const glm::vec2& point) {
  if (Sway* sway = touchedSway(shown, camera, point)) {
    RaiseAudio(sway->sound);
    return sway->Touch(camera.transform().forward());
  }
  const engine::Ray finger = camera.ray(point);
  const std::optional<float> land = DistanceToLandscape(finger);
  const float distance = land.value_or(kSkyDistanceTiles);
  const glm::vec3 position = finger.from + finger.direction * distance;
  // The height means something only after a hit. Without one the position is just a point 12 tiles
  // along the ray, so the sky is tested first.
  const GroundEffect& ground = !land ? kSky : position.y < kShoreHeight ? kWater : kLand;
  RaiseAudio(ground.sound);
  SceneObject* effect = engine::spawn(ground.effect, &shown.root);
  if (!effect) return;
  effect->transform().setPosition(position);
  // The height in tiles that the screen covers at this distance. With a field of view of 60
  // degrees and a distance of 20 it is about 23.1, so the effect is enlarged 2.31 times; below 10
  // tiles it keeps its size.
  const float viewHeight = 2 * distance * std::tan(glm::radians(camera.fieldOfView) / 2);
  effect->transform().setLocalScale(glm::vec3(std::max(1.0f, viewHeight / kNearViewTiles)));
}

void ShowTouchEffect(const ShownBoard& shown, const CitySystems& systems, TileCoordinates tile,
                     const engine::Camera& camera, const glm::vec2& point, bool givesCoins) {
  const ProtoSubdivision* area = systems.LandSubdivisionSystem->IsActiveSign(tile.index)
                                     ? systems.LandSubdivisionSystem->GetSubdivision(tile.index)
                                     : nullptr;
  SceneObject* sign = area ? shown.land.SignAt(tile) : nullptr;
  // A sign is found only if `area` is set, so reading the amount needs no further test. A score
  // equal to the amount is enough: the sign then bounces like a building.
  if (sign && systems.GameboardModel->CityScore.Value() < area->UnlockAmount) return shakeLockedSign(*sign);
  // A building can cover several tiles but is looked up by its origin.
  const TileCoordinates origin = systems.GameboardModel->GetOriginTile(tile);
  const TilePtr data = systems.GameboardModel->Get(origin);
  const ZoneType zone = data ? data->ZoneType(systems.Session.ProtoDB) : ZoneType::EMPTY;
  const GameboardView& layer = sign ? static_cast<const GameboardView&>(shown.land) : shown.buildings;
  const GameboardView::Data* touched = layer.Find(origin);
  // The zone counts only without a sign, as a sign may stand on a tile that is still EMPTY.
  if (!touched || !touched->object || (!sign && (zone == ZoneType::EMPTY || zone == ZoneType::ROAD)))
    return ShowGroundEffect(shown, camera, point);
  const std::string ownSound = data ? data->Building(systems.Session.ProtoDB).TapSound : "";
  if (!givesCoins) RaiseAudio(ownSound.empty() ? soundOf(zone) : ownSound);
  Bounce::Begin(*touched->object);
  // What stands in front of the wall moves, too.
  const std::optional<float> wall = DistanceToFaces(camera.ray(point), *touched->object);
  // If the finger misses the faces of the building, there is no wall to compare with, and nothing
  // else moves. The sway stays silent here, as the sound for this touch is already decided.
  if (Sway* sway = wall ? touchedSway(shown, camera, point, *wall) : nullptr) sway->Touch(camera.transform().forward());
}

}  // namespace game
