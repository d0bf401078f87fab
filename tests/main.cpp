// Runs the tests of one program: all of them, or those of the folders and files that it is given.
//
//   build/release/tests/test_game_city tests/game/city/board tests/game/city/land/land_test.cpp
//
// A folder stands for the files directly in it. Options of the test library, like --gtest_filter=Board.*, work as well.
#include <gtest/gtest.h>

#include <cstdio>
#include <string>
#include <string_view>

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
  return RUN_ALL_TESTS();
}
