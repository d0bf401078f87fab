// Profile pictures from the web: in memory, in a folder of the device, or downloaded.
//
//   const auto picture = pictures.GetHandle(address, 64);
//   if (picture) picture->LoadTexture([&shown = *picture] { show(shown.Texture); });  // null if it could not be loaded
//
// Users of a picture share it, so it stays valid after the cache has dropped it. It owns that function, which must
// therefore not hold the picture.
#pragma once

#include <functional>
#include <map>
#include <memory>
#include <string>
#include <vector>

#include "base/tasks/life.h"
#include "engine/draw/texture.h"
#include "sdk/net/web_client.h"

namespace game {

class JXSocialPictureCache {
 public:
  using Picture = std::shared_ptr<const engine::Image>;
  static constexpr const char* kImagePath = "socialimages";  // inside the game's folder on the device
  static constexpr int64_t kMaxBytesAllowedOnDisk = 1'048'576;
  static constexpr size_t kImagesToKeepInMemory = 150;  // of those added by `Cache`

  class Handle : public std::enable_shared_from_this<Handle> {
   public:
    Handle(JXSocialPictureCache& cache, std::string url, std::string file)
        : Url(std::move(url)), Filename(std::move(file)), cache_(&cache), cacheLife_(cache.life_) {}
    const std::string Url, Filename;
    Picture Texture;
    // Starts the loading, or joins it; `done` is called however it ends. After a failure the next call tries again.
    void LoadTexture(std::function<void()> done);
    void SaveTexture();  // also ends the loading
    void RaisePendingCallbacks();
    static bool Valid(const Picture& picture) { return picture && picture->width > 0 && picture->height > 0; }

   private:
    friend class JXSocialPictureCache;
    void download();
    enum class Loading : uint8_t { Done, Failed };
    void end(Loading loading);
    JXSocialPictureCache* cache_;
    const base::LifeRef cacheLife_;
    std::vector<std::function<void()>> textureCallbacks_;
    bool hasStarted_ = false, isComplete_ = false;
  };
  using HandlePtr = std::shared_ptr<Handle>;

  JXSocialPictureCache(std::string folder, std::shared_ptr<sdk::WebClientBase> web);

  HandlePtr GetHandle(const std::string& url, int32_t size);          // null without an address
  void Cache(const std::string& url, Picture picture, int32_t size);  // adds an existing picture; it is kept
  std::string UrlToFullPath(const std::string& url, int32_t width, int32_t height) const;
  int64_t GetDiskSpaceUsed() const;
  void PurgeUnwantedFiles();

 private:
  struct File {
    std::string path;
    int64_t size = 0;
  };
  struct Holder {
    std::vector<HandlePtr> resident, kept;  // the one requested last is last
  };
  void save(const Handle& handle);
  void readFolder();  // at the first request
  void clearDamagedFiles();
  const std::string folder_;
  const std::shared_ptr<sdk::WebClientBase> web_;
  std::vector<File> files_;  // the oldest first
  bool isFolderRead_ = false;
  std::map<int32_t, Holder> holders_;
  base::Life life_;
};

}  // namespace game
