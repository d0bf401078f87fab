#pragma once

#include <string>
#include <string_view>
#include <utility>
#include <vector>

namespace sdk {

// Names and versions of the SDK's packages, by the namespace of their classes.
struct PackageInfo {
  std::string PackageName, PackageVersion;

  static void Register(std::string packageNamespace, std::string version);
  static std::vector<PackageInfo> All();
  // Of the innermost package that a logger's name lies in; both empty without one.
  static PackageInfo For(std::string_view loggerName);
};

}  // namespace sdk
