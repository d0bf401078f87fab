#include "game/data/records/proto_data.h"

namespace game {

std::string_view ProtoData::typeName() const {
  const wire::Message::Subtype* subtype = wire::messageOf<ProtoData>().subtypeOf(this);
  return subtype ? subtype->message->type->shortName() : "ProtoData";
}

std::string ProtoData::ToString() const { return "[" + std::string(typeName()) + " : \"" + id + "\"]"; }

}  // namespace game
