// Reports details of the device, for a sample of devices only.
#pragma once

#include <glm/vec2.hpp>

#include "game/data/records/i_proto_database.h"

namespace game {

struct ProtoDevicePerformance;

// `record`: the device's entry in the definitions; null if it has none.
void LogDevice(const IProtoDatabase& db, const ProtoDevicePerformance* record, glm::ivec2 fullResolution);

}  // namespace game
