// Keeps a desktop window as large as the player wants it, and all of it within reach: screens may be removed, added or
// resized while the game runs.
#pragma once

#include <cstdint>
#include <glm/vec2.hpp>
#include <vector>

struct SDL_Window;

namespace engine {

// The largest size within `room`, up to `size`, with the same shape.
glm::ivec2 fitInto(glm::ivec2 size, glm::ivec2 room);
// More pixels on a high-resolution screen, or the window would be tiny.
glm::ivec2 defaultWindowSize(glm::ivec2 room);

class WindowPlacement {
 public:
  static constexpr glm::ivec2 kDefaultSize{540, 960}, kMinSize{240, 320};  // the interface fits into the second

  // With a size of 0, the window is as large as the player left it; the first time, it is shaped like a phone.
  explicit WindowPlacement(glm::ivec2 size);
  glm::ivec2 firstSize() const { return reducedSize_; }
  glm::ivec2 firstCorner() const;
  bool beginsMaximized() const { return isMaximizedBelow_; }
  void follow(SDL_Window* window);  // once it is open
  void toggleFullScreen();

  // Not every system reports that a screen was removed or resized; some only move the window to the next one. Call this
  // in each frame, and `keepInSight` when it returns true.
  bool takeRoomChange();
  // Moves the whole window within reach, and restores its size once there is space again.
  void keepInSight();
  void saveSize();

 private:
  // The space on a screen for a window with its title bar, without task bars.
  struct Room {
    glm::ivec2 corner{0}, size{0};
    friend bool operator==(const Room&, const Room&) = default;

    static Room on(int display);
    static std::vector<Room> onEach();
    glm::ivec2 within() const;
    // Where to put the title bar's corner to centre the window.
    glm::ivec2 cornerOf(glm::ivec2 window) const { return corner + (within() - window) / 2; }
  };

  bool fillsScreen() const;
  bool isMaximized() const;
  int display() const;
  glm::ivec2 size() const;
  glm::ivec2 corner() const;
  glm::ivec2 wantedSize();

  SDL_Window* window_ = nullptr;
  glm::ivec2 chosenSize_{0};       // by the player
  glm::ivec2 reducedSize_{0};      // to fit the screen, until the player resizes the window
  bool isMaximizedBelow_ = false;  // what it returns to from full screen
  std::vector<Room> rooms_;
  glm::ivec2 lastCorner_{0};
  int lastDisplay_ = 0;
  uint64_t roomCheckedAt_ = 0;
};

}  // namespace engine
