/*
 * Names a record by the class of its actual object, for use in texts such as the one ToString
 * builds.
 */
#include "game/data/records/proto_data.h"

namespace game {

std::string_view ProtoData::TypeName() const {
  // Looks up this object among the subtypes of ProtoData; without a match the base name is used.
  const wire::Message::Subtype* subtype = wire::MessageOf<ProtoData>().SubtypeOf(this);
  return subtype ? subtype->message->type->shortName() : "ProtoData";
}

std::string ProtoData::ToString() const { return "[" + std::string(TypeName()) + " : \"" + id + "\"]"; }

}  // namespace game
