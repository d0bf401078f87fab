/*
 * Starts the player's session and brings in the scene "City" once the player wants it and the
 * session has a root. A tap on "Play" and Enter() record the same wish, and the session's Started
 * event tries again, so wish and session may come in either order. The routine show() then waits
 * for the load and hands the root and the texts to the city.
 */
#include "app/city.h"

#include "base/io/files.h"
#include "engine/scene/world.h"
#include "engine/ui/widgets/button.h"
#include "game/entry/game_component.h"
#include "game/entry/types.h"
#include "game/play/player_city.h"

namespace app {

struct City::Parts {
  engine::App& game;
  game::GameTexts texts;
  engine::Ref<game::GameComponent> session;
  base::Subscription started, tapped;
  std::shared_ptr<engine::SceneLoad> loading;
  bool wanted = false;

  void enter() {
    // A call that comes too early does nothing, but `wanted` stays set for the next one. `loading`
    // is not cleared afterwards, so a second tap starts no second load.
    if (!wanted || loading || !session || !session->Root()) return;
    loading = game.scenes().load("City");
    session->start(show(this));
  }
  static engine::Routine awaitButton(Parts* self) {
    engine::SceneObject* button = nullptr;
    while (!(button = self->game.world().find("Play"))) co_yield engine::NextFrame{};
    self->tapped = button->get<engine::Button>()->clicked.on([self] {
      self->wanted = true;
      self->enter();
    });
  }
  static engine::Routine show(Parts* self) {
    co_yield self->loading;
    if (auto* city = self->game.world().first<game::PlayerCity>()) city->Show(*self->session->Root(), self->texts);
  }
};

City::City(engine::App& game, const CityPlaces& places)
    : parts_(new Parts{.game = game,
                       .texts = {base::joinPath(places.content, "built-in"), base::joinPath(places.content, "text")}}) {
  game::registerGameTypes();
  auto& session = engine::makeObject("Game").add<game::GameComponent>();
  parts_->session = engine::Ref<game::GameComponent>(&session);
  // Subscribed before Begin() below, so that the event cannot come unheard.
  parts_->started = session.Started.on([parts = parts_.get()] { parts->enter(); });
  session.start(Parts::awaitButton(parts_.get()));
  session.Begin({base::joinPath(places.content, "data/game.protodb"), places.player, places.servicesPort});
}

City::~City() = default;

void City::Enter() {
  parts_->wanted = true;
  parts_->enter();
}

}  // namespace app
