/*
 * Packs JPEG frames into one file and plays them back on a texture. `VideoFile` reads the table of
 * sizes once and then decodes single frames on demand. `VideoPlayer` opens it in `prepare`, adds
 * up time in `move` and replaces the texture's picture when the frame number changes.
 */
#include "engine/draw/video.h"

#include <algorithm>
#include <cmath>
#include <cstring>

#include "base/error/error.h"
#include "base/io/files.h"
#include "engine/draw/shader.h"

namespace engine {

namespace {
// Written and read as raw bytes, followed by four bytes of size for each frame and then the
// pictures. With three frames the first picture starts at 12 + 12 = 24.
struct VideoHeader {
  char mark[4] = {'V', 'I', 'D', '1'};
  float framesPerSecond = 0;
  uint32_t count = 0;
};
constexpr uint32_t kMaxFrames = 1'000'000;
}  // namespace

std::string packVideo(std::span<const Image> frames, float framesPerSecond, int quality) {
  std::vector<uint32_t> sizes;
  std::string pictures;
  for (const Image& frame : frames) {
    const std::string bytes = encodeJpeg(frame, quality);
    sizes.push_back(static_cast<uint32_t>(bytes.size()));
    pictures += bytes;
  }
  VideoHeader header;
  header.framesPerSecond = framesPerSecond;
  header.count = static_cast<uint32_t>(frames.size());
  std::string out(reinterpret_cast<const char*>(&header), sizeof header);
  out.append(reinterpret_cast<const char*>(sizes.data()), sizes.size() * 4);
  return out + pictures;
}

VideoFile::VideoFile(const std::string& path) : path_(path), file_(path, std::ios::binary) {
  const auto fileBytes = static_cast<uint64_t>(base::fileSize(path));  // throws if the file is missing
  VideoHeader header;
  file_.read(reinterpret_cast<char*>(&header), sizeof header);
  // Written as a negation so that a rate that is not a number fails too. At least one frame is
  // required, which `frameAt` needs for its range.
  if (!file_ || std::memcmp(header.mark, VideoHeader().mark, 4) || !(header.framesPerSecond > 0) || !header.count ||
      header.count > kMaxFrames) {
    throw base::BadFormat(path + " is not a video");
  }
  std::vector<uint32_t> sizes(header.count);
  file_.read(reinterpret_cast<char*>(sizes.data()), static_cast<std::streamsize>(sizes.size() * 4));
  uint64_t from = sizeof header + sizes.size() * 4;
  for (const uint32_t size : sizes) {
    frames_.push_back({from, size});
    from += size;
  }
  // The sizes must add up to exactly the length of the file, so no frame can reach past its end.
  if (!file_ || from != fileBytes) throw base::BadFormat("the video " + path + " is cut off or too long");
  framesPerSecond_ = header.framesPerSecond;
}

int VideoFile::frameAt(float seconds) const {
  // The small addition makes up for rounding: 6.9999 still gives frame 7. At the very end, 50 of
  // 50 frames gives 49.
  return std::clamp(static_cast<int>(seconds * framesPerSecond_ + 1e-3f), 0, count() - 1);
}

Image VideoFile::read(int frame) {
  const Piece& piece = frames_.at(frame);
  std::string bytes(piece.size, '\0');
  // A stream that has failed once refuses further reads until it is cleared.
  file_.clear();
  file_.seekg(static_cast<std::streamoff>(piece.from));
  file_.read(bytes.data(), piece.size);
  if (!file_) throw base::BadFormat("the video " + path_ + " can no longer be read");
  return decodeImage(bytes);
}

void VideoPlayer::onEnabled() {
  startMoving();
  if (playAutomatically) play();
}

void VideoPlayer::prepare() {
  if (file_) return;
  try {
    file_ = std::make_unique<VideoFile>(path);
    // Inside the `try`, so that a first frame that cannot be decoded also drops the file.
    show(0);
  } catch (const base::Error& error) {
    file_ = nullptr;
    reportMissing("Video", path + " (" + error.message() + ")");
  }
}

void VideoPlayer::play() {
  prepare();
  isPlaying_ = file_ != nullptr;
}

void VideoPlayer::stop() {
  isPlaying_ = false;
  playedSeconds_ = 0;
  if (file_) show(0);
}

void VideoPlayer::show(int frame) {
  if (frame == shownFrame_) return;
  const Image image = file_->read(frame);
  if (texture_) {
    // The same texture object stays, so whoever holds it sees the new frame.
    texture_->replace(image);
  } else {
    texture_ = std::make_shared<Texture>(image);
    texture_->name = path;
  }
  shownFrame_ = frame;
}

void VideoPlayer::move(float seconds) {
  if (!file_) return;
  if (!isReady_) {
    // Set before the event, so that listeners find `isPrepared` true. This step adds no playing
    // time.
    isReady_ = true;
    prepared_.raise();
    return;
  }
  if (!isPlaying_) return;
  playedSeconds_ += seconds;
  const bool hasEnded = playedSeconds_ >= file_->seconds();
  if (hasEnded) {
    // In a loop of 2 seconds, 2.5 continues at 0.5; without a loop the last frame stays.
    playedSeconds_ = loop ? std::fmod(playedSeconds_, file_->seconds()) : file_->seconds();
    isPlaying_ = loop;
  }
  show(file_->frameAt(playedSeconds_));
  // Raised last, so that a listener may call `stop` without its result being overwritten here.
  if (hasEnded) ended_.raise();
}

}  // namespace engine

CITY_TABLE_OF(engine, VideoPlayer, field<&T::path>("path"), field<&T::loop>("loop"),
              field<&T::playAutomatically>("playAutomatically"));
