#pragma once

#include "base/data/field_table.h"
#include "engine/ui/graphic.h"
#include "engine/ui/layout.h"
#include "engine/ui/paint/sprite.h"

namespace engine {

// A sprite in its rectangle: stretched, with corners that keep their size where the sprite has borders, or filled in
// part.
class Picture : public Graphic, public HasSizeWish {
 public:
  Watched<std::string> sprite{this};  // by name, as templates write it
  Watched<FillKind> fill{this, FillKind::Whole};
  Watched<bool> reversed{this};
  Watched<bool> keepsShape{this, true};  // keeps the sprite's proportions; ignored for sprites with borders

  void setSprite(const std::string& name) { sprite = name; }
  void setSprite(const Sprite& sprite);  // for a camera's picture or a download; replaced when a name is set
  const Sprite* shown() const;           // null if none is set
  float amount() const { return amount_; }
  void setAmount(float amount);

  void onFieldChanged() override;
  SizeWish sizeWish(int axis) override;  // the sprite's own size
  Box drawnBox() const;                  // the part of the rectangle that it covers
  bool fillsBack() const;                // fills from the end of a line of text, or from the top

 protected:
  void paint(Painter& painter, const Box& box) override;

 private:
  friend struct base::Fields<Picture>;
  float amount_ = 1;
  std::optional<Sprite> ownSprite_;
};

}  // namespace engine

template <>
struct base::Names<engine::FillKind> {
  static constexpr EnumName list[] = {{"Whole", engine::FillKind::Whole},
                                      {"Horizontal", engine::FillKind::Horizontal},
                                      {"Vertical", engine::FillKind::Vertical},
                                      {"Radial", engine::FillKind::Radial}};
};
CITY_FIELDS_DERIVED_OF(engine, Picture, engine::Graphic);
