// Paints a model with one palette: the painter stands on the model and knows the palette, and each of its meshes says
// which of the colours it takes. All are painted anew when the palette changes.
//
//   {"name": "Shop", "MeshPainter": {"_defaultPalette": {"asset": "Palettes/own"}}, "children": [
//     {"name": "Awning", "use": "models/awning", "MeshColorId": {"_colorId": "Accent"}}]}
//
//   PaintModel(shop, GetPaletteByProtoId(db, tile.PaletteId));
#pragma once

#include "engine/draw/mesh_renderer.h"
#include "game/data/observable/observable.h"
#include "game/view/color_palette.h"

namespace game {

using PaletteRef = engine::Ref<BuildingColorPalette>;

class MeshPainter final : public engine::Component {
 public:
  engine::Ref<MeshPainter> _parent;  // asked for colours that the own palette lacks; none: the next one above
  bool _useParentPalette = false;
  PaletteRef _defaultPalette;
  Observable<PaletteRef> Palette;

  const PaletteRef& DefaultPalette() const { return _defaultPalette; }
  void SetPalette(const PaletteRef& palette);  // none: the default one, if there is one
  bool GetColorFromPalette(ColorId id, engine::Color& color) const;
  void AssignColorsToMesh(engine::MeshRenderer& mesh) const;              // the whole palette, by its order
  void AssignColorsToMesh(engine::MeshRenderer& mesh, ColorId id) const;  // one of its colours

  void onCreated() override;
};

class MeshColorId final : public engine::Component {
 public:
  engine::Ref<MeshPainter> _painter;  // none: the next one above
  ColorId _colorId = ColorId::NewRenderingTemp;

  void onCreated() override;

 private:
  void paint() const;
};

void PaintModel(engine::SceneObject& model, const PaletteRef& palette);  // none: it stays as it is

// Sets values of all slots that take any for single objects; what else is set there stays.
void writeColor(engine::MeshRenderer& mesh, const engine::Color& color);

}  // namespace game

CITY_FIELDS_OF(game, MeshPainter);
CITY_FIELDS_OF(game, MeshColorId);
