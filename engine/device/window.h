// The one place that speaks to SDL: a window with an OpenGL ES 3.0 surface, or without a display a surface that nobody
// sees. It posts touches, mouse and keys to the input, and tells of pause, resume and the wish to quit.
#pragma once

#include <functional>
#include <glm/vec2.hpp>
#include <memory>
#include <string>

namespace engine {

class Window {
 public:
  struct Options {
    std::string title;
    glm::ivec2 size{540, 960};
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

  void startTyping();  // the on-screen keyboard, where there is one
  void stopTyping();

 private:
  struct Inner;
  std::unique_ptr<Inner> inner_;
};

void sendToBackground();  // as the home button does

// For trouble that keeps the game from showing anything itself. Without a display nobody sees it.
void showTrouble(const std::string& title, const std::string& text);

std::string clipboardText();
void setClipboardText(const std::string& text);
// In the system's browser. Only http, https and market addresses; anything else answers false.
bool openAddress(const std::string& address);

}  // namespace engine
