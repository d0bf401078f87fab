// Reads and writes all messages, following the tables of message.h.
#pragma once

#include "game/data/wire/message.h"
#include "game/data/wire/proto_reader.h"
#include "game/data/wire/proto_writer.h"

namespace game::wire {

// Reads the fields of one class into a default-constructed object. Fields missing in the message keep their defaults.
void ReadMessage(const Message& message, void* object, ProtoReader& in);
void WriteMessage(const Message& message, const void* object, ProtoWriter& out);

// Reads an object of a class derived from `message`'s; null if the base is abstract and no known subclass was given.
void* ReadObject(const Message& message, ProtoReader& in);
// False if the object's class is unknown; then only the fields of its known base classes are written.
bool WriteObject(const Message& message, const void* object, ProtoWriter& out);

}  // namespace game::wire
