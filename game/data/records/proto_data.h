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
  // The class of the object itself: "ProtoBuilding".
  std::string_view typeName() const;

  // Runs after every load and whenever an experiment changed the record: references to other records are resolved.
  virtual void PostLoadFixup(IProtoDatabaseFixupMapper&) {}
  // Takes back what fix-ups filled in, in this record or in others. Runs for all records before their fix-ups run
  // again.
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
