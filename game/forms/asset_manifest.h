// A set of content files as lines of text: its build time, the app version it needs, and the file names. Names may
// contain a hash of 32 digits. When sets are merged and files differ only by the hash, the newer set wins.
#pragma once

#include <algorithm>
#include <functional>
#include <optional>
#include <ostream>
#include <span>
#include <string>
#include <string_view>
#include <type_traits>
#include <vector>

#include "base/text/format.h"

namespace game {

template <class T>
using ElementNameDelegate = std::function<std::string(const T& element)>;

class JXAssetManifest {
 public:
  using Names = std::vector<std::string>;
  static constexpr std::string_view kLogGroup = "JXAssetManager", kObsoleteHash = "00000000000000000000000000000000";
  static constexpr int64_t newlyWrittenManifestFormat = 1;

  int64_t BuildTime = 0, AppVersionRequiredByDLC = 0;
  bool MustDownloadImmediately = false;
  Names AllProtoDBs, AllLocales, AllAssetBundles;  // as read
  // Derived from the lists above by `RefreshFileLists`.
  Names LoadableProtoDBs, LoadableLocales, LoadableAssetBundles, AllLoadableFiles;  // without obsolete ones
  Names AllFiles, AllFilesWithoutHashes, AllBlobDependentFiles;
  void RefreshFileLists();

  static std::optional<JXAssetManifest> ParseOrNull(std::string_view text);  // null if the text is incomplete
  std::string ToString() const;
  void SaveToTextWriter(std::ostream& writer) const { writer << ToString(); }
  void SaveToFile(const std::string& path) const;

  static bool IsHexadecimal(char c);
  static std::string StripHashIfPresent(std::string_view name);
  static bool IsCounterpart(std::string_view a, std::string_view b);  // equal apart from the hash
  template <class T>
  static void MergeLists(std::vector<T>& merged, const std::vector<T>& incoming,
                         const std::type_identity_t<ElementNameDelegate<T>>& nameOf) {
    std::vector<std::string> names;
    for (const T& element : merged) names.emplace_back(nameOf(element));
    for (const T& element : incoming) {
      std::string name(nameOf(element));
      if (std::ranges::any_of(names, [&](const std::string& there) { return IsCounterpart(there, name); })) continue;
      merged.push_back(element);
      names.push_back(std::move(name));
    }
  }
  template <class T>  // compares elements by their text
  static void MergeLists(std::vector<T>& merged, const std::vector<T>& incoming) {
    MergeLists(merged, incoming, [](const T& element) { return base::format("{0}", element); });
  }
  // Merges those that fit this app version. `Merge` also refreshes the lists.
  static std::optional<JXAssetManifest> MergePair(const std::optional<JXAssetManifest>& one,
                                                  const std::optional<JXAssetManifest>& other);
  static std::optional<JXAssetManifest> Merge(std::span<const std::optional<JXAssetManifest>> manifests);
};

}  // namespace game
