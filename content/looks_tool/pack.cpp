/*
 * Builds the whole output in memory as pairs of relative path and bytes, then writes it. Each look
 * gives a mesh and a template, the files of buildings follow, and each sticker becomes a film, a
 * texture or an icon, taken from the cache folder if it was drawn before. On writing, the folder
 * in a path decides which root it goes to, and other files found in those folders are deleted.
 */
#include "content/looks_tool/pack.h"

#include <set>

#include "base/data/hash.h"
#include "base/io/files.h"
#include "content/looks_tool/building_files.h"
#include "content/looks_tool/look_cache.h"
#include "content/looks_tool/sticker.h"

namespace content {

namespace {
constexpr int kStickerSize = 192;  // enough for the largest icon on a tablet
constexpr int kTextureSize = 64;
constexpr int kFilmHeight = 80;

// The template that shows a look: others put it in with {"use": "models/house_1"}.
std::string model(const std::string& name, bool isGround) {
  return R"({"name": "Model", "components": [{"type": "MeshFilter", "mesh": {"asset": "looks/)" + name +
         R"("}}, {"type": "MeshRenderer", "materials": [{"asset": "materials/)" + (isGround ? "ground" : "model") +
         "\"}]}]}\n";
}
}  // namespace

std::vector<std::pair<std::string, std::string>> packLooks(const std::string& contentFolder,
                                                           const std::string& cacheFolder) {
  LookBook book;
  book.readFolder(base::joinPath(contentFolder, "looks"));
  StickerBook stickers(book);
  stickers.readFolder(base::joinPath(contentFolder, "stickers"));
  LookCache cache(book, cacheFolder);
  // Makes the meshes in parallel, so that get() below finds them ready. It also makes the cache
  // folder, which addPicture() needs later.
  cache.prepare(book.names());
  std::vector<std::pair<std::string, std::string>> files;
  for (const std::string& name : book.names()) {
    files.emplace_back("looks/" + name + ".mesh", engine::writeMesh(*cache.get(name)));
    files.emplace_back("models/" + name + ".json", model(name, book.isGround(name)));
  }
  addBuildingFiles(book, cache, files);
  const auto addPicture = [&](const std::string& path, const std::string& name, const auto& draw) {
    // The hash follows the source of the sticker, so a changed source leads to a new file. The
    // extension keeps a film and an icon with equal hashes apart.
    const std::string kept =
        base::joinPath(cacheFolder, base::hex(base::sha1(stickers.source(name))) + std::string(base::extension(path)));
    const bool isKept = !cacheFolder.empty() && base::fileExists(kept);
    // `draw` runs only if no kept picture is found.
    files.emplace_back(path, isKept ? base::readFile(kept) : draw());
    if (!cacheFolder.empty() && !isKept) base::replaceFile(kept, files.back().second, base::Flush::Never);
  };
  for (const std::string& name : stickers.names()) {
    const auto drawn = [&](int size) { return engine::encodePng(stickers.draw(name, size)); };
    // A film is tested first, so a sticker that is both film and texture becomes a film.
    if (stickers.isFilm(name)) {
      addPicture("videos/" + name + ".video", name, [&] { return stickers.film(name, kFilmHeight); });
    } else if (stickers.isTexture(name)) {
      addPicture("textures/" + name + ".texture", name, [&] { return drawn(kTextureSize); });
    } else {
      addPicture("stickers/" + name + ".png", name, [&] { return drawn(kStickerSize); });
    }
  }
  return files;
}

void writeLooks(const std::string& contentFolder, const std::string& builtIn, const std::string& delivered,
                const std::string& cacheFolder) {
  const auto files = packLooks(contentFolder, cacheFolder);
  // No other part of the build writes into these folders.
  const auto fill = [&](const std::string& root, std::initializer_list<const char*> folders) {
    for (const char* folder : folders) {
      const std::string folderPath = base::joinPath(root, folder);
      base::makeFolder(folderPath);
      const std::vector<std::string> before = base::listFiles(folderPath);
      // Starts with the files present before; each one written is struck out, and what remains is
      // deleted.
      std::set<std::string> old(before.begin(), before.end());
      for (const auto& [path, bytes] : files) {
        if (base::folderOf(path) != folder) continue;
        base::replaceFile(base::joinPath(root, path), bytes, base::Flush::Never);
        old.erase(std::string(base::fileName(path)));
      }
      for (const std::string& name : old) base::removeFile(base::joinPath(folderPath, name));
    }
  };
  // A path whose folder stands in neither list is written nowhere, so a new kind of file needs an
  // entry here.
  fill(builtIn, {"looks", "models", "stickers", "textures", "Prefabs/Buildings"});
  fill(delivered, {"Buildings", "videos"});
}

}  // namespace content
