// From text to placed letters, in two steps: shaping picks the letters of every script and measures them once, whatever
// the size; arranging breaks them into lines of a given width and puts them in place.
#pragma once

#include <glm/vec2.hpp>
#include <string_view>
#include <vector>

#include "engine/ui/text/font.h"
#include "engine/ui/text/markup.h"

namespace engine {

// Start is left, but right for languages that are written from there.
enum class TextAlign : uint8_t { Start, Centre, End, Left, Right };

struct Box {
  glm::vec2 low{0}, high{0};
  glm::vec2 size() const { return high - low; }
  glm::vec2 centre() const { return (low + high) * 0.5f; }
  bool contains(const glm::vec2& p) const { return p.x >= low.x && p.x <= high.x && p.y >= low.y && p.y <= high.y; }
  friend bool operator==(const Box&, const Box&) = default;
};

// Places count from the top-left corner of the text, y up: the first line lies below 0.
struct PlacedText {
  struct Letter {
    const Face* face;
    uint32_t glyph;
    glm::vec2 at;  // its origin on the baseline
    float size;
    uint32_t span;  // into the spans of the rich text
  };
  struct Piece {     // a sprite, or what a link covers on one line
    uint32_t index;  // into `sprites` or `links` of the rich text
    Box box;
    uint32_t span;
  };
  struct Line {
    float baseline, top, bottom, left, right;
    size_t from, to;  // bytes
  };
  struct Stop {  // where a text cursor can stand
    size_t byte;
    float x;
    uint32_t line;
  };
  std::vector<Letter> letters;
  std::vector<Piece> sprites, links;
  std::vector<Line> lines;
  std::vector<Stop> stops;
  glm::vec2 size{0};

  const Piece* linkAt(const glm::vec2& point) const;
  Stop stopOf(size_t byte) const;  // the nearest one at or before it
  size_t byteAt(const glm::vec2& point) const;
};

class ShapedText {
 public:
  ShapedText() = default;
  ShapedText(RichText text, std::string_view font);

  const RichText& source() const { return text_; }
  bool isStale() const { return shapedEarly_ && deviceFontsKnown(); }  // more of its letters could be shown now
  // In ems: multiply by the size.
  float width() const { return width_; }  // with the line breaks of the text only
  float longestWord() const { return longestWord_; }

  struct Frame {
    float size = 27;
    float width = 1e9f;  // lines are broken to stay within it; words longer than that too
    TextAlign align = TextAlign::Start;
    float lineHeight = 1;  // times what the font asks for
    bool stops = false;    // also find the places of a text cursor
  };
  PlacedText arrange(const Frame& frame) const;
  glm::vec2 measure(const Frame& frame) const;  // the size alone

 private:
  struct Glyph {
    uint32_t id;
    float x, y, advance;  // of the em of its run
  };
  struct Run {  // one face, script, direction and span
    const Face* face;
    uint32_t span;
    uint8_t level;
    float scale;  // of the size of the label
  };
  // The smallest piece that cannot be taken apart: a letter with its marks, a ligature, a sprite.
  struct Cluster {
    uint32_t from;  // byte
    uint32_t firstGlyph, glyphs;
    uint32_t run;
    float advance;                                            // scaled by its run
    bool space = false, mayBreak = false, mustBreak = false;  // before it
  };
  struct Line {
    uint32_t first, end;  // clusters
    float width;          // without the spaces at its end
  };

  void shapeParagraph(size_t from, size_t to, const Font& font);
  void shapeRun(size_t from, size_t to, const Run& run, uint32_t script);
  void markBreaks();
  void measureWords();
  std::vector<Line> breakLines(float width) const;
  void lineHeight(const Line& line, float& ascent, float& descent) const;
  void placeLine(const Line& line, const Frame& frame, float baseline, PlacedText& out) const;

  RichText text_;
  const Font* font_ = nullptr;
  std::vector<Glyph> glyphs_;
  std::vector<Run> runs_;
  std::vector<Cluster> clusters_;     // in the order of the text
  std::vector<uint8_t> baseLevels_;   // of each paragraph
  std::vector<uint32_t> paragraphs_;  // their first clusters
  float width_ = 0, longestWord_ = 0;
  bool shapedEarly_ = false;  // before the fonts of the device were known, with a letter that needs them
};

}  // namespace engine
