// The game's own style in one file: colours by name, cards and texts by what they are for. Panels then say
// "primary" or "title", and a change here reaches all of them.
#pragma once

#include "base/data/field_table.h"
#include "base/data/ordered.h"
#include "engine/scene/asset.h"
#include "engine/ui/paint/card.h"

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

  void setColors(const base::OrderedMap<std::string, Color>& colors);  // registers the names globally

  // Before the first template is read: those may name its colours.
  static void use(std::string_view path);
  // A style of the current theme. A missing one is reported once and replaced by a plain style.
  static const TextStyle& text(const std::string& name);
  static const CardPaint& card(const std::string& name);
};

}  // namespace engine

CITY_FIELDS_OF(engine, TextPaint);
CITY_FIELDS_OF(engine, TextStyle);
CITY_FIELDS_OF(engine, CardPaint);
CITY_FIELDS_OF(engine, Theme);
