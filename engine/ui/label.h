#pragma once

#include "engine/ui/graphic.h"
#include "engine/ui/layout.h"
#include "engine/ui/text/shape.h"

namespace engine {

// Text in one of the theme's styles. What is set here wins over the style.
class Label : public Graphic, public Wishes {
 public:
  const std::string& text() const { return text_; }
  void setText(const std::string& text);
  const std::string& style() const { return style_; }
  void setStyle(const std::string& name);
  float size() const;
  void setSize(float size);

  std::string font;  // empty: the style's
  TextAlign align = TextAlign::Start;
  float rise = 0.5f;  // where the text stands in a higher rectangle: 0 below, 1 at the top
  bool wraps = true;
  bool rich = true;  // takes markup
  float least = 0;   // shrinks down to this size to fit its rectangle; 0: never

  // The link under a point of the screen, as it is written in the text.
  std::optional<std::string> linkAt(const glm::vec2& screenPoint) const;
  // In the space of its rectangle, for cursors and selections.
  const PlacedText& placed();
  glm::vec2 origin();  // where the text begins, above left
  void wantStops(bool on);

  Wish wish(int axis) override;
  void changed();  // after a change of the fields

 protected:
  void paint(Painter& painter, const Box& box) override;
  Color plainColor() const override;

 private:
  friend struct base::Fields<Label>;
  const ShapedText& shaped();
  ShapedText::Frame frame(float width, float size) const;
  void arrange(const Box& box);

  std::string text_, style_ = "body";
  std::optional<float> size_;
  std::string shapedFont_;
  std::optional<ShapedText> shaped_;
  PlacedText placed_;
  Box arrangedFor_{glm::vec2(NAN), glm::vec2(NAN)};
  glm::vec2 origin_{0};
  bool stops_ = false;
};

}  // namespace engine

template <>
struct base::Names<engine::TextAlign> {
  using A = engine::TextAlign;
  static constexpr EnumName list[] = {
      {"Start", A::Start}, {"Centre", A::Centre}, {"End", A::End}, {"Left", A::Left}, {"Right", A::Right}};
};
template <>
struct base::Fields<engine::Label> {
  using Base = engine::Graphic;
  using L = engine::Label;
  static constexpr Entry list[] = {prop<&L::text, &L::setText>("text"),
                                   field<&L::style_>("style"),
                                   field<&L::size_>("size"),
                                   field<&L::font>("font"),
                                   field<&L::align>("align"),
                                   field<&L::rise>("rise"),
                                   field<&L::wraps>("wraps"),
                                   field<&L::rich>("rich"),
                                   field<&L::least>("least")};
};
