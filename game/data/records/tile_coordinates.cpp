/*
 * Lists the two stored coordinates of a tile, both marked as signed because tiles may lie below
 * zero.
 */
#include "game/data/records/tile_coordinates.h"

CITY_TABLE(ProtoTileCoordinate, field<&T::X>("X").wire(1).about(&kSigned), field<&T::Z>("Z").wire(2).about(&kSigned));
