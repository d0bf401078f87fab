// Pictures as plain data. The drawing side uploads them to graphics memory when their version has changed.
#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

namespace engine {

// A number that is unique within the run; the drawing side finds its copies by it.
uint64_t nextDrawId();

// Such a number as a member: copies get a new one, and so does an object that is assigned to.
class DrawId {
 public:
  DrawId() = default;
  DrawId(const DrawId&) {}
  DrawId& operator=(const DrawId&) {
    value_ = nextDrawId();
    return *this;
  }
  operator uint64_t() const { return value_; }

 private:
  uint64_t value_ = nextDrawId();
};

// Eight bits a channel, red first, rows from the top.
struct Image {
  int width = 0, height = 0;
  std::vector<uint8_t> rgba;

  Image() = default;
  Image(int w, int h) : width(w), height(h), rgba(static_cast<size_t>(w) * h * 4) {}
  uint8_t* at(int x, int y) { return &rgba[(static_cast<size_t>(y) * width + x) * 4]; }
  const uint8_t* at(int x, int y) const { return &rgba[(static_cast<size_t>(y) * width + x) * 4]; }
};

Image decodeImage(std::string_view bytes);  // PNG or JPEG; throws BadFormat
std::string encodePng(const Image& image);
std::string encodeJpeg(const Image& image, int quality);
Image readImage(const std::string& path);
void writePng(const std::string& path, const Image& image);

enum class PixelFormat : uint8_t {
  Rgba,
  Alpha,  // one byte a pixel: white with this opacity; for letters
};

class Texture {
 public:
  Texture(int width, int height, PixelFormat format = PixelFormat::Rgba);
  explicit Texture(const Image& image);
  // Creates a texture that cameras can draw into.
  static std::shared_ptr<Texture> target(int width, int height);

  std::string name;
  bool smooth = true;
  bool repeat = false;
  bool mipmaps = false;

  int width() const { return width_; }
  int height() const { return height_; }
  PixelFormat format() const { return format_; }
  bool isTarget() const { return isTarget_; }

  // Rows from the top. Call `markChanged` after writing.
  uint8_t* pixels() { return pixels_.data(); }
  const uint8_t* pixels() const { return pixels_.data(); }
  size_t rowBytes() const { return static_cast<size_t>(width_) * (format_ == PixelFormat::Rgba ? 4 : 1); }
  void markChanged() { markChanged(0, height_); }
  void markChanged(int firstRow, int endRow);  // only these rows
  void replace(const Image& image);            // may change the size
  void extend(int width, int height);          // to the right and downwards; what it shows stays

  uint64_t id() const { return id_; }
  uint32_t version() const { return version_; }
  // Rows written since the version that is given, as far as this is known; else all.
  void changedSince(uint32_t version, int& firstRow, int& endRow) const;

 private:
  int width_, height_;
  PixelFormat format_;
  bool isTarget_ = false;
  DrawId id_;
  uint32_t version_ = 1, rangeStartVersion_ = 1;
  int firstRow_ = 0, endRow_ = 0;
  std::vector<uint8_t> pixels_;
};

// Shown in place of a missing picture: a magenta and white checkerboard.
const std::shared_ptr<Texture>& missingTexture();
const std::shared_ptr<Texture>& whiteTexture();

}  // namespace engine
