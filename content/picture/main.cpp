/*
 * Draws one picture from the command line. read turns the words into Options, and draw takes the
 * first meaning of the name that fits: a template of the game, stickers, a stage file, or a
 * pattern for looks. Stickers are blended into an image here; stages and looks go through a Stage
 * and the GL device. Errors travel as exceptions to main, which prints them and returns 1.
 */
#include <fnmatch.h>

#include <cmath>
#include <cstdlib>
#include <iostream>

#include "base/io/files.h"
#include "content/looks_tool/sticker.h"
#include "content/picture/game_picture.h"
#include "content/picture/stage_file.h"
#include "engine/draw/gl/device.h"

namespace {

constexpr char kHelp[] = R"(picture NAME OUT.png|OUT.jpg [--size 1080x1920] [--frames 1] [--yaw 60] [--pitch 30]
  [--view 42] [--bare 1]   of a stage: degrees from top to bottom; all of it as white card

Draws a stage, every look whose name matches, or stickers (stickers/coin), into a picture. No display is needed.
tools/picture also draws the screens of the game.
)";

struct Options {
  std::string name, out = "picture.png";
  int width = 1080, height = 1080, frames = 1;
  // A view of 0 means that none was asked for, so a stage keeps its own.
  float yaw = 60, pitch = 30, view = 0;
  bool isBare = false;
};

Options read(int count, char** words) {
  Options options;
  std::vector<std::string> arguments;
  for (int i = 1; i < count; ++i) {
    const std::string word = words[i];
    // An option at the very end gets an empty value: --size then keeps its defaults, and the
    // numbers become 0.
    const char* value = i + 1 < count ? words[i + 1] : "";
    if (word.rfind("--", 0) != 0) {
      arguments.push_back(word);
      continue;
    }
    // Steps over the value, so that it is not read as a name. This also lets a value start with a
    // minus, as in --pitch -10.
    ++i;
    if (word == "--size")
      std::sscanf(value, "%dx%d", &options.width, &options.height);
    else if (word == "--frames")
      options.frames = std::atoi(value);
    else if (word == "--yaw")
      options.yaw = static_cast<float>(std::atof(value));
    else if (word == "--pitch")
      options.pitch = static_cast<float>(std::atof(value));
    else if (word == "--view")
      options.view = static_cast<float>(std::atof(value));
    else if (word == "--bare")
      options.isBare = std::atoi(value) != 0;
    else
      throw base::BadArgument("unknown option " + word);
  }
  if (arguments.empty()) throw base::BadArgument("name a stage or a look to draw; house_* draws all houses");
  options.name = arguments[0];
  if (arguments.size() > 1) options.out = arguments[1];
  return options;
}

void write(const std::string& path, const engine::Image& image) {
  constexpr int kQuality = 92;  // no visible difference; a third of the bytes, and much faster to read
  // Any other extension is written as PNG.
  if (base::extension(path) != ".jpg") return engine::writePng(path, image);
  base::writeFile(path, engine::encodeJpeg(image, kQuality));
}

// All stickers that match, in rows on the paper of the board.
void drawStickers(const Options& options, const std::string& pattern, const content::LookBook& book) {
  content::StickerBook stickers(book);
  stickers.readFolder("content/stickers");
  std::vector<std::string> names;
  for (const std::string& name : stickers.names()) {
    // fnmatch returns 0 for a match, hence the negation.
    if (!stickers.isFilm(name) && !fnmatch(pattern.c_str(), name.c_str(), 0)) names.push_back(name);
  }
  if (names.empty()) throw base::NotFound("there is no sticker \"" + pattern + "\"");
  engine::Image sheet(options.width, options.height);
  // Bytes go red, green, blue, alpha: the paper is 190, 190, 231 and opaque.
  for (size_t i = 0; i < sheet.rgba.size(); ++i) sheet.rgba[i] = i % 4 == 3 ? 255 : i % 4 == 2 ? 231 : 190;
  // Square cells should fill the shape of the sheet: 10 stickers on 1080x1080 give a root of 3.16,
  // so 4 columns with cells of 270 pixels.
  const int columns = std::max(
      1, static_cast<int>(std::ceil(std::sqrt(static_cast<double>(names.size()) * options.width / options.height))));
  const int cell = options.width / columns;
  for (size_t i = 0; i < names.size(); ++i) {
    const engine::Image sticker = stickers.draw(names[i], cell);
    const int left = static_cast<int>(i) % columns * cell, top = static_cast<int>(i) / columns * cell;
    // Rounding up the columns does not always make the rows fit, so the last row ends at the lower
    // edge of the sheet.
    for (int y = 0; y < cell && top + y < sheet.height; ++y) {
      for (int x = 0; x < cell; ++x) {
        const uint8_t* from = sticker.at(x, y);
        uint8_t* to = sheet.at(left + x, top + y);
        // Blends by the sticker's alpha: 255 at alpha 128 over paper of 190 gives 222. The sheet's
        // own alpha stays 255.
        for (int c = 0; c < 3; ++c) to[c] = static_cast<uint8_t>((from[c] * from[3] + to[c] * (255 - from[3])) / 255);
      }
    }
  }
  write(options.out, sheet);
  std::cout << options.out << ": " << names.size() << " stickers\n";
}

void draw(const Options& options, const std::string& builtIn) {
  const content::GamePictureOptions game{options.name,   options.out, options.width, options.height,
                                         options.frames, builtIn,     options.yaw,   options.pitch};
  // Asked first, so a template wins over a stage or look of the same name.
  if (content::isTemplate(game)) return content::drawGame(game);
  content::LookBook book;
  book.readFolder("content/looks");
  constexpr std::string_view kStickers = "stickers/";
  if (options.name.rfind(kStickers, 0) == 0) return drawStickers(options, options.name.substr(kStickers.size()), book);
  content::LookCache looks(book, base::joinPath(builtIn, "../baked"));
  content::Stage stage(looks);
  // Set before the stage is read or the sheet is laid out: a stage file may replace these angles,
  // and addSheet arranges its rows by them.
  stage.aim.yaw = options.yaw;
  stage.aim.pitch = options.pitch;
  const std::string file = "content/stages/" + options.name + ".json";
  if (base::isPlainName(options.name) && base::fileExists(file)) {
    content::readStage(file, book, stage);
    // Set after readStage, so that the command line wins over the view in the file.
    if (options.view > 0) stage.aim.view = options.view;
    stage.isBare = options.isBare;
  } else {
    std::vector<std::string> names;
    for (const std::string& name : book.names()) {
      if (!fnmatch(options.name.c_str(), name.c_str(), 0)) names.push_back(name);
    }
    if (names.empty()) throw base::NotFound("there is no stage and no look \"" + options.name + "\"");
    stage.addSheet(names, static_cast<float>(options.width) / static_cast<float>(options.height));
  }

  // GL calls need a context, so this stands before the device and, being destroyed in reverse
  // order, outlives it.
  const engine::gl::Offscreen context;
  engine::gl::Device device;
  engine::DrawCost cost;
  // Each round draws over the last, so the picture and the costs are those of the final frame, at
  // (frames - 1) / 60 seconds.
  for (int i = 0; i < options.frames; ++i) {
    const float aspect = static_cast<float>(options.width) / static_cast<float>(options.height);
    cost = device.draw(stage.frame(aspect, static_cast<float>(i) / 60), options.width, options.height);
  }
  write(options.out, device.picture());
  std::cout << options.out << ": " << cost.calls << " draw calls, " << cost.triangles << " triangles and "
            << cost.shadowTriangles << " for shadows\n";
}

}  // namespace

int main(int count, char** words) {
  if (count == 2 && (words[1] == std::string("--help") || words[1] == std::string("-h"))) {
    std::cout << kHelp;
    return 0;
  }
  try {
    // Built content is looked for beside the program, while looks, stages and stickers are read
    // relative to the working folder.
    draw(read(count, words), base::joinPath(base::folderOf(words[0]), "content/built-in"));
    return 0;
  } catch (const base::Error& error) {
    std::cerr << error.message() << "\n";
    return 1;
  }
}
