/*
 * Shows a copy of a city model inside a rectangle of the interface. `Show` finds a template and
 * copies it below a new pivot, and `fit` turns, scales and centres that pivot; `onUpdate` then
 * only turns it. `model_` lives below `pivot_`, so both are made and cleared together. The binder
 * drives this from bound values and rebuilds the model only when they change.
 */
#include "game/ui/widgets/model_view.h"

#include "engine/draw/mesh_renderer.h"
#include "engine/draw/models_below.h"
#include "engine/draw/particle_renderer.h"
#include "engine/scene/assets.h"
#include "engine/scene/frame_time.h"
#include "engine/scene/world.h"
#include "game/city/board/gameboard_model.h"
#include "game/data/definitions/proto_database.h"
#include "game/data/records/agents.h"
#include "game/data/records/building.h"
#include "game/shell/model_root.h"
#include "game/view/buildings/building_asset.h"
#include "game/view/colors/color_palette.h"
#include "game/view/colors/mesh_painter.h"
#include "game/view/life/mover.h"

namespace game {

using engine::Ref;
using engine::SceneObject;

// Tries buildings, cars and critters in that order, then loads the id itself as an asset. The seed
// matters only for buildings, where it feeds the choice of the prefab.
static Ref<SceneObject> templateOf(const std::string& id, std::optional<int32_t> seed) {
  const ModelRoot* root = ModelRoot::Current();
  const IProtoDatabase* db = root ? root->ProtoDB : nullptr;
  if (const auto* building = db ? db->GetDataByTypeAndId<ProtoBuilding>(id) : nullptr) {
    GameboardRandom random =
        seed ? root->GameboardModel->GetRNG(TileData(id, *seed)) : GameboardModel::GetRNG();  // or the first
    return BuildingAsset::GetBuildingAsset(building->ConstructionData.BuildingAssetPath).Find(random).Prefab;
  }
  if (const auto* car = db ? db->GetDataByTypeAndId<ProtoCar>(id) : nullptr)
    return engine::load<SceneObject>(car->Prefab);
  if (const auto* animal = db ? db->GetDataByTypeAndId<ProtoCritter>(id) : nullptr)
    return engine::load<SceneObject>(animal->Prefab);
  return engine::load<SceneObject>(id);
}

void ModelView::onStarted() {
  // If `pivot_` is set, something was shown before the start and must not be replaced by the
  // default.
  if (!pivot_ && !model.empty()) Show(model);
  fit();
}

void ModelView::Clear() {
  engine::destroy(pivot_);
  pivot_ = model_ = {};
}

void ModelView::Show(const std::string& id, const std::string& paletteId, std::optional<int32_t> seed) {
  const Ref<SceneObject> original = id.empty() ? Ref<SceneObject>() : templateOf(id, seed);
  if (!original) return Clear();
  Show(*original);
  const ModelRoot* root = ModelRoot::Current();
  // Painted after the copying, so the colours go to the copy and not to the template.
  if (root) PaintModel(*model_, GetPaletteByProtoId(*root->ProtoDB, paletteId));
}

void ModelView::Show(const SceneObject& original) {
  Clear();
  pivot_ = engine::makeObject("Turned", &object());
  pivot_->setLayer(object().layer());
  model_ = engine::copy(original, pivot_.get(), engine::Attach::Fresh);
  model_->setActive(true);
  if (const auto* mover = model_->get<Mover>()) {  // its children are alternative looks
    const auto looks = mover->object().children();
    for (size_t i = 0; i < looks.size(); ++i) looks[i]->setActive(i == 0);
  }
  model_->each<engine::ParticleRenderer>([](engine::ParticleRenderer& part) { part.setEnabled(false); },
                                         engine::Search::All);
  if (card) setValue(*model_, "_Bare", 1.0f);
  fit();
}

void ModelView::SetCitizenLook(uint64_t seed) {
  auto* mover = model_ ? model_->get<Mover>() : nullptr;
  if (!mover) return;
  mover->ChooseLook(seed);
  // Another look may have another size.
  fit();
}

void ModelView::onUpdate() {
  if (spin == 0 || !pivot_) return;
  spinAngle_ += spin * engine::frameSeconds();
  // Yaw is applied first and pitch last, so the model spins about its own upright axis while its
  // tilt stays.
  pivot_->transform().setLocalRotation(engine::fromEuler({-pitch, 0, 0}) * engine::fromEuler({0, yaw + spinAngle_, 0}));
}

void ModelView::fit() {
  const auto* rect = object().get<engine::Rect>();
  if (!rect || !pivot_) return;
  engine::Transform& pivot = pivot_->transform();
  // Undoes the last fit, as the bounds below must be measured at scale 1 with the pivot at the
  // origin.
  pivot.setLocalPosition({0, 0, 0});
  pivot.setLocalScale(glm::vec3(1));
  pivot.setLocalRotation(engine::fromEuler({-pitch, 0, 0}) * engine::fromEuler({0, yaw + spinAngle_, 0}));
  glm::vec3 low(1e9f), high(-1e9f);
  pivot_->each<engine::MeshFilter>([&](const engine::MeshFilter& part) {
    if (!part.mesh()) return;
    const engine::Bounds& box = part.mesh()->bounds();
    for (int corner = 0; corner < 8; ++corner) {
      // The bits of `corner` pick high or low for each axis: 5 is high x, low y, high z. Once
      // turned, a box can reach furthest at any of the eight.
      const glm::vec3 point(corner & 1 ? box.high.x : box.low.x, corner & 2 ? box.high.y : box.low.y,
                            corner & 4 ? box.high.z : box.low.z);
      const glm::vec3 localPoint = transform().toLocal(part.transform().toWorld(point));
      low = glm::min(low, localPoint);
      high = glm::max(high, localPoint);
    }
  });
  const glm::vec3 size = high - low;
  // Without meshes `size` is negative, and the pivot stays at scale 1.
  if (!(size.x > 0) || !(size.y > 0)) return;
  const glm::vec2 room = rect->size();
  // The tighter side decides: room of 200 x 100 for a size of 2 x 4 gives min(100, 25) = 25, times
  // `share`.
  const float scale = std::max(0.0f, std::min(room.x / size.x, room.y / size.y)) * share;
  const glm::vec2 middle = (rect->box().low + rect->box().high) * 0.5f;
  pivot.setLocalScale(glm::vec3(scale));
  // Scaling also moves the model's middle away from the pivot, hence the product: a middle at
  // height 2 and scale 25 needs a shift of 50 down.
  pivot.setLocalPosition(glm::vec3(middle, 0) - (low + high) * 0.5f * scale);
}

void UIModelBinder::OnBind() {
  ModelView* view = widget(_target);
  if (!view) return;
  const std::string id = text(bindProperty), palette = text(paletteProperty);
  const auto seed = value<int32_t>(luckProperty);
  const std::string key = id + '|' + palette + (seed ? '|' + std::to_string(*seed) : "");
  // Stores the new key and compares the old one in one step. An equal key leaves the model as it
  // is.
  if (std::exchange(shownKey_, key) == key) return;
  view->Show(id, palette, seed);
  // Must follow `Show`, since the look is set on the model made there; a model without a `Mover`
  // is left alone.
  if (seed) view->SetCitizenLook(static_cast<uint64_t>(*seed));
}

}  // namespace game
