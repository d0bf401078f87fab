/*
 * Keeps a table of package versions by namespace and finds the package of a logger by shortening
 * its dotted name from the right. The table starts with the built-in packages, and Register adds
 * to it or replaces a version. One lock guards it, and callers get copies, so nothing refers to
 * the map once the lock is released.
 */
#include "sdk/tasks/remote_log/package_info.h"

#include <map>
#include <mutex>

namespace sdk {
namespace {

struct Packages {
  std::mutex lock;
  std::map<std::string, std::string, std::less<>> versions = {{"Qorvane.Core.JsonUtil", "1.0.24"},
                                                              {"Qorvane.Content.QLocalization", "1.1.7"},
                                                              {"Qorvane.Qdk.Services.Abex", "1.2.1"},
                                                              {"Qorvane.Qdk.Services.CsReport", "1.1.7"},
                                                              {"Qorvane.Payments.IAP", PackageInfo::kPaymentsVersion},
                                                              // These report no version.
                                                              {"Qorvane.Authentication", ""},
                                                              {"Qorvane.Core.Net", ""},
                                                              {"Qorvane.Core.QLogger", ""},
                                                              {"Qorvane.Core.Tasks", ""},
                                                              {"Qorvane.Core.Util", ""},
                                                              {"Qorvane.Identity", ""},
                                                              {"Qorvane.Qdk.Services.Common", ""},
                                                              {"Qorvane.Qdk.Services.PlayerId", ""},
                                                              {"Qorvane.Qdk.Services.Track", ""}};
};

// The table is never destroyed, so that code which logs during program exit can still use it.
Packages& packages() {
  static auto* instance = new Packages;
  return *instance;
}

}  // namespace

void PackageInfo::Register(std::string packageNamespace, std::string version) {
  const std::lock_guard guard(packages().lock);
  packages().versions[std::move(packageNamespace)] = std::move(version);
}

std::vector<PackageInfo> PackageInfo::All() {
  const std::lock_guard guard(packages().lock);
  std::vector<PackageInfo> result;
  for (const auto& [name, version] : packages().versions) result.push_back({name, version});
  return result;
}

PackageInfo PackageInfo::For(std::string_view loggerName) {
  const std::lock_guard guard(packages().lock);
  // The last part is cut off before the first lookup, as it is taken for the class.
  // "Qorvane.Core.Net.Http.Client" tries "Qorvane.Core.Net.Http" and then finds
  // "Qorvane.Core.Net". A name without a dot finds nothing.
  for (size_t dot = loggerName.rfind('.'); dot != std::string_view::npos; dot = loggerName.rfind('.')) {
    loggerName = loggerName.substr(0, dot);
    const auto found = packages().versions.find(loggerName);
    // An empty version is a match, too, and ends the search.
    if (found != packages().versions.end()) return {found->first, found->second};
  }
  return {};
}

}  // namespace sdk
