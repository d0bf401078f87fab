// Runs the rest of a test as a user who owns these files but may not write everywhere: root may.
#pragma once

#include <gtest/gtest.h>
#include <unistd.h>

#include <string>
#include <vector>

namespace base {

class AsUnprivilegedUser {
 public:
  explicit AsUnprivilegedUser(const std::vector<std::string>& owned) {
    constexpr uid_t kNobody = 65534;
    if (!isRoot_) return;
    for (const std::string& path : owned) EXPECT_EQ(::chown(path.c_str(), kNobody, kNobody), 0);
    EXPECT_EQ(::seteuid(kNobody), 0);
  }
  ~AsUnprivilegedUser() { EXPECT_TRUE(!isRoot_ || ::seteuid(0) == 0); }
  AsUnprivilegedUser(const AsUnprivilegedUser&) = delete;

 private:
  const bool isRoot_ = ::geteuid() == 0;
};

}  // namespace base
