// Bundles: zip files whose directory serves as the index.
#include <zip.h>

#include <algorithm>

#include "base/error/error.h"
#include "base/io/files.h"
#include "base/io/zip.h"
#include "engine/scene/assets.h"

namespace engine {

namespace {

class ZipBundle final : public AssetSource {
 public:
  explicit ZipBundle(const std::string& path) : AssetSource(path), archive_(open(path)) {
    for (const base::ZipEntry& entry : archive_.entries()) {
      if (!entry.name.ends_with('/')) list(entry.name, true);
    }
  }

 protected:
  std::string read(const std::string& file) override { return archive_.read(file); }

 private:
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
  const std::string beside = path + ".temp";
  int code = 0;
  zip_t* zip = zip_open(beside.c_str(), ZIP_CREATE | ZIP_TRUNCATE, &code);
  if (!zip) throw base::IoError(base::IoKind::Other, "The bundle " + path + " cannot be written.");
  for (const auto& [file, bytes] : files) {
    zip_source_t* source = zip_source_buffer(zip, bytes.data(), bytes.size(), 0);
    const zip_int64_t index = source ? zip_file_add(zip, file.c_str(), source, ZIP_FL_ENC_UTF_8) : -1;
    if (index < 0) {
      if (source) zip_source_free(source);
      const std::string cause = zip_strerror(zip);
      zip_discard(zip);
      throw base::BadArgument("The bundle " + path + " cannot take " + file + ": " + cause);
    }
    const std::string_view extension = base::extension(file);  // pictures and sounds are packed already
    zip_set_file_compression(zip, index, extension == ".png" || extension == ".ogg" ? ZIP_CM_STORE : ZIP_CM_DEFLATE, 0);
    zip_file_set_mtime(zip, index, 315532800, 0);  // the same content gives the same file
  }
  if (zip_close(zip) != 0) {
    const std::string cause = zip_strerror(zip);
    zip_discard(zip);
    throw base::IoError(base::IoKind::Other, "The bundle " + path + " cannot be written: " + cause);
  }
  base::moveFile(beside, path);
}

}  // namespace engine
