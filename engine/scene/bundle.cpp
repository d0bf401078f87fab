// Bundles: zip files whose directory serves as the index.
#include <zip.h>

#include <algorithm>

#include "base/error/error.h"
#include "base/io/files.h"
#include "engine/scene/assets.h"

namespace engine {

namespace {

constexpr uint64_t kLargestFile = 256 << 20;

class ZipBundle final : public AssetSource {
 public:
  explicit ZipBundle(const std::string& path) : AssetSource(path) {
    int code = 0;
    zip_ = zip_open(path.c_str(), ZIP_RDONLY | ZIP_CHECKCONS, &code);
    if (!zip_) {
      zip_error_t error;
      zip_error_init_with_code(&error, code);
      const std::string cause = zip_error_strerror(&error);
      zip_error_fini(&error);
      if (!base::fileExists(path)) throw base::IoError(base::IoKind::NotFound, path + ": there is no such bundle");
      throw base::BadFormat(path + ": " + cause);
    }
    const zip_int64_t count = zip_get_num_entries(zip_, 0);
    for (zip_int64_t i = 0; i < count; ++i) {
      const char* file = zip_get_name(zip_, i, 0);
      if (file && !std::string_view(file).ends_with('/')) list(file, true);
    }
  }
  ~ZipBundle() override { zip_discard(zip_); }

 protected:
  std::string read(const std::string& file) override {
    const auto fail = [&](const std::string& cause) { throw base::BadFormat(name() + ", " + file + ": " + cause); };
    zip_stat_t facts;
    if (zip_stat(zip_, file.c_str(), 0, &facts) != 0) fail(zip_strerror(zip_));
    if (facts.size > kLargestFile) fail("too large");
    const std::unique_ptr<zip_file_t, int (*)(zip_file_t*)> entry(zip_fopen(zip_, file.c_str(), 0), zip_fclose);
    if (!entry) fail(zip_strerror(zip_));
    std::string bytes(facts.size, '\0');
    size_t at = 0;
    while (at < bytes.size()) {
      const zip_int64_t got = zip_fread(entry.get(), bytes.data() + at, bytes.size() - at);
      if (got <= 0) fail("damaged or cut off");
      at += static_cast<size_t>(got);
    }
    char beyond;  // the checksum is compared at the end
    if (zip_fread(entry.get(), &beyond, 1) != 0) fail("damaged");
    return bytes;
  }

 private:
  zip_t* zip_ = nullptr;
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
