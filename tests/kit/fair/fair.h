// The board of the shipped game without a player: balls fall one after the other, as fast as the machine can.
//
//   kit::Fair fair;
//   const kit::Fair::Ball ball = fair.play(1.2f);   // released after 1.2 seconds of swaying
#pragma once

#include "game/city/board/city_session.h"
#include "game/play/minigame/pachinko.h"
#include "game/shell/local_player_info.h"
#include "tests/kit/screens/screens.h"

namespace kit {

struct Fair {
  struct Ball {
    std::string pocket;  // empty: it won nothing, or came to rest beside all of them
    int32_t factor = 0;
    float seconds = 0;
    base::OrderedMap<std::string, int32_t> won;  // before the factor
  };
  explicit Fair(const std::string& game = "Pachinko");
  Ball play(float swaying);

  Screens screens;
  game::Observable<sdk::Pid> pid{sdk::Pid(20000000001)};
  game::Observable<int64_t> device{1};
  game::Observable<bool> loggedIn{true};
  game::LocalPlayerInfo player;
  game::CitySession session;
  game::MinigamePachinko* board = nullptr;

 private:
  int played_ = 0;
};

}  // namespace kit
