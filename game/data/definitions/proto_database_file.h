// The format of the content's file: one message that maps each id to its record.
#pragma once

#include <memory>
#include <string>

#include "game/data/records/proto_data.h"

namespace game {

struct ProtoDatabaseFile {
  base::OrderedMap<std::string, std::shared_ptr<ProtoData>> Data;
};

}  // namespace game

template <>
struct base::Fields<game::ProtoDatabaseFile> {
  static constexpr Entry list[] = {field<&game::ProtoDatabaseFile::Data>("Data").wire(1)};
};
