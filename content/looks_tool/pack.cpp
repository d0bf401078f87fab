#include "content/looks_tool/pack.h"

#include "base/io/files.h"
#include "content/looks_tool/building_files.h"
#include "content/looks_tool/shelf.h"
#include "content/looks_tool/sticker.h"

namespace content {

namespace {
constexpr int kStickerSize = 192;  // enough for the largest icon on a tablet
constexpr int kTextureSize = 64;

// The template that shows a look: others put it in with {"use": "models/house_1"}. A yard is a child "Ground" of its
// own, so that it can be switched off. The many fields of a valley are shown together.
std::string model(const std::string& name, const engine::Mesh& mesh, bool ground) {
  const auto components = [&](const std::string& part) {
    return R"("components": [{"type": "MeshFilter", "mesh": {"asset": "looks/)" + name +
           R"("}}, {"type": "MeshRenderer", "materials": [{"asset": "materials/)" + (ground ? "ground" : "model") +
           "\"}]" + part + "}]";
  };
  if (mesh.parts().size() != 2) return R"({"name": "Model", )" + components("") + "}\n";
  return R"({"name": "Model", )" + components(R"(, "part": 0)") + R"(, "children": [{"name": "Ground", )" +
         components(R"(, "part": 1, "throwsShadow": false)") + "}]}\n";
}
}  // namespace

std::vector<std::pair<std::string, std::string>> packLooks(const std::string& contentFolder, const std::string& kept) {
  LookBook book;
  book.readFolder(base::joinPath(contentFolder, "looks"));
  StickerBook stickers(book);
  stickers.readFolder(base::joinPath(contentFolder, "stickers"));
  LookShelf shelf(book, kept);
  shelf.prepare(book.names());
  std::vector<std::pair<std::string, std::string>> files;
  for (const std::string& name : book.names()) {
    files.emplace_back("looks/" + name + ".mesh", engine::writeMesh(*shelf.get(name)));
    files.emplace_back("models/" + name + ".json", model(name, *shelf.get(name), book.isGround(name)));
  }
  addBuildingFiles(book, shelf, files);
  for (const std::string& name : stickers.names()) {
    if (stickers.isTexture(name)) {
      files.emplace_back("textures/" + name + ".texture", engine::encodePng(stickers.draw(name, kTextureSize)));
    } else {
      files.emplace_back("stickers/" + name + ".png", engine::encodePng(stickers.draw(name, kStickerSize)));
    }
  }
  return files;
}

}  // namespace content
