/*
 * Averages recent frame durations and writes the rate into a label, which a series of corner taps
 * switches. `updateDisplay` handles a tap before the label, so a change of mode shows in the same
 * frame. Durations are gathered just while the mode is `FpsOnly`. `FrameRateText` supplies the
 * label when it is created; without one, the averages are kept but nothing is written.
 */
#include "game/performance/frame_rate_display.h"

#include <cmath>

#include "base/text/format.h"
#include "engine/device/input.h"
#include "engine/device/preferences.h"
#include "engine/draw/camera.h"
#include "engine/scene/frame_time.h"
#include "engine/scene/object.h"
#include "engine/scene/safely.h"
#include "game/performance/frame_rate.h"
#include "game/shell/model_root.h"
#include "game/shell/player_prefs.h"

namespace game {

static constexpr float kAcceptableFrameRate = 55, kTargetFrameRate = 60;

FrameRateDisplay::FrameRateDisplay(const IProtoDatabase& db) : db_(db) {
  // `mayShow_` starts as false, so the display cannot be switched before the database has raised
  // its first change.
  settingsSubscription_ = db.Changed.on(engine::safely([this] { mayShow_ = db_.SettingAsInt("showFPS_in_prod") > 0; }));
}

void FrameRateDisplay::updateDisplay(float seconds) {
  const auto touches = engine::input().touches();
  if (touches.size() == 1 && touches[0].phase == engine::TouchPhase::Ended) TestPosition(touches[0].position);
  showRate(seconds);
}

void FrameRateDisplay::TestPosition(const glm::vec2& touch) {
  // On a screen of 2000 by 1000 pixels, a tap counts beyond 1900 and 950.
  const glm::vec2 corner = glm::vec2(engine::screenSize()) * 0.95f;
  if (touch.x > corner.x && touch.y > corner.y && cornerTaps_.AddTap(&db_)) ToggleDisplayMode();
}

void FrameRateDisplay::ToggleDisplayMode() {
  if (!mayShow_) return;
  // Goes from `Off` to `FpsOnly`, then `Full`, and back to `Off`.
  mode_ = mode_ == DisplayMode::Full ? DisplayMode::Off : DisplayMode(static_cast<int32_t>(mode_) + 1);
  engine::preferences().set("FpsSetting", static_cast<int32_t>(mode_));
  PlayerPrefsUtils::Save("FrameRateSystem");
}

void FrameRateDisplay::ResetMaxValues() {
  maxBoggedFrames_ = 0;
  lowestRate_ = kTargetFrameRate;
}

// Before the first measured frame the division by 0 gives infinity, which the cap turns into 60.
float FrameRateDisplay::GetAverageFPSForDisplay() const { return std::min(1 / meanSeconds_, kTargetFrameRate); }
float FrameRateDisplay::GetInstantaneousFPSForDisplay() const { return std::min(1 / lastSeconds_, kTargetFrameRate); }
engine::Color FrameRateDisplay::GetFpsColor(float fps) {
  return fps >= kAcceptableFrameRate ? engine::Color{1, 0.92f, 0.016f, 1} : engine::Color{1, 0, 0, 1};
}

void FrameRateDisplay::showRate(float seconds) {
  const bool isShown = mode_ == DisplayMode::FpsOnly;
  // Compares first, so the object is touched just when its state has to change.
  if (FrameRateLabel && FrameRateLabel->object().activeSelf() != isShown) FrameRateLabel->object().setActive(isShown);
  if (!isShown) return;
  const bool isWatched = engine::frameTime().isWatched;
  if (seconds > 0.001f && isWatched) {
    // The array is a ring: the new share takes the oldest one's place and the mean moves by their
    // difference, without adding up all 60. Once the ring is full of 0.03 second frames, the mean
    // is 0.03.
    float& oldestShare = frameShares_[shownFrames_++ % std::size(frameShares_)];
    const float share = seconds / std::size(frameShares_);
    meanSeconds_ += share - std::exchange(oldestShare, share);
    lastSeconds_ = seconds;
  }
  const float rate = GetAverageFPSForDisplay();
  if (!FrameRateLabel) return;
  if (isWatched) {
    const float targetRate = std::min(static_cast<float>(engine::frameTime().targetRate), kTargetFrameRate);
    // At a target of 60, a frame of 0.07 seconds took the time of 4.2 frames; cut to 4, less the
    // one that was due, that is 3. Fast frames can give -1 at a low target, but the maximum never
    // falls below 0.
    maxBoggedFrames_ =
        std::max(maxBoggedFrames_, static_cast<int32_t>(targetRate / GetInstantaneousFPSForDisplay()) - 1);
    lowestRate_ = std::min(lowestRate_, rate);
  }
  FrameRateLabel->setText(base::format("{0} , {1} , {2}", maxBoggedFrames_,
                                       static_cast<int32_t>(std::nearbyint(lowestRate_)),
                                       static_cast<int32_t>(std::nearbyint(rate))));
  FrameRateLabel->setColor(GetFpsColor(rate));
}

// The label is handed over once, so the model root and its frame rate system have to exist by
// then.
void FrameRateText::onCreated() {
  const ModelRoot* root = ModelRoot::Current();
  if (root && root->FrameRateSystem) root->FrameRateSystem->FrameRateLabel = object().get<engine::Label>();
}

}  // namespace game
