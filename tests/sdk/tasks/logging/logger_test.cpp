/*
 * Tests the path of a log call: the level check, filling the places in the text, picking out an
 * exception, hiding secrets and handing the line to the appenders. Types with awkward texts are
 * logged through Log<T>, and the recorder shows what arrived. Further tests cover appenders that
 * log or throw themselves, arguments that must not be rendered, and rules that change while
 * several threads write.
 */
#include <thread>

#include "base/data/value.h"
#include "base/error/error.h"
#include "base/tasks/clock.h"
#include "sdk/tasks/logging/log.h"
#include "tests/sdk/tasks/logging/log_recorder.h"

using namespace sdk;
using base::Value;

namespace {

struct Bank {};
struct Named {
  static constexpr std::string_view FullName = "Maker.Shop.Named";
};
enum class Color { Red, Green };
struct Broken {
  // Stands for an argument whose text cannot be made; the line is still written, with
  // "(exceptionThrown)" in its place.
  std::string ToString() const { throw base::BadOperation("no text"); }
};

using Lines = std::vector<std::string>;

}  // namespace

template <>
struct base::Names<Color> {
  // Gives the enum its printed names, so Color::Green appears as "Green". The specialization has
  // to precede the first use that needs it.
  static constexpr EnumName list[] = {{"Red", Color::Red}, {"Green", Color::Green}};
};

TEST(Logger, FillsPlacesWithEveryKindOfArgument) {
  LogRecorder log;
  const std::optional<int> absent;
  const base::OrderedMap<int, std::string> map = {{1, "a"}, {2, "b"}};
  // Without arguments the text is taken literally, places included.
  Log<Bank>::Info("a {0}");
  Log<Bank>::Info("{0} {1} {2} {3} {4}", 1.5, true, Color::Green, "text", 'c');
  Log<Bank>::Info("{0} {1} {2}", absent, map, std::vector<int>{1, 2});
  Log<Bank>::Info("{0} {1}", std::vector<int>(), base::OrderedMap<int, int>());
  Log<Bank>::Info("{0}", Value::map({{"a", 1}, {"b", Value::list({"x", nullptr})}}));
  // "{1,4}" pads to a width of four, so 7 becomes three blanks and the digit.
  Log<Bank>::Info("{0} {1,4}|", Broken(), 7);
  // The lone brace spoils the format, and the text is then written unfilled rather than lost.
  Log<Bank>::Info("{0} { {1}", 1, 2);
  Log<Bank>::Info("{0}", [] { return std::string("made late"); });
  Log<Bank>::Info("ws://localhost:1/{0}/a", "0123456789abcdef0123456789abcdef");  // the secret of the services
  // Writes no line at all: ten calls, nine lines expected.
  Log<Bank>::Info("");
  EXPECT_EQ(log.take(),
            (Lines{"INFO a {0}", "INFO 1.5 True Green text c", "INFO (null) [ { 1=a }, { 2=b } ] [ { 1 } { 2 } ]",
                   "INFO [ ] [  ]", "INFO [ { a=1 }, { b=[ { x } { (null) } ] } ]", "INFO (exceptionThrown)    7|",
                   "INFO {0} { {1}", "INFO made late", "INFO ws://localhost:1/***/a"}));
  EXPECT_EQ(Log<Bank>::Instance().Name(), "Bank");
  EXPECT_EQ(Log<Named>::Instance().Name(), "Maker.Shop.Named");
}

TEST(Logger, GivesExceptionsTheirPlace) {
  LogRecorder log;
  const auto error = std::make_exception_ptr(base::NotFound("gone"));
  const auto other = std::make_exception_ptr(base::TimedOut("late"));
  // An exception is attached to the line and normally takes no place: "x {0}" with error and 1
  // gives "x 1". If it is the only argument for a place, its text goes into the message and
  // nothing is attached. With a second exception that no place uses, the text of that one is
  // appended to the message.
  const struct {
    std::function<void(Logger&)> write;
    // Compared as a beginning only, since an appended exception may bring its stack.
    std::string message;  // up to the stack
    std::exception_ptr error;
  } cases[] = {
      {[&](Logger& l) { l.Error(error, "x {0}", 1); }, "x 1", error},
      {[&](Logger& l) { l.Error("x {0}", error, 1); }, "x 1", error},
      {[&](Logger& l) { l.Error("x", error); }, "x", error},
      {[&](Logger& l) { l.Error("failed: {0}", error); }, "failed: NotFound: gone", nullptr},
      {[&](Logger& l) { l.Error("failed: {1}", error, "x"); }, "failed: x", error},
      {[&](Logger& l) { l.Error(error, "x {1}", other, "y"); },
       "x y\nDetected exception in incorrectly formatted log:\nTimedOut: late", error},
  };
  for (const auto& c : cases) {
    c.write(Log<Bank>::Instance());
    const LogMessage line = log.lines().back();
    EXPECT_TRUE(line.Message.starts_with(c.message)) << line.Message;
    EXPECT_EQ(line.Exception, c.error) << c.message;
  }
  try {
    throw base::NotFound("by reference");
  } catch (const std::exception& e) {
    // The static type here is only std::exception, yet the recorded exception must still be
    // described as NotFound.
    Log<Bank>::Error(e, "caught");
    EXPECT_EQ(base::describe(log.lines().back().Exception), "NotFound: by reference");
  }
}

TEST(Logger, DropsWhatAnAppenderLogsAndOutlivesItsFailures) {
  LogRecorder log;
  struct Failing : IAppender {
    Lines got;
    void WriteMessage(LogLevel, std::string_view, std::string_view message, const std::exception_ptr&) override {
      got.emplace_back(message);
      // This line matches the rule as well, so it would come back here without end if lines logged
      // inside an appender were not dropped.
      Log<Bank>::Error("from inside");
      // Must reach neither the caller nor the other appender, and must not keep "two" from
      // arriving.
      throw base::BadOperation("broken appender");
    }
  };
  const auto failing = std::make_shared<Failing>();
  Config::RegisterAppender("failing", failing);
  const auto rule =
      std::make_shared<Config::LogConfig>(true, LogLevel::Warn, "Bank", std::set<std::string>{" Failing "});
  ASSERT_TRUE(Config::Current()->AddLogConfig(rule));
  Log<Bank>::Warn("one");
  Log<Bank>::Warn("two");
  EXPECT_EQ(log.take(), (Lines{"WARN one", "WARN two"}));
  EXPECT_EQ(failing->got, (Lines{"one", "two"}));
}

TEST(Logger, DisabledLevelRendersNothing) {
  LogRecorder log(LogLevel::Info);
  int rendered = 0;
  const auto render = [&] { return std::to_string(++rendered); };
  Log<Bank>::Debug("{0}", render);
  // A level outside the enum counts as disabled.
  Log<Bank>::LogLevel(static_cast<LogLevel>(7), "{0}", render);
  // Info is enabled, but no place asks for the argument, so it is not called either.
  Log<Bank>::Info("no place", render);
  EXPECT_EQ(rendered, 0);
  EXPECT_FALSE(Log<Bank>::Instance().IsEnabled(LogLevel::Debug));
  EXPECT_FALSE(Log<Bank>::Instance().IsEnabled(static_cast<LogLevel>(7)));
}

TEST(Logger, LosesNoErrorWhileRulesChange) {
  LogRecorder log;
  std::atomic<bool> stop{false};
  std::thread changer([&] {
    // Changes the player id without pause, so that rules are in motion while the loggers below are
    // created and used.
    for (int i = 0; !stop; ++i) Config::SetPlayerId(std::to_string(i));
  });
  std::vector<std::thread> writing;
  for (int t = 0; t < 3; ++t) {
    writing.emplace_back([t] {
      // The names never repeat (i stays below 1000), so each line needs a new logger.
      for (int i = 0; i < 200; ++i)
        LoggerFactory::Instance().ForName("logger " + std::to_string(t * 1000 + i)).Error("line {0}", i);
    });
  }
  for (auto& thread : writing) thread.join();
  // Only after the writers are done, so the changes last through all the writing.
  stop = true;
  changer.join();
  EXPECT_EQ(log.take().size(), 600u);
  Config::SetPlayerId({});
}
