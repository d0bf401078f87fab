// Colours in which buildings are painted. The player chooses one of the palettes that fit a building; until then it has
// the colours of its model.
#pragma once

#include <string>
#include <vector>

#include "base/data/field_table.h"
#include "engine/motion/color.h"
#include "engine/scene/asset.h"
#include "engine/scene/object.h"
#include "game/data/records/i_proto_database.h"
#include "game/data/records/zones.h"

namespace engine {
class MeshRenderer;
}

namespace game {

enum class ColorId : int32_t {
  Main = 1,
  Trim = 2,
  Roof = 3,
  Accent = 4,
  Misc1 = 11,
  Misc3 = 12,
  Misc2 = 13,
  RoofTile2 = 14,
  RoofIndustrial = 15,
  Metal = 21,
  Accent2 = 27,
  Accent3 = 28,
  Door = 30,
  Brick = 31,
  Stone = 32,
  Paver = 34,
  NewRenderingTemp = 9999  // not a colour: the mesh uses the whole palette
};

struct BuildingColor {
  engine::Color32 Color;  // transparent: keep the model's own
  ColorId Type = ColorId::Main;
};

// Models use the colours by index: walls, trim, roof, accents, and up to four more. mesh_painter.h paints whole models.
class BuildingColorPalette final : public engine::Asset {
 public:
  std::vector<BuildingColor> Colors;
  std::string ProtoDataId;  // id of its record

  void Paint(engine::MeshRenderer& mesh) const;
  bool GetColor(ColorId id, engine::Color& color) const;  // false, with magenta, if there is none
};

// Null for an unknown id or a missing file.
engine::Ref<BuildingColorPalette> GetPaletteByProtoId(const IProtoDatabase& db, std::string_view id);
// Palette ids for buildings of this kind, in the order of their records.
std::vector<std::string> GetPalettesForBuilding(const IProtoDatabase& db, ZoneType zone, int32_t subType);
// A random palette id for buildings of this kind; null if there is none.
base::OptText GetRandomPaletteByType(const IProtoDatabase& db, ZoneType zone, int32_t subType);

}  // namespace game

template <>
struct base::Names<game::ColorId> {
  using enum game::ColorId;
  static constexpr EnumName list[] = {{"Main", Main},
                                      {"Trim", Trim},
                                      {"Roof", Roof},
                                      {"Accent", Accent},
                                      {"Misc1", Misc1},
                                      {"Misc3", Misc3},
                                      {"Misc2", Misc2},
                                      {"RoofTile2", RoofTile2},
                                      {"RoofIndustrial", RoofIndustrial},
                                      {"Metal", Metal},
                                      {"Accent2", Accent2},
                                      {"Accent3", Accent3},
                                      {"Door", Door},
                                      {"Brick", Brick},
                                      {"Stone", Stone},
                                      {"Paver", Paver},
                                      {"NewRenderingTemp", NewRenderingTemp}};
};
CITY_FIELDS_OF(game, BuildingColor);
CITY_FIELDS_OF(game, BuildingColorPalette);
