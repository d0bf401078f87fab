// Moving pictures: a file of JPEG frames, shown by the game's own clock on an ordinary texture.
#pragma once

#include <fstream>
#include <memory>
#include <span>
#include <string>
#include <vector>

#include "base/data/event.h"
#include "base/data/field_table.h"
#include "engine/draw/texture.h"
#include "engine/motion/moving.h"
#include "engine/scene/component.h"

namespace engine {

// All frames have the size of the first. `quality` is that of JPEG, from 1 to 100.
std::string packVideo(std::span<const Image> frames, float framesPerSecond, int quality = 85);

class VideoFile {
 public:
  explicit VideoFile(const std::string& path);  // throws IoError or BadFormat
  int count() const { return static_cast<int>(frames_.size()); }
  float seconds() const { return static_cast<float>(frames_.size()) / framesPerSecond_; }
  int frameAt(float seconds) const;
  Image read(int frame);

 private:
  struct Piece {
    uint64_t from;
    uint32_t size;
  };
  std::string path_;
  std::ifstream file_;
  float framesPerSecond_ = 0;
  std::vector<Piece> frames_;
};

class VideoPlayer : public Component, public Moving {
 public:
  std::string path;
  bool loop = true, playAutomatically = false;

  void prepare();  // raises `prepared` with the next frame; a bad file is reported instead
  void play();     // calls `prepare` if necessary
  void stop();     // back to the beginning
  bool playing() const { return isPlaying_; }
  bool isPrepared() const { return isReady_; }
  const std::shared_ptr<Texture>& texture() const { return texture_; }  // null before it is prepared

  base::Event<>& prepared() { return prepared_; }
  base::Event<>& ended() { return ended_; }  // at the end of the content, each time when it loops

  void onEnabled() override;
  void onDisabled() override { stopMoving(); }
  void move(float seconds) override;

 private:
  void show(int frame);

  std::unique_ptr<VideoFile> file_;
  std::shared_ptr<Texture> texture_;
  bool isPlaying_ = false, isReady_ = false;
  float playedSeconds_ = 0;
  int shownFrame_ = -1;
  base::Event<> prepared_, ended_;
};

}  // namespace engine

CITY_FIELDS_OF(engine, VideoPlayer);
