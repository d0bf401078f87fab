// Collects the faults and warnings that `engine/scene/faults.h` sends to the log. At the end, the test fails if any is
// left, so a test that expects one clears it:
//
//   EXPECT_EQ(screens.faults.size(), 1u);
//   screens.faults.clear();
#pragma once

#include <gtest/gtest.h>

#include "engine/device/console.h"

namespace kit {

class Faults : public std::vector<std::string> {
 public:
  Faults() = default;
  Faults(const Faults&) = delete;
  ~Faults() { EXPECT_TRUE(empty()) << testing::PrintToString(*this); }

 private:
  base::Subscription subscription_ =
      engine::consoleWritten().on([this](const std::string& text, const std::string& trace, engine::ConsoleKind) {
        if (trace.starts_with("Scene")) push_back(text);
      });
};

}  // namespace kit
