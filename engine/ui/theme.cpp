/*
 * Remembers one current theme together with its path, and answers lookups of text and card styles
 * by name. Each lookup goes through currentTheme, which loads from the remembered path again once
 * the reference is empty; before use() has been given a path there are only the fallbacks. The
 * tables at the end tie the fields to their names in data.
 */
#include "engine/ui/theme.h"

#include "engine/draw/shader.h"
#include "engine/scene/assets.h"
#include "engine/ui/write_only.h"

namespace engine {

void Theme::setColors(const base::OrderedMap<std::string, Color>& colors) {
  for (const auto& [name, color] : colors) nameColor(name, color);
}

static Ref<Theme> current;
static std::string currentPath;

void Theme::use(std::string_view path) {
  // The path is stored before the load, so currentTheme can try again later even if this attempt
  // finds nothing.
  current = load<Theme>(currentPath = path);
  if (!current) reportMissing("Theme", path);
}

// If its bundle was closed, another source may have it.
static const Theme* currentTheme() {
  if (!current && !currentPath.empty()) current = load<Theme>(currentPath);
  return current.get();
}

const TextStyle& Theme::text(const std::string& name) {
  static const TextStyle fallback;
  const Theme* theme = currentTheme();
  const TextStyle* found = theme ? theme->texts.find(name) : nullptr;
  // An empty name means no style was chosen and quietly gets the fallback. Without a theme, a name
  // counts as missing too.
  if (!found && !name.empty()) reportMissing("Text style", name);
  return found ? *found : fallback;
}

const CardPaint& Theme::card(const std::string& name) {
  // Static because a reference to it is returned.
  static const CardPaint fallback{.radius = 20, .top = {1, 0.98f, 0.95f}, .bottom = {1, 0.96f, 0.89f}};
  const Theme* theme = currentTheme();
  const CardPaint* found = theme ? theme->cards.find(name) : nullptr;
  if (!found && !name.empty()) reportMissing("Card style", name);
  return found ? *found : fallback;
}

}  // namespace engine

CITY_TABLE_OF(engine, TextPaint, field<&T::color>("color"), field<&T::outline>("outline"),
              field<&T::outlineColor>("outlineColor"), field<&T::shadow>("shadow"),
              field<&T::shadowColor>("shadowColor"), field<&T::shadowSoftness>("shadowSoftness"));
CITY_TABLE_OF(engine, TextStyle, field<&T::font>("font"), field<&T::size>("size"), field<&T::paint>("paint"),
              field<&T::lineHeight>("lineHeight"));
CITY_TABLE_OF(engine, CardPaint, field<&T::radius>("radius"), field<&T::top>("top"), field<&T::bottom>("bottom"),
              field<&T::rim>("rim"), field<&T::rimHeight>("rimHeight"), field<&T::edge>("edge"),
              field<&T::edgeHeight>("edgeHeight"), field<&T::shadow>("shadow"), field<&T::shadowDrop>("shadowDrop"),
              field<&T::shadowSoftness>("shadowSoftness"));
// Colours are handed to setColors as they are read; the theme has no field to write them back
// from.
CITY_TABLE_OF(engine, Theme, writeOnly<&T::setColors>("colors"), field<&T::texts>("texts"), field<&T::cards>("cards"));
