/*
 * Drives a text editor by its methods alone, with no window, font or keyboard. A case sets a text,
 * performs some edits and compares the result, usually as a string with the cursor and the
 * selection drawn into it. Letters are taken as a reader sees them, so an accent or a joined emoji
 * moves and goes as one piece. Text that an input method is still composing is shown but stays out
 * of the real text until it is typed.
 */
#include "engine/ui/text/editor.h"

#include <gtest/gtest.h>

#include <functional>

namespace engine {
namespace {

using Move = TextEditor::Move;
using Selection = TextEditor::Selection;

// The text with the cursor as | and the selection in brackets.
std::string textWithCursor(const TextEditor& editor) {
  std::string out = editor.displayedText();
  if (editor.composing()) return out.insert(editor.shownCursor(), "|");
  if (editor.selectionBegin() == editor.selectionEnd()) return out.insert(editor.cursor(), "|");
  // The later bracket goes in first, because inserting the earlier one would shift the offset of
  // the end.
  out.insert(editor.selectionEnd(), "]");
  return out.insert(editor.selectionBegin(), "[");
}

TEST(TextEditor, EditsByWholeLettersAndWords) {
  struct Case {
    const char* text;
    std::function<void(TextEditor&)> act;
    const char* expected;
  };
  const Case cases[] = {
      {"ab", [](TextEditor& e) { e.moveLeft(Move::Letter, Selection::Drop), e.type("x"); }, "ax|b"},
      {"ae\u0301", [](TextEditor& e) { e.eraseLeft(Move::Letter); }, "a|"},  // a letter is deleted with its accent
      {"a👨‍👩‍👧", [](TextEditor& e) { e.moveLeft(Move::Letter, Selection::Drop); }, "a|👨‍👩‍👧"},
      {"one two", [](TextEditor& e) { e.moveLeft(Move::Word, Selection::Extend); }, "one [two]"},
      {"one two ", [](TextEditor& e) { e.eraseLeft(Move::Word); }, "one |"},
      {"one two",
       [](TextEditor& e) {
         // From the start, one word to the right stops behind "one", so the extended step takes
         // the space before "two" with it.
         e.moveLeft(Move::End, Selection::Drop), e.moveRight(Move::Word, Selection::Drop),
             e.moveRight(Move::Word, Selection::Extend);
       },
       "one[ two]"},
      {"one", [](TextEditor& e) { e.selectAll(), e.type("two"); }, "two|"},
      {"a", [](TextEditor& e) { e.type("b\r\nc\td\x01"); }, "ab c d|"},
      {"", [](TextEditor& e) { e.eraseLeft(Move::Letter), e.eraseRight(Move::Word); }, "|"},
  };
  for (const Case& c : cases) {
    TextEditor editor;
    editor.setText(c.text);
    c.act(editor);
    EXPECT_EQ(textWithCursor(editor), c.expected);
  }
}

TEST(TextEditor, PastingStopsAtTheLimitWithoutSplittingALetter) {
  TextEditor editor;
  editor.limit = 4;
  editor.type("ab🏠🏠");
  // A house takes two UTF-16 units, so "ab" and one house fill the limit of 4.
  EXPECT_EQ(editor.text(), "ab🏠");
  editor.selectAll();
  editor.type("abce\u0301");
  // The accented e needs two units and one is left after "abc", so the letter is dropped whole
  // instead of losing its accent.
  EXPECT_EQ(editor.text(), "abc");
}

TEST(TextEditor, AnUnfinishedWordIsShownButNotYetTyped) {
  TextEditor editor;
  editor.setText("ab");
  editor.moveLeft(Move::Letter, Selection::Drop);
  // The 1 is not a count of bytes: に takes three of them in UTF-8, and the cursor still lands
  // right behind it.
  editor.compose("にほ", 1);
  EXPECT_EQ(textWithCursor(editor), "aに|ほb");
  EXPECT_EQ(editor.text(), "ab");
  editor.type("日本");
  EXPECT_EQ(textWithCursor(editor), "a日本|b");
  editor.selectAll();
  editor.compose("", 0);
  EXPECT_EQ(editor.text(), "a日本b") << "input methods also send nothing, which must not delete the selection";
  editor.compose("に", 1);
  EXPECT_EQ(textWithCursor(editor), "に|") << "it replaces the selection";
  editor.setText("");
  EXPECT_EQ(textWithCursor(editor), "|") << "the message has been sent";
}

TEST(TextEditor, KnowsWhichWayItsWordsRun) {
  TextEditor editor;
  // The first letter with a direction decides. Digits and dots have none, so "12 مدينة" runs from
  // the right.
  for (const auto& [text, isRightToLeft] :
       {std::pair{"Ann", false}, {"12 مدينة", true}, {"...", false}, {"שלום Ann", true}}) {
    editor.setText(text);
    EXPECT_EQ(editor.rightToLeft(), isRightToLeft) << text;
  }
}

}  // namespace
}  // namespace engine
