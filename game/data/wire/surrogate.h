// Types without a field table that are encoded as small messages.
#pragma once

#include "base/data/type.h"
#include "game/data/wire/proto_reader.h"
#include "game/data/wire/proto_writer.h"

namespace game::wire {

struct Surrogate {
  void (*read)(void* value, ProtoReader& in);
  void (*write)(const void* value, ProtoWriter& out);
};

// Null for other types.
const Surrogate* SurrogateOf(const base::Type& type);

}  // namespace game::wire
