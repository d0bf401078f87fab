// Gives a player a city on the server, and returns the name of the text that holds this week's visits there.
#pragma once

#include "backend/front/backend.h"
#include "backend/players/players.h"
#include "base/tasks/clock.h"
#include "game/transactions/actions/visit_text.h"

namespace kit {

inline std::string makeVisitableCity(backend::Backend& backend, sdk::Pid host) {
  backend.loop().call(
      [&] { backend.find<backend::Players>()->writeSave(host, {.BlobText = R"({"Cities":{"0":{}}})", .Cas = 1}); });
  return game::VisitText::BlobName("0", game::VisitText::Week(base::offsetNow()));
}

}  // namespace kit
