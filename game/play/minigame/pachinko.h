// A ball sways over the board until the player drops it, bounces from bulb to bulb, collects prizes, and ends in a
// pocket that multiplies them. The winnings are saved at once, before they are shown.
//
//   opened -> (swaying -> tap -> falling -> pocket -> result) for each ball -> the winnings are collected
#pragma once

#include "game/play/minigame/minigame.h"
#include "game/play/minigame/parts.h"
#include "game/ui/screens/back_button.h"

namespace game {

class MinigamePachinko final : public Minigame, public IBackButtonHandler {
 public:
  enum class State : int32_t { STARTING, PLAYING, SUBRESULTS, MULLIGAN, RESULTS };
  using Object = engine::Ref<engine::SceneObject>;

  // ---- set by templates ----
  engine::Ref<MinigameBall> ball;
  Object carrier;  // sways with the ball and stays where it was dropped
  float gravity = 120, startFrequency = 0.5f, startMomentum = 0.5f;
  int32_t numBalls = 3;
  Object EPGreenBumper, EPYellowBumper, EPPinkBumper, EPWhiteBumper, EPVioletBumper, CoinBumper;
  Object DefaultBumperA, DefaultBumperB;  // for the player's own city
  Object flyoffPrefab, flyoffAnchor, scorePrefab, scoreAnchor, resultPrefab, resultsAnchor;
  Object resultsNode, resultsOffscreen, labelTargetAnchor, pfxTarget;
  Object againNode;     // offers the ball again
  Object winnerAnchor;  // laid out like the row of pockets, but drawn above the dark overlay
  engine::Curve resultX = engine::Curve::ease(), resultY = engine::Curve::ease(), resultScale = engine::Curve::ease(),
                revealScale = engine::Curve::ease();  // over 0 to 1
  std::string smallerPfxSoundId, biggerPfxSoundId;
  int32_t multiplierThreshold = 4;  // multipliers from here on get the bigger effect
  float resultAnimationSeconds = 1, resultPauseSeconds = 0.5f, resultRollupSeconds = 1, resultDurationSeconds = 1,
        resultOffscreenSeconds = 1;

  // ---- for the screen ----
  State GetState() const;
  int32_t GetBalls() const;                                                          // balls left
  int32_t GetSalt() const;                                                           // the day on which it began
  float GetTimePercent() const;                                                      // time left, from 1 to 0
  std::string GetPocketId() const { return pocket_ ? pocket_->id : std::string(); }  // the pocket with the ball
  std::string GetNextKey() const;                                                    // for the button of a result
  std::string GetAgainKey() const { return pocket_ ? "Minigame_Again_Door" : "Minigame_Again_Text"; }  // for a retry

  // ---- touches ----
  void Drop();
  void Next() { skipsResult_ = true; }  // skips the result
  bool OnBackButton() override;         // opens the chest once it is offered; before that, closes between two balls
  void Restore() override;              // starts the next ball
  void PlayAgain();  // accepts the offer of another try, and starts the next ball once the offer has left the screen
  void CountUsedPocket();  // `PlayAgain`, but counts the pocket as used although there was nothing to multiply

  // ---- for its pieces, and for playing without a screen ----
  void Begin();
  void Restart();
  void Sway(float seconds);
  void MoveCarrier(float x);
  void Advance(float seconds);
  void End(const MinigamePhysics::CollisionShape& pocket);
  MinigamePhysics::Simulation& Physics() { return *simulation_; }

  void onStarted() override;
  void onUpdate() override;

 private:
  enum class Turn : uint8_t {
    Swaying,  // until the player drops the ball
    Falling,
    Over,          // the ball is in a pocket, or reached none
    NextBallWaits  // over the board, until the result or the offer of another try has left
  };
  bool isTurnOver() const { return turn_ == Turn::Over || turn_ == Turn::NextBallWaits; }

  Amounts GetInitialStatePayload() const override;
  void chooseBumpers();
  const Object& bumperFor(std::string_view currency) const;
  void buildScores();
  void refreshTotals();
  void countUsedBalls(int32_t count);
  void returnBall();
  engine::Routine offerAgain();
  engine::Routine acceptOffer();
  void returnRestingBall(float seconds);
  void track(const char* action, base::OptText family, int64_t value) const;
  engine::Routine showResult(engine::Ref<MinigameTriggerCylinder> pocket, Amounts winnings, int32_t factor);
  engine::Routine rollUp(Amounts winnings, int32_t factor);
  void liftPocket(engine::SceneObject& pocket);
  void lowerPocket();
  using Show = std::function<void(float share)>;
  enum class Skipping : uint8_t { Allowed, Refused };
  engine::Routine phase(float seconds, Show show, Skipping skipping = Skipping::Allowed);
  engine::Routine showSparks(engine::Ref<MinigameTriggerCylinder> pocket);

  std::unique_ptr<MinigamePhysics::Simulation> simulation_;
  MinigameWinnings shownTotals_;  // as the counters show them
  std::vector<engine::Ref<MinigameScore>> results_;
  engine::Ref<MinigameTriggerCylinder> pocket_;
  glm::vec3 dropPosition_{0}, restPlace_{0};
  std::optional<glm::vec3> resultPlace_;
  Object lifted_, liftedFrom_;  // the winning pocket, shown above the dark overlay
  int liftedPlace_ = 0;
  int32_t prizeDay_ = 0;  // the day that determines the prizes
  float swingSeconds_ = 0, restSeconds_ = 0, phaseSeconds_ = 0;
  Turn turn_ = Turn::Falling;
  bool skipsResult_ = false, hasBuiltScores_ = false;
};

}  // namespace game

template <>
struct base::Names<game::MinigamePachinko::State> {
  using S = game::MinigamePachinko::State;
  static constexpr EnumName list[] = {{"STARTING", S::STARTING},
                                      {"PLAYING", S::PLAYING},
                                      {"SUBRESULTS", S::SUBRESULTS},
                                      {"MULLIGAN", S::MULLIGAN},
                                      {"RESULTS", S::RESULTS}};
};
BINDABLE(MinigamePachinko, Minigame, ball, carrier, gravity, startFrequency, startMomentum, numBalls, EPGreenBumper,
         EPYellowBumper, EPPinkBumper, EPWhiteBumper, EPVioletBumper, CoinBumper, DefaultBumperA, DefaultBumperB,
         flyoffPrefab, flyoffAnchor, scorePrefab, scoreAnchor, resultPrefab, resultsAnchor, resultsNode,
         resultsOffscreen, labelTargetAnchor, pfxTarget, againNode, winnerAnchor, resultX, resultY, resultScale,
         revealScale, smallerPfxSoundId, biggerPfxSoundId, multiplierThreshold, resultAnimationSeconds,
         resultPauseSeconds, resultRollupSeconds, resultDurationSeconds, resultOffscreenSeconds, GetState, GetBalls,
         GetTimePercent, GetPocketId, GetNextKey, GetAgainKey, GetSalt, Drop, Next, Restore, PlayAgain,
         CountUsedPocket);
