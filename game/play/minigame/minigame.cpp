/*
 * Runs a minigame from its place in the to-do list to the collecting of its prizes. ShowMinigame
 * queues a controller, which opens the dialog, switches the music and hands the session to the
 * Minigame in it. Initialize has to come before Startup, which calls Restore once the save holds a
 * fitting state; Save then adds to those totals. ShowCollect or prizes collected elsewhere end the
 * game, and hasEnded_ lets both paths and the controller know. A separate preference remembers
 * which neighbours' games were closed today.
 */
#include "game/play/minigame/minigame.h"

#include <algorithm>

#include "base/text/text.h"
#include "game/city/board/gameboard_model.h"
#include "game/city/city_systems.h"
#include "game/data/definitions/proto_database.h"
#include "game/data/records/presentation.h"
#include "game/play/hud/hud_room.h"
#include "game/play/hud/hud_screens.h"
#include "game/play/minigame/minigame_day.h"
#include "game/play/minigame/minigame_system.h"
#include "game/shell/local_player_info.h"
#include "game/shell/model_root.h"
#include "game/shell/player_prefs.h"
#include "game/shell/sound.h"
#include "game/transactions/processor/detached.h"
#include "game/view/board/shown_board.h"

namespace game {

namespace {

constexpr PrefKey<std::string> kClosedMinigames{"closedMinigame"};  // a day, and the games that were closed on it
// The day stays at the front of the list. A list from another day is dropped whole: "412 GameA"
// read on day 413 gives just {"413"}.
std::vector<std::string> closedToday() {
  const std::string today = std::to_string(MinigameDay::Today());
  std::vector<std::string> closed = base::split(kClosedMinigames.Value(), " ");
  return !closed.empty() && closed.front() == today ? closed : std::vector{today};
}
// Removing before adding keeps a game from being listed twice, and writing back what closedToday
// returns clears out older days.
void setClosed(const std::string& minigame, bool isClosed) {
  std::vector<std::string> closed = closedToday();
  std::erase(closed, minigame);
  if (isClosed) closed.push_back(minigame);
  kClosedMinigames.Set(base::join(closed, " "));
}

class MinigameController final : public DialogController {
 public:
  // The game's id becomes the dialog's name, so Name() below is the key to its record and its
  // save.
  MinigameController(const CityRoot& root, int64_t host, std::string cityId, std::string minigame)
      : DialogController(std::move(minigame), MINIGAME), root_(root), host_(host), cityId_(std::move(cityId)) {}

  // The game continues behind other dialogs, and its result is shown to the end.
  void Suspend() override {}
  void Resume() override {}
  void Cleanup() override {
    // True only after Initialize got past its checks, so the city's theme is not restarted for a
    // game whose music never began, nor twice.
    if (std::exchange(isPlaying_, false)) RaiseAudio(root_.GameboardModel->IsVisiting() ? "VisitTheme" : "MainTheme");
    DialogController::Cleanup();
  }

 protected:
  std::string TemplatePath() const override {
    const auto* record = root_.ProtoDB->GetDataByTypeAndId<ProtoMinigame>(Name());
    return record ? record->PrefabPath : std::string();
  }
  void Initialize(engine::SceneObject& object) override {
    DialogController::Initialize(object);
    auto* game = object.get<Minigame>();
    if (!game || !root_.LocalPlayerInfo->Blob.Cities.ContainsKey(cityId_)) return Exit();
    isPlaying_ = true;
    // The same pieces leave as for the chest, which opens next: they must not come back in between.
    roomHold_ = HoldRoom({.hiddenButtons = {pieces::kBuildButton}, .panel = pieces::kNoPanel, .hidesQuestCard = true});
    if (ShownBoard* shown = root_.ShownBoard) shown->land.FinishUnlocks();
    RaiseAudio("MinigameMusic");
    // Set before the game starts, since its endings close the screen through this. The game has to
    // lock it for use, so it does not keep its own controller alive.
    game->Controller = std::static_pointer_cast<ModalController>(shared_from_this());
    game->Initialize(root_.Systems->Session, host_, cityId_, Name());
    game_ = engine::Ref<Minigame>(game);
    // Asked only after Initialize, because a continued game may have replaced the given host with
    // its first one. Opening takes the game off the closed list; leaving it early puts it back.
    if (game->Host() > 0) setClosed(Name(), false);
  }
  void WhenDialogLeaves() override {
    if (!game_ || !game_->IsOver() || root_.GameboardModel->IsVisiting())
      DialogController::WhenDialogLeaves();  // else the city stays dark until the chest is there
  }
  void WhenDialogIsHidden(const std::function<void()>& hidden) override {
    // Only an unfinished game in a neighbour's city is noted; the player's own games have host 0.
    if (game_ && game_->Host() > 0 && !game_->IsOver()) setClosed(Name(), true);
    DialogController::WhenDialogIsHidden(hidden);
  }

 private:
  const CityRoot& root_;
  const int64_t host_;
  const std::string cityId_;
  // Stays empty if Initialize exits early, hence the tests before each use.
  engine::Ref<Minigame> game_;
  bool isPlaying_ = false;
};

}  // namespace

// The city id is read now, so the game belongs to the current city even if the list shows it
// later.
void ShowMinigame(int64_t host, const std::string& minigame) {
  const ModelRoot& root = ModelRoot::Instance();
  root.InnerToDoList->Add(
      std::make_shared<MinigameController>(root, host, root.GameboardModel->CityId.Value(), minigame));
}

bool WasClosedToday(const std::string& minigame) {
  const std::vector<std::string> closed = closedToday();
  return std::ranges::find(closed, minigame) != closed.end();
}

const PlayerBlob& Minigame::blob() const { return session_->LocalBlob; }

void Minigame::Initialize(const CitySession& session, int64_t host, std::string cityId, std::string minigameId) {
  session_ = &session;
  host_ = host;
  cityId_ = std::move(cityId);
  id_ = std::move(minigameId);
  // Saved() needs session_ and id_, so they are set above. With a save, the stored host outranks
  // the argument, and a save without a stored host counts as the player's own.
  const auto* cityData = Saved() ? blob().Cities.TryGetValue(cityId_) : nullptr;
  if (cityData) host_ = (*cityData)->MinigameHosts.valueOr(id_, 0);
  // The mark that isCollected compares with: a later time in the save means that the prizes were
  // collected since.
  lastCollected_ = blob().LastMinigameTimes.valueOr(id_, {});
  ViewModelBase::Initialize();
  listen(blob().Minigames.CollectionModified, [this](const auto&) {
    if (hasBegun_ && !hasEnded_) start(endIfCollected());
  });
}

// True if the prizes were collected after this game was opened, even if a late turn has begun the next game since.
bool Minigame::isCollected() const { return !Saved() || blob().LastMinigameTimes.valueOr(id_, {}) > lastCollected_; }

// A sync takes the server's save first, and then repeats the latest turns on it.
engine::Routine Minigame::endIfCollected() {
  // Judged at once, the save might still lack the turns about to be repeated on it, and a running
  // game would be closed.
  co_yield engine::Seconds{1};
  if (isCollected()) endUnpaid();
}

// The player has collected the prizes on another device.
void Minigame::endUnpaid() {
  // Closes at most once, and not at all after ShowCollect, which sets the same flag.
  if (std::exchange(hasEnded_, true)) return;
  if (const auto screen = Controller.lock()) screen->Close();
}

// Do not keep the pointer across a sync or a commit; ask again, as the save may have been
// replaced.
const MinigameWinnings* Minigame::Saved() const {
  const auto* winnings = blob().Minigames.TryGetValue(id_);
  return winnings ? winnings->get() : nullptr;
}

int32_t Minigame::Stored(std::string_view key) const {
  const MinigameWinnings* state = Saved();
  const Observable<int32_t>* value = state ? state->find(key) : nullptr;
  return value ? value->Value() : 0;
}

// Only items announced with InitWinnings can grow; others are ignored.
void Minigame::AddWinnings(std::string_view item, int32_t amount) {
  if (Observable<int32_t>* winnings = winnings_.find(item)) winnings->SetValue(winnings->Value() + amount);
}

void Minigame::MultiplyWinnings(float factor) {
  // Each amount is cut to a whole number by itself: 5 times 1.5 gives 7.
  for (auto& [item, amount] : winnings_)
    amount.SetValue(static_cast<int32_t>(static_cast<float>(amount.Value()) * factor));
}

void Minigame::Startup() {
  const MinigameWinnings* state = Saved();
  bool fits = state != nullptr;  // the board's prizes may have changed since
  // InitWinnings must have run for all prizes before this. A single item that the save lacks makes
  // the game start over from its initial payload.
  for (const auto& [item, amount] : Winnings()) fits = fits && state->contains(item);
  const auto begin = [this] {
    hasBegun_ = true;
    Restore();
  };
  if (fits) return begin();
  // hasBegun_ is still false during this commit, so the change it makes to the save does not start
  // the check for collected prizes.
  store(GetInitialStatePayload(), begin);
}

void Minigame::Save(const Amounts& added, std::function<void()> saved) {
  // Also covers a save that is gone, so Saved() can be dereferenced below. The callback is not
  // called on this path.
  if (isCollected()) return endUnpaid();
  Amounts totals;
  // Full totals are written, not differences: 40 stored and 5 added give 45, and keys without an
  // addition keep their amount.
  for (const auto& [key, amount] : *Saved()) totals.set(key, amount.Value() + added.valueOr(key, 0));
  store(totals, std::move(saved));
}

void Minigame::store(const Amounts& totals, std::function<void()> saved) {
  std::vector<MinigameResult> results;
  for (const auto& [key, amount] : totals) results.push_back({key, amount});
  CommitDetached(session_->Processor, std::make_shared<SetMinigameResult>(host_, cityId_, id_, std::move(results)),
                 [self = engine::Ref<Minigame>(this), saved = std::move(saved)] {
                   // The commit may finish after the game has been destroyed; the callback, which
                   // may use the game, is then skipped.
                   if (self && saved) saved();
                 });
}

void Minigame::ShowCollect() {
  // Set before closing: the controller asks IsOver while the dialog leaves, and collecting must
  // not look like a collection on another device.
  hasEnded_ = true;
  const auto screen = Controller.lock();
  if (!screen) return;
  // City and id are copied because the game may be gone once the screen has closed.
  screen->Close([city = cityId_, id = id_] {
    ShowMinigameWinnings(city, id, [id] { MinigameSystem::Instance().MinigamePlayed(id); });
  });
}

}  // namespace game
