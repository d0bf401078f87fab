// Texts and bars that rise from a thing in the city and fade: "+12", "New: a bakery", the name of a visitor. They avoid
// bubbles and signs that are already there, and the counters.
//
//   SpawnFlyoff<FlyoffTextSimple>("ui/fly", house).Initialize("CarTapFlyoff_Coin", 12);
#pragma once

#include "engine/draw/box.h"
#include "engine/motion/curve.h"
#include "engine/scene/assets.h"
#include "engine/scene/world.h"
#include "game/data/observable/observable.h"
#include "game/ui/binding/view_model.h"
#include "game/ui/context/overlay_place.h"
#include "game/ui/context/ui_context.h"
#include "game/ui/context/viewport_follower.h"
#include "sdk/localization/localizer_token.h"

namespace game {

class Flyoff : public ViewModelBase {
 public:
  // Held while something rises over the city that the player should see to the end.
  class DialogDelay {
   public:
    explicit DialogDelay(bool hasToBeRead = true) : count_(hasToBeRead ? unreadCount_ : risingCount_) { ++count_; }
    DialogDelay(const DialogDelay&) = delete;
    ~DialogDelay() { --count_; }

   private:
    int& count_;
  };
  static bool IsAnyRising() { return risingCount_ + unreadCount_ > 0; }
  static bool IsAnyUnread() { return unreadCount_ > 0; }
  static bool IsShowing(std::string_view locKey);  // whether such a text is visible now

  engine::Curve alphaCurve, riseCurve, scaleCurve, rotateCurve;  // x from 0 to 1; empty curves change nothing
  float durationSeconds = 1;
  float extraTTLSeconds = 0;  // how long it stays after that
  bool keepsInside = false;   // keeps it on the screen, wherever its target is
  bool waitsForEyes = false;  // pauses while a dialog covers the city

  float GetAlpha() const { return alpha_; }
  std::string GetLocKey() const { return locKey_; }
  void SetViewportFollower(engine::Ref<ViewportFollower> follower) { follower_ = follower; }
  void KeepLeftOf(const Flyoff* neighbour) { rightNeighbour_ = engine::Ref<const Flyoff>(neighbour); }

 protected:
  void begin(std::string locKey);
  virtual void updateAt(float) {}  // seconds since the start
  virtual void alphaChanged() { NotifyPropertyChanged("GetAlpha"); }

 private:
  static engine::Routine run(engine::Ref<Flyoff> self);
  void show(float share);
  glm::vec2 clampToScreen(const glm::vec2& position) const;
  glm::vec2 size() const;
  engine::Box boxHalfwayUp() const;
  engine::Box readingArea() const;
  void avoidCounters(float moveShare);
  void alignLeftOf(const Flyoff& neighbour);
  glm::vec2 avoidOverlays(const glm::vec2& risenTo);
  bool reservePlace();
  static bool isCityCovered();
  inline static int risingCount_ = 0, unreadCount_ = 0;
  inline static std::vector<engine::Ref<Flyoff>> visible_;
  glm::vec2 halfSize_{0};
  OverlayPlace overlayPlace_;
  glm::vec3 startPosition_{0};   // where it starts to rise
  glm::vec3 roofPosition_{0};    // where it would start if nothing were in the way
  glm::vec2 offsetFromRoof_{0};  // offset from `roofPosition_`
  bool isLeftOfHouse_ = false;   // on which side of a house it would cover
  engine::Ref<ViewportFollower> follower_;
  engine::Ref<const Flyoff> rightNeighbour_;
  std::string locKey_;
  float alpha_ = 1;
};

class FlyoffTextSimple final : public Flyoff {
 public:
  using ViewModelBase::Initialize;
  void Initialize(std::string locKey, int32_t amount);
  int32_t GetAmount() const { return amount_; }

 private:
  int32_t amount_ = 0;
};

class FlyoffTextLocToken final : public Flyoff {
 public:
  using ViewModelBase::Initialize;
  void Initialize(std::string locKey, sdk::localization::TokenPtr token, int32_t integer = 0);
  void Initialize(sdk::localization::TokenPtr token) { Initialize({}, std::move(token)); }  // without a key
  sdk::localization::TokenPtr GetLocToken() const { return token_; }
  int32_t GetInteger() const { return integer_; }

 private:
  sdk::localization::TokenPtr token_;
  int32_t integer_ = 0;
};

// The name may load after the visitor has arrived.
class FlyoffTextVisitor final : public Flyoff {
 public:
  using ViewModelBase::Initialize;
  FlyoffTextVisitor() { extraTTLSeconds = 2; }
  void Initialize(std::string locKey, const IObservable<std::string>& name);
  std::string GetVisitorName() const;

 private:
  const IObservable<std::string>* name_ = nullptr;
  base::Subscription nameSubscription_;
};

class FlyOffProgressBar final : public Flyoff {
 public:
  using ViewModelBase::Initialize;
  float barAnimDurationSeconds = 1;
  int32_t CurrentValue = 0, MaxValue = 0, BuildingLevel = 0;
  float Ratio = 0;
  std::string SpriteName;
  float Alpha() const { return GetAlpha(); }
  std::string LocKey() const { return GetLocKey(); }
  void Initialize(std::string locKey, int32_t current, int32_t max, int32_t delta, int32_t buildingLevel,
                  std::string spriteName);

 protected:
  void updateAt(float seconds) override;
  void alphaChanged() override {
    Flyoff::alphaChanged();
    NotifyPropertyChanged("Alpha");
  }

 private:
  int32_t startValue_ = 0, delta_ = 0;
};

// Appears over an object of the city and follows it when the camera moves.
template <class F>
F& SpawnFlyoff(std::string_view path, engine::SceneObject& target) {
  const auto original = engine::load<engine::SceneObject>(path);
  if (!original) throw base::NotFound("The template " + std::string(path) + " is missing.");
  engine::SceneObject& holder = engine::makeObject("Flyoff", UIContext::Instance().FlyoffRoot.get());
  holder.setLayer(UIContext::Instance().FlyoffRoot->layer());
  auto& follower = holder.add<ViewportFollower>();
  follower.target = target;
  engine::SceneObject& instance = engine::copy(*original, &holder, engine::Attach::Fresh);
  F* flyoff = instance.below<F>(engine::Search::All);
  if (!flyoff) throw base::NotFound(std::string(path) + " has no component of that kind.");
  flyoff->SetViewportFollower(follower);
  return *flyoff;
}

}  // namespace game

BINDABLE(Flyoff, ViewModelBase, alphaCurve, riseCurve, scaleCurve, rotateCurve, durationSeconds, extraTTLSeconds,
         keepsInside, waitsForEyes, GetAlpha, GetLocKey);
BINDABLE(FlyoffTextSimple, Flyoff, GetAmount);
BINDABLE(FlyoffTextLocToken, Flyoff, GetLocToken, GetInteger);
BINDABLE(FlyoffTextVisitor, Flyoff, GetVisitorName);
BINDABLE(FlyOffProgressBar, Flyoff, barAnimDurationSeconds, CurrentValue, MaxValue, BuildingLevel, Ratio, SpriteName,
         Alpha, LocKey);
