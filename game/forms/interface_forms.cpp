/*
 * Carries out the interface's promised functions by passing them on to the running game: dialogs
 * to the `Show...` functions, HUD calls to the current HUD, and screen questions to the engine.
 * Calls that check for a HUD or a current model root do nothing or give an empty answer while
 * there is none; those that use `ModelRoot::Instance()` rely on it. Two values outlive a call, the
 * native resolution and the last valid scale. Rectangles travel as a `vec4` of lower left corner
 * and size, which `spanned` builds for both conversions.
 */
#include "game/forms/interface_forms.h"

#include "engine/device/screen.h"
#include "engine/scene/world.h"
#include "engine/ui/canvas.h"
#include "game/account/client_packages.h"
#include "game/forms/game_helper.h"
#include "game/play/hud/hud_panels.h"
#include "game/play/hud/hud_root.h"
#include "game/play/hud/hud_screens.h"
#include "game/play/minigame/minigame.h"
#include "game/play/minigame/minigame_system.h"
#include "game/shell/model_root.h"
#include "game/ui/screens/diagram.h"
#include "game/ui/screens/forced_dialog.h"
#include "game/ui/screens/minigame_confirm.h"
#include "game/ui/screens/offline.h"
#include "game/ui/screens/out_of_currency.h"
#include "game/ui/screens/settings.h"

namespace game::forms {

bool OfflineDialogController::IsOnline() {
  const ModelRoot* root = ModelRoot::Current();
  // Missing parts count as offline, so `CheckOpen` passes on false as well while the game has no
  // model root or no packages.
  return root && root->ClientPackages && root->ClientPackages->IsOnline();
}
bool OfflineDialogController::CheckOpen() { return TellIfOffline(IsOnline()); }

void SettingsDialogController::Show() { ShowSettings(); }
void OutOfCurrencyDialogController::Show(int32_t amount, std::function<void()> closeCallback) {
  ShowOutOfCurrency(amount, std::move(closeCallback));
}
void DiagramDialogController::Show(std::string_view diagram) { ShowDiagram(diagram); }
void PopulationInfoDialogController::Show() { ShowPopulationInfo(); }
void GenericForcedDialogController::Show(std::function<void()> callback, std::string titleKey, std::string descKey,
                                         std::string buttonKey, std::string iconPath) {
  ShowForcedDialog(std::move(callback), std::move(titleKey), std::move(descKey), std::move(buttonKey),
                   std::move(iconPath));
}

void GenericConfirmDialogController::ShowMiniGame(const std::string& minigame) {
  // The name is captured as a copy, because the callback may run after the caller's string is
  // gone.
  ShowMinigameConfirm(minigame, [minigame] {
    // The cooldown is read when the callback runs, not when the dialog opens, so the time spent in
    // the dialog counts.
    if (MinigameSystem::Instance().GetCooldownSeconds(minigame) <= 0) ShowMinigame(0, minigame);
  });
}

// ---- cameras and systems -------------------------------------------------------------------------------------------

engine::Camera* UICamera::currentCamera() {
  const ModelRoot* root = ModelRoot::Current();
  // Each link may be missing while the game starts or ends, so all are checked before the camera
  // is read.
  return root && root->UIContext ? root->UIContext->UICamera.get() : nullptr;
}

void UIRootViewModel::ForceUnlockZone(ZoneType zone) {
  if (auto* hud = game::UIRootViewModel::Instance()) hud->ForceLockZone(zone, false);
}
void UIRootViewModel::SelectBuildZone(ZoneType zone) {
  if (auto* hud = game::UIRootViewModel::Instance()) hud->SelectTool(BuildModeType::ZONE, zone);
}
void UIRootViewModel::ShowHUDPanel(const std::string& id) { HUDPanels::Show(id); }
void UIRootViewModel::BuildingStoredFromInspect() {
  // Changes no count itself; it only announces the property by its name, so this text must match
  // the one that the bindings use.
  if (auto* hud = game::UIRootViewModel::Instance()) hud->NotifyPropertyChanged("ZoneCountRemainingAll");
}
game::SceneTransitionHelper* UIRootViewModel::GetSceneTransitionHelper() {
  return ModelRoot::Instance().SceneTransitionHelper;
}
game::UIContext* UIRootViewModel::GetUIContext() { return ModelRoot::Instance().UIContext; }
// Reached through the transition helper, which must therefore exist already.
game::LoadingScreenSystem* UIRootViewModel::GetLoadingScreenSystem() { return GetSceneTransitionHelper()->Cover(); }

void UIHelper::RemoveAllChildren(engine::SceneObject& object) { engine::destroyChildren(object); }
void UIHelper::DestroyAllChildrenOf(const engine::SceneObject& object) {
  // Runs from the last child to the first, so the indexes still to come stay valid even if the
  // list shrinks. With 3 children it visits 2, 1 and 0; with none, the test fails before the body
  // is entered.
  for (size_t i = object.children().size(); i-- > 0;)
    engine::destroy(engine::Ref<engine::SceneObject>(object.children()[i]));
}
engine::Camera* UIHelper::FindUICamera(const engine::SceneObject& object) {
  const auto* canvas = object.above<engine::Canvas>();
  return canvas ? canvas->camera() : nullptr;
}

base::Event<>& ScreenUtil::OnScreenResolutionChanged() { return engine::screen().changed(); }
int32_t ScreenUtil::ActualScreenPixelWidth() { return engine::screen().size().x; }
int32_t ScreenUtil::ActualScreenPixelHeight() { return engine::screen().size().y; }

float ResolutionToRect::UIScale() {
  static float last = 1;  // also used while the window is minimised
  // A side of 0 pixels would make the division below meaningless, so the last valid scale is
  // returned.
  if (std::min(engine::screen().size().x, engine::screen().size().y) < 1) return last;
  const glm::vec2 scale = GetVirtualResolution() / glm::vec2(engine::screen().size());
  // The larger ratio wins, so the screen spans at least the virtual resolution in both directions.
  // For 1080 x 2400 pixels the ratios are about 0.741 and 0.593; 0.741 is used, and the full
  // screen measures about 800 x 1778 units.
  return last = std::max(scale.x, scale.y);
}
glm::vec2 ResolutionToRect::FullScreen() { return glm::vec2(engine::screen().size()) * UIScale(); }

// ---- rectangles and the screen -------------------------------------------------------------------------------------

glm::vec4 UIHelper::SafeArea() { return engine::screen().safeArea(); }

// Returns a reference, so that the getter and the setter work on the same stored value.
static std::optional<glm::ivec2>& nativeResolution() {
  static std::optional<glm::ivec2> size;  // the device's resolution, kept for the whole process
  return size;
}
glm::ivec2 UIHelper::NativeResolution() {
  auto& size = nativeResolution();
  // The engine is asked only on the first read. A size set before that is kept, and the engine is
  // then not asked at all.
  if (!size) size = engine::screen().native();
  return *size;
}
void UIHelper::SetNativeResolution(glm::ivec2 size) { nativeResolution() = size; }

float UIHelper::SetOptimalResolutionForLocale(std::string_view) {
  const float share = OverrideScreenRatio.value_or(1);
  // Starts from the stored native size, not the current one, so repeated calls do not add up: with
  // a share of 0.5, 1080 x 2400 becomes 540 x 1200 each time.
  SetResolution(glm::ivec2(glm::vec2(NativeResolution()) * share));
  return share;
}

// Turns two opposite corners into corner and size: (10, 20) and (110, 70) give (10, 20, 100, 50).
static glm::vec4 spanned(const glm::vec2& low, const glm::vec2& high) { return {low, high - low}; }

glm::vec4 UIHelper::RectTransformToScreenSpace(const engine::Rect& rect, const engine::Camera& camera) {
  const auto corners = rect.corners();
  // Corners 0 and 2 serve as lower left and upper right. Two corners describe the rectangle fully
  // only while it is not rotated on the screen.
  return spanned(glm::vec2(camera.worldToScreen(corners[0])), glm::vec2(camera.worldToScreen(corners[2])));
}
glm::vec4 UIHelper::RectTransformToCanvasSpace(const engine::Rect& rect, const engine::Rect& canvas) {
  const auto corners = rect.corners();
  // Both corners are converted into the canvas's own coordinates, so no camera is needed and the
  // rectangle may belong to another canvas.
  return spanned(glm::vec2(canvas.transform().toLocal(corners[0])), glm::vec2(canvas.transform().toLocal(corners[2])));
}
void UIHelper::MatchRectTransform(engine::Rect& destination, const engine::Rect& canvas, const engine::Rect& source) {
  destination.setSizeDelta(source.sizeDelta());
  const glm::vec4 there = RectTransformToCanvasSpace(source, canvas);
  // The corner plus half the size is the centre: (100, 200, 60, 40) gives (130, 220).
  destination.setAnchored(glm::vec2(there) + glm::vec2(there.z, there.w) * 0.5f);
}
std::optional<glm::vec2> UIHelper::ScreenPointToLocalPoint(const engine::Rect& rect, const glm::vec2& point) {
  // The point is converted for the rectangle that `above` returns, not for `rect` itself, so
  // without one there is no result.
  return rect.above() ? engine::screenToRect(*rect.above(), point) : std::nullopt;
}

bool JXUIHelper::IsTablet() { return game::IsTablet(); }

engine::SceneObject& NGUITools::AddChild(engine::SceneObject& parent) { return GameHelper::AddChild(&parent); }
engine::SceneObject* NGUITools::AddChild(engine::SceneObject& parent, const engine::Ref<engine::SceneObject>& prefab) {
  return GameHelper::AddChild(&parent, prefab.get());
}

// ---- containers ----------------------------------------------------------------------------------------------------

std::unordered_set<const engine::Transform*> Pool::GetKnownTransforms() const {
  std::unordered_set<const engine::Transform*> known;
  for (const Spare& one : spare_) {
    // Objects destroyed in the meantime leave an empty reference behind and are skipped. The set
    // holds plain pointers, so use it before any of the objects can go away.
    if (one.object) known.insert(&one.object->transform());
  }
  return known;
}

void ShortTimeFormatter::AppendFormat(base::TimeSpan span, std::string& text) {
  using Span = base::TimeSpan;
  // Counts whole units and drops what the next larger unit already covers: 27 hours give 27 % 24 =
  // 3.
  const auto part = [&](int64_t unit, int64_t next) { return std::to_string(span.ticks / unit % next); };
  // Only the two largest units are written and the rest is cut off, not rounded: 27 hours and 40
  // minutes become "1d3h". Days have no upper limit. The text is appended to what the caller
  // already has.
  if (span.ticks >= Span::kDay)
    text += std::to_string(span.ticks / Span::kDay) + "d" + part(Span::kHour, 24) + "h";
  else if (span.ticks >= Span::kHour)
    text += part(Span::kHour, 24) + "h" + part(Span::kMinute, 60) + "m";
  else
    text += part(Span::kMinute, 60) + "m" + part(Span::kSecond, 60) + "s";
}

}  // namespace game::forms
