// Runs the tests of one program: all of them, or those of the folders and files that it is given.
//
//   build/release/tests/test_game_city tests/game/city/board tests/game/city/land/land_test.cpp
//
// A folder stands for the files directly in it. Options of the test library, like --gtest_filter=Board.*, work as well.
#include <gtest/gtest.h>
#include <unistd.h>

#include <array>
#include <atomic>
#include <chrono>
#include <condition_variable>
#include <csignal>
#include <cstdio>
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

// Compilers name a file from the root of the disk or from the build folder.
bool standsIn(std::string_view file, std::string_view wanted) {
  const size_t place = file.rfind(wanted);
  if (place == std::string_view::npos || (place > 0 && file[place - 1] != '/')) return false;
  const std::string_view rest = file.substr(place + wanted.size());
  return rest.empty() || (rest.front() == '/' && rest.find('/', 1) == std::string_view::npos);
}

std::string testsOf(std::string_view wanted) {
  while (wanted.ends_with('/')) wanted.remove_suffix(1);
  std::string names;
  const testing::UnitTest& all = *testing::UnitTest::GetInstance();
  for (int i = 0; i < all.total_test_suite_count(); ++i) {
    const testing::TestSuite& suite = *all.GetTestSuite(i);
    for (int k = 0; k < suite.total_test_count(); ++k) {
      const testing::TestInfo& test = *suite.GetTestInfo(k);
      if (standsIn(test.file(), wanted)) names += std::string(suite.name()) + "." + test.name() + ":";
    }
  }
  return names;
}

// Whoever waits for what never comes would be ended by ctest, much later and without a word. So he is named, and ended
// some minutes later: a slow machine may need them for what is right.
class Watch : public testing::EmptyTestEventListener {
 public:
  ~Watch() override {
    {
      const std::lock_guard guard(lock_);
      over_ = true;
    }
    changed_.notify_all();
    watching_.join();
  }

 private:
  void OnTestStart(const testing::TestInfo& test) override {
    set(std::string(test.test_suite_name()) + "." + test.name());
  }
  void OnTestEnd(const testing::TestInfo&) override { set({}); }
  // Whoever was asked for thousands of rounds says SUCCEED() after each.
  void OnTestPartResult(const testing::TestPartResult&) override {
    const std::lock_guard guard(lock_);
    since_ = std::chrono::steady_clock::now();
  }
  void set(std::string name) {
    const std::lock_guard guard(lock_);
    name_ = std::move(name);
    named_ = false;
    since_ = std::chrono::steady_clock::now();
  }
  void watch() {
    std::unique_lock guard(lock_);
    while (!changed_.wait_for(guard, std::chrono::seconds(5), [this] { return over_; })) {
      const auto still = std::chrono::steady_clock::now() - since_;
      if (name_.empty() || still < std::chrono::seconds(110)) continue;
      // Whatever waits by kit::Patience has given up by now, and has said where.
      if (still > kit::Patience::kLongest + std::chrono::minutes(2)) std::abort();
      if (std::exchange(named_, true)) continue;
      const std::string text = name_ + " has not ended within two minutes.\n";
      std::fputs(text.c_str(), stderr);
      // ctest keeps that to itself until the program has ended.
      if (std::FILE* screen = std::fopen("/dev/tty", "w")) {
        std::fputs(text.c_str(), screen);
        std::fclose(screen);
      }
    }
  }

  std::mutex lock_;
  std::condition_variable changed_;
  std::string name_;
  bool named_ = false;
  std::chrono::steady_clock::time_point since_;
  bool over_ = false;
  std::thread watching_{[this] { watch(); }};
};

// A test that takes the whole program with it is named as well, whatever else tells of that end. Whoever dies may
// allocate nothing and wait for nobody.
class Obituary : public testing::EmptyTestEventListener {
 public:
  Obituary() {
#ifdef CITY_SANITIZED
    constexpr int kSignals[] = {SIGABRT};
    __sanitizer_set_death_callback(tell);  // behind its report, which has the other signals
#else
    constexpr int kSignals[] = {SIGABRT, SIGSEGV, SIGBUS, SIGFPE, SIGILL};
    static std::array<char, 64 << 10> spareStack;  // the usual one may have run out
    stack_t stack{};
    stack.ss_sp = spareStack.data();
    stack.ss_size = spareStack.size();
    ::sigaltstack(&stack, nullptr);
#endif
    struct sigaction action {};
    action.sa_handler = [](int signal) {
      tell();
      ::raise(signal);
    };
    action.sa_flags = static_cast<int>(SA_RESETHAND | SA_ONSTACK);
    for (const int signal : kSignals) ::sigaction(signal, &action, nullptr);
  }

 private:
  void OnTestStart(const testing::TestInfo& test) override { running_ = &test; }
  void OnTestProgramEnd(const testing::UnitTest&) override { running_ = nullptr; }
  static void tell() {
    const testing::TestInfo* test = running_.exchange(nullptr);
    if (!test) return;
    for (const char* part : {"\nThe program has died in the test ", test->test_suite_name(), ".", test->name(), "\n"}) {
      if (::write(STDERR_FILENO, part, std::strlen(part)) < 0) return;
    }
  }
  static inline std::atomic<const testing::TestInfo*> running_{nullptr};
};

// Each test has the same luck each time: what fails once in a hundred runs fails for somebody who changed something
// else.
class Luck : public testing::EmptyTestEventListener {
  void OnTestStart(const testing::TestInfo&) override { base::chance() = base::Random(7); }
};

}  // namespace

int main(int argc, char** argv) {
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
  testing::UnitTest::GetInstance()->listeners().Append(new Watch);
  testing::UnitTest::GetInstance()->listeners().Append(new Obituary);
  testing::UnitTest::GetInstance()->listeners().Append(new Luck);
  return RUN_ALL_TESTS();
}
