// From text to placed letters, in two steps: shaping picks the letters of every script and measures them once, whatever
// the size; arranging breaks them into lines of a given width and puts them in place.
#pragma once

#include <glm/vec2.hpp>
#include <string_view>
#include <vector>

#include "engine/draw/box.h"
#include "engine/ui/text/font.h"
#include "engine/ui/text/markup.h"

namespace engine {

// Start is left, but right for languages that are written from there.
enum class TextAlign : uint8_t { Start, Centre, End, Left, Right };

// Positions are relative to the top-left corner of the text, y up: so the first line has negative y.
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
    size_t from, to;  // byte positions
  };
  struct CursorStop {  // a possible cursor position
    size_t byte;
    float x;
    uint32_t line;
  };
  std::vector<Letter> letters;
  std::vector<Piece> sprites, links;
  std::vector<Line> lines;
  std::vector<CursorStop> cursorStops;
  glm::vec2 size{0};

  const Piece* linkAt(const glm::vec2& point) const;
  CursorStop cursorStopAt(size_t byte) const;  // the nearest one at or before it
  size_t byteAt(const glm::vec2& point) const;
};

class ShapedText {
 public:
  ShapedText() = default;
  ShapedText(RichText text, std::string_view font);

  const RichText& source() const { return text_; }
  bool isStale() const { return wasShapedEarly_ && deviceFontsKnown(); }  // more letters are available: shape it again
  // In ems: multiply by the size.
  float width() const { return width_; }  // with the line breaks of the text only
  float longestWord() const { return longestWord_; }

  struct Format {
    float size = 27;
    float width = 1e9f;  // lines, and words longer than a line, are broken at this width
    TextAlign align = TextAlign::Start;
    float lineHeight = 1;      // factor for the font's own line height
    bool cursorStops = false;  // also compute the cursor positions
  };
  PlacedText arrange(const Format& format) const;
  glm::vec2 measure(const Format& format) const;  // the size alone

 private:
  struct Glyph {
    uint32_t id;
    float x, y, advance;  // in ems, before the run's scale
  };
  struct Run {  // one face, script, direction and span
    const Face* face;
    uint32_t span;
    uint8_t level;
    float scale;  // relative to the label's text size
  };
  // The smallest piece that cannot be taken apart: a letter with its marks, a ligature, a sprite.
  struct Cluster {
    uint32_t from;  // byte
    uint32_t firstGlyph, glyphs;
    uint32_t run;
    float advance;                                              // including the run's scale
    bool isSpace = false, mayBreak = false, mustBreak = false;  // a line break before it
  };
  struct Line {
    uint32_t first, end;  // cluster indices
    float width;          // without trailing spaces
  };

  void shapeParagraph(size_t from, size_t to, const Font& font);
  void shapeRun(size_t from, size_t to, const Run& run, uint32_t script);
  void markBreaks();
  void measureWords();
  std::vector<Line> breakLines(float width) const;
  void lineHeight(const Line& line, float& ascent, float& descent) const;
  struct Part {           // what a line shows of one run
    uint32_t first, end;  // cluster indices
    bool isBackwards;
  };
  std::vector<Part> partsFromLeft(uint32_t first, uint32_t end) const;
  void placeLine(const Line& line, const Format& format, float baseline, PlacedText& out) const;

  RichText text_;
  const Font* font_ = nullptr;
  std::vector<Glyph> glyphs_;
  std::vector<Run> runs_;
  std::vector<Cluster> clusters_;     // in text order
  std::vector<uint8_t> baseLevels_;   // of each paragraph
  std::vector<uint32_t> paragraphs_;  // index of each paragraph's first cluster
  float width_ = 0, longestWord_ = 0;
  bool wasShapedEarly_ = false;  // shaped without the device's fonts, though a letter needs them
};

}  // namespace engine
