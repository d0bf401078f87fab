// Base of all minigames. The totals are in the player's save under the game's id, so a game can be left at any time and
// continued later. The save is looked up each time, as the server may replace it.
#pragma once

#include "engine/scene/routine.h"
#include "game/data/save/player_records.h"
#include "game/transactions/actions/set_minigame_result.h"
#include "game/ui/screens/screen.h"

namespace game {

class GuitarPick;
class PlayerBlob;
struct CitySession;

class Minigame : public ScreenModel {
 public:
  using Amounts = base::OrderedMap<std::string, int32_t>;
  using ViewModelBase::Initialize;

  // `host`: the owner of the city with the game, 0 for the player. A game that was left continues with its first host.
  void Initialize(const CitySession& session, int64_t host, std::string cityId, std::string minigameId);

  float DurationSeconds = 10;  // of the lively part of a turn
  float MinigameTime = 0;      // seconds since the turn began

  int64_t Host() const { return host_; }
  bool IsOver() const { return hasEnded_; }
  const MinigameWinnings* Saved() const;  // null if the game has not begun
  int32_t Stored(std::string_view key) const;

  void InitWinnings(const std::string& item) { winnings_[item].SetValue(0); }
  void AddWinnings(std::string_view item, int32_t amount);
  void MultiplyWinnings(float factor);
  const MinigameWinnings& Winnings() const { return winnings_; }  // of the current turn

 protected:
  virtual Amounts GetInitialStatePayload() const = 0;
  virtual void Restore() = 0;  // continues from the stored state
  void Startup();
  // Adds to the stored amounts; unknown keys are ignored.
  void Save(const Amounts& added, std::function<void()> saved = {});
  void ShowCollect();  // ends the game and collects
  const CitySession* session_ = nullptr;
  MinigameWinnings winnings_;

 private:
  const PlayerBlob& blob() const;
  void store(const Amounts& totals, std::function<void()> saved);
  bool isCollected() const;  // whether the prizes were collected on another device
  void endUnpaid();
  engine::Routine endIfCollected();
  int64_t host_ = 0;
  bool hasBegun_ = false, hasEnded_ = false;
  std::string cityId_, id_;
  base::OffsetDate lastCollected_;  // when the game opened
};

// Opens a minigame, or continues it where the player left it.
void ShowMinigame(int64_t host, const std::string& minigame);

// An interrupted game in a neighbour's city continues at the next start. One that the player has closed stays closed
// until the next day, then it opens once more.
bool WasClosedToday(const std::string& minigame);

// A bubble that names the waiting game. Taps go to `owner`; remove it with GuitarPick::Kill.
GuitarPick& SpawnMinigamePick(const std::string& minigame, engine::SceneObject& owner, engine::SceneObject& follow);

}  // namespace game

BINDABLE(Minigame, ScreenModel, DurationSeconds);
