// The pieces of a board. Each turns its place and size into a shape for the balls when a turn begins, and shows what
// happens to it. A piece is as wide as its rectangle; what is higher than wide becomes a rail or a pocket.
#pragma once

#include "engine/motion/curve.h"
#include "engine/motion/particles.h"
#include "game/play/minigame/physics/simulation.h"
#include "game/ui/pickups/flyoff.h"
#include "game/view/tween/tween.h"

namespace game {

class MinigamePachinko;

// In the space of the board, so that it may move and grow on the screen as it likes.
struct PartPlace {
  // The size is for a piece without a rectangle.
  PartPlace(const engine::Component& part, const engine::SceneObject& board, float radius = 0, float length = 0);
  glm::vec3 middle, up, right;
  float radius, length;
};

class MinigameBall final : public engine::Component {
 public:
  float radius = 0, bounce = 0.5f, friction = 0.2f;
  std::vector<engine::Ref<engine::SceneObject>> tail;  // follow it, each a little later

  void Initialize(MinigamePachinko& board, const glm::vec3& place);
  void SetPosition(const glm::vec3& place, float seconds);  // by hand; it keeps some of that speed when let go
  void Show(float seconds);
  void Hide(bool hidden);  // with its tail
  const MinigamePhysics::Sphere& Body() const { return *shell_; }

 private:
  void touched(MinigamePhysics::CollisionShape& other);
  engine::Ref<MinigamePachinko> board_;
  MinigamePhysics::Sphere* shell_ = nullptr;  // of the board's present turn
  bool first_ = true;
  float nextGhost_ = 0;
  std::vector<glm::vec3> ghosts_;
};

// A wall without end, upright or lying as its right side says; balls live on the side of the board's middle.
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

// A bulb or a prize: it throws the ball back, wildly at first, and pays.
class MinigameCollisionSphere final : public ViewModelBase {
 public:
  float radius = 0, minBounce = 1.2f, maxBounce = 1.3f, friction = 0;
  std::string id;      // of the item that it pays
  int32_t amount = 0;  // for each hit; bulbs pay nothing
  int32_t multiplier = 1;
  std::string soundId;
  float shakeDurationSeconds = 1, shakeScale = 1.2f;
  float retriggerTimeSeconds = 0.25f;  // so long it does not pay again

  using ViewModelBase::Initialize;
  void Initialize(MinigamePachinko& board);

  float GetAlpha() const { return alpha_; }  // of its light
  int32_t GetMultiplier() const { return multiplier; }
  bool HasMultiplier() const { return multiplier > 1; }
  void onDisabled() override;

 private:
  void hit();
  void shake();
  void flyOff(int32_t paid);
  float elastic() const;
  engine::Ref<MinigamePachinko> board_;
  MinigamePhysics::WorldSphere* sphere_ = nullptr;
  float lastPaid_ = -1, alpha_ = 0;
  engine::Ref<MinigameFlyoffText> word_;  // what the last hit was worth
  std::optional<glm::vec3> scale_;
  Sequence shake_;
};

// Where a ball ends: it multiplies what was won. Pockets of one id rise together, each time one of them was used.
class MinigameTriggerCylinder final : public ViewModelBase {
 public:
  enum class State : int32_t { ON, OFF };  // ON: the ball lies here

  std::string id;
  float radius = 0, length = 0;
  int32_t startMultiplier = 1, multiplier = 0;  // at first, and more for each use
  engine::Ref<engine::SceneObject> label;
  float resultScale = 1;  // of the label at the end of its flight
  engine::Ref<engine::ParticleSystem> triggerPfx;

  using ViewModelBase::Initialize;
  void Initialize(MinigamePachinko& board, int32_t used);
  bool SetResult(const MinigamePhysics::CollisionShape* shape);
  void SetMultiplier(int32_t value) { SetProperty(total_, value, "GetMultiplier"); }

  State GetState() const { return state_; }
  int32_t GetMultiplier() const { return total_; }

 private:
  const MinigamePhysics::TriggerCylinder* cylinder_ = nullptr;
  State state_ = State::OFF;
  int32_t total_ = 1;
};

// Stands in the layout for a prize that is chosen when the game is opened.
class MinigamePachinkoBumper final : public engine::Component {
 public:
  enum class Type : int32_t { A, B };
  Type type = Type::A;
  int32_t Multiplier = 1;
};

// How much of one item was won.
class MinigameScore final : public ViewModelBase {
 public:
  using ViewModelBase::Initialize;
  void Initialize(std::string item, const Observable<int32_t>& amount);  // which outlives it
  void Explain(int32_t won, int32_t factor);                             // "12 × 5"; 0: nothing to explain

  std::string GetSprite() const;
  int32_t GetAmount() const { return amount_ ? amount_->Value() : 0; }
  int32_t GetWon() const { return won_; }
  int32_t GetFactor() const { return factor_; }

 private:
  std::string id_;
  const Observable<int32_t>* amount_ = nullptr;
  int32_t won_ = 0, factor_ = 0;
  base::Subscription changed_;
};

void registerMinigameParts();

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
