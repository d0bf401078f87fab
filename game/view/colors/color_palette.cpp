/*
 * Writes a palette's colours into the values of a single mesh, looks up single colours by their
 * type, and finds palettes through their records. Paint works by index and ignores the types,
 * while GetColor goes by type, so the order of `Colors` matters only to the first, except for
 * duplicates. The lookups by building filter records by zone and subtype before loading assets.
 */
#include "game/view/colors/color_palette.h"

#include "base/data/random.h"
#include "engine/draw/mesh_renderer.h"
#include "engine/scene/assets.h"
#include "game/data/records/presentation.h"

namespace game {

// A palette with only four colours uses them for the second set, too.
void BuildingColorPalette::Paint(engine::MeshRenderer& mesh) const {
  static const engine::PropertyId kSets[] = {engine::propertyId("_ColorSetA"), engine::propertyId("_ColorSetB")};
  engine::ValueBlock values;
  // Starts from the mesh's present values, so that the two sets are added to them.
  mesh.read(values);
  // Kept across both rounds on purpose: rows the second set lacks still hold the first set's
  // colours. With six colours, the second set is 4, 5, 2, 3.
  glm::mat4 colors(0);
  for (size_t set = 0; set < 2; ++set) {
    for (size_t i = set * 4; i < std::min(Colors.size(), set * 4 + 4); ++i) {
      const engine::Color32 color = Colors[i].Color;
      const uint8_t channels[] = {color.r, color.g, color.b, color.a};
      for (int c = 0; c < 4; ++c) colors[c][static_cast<int>(i % 4)] = static_cast<float>(channels[c]) / 256;
    }
    values.set(kSets[set], colors);
  }
  mesh.write(values);
}

bool BuildingColorPalette::GetColor(ColorId id, engine::Color& color) const {
  // With duplicates of a type, the first one wins.
  const auto found = std::ranges::find(Colors, id, &BuildingColor::Type);
  color = found == Colors.end() ? engine::Color(1, 0, 1) : engine::Color(found->Color);
  return found != Colors.end();
}

engine::Ref<BuildingColorPalette> GetPaletteByProtoId(const IProtoDatabase& db, std::string_view id) {
  const auto* record = db.GetDataByTypeAndId<ProtoColorPalette>(id);
  auto palette =
      record ? engine::load<BuildingColorPalette>(record->PaletteAssetPath) : engine::Ref<BuildingColorPalette>();
  // The id is not among the fields listed below, so it is filled in here.
  if (palette) palette->ProtoDataId = id;
  return palette;
}

static int32_t colorTargetOf(ZoneType zone) {
  switch (zone) {
    case ZoneType::HOME:
      return static_cast<int32_t>(ColorTarget::HOME);
    case ZoneType::SHOP:
      return static_cast<int32_t>(ColorTarget::SHOP);
    case ZoneType::OFFICE:
      return static_cast<int32_t>(ColorTarget::OFFICE);
    case ZoneType::FACTORY:
      return static_cast<int32_t>(ColorTarget::FACTORY);
    default:
      // Zero shares no bit with any `ValidTargets`, so other zones get an empty list.
      return 0;
  }
}

std::vector<std::string> GetPalettesForBuilding(const IProtoDatabase& db, ZoneType zone, int32_t subType) {
  std::vector<std::string> fitting;
  for (const ProtoColorPalette& palette : db.GetDataByType<ProtoColorPalette>()) {
    if (palette.ValidTargets & colorTargetOf(zone) && palette.SubType == subType &&
        engine::load<BuildingColorPalette>(palette.PaletteAssetPath))
      fitting.push_back(palette.id);
  }
  return fitting;
}

base::OptText GetRandomPaletteByType(const IProtoDatabase& db, ZoneType zone, int32_t subType) {
  const std::vector<std::string> fitting = GetPalettesForBuilding(db, zone, subType);
  // An empty list has no index to draw.
  if (fitting.empty()) return std::nullopt;
  return fitting[base::random().index(fitting.size())];
}

}  // namespace game

CITY_TABLE_OF(game, BuildingColor, field<&T::Color>("Color"), field<&T::Type>("Type"));

CITY_TABLE_OF(game, BuildingColorPalette, field<&T::Colors>("Colors"));
