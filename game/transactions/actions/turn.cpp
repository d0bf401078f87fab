#include "game/transactions/actions/turn.h"

namespace game {

Turn::Turn(const Transaction& action, OperationContext& operation)
    : operation(operation),
      session(operation.TransactionContext()),
      db(session.ProtoDB()),
      blob(operation.BlobContext().GetPrimaryPlayerBlobOrThrow()),
      action_(action) {}

std::shared_ptr<CityData> Turn::city(std::string_view id) const {
  const auto* city = blob.Cities.TryGetValue(id);
  return city ? *city : nullptr;
}

std::shared_ptr<TileData> tileAt(const CityData& city, int32_t index) {
  const auto* tile = city.TileDict.TryGetValue(index);
  return tile ? *tile : nullptr;
}

}  // namespace game
