#pragma once

#include "base/data/event.h"
#include "base/data/field_table.h"
#include "engine/ui/label.h"
#include "engine/ui/pointer/pointer_handlers.h"
#include "engine/ui/text/editor.h"
#include "engine/ui/widgets/listener.h"

namespace engine {

enum class Key;
struct InputEvent;

// A text field with one line or several. It paints cursor and selection itself; the text is a label below it, and
// `hint` is shown while it is empty. It reads keys only while it is the selected object.
class TextField : public Graphic, public IPressHandler, public IClickHandler, public ISelectedHandler {
 public:
  TextField();
  Ref<Label> label;
  Ref<SceneObject> hint;
  Ref<SceneObject> focus;  // shown while the field is being edited
  int limit = 0;           // in UTF-16 units; 0: none
  bool lines = false;      // Enter adds a line
  bool secret = false;     // shows dots
  bool first = false;      // calls `selectForKeyboard` when it appears
  Color selection{0.55f, 0.4f, 0.8f, 0.3f};
  Listeners changed, submitted;  // with the text
  base::Event<> edited;          // by the player

  const std::string& text() const { return editor_.text(); }
  void setText(const std::string& text);
  void selectForKeyboard();  // selects the field if there is a physical keyboard
  TextEditor& editor() { return editor_; }
  bool selected() const { return isSelected_; }

  void OnPointerPressed(PointerEvent& event) override;
  void OnPointerClicked(PointerEvent& event) override;
  void OnSelected(bool on) override;
  void OnUpdateSelected() override;
  void onEnabled() override;
  void onDisabled() override;

 protected:
  void paint(Painter& painter, const Box& box) override;
  Color plainColor() const override;  // cursor colour: same as the text

 private:
  friend struct base::Fields<TextField>;
  std::string startText() const { return editor_.text(); }
  void setStartText(const std::string& text) { editor_.setText(text); }
  void updateText();
  void keepCursorInView();
  void type(std::span<const InputEvent> events);
  void handleKey(const InputEvent& event);
  void handleShortcut(Key key);                  // with Ctrl
  void selectNextField(bool isBackwards) const;  // only one that no other screen covers
  size_t byteAt(const glm::vec2& screenPoint) const;
  size_t shownByte(size_t byte) const;  // dots are longer than what they hide
  TextEditor editor_;
  bool isSelected_ = false, isCursorShown_ = false;
  double typedAt_ = 0;     // the last key; after it the cursor does not blink for a moment
  double pressedAt_ = -1;  // the last mouse press
  size_t pressedByte_ = 0;
  bool selectsByMouse_ = false;  // the mouse is selecting from there
};

// Whether text is being edited, and where on the screen: left, bottom, right, top. The app then shows the on-screen
// keyboard.
bool wantsKeyboard();
std::optional<glm::vec4> typingArea();

}  // namespace engine

CITY_FIELDS_DERIVED_OF(engine, TextField, engine::Graphic);
