// The text form of a manifest, and the archive in which it travels.
#pragma once

#include "sdk/content/manifest.h"

namespace sdk::content {

struct ManifestSerializationKeys {
  static constexpr std::string_view BuildTime = "buildTime", AppVersion = "appVersion", Hash = "hash", Meta = "meta",
                                    Groups = "groups", Name = "name", Files = "files", Path = "path",
                                    PublishLocation = "publishLocation", Compress = "compress",
                                    LoadableFromStreamingAssets = "loadableFromStreamingAssets", Size = "size",
                                    CHash = "chash", CSize = "csize";
};

struct ManifestDeserializer {
  // Throws BadFormat unless the text is a complete manifest; with `validateHash` also if the text was changed.
  static std::shared_ptr<Manifest> Deserialize(std::string_view json, bool validateHash);
};

struct ManifestSerializer {
  // With `hash`, the text includes its own hash, which is also returned there; otherwise its place stays empty.
  static std::string Serialize(const Manifest& manifest, bool humanReadable = false, std::string* hash = nullptr);
};

struct ManifestUtil {
  static std::shared_ptr<Manifest> LoadFromZip(StreamPtr archive, bool validateHash = true);
  static void SaveToZip(const Manifest& manifest, base::Stream& target);

  // For tools, with file paths. Files to be written must not exist yet.
  static std::shared_ptr<Manifest> LoadFromDiskZipped(const std::string& path, bool validateHash = true);
  static std::shared_ptr<Manifest> LoadFromDiskRaw(const std::string& path, bool validateHash = true);
  static void SaveToDiskZipped(const Manifest& manifest, const std::string& path);
  static void SaveToDiskRaw(const Manifest& manifest, const std::string& path, bool humanReadable, bool embedHash);
};

}  // namespace sdk::content
