#include "game/ui/pickups/flyoff.h"

#include "engine/draw/camera.h"
#include "engine/scene/frame_time.h"
#include "engine/scene/safely.h"
#include "engine/ui/opacity_group.h"
#include "engine/ui/rect.h"
#include "engine/ui/text/markup.h"
#include "game/shell/graveyard.h"

namespace game {

void Flyoff::begin(std::string locKey) {
  locKey_ = std::move(locKey);
  alpha_ = 1;
  ViewModelBase::Initialize();
  NotifyAllPropertiesChanged();
  object().root().start(run(this));  // goes on while the words themselves are hidden
}

void Flyoff::show(float share, const glm::vec3& from) {
  if (follower_) follower_->UpdatePosition();
  engine::Transform& place = transform();
  if (!riseCurve.empty()) place.setLocalPosition(from + glm::vec3(0, riseCurve.at(share), 0));
  place.setLocalScale(glm::vec3(scaleCurve.empty() ? 1 : scaleCurve.at(share)));
  if (!rotateCurve.empty()) place.setEuler({0, 0, rotateCurve.at(share)});
  if (keepsInside) comeInside();
  alpha_ = alphaCurve.empty() ? 1 : alphaCurve.at(share);
  for (const char* name : {"GetAlpha", "Alpha"}) NotifyPropertyChanged(name);
}

void Flyoff::comeInside() {
  constexpr float kMargin = 16;
  const engine::Camera* camera = UIContext::Instance().UICamera.get();
  const auto* rect = object().get<engine::Rect>();
  if (!camera || !rect) return;
  const glm::vec2 half = rect->size() * 0.5f + kMargin, low(camera->viewportToWorld({0, 0, 0})),
                  high(camera->viewportToWorld({1, 1, 0}));
  const glm::vec3 now = transform().position();
  transform().setPosition({std::clamp(now.x, low.x + half.x, std::max(low.x + half.x, high.x - half.x)),
                           std::clamp(now.y, low.y + half.y, std::max(low.y + half.y, high.y - half.y)), now.z});
}

// Dialogs fade all that flies, as it would shine through their words.
bool Flyoff::isCovered() {
  const auto& all = UIContext::Instance().FlyoffRoot;
  const auto* group = all ? all->get<engine::OpacityGroup>() : nullptr;
  return group && group->alpha < 1;
}

engine::Routine Flyoff::run(engine::Ref<Flyoff> self) {
  const Sight sight(self->waitsForEyes);
  self->transform().setLocalScale(glm::vec3(0));  // its place is not known yet
  co_yield engine::NextFrame{};
  if (!self) co_return;
  const glm::vec3 from = self->transform().localPosition();
  for (float time = 0; self && time < self->durationSeconds;) {
    self->at(time);
    self->show(time / self->durationSeconds, from);
    co_yield engine::NextFrame{};
    if (!self || !self->waitsForEyes || !isCovered()) time += static_cast<float>(engine::frameTime().delta);
  }
  if (!self) co_return;
  self->at(self->durationSeconds);
  self->show(1, from);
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
  changed_ = name.Changed.on(engine::safely([this] { NotifyPropertyChanged("GetVisitorName"); }));
  begin(std::move(locKey));
}

// Somebody else has chosen it: it shows as typed.
std::string FlyoffTextVisitor::GetVisitorName() const {
  return name_ ? engine::literal(name_->Value()) : std::string();
}

void FlyOffProgressBar::Initialize(std::string locKey, int32_t current, int32_t max, int32_t delta,
                                   int32_t buildingLevel, std::string spriteName) {
  durationSeconds = std::max(durationSeconds, barAnimDurationSeconds);  // it is seen until it is full
  from_ = CurrentValue = current;
  MaxValue = max;
  delta_ = delta;
  BuildingLevel = buildingLevel;
  SpriteName = std::move(spriteName);
  begin(std::move(locKey));
}

void FlyOffProgressBar::at(float seconds) {
  const float filled = barAnimDurationSeconds > 0 ? std::min(seconds / barAnimDurationSeconds, 1.0f) : 1;
  const float value = static_cast<float>(from_) + filled * static_cast<float>(delta_);
  if (CurrentValue < static_cast<int32_t>(value)) {
    CurrentValue = static_cast<int32_t>(value);
    NotifyPropertyChanged("CurrentValue");
  }
  Ratio = MaxValue > 0 ? value / static_cast<float>(MaxValue) : 0;
  NotifyPropertyChanged("Ratio");
}

}  // namespace game
