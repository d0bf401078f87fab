// Owns the run of the game: loads the definitions, logs the player in, brings the save into shape and drives the
// session from then on. It stands on an object of its own and survives the loads of scenes.
//
//   auto& game = engine::makeObject("Game").add<GameComponent>();
//   game.Begin({definitionsFile, playersFolder, port});
//   game.Started.on([&] { show(game.Root()); });
#pragma once

#include "engine/scene/component.h"
#include "engine/scene/object.h"
#include "game/data/definitions/proto_database.h"
#include "game/entry/session.h"
#include "game/shell/client_packages.h"
#include "sdk/device/kiln_preferences.h"

namespace game {

class GameComponent final : public engine::Component {
 public:
  struct Places {
    std::string definitions;  // the file with all records
    std::string player;       // the folder of the save
    int servicesPort = 0;     // 0: none, the player stays offline
  };
  void Begin(const Places& places);  // throws when there are no definitions
  ModelRoot* Root() { return started_ ? &session_->Root : nullptr; }
  base::Event<> Started;  // once: the player's city is there

  void onCreated() override;
  void onUpdate() override;
  void onLateUpdate() override;
  void onPaused(bool paused) override;
  void onDestroyed() override;

 private:
  base::Task<> begin(std::string folder);
  static void followLoggingRules(const IProtoDatabase& db);

  sdk::KilnPreferences preferences_;
  ProtoDatabase db_;
  base::Subscriptions definitions_;
  std::optional<ClientPackages> packages_;
  std::optional<Session> session_;
  bool started_ = false;
  base::Life life_;
};

}  // namespace game

template <>
struct base::Fields<game::GameComponent> {
  static constexpr std::span<const Entry> list{};
};
