// Runs the tests of one program: all of them, or those in the given folders and files.
//
//   build/release/tests/test_game_city tests/game/city/board tests/game/city/land/land_subdivision_system_test.cpp
//
// A folder means the files directly in it. Instead, options of the test library such as --gtest_filter=Board.* work.
#include <execinfo.h>
#include <gtest/gtest.h>
#include <sys/mman.h>
#include <unistd.h>

#include <array>
#include <atomic>
#include <chrono>
#include <condition_variable>
#include <csignal>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <mutex>
#include <string>
#include <string_view>
#include <thread>
#include <utility>

#include "base/data/random.h"
#include "tests/kit/wait.h"

#ifdef CITY_SANITIZED
#include <sanitizer/common_interface_defs.h>
#endif

namespace {

// Compilers name files by their full path, or relative to the build folder.
bool isIn(std::string_view file, std::string_view path) {
  const size_t index = file.rfind(path);
  if (index == std::string_view::npos || (index > 0 && file[index - 1] != '/')) return false;
  const std::string_view rest = file.substr(index + path.size());
  return rest.empty() || (rest.front() == '/' && rest.find('/', 1) == std::string_view::npos);
}

std::string testsOf(std::string_view path) {
  while (path.ends_with('/')) path.remove_suffix(1);
  std::string names;
  const testing::UnitTest& tests = *testing::UnitTest::GetInstance();
  for (int i = 0; i < tests.total_test_suite_count(); ++i) {
    const testing::TestSuite& suite = *tests.GetTestSuite(i);
    for (int k = 0; k < suite.total_test_count(); ++k) {
      const testing::TestInfo& test = *suite.GetTestInfo(k);
      if (isIn(test.file(), path)) names += std::string(suite.name()) + "." + test.name() + ":";
    }
  }
  return names;
}

// ctest would end a test that waits for ever, but much later and without a message. This names the test, and ends it
// some minutes later, as a slow machine may need them.
class HangWatch : public testing::EmptyTestEventListener {
 public:
  ~HangWatch() override {
    {
      const std::lock_guard guard(lock_);
      hasEnded_ = true;
    }
    changed_.notify_all();
    thread_.join();
  }

 private:
  void OnTestStart(const testing::TestInfo& test) override {
    setTest(std::string(test.test_suite_name()) + "." + test.name());
  }
  void OnTestEnd(const testing::TestInfo&) override { setTest({}); }
  // Tests with thousands of rounds call SUCCEED() after each.
  void OnTestPartResult(const testing::TestPartResult&) override {
    const std::lock_guard guard(lock_);
    lastProgress_ = std::chrono::steady_clock::now();
  }
  void setTest(std::string name) {
    const std::lock_guard guard(lock_);
    testName_ = std::move(name);
    isReported_ = false;
    lastProgress_ = std::chrono::steady_clock::now();
  }
  void watchForHangs() {
    std::unique_lock guard(lock_);
    while (!changed_.wait_for(guard, std::chrono::seconds(5), [this] { return hasEnded_; })) {
      const auto elapsed = std::chrono::steady_clock::now() - lastProgress_;
      if (testName_.empty() || elapsed < std::chrono::seconds(110)) continue;
      // Tests that wait with kit::WaitLimit have given up by now, and named the line.
      if (elapsed > kit::WaitLimit::kMaxWait + std::chrono::minutes(6)) std::abort();
      if (std::exchange(isReported_, true)) continue;
      const std::string text = testName_ + " has not ended within two minutes.\n";
      std::fputs(text.c_str(), stderr);
      // ctest shows the output only after the program has ended.
      if (std::FILE* screen = std::fopen("/dev/tty", "w")) {
        std::fputs(text.c_str(), screen);
        std::fclose(screen);
      }
    }
  }

  std::mutex lock_;
  std::condition_variable changed_;
  std::string testName_;
  bool isReported_ = false;
  std::chrono::steady_clock::time_point lastProgress_;
  bool hasEnded_ = false;
  std::thread thread_{[this] { watchForHangs(); }};
};

// Shows what a test writes to the standard output unless it passes: many provoke errors, and log them.
class QuietOutput : public testing::EmptyTestEventListener {
 public:
  static void showOutput() {  // allowed in a crashing program
    if (screen_ < 0) return;
    restoreOutput();
    char text[4096];
    ::lseek(outputFile_, 0, SEEK_SET);
    for (ssize_t size; (size = ::read(outputFile_, text, sizeof text)) > 0;) {
      if (::write(STDOUT_FILENO, text, static_cast<size_t>(size)) < 0) return;
    }
  }

 private:
  void OnTestStart(const testing::TestInfo&) override {
    std::fflush(stdout);
    if (::ftruncate(outputFile_, 0) != 0 || ::lseek(outputFile_, 0, SEEK_SET) != 0) return;
    screen_ = ::dup(STDOUT_FILENO);
    ::dup2(outputFile_, STDOUT_FILENO);
  }
  void OnTestEnd(const testing::TestInfo& test) override {
    std::fflush(stdout);
    test.result()->Passed() ? restoreOutput() : showOutput();
  }
  static void restoreOutput() {
    ::dup2(screen_, STDOUT_FILENO);
    ::close(std::exchange(screen_, -1));
  }
  static inline const int outputFile_ = ::memfd_create("output", MFD_CLOEXEC);
  static inline int screen_ = -1;
};

// Names the test in which the program crashes, in addition to any other report. A crashing program may neither allocate
// nor wait.
class CrashedTestReporter : public testing::EmptyTestEventListener {
 public:
  CrashedTestReporter() {
#ifdef CITY_SANITIZED
    constexpr int kSignals[] = {SIGABRT};
    __sanitizer_set_death_callback(reportCrash);  // after its report, which covers the other signals
#else
    constexpr int kSignals[] = {SIGABRT, SIGSEGV, SIGBUS, SIGFPE, SIGILL};
    static std::array<char, 64 << 10> spareStack;  // the normal one may have run out
    stack_t stack{};
    stack.ss_sp = spareStack.data();
    stack.ss_size = spareStack.size();
    ::sigaltstack(&stack, nullptr);
#endif
    void* first[1];
    ::backtrace(first, 1);  // the first call allocates
    struct sigaction action {};
    action.sa_handler = [](int signal) {
      reportCrash();
      ::raise(signal);
    };
    action.sa_flags = static_cast<int>(SA_RESETHAND | SA_ONSTACK);
    for (const int signal : kSignals) ::sigaction(signal, &action, nullptr);
  }

 private:
  void OnTestStart(const testing::TestInfo& test) override { running_ = &test; }
  void OnTestProgramEnd(const testing::UnitTest&) override { running_ = nullptr; }
  static void reportCrash() {
    const testing::TestInfo* test = running_.exchange(nullptr);
    if (!test) return;
    QuietOutput::showOutput();
    for (const char* part : {"\nThe program has died in the test ", test->test_suite_name(), ".", test->name(),
                             ". To name a line: addr2line -Cfpe PROGRAM OFFSET\n"}) {
      if (::write(STDERR_FILENO, part, std::strlen(part)) < 0) return;
    }
    void* frames[32];
    ::backtrace_symbols_fd(frames, ::backtrace(frames, 32), STDERR_FILENO);
  }
  static inline std::atomic<const testing::TestInfo*> running_{nullptr};
};

// Every test gets the same random numbers each time. Otherwise a rare failure would hit somebody who changed something
// else.
class SameRandomNumbers : public testing::EmptyTestEventListener {
  void OnTestStart(const testing::TestInfo&) override { base::random() = base::Random(7); }
};

}  // namespace

int main(int argc, char** argv) {
  ::setenv("LC_ALL", "C", 1);  // the expected texts are English, whatever language this machine is set to
  testing::InitGoogleTest(&argc, argv);
  std::string chosen;
  for (int i = 1; i < argc; ++i) {
    const std::string names = testsOf(argv[i]);
    if (names.empty()) {
      std::fprintf(stderr, "%s holds no test of this program\n", argv[i]);
      return 2;
    }
    chosen += names;
  }
  if (!chosen.empty()) GTEST_FLAG_SET(filter, chosen);
  testing::UnitTest::GetInstance()->listeners().Append(new HangWatch);
  testing::UnitTest::GetInstance()->listeners().Append(new CrashedTestReporter);
  testing::UnitTest::GetInstance()->listeners().Append(new SameRandomNumbers);
  testing::UnitTest::GetInstance()->listeners().Append(new QuietOutput);
  return RUN_ALL_TESTS();
}
