/*
 * Each owner has a queue of batches. The queue starts one batch at a time, with a pause after it,
 * and copies its pieces under the root of the scene, where each flies and destroys itself
 * independently of the house. A shared count of flying pieces limits how many are started.
 */
#include "game/view/life/blips.h"

#include <algorithm>
#include <cmath>
#include <glm/geometric.hpp>
#include <glm/trigonometric.hpp>

#include "engine/draw/camera.h"
#include "engine/draw/models_below.h"
#include "engine/scene/assets.h"
#include "engine/scene/frame_time.h"
#include "engine/scene/world.h"
#include "game/view/buildings/roof_height.h"

namespace game {

using engine::SceneObject;

namespace {
constexpr float kBatchWidthTiles = 0.5f, kBatchSeconds = 1;  // its pieces appear one after the other
constexpr float kBlipSeconds = 1, kBlipRise = 0.55f;
constexpr float kBatchPauseSeconds = 0.35f;  // unless the item sets it
constexpr int32_t kMaxFlyingBlips = 12;      // more would be confusing
int32_t flyingNow = 0;

// A house that makes way for the view: whatever rose from it would float over the street, close to the camera.
bool isFolded(const SceneObject& owner) {
  const glm::vec3 size = owner.transform().localScale();
  return size.y < size.x * 0.5f;
}
}  // namespace

int32_t Blip::FlyingCount() { return flyingNow; }
void Blip::onEnabled() { ++flyingNow; }
void Blip::onDisabled() { --flyingNow; }

float Blip::ScaleAt(const glm::vec3& position) {
  constexpr float kFullSizeTiles = 6.5f;  // from the camera
  const engine::Camera* camera = engine::Camera::main();
  return camera ? std::min(glm::distance(camera->transform().position(), position) / kFullSizeTiles, 1.0f) : 1;
}

BlipQueue& BlipQueue::Of(SceneObject& owner) { return owner.getOrAdd<BlipQueue>(); }

void BlipQueue::AddBlip(const ProtoCityItem& item, int32_t count, std::function<void()> then) {
  // The queue keeps a pointer to the item, which must therefore live until the batch has had its
  // turn.
  if (count <= 0 || (item.BlipPrefab.empty() && !then)) return;
  if (!object().active()) return then ? then() : void();  // nobody sees it
  queue_.push_back({&item, std::min(count, kMaxBlips), std::move(then)});
  setUpdates(Updates::Update);
}

void BlipQueue::Clear() {
  queue_.clear();
  pauseSeconds_ = 0;
}

// Nobody sees the rest any more, but the callers still wait for it.
void BlipQueue::onDisabled() {
  // The queue is emptied before the calls, so a callback that touches it does not disturb the
  // loop.
  for (const Batch& batch : std::exchange(queue_, {})) {
    if (batch.then && !object().gone()) batch.then();
  }
}

void BlipQueue::onUpdate() {
  pauseSeconds_ -= engine::frameSeconds();
  if (pauseSeconds_ > 0) return;
  // Updates end only after the last pause, so a batch added during it still keeps its distance.
  if (queue_.empty()) return setUpdates(Updates::None);
  const Batch batch = std::move(queue_.front());
  queue_.pop_front();
  // The limit is checked per batch: with 11 in the air, five more may still start. A batch that
  // may not show is dropped, not postponed, but its pause and callback remain.
  if (object().active() && !isFolded(object()) && Blip::FlyingCount() < kMaxFlyingBlips) show(batch);
  pauseSeconds_ = batch.item->BlipFrequency > 0 ? batch.item->BlipFrequency : kBatchPauseSeconds;
  if (batch.then) batch.then();
}

void BlipQueue::show(const Batch& batch) {
  const auto original = engine::load<SceneObject>(batch.item->BlipPrefab);
  if (!original) return;
  const SceneObject* roof = RoofAnchor(&object());
  const glm::vec3 from = roof ? roof->transform().position() : transform().position() + glm::vec3(0, 0.25f, 0);
  const engine::Camera* camera = engine::Camera::main();
  for (int32_t i = 0; i < batch.amount; ++i) {
    SceneObject& piece = engine::copy(*original, &object().root());
    disableShadows(piece);
    piece.transform().setPosition(from);
    if (camera) {
      const glm::vec3 forward = camera->transform().forward();
      // Turns only about the vertical axis, so pieces face along the view but stay upright.
      piece.transform().setEuler({0, glm::degrees(std::atan2(forward.x, forward.z)), 0});
    }
    piece.add<Blip>().SetBend(i, batch.amount, kBatchWidthTiles, kBatchSeconds);
  }
}

// Call it once the piece is in place, as the flight starts from the present position.
void Blip::SetBend(int32_t index, int32_t count, float maxBend, float maxDelay) {
  // Five pieces within 1 s start at 0, 0.2, 0.4, 0.6 and 0.8 s.
  delay = maxDelay / static_cast<float>(std::max(count, 1)) * static_cast<float>(index);
  const int32_t pairs = (count % 2 ? count : count + 1) / 2;
  const float step = pairs > 0 ? maxBend / static_cast<float>(pairs) : 0;
  // With five pieces and a width of 0.5 the step is 0.25, and the bends are 0, -0.25, 0.25, -0.5
  // and 0.5. A single piece has no pairs and a step of 0.
  bend = index % 2 ? -step * static_cast<float>((index + 1) / 2) : step * static_cast<float>(index / 2);
  from_ = transform().position();
  transform().setLocalScale(glm::vec3(0));
}

void Blip::onUpdate() {
  elapsedSeconds_ += engine::frameSeconds();
  const float share = std::clamp((elapsedSeconds_ - delay) / kBlipSeconds, 0.0f, 1.0f);
  if (share >= 1) return engine::destroy(engine::Ref<SceneObject>(&object()));
  const engine::Camera* camera = engine::Camera::main();
  const glm::vec3 right = camera ? camera->transform().right() : glm::vec3(1, 0, 0);
  const float left = 1 - share;
  // The rise slows down: after half the time three quarters of the height are reached.
  transform().setPosition(from_ + right * (share * bend) + glm::vec3(0, kBlipRise * (1 - left * left), 0));
  // Pops up to 1.15, settles at 1 by a quarter of the time and shrinks to 0 over the last fifth.
  // The pieces meet without a jump.
  const float size = share < 0.15f   ? 1.15f * share / 0.15f
                     : share < 0.25f ? 1.15f - 1.5f * (share - 0.15f)
                     : share < 0.8f  ? 1
                                     : left / 0.2f;
  // Until its delay is over the share is 0, which keeps the piece invisible.
  transform().setLocalScale(glm::vec3(share > 0 ? size * ScaleAt(from_) : 0));
}

}  // namespace game
