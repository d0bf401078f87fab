#include "engine/device/reminders.h"

#include <gtest/gtest.h>

namespace engine {
namespace {

TEST(RemindersTest, StandInForTheNativeService) {
  const auto list = standInForReminders("com.example.Notification");
  const NativeObject service = NativeBridge::current().type("com.example.Notification");
  const auto plan = [&](const char* text) {
    service.call("_QueueLocalNotification", {NativeObject(), std::string(text)});
  };
  plan(R"({"firedateunixts": "300", "id": "7", "alertBody": "late"})");
  plan(R"({"firedateunixts": "200", "id": "7", "alertBody": "early"})");
  plan(R"({"firedateunixts": "900", "id": "8"})");
  service.call("_ClearNotifications", {NativeObject()});
  EXPECT_EQ(list->planned().size(), 3u) << "two with one id are two, and clearing concerns those that were shown";
  const auto due = list->takeDue(300);
  ASSERT_EQ(due.size(), 2u);
  EXPECT_EQ(due[0].content["alertBody"].asText(), "early");
  service.call("_CancelLocalNotifications", {NativeObject(), std::string("8,9")});
  EXPECT_TRUE(list->planned().empty());
  NativeBridge::current().remove("com.example.Notification");
}

}  // namespace
}  // namespace engine
