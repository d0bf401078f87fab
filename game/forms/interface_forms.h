// Promised functions of the interface, for external screens and their templates.
#pragma once

#include <glm/vec2.hpp>
#include <unordered_set>

#include "base/data/any.h"
#include "base/data/hold.h"
#include "base/data/ordered.h"
#include "base/text/date.h"
#include "engine/draw/camera.h"
#include "engine/ui/label.h"
#include "engine/ui/rect.h"
#include "engine/ui/widgets/scroll_view.h"
#include "game/data/records/zones.h"
#include "game/ui/binding/view_model.h"
#include "game/ui/context/ui_context.h"
#include "game/ui/screens/loading_transitions.h"
#include "game/ui/screens/modal_controller.h"
#include "game/ui/widgets/screen_metrics.h"
#include "game/ui/widgets/tooltip.h"

namespace game::forms {

// Releases once, however often it is disposed.
class DisposableRefCounter {
 public:
  explicit DisposableRefCounter(std::function<void()> decrement) {
    if (!decrement) throw base::BadArgument("'decrement' must not be null");
    hold_ = base::Hold(std::move(decrement));
  }
  void Dispose() { hold_.release(); }

 private:
  base::Hold hold_;
};

// ---- screens ----

struct ModalController : game::ModalController {
  using game::ModalController::ModalController;
  virtual void Failed() {}  // called after the controller has answered ABORT
};

using IDialogController = game::ModalController;  // `FinishDialog` also ends a hidden dialog

struct ModalDialog {
  struct Info {
    std::string text;
  };
  std::string ClassValue, Counter, Kingdom, Family, Genus;
  int32_t Val = 0;
  Info Feedback;
  static ModalDialog* DoModal() { return nullptr; }
  static void QueueModal() {}
  engine::Routine WaitOnClose() { co_return; }
};
struct JXDialog {
  std::string name;
  static constexpr bool isGameLocking = false;
};

struct SettingsDialogController {
  static void Show();
};
struct OutOfCurrencyDialogController {
  static void Show(int32_t amount, std::function<void()> closeCallback);
};
struct DiagramDialogController {
  static void Show(std::string_view diagram);
};
struct PopulationInfoDialogController {
  static void Show();
};
struct GenericForcedDialogController {
  static void Show(std::function<void()> callback, std::string titleKey, std::string descKey, std::string buttonKey,
                   std::string iconPath);
};
struct GenericConfirmDialogController {
  static void ShowMiniGame(const std::string& minigame);  // starts it as soon as possible
};

struct OfflineDialogController {
  static constexpr std::string_view kOnlineStat = "online", kOfflineStat = "offline";
  static bool IsOnline();
  static bool CheckOpen();  // true if offline; the player has then been told
  static std::string_view GetOnlineStat() { return IsOnline() ? kOnlineStat : kOfflineStat; }
};

// ---- cameras and systems ----

struct UIContext : game::UIContext {
  UIContext(IProtoDatabase& database, game::LoadingScreenSystem& loading, game::SceneTransitionHelper& scenes)
      : ProtoDB(&database), LoadingScreenSystem(&loading), SceneTransitionHelper(&scenes) {}
  IProtoDatabase* ProtoDB;
  Object CityUIRoot;
  game::LoadingScreenSystem* LoadingScreenSystem;
  game::SceneTransitionHelper* SceneTransitionHelper;
};
struct UICamera {  // the running game's camera, or null
  static engine::Camera* currentCamera();
  static engine::Camera* mainCamera() { return currentCamera(); }
};
struct UIRootViewModel {
  static void ForceUnlockZone(ZoneType zone);
  static void SelectBuildZone(ZoneType zone);
  static void ShowHUDPanel(const std::string& id);
  static void BuildingStoredFromInspect();
  // What the interface was given at its start.
  static game::SceneTransitionHelper* GetSceneTransitionHelper();
  static game::UIContext* GetUIContext();
  static game::LoadingScreenSystem* GetLoadingScreenSystem();
};
struct UIRoot {
  UIContext::Object DialogRoot, DooberRoot;
};

struct UIHelper {
  static inline std::optional<float> OverrideScreenRatio;
  // Sets and returns the fraction of the device's resolution, which is the same for every locale.
  static float SetOptimalResolutionForLocale(std::string_view locale);
  static engine::SceneObject* FindInChildren(const engine::SceneObject& object, std::string_view name) {
    return object.find(name);
  }
  static void RemoveAllChildren(engine::SceneObject& object);
  static void DestroyAllChildrenOf(const engine::SceneObject& object);  // they stay in place until the frame ends
  static engine::Camera* FindUICamera(const engine::SceneObject& object);
  static void InitializeNativeResolution() { NativeResolution(); }
  static glm::vec4 SafeArea();  // pixels: its lower left corner, then its size
  static glm::ivec2 NativeResolution();
  static void SetNativeResolution(glm::ivec2 size);

  // In pixels, or in canvas units: lower left corner, size.
  static glm::vec4 RectTransformToScreenSpace(const engine::Rect& rect, const engine::Camera& camera);
  static glm::vec4 RectTransformToCanvasSpace(const engine::Rect& rect, const engine::Rect& canvas);
  // Places one rectangle over the other, even on different canvases.
  static void MatchRectTransform(engine::Rect& destination, const engine::Rect& canvas, const engine::Rect& source);
  static std::optional<glm::vec2> ScreenPointToLocalPoint(const engine::Rect& rect, const glm::vec2& point);
};
struct Tooltip {
  static engine::SceneObject* TooltipGameObject() { return game::Tooltip::Shown(); }
};
struct ScrollRectExtensions {
  static void CenterOn(engine::ScrollView& list, engine::SceneObject& target) { list.centreOn(target); }
};
using UILabel = engine::Label;
struct JXUIHelper {
  static constexpr bool IsLandscape = false;
  static bool IsTablet();
};
struct NGUITools {
  static engine::SceneObject& AddChild(engine::SceneObject& parent);
  static engine::SceneObject* AddChild(engine::SceneObject& parent, const engine::Ref<engine::SceneObject>& prefab);
};

struct ScreenUtil {
  struct Near {
    std::string_view shape;
    bool operator()(float ratio) const { return IsAspectRatio(shape, ratio); }
  };
  static constexpr Near IsAspectRatio_4_3{"4_3"}, IsAspectRatio_3_2{"3_2"}, IsAspectRatio_16_9{"16_9"},
      IsAspectRatio_16_10{"16_10"}, IsAspectRatio_2_1{"2_1"}, IsAspectRatio_3_4{"3_4"}, IsAspectRatio_2_3{"2_3"},
      IsAspectRatio_9_16{"9_16"}, IsAspectRatio_10_16{"10_16"}, IsAspectRatio_1_2{"1_2"};
  static bool IsAspectRatioLessThan_9_18(float ratio) { return ratio <= 0.5f; }

  static base::Event<>& OnScreenResolutionChanged();
  static void RaiseScreenResolutionChanged() { OnScreenResolutionChanged().raise(); }
  static int32_t ActualScreenPixelWidth();
  static int32_t ActualScreenPixelHeight();
  static bool IsPortrait() { return ActualScreenPixelWidth() < ActualScreenPixelHeight(); }
  static void SetResolution(int32_t a, int32_t b, bool /*fullScreen*/) { game::SetResolution({a, b}); }
};
struct ResolutionToRect {  // units of the interface
  static glm::vec2 GetVirtualResolution() { return {800, 1422.22f}; }
  static float UIScale();  // units per pixel
  static glm::vec2 FullScreen();
};

// ---- containers ----

// A dictionary from texts to values of any type; the caller states the expected one.
template <class T>
class SODictionary : public base::OrderedMap<std::string, base::Any> {
 public:
  void Add(const std::string& key, base::Any value) {
    if (find(key)) throw base::BadArgument("The key " + key + " is there already.");
    set(key, std::move(value));
  }
  bool TryGetValue(const std::string& key, T& value) const {
    value = find(key) ? Get(key) : T();
    return find(key) != nullptr;
  }
  T Get(const std::string& key) const {
    const base::Any* found = find(key);
    if (!found) throw base::NotFound("There is nothing under " + key + ".");
    if (!*found) return T();
    const T* value = found->template as<T>();
    if (!value) throw base::WrongType(key + " is of another type.");
    return *value;
  }
  void Set(const std::string& key, base::Any value) { set(key, std::move(value)); }
};

// Spare objects by key, reused in the order in which they were added.
class Pool {
 public:
  void Add(base::Any key, engine::SceneObject& object) { spare_.push_back({std::move(key), object}); }
  // Drops matching objects that have no T.
  template <class T>
  T* TryGet(const base::Any& key) {
    for (size_t i = 0; i < spare_.size();) {
      if (!(spare_[i].key == key)) {
        ++i;
        continue;
      }
      const engine::Ref<engine::SceneObject> first = spare_[i].object;
      spare_.erase(spare_.begin() + static_cast<std::ptrdiff_t>(i));
      if (T* found = first ? first->get<T>() : nullptr) return found;
    }
    return nullptr;
  }
  std::unordered_set<const engine::Transform*> GetKnownTransforms() const;

 private:
  struct Spare {
    base::Any key;
    engine::Ref<engine::SceneObject> object;
  };
  std::vector<Spare> spare_;
};

struct ShortTimeFormatter {
  static void AppendFormat(base::TimeSpan span, std::string& text);  // "1d3h", "2h5m", "0m45s"
};

// Field annotations for a content editor.
struct ColorHexPropertyAttribute {};
struct PrefabDropdownAttribute {
  static constexpr std::string_view PrefabDefaultPath = "DownloadableContent";
  PrefabDropdownAttribute() = default;
  explicit PrefabDropdownAttribute(std::string_view subfolder, bool addNone = false) : addNone(addNone) {
    if (!subfolder.empty()) path += "/" + std::string(subfolder);
  }
  PrefabDropdownAttribute(std::string root, bool addNone, const std::vector<std::string>& subfolders)
      : path(std::move(root)), addNone(addNone) {
    for (const std::string& one : subfolders) path += "/" + one;
  }
  std::string path{PrefabDefaultPath}, propertyType;
  bool addNone = false;
};

}  // namespace game::forms
