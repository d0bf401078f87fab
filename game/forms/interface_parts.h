// Components for external templates.
#pragma once

#include "engine/ui/label.h"
#include "engine/ui/rect.h"
#include "engine/ui/write_only.h"
#include "game/ui/binding/text_binders.h"
#include "game/ui/binding/view_model.h"

namespace game {

struct ListOfInts final : engine::Component {
  std::vector<int32_t> values;
};
struct HUDPanelReference final : engine::Component {  // marks where a template declares a panel
  engine::Ref<engine::SceneObject> panel;
};
struct LabelWithBackground final : engine::Component {
  engine::Ref<engine::Label> Text;
  engine::Ref<engine::SceneObject> VisibilityObject;  // shows or hides both
};

// Once separate labels for signs and nested texts; all are ordinary labels now.
class LabelBinder final : public UILabelBinder {};
class LocLabelBinder final : public UILocLabelBinder {};
class NestedLocLabelBinder final : public UILocLabelBinder {};
class MVLocTextMeshBinder final : public UILocLabelBinder {};

// Holds fade settings, but does nothing.
class TweenAlpha final : public engine::Component {
 public:
  float alpha = 0, duration = 0;
  void ResetToBeginning() {}
  void Play(bool /*forward*/) {}
  static void Begin(engine::SceneObject&, float /*duration*/, float /*alpha*/) {}
};

// A text by its key, with placeholders filled in order.
class LocalizedText : public UILocLabelBinder {
 public:
  std::string LocPackage = "Dialogs", LocKey;
  std::vector<base::Any> replacements;
  // `locKey` can be set by a switch component.
  virtual std::string GetLocKey() const { return locKey.empty() ? LocKey : locKey; }
  void Localize(std::vector<base::Any> replacements);

 protected:
  void OnBind() override { Localize(replacements); }
};

// Up to three density lights.
class DensityViewModel final : public ViewModelBase {
 public:
  int32_t stop = 1;
  int32_t StartDensity() const { return 0; }
  int32_t StopDensity() const { return stop; }
  void SetStopDensity(int32_t density);
  bool Level1() const { return true; }
  bool Level2() const { return stop > 0; }
  bool Level3() const { return stop > 1; }
  void onStarted() override { Initialize(); }
};

// Root view model for projects in the HUD; the project cards have their own.
class EnhancementHudViewModel final : public ViewModelBase {
 public:
  void onStarted() override {
    Initialize();
    NotifyAllPropertiesChanged();
  }
};

// Darkens a panel except for one piece, with a dark rectangle on each side of it.
class ProjectPanelScrim final : public engine::Component {
 public:
  engine::Ref<engine::Rect> _left, _right;
  std::vector<engine::Ref<engine::Rect>> _targets;
  void SetTarget(int32_t index);         // ignores invalid indices
  void SetTarget(engine::Rect* target);  // null darkens everything
  void UpdateScrim();                    // call when the panel's size has changed

 private:
  engine::Ref<engine::Rect> target_;
  float from_ = 0, to_ = 0;  // edges of the bright piece, in panel space
};

// Offers one property of every kind for binding.
class TestViewModel final : public ViewModelBase {
 public:
  std::string testString;
  int32_t testInt = 0, testClicks = 0;
  float testFloat = 0;
  void Initialize(ViewModelBase* parent = nullptr, std::span<const base::Any> models = {}) override;
  void onStarted() override;

  std::string getTestString() const { return testString; }
  int32_t getTestInt() const { return testInt; }
  int32_t getTestClicks() const { return testClicks; }
  float getTestFloat() const { return testFloat; }
  float getFractionOfMinute() const;
  int64_t getTestTimer() const;
  int64_t getTestTimerMod4() const { return getTestTimer() % 4; }
  int64_t getTestTimerMod365() const { return getTestTimer() % 365; }
  int64_t getCountDownTimer() const { return 120 - getTestTimer() % 120; }
  std::vector<int32_t> getTestList() const;
  void TestClick();

 private:
  int64_t startTime_ = 0;  // unix seconds
};

// Text over a place that grows, stays and shrinks again.
class FlyOffText final : public engine::Component {
 public:
  engine::Ref<engine::Label> Text;
  base::Event<FlyOffText&> AnimationComplete;
  void Show(const std::string& text, const engine::Color& tint, bool useScaling, float durationAtFullScale);

 private:
  static engine::Routine run(engine::Ref<FlyOffText> self, bool scales, float seconds);
};
class FlyOffTextLayer final : public engine::Component {
 public:
  FlyOffText& SpawnFlyOffText(const engine::SceneObject& original, const glm::vec3& localPosition,
                              const std::string& text, const engine::Color& tint, bool useScaling,
                              float durationAtFullScale);
};

void RegisterInterfaceParts();

}  // namespace game

AUTHORED(ListOfInts, values);
AUTHORED(TweenAlpha, alpha, duration);
AUTHORED(HUDPanelReference, panel);
BINDABLE(LocalizedText, UILocLabelBinder, LocPackage, LocKey);
AUTHORED(LabelWithBackground, Text, VisibilityObject);
AUTHORED(FlyOffText, Text);
AUTHORED(FlyOffTextLayer);
template <>
struct base::Fields<game::DensityViewModel> {
  using Base = game::ViewModelBase;
  using T = game::DensityViewModel;
  static constexpr Entry list[] = {field<&T::stop>("stop"),
                                   prop<&T::StartDensity>("StartDensity"),
                                   prop<&T::StopDensity, &T::SetStopDensity>("StopDensity"),
                                   engine::writeOnly<&T::SetStopDensity>("Density"),
                                   prop<&T::Level1>("Level1"),
                                   prop<&T::Level2>("Level2"),
                                   prop<&T::Level3>("Level3")};
};
BINDABLE(EnhancementHudViewModel, ViewModelBase);
template <>
struct base::Fields<game::ProjectPanelScrim> {
  using T = game::ProjectPanelScrim;
  static constexpr Entry list[] = {field<&T::_left>("_left"), field<&T::_right>("_right"),
                                   field<&T::_targets>("_targets"),
                                   call<static_cast<void (T::*)(int32_t)>(&T::SetTarget)>("SetTarget")};
};
BINDABLE(TestViewModel, ViewModelBase, testString, testFloat, getTestString, getTestInt, getTestClicks, getTestFloat,
         getFractionOfMinute, getTestTimer, getTestTimerMod4, getTestTimerMod365, getCountDownTimer, getTestList,
         TestClick);
