/*
 * Defines the field tables of OpacityGroup and Mask, which has no fields.
 */
#include "engine/ui/opacity_group.h"

CITY_TABLE_OF(engine, OpacityGroup, field<&T::alpha>("alpha"), field<&T::takesTouches>("takesTouches"));
CITY_TABLE_OF(engine, Mask);
