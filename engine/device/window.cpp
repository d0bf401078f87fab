#include "engine/device/window.h"

#include <SDL.h>

#include <algorithm>
#include <cstdlib>
#include <string_view>
#include <unordered_map>

#include "base/error/error.h"
#include "engine/device/console.h"
#include "engine/device/facts.h"
#include "engine/device/input.h"
#include "engine/device/screen.h"

namespace engine {

struct Window::Inner {
  Notices notices;
  SDL_Window* window = nullptr;
  SDL_GLContext context = nullptr;
  bool paused = false, waits = true, offscreen = false;
  std::unordered_map<SDL_FingerID, int> fingers;

  void pause(bool now) {
    if (std::exchange(paused, now) != now && notices.pause) notices.pause(now);
  }

  // Window units from the top-left to pixels from the bottom-left.
  glm::vec2 toPixels(float x, float y) const {
    int width = 1, height = 1;
    SDL_GetWindowSize(window, &width, &height);
    return fromShares(x / static_cast<float>(width), y / static_cast<float>(height));
  }
  static glm::vec2 fromShares(float x, float y) { return glm::vec2(x, 1 - y) * glm::vec2(screen().size()); }

  // Small numbers for the fingers that are down, the smallest free one first.
  int finger(SDL_FingerID id, bool lifted) {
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

  void measure() {
    int width = 0, height = 0;
    SDL_GL_GetDrawableSize(window, &width, &height);
    float dpi = 0;
    if (SDL_GetDisplayDPI(std::max(0, SDL_GetWindowDisplayIndex(window)), &dpi, nullptr, nullptr) != 0) dpi = 0;
    screen().setNative({width, height}, dpi);
  }

  void take(const SDL_Event& event);
};

static Key keyOf(SDL_Keycode code) {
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

static int buttonOf(uint8_t button) { return button == SDL_BUTTON_RIGHT ? 1 : button == SDL_BUTTON_MIDDLE ? 2 : 0; }

void Window::Inner::take(const SDL_Event& event) {
  using Kind = InputEvent::Kind;
  switch (event.type) {
    case SDL_QUIT:
      pause(true);  // plans reminders and stores what is pending
      if (notices.quit) notices.quit();
      break;
    case SDL_WINDOWEVENT:
      if (event.window.event == SDL_WINDOWEVENT_MINIMIZED) pause(true);
      if (event.window.event == SDL_WINDOWEVENT_RESTORED) pause(false);
      if (event.window.event == SDL_WINDOWEVENT_SIZE_CHANGED) measure();
      if (event.window.event == SDL_WINDOWEVENT_FOCUS_GAINED) deviceFacts().focused = true;
      if (event.window.event == SDL_WINDOWEVENT_FOCUS_LOST) deviceFacts().focused = false;
      break;
    case SDL_FINGERDOWN:
    case SDL_FINGERMOTION:
    case SDL_FINGERUP: {
      deviceFacts().touchScreen = true;
      const Kind kind = event.type == SDL_FINGERDOWN ? Kind::TouchDown
                        : event.type == SDL_FINGERUP ? Kind::TouchUp
                                                     : Kind::TouchMove;
      input().post({.kind = kind,
                    .number = finger(event.tfinger.fingerId, event.type == SDL_FINGERUP),
                    .position = fromShares(event.tfinger.x, event.tfinger.y)});
      break;
    }
    case SDL_MOUSEMOTION:
      input().post({.kind = Kind::MouseMove,
                    .position = toPixels(static_cast<float>(event.motion.x), static_cast<float>(event.motion.y))});
      break;
    case SDL_MOUSEBUTTONDOWN:
    case SDL_MOUSEBUTTONUP:
      input().post({.kind = event.type == SDL_MOUSEBUTTONDOWN ? Kind::MouseDown : Kind::MouseUp,
                    .number = buttonOf(event.button.button),
                    .position = toPixels(static_cast<float>(event.button.x), static_cast<float>(event.button.y))});
      break;
    case SDL_MOUSEWHEEL:
      input().post({.kind = Kind::Wheel, .wheel = event.wheel.preciseY});
      break;
    case SDL_KEYDOWN:
    case SDL_KEYUP:
      input().post({.kind = event.type == SDL_KEYDOWN ? Kind::KeyDown : Kind::KeyUp,
                    .key = keyOf(event.key.keysym.sym),
                    .repeated = event.key.repeat != 0});
      break;
    case SDL_TEXTINPUT:
      input().post({.kind = Kind::Text, .text = event.text.text});
      break;
    case SDL_TEXTEDITING:
      input().post({.kind = Kind::Compose, .number = event.edit.start, .text = event.edit.text});
      break;
    default:
      break;
  }
}

// A phone freezes the program right after this notice: by the queue it would come too late.
static int watchPause(void* held, SDL_Event* event) {
  auto& notices = *static_cast<std::function<void(bool)>*>(held);
  if (event->type == SDL_APP_WILLENTERBACKGROUND) notices(true);
  if (event->type == SDL_APP_DIDENTERFOREGROUND) notices(false);
  return 1;
}

static std::function<void(bool)> pauseNotice;

Window::Window(const Options& options, Notices notices) : inner_(std::make_unique<Inner>()) {
  inner_->notices = std::move(notices);
  if (options.offscreen) SDL_SetHint(SDL_HINT_VIDEODRIVER, "offscreen");
  SDL_SetHint(SDL_HINT_TOUCH_MOUSE_EVENTS, "0");  // the game treats fingers and the mouse apart
  SDL_SetHint(SDL_HINT_MOUSE_TOUCH_EVENTS, "0");
  SDL_SetHint(SDL_HINT_NO_SIGNAL_HANDLERS, "1");
  const auto fail = [](const char* what) { throw base::BadOperation(std::string(what) + ": " + SDL_GetError()); };
  // Without a display the library silently takes a driver that shows nothing; then only who asks for that gets it.
  const bool chosen = options.offscreen || std::getenv("SDL_VIDEODRIVER");
  if (SDL_InitSubSystem(SDL_INIT_VIDEO) != 0) fail("There is no display; try --offscreen");
  const std::string_view driver = SDL_GetCurrentVideoDriver();
  if (!chosen && (driver == "offscreen" || driver == "dummy")) {
    SDL_QuitSubSystem(SDL_INIT_VIDEO);
    throw base::BadOperation("There is no display; try --offscreen");
  }
  SDL_GL_SetAttribute(SDL_GL_CONTEXT_PROFILE_MASK, SDL_GL_CONTEXT_PROFILE_ES);
  SDL_GL_SetAttribute(SDL_GL_CONTEXT_MAJOR_VERSION, 3);
  SDL_GL_SetAttribute(SDL_GL_CONTEXT_MINOR_VERSION, 0);
  inner_->window =
      SDL_CreateWindow(options.title.c_str(), SDL_WINDOWPOS_CENTERED, SDL_WINDOWPOS_CENTERED, options.size.x,
                       options.size.y, SDL_WINDOW_OPENGL | SDL_WINDOW_RESIZABLE | SDL_WINDOW_ALLOW_HIGHDPI);
  if (!inner_->window) fail("The window cannot be opened");
  inner_->context = SDL_GL_CreateContext(inner_->window);
  if (!inner_->context) fail("This machine offers no OpenGL ES 3.0");
  inner_->offscreen = options.offscreen;
  inner_->waits = !options.offscreen;
  SDL_GL_SetSwapInterval(inner_->waits);
  SDL_StopTextInput();
  inner_->measure();
  pauseNotice = [inner = inner_.get()](bool paused) { inner->pause(paused); };
  SDL_AddEventWatch(watchPause, &pauseNotice);
}

Window::~Window() {
  SDL_DelEventWatch(watchPause, &pauseNotice);
  if (inner_->context) SDL_GL_DeleteContext(inner_->context);
  if (inner_->window) SDL_DestroyWindow(inner_->window);
  SDL_QuitSubSystem(SDL_INIT_VIDEO);
}

void Window::poll() {
  SDL_Event event;
  while (SDL_PollEvent(&event)) inner_->take(event);
}

void Window::wait(double seconds) {
  SDL_Event event;
  if (SDL_WaitEventTimeout(&event, static_cast<int>(seconds * 1000))) inner_->take(event);
}

glm::ivec2 Window::surfaceSize() const {
  glm::ivec2 size{0};
  SDL_GL_GetDrawableSize(inner_->window, &size.x, &size.y);
  return size;
}

void Window::waitForDisplay(bool on) {
  if (inner_->offscreen || std::exchange(inner_->waits, on) == on) return;
  SDL_GL_SetSwapInterval(on);
}

void Window::show() { SDL_GL_SwapWindow(inner_->window); }
void Window::startTyping() { SDL_StartTextInput(); }
void Window::stopTyping() { SDL_StopTextInput(); }

void sendToBackground() {
  if (SDL_Window* window = SDL_GL_GetCurrentWindow()) SDL_MinimizeWindow(window);
}

void showTrouble(const std::string& title, const std::string& text) {
  SDL_ShowSimpleMessageBox(SDL_MESSAGEBOX_ERROR, title.c_str(), text.c_str(), nullptr);
}

std::string clipboardText() {
  char* held = SDL_GetClipboardText();
  std::string text = held ? held : "";
  SDL_free(held);
  return text;
}

void setClipboardText(const std::string& text) { SDL_SetClipboardText(text.c_str()); }

bool openAddress(const std::string& address) {
  const auto begins = [&](std::string_view scheme) {
    return address.starts_with(scheme) && address.size() > scheme.size();
  };
  if (!begins("https://") && !begins("http://") && !begins("market://")) return false;
  if (std::any_of(address.begin(), address.end(), [](unsigned char c) { return c <= ' ' || c == 127; })) return false;
  if (std::string_view(SDL_GetCurrentVideoDriver() ? SDL_GetCurrentVideoDriver() : "") == "offscreen") {
    // Nobody sits before this one. What follows the page may be the key to it.
    writeConsole(ConsoleKind::Log, "A browser would open " + address.substr(0, address.find_first_of("?#")), "Window");
    return true;
  }
  return SDL_OpenURL(address.c_str()) == 0;  // starts the browser without a shell
}

}  // namespace engine

#ifdef CITY_SANITIZED
// What a graphics driver keeps until the program ends counts as lost once the driver is unloaded: it stays.
extern "C" int dlclose(void*) noexcept { return 0; }
#endif
