// A text that is being typed: cursor, selection and the unfinished word of an input method. Knows no keys and no
// screen.
#pragma once

#include <string>
#include <string_view>

namespace engine {

class TextEditor {
 public:
  size_t limit = 0;  // in UTF-16 units; 0: none
  bool multiline = false;

  const std::string& text() const { return text_; }
  void setText(std::string_view text);  // puts the cursor at the end and clears the selection

  // Replaces the selection; what is not allowed is left out, and what exceeds the limit is cut between characters.
  void type(std::string_view piece);

  // The unfinished word of an input method is shown, but does not belong to the text yet.
  void compose(std::string_view piece, size_t cursorUnits);
  bool composing() const { return !composed_.empty(); }
  std::string displayedText() const;
  size_t shownCursor() const;  // byte position in `displayedText`
  size_t composedBegin() const { return selectionBegin(); }
  size_t composedLength() const { return composed_.size(); }

  enum class Move { Letter, Word, End };
  enum class Selection { Drop, Extend };
  void moveLeft(Move step, Selection selection) { moveTo(positionBefore(step), selection); }
  void moveRight(Move step, Selection selection) { moveTo(positionAfter(step), selection); }
  void eraseLeft(Move step);
  void eraseRight(Move step);
  void select(size_t from, size_t to);  // byte positions; the cursor goes to `to`
  void selectAll() { select(0, text_.size()); }
  std::string selected() const { return text_.substr(selectionBegin(), selectionEnd() - selectionBegin()); }

  bool rightToLeft() const;  // as its first letter is written
  size_t cursor() const { return cursor_; }
  size_t selectionBegin() const { return std::min(cursor_, anchor_); }
  size_t selectionEnd() const { return std::max(cursor_, anchor_); }

 private:
  void moveTo(size_t to, Selection selection);
  void erase(size_t from, size_t to);
  size_t positionBefore(Move step) const;
  size_t positionAfter(Move step) const;

  std::string text_, composed_;
  size_t cursor_ = 0, anchor_ = 0;  // the selection lies between them
  size_t composedCursor_ = 0;
};

}  // namespace engine
