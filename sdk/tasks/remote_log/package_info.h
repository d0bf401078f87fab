#pragma once

#include <string>
#include <string_view>
#include <vector>

namespace sdk {

// Names and versions of the SDK's packages, by the namespace of their classes.
struct PackageInfo {
  static constexpr const char* kPaymentsVersion = "2.6.1";  // reported even if no shop was opened

  std::string PackageName, PackageVersion;

  static void Register(std::string packageNamespace, std::string version);
  static std::vector<PackageInfo> All();
  // The innermost package that contains the logger; both members are empty if there is none.
  static PackageInfo For(std::string_view loggerName);
};

}  // namespace sdk
