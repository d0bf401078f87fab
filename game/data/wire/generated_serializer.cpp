/*
 * Does the work behind the templates Serialize and Deserialize, which choose a path by type and
 * pass untyped pointers. Classes go through their field table, class families through the table of
 * their topmost base, and other types through a surrogate. The pointer must therefore match the
 * message or type given with it, as nothing here can check it.
 */
#include "game/data/wire/generated_serializer.h"

#include "base/error/demangled.h"
#include "game/data/wire/surrogate.h"
#include "game/data/wire/walk.h"

namespace game {

std::string GeneratedSerializer::write(const wire::Message& message, const void* object) {
  ProtoWriter out;
  wire::WriteMessage(message, object, out);
  return out.Take();
}

std::string GeneratedSerializer::writeObject(const wire::Message& message, const void* object) {
  ProtoWriter out;
  if (!message.HasSubclasses()) throw base::BadArgument("Invalid type!");
  if (!wire::WriteObject(message, object, out)) {
    throw base::BadArgument("Invalid type! No RegisterSubtypes names " + base::shortName(message.classOf(object)) +
                            ".");
  }
  return out.Take();
}

void GeneratedSerializer::read(const wire::Message& message, void* object, std::string_view bytes) {
  ProtoReader in(bytes);
  wire::ReadMessage(message, object, in);
}

void* GeneratedSerializer::readObject(const wire::Message& message, std::string_view bytes) {
  if (!message.HasSubclasses()) throw base::BadArgument("Invalid type!");
  ProtoReader in(bytes);
  // The caller owns the result and casts it straight to the topmost base class, so it must point
  // to that.
  return wire::ReadObject(message, in);
}

static const wire::Surrogate& requireSurrogate(const base::Type& type) {
  const wire::Surrogate* surrogate = wire::SurrogateOf(type);
  if (!surrogate) throw base::BadArgument("Invalid type!");
  return *surrogate;
}

std::string GeneratedSerializer::writeSurrogate(const base::Type& type, const void* value) {
  ProtoWriter out;
  requireSurrogate(type).write(value, out);
  return out.Take();
}

void GeneratedSerializer::readSurrogate(const base::Type& type, void* value, std::string_view bytes) {
  ProtoReader in(bytes);
  requireSurrogate(type).read(value, in);
}

// Deserialize calls this while its unique_ptr still owns the object, so the exception frees it.
void GeneratedSerializer::throwOtherClass(const base::Type& expectedType) {
  throw base::WrongType("The message contains no " + std::string(expectedType.shortName()) + ".");
}

}  // namespace game
