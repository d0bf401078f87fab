// The pieces of a board. When a turn begins, each adds its place and size as a shape to the physics; later it shows its
// hits. A piece is as wide as its rectangle; one that is taller than wide becomes a rail or a pocket.
#pragma once

#include "engine/motion/curve.h"
#include "engine/motion/particles.h"
#include "game/play/minigame/physics/simulation.h"
#include "game/ui/pickups/flyoff.h"
#include "game/view/tween/tween.h"

namespace game {

class MinigamePachinko;

// In the board's own space, so that the board may move and scale on the screen.
struct PartPlace {
  // `radius` and `length` are for a piece without a rectangle.
  PartPlace(const engine::Component& part, const engine::SceneObject& board, float radius = 0, float length = 0);
  glm::vec3 middle, up, right;
  float radius, length;
};

class MinigameBall final : public engine::Component {
 public:
  float radius = 0, bounce = 0.5f, friction = 0.2f;
  std::vector<engine::Ref<engine::SceneObject>> tail;  // follow the ball, each a little later

  void Initialize(MinigamePachinko& board, const glm::vec3& position);
  void SetPosition(const glm::vec3& position, float seconds);  // moves it by hand; it keeps some speed when released
  void Show(float seconds);
  void Hide(bool isHidden);  // including its tail
  const MinigamePhysics::Sphere& Body() const { return *body_; }

 private:
  void onPocketTouched(MinigamePhysics::CollisionShape& other);
  engine::Ref<MinigamePachinko> board_;
  MinigamePhysics::Sphere* body_ = nullptr;  // in the physics of the current turn
  bool isFirstPosition_ = true;
  float secondsToGhost_ = 0;
  std::vector<glm::vec3> ghosts_;
};

// An infinite wall, upright or horizontal by the direction of its right side; balls stay on the side of the board's
// middle.
class MinigameCollisionPlane final : public engine::Component {
 public:
  float bounce = 0;
  std::string id;
  void Initialize(MinigamePachinko& board);
};

class MinigameCollisionCapsule final : public engine::Component {
 public:
  float radius = 0, length = 0, bounce = 0, friction = 0.5f;
  std::string id;
  void Initialize(MinigamePachinko& board);
};

// "+4", rising from a prize.
class MinigameFlyoffText final : public Flyoff {
 public:
  using ViewModelBase::Initialize;
  void Initialize(std::string item, int32_t amount);
  std::string GetSprite() const;
  int32_t GetAmount() const { return amount_; }

 private:
  std::string id_;
  int32_t amount_ = 0;
};

// A bulb or a prize: bounces the ball, wildly at first, and pays.
class MinigameCollisionSphere final : public ViewModelBase {
 public:
  float radius = 0, minBounce = 1.2f, maxBounce = 1.3f, friction = 0;
  std::string id;      // the item it pays
  int32_t amount = 0;  // per hit; 0 for bulbs
  int32_t multiplier = 1;
  std::string soundId;
  float shakeDurationSeconds = 1, shakeScale = 1.2f;
  float retriggerTimeSeconds = 0.25f;  // minimum time between two payments

  using ViewModelBase::Initialize;
  void Initialize(MinigamePachinko& board);

  float GetAlpha() const { return alpha_; }  // of its light
  int32_t GetMultiplier() const { return multiplier; }
  bool HasMultiplier() const { return multiplier > 1; }
  void onDisabled() override;

 private:
  void handleHit();
  void shake();
  void flyOff(int32_t paid);
  float elastic() const;
  engine::Ref<MinigamePachinko> board_;
  MinigamePhysics::WorldSphere* sphere_ = nullptr;
  float lastPaidAt_ = -1, alpha_ = 0;
  engine::Ref<MinigameFlyoffText> hitText_;  // text of the last hit
  std::optional<glm::vec3> originalScale_;
  Sequence shake_;
};

// Where a ball ends: multiplies the winnings. All pockets with the same id rise each time one of them is used.
class MinigameTriggerCylinder final : public ViewModelBase {
 public:
  enum class State : int32_t { ON, OFF };  // ON: the ball is here

  std::string id;
  float radius = 0, length = 0;
  int32_t startMultiplier = 1, multiplier = 0;  // at the start, and added per use
  engine::Ref<engine::SceneObject> label;
  float resultScale = 1;  // scale of the label at the end of its flight
  engine::Ref<engine::ParticleSystem> triggerPfx;

  using ViewModelBase::Initialize;
  void Initialize(MinigamePachinko& board, int32_t used);
  bool SetResult(const MinigamePhysics::CollisionShape* shape);
  void SetMultiplier(int32_t value) { SetProperty(currentMultiplier_, value, "GetMultiplier"); }

  State GetState() const { return state_; }
  int32_t GetMultiplier() const { return currentMultiplier_; }

 private:
  const MinigamePhysics::TriggerCylinder* cylinder_ = nullptr;
  State state_ = State::OFF;
  int32_t currentMultiplier_ = 1;
};

// A placeholder for a prize that is chosen when the game opens.
class MinigamePachinkoBumper final : public engine::Component {
 public:
  enum class Type : int32_t { A, B };
  Type type = Type::A;
  int32_t Multiplier = 1;
};

// The amount won of one item.
class MinigameScore final : public ViewModelBase {
 public:
  using ViewModelBase::Initialize;
  void Initialize(std::string item, const Observable<int32_t>& amount);  // `amount` must outlive this
  void Explain(int32_t won, int32_t factor);                             // "12 × 5"; 0 hides it

  std::string GetSprite() const;
  int32_t GetAmount() const { return amount_ ? amount_->Value() : 0; }
  int32_t GetWon() const { return won_; }
  int32_t GetFactor() const { return factor_; }

 private:
  std::string id_;
  const Observable<int32_t>* amount_ = nullptr;
  int32_t won_ = 0, factor_ = 0;
  base::Subscription amountSubscription_;
};

}  // namespace game

template <>
struct base::Names<game::MinigameTriggerCylinder::State> {
  using S = game::MinigameTriggerCylinder::State;
  static constexpr EnumName list[] = {{"ON", S::ON}, {"OFF", S::OFF}};
};
template <>
struct base::Names<game::MinigamePachinkoBumper::Type> {
  using T = game::MinigamePachinkoBumper::Type;
  static constexpr EnumName list[] = {{"A", T::A}, {"B", T::B}};
};
AUTHORED(MinigameBall, radius, bounce, friction, tail);
AUTHORED(MinigameCollisionPlane, bounce, id);
AUTHORED(MinigameCollisionCapsule, radius, length, bounce, friction, id);
BINDABLE(MinigameCollisionSphere, ViewModelBase, radius, minBounce, maxBounce, friction, id, amount, soundId,
         multiplier, shakeDurationSeconds, shakeScale, retriggerTimeSeconds, GetAlpha, GetMultiplier, HasMultiplier);
BINDABLE(MinigameTriggerCylinder, ViewModelBase, id, radius, length, startMultiplier, multiplier, label, resultScale,
         triggerPfx, GetState, GetMultiplier);
AUTHORED(MinigamePachinkoBumper, type, Multiplier);
BINDABLE(MinigameFlyoffText, Flyoff, GetSprite, GetAmount);
BINDABLE(MinigameScore, ViewModelBase, GetSprite, GetAmount, GetWon, GetFactor);
