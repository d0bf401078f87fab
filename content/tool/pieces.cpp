/*
 * Builds the tree of named objects for each template and turns it into a set of paths from the
 * root. `readAll` walks the folders, `Templates` reads each file once and resolves the templates
 * it uses, and `gather` writes out the paths. `hasPiece` then searches that set by the end of a
 * path.
 */
#include "content/tool/pieces.h"

#include <algorithm>
#include <map>
#include <vector>

#include "base/data/json.h"
#include "base/io/files.h"

namespace content {

namespace {

struct Piece {
  std::string name;
  std::vector<Piece> inside;

  Piece* find(std::string_view path) {
    // Without a slash this is the whole length, which marks the last name of the path.
    const size_t slash = std::min(path.find('/'), path.size());
    for (Piece& piece : inside) {
      Piece* found = piece.name != path.substr(0, slash) ? nullptr
                     : slash == path.size()              ? &piece
                                                         : piece.find(path.substr(slash + 1));
      // If the path does not start at this child, it is tried whole further down: "Rate" also
      // finds the Rate inside Coins. The search goes deep first, so a match inside an earlier
      // child wins over a later sibling.
      if (found || (found = piece.find(path))) return found;
    }
    return nullptr;
  }
};

class Templates {
 public:
  explicit Templates(std::string folder) : folder_(std::move(folder)) {}

  const Piece& read(const std::string& path) {
    // The entry exists before the file is parsed, so a template that leads back to itself gets the
    // still empty piece instead of recursing forever. References into a map stay valid while
    // nested reads add entries.
    const auto [it, isNew] = known_.try_emplace(path);
    const std::string file = base::joinPath(folder_, path + ".json");
    if (isNew && base::fileExists(file))
      it->second = make(base::parseJson(base::readText(file), {.comments = true, .uniqueNames = true}));
    return it->second;
  }

 private:
  Piece make(const base::Value& authored) {
    const base::Value* use = authored.isMap() ? authored.find("use") : nullptr;
    // A copy, so that the changes made here do not reach the known template that others use too.
    Piece piece = use && use->isText() ? read(std::string(use->asText())) : Piece();
    change(piece, authored);
    return piece;
  }

  void change(Piece& piece, const base::Value& authored) {
    if (!authored.isMap()) return;
    if (const base::Value* name = authored.find("name"); name && name->isText()) piece.name = name->asText();
    const base::Value* children = authored.find("children");
    if (!children || !children->isList()) return;
    for (const base::Value& child : children->asList()) {
      if (!child.isMap()) continue;
      const base::Value* at = child.find("at");
      if (!at) {
        // A child without "at" is new; one with "at" changes a piece that the used template
        // brought along or that was added before it.
        piece.inside.push_back(make(child));
      } else if (Piece* inner = piece.find(at->asText())) {
        change(*inner, child);
      }
    }
  }

  const std::string folder_;
  std::map<std::string, Piece> known_;
};

void gather(const Piece& piece, const std::string& parentPath, std::set<std::string>& paths) {
  const std::string path = parentPath + "/" + piece.name;
  paths.insert(path);
  for (const Piece& inner : piece.inside) gather(inner, path, paths);
}

void readAll(Templates& templates, const std::string& folder, const std::string& prefix, std::set<std::string>& paths) {
  for (const std::string& file : base::listFiles(folder)) {
    if (file.ends_with(".json")) gather(templates.read(prefix + file.substr(0, file.size() - 5)), "", paths);
  }
  for (const std::string& inner : base::listFolders(folder))
    readAll(templates, base::joinPath(folder, inner), prefix + inner + "/", paths);
}

}  // namespace

std::set<std::string> piecesIn(const std::string& templates) {
  Templates reader(templates);
  std::set<std::string> paths;
  readAll(reader, templates, "", paths);
  return paths;
}

bool hasPiece(const std::set<std::string>& pieces, std::string_view path) {
  // The slash in front makes whole names match: "Coins/Rate" fits "/Panel/Coins/Rate" but not
  // "/Panel/OldCoins/Rate". Root names match too, as their paths also begin with a slash.
  const std::string end = "/" + std::string(path);
  return std::ranges::any_of(pieces, [&](const std::string& piece) { return piece.ends_with(end); });
}

}  // namespace content
