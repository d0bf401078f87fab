/*
 * Runs a pachinko game, from choosing the bumpers to saving what each ball wins. Begin prepares
 * the board; Restart then builds a fresh simulation for each ball, and onUpdate drives it
 * according to turn_. A fall ends in End, which the ball calls from within a simulation step, or
 * in returnRestingBall. What the screen sees is derived from turn_, the winnings and the save, so
 * code that changes one of them must also notify the properties that depend on it.
 */
#include "game/play/minigame/pachinko.h"

#include <glm/geometric.hpp>
#include <glm/gtc/constants.hpp>

#include "engine/scene/frame_time.h"
#include "engine/scene/world.h"
#include "game/city/board/city_session.h"
#include "game/data/definitions/proto_database.h"
#include "game/data/progress/daily_task_helper.h"
#include "game/data/records/currencies.h"
#include "game/data/records/project.h"
#include "game/data/save/player_blob.h"
#include "game/play/hud/hud_screens.h"
#include "game/play/minigame/minigame_day.h"
#include "game/shell/short_number.h"
#include "game/shell/sound.h"
#include "game/shell/statistics.h"
#include "game/ui/motion/motions.h"

namespace game {

namespace {

constexpr const char* kUsedBalls = "usedBalls";
constexpr const char* kPocketPrefix = "x";  // prefix of a pocket's id
// A page of 1000 points limits the amount per hit, before multipliers, to at most 40 and at least
// 2.
constexpr int32_t kHitsForPage = 25, kMaxHitsForPage = 400;
constexpr int32_t kSecondsOfEarningsPerHit = 30;  // of what the player's city earns; a good game has 20 hits
constexpr float kSwingWidth = 180;                // units to each side
constexpr float kStillDistance = 2, kStillSeconds = 3, kLongestBallSeconds = 60;

}  // namespace

void MinigamePachinko::onStarted() {
  if (IsInitialized()) Begin();
}

void MinigamePachinko::Begin() {
  dropPosition_ = PartPlace(*ball, object()).middle;
  // Must precede the loop, which takes its ids from the chosen bumpers, and Startup, since
  // prizeDay_ is set here and belongs to the initial payload.
  chooseBumpers();
  object().each<MinigameCollisionSphere>([this](MinigameCollisionSphere& part) { InitWinnings(part.id); });
  Startup();
  track("start", {}, 1);
}

const MinigamePachinko::Object& MinigamePachinko::bumperFor(std::string_view currency) const {
  if (currency == "EPYellow") return EPYellowBumper;
  if (currency == "EPGreen") return EPGreenBumper;
  if (currency == "EPViolet") return EPVioletBumper;
  if (currency == "EPPink") return EPPinkBumper;
  if (currency == "EPWhite") return EPWhiteBumper;
  return CoinBumper;
}

// The points for the next page of each unfinished book, by currency.
static base::OrderedMap<std::string, int32_t> wantedPoints(const CitySession& session) {
  base::OrderedMap<std::string, int32_t> points;
  const auto& progress = session.LocalBlob.ProjectScheduleProgress;
  for (const ProtoProjectSchedule& schedule : session.ProtoDB.GetDataByType<ProtoProjectSchedule>()) {
    const int32_t* finishedPages = progress.TryGetValue(schedule.id);
    // The number of finished pages is also the index of the next one: after 3 pages it is
    // ProjectChoices[3]. A book without a record starts at 0, and a finished book gets no entry.
    const auto next = static_cast<size_t>(finishedPages ? std::max(*finishedPages, 0) : 0);
    if (next < schedule.ProjectChoices.size()) points.set(schedule.ItemId, schedule.ProjectChoices[next].Points);
  }
  return points;
}

// The least that a hit pays in coins. During a visit the board shows the neighbour's income, so this asks the save.
static int32_t coinsPerHit(const CitySession& session) {
  const auto* home = session.LocalBlob.Cities.TryGetValue("0");
  const int32_t perHour = home ? (*home)->AverageCurrencyPerHour.Items().valueOr(kCoin, 0) : 0;
  // With 30 seconds per hit the divisor is 120, so 12000 coins per hour come to 100 per hit before
  // rounding. The division itself drops any remainder.
  return static_cast<int32_t>(RoundNumber(perHour / (3600 / kSecondsOfEarningsPerHit)));
}

// A neighbour's board pays in the currencies of that day. A setting changes the value of points for books that are
// already full.
void MinigamePachinko::chooseBumpers() {
  // A game resumed on a later day keeps the day it began on, so that its bumpers still match the
  // saved currencies.
  prizeDay_ = Saved() ? GetSalt() : MinigameDay::Today();
  const auto currencies = MinigameDay::GetCurrenciesForPlayer(MinigameDay::Seed(prizeDay_, Host()));
  const base::OrderedMap<std::string, int32_t> pages = wantedPoints(*session_);
  const int32_t coins = coinsPerHit(*session_);
  const int32_t fullBookMultiplier = session_->ProtoDB.SettingAsInt("MinigamePegMultiplierFromCompletedProjectChains");
  for (MinigamePachinkoBumper* placeholder : object().all<MinigamePachinkoBumper>()) {
    const bool isSecond = placeholder->type == MinigamePachinkoBumper::Type::B;
    // Only a visit uses the day's currencies; at home the two defaults apply. If the chosen bumper
    // is not set, the placeholder stays as it is.
    const Object& chosen = Host() > 0 ? bumperFor(currencies[isSecond]) : isSecond ? DefaultBumperB : DefaultBumperA;
    if (!chosen) continue;
    engine::SceneObject& old = placeholder->object();
    engine::SceneObject& instance = engine::copy(*chosen, old.parent(), engine::Attach::Fresh);
    instance.setSiblingIndex(old.siblingIndex());
    instance.transform().setPosition(old.transform().position());
    if (auto* bumper = instance.get<MinigameCollisionSphere>()) {
      bumper->multiplier *= placeholder->Multiplier;
      // With an amount of 10, a page of 100 points lowers it to 4, one of 1000 leaves it, and one
      // of 8000 raises it to 20.
      const int32_t* page = pages.find(bumper->id);
      if (!page) bumper->multiplier *= fullBookMultiplier;
      // A page takes all points, so a beginner's cheap pages would waste the usual amount; an expensive one needs more.
      if (page)
        bumper->amount = std::max(std::min(bumper->amount, std::max(1, *page / kHitsForPage)), *page / kMaxHitsForPage);
      if (bumper->id == kCoin) bumper->amount = std::max(bumper->amount, coins);
    }
    engine::destroy(engine::Ref<engine::SceneObject>(old));
  }
}

Minigame::Amounts MinigamePachinko::GetInitialStatePayload() const {
  Amounts payload{{SetMinigameResult::kStartDayId, prizeDay_}, {kUsedBalls, 0}};
  for (const auto& [item, amount] : Winnings()) payload.set(item, 0);
  object().each<MinigameTriggerCylinder>(
      [&](const MinigameTriggerCylinder& pocket) { payload.set(kPocketPrefix + pocket.id, 0); });
  return payload;
}

void MinigamePachinko::Restore() {
  Restart();
  if (GetBalls() < 1) {  // the app was closed after the last ball: only the chest is left
    ShowCollect();
    LeaveVisit();
    return;
  }
  // The counters are made once, and before refreshTotals, which visits only the totals that
  // buildScores has added.
  if (!std::exchange(hasBuiltScores_, true)) buildScores();
  refreshTotals();
}

void MinigamePachinko::buildScores() {
  const auto add = [](const Object& original, const Object& anchor, const std::string& item,
                      const Observable<int32_t>& amount) -> MinigameScore* {
    if (!original || !anchor) return nullptr;
    engine::SceneObject& instance = engine::copy(*original, anchor.get(), engine::Attach::Fresh);
    auto* score = instance.below<MinigameScore>(engine::Search::All);
    if (score) score->Initialize(item, amount);
    return score;
  };
  for (const Object& anchor : {resultsAnchor, scoreAnchor}) {
    if (anchor) engine::destroyChildren(*anchor);
  }
  // Not null here: without a save GetBalls gives 0, and Restore returns before it builds.
  const MinigameWinnings* state = Saved();
  for (const Currency& currency : kCurrencies) {
    if (state->contains(currency.id)) shownTotals_[currency.id];  // add all first, as each keeps its place from then on
  }
  // Each score keeps a pointer to the Observable it is given, so entries of shownTotals_ must not
  // be removed or replaced while the scores exist.
  for (const auto& [item, total] : shownTotals_) {
    add(scorePrefab, scoreAnchor, item, total);
    if (const Observable<int32_t>* winnings = Winnings().find(item))
      results_.emplace_back(add(resultPrefab ? resultPrefab : scorePrefab, resultsAnchor, item, *winnings));
  }
}

void MinigamePachinko::refreshTotals() {
  for (auto& [item, total] : shownTotals_) total.SetValue(Stored(item));
}

void MinigamePachinko::Restart() {
  lowerPocket();
  turn_ = Turn::Swaying;
  skipsResult_ = false;
  swingSeconds_ = MinigameTime = restSeconds_ = 0;
  pocket_ = {};
  // Drops all shapes of the last ball. The ball, bumpers and pockets hold raw pointers into the
  // simulation, so each must be initialized again before the next step.
  simulation_ = std::make_unique<MinigamePhysics::Simulation>();
  simulation_->gravity = {0, -gravity, 0};
  object().each<MinigameCollisionPlane>([this](MinigameCollisionPlane& part) { part.Initialize(*this); });
  object().each<MinigameCollisionCapsule>([this](MinigameCollisionCapsule& part) { part.Initialize(*this); });
  object().each<MinigameCollisionSphere>([this](MinigameCollisionSphere& part) { part.Initialize(*this); });
  // The saved count of uses feeds the pocket's multiplier, so a pocket's worth can change from
  // ball to ball.
  object().each<MinigameTriggerCylinder>(
      [this](MinigameTriggerCylinder& part) { part.Initialize(*this, Stored(kPocketPrefix + part.id)); });
  ball->Initialize(*this, dropPosition_);
  if (resultPlace_ && resultsNode) resultsNode->transform().setLocalPosition(*resultPlace_);
  MultiplyWinnings(0);
  NotifyPropertiesChanged({"GetState", "GetBalls", "GetNextKey", "GetTimePercent"});
}

void MinigamePachinko::onUpdate() {
  if (!simulation_ || !ball) return;
  const auto seconds = engine::frameSeconds();
  ball->Hide((turn_ == Turn::Swaying || turn_ == Turn::NextBallWaits) && GetBalls() < 1);  // none after the last one
  if (isTurnOver() && carrier) {      // the next swing begins in the middle
    constexpr float kReturnRate = 8;  // share of the way per second
    // The exponential makes the return independent of the frame rate: at 60 frames per second
    // about 87.5% of the distance is left after one frame, and about 13.5% after a quarter of a
    // second.
    MoveCarrier(object().transform().toLocal(carrier->transform().position()).x * std::exp(-kReturnRate * seconds));
  }
  if (turn_ == Turn::Swaying) {
    Sway(seconds);
  } else if (turn_ != Turn::NextBallWaits) {
    Advance(seconds);
  } else {  // the next ball waits while the result is shown
    const float x = carrier ? object().transform().toLocal(carrier->transform().position()).x : 0;
    ball->SetPosition({x, dropPosition_.y, dropPosition_.z}, seconds);
  }
  ball->Show(seconds);
}

void MinigamePachinko::Sway(float seconds) {
  swingSeconds_ += seconds;
  // Starts in the middle. With a startFrequency of 0.5 the ball is at x = 180 after half a second
  // and back in the middle after one.
  const float x = std::sin(swingSeconds_ * startFrequency * glm::two_pi<float>()) * kSwingWidth;
  ball->SetPosition({x, dropPosition_.y, dropPosition_.z}, seconds);
  if (carrier) MoveCarrier(x);
}

void MinigamePachinko::MoveCarrier(float x) {
  const glm::vec3 position = object().transform().toLocal(carrier->transform().position());
  carrier->transform().setPosition(object().transform().toWorld({x, position.y, position.z}));
}

void MinigamePachinko::Advance(float seconds) {
  simulation_->Update(seconds);
  MinigameTime += seconds;
  NotifyPropertyChanged("GetTimePercent");
  // The step above may have called End, and a ball lying in its pocket must not be returned for
  // resting.
  if (!isTurnOver()) returnRestingBall(seconds);
}

// A ball that lies outside every pocket, or never comes to rest, is returned, so that each turn ends.
void MinigamePachinko::returnRestingBall(float seconds) {
  const glm::vec3& position = ball->Body().position;
  // Compared with the place where it last counted as moved, not with the last frame: a ball that
  // creeps 1 unit per second passes 2 units before the 3 seconds are over, and is not taken for
  // resting.
  const bool hasMoved = glm::distance(position, restPlace_) > kStillDistance;
  if (hasMoved) restPlace_ = position;
  restSeconds_ = hasMoved ? 0 : restSeconds_ + seconds;
  if (restSeconds_ > kStillSeconds || MinigameTime > kLongestBallSeconds) returnBall();
}

// Undoes the count from Drop and gives up what was collected. With the winnings at 0 and the turn
// over, GetState gives MULLIGAN.
void MinigamePachinko::returnBall() {
  turn_ = Turn::Over;
  MultiplyWinnings(0);
  countUsedBalls(-1);
  start(offerAgain());
}

// With a short delay, so that the player first sees where the ball went.
engine::Routine MinigamePachinko::offerAgain() {
  co_yield engine::Seconds{0.5};
  RaiseAudio("sndUIAlert");
  NotifyPropertiesChanged({"GetAgainKey", "GetState"});
}

void MinigamePachinko::PlayAgain() {
  if (turn_ != Turn::Over) return;
  turn_ = Turn::NextBallWaits;
  start(acceptOffer());
}

engine::Routine MinigamePachinko::acceptOffer() {
  constexpr float kSeconds = 0.15f;
  if (againNode) PlayExits(*againNode, kSeconds);
  co_yield engine::Seconds{kSeconds};
  Restore();
}

void MinigamePachinko::Drop() {
  constexpr float kIgnoresTouchSeconds = 0.3f;  // one meant for the sheet that has just closed
  if (turn_ != Turn::Swaying || GetBalls() < 1 || (resultPlace_ && swingSeconds_ < kIgnoresTouchSeconds)) return;
  turn_ = Turn::Falling;
  // Counted at the drop, so closing the app during the fall does not give the ball back;
  // returnBall does.
  countUsedBalls(1);
  track("drop", {}, GetBalls());
  NotifyPropertyChanged("GetState");
}

void MinigamePachinko::CountUsedPocket() {
  if (GetState() == State::SUBRESULTS) return Next();  // already saved
  if (turn_ != Turn::Over) return;
  turn_ = Turn::NextBallWaits;
  // Restore waits for the callback, because Restart reads the new count to set the pocket's
  // multiplier.
  Save({{kPocketPrefix + GetPocketId(), 1}}, [this] { Restore(); });
}

// Takes a change, not a total: 1 for a drop, -1 for a returned ball.
void MinigamePachinko::countUsedBalls(int32_t count) {
  Save({{kUsedBalls, count}}, [this] { NotifyPropertiesChanged({"GetBalls", "GetNextKey"}); });
}

void MinigamePachinko::End(const MinigamePhysics::CollisionShape& shape) {
  // The ball can report its pocket again while it lies there; without this check it would be paid
  // twice.
  if (isTurnOver()) return;
  turn_ = Turn::Over;
  object().each<MinigameTriggerCylinder>([&](MinigameTriggerCylinder& pocket) {
    if (pocket.SetResult(&shape)) pocket_ = engine::Ref<MinigameTriggerCylinder>(&pocket);
  });
  // The currencies are added up only to tell whether there is anything to multiply. If not, the
  // ball is returned, while a pocket_ that was reached stays set and decides the text from
  // GetAgainKey.
  int64_t sum = 0;
  for (const auto& [item, amount] : winnings_) sum += amount.Value();
  if (sum < 1 || !pocket_) {
    if (pocket_) RaiseAudio(smallerPfxSoundId);
    return returnBall();
  }
  const int32_t factor = pocket_->GetMultiplier();
  // The first map keeps the plain amounts for the display, the second the multiplied ones: 40 at
  // factor 3 goes to showResult as 40 and is saved as 120, together with one more use of the
  // pocket.
  Amounts winnings, stored{{kPocketPrefix + pocket_->id, 1}};
  for (const auto& [item, amount] : winnings_) {
    winnings.set(item, amount.Value());
    stored.set(item, amount.Value() * factor);
    track("collect", item + ":" + std::to_string(amount.Value()), GetBalls());
  }
  // Comes before the routines start, so that closing the app during the show loses nothing.
  Save(stored);
  for (const auto& score : results_) {  // fill the sheet before its first frame
    if (!score) continue;
    score->object().setActive(score->GetAmount() > 0);
    score->Explain(score->GetAmount(), factor);
  }
  start(showSparks(pocket_));
  start(showResult(pocket_, std::move(winnings), factor));
  NotifyPropertiesChanged({"GetPocketId", "GetState"});
}

bool MinigamePachinko::OnBackButton() {
  if (GetState() == State::PLAYING) return true;  // the ball would be lost, with all that it has hit
  const bool isOver = GetBalls() < 1 && GetState() == State::SUBRESULTS;
  if (isOver) Next();
  return isOver;
}

// The order of the checks matters: during a fall the winnings may already be above 0, yet the
// state is PLAYING until the turn is over.
MinigamePachinko::State MinigamePachinko::GetState() const {
  if (turn_ == Turn::Swaying) return State::STARTING;
  if (turn_ == Turn::Falling) return State::PLAYING;
  for (const auto& [item, amount] : Winnings()) {
    if (amount.Value() > 0) return State::SUBRESULTS;
  }
  return State::MULLIGAN;
}

std::string MinigamePachinko::GetNextKey() const {
  return GetBalls() > 0 ? "Minigame_Next" : Host() > 0 ? "Minigame_TakeHome" : "Minigame_Open";
}

int32_t MinigamePachinko::GetSalt() const { return Stored(SetMinigameResult::kStartDayId); }
int32_t MinigamePachinko::GetBalls() const { return Saved() ? numBalls - Stored(kUsedBalls) : 0; }

// Clamped because MinigameTime can run past DurationSeconds; 15 of 60 seconds give 0.75.
float MinigamePachinko::GetTimePercent() const { return std::clamp(1 - MinigameTime / DurationSeconds, 0.0f, 1.0f); }

void MinigamePachinko::track(const char* action, base::OptText family, int64_t value) const {
  const int32_t score = DailyTaskHelper::CalculateCityScore(session_->ProtoDB, session_->LocalBlob);
  TrackCount({.counter = "game_action",
              .kingdom = "recreation",
              .phylum = "stadium",
              .class_ = action,
              .family = std::move(family),
              .genus = std::to_string(score),
              .value = value});
}

}  // namespace game
