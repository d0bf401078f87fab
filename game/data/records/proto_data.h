// The base of every definition record.
#pragma once

#include <string>

#include "game/data/wire/message.h"

namespace game {

class IProtoDatabaseFixupMapper;

struct ProtoData {
  std::string id;  // the key under which the content holds the record

  ProtoData() = default;
  virtual ~ProtoData() = default;

  std::string ToString() const;  // [ProtoBuilding : "BuildingHomeBasic_0"]
  // The class of the actual object: "ProtoBuilding".
  std::string_view TypeName() const;

  // Resolves references to other records. Runs after every load, and whenever an experiment has changed the record.
  virtual void PostLoadFixup(IProtoDatabaseFixupMapper&) {}
  // Resets what fix-ups have filled in, here or in other records. Runs for all records before the fix-ups run again.
  virtual void ResetFixup() {}

 protected:
  ProtoData(const ProtoData&) = default;
  ProtoData& operator=(const ProtoData&) = default;
};

}  // namespace game

template <>
struct base::Fields<game::ProtoData> {
  static constexpr Entry list[] = {field<&game::ProtoData::id>("id")};
};
