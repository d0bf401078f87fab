// What every game to play has in common: its totals live in the player's save under the game's id, so it can be left at
// any moment and goes on where it was. The save is asked anew each time; the server may have replaced it meanwhile.
#pragma once

#include "game/data/save/player_blob.h"
#include "game/transactions/actions/set_minigame_result.h"
#include "game/ui/screens/screen.h"

namespace game {

class GuitarPick;

class Minigame : public ScreenModel {
 public:
  using Amounts = base::OrderedMap<std::string, int32_t>;
  using ViewModelBase::Initialize;

  // `host`: whose city it stands in; 0: the player's own. A game that was left goes on with the host of its beginning.
  void Initialize(int64_t host, std::string cityId, std::string minigameId);

  float DurationSeconds = 10;  // of the lively part of a turn
  float MinigameTime = 0;      // of this turn

  int64_t Host() const { return host_; }
  bool IsOver() const { return over_; }
  const MinigameWinnings* Saved() const;  // none: it has not begun
  int32_t Stored(std::string_view key) const;

  void InitWinnings(const std::string& item) { winnings_[item].SetValue(0); }
  void AddWinnings(std::string_view item, int32_t amount);
  void MultiplyWinnings(float factor);
  const MinigameWinnings& Winnings() const { return winnings_; }  // of this turn

 protected:
  virtual Amounts GetInitialStatePayload() const = 0;
  virtual void Restore() = 0;  // goes on from what is stored
  void Startup();
  // Adds to what is stored; what the game does not know is left out.
  void Save(const Amounts& added, std::function<void()> saved = {});
  void ShowCollect();  // it is over
  MinigameWinnings winnings_;

 private:
  void store(const Amounts& totals, std::function<void()> saved);
  int64_t host_ = 0;
  bool over_ = false;
  std::string cityId_, id_;
};

// A game that is opened; where the player has left it, it goes on.
void ShowMinigame(int64_t host, const std::string& minigame);

// A game that was cut off goes on at the next start. One that the player has closed himself is left alone until the
// next day of games; then it opens once more, as its neighbour may offer another one and what was won would be out of
// reach.
bool WasClosedToday(int64_t host);

// A bubble that says which game waits there. Taps go to the owner, who takes it away again with GuitarPick::Kill.
GuitarPick& SpawnMinigamePick(const std::string& minigame, engine::SceneObject& owner, engine::SceneObject& follow);

}  // namespace game

BINDABLE(Minigame, ScreenModel, DurationSeconds);
