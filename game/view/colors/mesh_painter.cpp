/*
 * Colours the meshes of a model from the palette held by its MeshPainter. Each MeshColorId finds
 * its painter when it is created, paints its mesh and listens for palette changes to paint it
 * again. A single colour is looked up in the painter's own palette and then, if allowed, in those
 * of its parents. It reaches the mesh through SetMeshColor, whereas a whole palette paints the
 * mesh itself.
 */
#include "game/view/colors/mesh_painter.h"

#include "engine/scene/object.h"

namespace game {

using engine::Ref;

// The nearest painter above the object, or else one on the object itself.
static MeshPainter* painterFor(const engine::Component& component) {
  const engine::SceneObject* parent = component.object().parent();
  MeshPainter* found = parent ? parent->above<MeshPainter>() : nullptr;
  if (!found) found = component.object().get<MeshPainter>();
  // A painter that finds itself gets null. As its own parent it would send GetColorFromPalette
  // into endless recursion for a missing colour.
  return static_cast<const engine::Component*>(found) == &component ? nullptr : found;
}

void MeshPainter::onCreated() {
  // A palette that was set before creation takes precedence over the default.
  if (!Palette.Value()) Palette.SetValue(_defaultPalette);
  if (_useParentPalette && !_parent) _parent = Ref<MeshPainter>(painterFor(*this));
}

void MeshPainter::SetPalette(const PaletteRef& palette) {
  // With neither a palette nor a default, the present palette stays.
  const PaletteRef& chosen = palette ? palette : _defaultPalette;
  if (chosen) Palette.SetValue(chosen);
}

bool MeshPainter::GetColorFromPalette(ColorId id, engine::Color& color) const {
  if (Palette.Value() && Palette.Value()->GetColor(id, color)) return true;
  // The parent applies the same rule, so the search climbs until a palette has the colour or a
  // painter does not use its parent.
  return _useParentPalette && _parent && _parent->GetColorFromPalette(id, color);
}

void MeshPainter::AssignColorsToMesh(engine::MeshRenderer& mesh) const {
  if (Palette.Value()) Palette.Value()->Paint(mesh);
}

void MeshPainter::AssignColorsToMesh(engine::MeshRenderer& mesh, ColorId id) const {
  engine::Color color;
  // A colour that no palette supplies leaves the mesh as it was.
  if (GetColorFromPalette(id, color)) SetMeshColor(mesh, color);
}

void MeshColorId::onCreated() {
  if (!_painter) _painter = Ref<MeshPainter>(painterFor(*this));
  if (!_painter) return;
  // Also covers a painter that has no palette yet: the paint below then does nothing, and the mesh
  // is painted once a palette arrives.
  listen(_painter->Palette.Changed, [this] { paint(); });
  paint();
}

void MeshColorId::paint() const {
  auto* mesh = object().get<engine::MeshRenderer>();
  if (!mesh || !_painter) return;
  // This id stands for no single colour here, but selects painting with the whole palette.
  if (_colorId == ColorId::NewRenderingTemp)
    _painter->AssignColorsToMesh(*mesh);
  else
    _painter->AssignColorsToMesh(*mesh, _colorId);
}

void PaintModel(engine::SceneObject& model, const PaletteRef& palette) {
  // Looks for a painter on the model's own object; a model without one is left as it is.
  if (auto* painter = palette ? model.get<MeshPainter>() : nullptr) painter->SetPalette(palette);
}

void SetMeshColor(engine::MeshRenderer& mesh, const engine::Color& color) {
  static const engine::PropertyId kColor = engine::propertyId("_Color"),
                                  kStrength = engine::propertyId("_OverrideStrength");
  engine::ValueBlock values;
  // Starts from the mesh's present values, so that writing the block back does not lose the
  // others.
  mesh.read(values);
  values.set(kColor, glm::vec4(color.r, color.g, color.b, color.a));
  values.set(kStrength, 1.0f);
  mesh.write(values);
}

}  // namespace game

CITY_TABLE_OF(game, MeshPainter, field<&T::_parent>("_parent"), field<&T::_useParentPalette>("_useParentPalette"),
              field<&T::_defaultPalette>("_defaultPalette"));
CITY_TABLE_OF(game, MeshColorId, field<&T::_painter>("_painter"), field<&T::_colorId>("_colorId"));
