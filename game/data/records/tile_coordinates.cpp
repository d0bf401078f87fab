#include "game/data/records/tile_coordinates.h"

CITY_TABLE(ProtoTileCoordinate, field<&T::X>("X").wire(1), field<&T::Z>("Z").wire(2));
