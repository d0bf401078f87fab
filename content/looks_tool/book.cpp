/*
 * Gathers authored JSON files into tables of colours, parts, looks, buildings and templates, and
 * answers questions from them. Parts and looks stay raw JSON until a build, when a Builder walks
 * through them and looks up other names in the same tables. A look may use parts from any file, so
 * all files should be read before the first build. The texts are kept as well, so that errors can
 * point to a file and line.
 */
#include "content/looks_tool/book.h"

#include <algorithm>

#include "base/data/hash.h"
#include "base/data/json.h"
#include "base/error/error.h"
#include "base/io/files.h"
#include "content/looks_tool/builder.h"

namespace content {

std::vector<std::string> AuthoredFiles::listIn(const std::string& folder) {
  std::vector<std::string> names = base::listFiles(folder);
  std::erase_if(names, [&](const std::string& name) {
    const std::string_view kind = base::extension(name);
    if (kind == ".png" || kind == ".jpg" || kind == ".svg")
      throw base::BadFormat(std::string(base::fileName(folder)) + "/" + name +
                            ": pictures can't be used. Describe them in a .json file there, like the others");
    // Files of other kinds are dropped silently; only the pictures above stop the reading.
    return kind != ".json";
  });
  return names;
}

std::string AuthoredFiles::placeOf(const std::vector<std::string_view>& path) const {
  // The first file that has the member wins, in the order they were added. The result ends in ": "
  // so that callers can put it straight before a message, and an empty one leaves the message
  // whole.
  for (const auto& [file, text] : texts_) {
    if (const int line = base::lineOfMember(text, path)) return file + ":" + std::to_string(line) + ": ";
  }
  return {};
}

void LookBook::read(std::string_view text, const std::string& file) {
  const base::Value document = base::parseAuthoredJson(text, file);
  // Added before the checks below, as their messages look up the line in this very text.
  files_.add(file, text);
  constexpr std::string_view kSections[] = {"colors", "ground", "buildings", "templates", "parts", "looks"};
  for (const auto& [name, section] : document.asMap()) {
    if (std::ranges::find(kSections, name.view()) == std::end(kSections))
      throw base::BadFormat(files_.placeOf({name}) + "\"" + name.str() +
                            "\" must be inside \"looks\": {...}, or inside \"parts\": {...} if other looks use it");
  }
  if (const base::Value* colors = document.find("colors")) {
    // A later file replaces a colour of the same name, unlike parts and looks. The code itself is
    // only checked when color() reads it.
    for (const auto& [name, value] : colors->asMap()) colors_[std::string(std::string_view(name))] = value.asText();
  }
  if (const base::Value* ground = document.find("ground")) {
    for (const base::Value& name : ground->asList()) ground_.emplace(name.asText());
  }
  if (const base::Value* buildings = document.find("buildings")) {
    for (const auto& [name, looks] : buildings->asMap()) {
      // Lists for the same building add up across files.
      for (const base::Value& look : looks.asList())
        buildings_[std::string(std::string_view(name))].emplace_back(look.asText());
    }
  }
  if (const base::Value* templates = document.find("templates")) {
    for (const auto& [look, path] : templates->asMap()) templates_[std::string(std::string_view(look))] = path.asText();
  }
  const auto take = [&](std::string_view key, auto& into) {
    const base::Value* found = document.find(key);
    if (!found) return;
    for (const auto& [name, value] : found->asMap()) {
      // emplace() keeps an existing entry, so a second definition is noticed even if it comes from
      // another file. Parts and looks are separate tables, and a name may occur in both.
      if (!into.emplace(std::string_view(name), value).second)
        throw base::BadFormat(file + ": \"" + std::string(std::string_view(name)) + "\" is defined twice");
    }
  };
  take("parts", parts_);
  take("looks", looks_);
}

void LookBook::readFolder(const std::string& folder) {
  for (const std::string& name : AuthoredFiles::listIn(folder))
    read(base::readText(base::joinPath(folder, name)), name);
}

std::string LookBook::templateOf(const std::string& look) const {
  auto found = templates_.find(look);
  // Falls back to the name before the first underscore: "cottage_red" takes the template of
  // "cottage" unless it has its own.
  if (found == templates_.end()) found = templates_.find(look.substr(0, look.find('_')));
  return found == templates_.end() ? "board/building" : found->second;
}

std::vector<std::string> LookBook::names() const {
  std::vector<std::string> out;
  for (const auto& [name, look] : looks_) out.push_back(name);
  return out;
}

Shape LookBook::build(const std::string& name, Form form) const {
  const bool isFar = form == Form::Far;
  const auto found = looks_.find(name);
  if (found == looks_.end()) throw base::NotFound("there is no look \"" + name + "\"");
  constexpr float kSpeck = 0.035f;  // share of the whole: a few pixels where the far form begins, and soon none
  try {
    // The far form is measured against the full one, which is therefore built first; that inner
    // call asks for Form::Full and so goes no deeper. If the largest side is 2, solids smaller
    // than 0.07 are left out.
    const float minFarSize = isFar ? kSpeck * build(name).largestSide() : 0;
    // A fresh Builder each time starts the random numbers anew from the name, so that a look comes
    // out the same at every build.
    return Builder(*this, name, isFar, minFarSize).buildLook(found->second);
  } catch (const base::Error& error) {
    throw base::BadFormat(files_.placeOf({"looks", name}) + "look " + name + ": " + error.message());
  }
}

Land LookBook::land(const std::string& name) const {
  const auto found = looks_.find(name);
  const base::Value* form = found == looks_.end() ? nullptr : found->second.find("land");
  if (!form) throw base::NotFound("there is no land \"" + name + "\"");
  // Only the form of the land is read. The piece's own `at`, `turn` and `scale` are not applied,
  // so heights are in the land's own coordinates.
  return Land(Builder(*this, name).landPlan(*form));
}

std::string_view LookBook::codeOfColor(std::string_view name) const {
  const auto found = colors_.find(name);
  // Returning an unknown name unchanged lets a literal "#RRGGBB" pass through color(). The view
  // points into the table or into the caller's text and lives no longer than that.
  return found == colors_.end() ? name : found->second;
}

glm::vec3 LookBook::color(std::string_view name) const {
  const std::string_view text = codeOfColor(name);
  if (text.size() != 7 || text[0] != '#')
    throw base::BadFormat("there is no colour \"" + std::string(name) + "\": looks/colors.json names them all");
  const std::string bytes = base::fromHex(std::string(text.substr(1)));
  // char may be signed, and without the cast FF would become negative. "#FFF1D8" gives 1, 0.945
  // and 0.847.
  const auto part = [&bytes](int i) { return static_cast<float>(static_cast<unsigned char>(bytes[i])) / 255; };
  return {part(0), part(1), part(2)};
}

}  // namespace content
