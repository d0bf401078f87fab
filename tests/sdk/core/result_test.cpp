/*
 * Checks how an error chooses and prints its message, what a result gives when its missing side is
 * read, and how results combine. Reading the wrong side logs a line instead of throwing, so a
 * LogRecorder is compared after such reads; its take() also empties it.
 */
#include "sdk/core/result.h"

#include "tests/sdk/tasks/logging/log_recorder.h"

using namespace sdk;

namespace sdk {
// None comes first, so a default-constructed code is None, which is what ErrorValue() gives on a
// success.
enum class BoxError { None, Full, Closed };
}

namespace {

using Code = BoxError;
using Answer = Result<int, Code>;
using Lines = std::vector<std::string>;

}  // namespace

TEST(ErrorInfo, ChoosesItsMessageAndPrintsItsCause) {
  const auto inner = std::make_shared<ErrorInfo<Code>>(Code::Full);
  const auto exception = std::make_exception_ptr(std::runtime_error("no disk"));
  EXPECT_EQ(ErrorInfo<Code>(Code::Closed, "").Message, "");
  // Without a message of its own, an error takes the inner error's "Full" before the exception's
  // "no disk".
  EXPECT_EQ(ErrorInfo<>({}, {}, inner, exception).Message, "Full");
  EXPECT_EQ(ErrorInfo<>({}, {}, nullptr, exception).Message, "no disk");
  EXPECT_EQ(Result<>::Error(base::Any()).ToString(), "Error: Error=, Message=.");
  EXPECT_EQ(ErrorInfo<Code>(Code::Closed, "shut", inner).ToString(),
            "Error=Closed, Message=shut.  Inner Error: \nError=Full, Message=Full.");
  // Once an exception is given too, its details are printed and the inner error is left out.
  EXPECT_EQ(ErrorInfo<Code>(Code::Closed, "shut", inner, exception).ToString(),
            "Error=Closed, Message=shut, Exception Type=std::runtime_error, Exception Message=no disk, Stack Trace: ");
}

TEST(Result, ReadingTheMissingSideGivesADefaultAndLogs) {
  LogRecorder log;
  const Answer good = Answer::Success(5), bad = Answer::Error(Code::Full);
  EXPECT_EQ(bad.SuccessValue(), 0);
  EXPECT_FALSE(bad.IsErrorChecked());
  EXPECT_EQ(good.ErrorValue(), Code::None);
  EXPECT_EQ(log.take(), (Lines{"ERROR Precondition Failed! Statement is not true. ",
                               "ERROR Precondition Failed! Statement is not false. "}));
  // Unlike SuccessValue(), this logs nothing and marks the error as checked, which the copy below
  // then shows.
  EXPECT_EQ(bad.GetValueOrDefaultOnError(), 0);
  EXPECT_TRUE(Answer(bad).IsErrorChecked());  // a copy is the same result
  EXPECT_EQ(bad.ErrorValue(), Code::Full);
  EXPECT_EQ(log.take(), Lines());
  EXPECT_EQ(good.ToString(), "Success: 5");
  EXPECT_EQ((Result<base::OptText, Code>::Success({}).ToString()), "Success: ");
  const auto undescribed = Result<Code>::Error(Result<Code>::Info());
  EXPECT_FALSE(undescribed.IsSuccessful());
  EXPECT_EQ(undescribed.ErrorValue(), Code::None);
  EXPECT_FALSE(Result<>::Error(ErrorInfo<>::Inner()).ErrorValue());
}

TEST(Result, CombinesAndMaps) {
  const Answer good = Answer::Success(5), other = Answer::Success(6), bad = Answer::Error(Code::Full, "full");
  EXPECT_EQ(good.And(other).SuccessValue(), 6);
  EXPECT_EQ(bad.And(other).ErrorValue(), Code::Full);
  EXPECT_EQ(good.Or(other).SuccessValue(), 5);
  EXPECT_EQ(bad.Or(other).SuccessValue(), 6);
  EXPECT_EQ(bad.SuccessOrElse(9), 9);
  EXPECT_EQ(good.Match([](int v) { return v + 1; }, [](Code) { return -1; }), 6);
  EXPECT_EQ(good.Map([](int v) { return std::to_string(v); }).SuccessValue(), "5");
  EXPECT_THROW(bad.SuccessOrThrow(), base::Error);

  int errors = 0;
  // Four errors are expected after this point: from Map, from MapError, from Answer::Error and
  // from the second MapError. The success made at the end adds none.
  const auto counting = Result<>::AnyError().on([&](const Result<>& result) {
    ++errors;
    EXPECT_FALSE(result.PeekSuccessful());
  });
  EXPECT_EQ(bad.Map([](int v) { return v; }).ErrorInfo(), bad.ErrorInfo());
  const auto mapped = bad.MapError([](Code) { return Code::Closed; });
  // The new code also brings its own message; the old "full" isn't kept.
  EXPECT_EQ(mapped.ErrorInfo()->Message, "Closed");
  const auto undescribed = Answer::Error(Answer::Info());
  EXPECT_EQ(undescribed.MapError([](Code code) { return code; }).ErrorValue(), Code());
  Answer::Success(1);
  EXPECT_EQ(errors, 4);
}
