// Picks a car or citizen of a type: the same variation always gives the same record.
#include "game/data/records/agents.h"
#include "game/data/records/i_proto_database.h"

namespace game {

template <class T, class Type>
static const T* pick(const IProtoDatabase& db, Type type, int32_t variation) {
  const Records<T> records = db.GetDataByType<T>();
  uint32_t count = 0;
  for (const T& record : records) count += record.Type == type;
  if (count == 0) return nullptr;
  // Unsigned, as the smallest number has no positive counterpart.
  uint32_t index = (variation < 0 ? 0u - static_cast<uint32_t>(variation) : static_cast<uint32_t>(variation)) % count;
  for (const T& record : records)
    if (record.Type == type && index-- == 0) return &record;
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
