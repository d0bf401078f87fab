/*
 * Turns text lines into name lists, writes them back, and merges several manifests into one. The
 * table kLists ties a text key to the member lists it fills, so parsing, writing, refreshing and
 * merging walk the same kinds in the same order. The lists as read are the base: ParseOrNull and
 * Merge end with RefreshFileLists, which rebuilds the other lists from them. Code that edits the
 * base lists itself must call it too.
 */
#include "game/forms/asset_manifest.h"

#include <algorithm>

#include "base/io/files.h"
#include "base/text/number.h"
#include "base/text/text.h"
#include "game/shell/build_info.h"

namespace game {

namespace {

constexpr size_t kHashDigits = 32;
constexpr std::string_view kEnd = "EndOfFile";

// Member pointers let the loops below reach the lists of any manifest; a new kind of file needs a
// row in the table and its two members.
struct List {
  std::string_view key;
  JXAssetManifest::Names JXAssetManifest::*all, JXAssetManifest::*loadable;
  bool dependsOnBlob;
};
constexpr List kLists[] = {{"ProtoDB", &JXAssetManifest::AllProtoDBs, &JXAssetManifest::LoadableProtoDBs, true},
                           {"Locale", &JXAssetManifest::AllLocales, &JXAssetManifest::LoadableLocales, false},
                           {"Bundle", &JXAssetManifest::AllAssetBundles, &JXAssetManifest::LoadableAssetBundles, true}};

int64_t number(std::string_view text) {
  int64_t value = 0;
  return base::parse(text, value) == base::Parse::Ok ? value : 0;
}

// The version must be equal, not merely high enough; an empty manifest fails as well.
bool acceptable(const std::optional<JXAssetManifest>& manifest) {
  return manifest && manifest->AppVersionRequiredByDLC == QorvaneConstants::AppVersionRequiredByDLC;
}

}  // namespace

std::optional<JXAssetManifest> JXAssetManifest::ParseOrNull(std::string_view text) {
  JXAssetManifest made;
  bool whole = false;
  while (!text.empty()) {
    const size_t end = std::min(text.find_first_of("\r\n"), text.size());
    const std::string_view line = text.substr(0, end);
    text.remove_prefix(std::min(end + 1, text.size()));
    // The end mark may stand on any line and does not stop the loop. It has no colon, so it is
    // skipped below.
    whole |= line == kEnd;
    // Skip empty parts between colons.
    const size_t from = line.find_first_not_of(':');
    if (from == std::string_view::npos) continue;
    const size_t colon = line.find(':', from);
    const size_t rest = colon == std::string_view::npos ? colon : line.find_first_not_of(':', colon);
    if (rest == std::string_view::npos) continue;
    const std::string_view key = line.substr(from, colon - from);
    // Key and value are the first two non-empty parts, and later ones are dropped:
    // "Bundle::a.bin:7" gives "Bundle" and "a.bin". Without a further colon, substr cuts the huge
    // length to the end of the line.
    const std::string_view value = base::trim(line.substr(rest, line.find(':', rest) - rest));
    if (value.empty()) continue;
    if (key == "BuildTime") made.BuildTime = number(value);
    if (key == "AppVersionRequiredByDLC" || key == "AppVersionRequredByDLC")  // the misspelling of old files
      made.AppVersionRequiredByDLC = number(value);
    if (key == "MustDownloadImmediately") made.MustDownloadImmediately = base::lowerInvariant(value) == "true";
    for (const List& list : kLists)
      if (key == list.key) (made.*list.all).emplace_back(value);
  }
  if (!whole) return std::nullopt;
  made.RefreshFileLists();
  return made;
}

std::string JXAssetManifest::ToString() const {
  std::string text = "ManifestFormat:" + std::to_string(newlyWrittenManifestFormat) +
                     "\nBuildTime:" + std::to_string(BuildTime) +
                     "\nAppVersionRequiredByDLC:" + std::to_string(AppVersionRequiredByDLC) +
                     "\nMustDownloadImmediately:" + (MustDownloadImmediately ? "True" : "False") + "\n";
  for (const List& list : kLists) {
    for (const std::string& name : this->*list.all) text.append(list.key).append(":").append(name).append("\n");
  }
  return text.append(kEnd).append("\n");
}

void JXAssetManifest::SaveToFile(const std::string& path) const { base::replaceFile(path, ToString()); }

void JXAssetManifest::RefreshFileLists() {
  for (Names* derived : {&AllLoadableFiles, &AllFiles, &AllFilesWithoutHashes, &AllBlobDependentFiles})
    derived->clear();
  for (const List& list : kLists) {
    Names& loadable = this->*list.loadable;
    loadable.clear();
    for (const std::string& name : this->*list.all) {
      const std::string plain = StripHashIfPresent(name);
      AllFiles.push_back(name);
      AllFilesWithoutHashes.push_back(plain);
      // Obsolete names are still counted in AllFiles and AllFilesWithoutHashes, but go no further.
      if (name.find(kObsoleteHash) != std::string::npos) continue;
      if (list.dependsOnBlob) AllBlobDependentFiles.push_back(plain);
      loadable.push_back(name);
      AllLoadableFiles.push_back(name);
    }
  }
}

bool JXAssetManifest::IsHexadecimal(char c) {
  return (c >= '0' && c <= '9') || (c >= 'A' && c <= 'F') || (c >= 'a' && c <= 'f');
}

std::string JXAssetManifest::StripHashIfPresent(std::string_view name) {
  for (size_t from = 0; from + kHashDigits <= name.size(); ++from) {
    size_t end = from;
    while (end < from + kHashDigits && IsHexadecimal(name[end])) ++end;
    // Only the first 32 digits found in a row go: "ab_", 32 digits and ".bin" become "ab_.bin".
    // From a run of 40 digits, the last 8 stay.
    if (end == from + kHashDigits) return std::string(name.substr(0, from)).append(name.substr(end));
    from = end;  // the character that ended the run
  }
  return std::string(name);
}

bool JXAssetManifest::IsCounterpart(std::string_view a, std::string_view b) {
  // Equal sizes keep a hashed name from matching the same name without a hash, which is 32
  // characters shorter.
  return a.size() == b.size() && (a == b || StripHashIfPresent(a) == StripHashIfPresent(b));
}

std::optional<JXAssetManifest> JXAssetManifest::MergePair(const std::optional<JXAssetManifest>& first,
                                                          const std::optional<JXAssetManifest>& second) {
  if (!acceptable(first)) return acceptable(second) ? second : std::nullopt;
  if (!acceptable(second)) return first;
  // Strictly older, so on equal times the first one leads, and the swapped call cannot swap back.
  if (first->BuildTime < second->BuildTime) return MergePair(second, first);
  JXAssetManifest both;
  both.BuildTime = first->BuildTime;
  both.AppVersionRequiredByDLC = first->AppVersionRequiredByDLC;
  for (const List& list : kLists) {
    both.*list.all = (*first).*list.all;
    // The newer names are already in place, so an older name enters only if it has no counterpart
    // there.
    MergeLists(both.*list.all, (*second).*list.all);
  }
  return both;
}

std::optional<JXAssetManifest> JXAssetManifest::Merge(std::span<const std::optional<JXAssetManifest>> manifests) {
  std::optional<JXAssetManifest> merged;
  for (const auto& next : manifests) merged = MergePair(merged, next);
  // Of the lists, MergePair reads and fills only those as read, so one refresh after the loop is
  // enough.
  if (merged) merged->RefreshFileLists();
  return merged;
}

}  // namespace game
