// Rich text as designers and translators write it:
//
//   Visit <b>Lena</b>, get 12 <sprite name="coin">          <b>: the title font
//   <color=#F2694F>warning</color>  <size=80%>small</size>  <br>
//   read the <link="https://example.com/terms">terms</link>
//
// Unknown tags stay text, so "a < b" and "<3" show as they are.
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "engine/motion/color.h"

namespace engine {

// How a stretch of text differs from the rest of its label.
struct TextSpan {
  size_t from = 0, to = 0;  // byte positions
  std::string font;         // empty: the label's
  float scale = 1;
  std::optional<Color> color;
  int link = -1;    // into `links`
  int sprite = -1;  // into `sprites`: the span is one stand-in character
  bool looksLike(const TextSpan& other) const {
    return font == other.font && scale == other.scale && color == other.color && link == other.link && sprite < 0 &&
           other.sprite < 0;
  }
};

struct RichText {
  std::string text;             // without tags
  std::vector<TextSpan> spans;  // cover the text, in order
  std::vector<std::string> links, sprites;
};

RichText readMarkup(std::string_view text);
RichText withoutMarkup(std::string_view text);

// Escapes text from other players for use in rich text: it shows exactly as typed, without markup.
std::string escapeMarkup(std::string_view text);

}  // namespace engine
