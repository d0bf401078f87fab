// The window with its OpenGL ES 3.0 surface, or a hidden surface if there is no display. It posts touches, mouse and
// keys to the input, and reports pause, resume and the wish to quit.
#pragma once

#include <functional>
#include <glm/vec2.hpp>
#include <glm/vec4.hpp>
#include <memory>
#include <optional>
#include <span>
#include <string>

#include "base/data/event.h"

namespace engine {

class Window {
 public:
  struct Options {
    std::string title;
    glm::ivec2 size{0};  // 0: as the player left it, else shaped like a phone. Never larger than the screen
    bool offscreen = false;
  };
  struct Handlers {
    std::function<void(bool paused)> pause;  // must finish before it returns: the system may freeze the program
    std::function<void()> quit;
  };

  Window(const Options& options, Handlers handlers);  // throws BadOperation if drawing is not possible
  ~Window();
  Window(const Window&) = delete;

  void poll();                // once a frame
  void wait(double seconds);  // while paused
  glm::ivec2 surfaceSize() const;
  // Shows what was drawn to the surface. False after a reset of the graphics chip: the new context is still empty.
  bool show();
  void setVsync(bool on);
  void setIcon(glm::ivec2 size, std::span<uint8_t> rgba);  // for task bars; rows from the top

  // The player types into this part of the picture (left, bottom, right, top): the on-screen keyboard does not cover
  // it, and input method lists open beside it. Empty: no text field is active.
  void setTypingArea(const std::optional<glm::vec4>& area);

 private:
  struct Inner;
  std::unique_ptr<Inner> inner_;
};

// The player leaves by a button of the game: a phone shows its home screen, on a desktop the game ends as if the window
// had been closed.
void leaveGame();

// Raised before the window closes. To ask the player first, set `stays`, and call `leaveGame` after the answer.
base::Event<bool&>& closeRequested();

// Shows an error when the game cannot show anything itself. Does nothing without a display.
void showErrorBox(const std::string& title, const std::string& text);

std::string clipboardText();
void setClipboardText(const std::string& text);

}  // namespace engine
