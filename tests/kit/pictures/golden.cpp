#include "tests/kit/pictures/golden.h"

#include <cstdlib>

#include "base/io/files.h"

namespace tests {

std::string differenceFromGolden(const engine::Image& picture, std::string_view name) {
  const std::string golden = "tests/golden/" + std::string(name) + ".png";
  const char* wish = std::getenv("CITY_GOLDEN");
  if (wish && std::string_view(wish) == "write") {
    base::makeFolder("tests/golden");
    engine::writePng(golden, picture);
    return {};
  }
  const std::string seen = "build/pictures/" + std::string(name);
  const auto keep = [&] {
    base::makeFolder(std::string(base::folderOf(seen)));
    engine::writePng(seen + ".png", picture);
  };
  if (!base::fileExists(golden)) {
    keep();
    return "no approved picture " + golden + "; the new one is " + seen + ".png";
  }
  const engine::Image old = engine::readImage(golden);
  if (old.width != picture.width || old.height != picture.height) {
    keep();
    return "another size than " + golden;
  }
  constexpr int kSlight = 24;           // of 255, in one channel
  constexpr double kFewPixels = 0.004;  // share of all pixels
  engine::Image difference(old.width, old.height);
  size_t wrong = 0;
  for (size_t i = 0; i < old.rgba.size(); i += 4) {
    int most = 0;
    for (int c = 0; c < 3; ++c) most = std::max(most, std::abs(old.rgba[i + c] - picture.rgba[i + c]));
    wrong += most > kSlight;
    const auto grey = static_cast<uint8_t>((old.rgba[i] + old.rgba[i + 1] + old.rgba[i + 2]) / 6);
    difference.rgba[i] = most > kSlight ? 255 : grey;
    difference.rgba[i + 1] = difference.rgba[i + 2] = most > kSlight ? 0 : grey;
    difference.rgba[i + 3] = 255;
  }
  const double part = static_cast<double>(wrong) * 4 / static_cast<double>(old.rgba.size());
  if (part <= kFewPixels) return {};
  keep();
  engine::writePng(seen + ".difference.png", difference);
  return std::to_string(part * 100) + " % of the pixels differ; see " + seen + ".png and .difference.png";
}

}  // namespace tests
