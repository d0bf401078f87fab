// Cars and citizens that stand for a whole type: the same variation always gives the same one.
#include "game/data/records/agents.h"
#include "game/data/records/i_proto_database.h"

namespace game {

template <class T, class Type>
static const T* pick(const IProtoDatabase& db, Type type, int32_t variation) {
  const Records<T> all = db.GetDataByType<T>();
  uint32_t count = 0;
  for (const T& record : all) count += record.Type == type;
  if (count == 0) return nullptr;
  // The smallest number has no positive counterpart of its own; without a sign it has.
  uint32_t place = (variation < 0 ? 0u - static_cast<uint32_t>(variation) : static_cast<uint32_t>(variation)) % count;
  for (const T& record : all)
    if (record.Type == type && place-- == 0) return &record;
  return nullptr;
}

const ProtoCar* ProtoCar::GetRandomCar(const IProtoDatabase& db, game::CarType type, int32_t variation) {
  return pick<ProtoCar>(db, type, variation);
}
const ProtoCitizen* ProtoCitizen::GetRandomCitizen(const IProtoDatabase& db, game::CitizenType type,
                                                   int32_t variation) {
  return pick<ProtoCitizen>(db, type, variation);
}

}  // namespace game
