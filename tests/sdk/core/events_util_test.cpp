/*
 * Checks that SafeInvoke reaches the handlers after one that throws, and that the failure becomes
 * a single log line.
 */
#include "sdk/core/events_util.h"

#include <gmock/gmock-matchers.h>

#include "base/error/error.h"
#include "tests/sdk/tasks/logging/log_recorder.h"

using namespace sdk;

namespace {

struct Bank {};

}  // namespace

TEST(EventsUtil, AFailingHandlerDoesNotStopTheOthers) {
  LogRecorder log;
  base::Event<int> event;
  std::string ran;
  base::Subscriptions subscriptions;
  subscriptions += event.on([&](int v) { ran += std::to_string(v); });
  subscriptions += event.on([&](int) { throw base::BadOperation("broken"); });
  subscriptions += event.on([&](int v) { ran += std::to_string(v + 1); });
  EventsUtil::SafeInvoke(event, Log<Bank>::Instance(), 1);
  // The first handler adds 1 and the third adds 2, in the order they subscribed.
  EXPECT_EQ(ran, "12");
  const auto lines = log.take();
  ASSERT_EQ(lines.size(), 1u);
  // The line names this test, where the failing lambda is defined.
  EXPECT_THAT(lines[0], testing::HasSubstr("AFailingHandlerDoesNotStopTheOthers"));
}
