/*
 * Holds pictures in memory, converts them from and to PNG and JPEG, and tracks which rows of a
 * texture have changed. Each change raises a version and is merged into one range of rows. A
 * reader passes the version it last copied to `changedSince` and gets that range, or all rows if
 * its copy is older than the range.
 */
#include "engine/draw/texture.h"

#include <algorithm>
#include <atomic>
#include <cstring>

#include "base/error/error.h"
#include "base/io/files.h"

#define STB_IMAGE_IMPLEMENTATION
#define STB_IMAGE_STATIC
#define STBI_ONLY_PNG
#define STBI_ONLY_JPEG
#define STBI_NO_STDIO
#define STBI_MAX_DIMENSIONS 4096  // a tiny file must not fill the memory
#define STB_IMAGE_WRITE_IMPLEMENTATION
#define STB_IMAGE_WRITE_STATIC
#pragma GCC diagnostic push
#pragma GCC diagnostic ignored "-Wunused-function"
#pragma GCC diagnostic ignored "-Wsign-compare"
#include <stb/stb_image.h>
#include <stb/stb_image_write.h>
#pragma GCC diagnostic pop

namespace engine {

// Atomic, so that threads cannot get the same number. The first is 1, which leaves 0 free.
uint64_t nextDrawId() {
  static std::atomic<uint64_t> last{0};
  return ++last;
}

Image decodeImage(std::string_view bytes) {
  int width = 0, height = 0, channels = 0;
  // The final 4 asks for four channels whatever the file has, which is what the size of the copy
  // below relies on.
  stbi_uc* data = stbi_load_from_memory(reinterpret_cast<const stbi_uc*>(bytes.data()), static_cast<int>(bytes.size()),
                                        &width, &height, &channels, 4);
  if (!data) throw base::BadFormat(std::string("the picture cannot be read: ") + stbi_failure_reason());
  Image image;
  image.width = width;
  image.height = height;
  image.rgba.assign(data, data + static_cast<size_t>(width) * height * 4);
  stbi_image_free(data);
  return image;
}

// The encoder may hand over its output in several pieces, so each is added to the string behind
// `to`.
static void append(void* to, void* data, int size) {
  static_cast<std::string*>(to)->append(static_cast<char*>(data), size);
}

std::string encodePng(const Image& image) {
  std::string bytes;
  stbi_write_png_to_func(append, &bytes, image.width, image.height, 4, image.rgba.data(), image.width * 4);
  return bytes;
}

std::string encodeJpeg(const Image& image, int quality) {
  std::string bytes;
  stbi_write_jpg_to_func(append, &bytes, image.width, image.height, 4, image.rgba.data(), quality);
  return bytes;
}

Image readImage(const std::string& path) { return decodeImage(base::readFile(path)); }
void writePng(const std::string& path, const Image& image) { base::writeFile(path, encodePng(image)); }

Texture::Texture(int width, int height, PixelFormat format)
    : width_(width), height_(height), format_(format), pixels_(rowBytes() * height) {
  endRow_ = height;
}

Texture::Texture(const Image& image)
    : width_(image.width), height_(image.height), format_(PixelFormat::Rgba), pixels_(image.rgba) {
  endRow_ = height_;
}

// Only a single pixel is held in memory; width and height describe the picture that is drawn into
// it. `pixels` therefore must not be indexed by them here.
std::shared_ptr<Texture> Texture::target(int width, int height) {
  auto texture = std::make_shared<Texture>(1, 1);
  texture->width_ = width;
  texture->height_ = height;
  texture->isTarget_ = true;
  return texture;
}

void Texture::markChanged(int firstRow, int endRow) {
  // Ranges are merged until they are uploaded: a few new letters then cost only a few rows, even in a texture full of
  // them.
  if (version_ - rangeStartVersion_ >= 64) {
    // The range starts at the version before this change. With start 1 and version 65 it restarts
    // at 65 and the version becomes 66: a copy at 65 needs just these rows, one at 64 needs all.
    rangeStartVersion_ = version_;
    firstRow_ = firstRow;
    endRow_ = endRow;
  } else {
    firstRow_ = std::min(firstRow_, firstRow);
    endRow_ = std::max(endRow_, endRow);
  }
  ++version_;
}

void Texture::changedSince(uint32_t version, int& firstRow, int& endRow) const {
  const bool isRangeKnown = version >= rangeStartVersion_;
  firstRow = isRangeKnown ? std::max(0, firstRow_) : 0;
  endRow = isRangeKnown ? std::min(height_, endRow_) : height_;
}

void Texture::extend(int width, int height) {
  // Taken before the width changes, because the old rows are found by the old stride. In an Alpha
  // texture that grows from 64 to 128 wide, row 1 moves from byte 64 to byte 128. The new size
  // must not be smaller than the old; the added area is zero.
  const size_t before = rowBytes();
  const int rows = height_;
  width_ = width;
  height_ = height;
  std::vector<uint8_t> larger(rowBytes() * static_cast<size_t>(height));
  for (size_t row = 0; row < static_cast<size_t>(rows); ++row)
    std::copy_n(&pixels_[row * before], before, &larger[row * rowBytes()]);
  pixels_ = std::move(larger);
  markChanged();
}

void Texture::replace(const Image& image) {
  width_ = image.width;
  height_ = image.height;
  format_ = PixelFormat::Rgba;
  pixels_ = image.rgba;
  ++version_;
  // Set after the version is raised, unlike in `markChanged`, so every earlier copy counts as too
  // old and gets all rows of the new picture.
  rangeStartVersion_ = version_;
  firstRow_ = 0;
  endRow_ = height_;
}

const std::shared_ptr<Texture>& missingTexture() {
  static const std::shared_ptr<Texture> texture = [] {
    Image image(8, 8);
    for (int y = 0; y < 8; ++y) {
      for (int x = 0; x < 8; ++x) {
        // Squares of four pixels: (5, 2) gives 1 + 0, so white; (5, 6) gives 1 + 1, so magenta.
        const uint8_t light = (x / 4 + y / 4) % 2 ? 255 : 0;
        const uint8_t pixel[4] = {255, light, 255, 255};
        std::memcpy(image.at(x, y), pixel, 4);
      }
    }
    auto result = std::make_shared<Texture>(image);
    result->name = "Missing";
    result->smooth = false;
    result->repeat = true;
    return result;
  }();
  return texture;
}

const std::shared_ptr<Texture>& whiteTexture() {
  static const std::shared_ptr<Texture> texture = [] {
    Image image(1, 1);
    std::memset(image.at(0, 0), 255, 4);
    auto result = std::make_shared<Texture>(image);
    result->name = "White";
    return result;
  }();
  return texture;
}

}  // namespace engine
