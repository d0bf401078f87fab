/*
 * Plays the minigame's board without waiting for real time. The constructor puts a copy of the
 * board into the dialog root, and each `play` advances it in steps of a sixtieth of a second until
 * it leaves the playing state. One board serves for all balls, so its routines are stopped and it
 * is restarted before each.
 */
#include "tests/kit/fair/fair.h"

#include "engine/scene/assets.h"
#include "engine/scene/world.h"

namespace kit {

Fair::Fair(const std::string& game)
    : player(screens.db, nullptr, pid, device, loggedIn),
      session{screens.db, player.Blob, *screens.systems->Context.DialogRoot, nullptr} {
  screens.root.LocalPlayerInfo = &player;
  auto state = std::make_shared<game::MinigameWinnings>();
  // Access by key is enough to create the entry, which has to exist before the board is
  // initialized.
  for (const char* key : {"_s", "usedBalls", "Coin", "EPYellow", "xouter", "xinner", "xmiddle"}) (*state)[key];
  player.Blob.Minigames.Set(game, state);
  const auto original = engine::load<engine::SceneObject>("Minigames/" + game);
  board = engine::copy(*original, screens.systems->Context.DialogRoot.get()).get<game::MinigamePachinko>();
  board->flyoffPrefab = {};  // these tests need no animation
  board->Initialize(session, 0, "City", game);
  screens.stage.frame();
}

Fair::Ball Fair::play(float swaying) {
  constexpr float kFrame = 1.0f / 60;
  if (++played_ % 64 == 0) screens.stage.frame();  // only a frame frees what has ended
  board->stopRoutines();
  board->Restart();
  board->Sway(swaying);
  board->Sway(kFrame);
  board->Drop();
  Ball ball;
  for (; board->GetState() == game::MinigamePachinko::State::PLAYING; ball.seconds += kFrame) {
    // Overwrites the earlier amounts, so `won` holds the latest totals and not a sum. They are
    // read before the step, as that may end the game.
    for (const auto& [item, amount] : board->Winnings()) ball.won.set(item, amount.Value());
    board->Advance(kFrame);
  }
  if (board->GetState() != game::MinigamePachinko::State::SUBRESULTS) return ball;
  ball.pocket = board->GetPocketId();
  for (const auto& [item, amount] : board->Winnings()) ball.won.set(item, amount.Value());
  board->object().each<game::MinigameTriggerCylinder>([&](const game::MinigameTriggerCylinder& pocket) {
    if (pocket.id == ball.pocket) ball.factor = pocket.GetMultiplier();
  });
  return ball;
}

}  // namespace kit
