/*
 * Compares a drawn picture with its approved PNG, pixel by pixel, and returns an empty text or a
 * message. In write mode it stores the picture instead and answers as for a match. A missing file,
 * another size or too many wrong pixels each leave the new picture behind. All paths are relative
 * to the working directory.
 */
#include "tests/kit/pictures/golden.h"

#include <cstdlib>

#include "base/io/files.h"

namespace tests {

std::string differenceFromGolden(const engine::Image& picture, std::string_view name) {
  const std::string golden = "tests/golden/" + std::string(name) + ".png";
  const char* mode = std::getenv("CITY_GOLDEN");
  if (mode && std::string_view(mode) == "write") {
    base::makeFolder("tests/golden");
    engine::writePng(golden, picture);
    return {};
  }
  const std::string path = "build/pictures/" + std::string(name);
  const auto savePicture = [&] {
    base::makeFolder(std::string(base::folderOf(path)));
    engine::writePng(path + ".png", picture);
  };
  if (!base::fileExists(golden)) {
    savePicture();
    return "no approved picture " + golden + "; the new one is " + path + ".png";
  }
  const engine::Image old = engine::readImage(golden);
  // The loop below reads both pictures with one index, so their sizes must be equal.
  if (old.width != picture.width || old.height != picture.height) {
    savePicture();
    return "another size than " + golden;
  }
  constexpr int kSlight = 24;           // of 255, in one channel
  constexpr double kFewPixels = 0.004;  // share of all pixels
  engine::Image difference(old.width, old.height);
  size_t wrong = 0;
  for (size_t i = 0; i < old.rgba.size(); i += 4) {
    int largest = 0;
    // Alpha is not compared. A channel of 100 against 124 still passes; against 125 the pixel is
    // wrong.
    for (int c = 0; c < 3; ++c) largest = std::max(largest, std::abs(old.rgba[i + c] - picture.rgba[i + c]));
    wrong += largest > kSlight;
    // Dividing by 6 halves the average, so white becomes 127 and the red of wrong pixels stands
    // out.
    const auto grey = static_cast<uint8_t>((old.rgba[i] + old.rgba[i + 1] + old.rgba[i + 2]) / 6);
    difference.rgba[i] = largest > kSlight ? 255 : grey;
    difference.rgba[i + 1] = difference.rgba[i + 2] = largest > kSlight ? 0 : grey;
    difference.rgba[i + 3] = 255;
  }
  // There are four values per pixel: 10 wrong ones of 1000 give 10 * 4 / 4000 = 0.01, which is too
  // many.
  const double part = static_cast<double>(wrong) * 4 / static_cast<double>(old.rgba.size());
  if (part <= kFewPixels) return {};
  savePicture();
  engine::writePng(path + ".difference.png", difference);
  return std::to_string(part * 100) + " % of the pixels differ; see " + path + ".png and .difference.png";
}

}  // namespace tests
