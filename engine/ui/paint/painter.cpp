/*
 * Appends everything to one list of vertices, four per rectangle, so later calls lie over earlier
 * ones. The packed normal tells the shader the kind of shape in its second number and, for boxes,
 * radius and softness, rise or width in the other two. Boxes use the texture coordinates for
 * distances from their middle, while letters and pictures use them for their place in a texture.
 * use starts a new part when the texture changes, and text layers several passes of letters.
 */
#include "engine/ui/paint/painter.h"

#include <algorithm>
#include <cmath>
#include <map>

#include "engine/ui/paint/sprite.h"
#include "engine/ui/text/colour_letter.h"
#include "engine/ui/text/glyph_atlas.h"

namespace engine {

namespace {

// The kind of a rectangle for the shader, stored in the second number of its normal.
enum Form : int8_t { Letter = 1, RoundBox = 2, Plain = 3, BoxBehind = 4, Around = 5, Picture = 127 };

PackedNormal form(Form form, int8_t x = 0, int8_t z = 0) {
  PackedNormal out;
  out.x = x;
  out.y = form;
  out.z = z;
  return out;
}

// The order of the corners is the one promised for `vertices`; paintWedge also relies on four
// vertices per picture. The two upper corners get `top`, which makes the gradient.
void addQuad(std::vector<Vertex>& out, const Box& area, const Box& uv, const glm::vec2& details, PackedNormal form,
             Color32 top, Color32 bottom) {
  out.push_back({{area.low.x, area.low.y, 0}, form, bottom, {uv.low.x, uv.low.y}, details});
  out.push_back({{area.low.x, area.high.y, 0}, form, top, {uv.low.x, uv.high.y}, details});
  out.push_back({{area.high.x, area.high.y, 0}, form, top, {uv.high.x, uv.high.y}, details});
  out.push_back({{area.high.x, area.low.y, 0}, form, bottom, {uv.high.x, uv.low.y}, details});
}

// Rounds and limits, so that a radius of 200 becomes 127 instead of wrapping round to a negative
// number.
int8_t toByte(float value) { return static_cast<int8_t>(std::clamp(std::lround(value), -127L, 127L)); }

}  // namespace

void Painter::clear() {
  vertices.clear();
  // One part has to remain, as use reads the last one.
  parts = {Part()};
}

// The first texture joins a part that has none yet, since the boxes and letters before it do not
// care. Returning to an earlier texture opens another part, which preserves the order of painting:
// A, B, A gives three.
void Painter::use(const std::shared_ptr<Texture>& texture) {
  if (!parts.back().texture)
    parts.back().texture = texture;
  else if (parts.back().texture != texture)
    parts.push_back({texture, vertices.size()});
}

void Painter::box(const Box& area, float radius, const Color& top, const Color& bottom, float softness) {
  const glm::vec2 half = area.size() * 0.5f;
  if (half.x <= 0 || half.y <= 0) return;
  // A box of 100 by 40 with softness 6 gets a quad reaching 57 and 27 from its middle, while
  // `half` still tells the true size of 50 and 20.
  const glm::vec2 reach = half + softness + 1.0f;  // room for the smooth edge
  const glm::vec2 middle = area.centre();
  addQuad(vertices, {middle - reach, middle + reach}, {-reach, reach}, half,
          form(RoundBox, toByte(radius), toByte(softness)), top, bottom);
}

// With a negative rise the box in front is lower and the strip shows at the top; paintCard paints
// its rim that way.
void Painter::boxBehind(const Box& area, float radius, const Color& color, float rise) {
  const glm::vec2 half = area.size() * 0.5f, middle = area.centre(), reach = half + 1.0f;
  if (half.x <= 0 || half.y <= 0) return;
  addQuad(vertices, {middle - reach, middle + reach}, {-reach, reach}, half,
          form(BoxBehind, toByte(radius), toByte(rise)), color, color);
}

void Painter::surround(const Box& area, float radius, const Color& color, float width) {
  constexpr float kBeyondAnyScreen = 4000;
  const glm::vec2 half = area.size() * 0.5f, middle = area.centre(),
                  reach = half + (width > 0 ? width + 1 : kBeyondAnyScreen);
  addQuad(vertices, {middle - reach, middle + reach}, {-reach, reach}, half,
          form(Around, toByte(radius), toByte(width)), color, color);
}

// The texture must have been chosen with use before.
void Painter::picture(const Box& area, const Box& uv, const Color& color) {
  addQuad(vertices, area, uv, {}, form(Picture), color, color);
}

void Painter::quad(const glm::vec2 (&corners)[4], const Color& color) {
  for (const glm::vec2& corner : corners) vertices.push_back({{corner, 0}, form(Plain), color});
}

// A plainColor overrides the colours of the spans, and only then may `source` be null. Otherwise a
// span without a colour of its own takes `color`. Coloured letters are left to colouredLetters.
void Painter::letters(const PlacedText& text, const glm::vec2& topLeft, float edge, float softness,
                      const Color* plainColor, const RichText* source, const Color& color) {
  GlyphAtlas& letters = GlyphAtlas::shared();
  for (const PlacedText::Letter& letter : text.letters) {
    if (isColoured(*letter.face)) continue;
    const GlyphAtlas::Cell& cell = letters.cell(*letter.face, letter.glyph);
    if (cell.empty) continue;
    const Color32 paint = plainColor ? *plainColor : source->spans[letter.span].color.value_or(color);
    const glm::vec2 origin = topLeft + letter.at;
    addQuad(vertices, {origin + cell.place.low * letter.size, origin + cell.place.high * letter.size}, cell.uv,
            {edge, softness}, form(Letter), paint, paint);
  }
}

static void colouredLetters(Painter& painter, const PlacedText& text, const glm::vec2& topLeft, float opacity) {
  struct Known {
    Sprite sprite;
    Box place;
  };
  static auto* pictures = new std::map<std::pair<const Face*, uint32_t>, Known>();  // labels may outlive static objects
  for (const PlacedText::Letter& letter : text.letters) {
    if (!isColoured(*letter.face)) continue;
    // Each pair of face and glyph is converted once. A glyph without an image keeps an entry with
    // no texture, so it is skipped from then on and not tried again.
    const auto [found, isNew] = pictures->try_emplace({letter.face, letter.glyph});
    if (isNew) {
      const ColourLetter picture = colourLetter(*letter.face, letter.glyph);
      if (picture.image.width) found->second = {makeSprite("Letter", picture.image), picture.place};
    }
    const auto& [sprite, area] = found->second;
    const glm::vec2 origin = topLeft + letter.at;
    // White leaves the picture's own colours as they are; only the opacity of the text applies.
    if (sprite.texture)
      paintSprite(painter, {origin + area.low * letter.size, origin + area.high * letter.size}, sprite,
                  {Color(1, 1, 1, opacity)});
  }
}

void Painter::text(const PlacedText& text, const RichText& source, const glm::vec2& topLeft, const TextPaint& paint) {
  // A lower edge value lies further out: an outline of half of kReach gives 0.25. The limit of
  // 0.94 keeps the value at 0.03 or above.
  constexpr float kLetterEdge = 0.5f;
  // The first letter's size scales the shadow's offset for the whole text, even if markup changes
  // sizes.
  const float size = text.letters.empty() ? 0 : text.letters.front().size;
  // An outline is the same letter with its edge further out.
  const float outline = std::min(paint.outline, GlyphAtlas::kReach * 0.94f),
              grown = kLetterEdge - 0.5f * outline / GlyphAtlas::kReach;
  if (paint.shadowColor.a && (paint.shadow != glm::vec2(0) || paint.shadowSoftness > 0)) {
    const float softness = std::min(paint.shadowSoftness / GlyphAtlas::kReach, 0.9f);
    // Raises the edge so that it stays 0.02 above half the softness: with an outline edge of 0.25
    // and softness 0.8 it becomes 0.42.
    letters(text, topLeft + paint.shadow * size, std::max(grown, softness * 0.5f + 0.02f), softness, &paint.shadowColor,
            nullptr, {});
  }
  if (outline > 0) letters(text, topLeft, grown, 0, &paint.outlineColor, nullptr, {});
  letters(text, topLeft, kLetterEdge, 0, nullptr, &source, paint.color);
  // These get neither outline nor shadow, because letters leaves them out in each pass.
  colouredLetters(*this, text, topLeft, paint.color.a);
}

}  // namespace engine
