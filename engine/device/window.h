// The window with its OpenGL ES 3.0 surface, or without a display a surface that nobody sees. It posts touches, mouse
// and keys to the input, and tells of pause, resume and the wish to quit.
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
    glm::ivec2 size{0};  // 0: as the player left it, else in the shape of a phone. Never larger than his screen
    bool offscreen = false;
  };
  struct Notices {
    std::function<void(bool paused)> pause;  // runs to its end before the system goes on
    std::function<void()> quit;
  };

  Window(const Options& options, Notices notices);  // throws BadOperation when there is no way to draw
  ~Window();
  Window(const Window&) = delete;

  void poll();                // once a frame
  void wait(double seconds);  // while paused
  glm::ivec2 surfaceSize() const;
  void show();  // what was drawn to the surface
  void waitForDisplay(bool on);
  void setIcon(glm::ivec2 size, std::span<uint8_t> rgba);  // for task bars; rows from the top

  // Somebody types into this part of the picture (left, bottom, right, top): the keyboard on the screen leaves it free,
  // and lists of an input method open beside it. None: nobody types.
  void typeAt(const std::optional<glm::vec4>& place);

 private:
  struct Inner;
  std::unique_ptr<Inner> inner_;
};

// The player leaves by a button of the game: a phone goes to its home screen, on a desktop the game ends as by the
// window's cross.
void leaveGame();

// Before the window closes. Whoever has a question first sets `stays`, and calls `leaveGame` when he is answered.
base::Event<bool&>& leaveAsked();

// As large as there is room for, in the same shape.
glm::ivec2 fitting(glm::ivec2 size, glm::ivec2 room);

// Of a window that nobody has sized yet: on a fine screen it has more pixels, or it would be tiny.
glm::ivec2 usualSize(glm::ivec2 room);

// For trouble that keeps the game from showing anything itself. Without a display nobody sees it.
void showTrouble(const std::string& title, const std::string& text);

std::string clipboardText();
void setClipboardText(const std::string& text);

}  // namespace engine
