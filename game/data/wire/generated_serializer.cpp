#include "game/data/wire/generated_serializer.h"

#include "game/data/wire/walk.h"

namespace game {

std::string GeneratedSerializer::write(const wire::Message& message, const void* object) {
  ProtoWriter out;
  wire::writeMessage(message, object, out);
  return out.take();
}

std::string GeneratedSerializer::writeObject(const wire::Message& message, const void* object) {
  ProtoWriter out;
  if (!message.family() || !wire::writeObject(message, object, out)) throw base::BadArgument("Invalid type!");
  return out.take();
}

void GeneratedSerializer::read(const wire::Message& message, void* object, std::string_view bytes) {
  ProtoReader in(bytes);
  wire::readMessage(message, object, in);
}

void* GeneratedSerializer::readObject(const wire::Message& message, std::string_view bytes) {
  if (!message.family()) throw base::BadArgument("Invalid type!");
  ProtoReader in(bytes);
  return wire::readObject(message, in);
}

void GeneratedSerializer::throwOtherClass(const base::Type& wanted) {
  throw base::WrongType("The message holds no " + std::string(wanted.shortName()) + ".");
}

}  // namespace game
