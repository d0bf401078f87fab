/*
 * Shapes rich text once, independently of size and width, and then breaks and places it for a
 * given format. The constructor splits paragraphs into runs of one face, script, direction and
 * span, shapes them into glyphs, and groups these into clusters kept in text order with advances
 * in ems. Break marks must be set before the words are measured. Later, measure and arrange share
 * breakLines and lineHeight, so their sizes agree; arrange also puts each line into visual order
 * and records letters, sprites, links and cursor stops, which the lookups of PlacedText search.
 */
#include "engine/ui/text/shape.h"

#include <hb.h>
#include <unicode/ubidi.h>
#include <unicode/ubrk.h>
#include <unicode/uchar.h>
#include <unicode/uscript.h>
#include <unicode/utext.h>

#include <algorithm>
#include <glm/geometric.hpp>
#include <memory>

#include "base/text/text.h"
#include "engine/ui/text/colour_letter.h"

namespace engine {

namespace {

constexpr char32_t kObject = 0xFFFC, kJoiner = 0x200D, kKeycap = 0x20E3;
constexpr float kSpriteWidth = 1.12f;

hb_script_t scriptOf(uint32_t icu) {
  return hb_script_from_string(uscript_getShortName(static_cast<UScriptCode>(icu)), -1);
}

bool isPlain(std::string_view text) {
  return std::all_of(text.begin(), text.end(), [](char c) { return static_cast<unsigned char>(c) < 0x80; });
}

bool isEmoji(char32_t code) {
  const bool isFlag = code >= 0x1F1E6 && code <= 0x1F1FF;  // one of the two letters of a country
  return isFlag || (code >= 0x80 && u_hasBinaryProperty(static_cast<UChar32>(code), UCHAR_EXTENDED_PICTOGRAPHIC));
}

// What belongs to the preceding emoji: a skin colour, the letters of a flag, and emoji tied to it by a joiner.
bool isPartOfEmoji(char32_t code, char32_t last) {
  constexpr char32_t kEmojiSelector = 0xFE0F;
  // A joiner ties the next emoji to the one before; without it, a second emoji starts anew.
  return code == kJoiner || code == kEmojiSelector || (last == kJoiner && isEmoji(code)) ||
         (code >= 0x1F3FB && code <= 0x1F3FF) || (code >= 0xE0020 && code <= 0xE007F);
}

// Replaces an emoji that no font has: a smiley for people, a dot for the rest. Glyphs with their widths in ems.
using StandIn = std::vector<std::pair<hb_codepoint_t, float>>;
StandIn standIn(hb_font_t* font, char32_t emoji) {
  const bool isFace = (emoji >= 0x1F466 && emoji <= 0x1F478) || (emoji >= 0x1F9D1 && emoji <= 0x1F9DD) ||
                      (emoji >= 0x1F600 && emoji <= 0x1F60F);
  int scale = 0;
  hb_font_get_scale(font, &scale, &scale);
  StandIn glyphs;
  for (const char32_t letter : std::u32string_view(isFace ? U":)" : U"\u2022")) {
    hb_codepoint_t glyph = 0;
    // If the font lacks the letter too, the glyph stays 0.
    hb_font_get_nominal_glyph(font, letter, &glyph);
    glyphs.emplace_back(glyph,
                        static_cast<float>(hb_font_get_glyph_h_advance(font, glyph)) / static_cast<float>(scale));
  }
  return glyphs;
}

struct CloseBidi {
  void operator()(UBiDi* bidi) const { ubidi_close(bidi); }
};

// The direction of every UTF-16 unit of a paragraph, and of the paragraph itself.
std::vector<UBiDiLevel> levelsOf(const std::u16string& text, uint8_t& base) {
  // Opened once per thread and reused, so the levels must be copied out before the next call.
  static thread_local const std::unique_ptr<UBiDi, CloseBidi> bidi(ubidi_open());
  UErrorCode error = U_ZERO_ERROR;
  // The first letter with a clear direction decides for the paragraph; without one it runs from
  // left to right. Odd levels mean right to left.
  ubidi_setPara(bidi.get(), text.data(), static_cast<int32_t>(text.size()), UBIDI_DEFAULT_LTR, nullptr, &error);
  const UBiDiLevel* levels = ubidi_getLevels(bidi.get(), &error);
  if (U_FAILURE(error) || !levels) return std::vector<UBiDiLevel>(text.size(), base = 0);
  base = ubidi_getParaLevel(bidi.get());
  return {levels, levels + text.size()};
}

}  // namespace

ShapedText::ShapedText(RichText text, std::string_view font) : text_(std::move(text)), font_(&fontNamed(font)) {
  // One byte for one byte, so the positions in the spans stay valid.
  std::ranges::replace(text_.text, '\t', ' ');
  const std::string_view content = text_.text;
  for (size_t from = 0;;) {
    const size_t end = std::min(content.find('\n', from), content.size());
    paragraphs_.push_back(static_cast<uint32_t>(clusters_.size()));
    const size_t first = clusters_.size();
    shapeParagraph(from, end, *font_);
    // The end of the line is a place of its own, so an empty line can hold the cursor.
    if (end < content.size()) clusters_.push_back({static_cast<uint32_t>(end), 0, 0, 0, 0, true});
    // The first paragraph needs no break before it. After a final line break there is no cluster
    // to mark, and breakLines adds the empty line itself.
    if (first && first < clusters_.size()) clusters_[first].mustBreak = true;
    if (end >= content.size()) break;
    from = end + 1;
  }
  // Needs the clusters of the whole text, and measureWords in turn needs the break marks.
  markBreaks();
  measureWords();
}

void ShapedText::shapeParagraph(size_t from, size_t to, const Font& font) {
  // Cut only at the end, so positions remain bytes of the whole text, as the spans and clusters
  // expect.
  const std::string_view text = std::string_view(text_.text).substr(0, to);
  uint8_t base = 0;
  std::vector<UBiDiLevel> levels;
  // ASCII text runs from left to right throughout and skips the analysis; empty levels then stand
  // for 0.
  if (!isPlain(text.substr(from))) levels = levelsOf(base::toUtf16(text.substr(from)), base);
  baseLevels_.push_back(base);

  // Runs end where the face, the script, the direction or the span changes.
  Run run{};
  uint32_t script = USCRIPT_COMMON;
  size_t runFrom = from, unit = 0, spanIndex = 0;
  char32_t last = 0;
  bool isInEmoji = false;
  for (size_t position = from; position < to;) {
    const size_t start = position;
    const char32_t code = base::nextCode(text, position);
    while (spanIndex + 1 < text_.spans.size() && start >= text_.spans[spanIndex].to) ++spanIndex;
    const TextSpan& span = text_.spans[spanIndex];
    const Font& spanFont = span.font.empty() ? font : fontNamed(span.font);
    UErrorCode error = U_ZERO_ERROR;
    // Setting bit 32 folds capitals onto small letters, which spares ASCII the lookup.
    uint32_t letterScript =
        code < 0x80 ? static_cast<uint32_t>((code | 32) >= 'a' && (code | 32) <= 'z' ? USCRIPT_LATIN : USCRIPT_COMMON)
                    : static_cast<uint32_t>(uscript_getScript(static_cast<UChar32>(code), &error));
    const bool hasNoScript = letterScript == USCRIPT_INHERITED || letterScript == USCRIPT_COMMON;
    // Marks, spaces and symbols stay with the preceding letters if their font has them. After an emoji only parts of it
    // do: emoji fonts have spaces too, but very wide ones.
    const bool mayJoinFont =
        !run.face || !isColoured(*run.face) || letterScript == USCRIPT_INHERITED || last == kJoiner;
    const bool isSameFont = start > runFrom && run.span == spanIndex && mayJoinFont;
    const bool isPart = isInEmoji && isPartOfEmoji(code, last);
    isInEmoji = isPart || isEmoji(code);
    // Parts of an emoji must stay in its face, or the shaper could not combine them. A space or
    // symbol after letters of a fallback face stays there too if that face has it, which avoids
    // needless runs; digits are looked up afresh instead.
    const Face* face = isPart || (hasNoScript && isSameFont && run.face->has(code) && run.face != spanFont.main &&
                                  !(code >= '0' && code <= '9'))
                           ? run.face
                           : spanFont.faceFor(code == kKeycap ? U'1' : code);  // with its digit
    wasShapedEarly_ = wasShapedEarly_ || (code >= 0x80 && !deviceFontsKnown() && !face->has(code));
    // A sprite has no glyph, but placeLine centres it by the capital height of its run's face, so
    // it takes the main one.
    if (code == kObject) face = spanFont.main;
    const uint8_t level = levels.empty() ? 0 : levels[unit];
    // Scripts split a run only when both are known. In "abc, где" the comma and the space stay
    // with the Latin letters, and the first Cyrillic letter starts a new run if nothing else did.
    if (start > runFrom && (face != run.face || level != run.level || spanIndex != run.span ||
                            (!hasNoScript && script != USCRIPT_COMMON && letterScript != script))) {
      // Must come before `run` is overwritten, since it still describes the letters up to here.
      shapeRun(runFrom, start, run, script);
      runFrom = start;
      script = USCRIPT_COMMON;
    }
    // Leading symbols take on the script of the first letter that has one.
    if (!hasNoScript) script = letterScript;
    run = {face, static_cast<uint32_t>(spanIndex), level, span.scale * spanFont.scaleOf(face)};
    // The levels are indexed by UTF-16 unit, while `position` counts UTF-8 bytes; characters above
    // 0xFFFF take two units.
    unit += code > 0xFFFF ? 2 : 1;
    last = code;
  }
  if (to > runFrom) shapeRun(runFrom, to, run, script);
}

void ShapedText::shapeRun(size_t from, size_t to, const Run& run, uint32_t script) {
  const TextSpan& span = text_.spans[run.span];
  const auto runIndex = static_cast<uint32_t>(runs_.size());
  runs_.push_back(run);
  if (span.sprite >= 0) {
    // A sprite is a cluster without glyphs, so it takes up width but does not affect the line
    // height.
    clusters_.push_back({static_cast<uint32_t>(from), 0, 0, runIndex, kSpriteWidth * run.scale});
    return;
  }
  static thread_local const std::unique_ptr<hb_buffer_t, decltype(&hb_buffer_destroy)> buffer(hb_buffer_create(),
                                                                                              hb_buffer_destroy);
  hb_buffer_t* b = buffer.get();
  hb_buffer_clear_contents(b);
  // The shaper gets the whole text with the run marked in it, so letters at the run's edges can
  // join according to their neighbours. Cluster values also come back as byte positions in the
  // whole text.
  hb_buffer_add_utf8(b, text_.text.data(), static_cast<int>(text_.text.size()), static_cast<unsigned>(from),
                     static_cast<int>(to - from));
  hb_buffer_set_direction(b, run.level & 1 ? HB_DIRECTION_RTL : HB_DIRECTION_LTR);
  // A run with nothing but symbols has no script of its own and is shaped as Latin.
  hb_buffer_set_script(b, script == USCRIPT_COMMON ? HB_SCRIPT_LATIN : scriptOf(script));
  hb_buffer_set_language(b, hb_language_get_default());
  hb_shape(run.face->shaper(), b, nullptr, 0);

  unsigned count = 0;
  const hb_glyph_info_t* info = hb_buffer_get_glyph_infos(b, &count);
  const hb_glyph_position_t* positions = hb_buffer_get_glyph_positions(b, &count);
  int scale = 0;
  hb_font_get_scale(run.face->shaper(), &scale, &scale);
  const float em = 1 / static_cast<float>(scale);
  const size_t firstCluster = clusters_.size();
  for (unsigned i = 0; i < count;) {
    // Glyphs with the same cluster value belong together, such as a letter and its marks or a
    // ligature; cursor and line breaks treat them as one.
    Cluster cluster{info[i].cluster, static_cast<uint32_t>(glyphs_.size()), 0, runIndex, 0};
    size_t byte = cluster.from;
    const char32_t code = base::nextCode(text_.text, byte);
    unsigned end = i;
    while (end < count && info[end].cluster == cluster.from) ++end;
    const bool hasLetter = !isEmoji(code) && std::any_of(info + i, info + end, [](const hb_glyph_info_t& glyph) {
      return glyph.codepoint != 0;
    });
    for (; i < end; ++i) {
      if (hasLetter && info[i].codepoint == 0) continue;  // a mark that the font lacks would be a box over its letter
      const float advance = static_cast<float>(positions[i].x_advance) * em;
      glyphs_.push_back({info[i].codepoint, static_cast<float>(positions[i].x_offset) * em,
                         static_cast<float>(positions[i].y_offset) * em, advance});
      // The cluster's advance includes the run's scale, but the advances of its glyphs do not;
      // placeLine multiplies by the scale for the latter only.
      cluster.advance += advance * run.scale;
      ++cluster.glyphs;
    }
    cluster.isSpace = base::isSpace(code);
    if (isEmoji(code)) {
      // A font that has no picture of a whole family gives all its members: the first one is shown.
      const Glyph first = run.level & 1 ? glyphs_.back() : glyphs_[cluster.firstGlyph];
      glyphs_.resize(cluster.firstGlyph);
      if (first.id) glyphs_.push_back(first);
      for (const auto& [glyph, advance] : first.id ? StandIn() : standIn(run.face->shaper(), code))
        glyphs_.push_back({glyph, 0, 0, advance});
      cluster.glyphs = static_cast<uint32_t>(glyphs_.size()) - cluster.firstGlyph;
      cluster.advance = 0;
      for (size_t g = cluster.firstGlyph; g < glyphs_.size(); ++g) cluster.advance += glyphs_[g].advance * run.scale;
    }
    clusters_.push_back(cluster);
  }
  // The shaper returns such runs from left to right, so the last letter comes first. Reversing
  // restores text order, which the break search relies on; glyphs within a cluster keep their
  // visual order.
  if (run.level & 1) std::reverse(clusters_.begin() + static_cast<std::ptrdiff_t>(firstCluster), clusters_.end());
}

void ShapedText::markBreaks() {
  const std::string_view text = text_.text;
  // ASCII text without spaces or hyphens is treated as having no place to break, which saves
  // starting the iterator. Line breaks are already marked with mustBreak.
  if (clusters_.size() < 2 || (isPlain(text) && text.find_first_of(" -\t") == std::string_view::npos)) return;
  struct CloseBreaks {
    void operator()(UBreakIterator* breaks) const { ubrk_close(breaks); }
  };
  static thread_local const std::unique_ptr<UBreakIterator, CloseBreaks> breaks([] {
    UErrorCode error = U_ZERO_ERROR;
    return ubrk_open(UBRK_LINE, "", nullptr, 0, &error);
  }());
  // Without an iterator the text remains usable and simply has no preferred places to break.
  if (!breaks) return;
  UErrorCode error = U_ZERO_ERROR;
  UText source = UTEXT_INITIALIZER;
  // Opened as UTF-8, so the iterator reports byte positions that can be compared with
  // Cluster::from.
  utext_openUTF8(&source, text.data(), static_cast<int64_t>(text.size()), &error);
  ubrk_setUText(breaks.get(), &source, &error);
  if (U_SUCCESS(error)) {
    size_t cluster = 0;
    for (int32_t position = ubrk_first(breaks.get()); position != UBRK_DONE; position = ubrk_next(breaks.get())) {
      while (cluster < clusters_.size() && clusters_[cluster].from < static_cast<uint32_t>(position)) ++cluster;
      // Both sequences ascend, so one pass is enough. A position inside a cluster matches none and
      // is dropped: a ligature is not torn apart here.
      if (cluster && cluster < clusters_.size() && clusters_[cluster].from == static_cast<uint32_t>(position))
        clusters_[cluster].mayBreak = true;
    }
  }
  utext_close(&source);
}

// Finds the widest line without wrapping and the longest unbreakable piece, both in ems. Spaces
// count only once something visible follows: in "ab cd" with letters of 0.5 and a space of 0.25,
// the width is 2.25 and the longest word 1.
void ShapedText::measureWords() {
  float line = 0, inked = 0, word = 0;
  for (const Cluster& cluster : clusters_) {
    if (cluster.mustBreak) line = 0;
    if (cluster.mustBreak || cluster.mayBreak) word = 0;
    line += cluster.advance;
    if (cluster.isSpace) continue;
    word += cluster.advance;
    inked = std::max(inked, line);
    longestWord_ = std::max(longestWord_, word);
  }
  width_ = inked;
}

// Fills lines greedily; the width is in ems. Take "ab cd" with letters of 0.5, a space of 0.25 and
// a width of 2: at d the pen would reach 2.25, so the line ends at the break before c with an
// inked width of 1, and c and d go to the second line.
std::vector<ShapedText::Line> ShapedText::breakLines(float width) const {
  std::vector<Line> lines;
  Line line{0, 0, 0};
  float pen = 0, inkedAtBreak = 0;
  uint32_t lastBreak = 0;
  const auto finish = [&](uint32_t end, float inked) {
    lines.push_back({line.first, end, inked});
    line.first = end;
    lastBreak = end;
    pen = line.width = 0;
  };
  for (uint32_t i = 0; i < clusters_.size(); ++i) {
    const Cluster& cluster = clusters_[i];
    if (cluster.mustBreak) finish(i, line.width);
    if (cluster.mayBreak && i > line.first) {
      lastBreak = i;
      // line.width stops at the last visible cluster, so the spaces before the break are already
      // left out.
      inkedAtBreak = line.width;
    }
    // With a small tolerance, so that a text fits into the width measured for it.
    if (!cluster.isSpace && pen + cluster.advance > width + 0.0005f && i > line.first) {
      if (lastBreak > line.first) {
        const uint32_t lineEnd = lastBreak;
        finish(lineEnd, inkedAtBreak);
        // Goes back so that the loop's increment lands on the first cluster of the new line, whose
        // letters are then measured again.
        i = lineEnd - 1;
        continue;
      }
      finish(i, line.width);  // a single word longer than the line
    }
    pen += cluster.advance;
    if (!cluster.isSpace) line.width = pen;
  }
  // Runs for empty text too, so there is at least one line.
  lines.push_back({line.first, static_cast<uint32_t>(clusters_.size()), line.width});
  // A text that ends with a line break has an empty last line.
  if (text_.text.ends_with('\n'))
    lines.push_back({static_cast<uint32_t>(clusters_.size()), static_cast<uint32_t>(clusters_.size()), 0});
  return lines;
}

void ShapedText::lineHeight(const Line& line, float& ascent, float& descent) const {
  // The label's own font sets the line height, which other fonts only increase if necessary.
  ascent = font_->main->ascent();
  descent = font_->main->descent();
  for (uint32_t i = line.first; i < line.end; ++i) {
    // Also protects the lookup below: the cluster of a line break carries run 0, which need not
    // exist if the text has no letters.
    if (!clusters_[i].glyphs) continue;
    const Run& run = runs_[clusters_[i].run];
    // Smaller text in the label's own face cannot lower the line, so it needs no comparison.
    if (run.scale <= 1 && run.face == font_->main) continue;
    // The limits keep faces with generous metrics from pushing lines apart; larger text still
    // raises them through its scale.
    ascent = std::max(ascent, std::min(run.face->ascent(), 1.1f) * run.scale);
    descent = std::max(descent, std::min(run.face->descent(), 0.4f) * run.scale);
  }
}

glm::vec2 ShapedText::measure(const Format& format) const {
  glm::vec2 size{0};
  // Breaking works in ems, so the format's width is divided by its size.
  for (const Line& line : breakLines(format.width / format.size)) {
    float ascent, descent;
    lineHeight(line, ascent, descent);
    size.x = std::max(size.x, line.width * format.size);
    size.y += (ascent + descent) * format.size * format.lineHeight;
  }
  return size;
}

PlacedText ShapedText::arrange(const Format& format) const {
  PlacedText out;
  const std::vector<Line> lines = breakLines(format.width / format.size);
  // The widest line must be known before placing, since placeLine aligns within it when the width
  // is unlimited.
  for (const Line& line : lines) out.size.x = std::max(out.size.x, line.width * format.size);
  float top = 0;
  for (const Line& line : lines) {
    float ascent, descent;
    lineHeight(line, ascent, descent);
    const float height = (ascent + descent) * format.size * format.lineHeight;
    // Extra line height is split evenly above and below. With ascent 0.9, descent 0.3, size 20 and
    // line height 1.5, the line is 36 high, the letters take 24, and the first baseline is at -6 -
    // 18 = -24.
    const float baseline = top - (height - (ascent + descent) * format.size) / 2 - ascent * format.size;
    const size_t from = line.first < clusters_.size() ? clusters_[line.first].from : text_.text.size();
    const size_t to = line.end < clusters_.size() ? clusters_[line.end].from : text_.text.size();
    // Must be added before placeLine, which fills in left and right on the last entry. The byte
    // range includes trailing spaces and the line break.
    out.lines.push_back({baseline, top, top - height, 0, 0, from, to});
    placeLine(line, format, baseline, out);
    top -= height;
  }
  out.size.y = -top;
  return out;
}

// How much of the space beside a line is on its left, as a share.
static float shareBefore(TextAlign align, bool isFromRight) {
  // Start and End follow the direction of the paragraph; Left and Right do not.
  switch (align) {
    case TextAlign::Start:
      return isFromRight ? 1 : 0;
    case TextAlign::End:
      return isFromRight ? 0 : 1;
    case TextAlign::Centre:
      return 0.5f;
    case TextAlign::Left:
      return 0;
    case TextAlign::Right:
      return 1;
  }
  return 0;
}

std::vector<ShapedText::Part> ShapedText::partsFromLeft(uint32_t first, uint32_t end) const {
  std::vector<Part> parts;
  std::vector<UBiDiLevel> levels;
  for (uint32_t i = first; i < end; ++i) {
    // The first cluster always opens a part, so the one before it, on another line, is not looked
    // at.
    if (parts.empty() || clusters_[i].run != clusters_[i - 1].run) {
      levels.push_back(runs_[clusters_[i].run].level);
      parts.push_back({i, i, (levels.back() & 1) != 0});
    }
    parts.back().end = i + 1;
  }
  if (parts.size() < 2) return parts;
  std::vector<int32_t> order(parts.size());
  // Reordering has to happen per line, after breaking. Levels 0, 1, 1, 0 give the order 0, 2, 1,
  // 3: the two parts from right to left swap places. Within a part, isBackwards does the same for
  // clusters.
  ubidi_reorderVisual(levels.data(), static_cast<int32_t>(levels.size()), order.data());
  std::vector<Part> ordered;
  for (const int32_t index : order) ordered.push_back(parts[static_cast<size_t>(index)]);
  return ordered;
}

void ShapedText::placeLine(const Line& line, const Format& format, float baseline, PlacedText& out) const {
  // Refers to the line that arrange has just added.
  const auto lineIndex = static_cast<uint32_t>(out.lines.size() - 1);
  const size_t paragraph =
      static_cast<size_t>(std::upper_bound(paragraphs_.begin(), paragraphs_.end(), line.first) - paragraphs_.begin()) -
      1;
  // The paragraph is the last one starting at or before the line. An empty last line starts at the
  // cluster count, which is also where its paragraph begins.
  const uint8_t base = baseLevels_[std::min(paragraph, baseLevels_.size() - 1)];
  const bool isFromRight = base & 1;

  // Spaces at the line's end do not count for alignment.
  uint32_t end = line.end;
  while (end > line.first && clusters_[end - 1].isSpace) --end;

  // Widths from 1e8 on count as unlimited; lines then align with the widest one.
  const float room = format.width < 1e8f ? format.width : out.size.x;
  const float free = room - line.width * format.size;
  float pen = free * shareBefore(format.align, isFromRight);
  out.lines.back().left = pen;

  for (const Part& part : partsFromLeft(line.first, end)) {
    const Run& run = runs_[clusters_[part.first].run];
    const TextSpan& span = text_.spans[run.span];
    const float size = format.size * run.scale, start = pen;
    for (uint32_t n = part.first; n < part.end; ++n) {
      // In a backward part from 3 to 6, the clusters come as 5, 4, 3, which is their order from
      // the left.
      const Cluster& cluster = clusters_[part.isBackwards ? part.end - 1 - (n - part.first) : n];
      // A stop lies where its cluster begins for a reader: on the left, or on the right in a
      // backward part.
      if (format.cursorStops)
        out.cursorStops.push_back(
            {cluster.from, part.isBackwards ? pen + cluster.advance * format.size : pen, lineIndex});
      if (span.sprite >= 0) {
        // At size 20 the sprite advances by 22.4 and is drawn 20.8 wide with 0.8 free on each
        // side, centred on half the height of a capital.
        const float side = size * (kSpriteWidth - 0.08f), middle = baseline + run.face->capHeight() * size / 2;
        const glm::vec2 low{pen + size * 0.04f, middle - side / 2};
        out.sprites.push_back({static_cast<uint32_t>(span.sprite), {low, low + side}, run.span});
        pen += cluster.advance * format.size;
        continue;
      }
      for (uint32_t g = cluster.firstGlyph; g < cluster.firstGlyph + cluster.glyphs; ++g) {
        const Glyph& glyph = glyphs_[g];
        out.letters.push_back({run.face, glyph.id, {pen + glyph.x * size, baseline + glyph.y * size}, size, run.span});
        pen += glyph.advance * size;
      }
    }
    // One box per part, as high as the line, so a link that wraps or mixes directions gets several
    // boxes.
    if (span.link >= 0) {
      const PlacedText::Line& lastLine = out.lines.back();
      out.links.push_back(
          {static_cast<uint32_t>(span.link), {{start, lastLine.bottom}, {pen, lastLine.top}}, run.span});
    }
  }
  out.lines.back().right = pen;
  if (!format.cursorStops) return;
  // Cursor positions after the last letter: in the trailing spaces, and at the end of the text.
  float x = isFromRight ? out.lines.back().left : pen;
  for (uint32_t i = end; i < line.end; ++i) {
    out.cursorStops.push_back({clusters_[i].from, x, lineIndex});
    x += (isFromRight ? -1 : 1) * clusters_[i].advance * format.size;
  }
  // If the text ends with a line break, the last two lines both get this stop.
  if (line.end == clusters_.size()) out.cursorStops.push_back({text_.text.size(), x, lineIndex});
}

const PlacedText::Piece* PlacedText::linkAt(const glm::vec2& point) const {
  constexpr float kFingerReach = 40;  // lines of text are lower than a finger
  const Piece* found = nullptr;
  float nearest = kFingerReach;
  for (const Piece& link : links) {
    // The distance to the box, which is 0 inside it. A point 30 beside and 40 above is 50 away and
    // misses; of equally near links, the first wins.
    const float distance = glm::length(glm::max(glm::max(link.box.low - point, point - link.box.high), glm::vec2(0)));
    if (distance >= nearest) continue;
    nearest = distance;
    found = &link;
  }
  return found;
}

PlacedText::CursorStop PlacedText::cursorStopAt(size_t byte) const {
  CursorStop best{0, 0, 0};
  for (const CursorStop& stop : cursorStops) {
    // A byte inside a cluster yields the start of that cluster. Among stops for the same byte the
    // later wins, so after a final line break the cursor stands on the empty last line.
    if (stop.byte <= byte && stop.byte >= best.byte) best = stop;
  }
  return best;
}

// Needs an arrangement made with cursorStops, or else it returns 0. Points above the text use the
// first line and points below it the last.
size_t PlacedText::byteAt(const glm::vec2& point) const {
  uint32_t line = 0;
  while (line + 1 < lines.size() && point.y < lines[line].bottom) ++line;
  size_t best = 0;
  float nearest = 1e9f;
  for (const CursorStop& stop : cursorStops) {
    // On a tie the earlier stop stays. Beside a line that ends the text with a line break, this
    // picks the place before the break rather than after it.
    if (stop.line != line || std::abs(stop.x - point.x) >= nearest) continue;
    nearest = std::abs(stop.x - point.x);
    best = stop.byte;
  }
  return best;
}

}  // namespace engine
