/*
 * Ties the fields of the buff records to their names and wire numbers, and marks how effect lists
 * depend on a subtype.
 */
#include "game/data/records/buff.h"

CITY_TABLE(ProtoBuffEffectTile, field<&T::TileType>("TileType").wire(4));

CITY_TABLE(ProtoBuffEffectGeneral, field<&T::Tile>("Tile").wire(511).mark(wire::kSubtype), field<&T::Op>("Op").wire(1),
           field<&T::Type>("Type").wire(2), field<&T::Amount>("Amount").wire(3));

CITY_TABLE(ProtoBuff, field<&T::GeneralData>("GeneralData").wire(6),
           field<&T::TileData>("TileData").wire(7).mark(wire::kSubtypesOnly));
