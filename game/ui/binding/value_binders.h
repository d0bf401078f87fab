// Binders that apply one value to one widget. A value of another type leaves the widget unchanged.
#pragma once

#include "engine/motion/clip_player.h"
#include "engine/motion/particles.h"
#include "engine/ui/picture.h"
#include "engine/ui/widgets/button.h"
#include "game/ui/binding/binder.h"

namespace game {

template <class Widget, class Value>
class ValueBinder : public UIBinderBase {
 public:
  ValueBinder() { bindEvents = BindEvents::Start; }  // binds once even if created after the last change
  engine::Ref<Widget> _target;
  BoundProperty bindProperty;

 protected:
  void OnBind() override {
    Widget* target = widget(_target);
    if (!target) return;
    if constexpr (std::is_same_v<Value, base::Any>) {
      apply(*target, value(bindProperty));
    } else if (const auto boundValue = value<Value>(bindProperty)) {
      apply(*target, *boundValue);
    }
  }
  virtual void apply(Widget& widget, const Value& value) = 0;
};

class UIColorBinder final : public ValueBinder<engine::Graphic, base::Any> {
  void apply(engine::Graphic& graphic, const base::Any& value) override;
};
class UIFillBinder final : public ValueBinder<engine::Picture, float> {
  void apply(engine::Picture& picture, const float& amount) override { picture.setAmount(amount); }
};
class UIWidthBinder final : public ValueBinder<engine::Rect, float> {
  void apply(engine::Rect& rect, const float& width) override { rect.setSizeDelta({width, rect.sizeDelta().y}); }
};
class UIHeightBinder final : public ValueBinder<engine::Rect, float> {
  void apply(engine::Rect& rect, const float& height) override { rect.setSizeDelta({rect.sizeDelta().x, height}); }
};
class UIPositionBinder final : public ValueBinder<engine::Rect, glm::vec2> {
  void apply(engine::Rect& rect, const glm::vec2& position) override { rect.setAnchored(position); }
};
// On for true, for numbers other than 0, and for the text "true"; off without a value.
class UIToggleBinder final : public ValueBinder<engine::Toggle, base::Any> {
  void apply(engine::Toggle& toggle, const base::Any& value) override;
};
// Sets a material by name. An empty name, no value or one of another type restores the default material.
class UIMaterialBinder final : public ValueBinder<engine::Graphic, base::Any> {
  void apply(engine::Graphic& graphic, const base::Any& value) override;
  std::string shown_;
};

// Shows the pose that a clip has at the bound time.
class UIAnimationBinder final : public ValueBinder<engine::ClipPlayer, float> {
 public:
  std::string animName;
  bool normalizedTime = false;  // the value is a part of the clip, not seconds

 private:
  void apply(engine::ClipPlayer& player, const float& time) override;
};

// Sets position, rotation or scale of single axes.
class UITransformBinder final : public UIBinderBase {
 public:
  enum class TransformComponent : int32_t { Position, Rotation, Scale };
  enum class VectorComponent : int32_t { X, Y, Z };
  struct TransformComponentBind {
    BoundProperty bindProperty;  // a number, or an element of a list of numbers
    TransformComponent type = TransformComponent::Position;
    VectorComponent component = VectorComponent::X;
    float multiplier = 0;
  };
  UITransformBinder() { bindEvents = BindEvents::Start; }
  std::vector<TransformComponentBind> binds;

 protected:
  void HandlePropertyChanged(std::string_view name) override;
  void OnBind() override;

 private:
  void apply(const TransformComponentBind& bind);
};

// Shows a picture by name; a number sets the fill amount instead.
class UISpriteBinder final : public UIBinderBase {
 public:
  UISpriteBinder() { bindEvents = BindEvents::Start; }
  engine::Ref<engine::Picture> _target;
  BoundProperty bindProperty, bindColorTint, sizeProperty;
  std::string folder = "stickers/";  // for names without a folder
  bool scaleToFit = false;           // restore the original size with each new picture
  bool fallbackToDefault = false;    // use `_defaultSprite` if the name is empty or unknown
  std::string _defaultSprite;        // empty: the picture's initial one

 protected:
  void OnBind() override;

 private:
  void show(engine::Picture& picture, const std::string& name);
  std::string shownSprite_;
  std::optional<glm::vec2> originalSize_;
};

// Plays particles while a bool is true, or sets their rate to a number.
class UIParticleBinder final : public UIBinderBase {
 public:
  UIParticleBinder() { bindEvents = BindEvents::Start; }
  std::vector<engine::Ref<engine::ParticleSystem>> Particles;
  BoundProperty ShouldPlayProperty;
  bool BindOnNoStateChange = false;

 protected:
  void OnBind() override;

 private:
  std::string lastState_;
};

// At the start, fits the rate and the area of the particles to its rectangle.
class UIParticleSizer final : public engine::Component {
 public:
  enum class SizeProperty : int32_t { Width, Height, Area };
  bool MatchTransformWidth = false, MatchTransformHeight = false, MapEmissionRate = false;
  glm::vec2 MinMaxTransformWidth{0}, MinMaxTransformHeight{0}, MinMaxEmissionRate{0};
  SizeProperty RectTransformSizeProperty = SizeProperty::Width;
  bool clamp = false;
  void onStarted() override;
};

}  // namespace game

template <class W, class V>
struct base::Fields<game::ValueBinder<W, V>> {
  using Base = game::UIBinderBase;
  using B = game::ValueBinder<W, V>;
  static constexpr Entry list[] = {field<&B::_target>("_target"), field<&B::bindProperty>("bindProperty")};
};
#define GAME_VALUE_BINDER(Class, ...)                                                                      \
  template <>                                                                                              \
  struct base::Fields<game::Class> {                                                                       \
    using T = game::Class;                                                                                 \
    using Base = T::ValueBinder;                                                                           \
    static constexpr auto list = ::game::detail::Entries(__VA_OPT__(GAME_SCAN(GAME_LISTED(__VA_ARGS__)))); \
  }
GAME_VALUE_BINDER(UIColorBinder);
GAME_VALUE_BINDER(UIFillBinder);
GAME_VALUE_BINDER(UIWidthBinder);
GAME_VALUE_BINDER(UIHeightBinder);
GAME_VALUE_BINDER(UIPositionBinder);
GAME_VALUE_BINDER(UIToggleBinder);
GAME_VALUE_BINDER(UIMaterialBinder);
GAME_VALUE_BINDER(UIAnimationBinder, animName, normalizedTime);
#undef GAME_VALUE_BINDER

template <>
struct base::Names<game::UITransformBinder::TransformComponent> {
  using E = game::UITransformBinder::TransformComponent;
  static constexpr EnumName list[] = {{"Position", E::Position}, {"Rotation", E::Rotation}, {"Scale", E::Scale}};
};
template <>
struct base::Names<game::UITransformBinder::VectorComponent> {
  using E = game::UITransformBinder::VectorComponent;
  static constexpr EnumName list[] = {{"X", E::X}, {"Y", E::Y}, {"Z", E::Z}};
};
template <>
struct base::Names<game::UIParticleSizer::SizeProperty> {
  using E = game::UIParticleSizer::SizeProperty;
  static constexpr EnumName list[] = {{"Width", E::Width}, {"Height", E::Height}, {"Area", E::Area}};
};
AUTHORED(UITransformBinder::TransformComponentBind, bindProperty, type, component, multiplier);
BINDABLE(UITransformBinder, UIBinderBase, binds);
BINDABLE(UISpriteBinder, UIBinderBase, _target, bindProperty, bindColorTint, sizeProperty, folder, scaleToFit,
         fallbackToDefault, _defaultSprite);
BINDABLE(UIParticleBinder, UIBinderBase, Particles, ShouldPlayProperty, BindOnNoStateChange);
AUTHORED(UIParticleSizer, MatchTransformWidth, MatchTransformHeight, MapEmissionRate, MinMaxTransformWidth,
         MinMaxTransformHeight, MinMaxEmissionRate, RectTransformSizeProperty, clamp);
