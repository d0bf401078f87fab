/*
 * Lets the player edit text with keyboard, mouse or finger, and paints the cursor, selection and
 * underline around a label that shows the text. Pointer handlers place the cursor and select the
 * field. While it is selected, `OnUpdateSelected` passes the input events to `type`, which sends
 * them to `editor_`, refreshes the label through `updateText` and then tells the listeners.
 * Positions in the editor are bytes of the real text, so they pass through `shownByte` before they
 * are looked up in the label, where a secret field has dots. `editedField` is shared by all fields
 * and tells the app where typing goes.
 */
#include "engine/ui/widgets/text_field.h"

#include <cmath>

#include "base/text/text.h"
#include "engine/device/facts.h"
#include "engine/device/input.h"
#include "engine/device/platform.h"
#include "engine/device/window.h"
#include "engine/draw/camera.h"
#include "engine/scene/app.h"
#include "engine/ui/canvas.h"
#include "engine/ui/label.h"
#include "engine/ui/pointer/event_system.h"
#include "engine/ui/widgets/button.h"

namespace engine {

// The field selected last. Losing the selection does not clear it, so `wantsKeyboard` must also
// ask whether it is still selected.
static Ref<TextField> editedField;
bool wantsKeyboard() { return editedField && editedField->selected(); }

// No value means that nobody is typing, while four zeros mean that somebody is, but no camera
// shows the field. Corners 0 and 2 lie opposite each other, so they are enough for the whole area.
std::optional<glm::vec4> typingArea() {
  if (!wantsKeyboard()) return std::nullopt;
  const Camera* camera = cameraOf(editedField->object());
  if (!camera) return glm::vec4(0);
  const auto corners = editedField->rect().corners();
  return glm::round(
      glm::vec4(glm::vec2(camera->worldToScreen(corners[0])), glm::vec2(camera->worldToScreen(corners[2]))));
}

static constexpr std::string_view kPasswordDot = "•";

TextField::TextField() { touchTarget = true; }

void TextField::onEnabled() {
  Graphic::onEnabled();
  // A negative limit would turn into a huge size_t, so it becomes 0, which means no limit.
  editor_.limit = static_cast<size_t>(std::max(limit, 0));
  editor_.multiline = lines;
  if (label) {
    label->rich = false;
    label->wraps = lines;
    // `keepCursorInView` and `paint` look up cursor stops, so this is switched on before
    // `updateText` first needs them.
    label->measureCursorStops(true);
  }
  updateText();
  if (first) selectForKeyboard();
}

// With a touch screen or on a phone, selecting the field would bring up the on-screen keyboard
// unasked, so there it waits for a tap.
void TextField::selectForKeyboard() {
  if (!deviceFacts().touchScreen && !platform().isPhone()) EventSystem::current().select(&object());
}

void TextField::onDisabled() {
  // Otherwise `wantsKeyboard` would stay true for a field that is no longer shown.
  if (isSelected_) EventSystem::current().select({});
  Graphic::onDisabled();
}

// Setting the same text again tells nobody, so a listener of `changed` may write the value back
// without an endless loop. `edited` is not raised here, as it stands for the player's own typing.
void TextField::setText(const std::string& text) {
  if (text == editor_.text()) return;
  editor_.setText(text);
  updateText();
  callAll(changed, text);
}

// Counts the letters before `byte` and gives each the length of a dot, 3 bytes in UTF-8. In a
// secret "aé", byte 3 is the end: two letters, so the result is 6.
size_t TextField::shownByte(size_t byte) const {
  if (!secret) return byte;
  size_t letters = 0;
  const std::string text = editor_.displayedText();
  for (size_t position = 0; position < byte && position < text.size(); ++letters) base::nextCode(text, position);
  return letters * kPasswordDot.size();
}

void TextField::updateText() {
  std::string displayedText = editor_.displayedText();
  if (secret) {
    // Dividing by the length of a dot gives back the number of letters: four letters are 12 bytes
    // of dots, and 12 / 3 = 4.
    const size_t dots = shownByte(displayedText.size()) / kPasswordDot.size();
    displayedText.clear();
    for (size_t i = 0; i < dots; ++i) displayedText += kPasswordDot;
  }
  // Uses the displayed text, which includes a word still being composed, so the hint goes away
  // before that word is finished.
  if (hint) hint->setActive(displayedText.empty());
  if (focus) focus->setActive(isSelected_);
  if (label) label->setText(displayedText);
  // Must follow `setText` on the label, as it measures the text as now placed.
  keepCursorInView();
  repaint();
}

void TextField::keepCursorInView() {
  if (!label || lines) return;
  // Moves the label under its mask to keep the cursor visible. Right-aligned lines extend to the left by themselves.
  if (label->align != TextAlign::Start && label->align != TextAlign::Left) return;
  const PlacedText& placed = label->placed();
  const float room = label->rect().size().x, begin = label->origin().x - label->rect().box().low.x;
  const float cursorX = begin + placed.cursorStopAt(shownByte(editor_.shownCursor())).x;
  const float left = placed.lines.empty() ? 0 : begin + placed.lines[0].left;
  const float right = placed.lines.empty() ? 0 : begin + placed.lines[0].right;
  glm::vec3 position = label->rect().anchored();
  const float before = position.x;
  // With room 100 and a cursor at 130, the label moves to -30. If the text then shrinks to a width
  // of 80, it fits and the label returns to 0. The clamp runs only if the text is wider than the
  // room, which also keeps its lower bound below its upper one, as std::clamp requires.
  if (cursorX + position.x > room) position.x = room - cursorX;
  if (cursorX + position.x < 0) position.x = -cursorX;
  // Leaves no free room beside text that is hidden.
  position.x = right - left <= room ? 0 : std::clamp(position.x, room - right, -left);
  if (position.x != before) label->rect().setAnchored(position);
}

// Without a label, in a secret field or for a point that cannot be mapped, the answer is the
// current cursor, so pointing there leaves the cursor where it is.
size_t TextField::byteAt(const glm::vec2& screenPoint) const {
  const auto point = label && !secret ? screenToRect(label->rect(), screenPoint) : std::nullopt;
  return point ? label->placed().byteAt(*point - label->origin()) : editor_.cursor();
}

// A mouse selects by dragging, and a word by a double click; a finger only places the cursor.
void TextField::OnPointerPressed(PointerEvent& event) {
  constexpr double kDoubleClickSeconds = 0.4;
  // A finger is handled in `OnPointerClicked`, so a touch that does not become a click neither
  // selects the field nor moves the cursor.
  if (deviceFacts().touchScreen) return;
  const double now = frameTime().realNow;
  const size_t byte = byteAt(event.position);
  // Presses at 10.0 and 10.3 seconds on the same byte are a double click. `&&` stops early in an
  // unselected field, so `pressedAt_` is stored only for presses on a field that is already
  // selected.
  const bool isDoubleClick =
      isSelected_ && now - std::exchange(pressedAt_, now) < kDoubleClickSeconds && byte == pressedByte_;
  EventSystem::current().select(&object());
  pressedByte_ = byte;
  selectsByMouse_ = !isDoubleClick;
  editor_.select(byte, byte);
  if (!isDoubleClick) return;
  const std::string& text = editor_.text();
  // Goes to the far end of the word first, then extends back over it. On a space or at the end of
  // the text the first step is left out, so the word before it is taken.
  if (byte < text.size() && text[byte] != ' ') editor_.moveRight(TextEditor::Move::Word, TextEditor::Selection::Drop);
  editor_.moveLeft(TextEditor::Move::Word, TextEditor::Selection::Extend);
}

void TextField::OnPointerClicked(PointerEvent& event) {
  if (deviceFacts().touchScreen) {
    EventSystem::current().select(&object());
    const size_t byte = byteAt(event.position);
    editor_.select(byte, byte);
  }
  // Restarts the blinking, so the cursor is visible right after the click.
  typedAt_ = frameTime().realNow;
  repaint();
  Button::anyClicked().raise();  // plays the sound of a button
}

void TextField::OnSelected(bool on) {
  isSelected_ = on;
  if (on) editedField = this;
  typedAt_ = frameTime().realNow;
  // Types the unfinished word as ordinary text, so that leaving the field does not lose it.
  if (!on && editor_.composing())
    editor_.type(editor_.displayedText().substr(editor_.composedBegin(), editor_.composedLength()));
  updateText();
}

// Parents come before their children and children keep their order, which gives the order for Tab.
// An inactive object hides everything below it.
static void gatherFields(SceneObject& object, std::vector<SceneObject*>& found) {
  if (!object.active()) return;
  if (object.get<TextField>()) found.push_back(&object);
  for (SceneObject* child : object.children()) gatherFields(*child, found);
}

void TextField::selectNextField(bool isBackwards) const {
  SceneObject* top = &object();
  while (top->parent()) top = top->parent();
  std::vector<SceneObject*> fields;
  gatherFields(*top, fields);
  // A field stays only if it is the first hit at its own centre. The current field stays
  // regardless, as its index is the starting point below.
  std::erase_if(fields, [&](SceneObject* field) {  // removes fields covered by another screen
    const Camera* camera = cameraOf(*field);
    std::vector<Hit> hits;
    const auto corners = field->getOrAdd<Rect>().corners();
    if (camera) EventSystem::current().findHits(camera->worldToScreen((corners[0] + corners[2]) * 0.5f), hits);
    return field != &object() && (hits.empty() || hits[0].object != field);
  });
  const auto ownIndex = std::ranges::find(fields, &object()) - fields.begin();
  const auto count = static_cast<std::ptrdiff_t>(fields.size());
  // Adding `count - 1` steps back without going negative. With three fields, going back from index
  // 0 gives 2, and going on from 2 gives 0. A single field selects itself.
  EventSystem::current().select(fields[static_cast<size_t>((ownIndex + (isBackwards ? count - 1 : 1)) % count)]);
}

void TextField::handleKey(const InputEvent& event) {
  using Move = TextEditor::Move;
  const auto selection = event.shift ? TextEditor::Selection::Extend : TextEditor::Selection::Drop;
  const Move step = event.control || event.alt ? Move::Word : Move::Letter;
  switch (event.key) {
    case Key::Tab:
      return selectNextField(event.shift);
    case Key::Back:  // if there is text, the first press only ends typing, and the second closes the screen
      if (editor_.text().empty()) return;
      input().markHandled(Key::Back);
      return EventSystem::current().select({});
    case Key::Left:
    case Key::Right:  // moves the way the arrow points, whatever the text direction
      // `moveLeft` goes towards the start of the text, as Home shows. In right-to-left text the
      // Left key gives `true != true`, so it calls `moveRight`.
      if ((event.key == Key::Left) != editor_.rightToLeft()) return editor_.moveLeft(step, selection);
      return editor_.moveRight(step, selection);
    case Key::Home:
      return editor_.moveLeft(Move::End, selection);
    case Key::End:
      return editor_.moveRight(Move::End, selection);
    case Key::Backspace:
      return editor_.eraseLeft(step);
    case Key::Delete:
      return editor_.eraseRight(step);
    case Key::Enter:
      // A listener of `submitted` may destroy this field, so nothing here may touch it after the
      // call.
      return lines ? editor_.type("\n") : callAll(submitted, editor_.text());
    default:
      if (event.control) handleShortcut(event.key);
  }
}

void TextField::handleShortcut(Key key) {
  switch (key) {
    case Key::A:
      return editor_.selectAll();
    case Key::C:
    case Key::X:
      // Hidden text must not be copied to the clipboard.
      if (secret || editor_.selected().empty()) return;
      setClipboardText(editor_.selected());
      // Typing nothing over the selection removes it.
      if (key == Key::X) editor_.type("");
      return;
    case Key::V:
      return editor_.type(clipboardText());
    default:
      return;
  }
}

void TextField::OnUpdateSelected() { type(input().typing()); }

void TextField::type(std::span<const InputEvent> events) {
  const std::string textBefore = editor_.text();
  // Listeners and keys handled below can destroy this field; `self` then turns empty, and no
  // member may be used any more.
  const Ref<TextField> self(this);
  // Once the button is up this stays false until the next press. Without a drag `to` equals the
  // cursor, so the block below is skipped.
  selectsByMouse_ = selectsByMouse_ && input().mouse().down[0];
  if (const size_t to = selectsByMouse_ ? byteAt(input().mouse().position) : editor_.cursor(); to != editor_.cursor()) {
    editor_.select(pressedByte_, to);
    updateText();
  }
  for (size_t i = 0; i < events.size(); ++i) {
    const InputEvent& event = events[i];
    if (event.kind == InputEvent::Kind::Text)
      editor_.type(event.text);
    else if (event.kind == InputEvent::Kind::Compose)
      editor_.compose(event.text, static_cast<size_t>(std::max(event.number, 0)));
    else if (event.kind == InputEvent::Kind::KeyDown && !editor_.composing())
      handleKey(event);
    if (!self) return;  // handling Enter may have closed the dialog
    if (isSelected_) continue;
    // The rest of this batch belongs to the new field. With "a", Tab and "b" in one frame, "a"
    // stays here and "b" goes there. The `break` then still lets this field report its own change.
    if (wantsKeyboard()) editedField->type(events.subspan(i + 1));  // Tab has selected another field
    if (!self) return;
    break;
  }
  if (!events.empty()) {
    typedAt_ = frameTime().realNow;
    updateText();
  }
  // Visible for the first half of each second since the last key: after 2.3 seconds yes, after 2.7
  // no. It repaints only if this differs from what `paint` last drew.
  const bool isCursorVisible = std::fmod(frameTime().realNow - typedAt_, 1.0) < 0.5;
  if (isCursorVisible != isCursorShown_) repaint();
  // Compares the whole text, so moving the cursor, or typing a letter and erasing it in the same
  // batch, tells nobody.
  if (editor_.text() == textBefore) return;
  edited.raise();
  if (self) callAll(changed, editor_.text());
}

Color TextField::plainColor() const { return label ? label->color() : Color(0, 0, 0, 1); }

void TextField::paint(Painter& painter, const Box& box) {
  // Stored before the early return, so that `type` can compare it even when nothing is drawn.
  isCursorShown_ = isSelected_ && std::fmod(frameTime().realNow - typedAt_, 1.0) < 0.5;
  if (!isSelected_ || !label) return;
  const PlacedText& placed = label->placed();
  // Cursor stops are measured from the label's text origin, but the painter draws in this field's
  // space. This also follows the label when `keepCursorInView` moves it.
  const glm::vec3 shift = transform().toLocal(label->transform().toWorld(glm::vec3(label->origin(), 0)));
  // The ends may come in either order, hence min and max. Cutting at the field's box keeps bars
  // off the parts of a long line that are scrolled out.
  const auto bar = [&](float from, float to, const PlacedText::Line& line, const Color& color) {
    Box area{glm::vec2(shift) + glm::vec2(std::min(from, to), line.bottom),
             glm::vec2(shift) + glm::vec2(std::max(from, to), line.top)};
    area.low.x = std::max(area.low.x, box.low.x);
    area.high.x = std::min(area.high.x, box.high.x);
    painter.box(area, 2, color);
  };
  if (placed.lines.empty()) return;
  const auto from = placed.cursorStopAt(shownByte(editor_.selectionBegin())),
             to = placed.cursorStopAt(shownByte(editor_.selectionEnd()));
  for (uint32_t i = from.line; i <= to.line && from.byte != to.byte; ++i) {
    const PlacedText::Line& line = placed.lines[i];
    bar(i == from.line ? from.x : line.left, i == to.line ? to.x : line.right, line, selection);
  }
  const auto cursor = placed.cursorStopAt(shownByte(editor_.shownCursor()));
  if (isCursorShown_) bar(cursor.x - 1.5f, cursor.x + 1.5f, placed.lines[cursor.line], color());
  if (editor_.composing()) {  // underlines the unfinished word
    const auto begin = placed.cursorStopAt(shownByte(editor_.composedBegin()));
    const auto end = placed.cursorStopAt(shownByte(editor_.composedBegin() + editor_.composedLength()));
    // A copy of the line, so that lowering its top to 3 units above the bottom leaves the label's
    // own line alone.
    PlacedText::Line underline = placed.lines[begin.line];
    underline.top = underline.bottom + 3;
    bar(begin.x, end.x, underline, color());
  }
}

}  // namespace engine

// "text" goes straight to the editor without calling `changed`; `onEnabled` then shows it.
CITY_TABLE_OF(engine, TextField, field<&T::label>("label"), field<&T::hint>("hint"), field<&T::focus>("focus"),
              field<&T::limit>("limit"), field<&T::lines>("lines"), field<&T::secret>("secret"),
              field<&T::first>("first"), field<&T::selection>("selection"), field<&T::changed>("changed"),
              field<&T::submitted>("submitted"), prop<&T::startText, &T::setStartText>("text"));
