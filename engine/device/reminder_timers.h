// Reminders that the desktop shows by itself, even after a restart: each is a timer of the user's systemd, which calls
// `notify-send`. Each program has one set of them.
#pragma once

#include "engine/device/reminders.h"

namespace engine {

class ReminderTimers {
 public:
  // `folder` holds the user's systemd units; `player`, in Latin letters and digits, keeps those of several players
  // apart. Reminders are only shown while the file `playerFile` contains `player`: the city may have been deleted.
  ReminderTimers(std::string folder, std::string player, std::string playerFile = {});
  // Where systemd looks for the units of this user; empty where there is no home.
  static std::string userFolder();

  // Replaces earlier ones; false: they will not be shown.
  bool set(const std::vector<Reminders::Planned>& reminders) const;
  void clear() const;

 private:
  std::vector<std::string> files(std::string_view ending) const;
  void remove() const;
  const std::string folder_, player_, playerFile_;
  std::string name_;
};

}  // namespace engine
