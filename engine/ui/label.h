#pragma once

#include "base/data/field_table.h"
#include "engine/ui/graphic.h"
#include "engine/ui/layout.h"
#include "engine/ui/text/shape.h"

namespace engine {

// Text in one of the theme's styles. What is set here wins over the style.
class Label : public Graphic, public HasSizeWish {
 public:
  const std::string& text() const { return text_; }
  void setText(const std::string& text);
  const std::string& style() const { return style_; }
  void setStyle(const std::string& name) { style_ = name; }
  float size() const;
  void setSize(float size) { size_ = size; }

  Watched<std::string> font{this};  // empty: the style's
  Watched<TextAlign> align{this, TextAlign::Start};
  Watched<float> rise{this, 0.5f};  // vertical alignment: 0 bottom, 1 top
  Watched<bool> wraps{this, true};
  Watched<bool> rich{this, true};  // takes markup
  Watched<float> least{this};      // minimum size when shrinking to fit the rectangle; 0: does not shrink

  // The link under a point of the screen, as it is written in the text.
  std::optional<std::string> linkAt(const glm::vec2& screenPoint) const;
  // In the space of its rectangle, for cursors and selections.
  const PlacedText& placed();
  glm::vec2 origin();  // the text's upper left corner
  void measureCursorStops(bool on);

  SizeWish sizeWish(int axis) override;
  void onFieldChanged() override;

 protected:
  void paint(Painter& painter, const Box& box) override;
  Color plainColor() const override;

 private:
  friend struct base::Fields<Label>;
  const ShapedText& shaped();
  ShapedText::Format format(float width, float size) const;
  TextAlign side() const;
  void arrange(const Box& box);

  std::string text_;
  Watched<std::string> style_{this, "body"};
  Watched<std::optional<float>> size_{this};
  std::optional<ShapedText> shaped_;
  PlacedText placed_;
  Box arrangedFor_{glm::vec2(NAN), glm::vec2(NAN)};
  glm::vec2 origin_{0};
  bool measuresCursorStops_ = false;
};

}  // namespace engine

template <>
struct base::Names<engine::TextAlign> {
  using A = engine::TextAlign;
  static constexpr EnumName list[] = {
      {"Start", A::Start}, {"Centre", A::Centre}, {"End", A::End}, {"Left", A::Left}, {"Right", A::Right}};
};
CITY_FIELDS_DERIVED_OF(engine, Label, engine::Graphic);
