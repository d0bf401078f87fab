#include "engine/device/window.h"

#include <SDL.h>

#include <algorithm>
#include <csignal>
#include <cstdlib>
#include <string_view>
#include <unordered_map>

#include "base/error/error.h"
#include "engine/device/facts.h"
#include "engine/device/input.h"
#include "engine/device/keys.h"
#include "engine/device/picture_requests.h"
#include "engine/device/platform.h"
#include "engine/device/screen.h"
#include "engine/device/window_placement.h"

namespace engine {

static Orientation orientationOf(SDL_DisplayOrientation reported) {
  switch (reported) {
    case SDL_ORIENTATION_LANDSCAPE:
      return Orientation::LandscapeLeft;
    case SDL_ORIENTATION_LANDSCAPE_FLIPPED:
      return Orientation::LandscapeRight;
    case SDL_ORIENTATION_PORTRAIT:
      return Orientation::Portrait;
    case SDL_ORIENTATION_PORTRAIT_FLIPPED:
      return Orientation::PortraitUpsideDown;
    default:
      return Orientation::Unknown;
  }
}

// Set when the system asks the program to end: at a shutdown, or by Ctrl+C in the terminal.
static volatile std::sig_atomic_t quitRequested = 0;

static void watchSignals(void (*handler)(int)) {
  for (const int signal : {SIGTERM, SIGINT, SIGHUP}) std::signal(signal, handler);
}

struct Window::Inner {
  Handlers handlers;
  SDL_Window* window = nullptr;
  SDL_GLContext context = nullptr;
  unsigned (*graphicsStatus)() = nullptr;  // other than 0 after a reset of the graphics chip; null: it cannot tell
  bool isPaused = false, usesVsync = true;
  std::optional<WindowPlacement> placement;  // empty: offscreen
  PictureRequests requests;
  bool isHidden = false;
  std::unordered_map<SDL_FingerID, int> fingers;
  std::optional<glm::vec4> typingArea;
  glm::vec4 insets{0};

  static void cancelMouse() {
    for (const int button : {0, 1, 2}) input().post({.kind = InputEvent::Kind::MouseCancel, .number = button});
  }

  // If another window gets the release of a held button, the library misses the next press, too. One on the window's
  // frame is not for the game.
  bool missesPress = false, wasDown = false;
  void postMissedPress(bool isDown) {
    if (std::exchange(wasDown, isDown) || !isDown || !deviceFacts().focused || SDL_GetMouseFocus() != window) return;
    if (!std::exchange(missesPress, false)) return;
    glm::ivec2 place{0};
    SDL_GetMouseState(&place.x, &place.y);
    input().post({.kind = InputEvent::Kind::MouseDown,
                  .position = toPixels(static_cast<float>(place.x), static_cast<float>(place.y))});
  }

  void setPaused(bool now) {
    if (std::exchange(isPaused, now) == now) return;
    // Releases during the pause are not reported.
    for (const auto& [id, number] : std::exchange(fingers, {}))
      input().post({.kind = InputEvent::Kind::TouchCancel, .number = number});
    cancelMouse();
    if (placement) placement->saveSize();
    if (handlers.pause) handlers.pause(now);
  }

  void pauseWhileHidden() {
    const bool isNowHidden = requests.stopped();
    if (std::exchange(isHidden, isNowHidden) != isNowHidden) setPaused(isNowHidden);
  }

  // From window coordinates (top-left) to pixels (bottom-left).
  glm::vec2 toPixels(float x, float y) const {
    int width = 1, height = 1;
    SDL_GetWindowSize(window, &width, &height);
    return fromShares(x / static_cast<float>(width), y / static_cast<float>(height));
  }
  static glm::vec2 fromShares(float x, float y) { return glm::vec2(x, 1 - y) * glm::vec2(screen().size()); }

  // Numbers the fingers that are down, smallest free number first.
  int fingerNumber(SDL_FingerID id, bool lifted) {
    const auto found = fingers.find(id);
    if (found != fingers.end()) {
      const int number = found->second;
      if (lifted) fingers.erase(found);
      return number;
    }
    int number = 0;
    while (std::any_of(fingers.begin(), fingers.end(), [&](const auto& f) { return f.second == number; })) ++number;
    if (!lifted) fingers[id] = number;
    return number;
  }

  void postTouch(const SDL_TouchFingerEvent& touch) {
    using Kind = InputEvent::Kind;
    const bool isLifted = touch.type == SDL_FINGERUP;
    input().post({.kind = touch.type == SDL_FINGERDOWN ? Kind::TouchDown
                          : isLifted                   ? Kind::TouchUp
                                                       : Kind::TouchMove,
                  .number = fingerNumber(touch.fingerId, isLifted),
                  .position = fromShares(touch.x, touch.y)});
  }

  int display() const { return std::max(0, SDL_GetWindowDisplayIndex(window)); }

  void measure() {
    int width = 0, height = 0;
    SDL_GL_GetDrawableSize(window, &width, &height);
    float dpi = 0;
    if (SDL_GetDisplayDPI(display(), &dpi, nullptr, nullptr) != 0) dpi = 0;
    screen().setNative({width, height}, dpi);
    SDL_DisplayMode mode;
    screen().setRefreshRate(SDL_GetCurrentDisplayMode(display(), &mode) == 0 ? mode.refresh_rate : 0);
    screen().setOrientation(orientationOf(SDL_GetDisplayOrientation(display())));
    SDL_Rect bounds, usable;
    if (!platform().isPhone() || SDL_GetDisplayBounds(display(), &bounds) ||
        SDL_GetDisplayUsableBounds(display(), &usable))
      return;
    // The area clear of notch and home bar; on phones the window fills the screen.
    const glm::vec2 scale(static_cast<float>(width) / static_cast<float>(std::max(1, bounds.w)),
                          static_cast<float>(height) / static_cast<float>(std::max(1, bounds.h)));
    const glm::vec4 now = glm::vec4(usable.x - bounds.x, bounds.y + bounds.h - usable.y - usable.h,
                                    bounds.x + bounds.w - usable.x - usable.w, usable.y - bounds.y) *
                          glm::vec4(scale, scale);
    if (std::exchange(insets, now) != now) screen().setInsets(now);
  }

  void keepInSight() {
    measure();
    if (placement) placement->keepInSight();
  }

  // If part of the text is being converted, the cursor is after it. Some input methods give no position: then at the
  // end.
  static void compose(const char* text, int part, int length) {
    const int cursor = part < 0 ? static_cast<int>(SDL_utf8strlen(text)) : part + std::max(length, 0);
    input().post({.kind = InputEvent::Kind::Compose, .number = cursor, .text = text});
  }

  // Also after a reset of the graphics chip: the old context then shows nothing any more.
  void makeContext() {
    SDL_GLContext old = context;
    SDL_GL_SetAttribute(SDL_GL_CONTEXT_RESET_NOTIFICATION, SDL_GL_CONTEXT_RESET_LOSE_CONTEXT);
    context = SDL_GL_CreateContext(window);
    if (!context) {  // older drivers do not know this attribute
      SDL_GL_SetAttribute(SDL_GL_CONTEXT_RESET_NOTIFICATION, SDL_GL_CONTEXT_RESET_NO_NOTIFICATION);
      context = SDL_GL_CreateContext(window);
    }
    if (!context)
      throw base::BadOperation(std::string("This machine does not support OpenGL ES 3.0: ") + SDL_GetError());
    if (old) SDL_GL_DeleteContext(old);
    SDL_GL_SetSwapInterval(usesVsync);
    graphicsStatus = nullptr;
    if (SDL_GL_ExtensionSupported("GL_KHR_robustness"))
      graphicsStatus = reinterpret_cast<unsigned (*)()>(SDL_GL_GetProcAddress("glGetGraphicsResetStatusKHR"));
  }

  void handle(const SDL_Event& event);
  void quit() {
    setPaused(true);  // plans reminders and stores what is pending
    if (handlers.quit) handlers.quit();
  }
  // Listeners to `closeRequested` may refuse, to ask the player first.
  void quitUnlessRefused() {
    bool staysOpen = false;
    closeRequested().raise(staysOpen);
    if (!staysOpen) return quit();
    // The player must see the question, even when closing from the task bar.
    if (SDL_GetWindowFlags(window) & SDL_WINDOW_MINIMIZED) SDL_RestoreWindow(window);
    SDL_RaiseWindow(window);
  }
  void quitIfAsked() {
    if (!quitRequested) return;
    quitRequested = 0;
    watchSignals(SIG_DFL);  // a second request ends the program at once
    quit();
  }
};

void Window::Inner::handle(const SDL_Event& event) {
  using Kind = InputEvent::Kind;
  switch (event.type) {
    case SDL_QUIT:
      quitUnlessRefused();
      break;
    case SDL_WINDOWEVENT:
      if (event.window.event == SDL_WINDOWEVENT_MINIMIZED) setPaused(true);
      if (event.window.event == SDL_WINDOWEVENT_RESTORED) setPaused(false);
      if (event.window.event == SDL_WINDOWEVENT_SIZE_CHANGED || event.window.event == SDL_WINDOWEVENT_DISPLAY_CHANGED)
        measure();
      if (event.window.event == SDL_WINDOWEVENT_FOCUS_GAINED) deviceFacts().focused = true;
      if (event.window.event == SDL_WINDOWEVENT_FOCUS_LOST) {
        deviceFacts().focused = false;
        cancelMouse();
        missesPress = wasDown = SDL_GetMouseState(nullptr, nullptr) & SDL_BUTTON_LMASK;
      }
      break;
    case SDL_DISPLAYEVENT:
      keepInSight();
      break;
    case SDL_FINGERDOWN:
    case SDL_FINGERMOTION:
    case SDL_FINGERUP:
      postTouch(event.tfinger);
      break;
    case SDL_MOUSEMOTION:
      input().post({.kind = Kind::MouseMove,
                    .position = toPixels(static_cast<float>(event.motion.x), static_cast<float>(event.motion.y))});
      break;
    case SDL_MOUSEBUTTONDOWN:
    case SDL_MOUSEBUTTONUP:
      if (event.type == SDL_MOUSEBUTTONUP) postMissedPress(true);
      missesPress = false;
      if (const auto button = buttonOf(event.button.button)) {
        input().post({.kind = event.type == SDL_MOUSEBUTTONDOWN ? Kind::MouseDown : Kind::MouseUp,
                      .number = *button,
                      .position = toPixels(static_cast<float>(event.button.x), static_cast<float>(event.button.y))});
      }
      break;
    case SDL_MOUSEWHEEL:
      input().post({.kind = Kind::Wheel, .wheel = event.wheel.preciseY});
      break;
    case SDL_KEYDOWN:
    case SDL_KEYUP:
      if (event.type == SDL_KEYDOWN && asksForFullScreen(event.key)) {
        if (placement && !event.key.repeat) placement->toggleFullScreen();
        break;
      }
      input().post({.kind = event.type == SDL_KEYDOWN ? Kind::KeyDown : Kind::KeyUp,
                    .key = keyOf(event.key.keysym),
                    .repeated = event.key.repeat != 0});
      break;
    case SDL_TEXTINPUT:
      input().post({.kind = Kind::Text, .text = event.text.text});
      break;
    case SDL_TEXTEDITING:
      compose(event.edit.text, event.edit.start, event.edit.length);
      break;
    case SDL_TEXTEDITING_EXT:  // for longer texts
      compose(event.editExt.text, event.editExt.start, event.editExt.length);
      SDL_free(event.editExt.text);
      break;
    default:
      break;
  }
}

// Called directly: a phone freezes the program right after this event, before the queue would be read.
static int watchPause(void* argument, SDL_Event* event) {
  auto& setPaused = *static_cast<std::function<void(bool)>*>(argument);
  if (event->type == SDL_APP_WILLENTERBACKGROUND) setPaused(true);
  if (event->type == SDL_APP_DIDENTERFOREGROUND) setPaused(false);
  return 1;
}

static std::function<void(bool)> pauseHandler;

static void setHints(const Window::Options& options) {
  if (options.offscreen) SDL_SetHint(SDL_HINT_VIDEODRIVER, "offscreen");
  // The library prefers X11, whose windows are coarse on a scaled Wayland screen.
  else if (std::getenv("WAYLAND_DISPLAY"))
    SDL_SetHint(SDL_HINT_VIDEODRIVER, "wayland,x11");
  SDL_SetHint(SDL_HINT_TOUCH_MOUSE_EVENTS, "0");  // the game treats fingers and the mouse apart
  SDL_SetHint(SDL_HINT_MOUSE_TOUCH_EVENTS, "0");
  SDL_SetHint(SDL_HINT_NO_SIGNAL_HANDLERS, "1");  // it would ask the player first, as it does when the window closes
  SDL_SetHint(SDL_HINT_IME_SUPPORT_EXTENDED_TEXT, "1");  // else long sentences arrive in pieces
  // Otherwise the library keeps the screen on, and the computer unlocked. Allowing it later does not help under X11.
  SDL_SetHint(SDL_HINT_VIDEO_ALLOW_SCREENSAVER, "1");
  // The name by which task bars know the window; otherwise it would be that of the program's file.
  for (const char* name : {"SDL_VIDEO_X11_WMCLASS", "SDL_VIDEO_WAYLAND_WMCLASS"})
    SDL_setenv(name, options.title.c_str(), 0);
}

static void startVideo(const Window::Options& options) {
  // Without a display the library silently picks a driver that shows nothing; allow that only if it was requested.
  const bool isDriverChosen = options.offscreen || std::getenv("SDL_VIDEODRIVER");
  const std::string noDisplay = options.title + " needs a screen: start it from your desktop.";
  if (SDL_InitSubSystem(SDL_INIT_VIDEO) != 0) throw base::BadOperation(noDisplay);
  const std::string_view driver = SDL_GetCurrentVideoDriver();
  if (!isDriverChosen && (driver == "offscreen" || driver == "dummy")) {
    SDL_QuitSubSystem(SDL_INIT_VIDEO);
    throw base::BadOperation(noDisplay);
  }
  SDL_GL_SetAttribute(SDL_GL_CONTEXT_PROFILE_MASK, SDL_GL_CONTEXT_PROFILE_ES);
  SDL_GL_SetAttribute(SDL_GL_CONTEXT_MAJOR_VERSION, 3);
  SDL_GL_SetAttribute(SDL_GL_CONTEXT_MINOR_VERSION, 0);
}

Window::Window(const Options& options, Handlers handlers) : inner_(std::make_unique<Inner>()) {
  inner_->handlers = std::move(handlers);
  setHints(options);
  startVideo(options);
  auto& placement = inner_->placement;
  if (!options.offscreen) placement.emplace(options.size);
  const glm::ivec2 offscreenSize = options.size.x > 0 ? options.size : WindowPlacement::kDefaultSize;
  const glm::ivec2 size = placement ? placement->firstSize() : offscreenSize;
  const glm::ivec2 corner = placement ? placement->firstCorner() : glm::ivec2(0);
  const uint32_t maximized = placement && placement->beginsMaximized() ? SDL_WINDOW_MAXIMIZED : 0;
  inner_->window = SDL_CreateWindow(options.title.c_str(), corner.x, corner.y, size.x, size.y,
                                    SDL_WINDOW_OPENGL | SDL_WINDOW_RESIZABLE | SDL_WINDOW_ALLOW_HIGHDPI | maximized);
  if (!inner_->window) throw base::BadOperation(std::string("The window cannot be opened: ") + SDL_GetError());
  if (placement) placement->follow(inner_->window);
  inner_->requests.follow(inner_->window);
  inner_->usesVsync = !options.offscreen;
  inner_->makeContext();
  SDL_StopTextInput();
  inner_->measure();
  pauseHandler = [inner = inner_.get()](bool paused) { inner->setPaused(paused); };
  SDL_AddEventWatch(watchPause, &pauseHandler);
  watchSignals([](int) { quitRequested = 1; });
}

Window::~Window() {
  watchSignals(SIG_DFL);
  SDL_DelEventWatch(watchPause, &pauseHandler);
  if (inner_->context) SDL_GL_DeleteContext(inner_->context);
  if (inner_->window) SDL_DestroyWindow(inner_->window);
  SDL_QuitSubSystem(SDL_INIT_VIDEO);
}

void Window::poll() {
  SDL_Event event;
  while (SDL_PollEvent(&event)) inner_->handle(event);
  if (inner_->missesPress) inner_->postMissedPress(SDL_GetGlobalMouseState(nullptr, nullptr) & SDL_BUTTON_LMASK);
  inner_->pauseWhileHidden();
  inner_->quitIfAsked();
  if (inner_->placement && inner_->placement->takeRoomChange()) inner_->keepInSight();
}

void Window::wait(double seconds) {
  SDL_Event event;
  if (SDL_WaitEventTimeout(&event, static_cast<int>(seconds * 1000))) inner_->handle(event);
  inner_->pauseWhileHidden();
  inner_->quitIfAsked();
}

glm::ivec2 Window::surfaceSize() const {
  glm::ivec2 size{0};
  SDL_GL_GetDrawableSize(inner_->window, &size.x, &size.y);
  return size;
}

void Window::setVsync(bool on) {
  if (!inner_->placement || std::exchange(inner_->usesVsync, on) == on) return;
  SDL_GL_SetSwapInterval(on);
}

void Window::setIcon(glm::ivec2 size, std::span<uint8_t> rgba) {
  SDL_Surface* icon =
      SDL_CreateRGBSurfaceWithFormatFrom(rgba.data(), size.x, size.y, 32, size.x * 4, SDL_PIXELFORMAT_RGBA32);
  if (icon) SDL_SetWindowIcon(inner_->window, icon);
  SDL_FreeSurface(icon);
}

bool Window::show() {
  inner_->requests.onShow();
  SDL_GL_SwapWindow(inner_->window);
  if (!inner_->graphicsStatus || inner_->graphicsStatus() == 0) return true;
  inner_->makeContext();
  return false;
}

void Window::setTypingArea(const std::optional<glm::vec4>& area) {
  const auto before = std::exchange(inner_->typingArea, area);
  if (area == before) return;
  if (!area) return SDL_StopTextInput();
  int width = 1, height = 1;
  SDL_GetWindowSize(inner_->window, &width, &height);
  const glm::vec2 scale = glm::vec2(width, height) / glm::vec2(screen().size());
  const glm::vec2 low = glm::vec2(*area) * scale, high = glm::vec2(area->z, area->w) * scale;
  const SDL_Rect rect{static_cast<int>(low.x), height - static_cast<int>(high.y), static_cast<int>(high.x - low.x),
                      static_cast<int>(high.y - low.y)};
  SDL_SetTextInputRect(&rect);
  if (!before) SDL_StartTextInput();
}

base::Event<bool&>& closeRequested() {
  static base::Event<bool&> event;
  return event;
}

void leaveGame() {
  SDL_Window* window = SDL_GL_GetCurrentWindow();
  if (window && platform().isPhone()) return SDL_MinimizeWindow(window);
  SDL_Event quit{};
  quit.type = SDL_QUIT;
  SDL_PushEvent(&quit);
}

void showErrorBox(const std::string& title, const std::string& text) {
  SDL_ShowSimpleMessageBox(SDL_MESSAGEBOX_ERROR, title.c_str(), text.c_str(), nullptr);
}

std::string clipboardText() {
  char* copied = SDL_GetClipboardText();
  std::string text = copied ? copied : "";
  SDL_free(copied);
  return text;
}

void setClipboardText(const std::string& text) { SDL_SetClipboardText(text.c_str()); }

}  // namespace engine

#ifdef CITY_SANITIZED
// The leak checker reports what a graphics driver holds once it is unloaded: keep it loaded.
extern "C" int dlclose(void*) noexcept { return 0; }
#endif
