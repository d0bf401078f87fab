/*
 * Ties widgets to a model by the name of a property. On start a widget looks for the nearest model
 * above it, listens for its change event and shows the current value; later it reads the value
 * again whenever the raised name equals its own. Sliders also write back through the model's field
 * table, and lists send taps to the model's object as messages. A widget without a model stays as
 * it is.
 */
#include "game/proof/binding.h"

#include "base/text/format.h"
#include "engine/scene/messages.h"
#include "engine/scene/world.h"
#include "engine/ui/label.h"
#include "engine/ui/picture.h"
#include "engine/ui/widgets/button.h"
#include "engine/ui/widgets/slider.h"

namespace game::proof {

using base::Any;
using engine::SceneObject;

void Bound::onStarted() {
  auto* model = object().above<Model>();
  if (!model) return;
  // Model is not itself a component, so this casts across to the component side of the same
  // object, which gives access to its type and field table.
  model_ = dynamic_cast<engine::Component*>(model);
  subscription_ = model->changed.on([this](std::string_view name) {
    if (name == property) refresh();
  });
  // The event only tells of later changes, so the first value has to be fetched here.
  refresh();
}

void Bound::refresh() { show(value()); }

// An unknown property name or a missing model gives an empty value, which each show() has to
// accept.
Any Bound::value() const {
  const base::Record* record = model_ ? model_->type().record : nullptr;
  const base::Record::Member* member = record ? record->find(property) : nullptr;
  return member ? member->get(model_->type().whole(*model_)) : Any();
}

void Bound::write(const Any& value) {
  const base::Record* record = model_ ? model_->type().record : nullptr;
  const base::Record::Member* member = record ? record->find(property) : nullptr;
  if (member) member->set(model_->type().whole(*model_), value);
}

void Bound::call(std::string_view function, const Any& argument) {
  if (model_) engine::send(&model_->object(), function, argument);
}

void BoundText::show(const Any& value) {
  if (auto* label = object().get<engine::Label>()) {
    // Whole numbers reach the format as numbers, all else as text: 12 in "{0} cars" gives "12
    // cars", and an empty value gives " cars".
    const int64_t* whole = value.as<int64_t>();
    label->setText(whole ? base::format(format, *whole) : base::format(format, value ? value.text() : ""));
  }
}

void BoundPicture::show(const Any& value) {
  auto* picture = object().get<engine::Picture>();
  if (const float* amount = value.as<float>(); picture && amount) picture->setAmount(*amount);
  if (const std::string* name = value.as<std::string>(); picture && name) picture->setSprite(*name);
}

void BoundSlider::onStarted() {
  // The base goes first, so the slider has been given the model's value before its movements are
  // listened to.
  Bound::onStarted();
  if (auto* slider = object().get<engine::Slider>()) moved_ = slider->moved.on([this](float value) { write(value); });
}

void BoundSlider::show(const Any& value) {
  auto* slider = object().get<engine::Slider>();
  if (const float* number = value.as<float>(); slider && number) slider->set(*number);
}

void BoundList::show(const Any& value) {
  const auto* lines = value.as<std::vector<Line>>();
  // An unchanged list keeps its copies, so raising the property again costs no rebuild.
  if (!lines || !row || *lines == shown_) return;
  shown_ = *lines;
  taps_.clear();
  // This removes all children, so the template row must not be one of them.
  engine::destroyChildren(object());
  for (size_t i = 0; i < shown_.size(); ++i) {
    SceneObject& made = engine::copy(*row, &object());
    const auto text = [&made](std::string_view name, const std::string& words) {
      if (SceneObject* part = made.find(name); part && part->get<engine::Label>())
        part->get<engine::Label>()->setText(words);
    };
    text("Title", shown_[i].title);
    text("Detail", shown_[i].detail);
    if (SceneObject* icon = made.find("Icon"); icon && icon->get<engine::Picture>())
      icon->get<engine::Picture>()->setSprite(shown_[i].icon);
    if (auto* button = made.get<engine::Button>()) {
      // The index is captured by value and passed as an int, the type that a handler such as
      // StreetPanel::Visit takes.
      taps_.push_back(button->clicked.on([this, i] { call(tapped, static_cast<int>(i)); }));
    }
  }
}

void registerBindings() {
  engine::registerComponent<BoundText>();
  engine::registerComponent<BoundPicture>();
  engine::registerComponent<BoundSlider>();
  engine::registerComponent<BoundList>();
}

}  // namespace game::proof
