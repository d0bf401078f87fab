/*
 * Turns the placed pieces of the board into shapes of the simulation and reacts when the ball
 * meets them. For each ball the board initializes its pieces again, and they add their shapes in
 * board coordinates found by PartPlace. Contacts come back through callbacks: a bumper adds
 * winnings to the board, and a pocket ends the turn once the ball is slow. Pointers to shapes last
 * only as long as the board's current simulation.
 */
#include "game/play/minigame/parts.h"

#include <glm/geometric.hpp>

#include "base/data/random.h"
#include "engine/scene/safely.h"
#include "engine/scene/world.h"
#include "engine/ui/rect.h"
#include "game/data/definitions/proto_database.h"
#include "game/data/records/loot.h"
#include "game/play/minigame/pachinko.h"
#include "game/shell/model_root.h"
#include "game/shell/sound.h"

namespace game {

using MinigamePhysics::CollisionShape;
using MinigamePhysics::Sphere;

static constexpr float kBetweenGhostsSeconds = 0.03f;
static constexpr float kMaxBallSpeed = 700;  // units per second, reached after about half a second of free fall
static constexpr float kMaxBallSpin = 18;    // degrees per 1/60 second: three turns per second
static constexpr float kSettledSpeed = 30;   // units per second, vertically: slower balls stay in their pocket

// Gives a piece's place in the board's own coordinates. A Rect on the piece overrides the radius
// and length passed in: 40 by 100 units become radius 20 and length 100.
PartPlace::PartPlace(const engine::Component& part, const engine::SceneObject& board, float radius, float length)
    : radius(radius), length(length) {
  const glm::mat4 matrix = board.transform().inverse() * part.transform().matrix();
  middle = glm::vec3(matrix[3]);
  up = glm::normalize(glm::vec3(matrix[1]));
  right = glm::normalize(glm::vec3(matrix[0]));
  if (const auto* rect = part.object().get<engine::Rect>()) {
    this->radius = rect->size().x / 2;
    this->length = rect->size().y;
  }
}

static std::string spriteOf(std::string_view item) {
  const ModelRoot* root = ModelRoot::Current();
  const auto* record = root && root->ProtoDB ? root->ProtoDB->GetDataByTypeAndId<ProtoCityItem>(item) : nullptr;
  return record ? record->FontSprite : std::string();
}

void MinigameBall::Initialize(MinigamePachinko& board, const glm::vec3& position) {
  board_ = engine::Ref<MinigamePachinko>(&board);
  Sphere& body = board.Physics().points.emplace_back();
  body_ = &body;
  isFirstPosition_ = true;
  body.position = body.previous = position;
  body.radius = PartPlace(*this, board.object(), radius).radius;
  body.mass = 1;
  // The inertia of a solid ball, 2/5 of mass times radius squared: radius 10 gives 40.
  body.I = body.radius * (body.radius * (body.mass * 0.4f));
  body.elastic = bounce;
  body.friction = friction;
  body.maxSpeed = kMaxBallSpeed;
  body.velocityDamp = {1, 1, 0};  // keeps it in the plane of the board
  body.maxAvel = kMaxBallSpin;
  body.OnTrigger = [this](CollisionShape& other) { onPocketTouched(other); };
  // One place for each tail entry, which Show relies on for its index. All start at the ball, so
  // no trail leads over from the last turn.
  ghosts_.assign(tail.size(), position);
}

void MinigameBall::onPocketTouched(CollisionShape& other) {
  if (other.id.empty() || !board_) return;
  // A faster ball may still bounce out, so the turn ends only below 30 units per second.
  if (std::abs(body_->velocity.y) < kSettledSpeed) board_->End(other);
  body_->avel.x = body_->avel.y = 0;
}

void MinigameBall::SetPosition(const glm::vec3& position, float seconds) {
  const glm::vec3 movement = position - std::exchange(body_->position, position);
  // The position is already set. The speed is left alone on the first call, which has no earlier
  // frame to measure from, and when no time has passed, which would divide by zero.
  if (std::exchange(isFirstPosition_, false) || seconds <= 0) return;
  const float length = glm::length(movement);
  body_->avel = length > 0.00001f ? movement / length : glm::vec3(0);
  // The drop keeps part of the swing: 6 units in 0.02 seconds at a startMomentum of 0.5 give 150
  // units per second.
  body_->velocity = movement / seconds * board_->startMomentum;
}

void MinigameBall::Hide(bool isHidden) {
  object().setActive(!isHidden);
  for (const auto& ghost : tail)
    if (ghost) ghost->setActive(!isHidden);
}

void MinigameBall::Show(float seconds) {
  body_->position.z = 0;
  const engine::Transform& board = board_->transform();
  transform().setPosition(board.toWorld(body_->position));
  // The picture is flat, so only the rotation about the view axis is shown.
  const float roll = 2 * std::atan2(body_->rotation.z, body_->rotation.w);
  // For a turn about the view axis, z and w are the sine and cosine of half the angle: both 0.707
  // give 90 degrees.
  transform().setLocalEuler({0, 0, glm::degrees(roll)});
  if (ghosts_.empty()) return;
  secondsToGhost_ -= seconds;
  if (secondsToGhost_ <= 0) {
    secondsToGhost_ = kBetweenGhostsSeconds;
    ghosts_.pop_back();
    ghosts_.insert(ghosts_.begin(), body_->position);
  }
  for (size_t i = 0; i < ghosts_.size(); ++i) {
    if (tail[i]) tail[i]->transform().setPosition(board.toWorld(ghosts_[i]));
  }
}

void MinigameCollisionPlane::Initialize(MinigamePachinko& board) {
  const PartPlace place(*this, board.object());
  auto& plane = board.Physics().worldPlanes.emplace_back();
  plane.id = id;
  // The normal points towards the board's origin, which must therefore lie between the walls. A
  // wall at x = 200 with its right axis along x gets the normal -x and w = -200; one at x = -200
  // gets +x and also -200.
  plane.normal = glm::dot(place.middle, place.right) > 0 ? -place.right : place.right;
  plane.w = glm::dot(place.middle, plane.normal);
  plane.elastic = bounce;
}

void MinigameCollisionCapsule::Initialize(MinigamePachinko& board) {
  const PartPlace place(*this, board.object(), radius, length);
  // The round ends are part of the length: radius 10 and length 100 put the two centres 40 from
  // the middle. A piece shorter than it is wide becomes a sphere.
  const glm::vec3 half = place.up * std::max(0.0f, place.length * 0.5f - place.radius);
  auto& rail = board.Physics().worldLineSweptSpheres.emplace_back();
  rail.id = id;
  rail.a = place.middle - half;
  rail.b = place.middle + half;
  rail.radius = place.radius;
  rail.elastic = bounce;
  rail.friction = friction;
}

void MinigameCollisionSphere::Initialize(MinigamePachinko& board) {
  board_ = engine::Ref<MinigamePachinko>(&board);
  const PartPlace place(*this, board.object(), radius);
  auto& sphere = board.Physics().worldSpheres.emplace_back();
  sphere_ = &sphere;
  sphere.id = id;
  sphere.position = place.middle;
  sphere.radius = place.radius;
  sphere.elastic = base::random().between(minBounce, maxBounce);
  sphere.friction = friction;
  sphere.OnCollide = [this](CollisionShape&, const glm::vec3&) { handleHit(); };
  // MinigameTime restarts at 0 for each ball, so this lies far enough back for a hit at 0 to be
  // paid.
  lastPaidAt_ = -retriggerTimeSeconds - 1;
  ViewModelBase::Initialize();
  NotifyAllPropertiesChanged();
}

// It bounces less and less wildly, and not at all at the end of the turn.
float MinigameCollisionSphere::elastic() const {
  const float share = std::clamp(board_->MinigameTime / board_->DurationSeconds, 0.0f, 1.0f);
  // A drawn value of 2 becomes 1.5 at half time.
  return share < 1 ? std::lerp(base::random().between(minBounce, maxBounce), 1.0f, share) : 0;
}

void MinigameCollisionSphere::handleHit() {
  if (!board_) return;
  sphere_->elastic = elastic();
  // The bounce changes with every hit, but pay pauses for the shorter of the two times: 1 and 0.3
  // seconds mean 0.3.
  if (board_->MinigameTime - lastPaidAt_ <= std::min(retriggerTimeSeconds, shakeDurationSeconds)) return;
  lastPaidAt_ = board_->MinigameTime;
  const int32_t paid = amount * multiplier;
  board_->AddWinnings(id, paid);
  if (!soundId.empty()) RaiseAudio(soundId);
  if (paid > 0) flyOff(paid);
  shake();
}

void MinigameCollisionSphere::shake() {
  // Kept from the first hit, as one during a shake would take the altered scale for the normal
  // one.
  if (!originalScale_) originalScale_ = transform().localScale();
  shake_.Reset();
  shake_.Custom(object(), shakeDurationSeconds, {}, [this](float share) {
    const float left = (1 - share) * (1 - share);
    transform().setLocalScale(*originalScale_ * std::lerp(1.0f, shakeScale, left));
    SetProperty(alpha_, left, "GetAlpha");
  });
}

void MinigameCollisionSphere::onDisabled() {
  // A shake cut off halfway would otherwise leave the bumper at the wrong scale.
  shake_.Reset();
  if (originalScale_) transform().setLocalScale(*originalScale_);
  ViewModelBase::onDisabled();
}

void MinigameCollisionSphere::flyOff(int32_t paid) {
  if (!board_->flyoffPrefab || !board_->flyoffAnchor) return;
  engine::SceneObject& instance =
      engine::copy(*board_->flyoffPrefab, board_->flyoffAnchor.get(), engine::Attach::Fresh);
  instance.transform().setPosition(transform().position());
  auto* text = instance.below<MinigameFlyoffText>(engine::Search::All);
  if (!text) return;
  const engine::Ref<MinigameFlyoffText> before = std::exchange(hitText_, text);
  const bool joins = before && before->active();  // successive hits share one text
  // The old amount must be read before its text is destroyed: 30 shown and 12 more give 42.
  text->Initialize(id, paid + (joins ? before->GetAmount() : 0));
  if (joins) engine::destroy(before->object());
}

void MinigameTriggerCylinder::Initialize(MinigamePachinko& board, int32_t used) {
  const PartPlace place(*this, board.object(), radius, length);
  auto& cylinder = board.Physics().triggers.emplace_back();
  cylinder_ = &cylinder;
  cylinder.id = id;
  cylinder.a = place.middle - place.up * (place.length * 0.5f);
  cylinder.b = place.middle + place.up * (place.length * 0.5f);
  cylinder.radius = place.radius;
  if (triggerPfx) triggerPfx->object().setActive(false);
  state_ = State::OFF;
  // A start of 2, a multiplier of 1 and 3 uses give 5.
  currentMultiplier_ = startMultiplier + multiplier * used;
  ViewModelBase::Initialize();
  NotifyAllPropertiesChanged();
}

bool MinigameTriggerCylinder::SetResult(const CollisionShape* shape) {
  // Compared by address, so pockets with the same id stay distinct; null switches the pocket off.
  SetProperty(state_, shape && shape == cylinder_ ? State::ON : State::OFF, "GetState");
  return state_ == State::ON;
}

void MinigameFlyoffText::Initialize(std::string item, int32_t amount) {
  id_ = std::move(item);
  amount_ = amount;
  begin({});
}
std::string MinigameFlyoffText::GetSprite() const { return spriteOf(id_); }

void MinigameScore::Initialize(std::string item, const Observable<int32_t>& amount) {
  id_ = std::move(item);
  // Only the pointer is kept, so the amount must outlive the score.
  amount_ = &amount;
  amountSubscription_ = amount.Changed.on(engine::safely([this] { NotifyPropertyChanged("GetAmount"); }));
  ViewModelBase::Initialize();
  NotifyAllPropertiesChanged();
}

void MinigameScore::Explain(int32_t won, int32_t factor) {
  won_ = won;
  factor_ = factor;
  NotifyPropertiesChanged({"GetWon", "GetFactor"});
}
std::string MinigameScore::GetSprite() const { return spriteOf(id_); }

}  // namespace game
