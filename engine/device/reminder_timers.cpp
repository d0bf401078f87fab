/*
 * Writes a pair of systemd unit files for each reminder, a service that shows it and a timer that
 * starts the service, and then has systemctl enable and start the timers. A set is recognised by
 * the player's name in the file name together with the description at the start of the file.
 * Setting reminders first clears the earlier set, and the files must still exist at that point,
 * because their names tell which timers to disable.
 */
#include "engine/device/reminder_timers.h"

#include <sys/wait.h>

#include <cctype>
#include <cstdlib>

#include "base/error/error.h"
#include "base/io/files.h"
#include "base/text/date.h"
#include "engine/device/console.h"
#include "engine/device/program.h"

namespace engine {

namespace {

const std::string kDescription = "[Unit]\nDescription=A reminder of the game\n";

// Quotes a text as a systemd argument, with all special characters escaped.
std::string asArgument(std::string_view text) {
  std::string quoted = "\"";
  for (const char c : text) {
    if (c == '\n') {
      quoted += "\\n";
      continue;
    }
    if (c == '"' || c == '\\') quoted += '\\';
    // systemd expands both characters, and doubling makes them literal: "50%" is written as
    // "50%%".
    if (c == '%' || c == '$') quoted += c;
    // Other control characters are dropped. Without the cast, bytes of UTF-8 letters would count
    // as negative where char is signed, and be dropped too.
    if (static_cast<unsigned char>(c) >= ' ') quoted += c;
  }
  return quoted + "\"";
}

// Blocks, also while the game closes, but for five seconds at most.
bool systemctl(std::vector<std::string> words) {
  // `timeout` ends a systemctl that hangs and then exits with a code other than 0, so that counts
  // as a failure.
  words.insert(words.begin(), {"timeout", "5", "systemctl", "--user", "--quiet"});
  const auto child = startProgram(std::move(words), false);  // systemd may be missing
  int end = 0;
  return child && waitpid(*child, &end, 0) == *child && end == 0;
}

}  // namespace

ReminderTimers::ReminderTimers(std::string folder, std::string player, std::string playerFile)
    : folder_(std::move(folder)), player_(std::move(player)), playerFile_(std::move(playerFile)) {
  // The name becomes part of file names and unit names, so only letters and digits are kept:
  // "a-b/1" gives "ab1-reminder-".
  for (const char c : player_) {
    if (std::isalnum(static_cast<unsigned char>(c))) name_ += c;
  }
  name_ += "-reminder-";
}

std::string ReminderTimers::userFolder() {
  const char* config = std::getenv("XDG_CONFIG_HOME");
  // A relative path is ignored, as the XDG rules demand, and the default below the home folder is
  // used.
  if (config && *config == '/') return base::joinPath(config, "systemd/user");
  const char* home = std::getenv("HOME");
  return home && *home == '/' ? base::joinPath(home, ".config/systemd/user") : std::string();
}

std::vector<std::string> ReminderTimers::files(std::string_view ending) const {
  std::vector<std::string> ownFiles;
  for (const std::string& file : base::listFiles(folder_)) {
    // The user may have units with such names.
    if (file.starts_with(name_) && file.ends_with(ending) &&
        base::readFile(base::joinPath(folder_, file)).starts_with(kDescription))
      ownFiles.push_back(file);
  }
  return ownFiles;
}

void ReminderTimers::remove() const {
  for (const char* ending : {".timer", ".service"}) {
    for (const std::string& file : files(ending)) base::removeFile(base::joinPath(folder_, file));
  }
}

bool ReminderTimers::set(const std::vector<Reminders::Planned>& reminders) const try {
  // Handles its own errors, so a failure to clear is logged and the new reminders are still tried.
  clear();
  std::vector<std::string> words{"enable"};
  base::makeFolder(folder_);
  for (const Reminders::Planned& reminder : reminders) {
    // `words` already holds "enable", so the numbers begin at 1, and each timer pushed below
    // raises the next one.
    const std::string name = name_ + std::to_string(words.size());
    const std::string moment =
        base::toText(base::Date::fromUnixSeconds(static_cast<double>(reminder.due)), "yyyy-MM-dd HH:mm:ss");
    // A timer starts the service of the same name, so both files must share `name`. If grep
    // doesn't find the player it exits with 1, and systemd then skips ExecStart without counting
    // the unit as failed.
    base::replaceFile(base::joinPath(folder_, name + ".service"),
                      kDescription + "\n[Service]\nType=oneshot\nExecCondition=/usr/bin/env grep -qsF -- " +
                          asArgument(player_) + " " + asArgument(playerFile_) +
                          "\nExecStart=/usr/bin/env notify-send -- " + asArgument(reminder.text("alertTitle")) + " " +
                          asArgument(reminder.text("alertBody")) + "\n",
                      base::Flush::Never);  // the game is closing, and a slow disk would hold it up
    // One that comes due while the machine is off is shown at the next login.
    base::replaceFile(base::joinPath(folder_, name + ".timer"),
                      kDescription + "\n[Timer]\nOnCalendar=" + moment +
                          " UTC\nPersistent=true\nAccuracySec=1s\n\n[Install]\nWantedBy=timers.target\n",
                      base::Flush::Never);
    words.push_back(name + ".timer");
  }
  if (reminders.empty()) return true;
  if (!systemctl(words)) {
    // Timers that could not be enabled must not leave files behind; false tells the caller that it
    // still has the reminders.
    remove();
    return false;
  }
  // Enabling only links the timers for later logins; starting the same list makes them run in this
  // session too.
  words[0] = "start";
  systemctl(std::move(words));  // refused while the computer shuts down: they start at the next login
  return true;
} catch (const base::Error& error) {
  writeConsole(ConsoleKind::Warning, error.message(), "Reminders");
  return false;
}

void ReminderTimers::clear() const try {
  std::vector<std::string> words = files(".timer");
  if (words.empty()) return;
  // This has to come before the files are removed, since systemctl finds the units by them. They
  // are removed even if it fails.
  words.insert(words.begin(), {"disable", "--now"});
  systemctl(std::move(words));
  remove();
} catch (const base::Error& error) {
  writeConsole(ConsoleKind::Warning, error.message(), "Reminders");
}

}  // namespace engine
