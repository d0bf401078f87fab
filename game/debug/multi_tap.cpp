/*
 * Counts taps inside an area and reports when enough of them fall within the allowed time; success
 * or a tap elsewhere starts over.
 */
#include "game/debug/multi_tap.h"

#include "engine/draw/camera.h"
#include "sdk/core/qorvane_util.h"

namespace game {

bool MultiTapHelper::AddTap(const IProtoDatabase* db) {
  tapTimes_.push_back(sdk::QorvaneUtil::CurrentUnix());
  if (std::cmp_less(tapTimes_.size(), db ? db->SettingAsInt("taptoggle_debug_numpresses") : 0)) return false;
  const float maxSeconds = db ? db->SettingAsFloat("taptoggle_debug_time") : 0;
  if (static_cast<float>(tapTimes_.back() - tapTimes_.front()) > maxSeconds) {
    // Only the oldest tap goes. With three taps in 2 seconds, times 10, 14, 15 drop 10, and a tap
    // at 16 completes the series.
    tapTimes_.erase(tapTimes_.begin());
    return false;
  }
  tapTimes_.clear();
  return true;
}

bool MultiTapHelper::TestPosition(const glm::vec2& position, float left, float right, float bottom, float top,
                                  const IProtoDatabase* db) {
  const glm::vec2 share = position / glm::vec2(engine::screenSize());
  if (share.x > left && share.x < right && share.y > bottom && share.y < top) return AddTap(db);
  tapTimes_.clear();
  return false;
}

}  // namespace game
