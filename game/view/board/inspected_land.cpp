/*
 * Covers inspected land with a raised, tinted sheet, and separately scales the signs on locked
 * land. Each inspection event first dismisses the current sheet, then builds a new one if land was
 * entered, so at most one is held at a time. The sheet is assembled at full size around a middle
 * tile, then flattened and raised by a tween.
 */
#include "game/view/board/inspected_land.h"

#include <algorithm>

#include "engine/draw/models_below.h"
#include "engine/scene/assets.h"
#include "engine/scene/world.h"
#include "game/data/records/city.h"
#include "game/shell/model_root.h"
#include "game/view/board/shown_board.h"
#include "game/view/colors/paint_controller.h"
#include "game/view/tween/grow.h"
#include "game/view/tween/tween.h"

namespace game {

using engine::SceneObject;

namespace {

constexpr engine::Color32 kInspectedLawnColor{163, 207, 91, 89};  // 35 %
constexpr float kSheetThickness = 0.07f, kSheetRisesSeconds = 0.3f;

// Puts a rim on each tile side whose neighbour is not in the list, so only the outline gets an
// edge. Two adjacent tiles get six edges, none between them.
void addEdges(SceneObject& sheet, const std::vector<TileCoordinates>& tiles, TileCoordinates middle,
              const SceneObject& rim) {
  constexpr float kRimHeight = 0.034f;
  for (const TileCoordinates tile : tiles) {
    for (size_t side = 0; side < TileCoordinates::CardinalNeighbors.size(); ++side) {
      if (std::ranges::find(tiles, tile + TileCoordinates::CardinalNeighbors[side]) != tiles.end()) continue;
      SceneObject& edge = engine::copy(rim, &sheet, engine::Attach::Fresh);
      // Positions are relative to the sheet, which stands at the middle tile; the half moves the
      // edge to the tile's centre. With the middle at (4, 6), tile (5, 6) gives x 1.5 and z 0.5.
      edge.transform().setLocalPosition(
          {static_cast<float>(tile.x - middle.x) + 0.5f, 0, static_cast<float>(tile.y - middle.y) + 0.5f});
      edge.transform().setLocalEuler({0, 90.0f * static_cast<float>(side), 0});
      // Stretches the rim about 2.06 times, from 0.034 to 0.07, so that it reaches the sheet's
      // top.
      edge.transform().setLocalScale({1, kSheetThickness / kRimHeight, 1});
      disableShadows(edge);
    }
  }
}

}  // namespace

void InspectedLand::Initialize(LandSubdivisionSystem& land, const engine::Ref<BoardLook>& look) {
  look_ = look;
  listen(land.OnSubdivisionInspect, [this](const std::vector<ProtoTileCoordinate>& tiles, bool isEntered) {
    removeSheet();
    std::vector<TileCoordinates> inspected;
    for (const ProtoTileCoordinate& tile : tiles) inspected.push_back(tile.ToTileCoordinates());
    // An empty list must not get further, because the minimum and maximum of an empty range are
    // undefined.
    if (isEntered && !inspected.empty()) coverWithSheet(inspected);
  });
}

void InspectedLand::removeSheet() {
  constexpr float kSinkSeconds = 0.15f;
  if (sheet_) QTween::Instance().ScaleTo(sheet_, {1, 0.01f, 1}, kSinkSeconds, Ease::EaseInQuad);
  // The member is emptied at once, so a new sheet can take its place while the old one still
  // sinks.
  FadeOut(std::exchange(sheet_, {}));
}

void InspectedLand::coverWithSheet(const std::vector<TileCoordinates>& tiles) {
  const auto [left, right] = std::ranges::minmax(tiles, {}, &TileCoordinates::x);
  const auto [near, far] = std::ranges::minmax(tiles, {}, &TileCoordinates::y);
  // Whole-number division: x from 3 to 6 gives 4. Rounding only moves the sheet's origin, since
  // paint and edges are placed relative to it.
  const TileCoordinates middle((left.x + right.x) / 2, (near.y + far.y) / 2);
  SceneObject& sheet = engine::makeObject("Sheet", &object());
  sheet_ = engine::Ref<SceneObject>(&sheet);
  sheet.transform().setLocalPosition({static_cast<float>(middle.x), 0, static_cast<float>(middle.y)});
  SceneObject* top = engine::spawn("board/marks", &sheet);
  if (top) top->transform().setLocalPosition({0, kSheetThickness, 0});
  if (auto* paint = !top ? nullptr : top->get<PaintController>()) {
    paint->ClearPaintVerts(0);
    for (const TileCoordinates tile : tiles)
      paint->PaintVerts(static_cast<float>(tile.x - middle.x), static_cast<float>(tile.y - middle.y),
                        kInspectedLawnColor);
    paint->RealizePaintVerts();
  }
  if (look_ && look_->Rim) addEdges(sheet, tiles, middle, *look_->Rim);
  sheet.setLayers(object().layer());
  // Only the height starts near zero, so the sheet rises from the ground with its outline already
  // at full width.
  sheet.transform().setLocalScale({1, 0.01f, 1});
  QTween::Instance().ScaleTo(sheet_, glm::vec3(1), kSheetRisesSeconds, Ease::EaseOutBack);
}

// Scales only signs that exist at the time of the call and keeps no state. Hidden signs remain as
// objects at a scale of 0.001. Does nothing while no board or land system is available.
void ShowLandSigns(bool areShown) {
  constexpr float kSeconds = 0.25f, kFoldedScale = 0.001f;
  const ModelRoot* root = ModelRoot::Current();
  if (!root || !root->ShownBoard || !root->LandSubdivisionSystem) return;
  const LandSubdivisionSystem& land = *root->LandSubdivisionSystem;
  for (const ProtoSubdivision* area : land.GetActiveSignSubdivisions()) {
    if (!area->SignCoordinate) continue;
    const TileCoordinates tile = area->SignCoordinate->ToTileCoordinates();
    // The sign of the land that opens next must return to 1.3, not 1, or it would lose its
    // emphasis after being hidden.
    const float shownScale = land.IsClosestUnlock(tile.index) ? GameboardViewEmpty::kNextSignScale : 1;
    if (SceneObject* sign = root->ShownBoard->land.SignAt(tile))
      QTween::Instance().ScaleTo(engine::Ref<SceneObject>(sign), glm::vec3(areShown ? shownScale : kFoldedScale),
                                 kSeconds, areShown ? Ease::EaseOutBack : Ease::EaseInSine);
  }
}

}  // namespace game
