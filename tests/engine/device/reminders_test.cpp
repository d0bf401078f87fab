/*
 * Reminders are planned through an emulated native class and followed to where they end up: in the
 * list, at a desktop program or in timer units on the disk. Two tests put a shell script named
 * like the real program at the front of PATH; it notes its arguments in a file that the test then
 * compares. PATH, the native class and the reminder timers are shared by the tests, so each test
 * puts back what it has changed.
 */
#include <gmock/gmock-matchers.h>
#include <gtest/gtest.h>
#include <sys/stat.h>

#include <cstdlib>

#include "base/io/files.h"
#include "engine/device/reminder_timers.h"

namespace engine {
namespace {

TEST(RemindersTest, ReplaceTheNativeService) {
  const auto list = emulateReminders("com.example.Notification");
  const NativeObject service = NativeBridge::current().findClass("com.example.Notification");
  const auto plan = [&](const char* text) {
    service.call("_QueueLocalNotification", {NativeObject(), std::string(text)});
  };
  // The reminders for 200 and 680 are 480 seconds apart, so the later call replaces the earlier
  // one. Those for 680 and 4300 are 3620 seconds apart, just over an hour, and both stay. With
  // 9000 for id 7 and for id 8, five calls leave four reminders.
  plan(R"({"firedateunixts": "4300", "id": "7", "alertBody": "late"})");
  plan(R"({"firedateunixts": "200", "id": "7", "alertBody": "one game is open"})");
  plan(R"({"firedateunixts": "680", "id": "7", "alertBody": "all games are open"})");
  plan(R"({"firedateunixts": "9000", "id": "7", "alertBody": "later"})");
  plan(R"({"firedateunixts": "9000", "id": "8"})");
  service.call("_ClearNotifications", {NativeObject()});
  EXPECT_EQ(list->planned().size(), 4u)
      << "one reminder per kind and hour; clearing only removes reminders already shown";
  // The limit is inclusive: 680 and 4300 are taken, both reminders for 9000 stay. They come sorted
  // by time, since 4300 was planned first but 680 is at the front.
  const auto due = list->takeDue(4300);
  ASSERT_EQ(due.size(), 2u);
  EXPECT_EQ(due[0].content["alertBody"].asText(), "all games are open");
  // 88 contains 8 and is contained in 888, so the cancelling below has to compare whole ids.
  plan(R"({"firedateunixts": "9000", "id": "88"})");
  service.call("_CancelLocalNotifications", {NativeObject(), std::string("7,8,888")});
  ASSERT_EQ(list->planned().size(), 1u);
  EXPECT_EQ(list->planned()[0].content["id"].asText(), "88");
  NativeBridge::current().remove("com.example.Notification");
}

// They are shown by a desktop program, which may hang: the game must not wait for it.
TEST(RemindersTest, AreShownWithoutWaitingForTheDesktop) {
  const base::TempFolder folder;
  const std::string gate = folder.file("gate"), said = folder.file("said");
  // Opening a named pipe blocks until its other end is opened too, which makes the script hang for
  // as long as the test wants.
  ASSERT_EQ(mkfifo(gate.c_str(), 0600), 0);
  base::writeFile(folder.file("notify-send"), "#!/bin/sh\necho \"$@\" > " + said + "\nread go < " + gate + "\n");
  ASSERT_EQ(chmod(folder.file("notify-send").c_str(), 0700), 0);
  // Copied at once, because setenv may make the pointer from getenv invalid.
  const std::string path = std::getenv("PATH");
  setenv("PATH", (folder.path() + ":" + path).c_str(), 1);

  const auto list = emulateReminders("com.example.Notification");
  NativeBridge::current()
      .findClass("com.example.Notification")
      .call("_QueueLocalNotification",
            {NativeObject(),
             std::string(R"({"firedateunixts": "1", "alertTitle": "The bakery", "alertBody": "Fresh bread"})")});
  // The gate is opened only after this call, so waiting for the program here would block the test
  // for ever.
  showDueReminders();
  EXPECT_TRUE(list->planned().empty());
  base::writeFile(gate, "go\n");  // waits until the program has started
  // The script writes this line before it opens the gate, so it is complete by now. The "--" keeps
  // a title that begins with a dash from being read as an option.
  EXPECT_EQ(base::readText(said), "-- The bakery Fresh bread\n");

  setenv("PATH", path.c_str(), 1);
  NativeBridge::current().remove("com.example.Notification");
}

// The game has ended: timers of the desktop show them until the player is back.
TEST(RemindersTest, OutliveTheProgram) {
  const base::TempFolder folder;
  const std::string units = folder.file("units"), said = folder.file("said");
  // The script succeeds as long as the file "none" does not exist. Creating that file later turns
  // it into a systemctl that fails.
  base::writeFile(folder.file("systemctl"),
                  "#!/bin/sh\necho \"$@\" >> " + said + "\n[ ! -e " + folder.file("none") + " ]\n");
  ASSERT_EQ(chmod(folder.file("systemctl").c_str(), 0700), 0);
  const std::string path = std::getenv("PATH");
  setenv("PATH", (folder.path() + ":" + path).c_str(), 1);

  const auto list = emulateReminders("com.example.Notification");
  const NativeObject service = NativeBridge::current().findClass("com.example.Notification");
  const auto leave = [&] {
    // 1780300800 is 08:00 UTC on 1 June 2026. The texts hold the characters that have a meaning in
    // a unit file: percent, quote, dollar, backslash and line break.
    service.call("_QueueLocalNotification",
                 {NativeObject(), std::string(R"({"firedateunixts": "1780300800", "alertTitle": "100% \"new\"",)"
                                              R"( "alertBody": "$5 \\ two\nlines"})")});
    handOverReminders();
  };
  // The space in "my city" is dropped in the unit names, but stays in the text that grep looks
  // for.
  setReminderTimers(std::make_shared<ReminderTimers>(units, "my city", "/home/ada/100%/player"));
  leave();
  EXPECT_TRUE(list->planned().empty()) << "the system timers show them now, so the game must not";
  EXPECT_THAT(base::readText(units + "/mycity-reminder-1.timer"),
              testing::HasSubstr("OnCalendar=2026-06-01 08:00:00 UTC\n"));
  // systemd reads % as a specifier and $ as a variable, so both are doubled. The single backslash
  // is doubled too, and the line break becomes \n, as a real one would end the setting.
  EXPECT_THAT(base::readText(units + "/mycity-reminder-1.service"),
              testing::HasSubstr(R"(notify-send -- "100%% \"new\"" "$$5 \\ two\nlines")"));
  // grep fails if the file is gone or lacks the name, and a failed ExecCondition makes systemd
  // skip the reminder.
  EXPECT_THAT(base::readText(units + "/mycity-reminder-1.service"),
              testing::HasSubstr(R"(ExecCondition=/usr/bin/env grep -qsF -- "my city" "/home/ada/100%%/player")"))
      << "the city may have been deleted";
  // It shares the prefix of the game's units but has no number, so cleaning up by prefix alone
  // would delete it.
  const std::string foreign = units + "/mycity-reminder-to-call-grandma.timer";
  base::writeFile(foreign, "[Timer]");
  service.call("_CancelAllLocalNotifications", {NativeObject()});
  handOverReminders();  // nothing is planned, but it waits for systemd
  // The result proves that the file was still there, and removing it lets the next line expect an
  // empty folder.
  EXPECT_TRUE(base::removeFile(foreign)) << "the player's own timers must stay";
  EXPECT_TRUE(base::listFiles(units).empty());
  EXPECT_EQ(base::readText(said),
            "--user --quiet enable mycity-reminder-1.timer\n"
            "--user --quiet start mycity-reminder-1.timer\n"
            "--user --quiet disable --now mycity-reminder-1.timer\n");

  base::writeFile(folder.file("none"), "");  // a desktop without such timers
  // systemctl now fails, so the units must be taken back and the reminder must return to the list.
  leave();
  EXPECT_EQ(list->planned().size(), 1u) << "the game shows them itself while it runs in the background";
  EXPECT_TRUE(base::listFiles(units).empty());

  setReminderTimers(nullptr);
  setenv("PATH", path.c_str(), 1);
  NativeBridge::current().remove("com.example.Notification");
}

}  // namespace
}  // namespace engine
