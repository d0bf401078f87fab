#include "engine/device/window_placement.h"

#include <SDL.h>

#include <algorithm>
#include <cstdio>
#include <string>
#include <string_view>
#include <utility>

#include "engine/device/preferences.h"

namespace engine {

static constexpr std::string_view kSizeKey = "window", kMaximizedKey = "window maximized";
static constexpr int kTitleBarPixels = 48, kTaskBarPixels = 48;

glm::ivec2 fitInto(glm::ivec2 size, glm::ivec2 room) {
  const float share = std::min({1.0f, static_cast<float>(room.x) / static_cast<float>(size.x),
                                static_cast<float>(room.y) / static_cast<float>(size.y)});
  return share < 1 ? glm::ivec2(glm::vec2(size) * share) : size;
}

glm::ivec2 defaultWindowSize(glm::ivec2 room) {
  constexpr glm::ivec2 shape = WindowPlacement::kDefaultSize;
  const int height = std::max(shape.y, room.y * 2 / 3);
  return fitInto({height * shape.x / shape.y, height}, room);
}

WindowPlacement::Room WindowPlacement::Room::on(int display) {
  SDL_Rect usable;
  if (SDL_GetDisplayUsableBounds(display, &usable) != 0) return {{0, 0}, kDefaultSize + glm::ivec2(0, kTitleBarPixels)};
  // Wayland does not say how much space its bars take.
  const int hidden = std::string_view(SDL_GetCurrentVideoDriver()) == "wayland" ? kTaskBarPixels : 0;
  return {{usable.x, usable.y}, {usable.w, usable.h - hidden}};
}

std::vector<WindowPlacement::Room> WindowPlacement::Room::onEach() {
  std::vector<Room> rooms;
  for (int display = 0; display < SDL_GetNumVideoDisplays(); ++display) rooms.push_back(on(display));
  return rooms;
}

glm::ivec2 WindowPlacement::Room::within() const { return {size.x, std::max(1, size.y - kTitleBarPixels)}; }

// The window's size when the player last left; 0 if unknown.
static glm::ivec2 savedWindowSize() {
  constexpr glm::ivec2 least = WindowPlacement::kMinSize;
  glm::ivec2 size{0};
  const std::string savedText = preferences().getText(kSizeKey).value_or("");
  const bool isComplete = std::sscanf(savedText.c_str(), "%dx%d", &size.x, &size.y) == 2;
  return isComplete && size.x >= least.x && size.y >= least.y ? size : glm::ivec2(0);
}

WindowPlacement::WindowPlacement(glm::ivec2 size) : chosenSize_(size), rooms_(Room::onEach()) {
  const glm::ivec2 room = Room::on(0).within();
  if (chosenSize_.x <= 0) {
    chosenSize_ = savedWindowSize();
    isMaximizedBelow_ = preferences().getInt(kMaximizedKey) == 1;
  }
  if (chosenSize_.x <= 0) chosenSize_ = defaultWindowSize(room);
  reducedSize_ = fitInto(chosenSize_, room);
}

glm::ivec2 WindowPlacement::firstCorner() const { return Room::on(0).cornerOf(reducedSize_); }

void WindowPlacement::follow(SDL_Window* window) {
  window_ = window;
  SDL_SetWindowMinimumSize(window, kMinSize.x, kMinSize.y);
}

int WindowPlacement::display() const { return std::max(0, SDL_GetWindowDisplayIndex(window_)); }

glm::ivec2 WindowPlacement::size() const {
  glm::ivec2 size;
  SDL_GetWindowSize(window_, &size.x, &size.y);
  return size;
}

glm::ivec2 WindowPlacement::corner() const {
  glm::ivec2 corner;
  SDL_GetWindowPosition(window_, &corner.x, &corner.y);
  return corner;
}

bool WindowPlacement::fillsScreen() const {
  return SDL_GetWindowFlags(window_) & (SDL_WINDOW_MAXIMIZED | SDL_WINDOW_FULLSCREEN | SDL_WINDOW_MINIMIZED);
}

bool WindowPlacement::isMaximized() const {
  const uint32_t flags = SDL_GetWindowFlags(window_);
  if (flags & SDL_WINDOW_FULLSCREEN) return isMaximizedBelow_;
  if (flags & SDL_WINDOW_MAXIMIZED) return true;
  // The flag gets lost when a maximized window is minimized.
  const Room room = Room::on(display());
  return size().x >= room.size.x && size().y > room.within().y;
}

void WindowPlacement::toggleFullScreen() {
  const bool isFullScreen = SDL_GetWindowFlags(window_) & SDL_WINDOW_FULLSCREEN;
  isMaximizedBelow_ = isMaximized();
  SDL_SetWindowFullscreen(window_, isFullScreen ? 0 : SDL_WINDOW_FULLSCREEN_DESKTOP);
  if (isFullScreen && isMaximizedBelow_) SDL_MaximizeWindow(window_);
}

// The player's chosen size, reduced to the space available now.
glm::ivec2 WindowPlacement::wantedSize() {
  if (size() != reducedSize_ && !fillsScreen()) {
    chosenSize_ = size();
    reducedSize_ = {};
  }
  return fitInto(chosenSize_, Room::on(display()).within());
}

void WindowPlacement::keepInSight() {
  if (fillsScreen()) return;
  const Room available = Room::on(display());
  const glm::ivec2 begin = corner(), end = begin + size(), edge = available.corner + available.size;
  const glm::ivec2 wanted = wantedSize();
  if (wanted == size() && begin.x >= available.corner.x && begin.y >= available.corner.y && end.x <= edge.x &&
      end.y <= edge.y)
    return;
  if (wanted != size()) SDL_SetWindowSize(window_, wanted.x, wanted.y);
  if (wanted != chosenSize_) reducedSize_ = wanted;
  int title = 0;  // positions below are those of the content, without the title bar
  SDL_GetWindowBordersSize(window_, &title, nullptr, nullptr, nullptr);
  const glm::ivec2 position = available.cornerOf(wanted) + glm::ivec2(0, title);
  SDL_SetWindowPosition(window_, position.x, position.y);
}

bool WindowPlacement::takeRoomChange() {
  constexpr uint64_t kBetweenChecksMilliseconds = 1000;
  if (SDL_GetTicks64() - roomCheckedAt_ < kBetweenChecksMilliseconds) return false;
  roomCheckedAt_ = SDL_GetTicks64();
  const glm::ivec2 now = corner();
  if (std::exchange(lastCorner_, now) != now) return false;  // the window may still be moving
  const bool haveRoomsChanged = std::exchange(rooms_, Room::onEach()) != rooms_;
  const bool isElsewhere = std::exchange(lastDisplay_, display()) != display();
  return haveRoomsChanged || (isElsewhere && wantedSize() != size());
}

void WindowPlacement::saveSize() {
  preferences().set(kMaximizedKey, int32_t{isMaximized()});
  if (fillsScreen()) return;
  const glm::ivec2 now = size();
  if (now == reducedSize_ || fitInto(now, Room::on(display()).within()) != now)
    return;  // too large: it has just left full screen
  if (now == savedWindowSize()) return;
  preferences().set(kSizeKey, std::to_string(now.x) + "x" + std::to_string(now.y));
  reducedSize_ = {};
}

}  // namespace engine
