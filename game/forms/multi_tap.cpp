/*
 * Recognises a series of quick presses inside one part of the screen, given as fractions of its
 * size. Press times collect across calls until the series succeeds or a press lands outside or on
 * the edge.
 */
#include "game/forms/multi_tap.h"

#include "base/tasks/clock.h"
#include "engine/draw/camera.h"

namespace game {

bool MultiTapHelper::TestPosition(const glm::vec2& position, float left, float right, float bottom, float top,
                                  const IProtoDatabase* settings) {
  const glm::vec2 place = position / glm::vec2(engine::screenSize());
  if (place.x <= left || place.x >= right || place.y <= bottom || place.y >= top) {
    pressed_.clear();
    return false;
  }
  pressed_.push_back(base::offsetNow().unixSeconds());
  if (std::cmp_less(pressed_.size(), settings ? settings->SettingAsInt("taptoggle_debug_numpresses") : 0)) return false;
  const float longest = settings ? settings->SettingAsFloat("taptoggle_debug_time") : 0;
  if (static_cast<float>(pressed_.back() - pressed_.front()) > longest) {
    // Only the oldest press goes, so the window slides. For three presses within 2 seconds, times
    // 10, 13, 14 fail, but 15 then succeeds with 13 and 14.
    pressed_.erase(pressed_.begin());
    return false;
  }
  pressed_.clear();
  return true;
}

}  // namespace game
