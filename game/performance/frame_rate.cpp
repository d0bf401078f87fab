#include "game/performance/frame_rate.h"

#include <cmath>

#include "base/text/format.h"
#include "engine/device/facts.h"
#include "engine/device/input.h"
#include "engine/device/preferences.h"
#include "engine/draw/camera.h"
#include "engine/scene/frame_time.h"
#include "engine/scene/object.h"
#include "engine/scene/safely.h"
#include "game/shell/model_root.h"
#include "game/shell/player_prefs.h"
#include "sdk/core/qorvane_util.h"

namespace game {

static constexpr int32_t kStartingFrames = 300;  // frames before dropped frames are counted
static constexpr float kAcceptableFrameRate = 55, kTargetFrameRate = 60;

FrameRateCounter::FrameRateCounter(float calibrationInterval, int32_t droppedFrameFpsThreshold)
    : interval_(calibrationInterval),
      longestFrameSeconds_(droppedFrameFpsThreshold > 0 ? 1 / static_cast<float>(droppedFrameFpsThreshold) : 0) {}

std::optional<float> FrameRateCounter::Update(float seconds, bool interactive) {
  ++frames_;
  last_ = seconds;
  seconds_ += seconds;
  if (interactive) {
    ++interactiveFrames_;
    interactiveSeconds_ += seconds;
  }
  std::optional<float> intervalRate;
  if (interval_ != 0 && seconds_ - intervalStartSeconds_ >= interval_) {
    intervalRate = static_cast<float>(frames_ - intervalStartFrames_) / (seconds_ - intervalStartSeconds_);
    RestartInterval();
  }
  size_t band = 0;
  for (const float least : {15.0f, 30.0f, 45.0f, 53.0f}) band += 1 / seconds >= least;
  ++Bands[band];
  if (frames_ > kStartingFrames) countDropped(seconds);
  return intervalRate;
}

void FrameRateCounter::RestartInterval() {
  intervalStartSeconds_ = seconds_;
  intervalStartFrames_ = frames_;
}

void FrameRateCounter::countDropped(float seconds) {
  LowestDeltaTime = std::min(LowestDeltaTime, seconds);
  HighestDeltaTime = std::max(HighestDeltaTime, seconds);
  const float maxFrameSeconds =
      longestFrameSeconds_ > 0 ? longestFrameSeconds_ : seconds_ / static_cast<float>(frames_) * 1.1f;
  const bool hadDropped = std::exchange(hasDroppedLast_, seconds > maxFrameSeconds);
  droppedInRow_ = hadDropped && hasDroppedLast_ ? droppedInRow_ + 1 : 0;
  if (!hasDroppedLast_) return;
  ++dropped_;
  DroppedFrameSetCount += !hadDropped;
  HighestDeltaInSet = std::max(hadDropped ? HighestDeltaInSet : 0, seconds);
  HitchBoggedTime = (hadDropped ? HitchBoggedTime : 0) + seconds - maxFrameSeconds;
  HighestConsecutiveDroppedFrameCount = std::max(HighestConsecutiveDroppedFrameCount, droppedInRow_);
}

FrameRateSystem::FrameRateSystem(const IProtoDatabase& db) : db_(db) {
  settingsChanged_ = db.Changed.on(engine::safely([this] { mayShow_ = db_.SettingAsInt("showFPS_in_prod") > 0; }));
}

FrameRateCounter FrameRateSystem::newCounter(float calibrationInterval) const {
  return {calibrationInterval, db_.SettingAsInt("performance_tiers_dropped_frame_threshold")};
}

void FrameRateSystem::SetTrackingFPS(const std::string& mode, float recalibrationTime, bool preserveLastData) {
  next_ = mode;
  if (preserveLastData && counters_.contains(mode)) return;
  counters_.insert_or_assign(mode, newCounter(recalibrationTime));
}

const FrameRateCounter* FrameRateSystem::FrameCounter(const std::string& mode) const {
  const auto found = counters_.find(mode);
  return found == counters_.end() ? nullptr : &found->second;
}

void FrameRateSystem::Update(bool tracking, bool interactive) {
  const auto seconds = static_cast<float>(engine::frameTime().realDelta);
  if (tracking && EnableCollection) {
    // Desktops slow down windows that are covered, so frames only count while the game has the focus.
    const bool focused = engine::deviceFacts().focused;
    if (!counters_.contains(current_)) counters_.emplace(current_, newCounter(0));
    FrameRateCounter& counter = counters_.at(current_);
    if (std::exchange(ignoresNextFrame_, !focused) || !focused)
      counter.RestartInterval();
    else if (const auto rate = counter.Update(seconds, interactive))
      CalibrationRefreshed.raise(*rate);
  }
  current_ = next_;
  const auto touches = engine::input().touches();
  if (touches.size() == 1 && touches[0].phase == engine::TouchPhase::Ended) TestPosition(touches[0].position);
  show(seconds);
}

void FrameRateSystem::TestPosition(const glm::vec2& touch) {
  const glm::vec2 corner = glm::vec2(engine::screenSize()) * 0.95f;
  if (touch.x <= corner.x || touch.y <= corner.y) return;
  taps_.push_back(sdk::QorvaneUtil::CurrentUnix());
  if (std::cmp_less(taps_.size(), db_.SettingAsInt("taptoggle_debug_numpresses"))) return;
  const auto maxTapSeconds = static_cast<double>(db_.SettingAsFloat("taptoggle_debug_time"));
  if (static_cast<double>(taps_.back() - taps_.front()) > maxTapSeconds) return void(taps_.erase(taps_.begin()));
  ToggleDisplayMode();
  taps_.clear();
}

void FrameRateSystem::ToggleDisplayMode() {
  if (!mayShow_) return;
  display_ = display_ == DisplayMode::Full ? DisplayMode::Off : DisplayMode(static_cast<int32_t>(display_) + 1);
  engine::preferences().set("FpsSetting", static_cast<int32_t>(display_));
  PlayerPrefsUtils::Save("FrameRateSystem");
}

void FrameRateSystem::ResetMaxValues() {
  mostBogged_ = 0;
  lowestRate_ = kTargetFrameRate;
}

void FrameRateText::onCreated() {
  const ModelRoot* root = ModelRoot::Current();
  if (root && root->FrameRateSystem) root->FrameRateSystem->FrameRateLabel = object().get<engine::Label>();
}

float FrameRateSystem::GetAverageFPSForDisplay() const { return std::min(1 / mean_, kTargetFrameRate); }
float FrameRateSystem::GetInstantaneousFPSForDisplay() const { return std::min(1 / last_, kTargetFrameRate); }
engine::Color FrameRateSystem::GetFpsColor(float fps) {
  return fps >= kAcceptableFrameRate ? engine::Color{1, 0.92f, 0.016f, 1} : engine::Color{1, 0, 0, 1};
}

void FrameRateSystem::show(float seconds) {
  const bool shown = display_ == DisplayMode::FpsOnly;
  if (FrameRateLabel && FrameRateLabel->object().activeSelf() != shown) FrameRateLabel->object().setActive(shown);
  if (!shown) return;
  const bool isFocused = engine::deviceFacts().focused;
  if (seconds > 0.001f && isFocused) {
    float& oldest = times_[shownFrames_++ % std::size(times_)];
    mean_ += seconds / std::size(times_) - std::exchange(oldest, seconds / std::size(times_));
    last_ = seconds;
  }
  const float rate = GetAverageFPSForDisplay();
  if (!FrameRateLabel) return;
  if (isFocused) {
    const float targetRate = std::min(static_cast<float>(engine::frameTime().targetRate), kTargetFrameRate);
    mostBogged_ = std::max(mostBogged_, static_cast<int32_t>(targetRate / GetInstantaneousFPSForDisplay()) - 1);
    lowestRate_ = std::min(lowestRate_, rate);
  }
  FrameRateLabel->setText(base::format("{0} , {1} , {2}", mostBogged_,
                                       static_cast<int32_t>(std::nearbyint(lowestRate_)),
                                       static_cast<int32_t>(std::nearbyint(rate))));
  FrameRateLabel->setColor(GetFpsColor(rate));
}

}  // namespace game
