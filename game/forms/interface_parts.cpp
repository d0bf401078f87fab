/*
 * Fills labels with translated text, feeds bound properties, darkens a panel around one bright
 * piece and runs short-lived texts. The view models compute bound values from a few fields and
 * announce changes by property name. The scrim measures its target when it is set, keeps the edges
 * and sizes its sides from them. A fly-off text is copied by its layer, animates as a coroutine
 * and destroys its own object at the end.
 */
#include "game/forms/interface_parts.h"

#include "base/tasks/clock.h"
#include "engine/scene/world.h"
#include "game/shell/translate.h"

namespace game {

void LocalizedText::Localize(std::vector<base::Any> values) {
  // The values are kept even if there is no label or localization yet, since OnBind calls Localize
  // again with them.
  replacements = std::move(values);
  auto* label = object().get<engine::Label>();
  if (label && Localization()) label->setText(Localization()->Translator().T(LocPackage, GetLocKey(), replacements));
}

void DensityViewModel::SetStopDensity(int32_t density) {
  stop = density;
  // Level2 and Level3 are computed from stop, so their bindings must be told: density 1 lights the
  // first two, density 2 all three.
  for (const char* level : {"Level1", "Level2", "Level3"}) NotifyPropertyChanged(level);
}

// ---- test view model -----------------------------------------------------------------------------------------------

static int64_t unixNow() { return static_cast<int64_t>(base::utcNow().unixSeconds()); }

void TestViewModel::onStarted() {
  // Set before Initialize, which starts observing getTestTimer; that timer counts from this value.
  startTime_ = unixNow();
  Initialize();
}

void TestViewModel::Initialize(ViewModelBase* parent, std::span<const base::Any> models) {
  if (!IsInitialized()) observe("getTestTimer", ObserveFrequency::Second);
  ViewModelBase::Initialize(parent, models);
  if (models.size() >= 2) testInt = models.front().valueOr(testInt);
}

float TestViewModel::getFractionOfMinute() const {
  const base::DateFields now = base::utcNow().fields();
  // Runs from 0 to just under 1: 15 s and 500 ms give 15500 / 60000, about 0.258.
  return static_cast<float>(now.second * 1000 + now.millisecond) / 60'000;
}
int64_t TestViewModel::getTestTimer() const { return unixNow() - startTime_; }
std::vector<int32_t> TestViewModel::getTestList() const {
  if (getTestTimer() % 2 == 0) return {1, 2, 3, 4, 4, 5, 6, 7, 8, 9};
  return {8, 6, 4, 2, 4, 2};
}
void TestViewModel::TestClick() {
  ++testClicks;
  NotifyPropertyChanged("getTestClicks");
}

// ---- panel scrim ---------------------------------------------------------------------------------------------------

static void resize(engine::Rect* piece, const glm::vec2& size) {
  if (piece) piece->setSize(0, size.x), piece->setSize(1, size.y);
}

void ProjectPanelScrim::SetTarget(int32_t index) {
  // The sign is checked before the cast, which would turn -1 into a huge index. An empty entry
  // passes null on.
  if (index >= 0 && static_cast<size_t>(index) < _targets.size()) SetTarget(_targets[static_cast<size_t>(index)].get());
}

void ProjectPanelScrim::SetTarget(engine::Rect* target) {
  if (target && target_.get() == target) return;
  target_ = engine::Ref<engine::Rect>(target);
  auto& own = object().need<engine::Rect>();
  const engine::Rect* panel = own.above();
  if (!target) {
    // Without a bright piece each side takes half the panel: 800 by 600 gives two of 400 by 600.
    resize(&own, {0, 0});
    for (engine::Rect* side : {_left.get(), _right.get()}) {
      if (panel) resize(side, panel->size() * glm::vec2(0.5f, 1));
    }
    return;
  }
  if (!panel) return;
  const auto corners = target->corners();
  // Corners 0 and 2 are opposite. In panel space their difference is a size, and their x values
  // can be compared with the panel's box.
  const glm::vec2 low(panel->transform().toLocal(corners[0])), high(panel->transform().toLocal(corners[2]));
  from_ = low.x;
  to_ = high.x;
  resize(&own, high - low);
  own.setAnchored(low);
  UpdateScrim();
}

void ProjectPanelScrim::UpdateScrim() {
  const engine::Rect* panel = object().need<engine::Rect>().above();
  if (!panel) return;
  const engine::Box all = panel->box();
  // A panel from -400 to 400 with a target from -100 to 150 gets sides 300 and 250 wide. The max
  // stops a width at 0 where the target reaches past the panel's edge.
  resize(_left.get(), {std::max(from_ - all.low.x, 0.0f), all.size().y});
  resize(_right.get(), {std::max(all.high.x - to_, 0.0f), all.size().y});
}

// ---- text that grows and shrinks -----------------------------------------------------------------------------------

void FlyOffText::Show(const std::string& text, const engine::Color& tint, bool useScaling, float durationAtFullScale) {
  if (Text) {
    Text->setText(text);
    Text->setColor(tint);
  }
  start(run(this, useScaling, durationAtFullScale));
}

// Static and holding a Ref, because the object can be destroyed while the coroutine waits; self is
// tested again after each wait.
engine::Routine FlyOffText::run(engine::Ref<FlyOffText> self, bool scales, float seconds) {
  constexpr float kScalePerFrame = 0.1f;
  const auto show = [&](float scale) { self->transform().setLocalScale(glm::vec3(scale)); };
  for (float scale = 0; self && scales && scale < 1; scale += kScalePerFrame) {
    show(scale);
    co_yield engine::NextFrame{};
  }
  // Repeated float addition need not land on 1, so the full scale is set exactly.
  if (self && scales) show(1);
  co_yield engine::Seconds{seconds};
  for (float scale = 1; self && scales && scale > 0; scale -= kScalePerFrame) {
    show(scale);
    co_yield engine::NextFrame{};
  }
  if (!self) co_return;
  // Raised before the destruction, so listeners still get a live component.
  self->AnimationComplete.raise(*self);
  engine::destroy(engine::Ref<engine::SceneObject>(self->object()));
}

// The returned reference is good only until the animation ends, when the copy is destroyed.
FlyOffText& FlyOffTextLayer::SpawnFlyOffText(const engine::SceneObject& original, const glm::vec3& localPosition,
                                             const std::string& text, const engine::Color& tint, bool useScaling,
                                             float durationAtFullScale) {
  engine::SceneObject& made = engine::copy(original);
  auto& words = made.need<FlyOffText>();
  words.Show(text, tint, useScaling, durationAtFullScale);
  // Set before the change of parent, which keeps the world position. In the other order
  // localPosition would be read in this layer's space.
  made.transform().setLocalPosition(localPosition);
  made.setParent(&object(), engine::Keep::World);
  return words;
}

void RegisterInterfaceParts() {
  engine::registerComponents<ListOfInts, TweenAlpha>();
  engine::registerComponent<LabelBinder, UILabelBinder>();
  engine::registerComponent<LocLabelBinder, UILocLabelBinder>();
  engine::registerComponent<NestedLocLabelBinder, UILocLabelBinder>();
  engine::registerComponent<MVLocTextMeshBinder, UILocLabelBinder>();
  engine::registerComponents<HUDPanelReference, LabelWithBackground, LocalizedText, DensityViewModel,
                             EnhancementHudViewModel, ProjectPanelScrim, TestViewModel, FlyOffText, FlyOffTextLayer>();
}

}  // namespace game
