// Rows, columns and grids, and what tells them about a child.
#pragma once

#include "engine/scene/component.h"
#include "engine/ui/arrange.h"
#include "engine/ui/layout.h"
#include "engine/ui/rect.h"

namespace engine {

class LayoutGroup : public Component, public Arranges, public Wishes, public RectFollower {
 public:
  Padding padding;
  glm::vec2 align{0, 0};  // of what is smaller than its room: 0 left or top, 1 right or bottom

  void rebuild() { markLayout(object()); }  // after a change of the fields
  int rank() const override { return 1; }   // a picture behind a group does not decide about its size
  Wish wish(int axis) override { return wish_[axis]; }

  void onEnabled() override { rebuild(); }
  void onDisabled() override { rebuild(); }
  void onChildrenChanged() override { rebuild(); }
  void onResized() override { rebuild(); }

 protected:
  std::vector<Rect*> children() const;  // those that take part
  Wish wish_[2];
};

// One after the other. A subclass may decide about the direction and call the passes for it.
class LineLayout : public LayoutGroup {
 public:
  bool vertical = false;
  float spacing = 0;
  bool sizesWidth = true, sizesHeight = true;        // else children keep the size they have
  bool spreadsWidth = false, spreadsHeight = false;  // children share what is left over

  void measure(int axis) override { measureAs(axis, vertical); }
  void place(int axis) override { placeAs(axis, vertical); }

 protected:
  void measureAs(int axis, bool vertical);
  void placeAs(int axis, bool vertical);

 private:
  Line line(int axis) const;
  std::vector<Wish> wishes(int axis, const std::vector<Rect*>& children) const;
};

// Equal cells, line by line. Without a number of columns as many as fit.
class GridLayout : public LayoutGroup {
 public:
  glm::vec2 cellSize{100};
  glm::vec2 spacing{0};
  int columns = 0;

  void measure(int axis) override;
  void place(int axis) override;

 private:
  int columnsFor(float width) const;
};

// Says what an object wants, whatever it shows; negative numbers say nothing.
class LayoutWish : public Component, public Wishes {
 public:
  glm::vec2 least{-1}, liked{-1}, stretch{-1};
  bool ignored = false;  // groups leave the object alone
  int rank() const override { return 2; }
  Wish wish(int axis) override;
  void onEnabled() override { wishChanged(*this); }
};

// Gives its own rectangle the size that its content wants.
class FitSize : public Component, public Arranges {
 public:
  bool width = false, height = true;
  void measure(int) override {}
  void place(int axis) override;
  bool placesChildren() const override { return false; }
  void onEnabled() override { wishChanged(*this); }
};

}  // namespace engine

template <>
struct base::Fields<engine::Padding> {
  using P = engine::Padding;
  static constexpr Entry list[] = {field<&P::left>("left"), field<&P::right>("right"), field<&P::top>("top"),
                                   field<&P::bottom>("bottom")};
};
template <>
struct base::Fields<engine::LayoutGroup> {
  static constexpr Entry list[] = {field<&engine::LayoutGroup::padding>("padding"),
                                   field<&engine::LayoutGroup::align>("align")};
};
template <>
struct base::Fields<engine::LineLayout> {
  using Base = engine::LayoutGroup;
  using L = engine::LineLayout;
  static constexpr Entry list[] = {field<&L::vertical>("vertical"),         field<&L::spacing>("spacing"),
                                   field<&L::sizesWidth>("sizesWidth"),     field<&L::sizesHeight>("sizesHeight"),
                                   field<&L::spreadsWidth>("spreadsWidth"), field<&L::spreadsHeight>("spreadsHeight")};
};
template <>
struct base::Fields<engine::GridLayout> {
  using Base = engine::LayoutGroup;
  using G = engine::GridLayout;
  static constexpr Entry list[] = {field<&G::cellSize>("cellSize"), field<&G::spacing>("spacing"),
                                   field<&G::columns>("columns")};
};
template <>
struct base::Fields<engine::LayoutWish> {
  using L = engine::LayoutWish;
  static constexpr Entry list[] = {field<&L::least>("least"), field<&L::liked>("liked"), field<&L::stretch>("stretch"),
                                   field<&L::ignored>("ignored")};
};
template <>
struct base::Fields<engine::FitSize> {
  static constexpr Entry list[] = {field<&engine::FitSize::width>("width"), field<&engine::FitSize::height>("height")};
};
