#include "game/ui/pickups/flyoff.h"

#include "engine/draw/camera.h"
#include "engine/scene/frame_time.h"
#include "engine/scene/safely.h"
#include "engine/ui/card.h"
#include "engine/ui/label.h"
#include "engine/ui/opacity_group.h"
#include "engine/ui/rect.h"
#include "engine/ui/text/markup.h"
#include "game/shell/graveyard.h"
#include "game/ui/context/free_room.h"

namespace game {

constexpr glm::vec2 kTextMargin{10, 8};

void Flyoff::begin(std::string locKey) {
  locKey_ = std::move(locKey);
  alpha_ = 1;
  ViewModelBase::Initialize();
  NotifyAllPropertiesChanged();
  object().root().start(run(this));  // on the root: continues while the words themselves are hidden
}

void Flyoff::show(float share) {
  if (follower_) follower_->UpdatePosition();
  halfSize_ = size() * 0.5f;       // a name may load after the words appear
  constexpr float kAsideRate = 8;  // share of the remaining way per second
  avoidCounters(std::min(1.0f, kAsideRate * engine::frameSeconds()));
  if (rightNeighbour_) alignLeftOf(*rightNeighbour_);
  engine::Transform& ownTransform = transform();
  if (!riseCurve.empty()) ownTransform.setLocalPosition(startPosition_ + glm::vec3(0, riseCurve.at(share), 0));
  ownTransform.setLocalScale(glm::vec3(scaleCurve.empty() ? 1 : scaleCurve.at(share)));
  if (!rotateCurve.empty()) ownTransform.setEuler({0, 0, rotateCurve.at(share)});
  glm::vec2 position(ownTransform.position());
  if (keepsInside) position = clampToScreen(position);
  if (follower_) position = avoidOverlays(position);
  ownTransform.setPosition({position, ownTransform.position().z});
  constexpr float kAppearSeconds = 0.06f;
  alpha_ = (alphaCurve.empty() ? 1 : alphaCurve.at(share)) * std::min(share * durationSeconds / kAppearSeconds, 1.0f);
  alphaChanged();
}

// Where the text is halfway up, with a margin.
engine::Box Flyoff::readingArea() const {
  const glm::vec2 half = halfSize_ + kTextMargin, middle = FreeRoom::NearestCentre(boxHalfwayUp().centre(), half);
  return {middle - half, middle + half};
}

// Called in each frame, as the camera may move, and others may appear.
glm::vec2 Flyoff::avoidOverlays(const glm::vec2& risenTo) {
  const OverlayKind kind = waitsForEyes ? OverlayKind::Message : OverlayKind::Amount;
  const engine::Box area = readingArea();
  const glm::vec2 riseBefore(0, riseCurve.at(0.5f) - riseCurve.at(0)),
      riseAfter(0, waitsForEyes ? riseCurve.at(1) - riseCurve.at(0.5f) : 0);
  const glm::vec2 aside = overlayPlace_.MoveAside(kind, {area.low, area.high + riseAfter});
  glm::vec2 position = FreeRoom::NearestCentre(FreeRoom::NearestCentre(risenTo, halfSize_) + aside, halfSize_);
  // A bubble may be where the text starts: it gives way to a message, while an amount starts above it.
  const glm::vec2 to = area.centre() + aside;
  if (kind == OverlayKind::Message)
    overlayPlace_.Take(kind, {area.low + aside - riseBefore, area.high + aside});
  else if (!overlayPlace_.IsFree(kind, {to - riseBefore - halfSize_, to + halfSize_}))
    position.y = std::max(position.y, to.y);
  return position;
}

// Makes bubbles and older texts leave the place where it will be read. True once they have.
bool Flyoff::reservePlace() {
  const engine::Box area = readingArea();
  const bool isFree = overlayPlace_.IsFree(OverlayKind::Amount, area);
  overlayPlace_.Take(OverlayKind::Message, area);
  return isFree;
}

glm::vec2 Flyoff::clampToScreen(const glm::vec2& position) const {
  constexpr float kMargin = 16;
  const engine::Camera* camera = UIContext::Instance().UICamera.get();
  if (!camera) return position;
  const glm::vec2 half = halfSize_ + kMargin, low(camera->viewportToWorld({0, 0, 0})),
                  high(camera->viewportToWorld({1, 1, 0}));
  return glm::clamp(position, low + half, glm::max(low + half, high - half));
}

// The size of the words; their rectangle has room for longer ones.
glm::vec2 Flyoff::size() const {
  constexpr float kLettersShare = 0.7f;  // share of the rectangle's height
  glm::vec2 size(0);
  const auto* rect = object().get<engine::Rect>();
  if (rect && object().get<engine::Card>()) return rect->size();  // a card fills its rectangle
  if (rect) size = rect->size() * glm::vec2(1, kLettersShare);
  auto* label = object().below<engine::Label>(engine::Search::All);
  if (!label) return size;
  const float liked = label->sizeWish(0).liked;
  size.x = label->least > 0 ? std::min(size.x, liked) : liked;  // the text shrinks to fit, or overflows
  return size;
}

engine::Box Flyoff::boxHalfwayUp() const {
  const glm::vec3 position = startPosition_ + glm::vec3(0, riseCurve.at(0.5f), 0);
  glm::vec2 centre(object().parent() ? object().parent()->transform().toWorld(position) : position);
  if (keepsInside) centre = clampToScreen(centre);
  return {centre - halfSize_, centre + halfSize_};
}

bool Flyoff::IsShowing(std::string_view locKey) {
  return std::ranges::any_of(
      visible_, [locKey](const engine::Ref<Flyoff>& flyoff) { return flyoff && flyoff->locKey_ == locKey; });
}

// If a roof is behind the counters, the words start further down or beside it, as long as it is there.
void Flyoff::avoidCounters(float moveShare) {
  if (!follower_ || riseCurve.empty()) return;  // in a dialog
  halfSize_ = size() * 0.5f;
  startPosition_ = roofPosition_;
  const glm::vec2 highest = boxHalfwayUp().centre() + glm::vec2(0, riseCurve.at(1) - riseCurve.at(0.5f));
  glm::vec2 position = FreeRoom::NearestCentre(highest, halfSize_);
  if (const auto& camera = UIContext::Instance().UICamera) {  // words that would cover the house itself go beside it
    const float aside = FreeRoom::ShiftOffHouse(highest.y - position.y, halfSize_.x);
    if (moveShare >= 1)
      isLeftOfHouse_ = position.x > camera->viewportToWorld({0.5f, 0.5f, 0}).x;  // then keeps to that side
    position.x += isLeftOfHouse_ ? -aside : aside;
    position = FreeRoom::NearestCentre(position, halfSize_);
  }
  offsetFromRoof_ += (position - highest - offsetFromRoof_) * moveShare;
  startPosition_ += glm::vec3(offsetFromRoof_, 0);
}

// Keeps a gap between the two, however long the words are. The edge of the screen may have pushed the other one aside.
void Flyoff::alignLeftOf(const Flyoff& neighbour) {
  constexpr float kGapUnits = 26;
  startPosition_.x = neighbour.transform().localPosition().x - halfSize_.x - neighbour.halfSize_.x - kGapUnits;
}

// Dialogs fade everything that flies, as it would shine through their words.
bool Flyoff::isCityCovered() {
  const auto& root = UIContext::Instance().FlyoffRoot;
  const auto* group = root ? root->get<engine::OpacityGroup>() : nullptr;
  return group && group->alpha < 1;
}

engine::Routine Flyoff::run(engine::Ref<Flyoff> self) {
  {
    const DialogDelay dialogDelay(self->waitsForEyes);
    self->transform().setLocalScale(glm::vec3(0));  // its place is not known yet
    co_yield engine::NextFrame{};
    if (!self) co_return;
    if (self->follower_) self->follower_->UpdatePosition();
    self->startPosition_ = self->transform().localPosition();
    self->roofPosition_ = self->startPosition_;
    self->avoidCounters(1);
    std::erase_if(visible_, [](const auto& flyoff) { return !flyoff; });
    visible_.emplace_back(self);
    constexpr float kOthersLeaveSeconds = 0.2f;
    float waitedSeconds = 0;
    while (self && self->follower_ && self->waitsForEyes && waitedSeconds < kOthersLeaveSeconds) {
      const bool haveOthersLeft = self->reservePlace();
      if (haveOthersLeft && waitedSeconds > 0) break;
      co_yield engine::NextFrame{};
      waitedSeconds += engine::frameSeconds();
    }
    const float timeFactor =
        self ? self->durationSeconds / std::max(self->durationSeconds - waitedSeconds, kOthersLeaveSeconds) : 1;
    constexpr float kOutdatedSeconds = 10;  // seconds covered by a dialog, after which it is dropped
    for (float time = 0, covered = 0; self && time < self->durationSeconds && covered < kOutdatedSeconds;) {
      self->updateAt(time);
      self->show(time / self->durationSeconds);
      co_yield engine::NextFrame{};
      const auto seconds = engine::frameSeconds();
      if (self && self->waitsForEyes && isCityCovered())
        covered += seconds;
      else
        time += timeFactor * seconds;
    }
    if (!self) co_return;
    std::erase(visible_, self);
    self->updateAt(self->durationSeconds);
    self->show(1);
  }
  if (self->extraTTLSeconds > 0) {
    co_yield engine::Seconds{self->extraTTLSeconds};
  } else {
    co_yield engine::NextFrame{};
  }
  if (!self) co_return;
  if (self->follower_) engine::destroy(engine::Ref<engine::SceneObject>(self->follower_->object()));
  Graveyard::Bury(self->object());
}

void FlyoffTextSimple::Initialize(std::string locKey, int32_t amount) {
  amount_ = amount;
  begin(std::move(locKey));
}

void FlyoffTextLocToken::Initialize(std::string locKey, sdk::localization::TokenPtr token, int32_t integer) {
  token_ = std::move(token);
  integer_ = integer;
  begin(std::move(locKey));
}

void FlyoffTextVisitor::Initialize(std::string locKey, const IObservable<std::string>& name) {
  name_ = &name;
  nameSubscription_ = name.Changed.on(engine::safely([this] { NotifyPropertyChanged("GetVisitorName"); }));
  begin(std::move(locKey));
}

// Chosen by another player: shown as typed.
std::string FlyoffTextVisitor::GetVisitorName() const {
  return name_ ? engine::escapeMarkup(name_->Value()) : std::string();
}

void FlyOffProgressBar::Initialize(std::string locKey, int32_t current, int32_t max, int32_t delta,
                                   int32_t buildingLevel, std::string spriteName) {
  durationSeconds = std::max(durationSeconds, barAnimDurationSeconds);  // stays until the bar is full
  startValue_ = CurrentValue = current;
  MaxValue = max;
  delta_ = delta;
  BuildingLevel = buildingLevel;
  SpriteName = std::move(spriteName);
  begin(std::move(locKey));
  updateAt(0);  // or the bar would rise from empty
}

void FlyOffProgressBar::updateAt(float seconds) {
  const float filled = barAnimDurationSeconds > 0 ? std::min(seconds / barAnimDurationSeconds, 1.0f) : 1;
  const float value = static_cast<float>(startValue_) + filled * static_cast<float>(delta_);
  if (CurrentValue < static_cast<int32_t>(value)) {
    CurrentValue = static_cast<int32_t>(value);
    NotifyPropertyChanged("CurrentValue");
  }
  Ratio = MaxValue > 0 ? value / static_cast<float>(MaxValue) : 0;
  NotifyPropertyChanged("Ratio");
}

}  // namespace game
