/*
 * Turns bound values into changes of widgets, transforms and particles. For the subclasses of
 * ValueBinder, the base finds the widget and the value and calls apply; the other binders read
 * their properties in OnBind. The type held by the value often decides what happens, and some
 * values that cannot be converted throw. Materials, sprites and particles remember what was last
 * shown, so that a repeated value does no work twice. UIParticleSizer follows no property and does
 * its work once, at the start.
 */
#include "game/ui/binding/value_binders.h"

#include "engine/draw/material_asset.h"
#include "engine/scene/assets.h"
#include "engine/ui/sprite_asset.h"
#include "game/shell/asset_manager.h"
#include "game/ui/binding/text_binders.h"

namespace game {

using base::Any;

// A value holds one type, so at most one of these lines takes effect; with neither type the color
// stays.
void UIColorBinder::apply(engine::Graphic& graphic, const Any& value) {
  if (const auto* color = value.as<engine::Color>()) graphic.setColor(*color);
  if (const auto* color = value.as<engine::Color32>()) graphic.setColor(*color);
}

void UIToggleBinder::apply(engine::Toggle& toggle, const Any& value) {
  bool isOn = false;
  if (value.type().shape == base::Shape::Text) {
    if (base::parse(value.text(), isOn) != base::Parse::Ok)
      throw base::BadFormat("\"" + value.text() + "\" is not a boolean");
  } else if (value) {
    // Where no number is found, 0 stands in and the toggle goes off; 0.5 turns it on.
    isOn = NumberIn(value).value_or(0) != 0;
  }
  toggle.set(isOn);
}

void UIMaterialBinder::apply(engine::Graphic& graphic, const Any& value) {
  const auto name = value.valueOr(std::string());
  // shown_ starts empty, so an empty name at the first bind leaves the graphic's own material
  // alone.
  if (name == shown_) return;
  if (name.empty()) {
    graphic.material = nullptr;
  } else if (const auto found = engine::load<engine::MaterialAsset>("materials/" + name)) {
    graphic.material = found->material();
  } else {
    // Returns without recording the name, so the old material stays and the next bind tries to
    // load this one again.
    return;
  }
  shown_ = name;
  graphic.repaint();
}

void UIAnimationBinder::apply(engine::ClipPlayer& player, const float& time) {
  player.play(animName);
  if (normalizedTime) {
    player.setNormalizedTime(time);
  } else {
    player.setTime(time);
  }
  // Sampling applies the pose for the time just set; stopping afterwards keeps the clip from
  // running on between binds.
  player.sample();
  player.stop();
}

// ---- transforms ----------------------------------------------------------------------------------------------------

void UITransformBinder::HandlePropertyChanged(std::string_view name) {
  for (const TransformComponentBind& bind : binds) {
    // Only the name is compared, so binds to different elements of one list are all applied when
    // the list changes.
    if (bind.bindProperty.name == name) apply(bind);
  }
}

void UITransformBinder::OnBind() {
  for (const TransformComponentBind& bind : binds) apply(bind);
}

void UITransformBinder::apply(const TransformComponentBind& bind) {
  BoundProperty wholeProperty = bind.bindProperty;
  // Asks for the whole list, because the element is picked below with a clamped index: in a list
  // of 3, index 5 gives element 2, and -1 gives element 0.
  wholeProperty.index = -1;
  const Any boundValue = value(wholeProperty);
  float number = 0;
  if (const auto* list = boundValue.as<std::vector<float>>()) {
    if (list->empty()) return;
    number = (*list)[std::min<size_t>(static_cast<size_t>(std::max(bind.bindProperty.index, 0)), list->size() - 1)];
  } else if (boundValue) {
    const auto found = NumberIn(boundValue);
    if (!found) throw base::BadFormat(bind.bindProperty.name + " is not a number");
    // Without a value this is not reached: the number stays 0 and is written to the axis.
    number = static_cast<float>(*found);
  }
  number *= bind.multiplier;
  const auto axis = static_cast<int>(bind.component);
  engine::Transform& ownTransform = transform();
  // Works on a copy of the current vector and replaces one axis, so the other two keep their
  // values.
  const auto changed = [&](glm::vec3 vector) {
    vector[axis] = number;
    return vector;
  };
  switch (bind.type) {
    case TransformComponent::Scale:
      return ownTransform.setLocalScale(changed(ownTransform.localScale()));
    case TransformComponent::Rotation:
      return ownTransform.setLocalEuler(changed(ownTransform.localEuler()));
    case TransformComponent::Position:
      if (auto* rect = object().get<engine::Rect>()) {
        // Objects with a rectangle are moved by their anchored position, where a bind to Z has no
        // effect.
        if (axis < 2) rect->setAnchored(changed(rect->anchored()));
      } else {
        ownTransform.setLocalPosition(changed(ownTransform.localPosition()));
      }
  }
}

// ---- pictures ------------------------------------------------------------------------------------------------------

// The picture shown by the template at this path, for icons that are only part of a template.
static std::string spriteOfTemplate(const std::string& path) {
  const auto piece = engine::load<engine::SceneObject>(path);
  const engine::Picture* picture = piece ? piece->get<engine::Picture>() : nullptr;
  // The template's own picture wins over one further down; an empty result tells the caller to try
  // the next folder.
  if (piece && !picture) picture = piece->below<engine::Picture>(engine::Search::All);
  return picture ? std::string(picture->sprite) : "";
}

void UISpriteBinder::show(engine::Picture& picture, const std::string& name) {
  // With the default folder, "cat" is tried as "stickers/cat" and then "cat"; a name with a slash
  // gets no prefix.
  const std::string inFolder = name.find('/') == std::string::npos ? folder + name : name;
  for (const std::string& path : {inFolder, name}) {  // the folder's own picture first
    if (const auto found = JXAssetManager::Load<engine::SpriteAsset>(path)) return picture.setSprite(found->path());
  }
  for (const char* templateFolder : {"", "Sprites/", "RackItems/"}) {
    if (const std::string found = spriteOfTemplate(templateFolder + name); !found.empty())
      return picture.setSprite(found);
  }
  if (fallbackToDefault) picture.setSprite(_defaultSprite);
}

void UISpriteBinder::OnBind() {
  engine::Picture* picture = widget(_target);
  if (!picture) return;
  // Must come before any change below, since it records the authored size and sprite. The optional
  // also marks the first bind.
  if (!originalSize_) {
    originalSize_ = picture->rect().size();
    if (_defaultSprite.empty()) _defaultSprite = picture->sprite;
  }
  const Any boundValue = value(bindProperty);
  const std::string* text = boundValue.as<std::string>();
  const std::string name = text ? *text : "";
  bool changes = false;
  if (name.empty()) {
    changes = fallbackToDefault && !_defaultSprite.empty();
    if (changes) picture->setSprite(_defaultSprite);
    if (changes) shownSprite_ = _defaultSprite;
  } else if (name != shownSprite_) {
    changes = true;
    // Recorded before the search, so binding an unknown name again does not repeat the search.
    shownSprite_ = name;
    show(*picture, name);
  }
  const auto resize = [&](const glm::vec2& size) {
    // With both anchors at the same point, the size delta is the size itself and no longer depends
    // on the parent.
    picture->rect().setAnchorMax(picture->rect().anchorMin());
    picture->rect().setSizeDelta(size);
  };
  if (changes && scaleToFit) resize(*originalSize_);
  if (const float* amount = boundValue.as<float>()) picture->setAmount(*amount);
  if (const auto tint = value<engine::Color>(bindColorTint)) picture->setColor(*tint);
  if (sizeProperty.name.empty()) return;
  const auto size = value<glm::vec2>(sizeProperty);
  if (!size) throw base::WrongType(sizeProperty.name + " is not a size");
  // Comes last, so a bound size overrides the original size restored by scaleToFit.
  resize(*size);
}

// ---- particles -----------------------------------------------------------------------------------------------------

void UIParticleBinder::OnBind() {
  const Any boundValue = value(ShouldPlayProperty);
  if (!boundValue) return;
  const std::string state = boundValue.text();
  // States are compared as text, which lets one field serve both bools and numbers.
  if (!BindOnNoStateChange && !lastState_.empty() && state == lastState_) return;
  lastState_ = state;
  for (const auto& system : Particles) {
    if (!system) continue;
    if (const bool* plays = boundValue.as<bool>()) {
      // Stops even before playing, so that each true that gets here starts from a stopped system.
      system->stop();
      if (*plays) system->play();
    } else if (const float* rate = boundValue.as<float>()) {
      system->rate = *rate;
    }
  }
}

void UIParticleSizer::onStarted() {
  const auto* rect = object().get<engine::Rect>();
  auto* system = object().get<engine::ParticleSystem>();
  if (!rect || !system) return;
  const glm::vec2 size = rect->size(), &wide = MinMaxTransformWidth, &high = MinMaxTransformHeight;
  if (MapEmissionRate) {
    const auto pick = [&](float width, float height) {
      return RectTransformSizeProperty == SizeProperty::Width    ? width
             : RectTransformSizeProperty == SizeProperty::Height ? height
                                                                 : width * height;
    };
    const float smallest = pick(wide.x, high.x), largest = pick(wide.y, high.y);
    const glm::vec2& rates = MinMaxEmissionRate;
    // Maps linearly: widths 100 to 300 and rates 10 to 30 give a width of 200 the rate 100 * 20 /
    // 200 + 10 = 20. Equal limits would divide by zero, so they give the first rate.
    float rate = largest == smallest
                     ? rates.x
                     : (pick(size.x, size.y) - smallest) * (rates.y - rates.x) / (largest - smallest) + rates.x;
    // The rates may fall as the size grows, but std::clamp needs its lower bound first.
    if (clamp) rate = std::clamp(rate, std::min(rates.x, rates.y), std::max(rates.x, rates.y));
    system->rate = rate;
  }
  using Shape = engine::ParticleSystem::Shape;
  if (MatchTransformWidth || MatchTransformHeight) {
    if (system->shape == Shape::Box || system->shape == Shape::Edge) {
      if (MatchTransformWidth) system->box.x = size.x;
      if (MatchTransformHeight) system->box.y = size.y;
    } else if (system->shape != Shape::Point && system->radius > 0) {
      // Here the box scales the radius: a width of 200 with radius 50 gives 200 / 2 / 50 = 2.
      if (MatchTransformWidth) system->box.x = size.x / 2 / system->radius;
      if (MatchTransformHeight) system->box.y = size.y / 2 / system->radius;
    }
  }
}

}  // namespace game
