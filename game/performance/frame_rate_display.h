// Shows the frame rate in a corner of the screen, if a setting allows it. Quick taps in the upper right corner switch
// it on and off.
#pragma once

#include "engine/ui/label.h"
#include "game/data/records/i_proto_database.h"
#include "game/debug/multi_tap.h"
#include "game/shell/bindable.h"

namespace game {

class FrameRateDisplay {
 public:
  enum class DisplayMode : int32_t { Off, FpsOnly, Full };  // `Full` is for displays of outside tools: no label here

  engine::Ref<engine::Label> FrameRateLabel;
  void TestPosition(const glm::vec2& touch);  // call at each tap, in pixels
  void ToggleDisplayMode();
  void ResetMaxValues();
  float GetAverageFPSForDisplay() const;  // average of about the last second; both are capped at 60
  float GetInstantaneousFPSForDisplay() const;
  static engine::Color GetFpsColor(float fps);

 protected:
  explicit FrameRateDisplay(const IProtoDatabase& db);
  void updateDisplay(float seconds);  // call each frame, with its duration

 private:
  void showRate(float seconds);

  const IProtoDatabase& db_;
  base::Subscription settingsSubscription_;
  bool mayShow_ = false;
  DisplayMode mode_ = DisplayMode::Off;
  MultiTapHelper cornerTaps_;
  float frameShares_[60] = {};  // the durations of the last frames, divided by 60: their sum is the mean
  float meanSeconds_ = 0, lastSeconds_ = 0, lowestRate_ = 60;
  uint32_t shownFrames_ = 0;
  int32_t maxBoggedFrames_ = 0;  // frames that the slowest one took too long
};

// Marks the label that shows the rate.
class FrameRateText final : public engine::Component {
 public:
  void onCreated() override;
};

}  // namespace game

AUTHORED(FrameRateText);
