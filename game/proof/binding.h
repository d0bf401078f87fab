// Widgets that follow the values of the nearest model above them, by name.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "base/data/any.h"
#include "base/data/event.h"
#include "engine/scene/object.h"

namespace game::proof {

// What widgets can be bound to: a component with a field table that says when a value has changed.
class Model {
 public:
  virtual ~Model() = default;
  base::Event<std::string_view> changed;
};

// One line of a list.
struct Line {
  std::string icon, title, detail;
  friend bool operator==(const Line&, const Line&) = default;
};

class Bound : public engine::Component {
 public:
  std::string property;
  void onStarted() override;

 protected:
  virtual void show(const base::Any& value) = 0;
  base::Any value() const;
  void write(const base::Any& value);
  void call(std::string_view function, const base::Any& argument);

 private:
  void refresh();
  engine::Component* model_ = nullptr;  // stands above, so it outlives this
  base::Subscription subscription_;
};

// A label: "{0} cars".
class BoundText : public Bound {
 public:
  std::string format = "{0}";

 protected:
  void show(const base::Any& value) override;
};

// A picture's fill, or the sprite itself when the value is a text.
class BoundPicture : public Bound {
 protected:
  void show(const base::Any& value) override;
};

// Both ways.
class BoundSlider : public Bound {
 public:
  void onStarted() override;

 protected:
  void show(const base::Any& value) override;

 private:
  base::Subscription moved_;
};

// Copies of a template, one for each line of a list; a tap calls a function of the model with the number of the line.
class BoundList : public Bound {
 public:
  engine::Ref<engine::SceneObject> row;
  std::string tapped;

 protected:
  void show(const base::Any& value) override;

 private:
  std::vector<Line> shown_;
  std::vector<base::Subscription> taps_;
};

void registerBindings();

}  // namespace game::proof

template <>
struct base::Fields<game::proof::Line> {
  static constexpr Entry list[] = {field<&game::proof::Line::icon>("icon"), field<&game::proof::Line::title>("title"),
                                   field<&game::proof::Line::detail>("detail")};
};
template <>
struct base::Fields<game::proof::Bound> {
  static constexpr Entry list[] = {field<&game::proof::Bound::property>("property")};
};
template <>
struct base::Fields<game::proof::BoundText> {
  using Base = game::proof::Bound;
  static constexpr Entry list[] = {field<&game::proof::BoundText::format>("format")};
};
template <>
struct base::Fields<game::proof::BoundPicture> {
  using Base = game::proof::Bound;
  static constexpr std::span<const Entry> list{};
};
template <>
struct base::Fields<game::proof::BoundSlider> {
  using Base = game::proof::Bound;
  static constexpr std::span<const Entry> list{};
};
template <>
struct base::Fields<game::proof::BoundList> {
  using Base = game::proof::Bound;
  static constexpr Entry list[] = {field<&game::proof::BoundList::row>("row"),
                                   field<&game::proof::BoundList::tapped>("tapped")};
};
