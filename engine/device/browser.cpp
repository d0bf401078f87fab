#include "engine/device/browser.h"

#include <SDL.h>
#include <sys/wait.h>

#include <algorithm>
#include <string_view>
#include <thread>

#include "base/tasks/thread_queue.h"
#include "engine/device/console.h"
#include "engine/device/platform.h"
#include "engine/device/program.h"

namespace engine {

base::Event<const std::string&>& addressFailed() {
  static base::Event<const std::string&> event;
  return event;
}

// Uses the desktop's own opener. Only its exit code tells whether there was a browser, possibly hours later.
static bool browse(const std::string& address) {
  const std::optional<pid_t> opener = startProgram({"xdg-open", address});
  if (!opener) return false;
  std::thread([opener, address] {
    int end = 0;
    if (waitpid(*opener, &end, 0) == *opener && end != 0 && base::MainThread::exists())
      base::MainThread::post([address] { addressFailed().raise(address); });
  }).detach();
  return true;
}

bool openAddress(const std::string& address) {
  const auto begins = [&](std::string_view scheme) {
    return address.starts_with(scheme) && address.size() > scheme.size();
  };
  if (!begins("https://") && !begins("http://") && !begins("market://")) return false;
  if (std::any_of(address.begin(), address.end(), [](unsigned char c) { return c <= ' ' || c == 127; })) return false;
  if (std::string_view(SDL_GetCurrentVideoDriver() ? SDL_GetCurrentVideoDriver() : "") == "offscreen") {
    // Offscreen, so only log it, without the query: it may contain a login key.
    writeConsole(ConsoleKind::Log, "A browser would open " + address.substr(0, address.find_first_of("?#")), "Window");
    return true;
  }
  return platform().isPhone() ? SDL_OpenURL(address.c_str()) == 0 : browse(address);
}

}  // namespace engine
