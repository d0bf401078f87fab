/*
 * Turns the JSON text of a release into a linked Manifest and back, bare or inside a zip archive.
 * The row tables drive both directions, so reading and writing agree on keys and members. Loading
 * runs in a fixed order: parse, check the hash against the raw text if asked, bound the number of
 * groups, then build. Saving makes the text with a placeholder for the hash, digests it and puts
 * the digest in that place. Groups refer to each other by pointer in memory and by name in the
 * text.
 */
#include "sdk/content/manifest_json.h"

#include <tuple>

#include "base/io/files.h"
#include "base/io/zip.h"
#include "sdk/content/hash_util.h"
#include "sdk/content/zip_file_system.h"
#include "sdk/core/convert.h"
#include "sdk/core/json.h"

namespace sdk::content {

using base::Value;
using Keys = ManifestSerializationKeys;

namespace {

// A manifest comes from the network: it must take neither minutes nor much memory to read.
constexpr size_t kMaxTextBytes = 8 << 20;
constexpr size_t kMaxGroups = 5000;  // including every mention of a group that another one needs

// A member and its key. Reader and writer use the same rows; default values are not written.
template <class T, class M>
struct Row {
  std::string_view key;
  M T::*member;
};
template <class T, class M>
Row(std::string_view, M T::*) -> Row<T, M>;  // some compilers cannot deduce this

// Groups and file lists have no rows, because they need linking or nested tables. A new plain
// member needs a key, a row, and overloads of readMember and unlessDefault that take its type.
constexpr std::tuple kManifest{Row{Keys::BuildTime, &Manifest::BuildTime}, Row{Keys::AppVersion, &Manifest::AppVersion},
                               Row{Keys::Hash, &Manifest::Hash}, Row{Keys::Meta, &Manifest::Meta}};
constexpr std::tuple kGroup{Row{Keys::Name, &ManifestGroup::Name}, Row{Keys::Meta, &ManifestGroup::Meta}};
constexpr std::tuple kFile{Row{Keys::Path, &ManifestFile::Path},
                           Row{Keys::Meta, &ManifestFile::Meta},
                           Row{Keys::PublishLocation, &ManifestFile::PublishLocation},
                           Row{Keys::Compress, &ManifestFile::Compress},
                           Row{Keys::LoadableFromStreamingAssets, &ManifestFile::LoadableFromStreamingAssets},
                           Row{Keys::Hash, &ManifestFile::Hash},
                           Row{Keys::Size, &ManifestFile::Size},
                           Row{Keys::CHash, &ManifestFile::CompressedHash},
                           Row{Keys::CSize, &ManifestFile::CompressedSize}};

void readMember(const Value& from, Value& to) { to = from; }
void readMember(const Value& from, std::string& to) { to = from.isText() ? std::string(from.asText()) : std::string(); }
void readMember(const Value& from, base::OptText& to) {
  to = from.isText() ? base::OptText(std::string(from.asText())) : std::nullopt;
}
void readMember(const Value& from, int64_t& to) { to = from.isNull() ? 0 : Convert<int64_t>(from); }
void readMember(const Value& from, bool& to) { to = !from.isNull() && Convert<bool>(from); }
void readMember(const Value& from, PublishLocation& to) {
  const auto location = from.isText() ? base::parseNameIgnoringCase<PublishLocation>(from.asText()) : std::nullopt;
  if (!location) throw base::BadFormat("Unknown publish location " + Json::Serialize(from) + ".");
  to = *location;
}

// No value means that the key is left out. That loses nothing where readMember turns a missing key
// into the same default: 0 is omitted and comes back as 0. Plain strings and the publish location
// are written in every case; readFile refuses a file without a location.
std::optional<Value> unlessDefault(const Value& value) { return value.isNull() ? std::nullopt : std::optional(value); }
std::optional<Value> unlessDefault(const std::string& text) { return Value(text); }
std::optional<Value> unlessDefault(const base::OptText& text) {
  return text ? std::optional<Value>(*text) : std::nullopt;
}
std::optional<Value> unlessDefault(int64_t number) { return number == 0 ? std::nullopt : std::optional<Value>(number); }
std::optional<Value> unlessDefault(bool on) { return on ? std::optional<Value>(true) : std::nullopt; }
std::optional<Value> unlessDefault(PublishLocation location) {
  return Value(base::lowerInvariant(base::nameOf(location)));
}

template <class T, class... R>
void read(const Value& from, T& to, const std::tuple<R...>& rows) {
  // Every row is assigned, so an absent key resets its member instead of leaving the old value.
  // This matters when readGroup meets a group that already exists.
  std::apply([&](const auto&... row) { (readMember(from[row.key], to.*row.member), ...); }, rows);
}

template <class T, class... R>
base::ValueMap write(const T& from, const std::tuple<R...>& rows) {
  base::ValueMap map;
  const auto add = [&](const auto& row) {
    if (auto value = unlessDefault(from.*row.member)) map.set(row.key, std::move(*value));
  };
  std::apply([&](const auto&... row) { (add(row), ...); }, rows);
  return map;
}

// The items of a list that may be missing.
template <class F>
void each(const Value& map, std::string_view key, F&& call) {
  if (map[key].isNull()) return;
  for (const Value& item : map[key].asList()) call(item);
}

ManifestFile readFile(const Value& value) {
  ManifestFile file;
  // Checked before the table is read, because readMember would throw without saying which file is
  // meant. The path is not filled in yet, so it is read on its own for the message.
  if (value[Keys::PublishLocation].isNull()) {
    readMember(value[Keys::Path], file.Path);
    throw base::BadFormat("Failed to deserialize 'publishLocation' field for file '" + file.Path + "'.");
  }
  read(value, file, kFile);
  return file;
}

// A group may be named as a dependency before its own entry is read: it is created then, and filled later.
ManifestGroup& readGroup(const Value& value, Manifest& manifest) {
  // The reference stays in use, and pointers to groups are stored, while further groups are
  // created below. GetOrCreateGroup must therefore not move existing groups.
  ManifestGroup& group =
      manifest.GetOrCreateGroup(std::string(value[Keys::Name].isText() ? value[Keys::Name].asText() : ""));
  read(value, group, kGroup);
  // If two entries share a name, both arrive at the same object. Clearing makes the later entry
  // replace the earlier lists rather than add to them.
  group.Files.clear();
  group.Groups.clear();
  // Records whether the key was there, so that toValue can write an empty list as an empty list
  // and a missing one not at all.
  group.ListsFiles = !value[Keys::Files].isNull();
  group.ListsGroups = !value[Keys::Groups].isNull();
  each(value, Keys::Files, [&](const Value& file) { group.Files.push_back(readFile(file)); });
  each(value, Keys::Groups,
       [&](const Value& name) { group.Groups.push_back(&manifest.GetOrCreateGroup(std::string(name.asText()))); });
  return group;
}

void validateHash(const Value& value, std::string_view json) {
  const Value& hash = value[Keys::Hash];
  if (hash.isNull()) throw base::BadFormat("Manifest hash is missing or null.");
  if (!hash.isText()) {
    throw base::BadFormat("Manifest hash is a " + std::string(base::kindName(hash.kind())) +
                          " but it needs to be a string.");
  }
  const std::string_view text = hash.asText();
  // The writer digested the text with the placeholder where the hash now stands, so that state is
  // restored first. For {"hash":"ab12","meta":1} the placeholder replaces ab12, and the SHA-1 of
  // the result has to be ab12 again. The raw text counts, so changed spacing or key order fails as
  // well. An empty hash is refused before replaceAll would search for nothing.
  if (text.empty() || HashUtil::ComputeSHA1HashString(base::replaceAll(json, text, Manifest::kHashPlaceholder)) != text)
    throw base::BadFormat("Manifest hash does not match its contents.");
}

Value toValue(const ManifestGroup& group) {
  base::ValueMap map = write(group, kGroup);
  base::ValueList files, names;
  for (const ManifestFile& file : group.Files) files.emplace_back(write(file, kFile));
  for (const ManifestGroup* needed : group.Groups) names.emplace_back(needed->Name);
  if (group.ListsFiles || !files.empty()) map.set(Keys::Files, Value(std::move(files)));
  if (group.ListsGroups || !names.empty()) map.set(Keys::Groups, Value(std::move(names)));
  return Value(std::move(map));
}

// Adds to an error what was being done.
template <class F>
auto withErrorPrefix(const char* prefix, F&& work) {
  // A std::exception from the work leaves as a base::Error, with the original kept as its cause.
  // The callers open their file outside of this, so failures to open come without the prefix.
  try {
    return work();
  } catch (const std::exception& error) {
    throw base::Error(std::string(prefix) + error.what(), {std::current_exception()});
  }
}

}  // namespace

std::shared_ptr<Manifest> ManifestDeserializer::Deserialize(std::string_view json, bool validate) {
  if (json.starts_with("\xEF\xBB\xBF")) json.remove_prefix(3);  // a byte order mark, which some editors add
  const Value value = Json::Deserialize(json);
  if (!value.isMap()) throw base::BadFormat("Failed to deserialize manifest from JSON.");
  // Must follow the removal of the byte order mark, whose three bytes would change the digest, and
  // precede the building, so that no manifest is made from altered text.
  if (validate) validateHash(value, json);
  size_t groups = 0;
  // Counted before any group is created, since each mention may create one. A group that needs
  // three others counts as 4; a total of 5000 passes and 5001 is refused.
  each(value, Keys::Groups, [&](const Value& group) { groups += 1 + group[Keys::Groups].size(); });
  if (groups > kMaxGroups) throw base::BadFormat("The manifest has too many groups.");
  auto manifest = std::make_shared<Manifest>();
  read(value, *manifest, kManifest);
  manifest->ListsGroups = !value[Keys::Groups].isNull();
  each(value, Keys::Groups, [&](const Value& group) { manifest->Groups.push_back(&readGroup(group, *manifest)); });
  return manifest;
}

std::string ManifestSerializer::Serialize(const Manifest& manifest, bool humanReadable, std::string* hash) {
  // Duplicates have to be refused up front: dependencies are written by name, and readGroup would
  // merge two entries with one name.
  manifest.AssertNoDuplicateGroupNames();
  Manifest head;
  head.BuildTime = manifest.BuildTime;
  head.AppVersion = manifest.AppVersion;
  head.Hash = Manifest::kHashPlaceholder;
  head.Meta = manifest.Meta;
  base::ValueMap map = write(head, kManifest);
  base::ValueList groups;
  for (const ManifestGroup* group : manifest.Groups) groups.push_back(toValue(*group));
  if (manifest.ListsGroups || !groups.empty()) map.set(Keys::Groups, Value(std::move(groups)));

  const Value value(std::move(map));
  std::string text = humanReadable ? Json::SerializeHumanReadable(value) : Json::Serialize(value);
  if (!hash) return text;
  *hash = HashUtil::ComputeSHA1HashString(text);
  return base::replaceAll(text, Manifest::kHashPlaceholder, *hash);
}

std::shared_ptr<Manifest> ManifestUtil::LoadFromZip(StreamPtr archive, bool validate) {
  const auto files = std::make_shared<ZipFileSystem_Stream>(std::move(archive));
  return ManifestDeserializer::Deserialize(FileRef(files, Manifest::kDefaultInputFilename).ReadAll(kMaxTextBytes),
                                           validate);
}

void ManifestUtil::SaveToZip(const Manifest& manifest, base::Stream& target) {
  std::string hash;
  base::ZipWriter archive;
  // The digest itself is not used here, but passing `hash` is what makes Serialize embed it, and
  // LoadFromZip checks it by default.
  archive.add(Manifest::kDefaultInputFilename, ManifestSerializer::Serialize(manifest, false, &hash));
  archive.finish(target);
}

std::shared_ptr<Manifest> ManifestUtil::LoadFromDiskZipped(const std::string& path, bool validate) {
  const auto file = std::make_shared<base::FileStream>(path, base::FileOpen::Read);
  return withErrorPrefix("Failed to load manifest from disk: ", [&] { return LoadFromZip(file, validate); });
}

std::shared_ptr<Manifest> ManifestUtil::LoadFromDiskRaw(const std::string& path, bool validate) {
  base::FileStream file(path, base::FileOpen::Read);
  return withErrorPrefix("Failed to load raw manifest from disk: ",
                         [&] { return ManifestDeserializer::Deserialize(base::readAll(file), validate); });
}

static base::FileStream newFile(const std::string& path) {
  if (const auto folder = base::folderOf(path); !folder.empty()) base::makeFolder(std::string(folder));
  return base::FileStream(path, base::FileOpen::CreateNew);
}

void ManifestUtil::SaveToDiskZipped(const Manifest& manifest, const std::string& path) {
  base::FileStream file = newFile(path);
  withErrorPrefix("Failed to save manifest to disk: ", [&] { SaveToZip(manifest, file); });
}

void ManifestUtil::SaveToDiskRaw(const Manifest& manifest, const std::string& path, bool humanReadable,
                                 bool embedHash) {
  base::FileStream file = newFile(path);
  withErrorPrefix("Failed to save raw manifest to disk: ", [&] {
    std::string hash;
    file.write(ManifestSerializer::Serialize(manifest, humanReadable, embedHash ? &hash : nullptr));
  });
}

}  // namespace sdk::content
