/*
 * Keeps markers that overlap from hiding each other: in each late update a marker looks for one
 * that ranks before it and covers it, and shrinks away while there is one. All live markers stand
 * in one shared list, and `stays_` points from a marker that gives way to the one that remains.
 * The one that remains counts those of its own name that gave way to it and shows the number.
 */
#include "game/view/markers/makes_room.h"

#include <algorithm>
#include <glm/common.hpp>
#include <tuple>

#include "engine/scene/frame_time.h"
#include "engine/ui/label.h"

namespace game {

namespace {
constexpr float kSeconds = 0.15f;               // to come or go
// The gap between the two limits prevents flicker. Two markers, each 1 wide and level with each
// other, collide below a distance of 0.85, but the hidden one returns only from 0.98 on.
constexpr float kClose = 0.85f, kApart = 0.98f;  // of its size: it goes when they are so close, and comes back later
std::vector<MakesRoom*> all;
}  // namespace

void MakesRoom::onCreated() { all.push_back(this); }
// Others may still point here with `stays_`; they are cleared, or their next update would compare
// with a dead object.
void MakesRoom::onDestroyed() {
  std::erase(all, this);
  for (MakesRoom* other : all)
    if (other->stays_ == this) other->stays_ = nullptr;
}

bool MakesRoom::comesBefore(const MakesRoom& other) const {
  const auto order = [](const MakesRoom& one) {
    const bool open = one.More && one.More->activeSelf();
    // The smaller tuple wins: an open one first, then the greater weight, then the smaller depth.
    // The address settles ties, so two markers never both give way to each other.
    return std::tuple(open ? -1 : 0, -one.Weight, one.pick().Depth(), &one);
  };
  return order(*this) < order(other);
}

engine::Box MakesRoom::place() const {
  const glm::vec2 at(transform().localPosition());
  const float scale = pick().FullScale();
  const engine::Box own = object().need<engine::Rect>().box();
  engine::Box box{at + own.low * scale, at + own.high * scale};
  if (!More || !More->activeSelf()) return box;
  const glm::vec2 words = More->need<engine::Rect>().size() * scale;
  // The open words are centred on the marker and only ever widen the box: one from -1 to 1 with
  // words 3 wide reaches from -1.5 to 1.5.
  box.low.x = std::min(box.low.x, at.x - words.x / 2), box.high.x = std::max(box.high.x, at.x + words.x / 2);
  box.high.y += words.y;
  return box;
}

bool MakesRoom::covers(const MakesRoom& other) const {
  const engine::Box mine = place(), theirs = other.place();
  // Boxes overlap when their centres are closer than half their summed sizes on both axes. `other`
  // is the one that would give way, so its state picks the limit.
  const glm::vec2 apart = glm::abs(mine.low + mine.high - theirs.low - theirs.high) / 2.0f,
                  both = (mine.high - mine.low + theirs.high - theirs.low) / 2.0f * (other.stays_ ? kApart : kClose);
  return apart.x < both.x && apart.y < both.y;
}

std::vector<engine::Ref<GuitarPick>> MakesRoom::SpeaksFor() const {
  std::vector<engine::Ref<GuitarPick>> gone;
  for (const MakesRoom* other : all)
    if (Count && !other->gone() && other->stays_ == this && other->object().name() == object().name()) gone.emplace_back(&other->pick());
  return gone;
}

void MakesRoom::onLateUpdate() {
  if (gone()) return;
  GuitarPick& own = pick();
  // A marker that has itself given way pushes nobody aside, so a row of overlapping ones does not
  // vanish as a whole.
  const auto stays = std::ranges::find_if(all, [&](const MakesRoom* other) {
    return other != this && !other->gone() && !other->stays_ && other->pick().IsWanted() && other->comesBefore(*this) && other->covers(*this);
  });
  stays_ = own.IsWanted() && stays != all.end() ? *stays : nullptr;
  // If it was not wanted at the last update, the step is 1 and it takes its final size at once.
  // Otherwise a frame of 0.03 seconds moves Room by 0.2.
  const float step = shown_ ? static_cast<float>(engine::frameTime().delta) / kSeconds : 1;
  own.Room = std::clamp(own.Room + (stays_ ? -step : step), 0.0f, 1.0f);
  shown_ = own.IsWanted();
  if (!Count) return;
  const size_t others = SpeaksFor().size();
  Count->setActive(others > 0);
  // The marker counts itself too: with two others behind it, it says 3.
  if (auto* number = Count->below<engine::Label>(engine::Search::All)) number->setText(std::to_string(others + 1));
}

}  // namespace game
