/*
 * Edits a UTF-8 string through a cursor and an anchor, both byte positions, with the selection
 * between them. Moving and erasing get their targets from `positionBefore` and `positionAfter`,
 * which ask ICU for the bounds of letters and words. Typed text is cleaned, cut to the limit and
 * inserted where the selection was. An unfinished word is kept apart in `composed_` and only
 * merged into the copy that `displayedText` returns, so the text itself stays unchanged until
 * `type` is called.
 */
#include "engine/ui/text/editor.h"

#include <unicode/ubrk.h>
#include <unicode/uchar.h>
#include <unicode/utext.h>

#include <algorithm>
#include <memory>

#include "base/text/text.h"

namespace engine {

namespace {

// The next place after (or before) `position` where a letter with its marks, or a word, ends.
size_t findBoundary(std::string_view text, size_t position, TextEditor::Move step, bool isBackwards) {
  const bool movesByWord = step == TextEditor::Move::Word;
  struct Close {
    void operator()(UBreakIterator* breaks) const { ubrk_close(breaks); }
  };
  // Opening a break iterator is costly, so each thread keeps one for letters and one for words and
  // only gives it new text.
  static thread_local std::unique_ptr<UBreakIterator, Close> kinds[2];
  UErrorCode error = U_ZERO_ERROR;
  auto& breaks = kinds[movesByWord];
  if (!breaks) breaks.reset(ubrk_open(movesByWord ? UBRK_WORD : UBRK_CHARACTER, "", nullptr, 0, &error));
  UText source = UTEXT_INITIALIZER;
  // Over a UTF-8 UText, ICU counts positions in bytes, so they can index `text` directly.
  utext_openUTF8(&source, text.data(), static_cast<int64_t>(text.size()), &error);
  ubrk_setUText(breaks.get(), &source, &error);
  const size_t end = isBackwards ? 0 : text.size();
  size_t found = end;
  for (int32_t last = static_cast<int32_t>(position); U_SUCCESS(error);) {
    const int32_t next = isBackwards ? ubrk_preceding(breaks.get(), last) : ubrk_following(breaks.get(), last);
    found = next == UBRK_DONE ? end : static_cast<size_t>(next);
    // The smaller of the two positions is where the piece just crossed begins. If that is a space,
    // the search goes on: in "hello world", a word step forward from 5 crosses the space to 6 and
    // stops at 11. `UBRK_DONE` is negative, so it must be tested before indexing.
    if (next == UBRK_DONE || !movesByWord || text[static_cast<size_t>(std::min(next, last))] != ' ') break;
    last = next;
  }
  utext_close(&source);
  return found;
}
size_t boundaryBefore(std::string_view text, size_t position, TextEditor::Move step) {
  return findBoundary(text, position, step, true);
}
size_t boundaryAfter(std::string_view text, size_t position, TextEditor::Move step) {
  return findBoundary(text, position, step, false);
}

enum class LineBreaks : uint8_t { Keep, AsSpaces };

std::string withoutControlCharacters(std::string_view piece, LineBreaks lineBreaks) {
  const bool isMultiline = lineBreaks == LineBreaks::Keep;
  std::string out;
  for (size_t i = 0; i < piece.size();) {
    const size_t start = i;
    const char32_t code = base::nextCode(piece, i);
    const bool isLineBreak = code == '\n' && isMultiline;
    if (code == '\t' || (code == '\n' && !isMultiline)) out += ' ';
    // A tab has already added its space above and is dropped here like other control characters.
    // Thus "\r\n" leaves one line break, or one space in a single line.
    if ((code < ' ' && !isLineBreak) || code == 0x7F) continue;
    out += piece.substr(start, i - start);
  }
  return out;
}

}  // namespace

void TextEditor::setText(std::string_view text) {
  text_ = text;
  composed_.clear();
  cursor_ = anchor_ = text_.size();
}

void TextEditor::type(std::string_view piece) {
  composed_.clear();
  // Erasing comes first, so the replaced letters no longer count towards the limit and the cursor
  // stands where the new text goes.
  erase(selectionBegin(), selectionEnd());
  std::string addedText = withoutControlCharacters(piece, multiline ? LineBreaks::Keep : LineBreaks::AsSpaces);
  if (limit) {
    const size_t used = base::utf16Length(text_);
    std::string_view fits = base::shortened(addedText, limit > used ? limit - used : 0);
    // Never half a flag or a letter without its mark.
    const size_t last = boundaryBefore(addedText, fits.size(), Move::Letter);
    // If the last letter does not end exactly at the cut, it was split and is dropped whole. A
    // flag takes 8 bytes; if only its first 4 fit, `last` is 0 but the letter ends at 8, so
    // nothing is added.
    if (boundaryAfter(addedText, last, Move::Letter) != fits.size()) fits = fits.substr(0, last);
    addedText = fits;
  }
  text_.insert(cursor_, addedText);
  cursor_ = anchor_ = cursor_ + addedText.size();
}

void TextEditor::compose(std::string_view piece, size_t cursorUnits) {
  // An empty piece only ends the composition and must not delete what is selected.
  if (!piece.empty()) erase(selectionBegin(), selectionEnd());
  composed_ = withoutControlCharacters(piece, LineBreaks::AsSpaces);
  composedCursor_ = base::byteAt(composed_, std::min(cursorUnits, base::utf16Length(composed_)));
}

std::string TextEditor::displayedText() const {
  std::string out = text_;
  return out.insert(selectionBegin(), composed_);
}

size_t TextEditor::shownCursor() const { return composing() ? selectionBegin() + composedCursor_ : cursor_; }

bool TextEditor::rightToLeft() const {
  for (size_t i = 0; i < text_.size();) {
    // Digits and punctuation have no strong direction, so the search passes over them to the first
    // real letter. A text without one counts as left to right.
    const UCharDirection direction = u_charDirection(static_cast<UChar32>(base::nextCode(text_, i)));
    if (direction == U_RIGHT_TO_LEFT || direction == U_RIGHT_TO_LEFT_ARABIC) return true;
    if (direction == U_LEFT_TO_RIGHT) return false;
  }
  return false;
}

void TextEditor::moveTo(size_t to, Selection selection) {
  cursor_ = to;
  if (selection == Selection::Drop) anchor_ = to;
}

void TextEditor::select(size_t from, size_t to) {
  anchor_ = std::min(from, text_.size());
  cursor_ = std::min(to, text_.size());
}

void TextEditor::erase(size_t from, size_t to) {
  text_.erase(from, to - from);
  cursor_ = anchor_ = from;
}

void TextEditor::eraseLeft(Move step) {
  // Without a selection, the anchor moves to the target, so one call to `erase` serves both cases.
  // At the edge of the text nothing is between them and nothing is erased.
  if (selectionBegin() == selectionEnd()) anchor_ = positionBefore(step);
  erase(selectionBegin(), selectionEnd());
}

void TextEditor::eraseRight(Move step) {
  if (selectionBegin() == selectionEnd()) anchor_ = positionAfter(step);
  erase(selectionBegin(), selectionEnd());
}

size_t TextEditor::positionBefore(Move step) const {
  if (!cursor_) return 0;
  if (step != Move::End) return boundaryBefore(text_, cursor_, step);
  // Starts before the cursor, because a break at the cursor ends this line rather than the one
  // above. In "ab\ncd", 5 goes to 3, and 3 stays. The test for 0 above keeps the subtraction from
  // wrapping.
  const size_t line = text_.rfind('\n', cursor_ - 1);
  return line == std::string::npos ? 0 : line + 1;
}

size_t TextEditor::positionAfter(Move step) const {
  if (cursor_ >= text_.size()) return text_.size();
  if (step != Move::End) return boundaryAfter(text_, cursor_, step);
  // `find` returns `npos` on the last line, which is larger than any size, so the minimum is the
  // end of the text.
  return std::min(text_.find('\n', cursor_), text_.size());
}

}  // namespace engine
