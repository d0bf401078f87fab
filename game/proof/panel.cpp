/*
 * Feeds the panel over the street. Every frame it advances its own clock, compares the minute and
 * the number of cars with the last ones, and raises a property's name only when its value has
 * moved on, so that bound widgets read it again.
 */
#include "game/proof/panel.h"

#include <cmath>

#include "base/text/format.h"
#include "engine/scene/app.h"

namespace game::proof {

void StreetPanel::onStarted() {
  street_ = engine::World::current().first<StreetLife>();
  camera_ = engine::World::current().first<SwingingCamera>();
  // Widgets that started earlier may have read the fallback of 0.6, so they are told to read again
  // now that the street is known.
  changed.raise("traffic");
}

std::string StreetPanel::clock() const { return base::format("{0:00}:{1:00}", minute_ / 60 % 24, minute_ % 60); }
float StreetPanel::day() const { return static_cast<float>(minute_ % 1440) / 1440; }
float StreetPanel::traffic() const { return street_ ? street_->traffic() : 0.6f; }

void StreetPanel::setTraffic(float share) {
  // An equal share raises nothing, which stops a slider and this setter from answering each other
  // endlessly.
  if (!street_ || share == street_->traffic()) return;
  street_->setTraffic(share);
  changed.raise("traffic");
}

void StreetPanel::Visit(int place) {
  if (click) click->play();
  if (camera_ && place >= 0 && place < static_cast<int>(spots.size()))
    camera_->lookAt(spots[static_cast<size_t>(place)]);
}

void StreetPanel::Toggle() {
  if (click) click->play();
  if (engine::SceneObject* list = object().find("Places")) list->setActive(!list->activeSelf());
}

void StreetPanel::onUpdate() {
  time_ += engine::frameTime().delta;
  // One second is one minute of the street's day, starting at 17:40; after 80 seconds the clock
  // shows 19:00.
  const int minute = 17 * 60 + 40 + static_cast<int>(time_);
  if (minute != minute_) {
    minute_ = minute;
    changed.raise("clock");
    changed.raise("day");
  }
  if (street_ && street_->moving() != cars_) {
    cars_ = street_->moving();
    changed.raise("cars");
  }
  if (time_ >= nextCoin_ && cars_ > 0) {  // the fuller the street, the better the shops do
    // 12 cars bring 2 coins every 2 seconds, 40 cars every 0.6. The test for cars above also keeps
    // this from dividing by zero.
    nextCoin_ = time_ + 24.0 / static_cast<double>(cars_);
    coins_ += 2;
    changed.raise("coins");
  }
}

void registerProofTypes() {
  registerStreetTypes();
  registerBindings();
  engine::registerComponent<StreetPanel>();
}

}  // namespace game::proof
