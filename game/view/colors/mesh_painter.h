// Paints a model with one palette. The painter is a component of the model and holds the palette; each mesh names the
// colour it uses. All meshes are repainted when the palette changes.
//
//   {"name": "Shop", "MeshPainter": {"_defaultPalette": {"asset": "Palettes/own"}}, "children": [
//     {"name": "Awning", "use": "models/awning", "MeshColorId": {"_colorId": "Accent"}}]}
//
//   PaintModel(shop, GetPaletteByProtoId(db, *tile.PaletteId));
#pragma once

#include "engine/draw/mesh_renderer.h"
#include "game/data/observable/observable.h"
#include "game/view/colors/color_palette.h"

namespace game {

using PaletteRef = engine::Ref<BuildingColorPalette>;

class MeshPainter final : public engine::Component {
 public:
  engine::Ref<MeshPainter> _parent;  // supplies colours that its own palette lacks; null: the nearest one above
  bool _useParentPalette = false;
  PaletteRef _defaultPalette;
  Observable<PaletteRef> Palette;

  const PaletteRef& DefaultPalette() const { return _defaultPalette; }
  void SetPalette(const PaletteRef& palette);  // null: the default palette, if there is one
  bool GetColorFromPalette(ColorId id, engine::Color& color) const;
  void AssignColorsToMesh(engine::MeshRenderer& mesh) const;              // the whole palette, by index
  void AssignColorsToMesh(engine::MeshRenderer& mesh, ColorId id) const;  // one of its colours

  void onCreated() override;
};

class MeshColorId final : public engine::Component {
 public:
  engine::Ref<MeshPainter> _painter;  // null: the nearest one above
  ColorId _colorId = ColorId::NewRenderingTemp;

  void onCreated() override;

 private:
  void paint() const;
};

void PaintModel(engine::SceneObject& model, const PaletteRef& palette);  // null leaves the model unchanged

// Sets the colour on all material slots that accept per-object values; keeps their other values.
void SetMeshColor(engine::MeshRenderer& mesh, const engine::Color& color);

}  // namespace game

CITY_FIELDS_OF(game, MeshPainter);
CITY_FIELDS_OF(game, MeshColorId);
