/*
 * Lists the stored fields of a setting: its value, kept as text whatever its type, and the
 * authors' comment.
 */
#include "game/data/records/setting.h"

CITY_TABLE(ProtoSetting, field<&T::stringValue>("stringValue").wire(2), field<&T::comment>("comment").wire(4));
