/*
 * Sets up the shared server and both devices, and gives tests the steps that they repeat: making a
 * player, adding a countable item, syncing, moving the clock and checking the stored save. Actions
 * run on a device, while storedChecksum reads the server's copy directly.
 */
#include "tests/kit/game_server/world.h"

#include <gtest/gtest.h>

#include "backend/game/action_services.h"
#include "game/data/expressions/simple_functions.h"
#include "game/transactions/actions/collect_city_currency.h"
#include "game/transactions/actions/new_city.h"
#include "game/transactions/actions/new_player.h"
#include "game/transactions/actions/registry.h"

namespace kit {

World::World(backend::GameServerOptions options) : server(players, definitions, options) {
  game::RegisterActions();
  game::TransactionExpressionFunctionRegistry::RegisterFunctions(*expressions.FunctionTable);
  for (Device* device : {&phone, &tablet}) {
    // Expressions and services must be in place before start().
    device->expressions = &expressions;
    device->services = std::make_shared<backend::ActionServices>(players, nullptr);
    device->start();
  }
}

void World::createPlayer(Device& device) {
  // A failed assertion leaves this function only: no city is made, but the calling test goes on.
  ASSERT_TRUE(device.run<game::NewPlayer>(true)->IsSuccess());
  ASSERT_TRUE(device.run<game::NewCity>("0", now())->IsSuccess());
}

void World::addMarker(Device& device) {
  const auto result = device.run<game::CollectCityCurrency>("0", game::CollectCityCurrency::CollectReason::NORMAL,
                                                            std::vector<game::CurrencyPair>{{"Marker", 1}}, now());
  ASSERT_TRUE(result->IsSuccess()) << result->ToString();
}

void World::syncBoth() {
  // The phone goes first, so what the tablet sends can reach it only in the next round.
  for (int i = 0; i < 3; ++i) {
    for (Device* device : {&phone, &tablet}) device->processor().SynchronizeAsync().value();
  }
  for (Device* device : {&phone, &tablet}) device->processor().PullAsync().value();
}

void World::moveClock(base::TimeSpan offset) {
  // The clock changes before the restart, so both games start on the new time.
  clock->changeDeviceClock(offset);
  base::syncUtc();
  for (Device* device : {&phone, &tablet}) device->kill(), device->start();
}

int32_t World::storedChecksum() {
  game::PlayerBlob blob(player, definitions.get({}, {}).get(), nullptr);
  blob.Deserialize(players.readSave(player).BlobText);
  return blob.ComputeChecksum();
}

}  // namespace kit
