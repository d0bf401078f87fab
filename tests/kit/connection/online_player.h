// A player's device with its realtime connection, for messages to players:
//
//   kit::OnlinePlayer ada(backend, 20000000001);
//   ada.until([&] { return heard; });
#pragma once

#include "backend/services/realtime.h"
#include "sdk/services/realtime/package.h"
#include "tests/kit/connection/player.h"

namespace kit {

struct OnlinePlayer : Player {
  enum class Transport : uint8_t { Tcp, WebSocket };
  OnlinePlayer(backend::Backend& backend, int64_t number, Transport transport = Transport::Tcp)
      : Player(backend, number) {
    sdk::TesselSettings settings;
    settings.Port = backend.address().port;
    // Only the first four letters, http, are replaced, so https turns into wss. The address has to
    // end with a slash.
    settings.WebSocketUri = "ws" + backend.url().substr(4) + "tessel";
    settings.UseWebSocket = transport == Transport::WebSocket;
    settings.JitterStrategy = sdk::JitterStrategy::Full;
    settings.ReconnectionInterval = base::TimeSpan::exactSeconds(0.1);
    common.emplace(connection.client, connection.client->Settings());
    channel.emplace(&*common, connection.dispatcher, settings.Build());
    channel->Client()->EstablishSession(token(), sdk::Snid::QisGameAccount, "7");
    // The constructor returns only when the player is authenticated, so tests can send at once.
    until([&] { return channel->Client()->IsAuthenticated(); });
  }
  ~OnlinePlayer() { common->Dispose(); }

  void until(const std::function<bool()>& reached, Place place = Place::current()) const {
    // Each round steps the connection, without which no answer would arrive.
    waitUntil(
        reached, [&] { connection.step(); }, place);
  }

  // The channel holds a pointer to common, so common is made first and, as members are destroyed
  // in reverse, goes last.
  std::optional<sdk::ServicesCommonPreconfiguredClientPackage> common;
  std::optional<sdk::TesselPackage> channel;
};

}  // namespace kit
