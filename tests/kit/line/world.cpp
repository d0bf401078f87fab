/*
 * Starts a server's two devices and gives tests the first actions of a player. Actions and
 * expression functions are registered before any device starts, and both devices share one
 * expression context and the same stored players. Begin creates the player and city "0", which
 * Mark then names in its action.
 */
#include "tests/kit/line/world.h"

#include <gtest/gtest.h>

#include "backend/game/services.h"
#include "game/data/expressions/simple_functions.h"
#include "game/transactions/actions/collect_city_currency.h"
#include "game/transactions/actions/new_city.h"
#include "game/transactions/actions/new_player.h"
#include "game/transactions/actions/registry.h"

namespace kit {

World::World(backend::GameServerOptions options) : Server(Players, Shelf, options) {
  game::RegisterActions();
  game::TransactionExpressionFunctionRegistry::RegisterFunctions(*Expressions.FunctionTable);
  for (Device* device : {&Phone, &Tablet}) {
    device->Expressions = &Expressions;
    device->Services = std::make_shared<backend::GameServices>(Players, nullptr);
    device->Start();
  }
}

void World::Begin(Device& device) {
  // A failed ASSERT returns from Begin only: a refused player means no city is tried, but the
  // calling test runs on.
  ASSERT_TRUE(device.Do<game::NewPlayer>(true)->IsSuccess());
  ASSERT_TRUE(device.Do<game::NewCity>("0", Now())->IsSuccess());
}

void World::Mark(Device& device) {
  const auto result = device.Do<game::CollectCityCurrency>("0", game::CollectCityCurrency::CollectReason::NORMAL,
                                                           std::vector<game::CurrencyPair>{{"Marker", 1}}, Now());
  ASSERT_TRUE(result->IsSuccess()) << result->ToString();
}

int32_t World::StoredChecksum() {
  // The stored save is read into a blob of its own, so no device's state enters the sum.
  game::PlayerBlob stored(Player, Shelf.Get({}, {}).get(), nullptr);
  stored.Deserialize(Players.save(Player).User, true);
  return stored.ComputeChecksum();
}

}  // namespace kit
