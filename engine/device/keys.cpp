/*
 * Translates SDL's key and button codes into the few that the game knows, without keeping any
 * state. Keys are chosen by their symbol and so follow the player's layout; the position on the
 * keyboard counts only for letters of other scripts. What isn't listed becomes `Key::Other` or an
 * empty button.
 */
#include "engine/device/keys.h"

namespace engine {

Key keyOf(const SDL_Keysym& pressed) {
  // Maps other scripts to the Latin letter of the same key: Ctrl+C copies on a Greek keyboard, too.
  SDL_Keycode code = pressed.sym;
  // Keys without a character, such as arrows, are also above 127 but carry the mask bit, so they
  // keep their code. Letters and scancodes both run from A to Z without gaps: the third scancode
  // gives 'c'.
  if (code > 127 && !(code & SDLK_SCANCODE_MASK) && pressed.scancode >= SDL_SCANCODE_A &&
      pressed.scancode <= SDL_SCANCODE_Z)
    code = SDLK_a + (pressed.scancode - SDL_SCANCODE_A);
  switch (code) {
    case SDLK_ESCAPE:
    case SDLK_AC_BACK:
      return Key::Back;
    case SDLK_RETURN:
    case SDLK_KP_ENTER:
      return Key::Enter;
    case SDLK_TAB:
      return Key::Tab;
    case SDLK_SPACE:
      return Key::Space;
    case SDLK_PLUS:
    // SDL's symbol ignores Shift, so where plus is typed as Shift and equals, the key arrives as
    // equals.
    case SDLK_EQUALS:
    case SDLK_KP_PLUS:
      return Key::Plus;
    case SDLK_MINUS:
    case SDLK_KP_MINUS:
      return Key::Minus;
    case SDLK_LEFT:
      return Key::Left;
    case SDLK_RIGHT:
      return Key::Right;
    case SDLK_UP:
      return Key::Up;
    case SDLK_DOWN:
      return Key::Down;
    case SDLK_HOME:
      return Key::Home;
    case SDLK_END:
      return Key::End;
    case SDLK_PAGEUP:
      return Key::PageUp;
    case SDLK_PAGEDOWN:
      return Key::PageDown;
    case SDLK_BACKSPACE:
      return Key::Backspace;
    case SDLK_DELETE:
      return Key::Delete;
    case SDLK_LSHIFT:
    case SDLK_RSHIFT:
      return Key::Shift;
    case SDLK_LCTRL:
    case SDLK_RCTRL:
      return Key::Control;
    case SDLK_LALT:
    case SDLK_RALT:
      return Key::Alt;
    case SDLK_RIGHTBRACKET:
      return Key::RightBracket;
    case SDLK_a:
      return Key::A;
    case SDLK_c:
      return Key::C;
    case SDLK_v:
      return Key::V;
    case SDLK_x:
      return Key::X;
    case SDLK_z:
      return Key::Z;
    default:
      return Key::Other;
  }
}

// SDL counts left, middle, right from 1, but the game has right before middle, so subtracting 1
// would swap the two.
std::optional<int> buttonOf(uint8_t button) {
  return button == SDL_BUTTON_LEFT     ? std::optional(0)
         : button == SDL_BUTTON_RIGHT  ? std::optional(1)
         : button == SDL_BUTTON_MIDDLE ? std::optional(2)
                                       : std::nullopt;
}

bool asksForFullScreen(const SDL_KeyboardEvent& key) {
  // Either Alt key will do, but not the Enter key of the number pad. `keyOf` still maps this
  // Return to Enter.
  return key.keysym.sym == SDLK_F11 || (key.keysym.sym == SDLK_RETURN && key.keysym.mod & KMOD_ALT);
}

}  // namespace engine
