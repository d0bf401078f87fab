#pragma once

#include "base/data/event.h"
#include "base/data/field_table.h"
#include "engine/ui/label.h"
#include "engine/ui/pointer/roles.h"
#include "engine/ui/text/editor.h"
#include "engine/ui/widgets/listener.h"

namespace engine {

struct InputEvent;

// A line or a page to type in. It paints cursor and selection itself; the letters are a label below it, and `hint` is
// shown while there is no text. It reads keys only in its turn as the selected object.
class TextField : public Graphic, public IPressHandler, public IClickHandler, public ISelectedHandler {
 public:
  TextField();
  Ref<Label> label;
  Ref<SceneObject> hint;
  Ref<SceneObject> focus;  // shown while somebody types here
  int limit = 0;           // in UTF-16 units; 0: none
  bool lines = false;      // Enter begins a new one
  bool secret = false;     // shows dots
  bool first = false;      // invites as soon as it is there
  Color selection{0.55f, 0.4f, 0.8f, 0.3f};
  Listeners changed, submitted;  // with the text
  base::Event<> edited;          // by the player

  const std::string& text() const { return editor_.text(); }
  void setText(const std::string& text);
  void invite();  // with a keyboard at hand the player can write at once
  TextEditor& editor() { return editor_; }
  bool selected() const { return selected_; }

  void OnPointerPressed(PointerEvent& event) override;
  void OnPointerClicked(PointerEvent& event) override;
  void OnSelected(bool on) override;
  void OnUpdateSelected() override;
  void onEnabled() override;
  void onDisabled() override;

 protected:
  void paint(Painter& painter, const Box& box) override;
  Color plainColor() const override;  // of the cursor: that of the letters

 private:
  friend struct base::Fields<TextField>;
  std::string startText() const { return editor_.text(); }
  void setStartText(const std::string& text) { editor_.setText(text); }
  void show();
  void keepCursorInView();
  bool key(const InputEvent& event);  // true: the text may have changed
  void goOn(bool back) const;         // to the next field that can be reached
  size_t byteAt(const glm::vec2& screenPoint) const;
  size_t shownByte(size_t byte) const;  // dots are longer than what they hide
  TextEditor editor_;
  bool selected_ = false, cursorShown_ = false;
  double touched_ = 0;   // the cursor stands still for a moment after each key
  double pressed_ = -1;  // when the mouse last went down here, and at which byte
  size_t pressedAt_ = 0;
  bool dragged_ = false;  // it selects from there to where it is
};

// Whether somebody is typing now, and where on the screen: left, bottom, right, top. The app then shows the keyboard of
// the device.
bool wantsKeyboard();
std::optional<glm::vec4> placeOfTyping();

}  // namespace engine

CITY_FIELDS_UPON(engine, TextField, engine::Graphic);
