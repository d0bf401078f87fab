// The format of the content's file: one message that maps each id to its record.
#pragma once

#include <memory>
#include <string>

#include "base/data/hash.h"
#include "game/data/records/proto_data.h"

namespace game {

struct ProtoDatabaseFile {
  base::OrderedMap<std::string, std::shared_ptr<ProtoData>> Data;
};

// The label by which devices tell the server with which definitions an action was made.
inline std::string DefinitionsLabel(std::string_view bytes) { return base::hex(base::sha1(bytes)).substr(0, 10); }

}  // namespace game

template <>
struct base::Fields<game::ProtoDatabaseFile> {
  static constexpr Entry list[] = {field<&game::ProtoDatabaseFile::Data>("Data").wire(1)};
};
