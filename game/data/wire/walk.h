// The one reader and the one writer of all messages; they follow the tables of message.h.
#pragma once

#include "game/data/wire/message.h"
#include "game/data/wire/proto_reader.h"
#include "game/data/wire/proto_writer.h"

namespace game::wire {

// Fields of one class, into an object that is as its constructor left it. Fields that the message lacks stay so.
void readMessage(const Message& message, void* object, ProtoReader& in);
void writeMessage(const Message& message, const void* object, ProtoWriter& out);

// An object of a class below `message`, as its base; null when the base is abstract and no subclass was named.
void* readObject(const Message& message, ProtoReader& in);
// False, with nothing but the fields of known levels written, when the object's class is not known.
bool writeObject(const Message& message, const void* object, ProtoWriter& out);

}  // namespace game::wire
