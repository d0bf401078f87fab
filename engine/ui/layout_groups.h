// Rows, columns and grids, and components that describe a child to them.
#pragma once

#include "base/data/field_table.h"
#include "engine/scene/watched.h"
#include "engine/ui/arrange.h"
#include "engine/ui/layout.h"
#include "engine/ui/rect.h"

namespace engine {

class LayoutGroup : public Component, public Arranger, public HasSizeWish, public RectFollower {
 public:
  Watched<Padding> padding{this};
  Watched<glm::vec2> align{this, glm::vec2(0)};  // alignment of smaller content: 0 left or top, 1 right or bottom

  void rebuild() { markLayout(object()); }
  void onFieldChanged() override { rebuild(); }
  int rank() const override { return 1; }  // outranks a picture on the same object
  SizeWish sizeWish(int axis) override { return wish_[axis]; }

  void onEnabled() override { rebuild(); }
  void onDisabled() override { rebuild(); }
  void onChildrenChanged() override { rebuild(); }
  void onResized() override { rebuild(); }

 protected:
  std::vector<Rect*> children() const;  // without ignored and inactive ones
  SizeWish wish_[2];
};

// One after the other. A subclass may decide about the direction and call the passes for it.
class LineLayout : public LayoutGroup {
 public:
  Watched<bool> vertical{this};
  Watched<float> spacing{this};
  Watched<bool> sizesWidth{this, true}, sizesHeight{this, true};  // false: children keep their own size
  Watched<bool> spreadsWidth{this}, spreadsHeight{this};          // children share the remaining space

  void measure(int axis) override { measureAs(axis, vertical); }
  void place(int axis) override { placeAs(axis, vertical); }

 protected:
  void measureAs(int axis, bool isVertical);
  void placeAs(int axis, bool isVertical);

 private:
  LineRules rules(int axis) const;
  std::vector<SizeWish> wishes(int axis, const std::vector<Rect*>& children) const;
};

// Equal cells, line by line. Without a number of columns there are as few lines as fit, all of about the same length.
class GridLayout : public LayoutGroup {
 public:
  Watched<glm::vec2> cellSize{this, glm::vec2(100)};
  Watched<glm::vec2> spacing{this, glm::vec2(0)};
  Watched<int> columns{this};

  void measure(int axis) override;
  void place(int axis) override;

 private:
  int columnsFor(float width, int count) const;
};

// Sets the size that an object wants, overriding its content; negative values are ignored.
class LayoutWish : public Component, public HasSizeWish {
 public:
  Watched<glm::vec2> least{this, glm::vec2(-1)}, liked{this, glm::vec2(-1)}, stretch{this, glm::vec2(-1)};
  Watched<bool> ignored{this};  // groups leave the object alone
  int rank() const override { return 2; }
  SizeWish sizeWish(int axis) override;
  void onEnabled() override { sizeWishChanged(*this); }
  void onFieldChanged() override { sizeWishChanged(*this); }
};

// Sizes its own rectangle to fit the content.
class FitSize : public Component, public Arranger {
 public:
  Watched<bool> width{this}, height{this, true};
  Watched<float> widest{this};      // 0: no limit
  Watched<bool> fillsParent{this};  // at least as large as its parent, which must not depend on it
  void measure(int) override {}
  void place(int axis) override;
  bool placesChildren() const override { return false; }
  void onEnabled() override { sizeWishChanged(*this); }
  void onFieldChanged() override { sizeWishChanged(*this); }
};

}  // namespace engine

CITY_FIELDS_OF(engine, Padding);
CITY_FIELDS_OF(engine, LayoutGroup);
CITY_FIELDS_DERIVED_OF(engine, LineLayout, engine::LayoutGroup);
CITY_FIELDS_DERIVED_OF(engine, GridLayout, engine::LayoutGroup);
CITY_FIELDS_OF(engine, LayoutWish);
CITY_FIELDS_OF(engine, FitSize);
