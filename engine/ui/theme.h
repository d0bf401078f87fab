// The game's own style in one file: colours by name, cards and texts by what they are for. Panels then say
// "primary" or "title", and a change here reaches all of them.
#pragma once

#include "base/data/ordered.h"
#include "engine/scene/asset.h"
#include "engine/ui/paint/card.h"
#include "engine/ui/written.h"

namespace engine {

struct TextStyle {
  std::string font = "Body";
  float size = 27;
  TextPaint paint;  // outline and shadow in units, at this size
  float lineHeight = 1;
};

class Theme : public Asset {
 public:
  base::OrderedMap<std::string, TextStyle> texts;
  base::OrderedMap<std::string, CardPaint> cards;

  void setColors(const base::OrderedMap<std::string, Color>& colors);  // named for everybody from then on

  // Before the first template is read: those may name its colours.
  static void use(std::string_view path);
  // A style of the theme in use. For a name it lacks a plain one stands in; the name is reported once.
  static const TextStyle& text(const std::string& name);
  static const CardPaint& card(const std::string& name);
};

}  // namespace engine

template <>
struct base::Fields<engine::TextPaint> {
  using T = engine::TextPaint;
  static constexpr Entry list[] = {
      field<&T::color>("color"),   field<&T::outline>("outline"),         field<&T::outlineColor>("outlineColor"),
      field<&T::shadow>("shadow"), field<&T::shadowColor>("shadowColor"), field<&T::shadowSoftness>("shadowSoftness")};
};
template <>
struct base::Fields<engine::TextStyle> {
  using T = engine::TextStyle;
  static constexpr Entry list[] = {field<&T::font>("font"), field<&T::size>("size"), field<&T::paint>("paint"),
                                   field<&T::lineHeight>("lineHeight")};
};
template <>
struct base::Fields<engine::CardPaint> {
  using C = engine::CardPaint;
  static constexpr Entry list[] = {field<&C::radius>("radius"),         field<&C::top>("top"),
                                   field<&C::bottom>("bottom"),         field<&C::rim>("rim"),
                                   field<&C::rimHeight>("rimHeight"),   field<&C::edge>("edge"),
                                   field<&C::edgeHeight>("edgeHeight"), field<&C::shadow>("shadow"),
                                   field<&C::shadowDrop>("shadowDrop"), field<&C::shadowSoftness>("shadowSoftness")};
};
template <>
struct base::Fields<engine::Theme> {
  using T = engine::Theme;
  static constexpr Entry list[] = {engine::written<&T::setColors>("colors"), field<&T::texts>("texts"),
                                   field<&T::cards>("cards")};
};
