// Bundles: zip files whose directory serves as the index.
#include "engine/scene/bundle.h"

#include "base/error/error.h"
#include "base/io/files.h"
#include "base/io/zip.h"
#include "engine/scene/assets.h"

namespace engine {

namespace {

// The directory is read when the bundle is opened; a file is unpacked only when read asks for it.
class ZipBundle final : public AssetSource {
 public:
  explicit ZipBundle(const std::string& path) : AssetSource(path), archive_(open(path)) {
    for (const base::ZipEntry& entry : archive_.entries()) {
      // Names that end in a slash are folders in a zip and hold no data.
      if (!entry.name.ends_with('/')) addFile(entry.name, FoundBy::PathOrName);
    }
  }

 protected:
  std::string read(const std::string& file) override { return archive_.read(file, kMaxBundledFileBytes); }

 private:
  // Static, as it runs before archive_ exists. It adds the path to a format error, which would not
  // otherwise name the bundle.
  static base::ZipReader open(const std::string& path) try {
    return base::ZipReader(std::make_shared<base::FileStream>(path, base::FileOpen::Read));
  } catch (const base::BadFormat& error) {
    throw base::BadFormat(path + ": " + error.message());
  }
  base::ZipReader archive_;
};

}  // namespace

std::shared_ptr<Bundle> openBundle(const std::string& path) { return std::make_shared<ZipBundle>(path); }

void writeBundle(const std::string& path, const std::vector<std::pair<std::string, std::string>>& files) {
  base::ZipWriter archive;
  for (const auto& [file, bytes] : files) archive.add(file, bytes);
  // The archive is written beside the target and moved at the end, so a failure while writing
  // leaves an existing bundle untouched.
  const std::string newFile = path + ".temp";
  base::FileStream target(newFile, base::FileOpen::Create);
  archive.finish(target);
  base::moveFile(newFile, path);
}

}  // namespace engine
