/*
 * Hands out shared handles for profile pictures and keeps the pictures in memory and on disk.
 * GetHandle searches the pictures given to Cache, then the recently used ones, and otherwise makes
 * a new handle; its LoadTexture tries the file before the web. A download is decoded, stored as
 * JPEG and reported to everyone waiting. The folder is read at the first GetHandle, and its file
 * list runs from oldest to newest, so purging takes from the front.
 */
#include "game/social/network/social_picture_cache.h"

#include <filesystem>

#include "base/io/files.h"
#include "game/reports/debug_log.h"
#include "game/shell/player_prefs.h"
#include "sdk/tasks/task.h"

namespace game {

namespace {
constexpr PrefKey<PlayerPrefsManager::Switch> kForceClean{"ForceCleanSocialImagesCache"};
constexpr int kJpegQuality = 90;

// The limit counts pictures, not bytes: 64 with an edge of 64 hold 262,144 pixels, 16 with an edge
// of 256 hold 1,048,576.
size_t maxResidentPictures(int32_t size) { return size <= 64 ? 64 : size <= 128 ? 32 : 16; }

// FNV-1a with 32 bits, where overflow is meant to wrap. The result is part of the file names, so
// changing it makes stored pictures impossible to find. The cast gives the same hash whether char
// is signed or not.
uint32_t hashOf(std::string_view text) {
  uint32_t hash = 2'166'136'261u;
  for (const char letter : text) hash = (hash ^ static_cast<uint8_t>(letter)) * 16'777'619u;
  return hash;
}

// The folder may be one of the player's: only files that `UrlToFullPath` has named are counted and deleted.
std::vector<std::string> picturesIn(const std::string& folder) {
  std::vector<std::string> names = base::listFiles(folder);
  std::erase_if(names, [](std::string_view name) {
    // 16 hex digits: eight of the hash, four each of width and height.
    return name.size() != 16 || name.find_first_not_of("0123456789ABCDEFabcdef") != name.npos;
  });
  return names;
}

JXSocialPictureCache::Picture pictureIn(std::string_view bytes) {
  try {
    const auto image = std::make_shared<const engine::Image>(engine::decodeImage(bytes));
    return JXSocialPictureCache::Handle::Valid(image) ? image : nullptr;
  } catch (const base::Error&) {
    return nullptr;
  }
}
}  // namespace

JXSocialPictureCache::JXSocialPictureCache(std::string folder, std::shared_ptr<sdk::WebClientBase> web)
    : folder_(std::move(folder)), web_(std::move(web)) {}

void JXSocialPictureCache::readFolder() {
  // Marked as read before the attempt, so a failure is not repeated at each GetHandle.
  if (std::exchange(isFolderRead_, true)) return;
  try {
    // Comes before the listing, as it creates a missing folder and may delete files.
    clearDamagedFiles();
    std::vector<std::pair<std::filesystem::file_time_type, File>> found;
    for (const std::string& name : picturesIn(folder_)) {
      const std::string path = base::joinPath(folder_, name);
      found.push_back({std::filesystem::last_write_time(path), {path, base::fileSize(path)}});
    }
    std::sort(found.begin(), found.end(), [](const auto& a, const auto& b) { return a.first < b.first; });
    for (auto& [time, file] : found) files_.push_back(std::move(file));
  } catch (const std::exception&) {  // pictures can be downloaded again
    files_.clear();
  }
  PurgeUnwantedFiles();
}

// Once per device, as files of the first versions may be damaged.
void JXSocialPictureCache::clearDamagedFiles() {
  if (!base::folderExists(folder_)) return base::makeFolder(folder_);
  if (!kForceClean.Value().value_or(true)) return;
  for (const std::string& name : picturesIn(folder_)) base::removeFile(base::joinPath(folder_, name));
  // Set after the deletions: if one throws, the next run tries again.
  kForceClean.Set(false);
}

std::string JXSocialPictureCache::UrlToFullPath(const std::string& url, int32_t width, int32_t height) const {
  char name[32];
  // An edge of 64 becomes "0040". The masks hold each edge to four digits, which keeps the name at
  // the 16 characters that picturesIn expects.
  std::snprintf(name, sizeof name, "%08X%04x%04x", hashOf(url), width & 0xFFFF, height & 0xFFFF);
  return base::joinPath(folder_, name);
}

int64_t JXSocialPictureCache::GetDiskSpaceUsed() const {
  int64_t used = 0;
  for (const File& file : files_) used += file.size;
  return used;
}

void JXSocialPictureCache::PurgeUnwantedFiles() {
  for (int64_t used = GetDiskSpaceUsed(); used > kMaxBytesAllowedOnDisk && !files_.empty();) {
    used -= files_.front().size;
    try {
      base::removeFile(files_.front().path);
    } catch (const base::Error&) {  // it no longer counts
    }
    // Dropped even if the deletion failed, so that the loop moves on and ends.
    files_.erase(files_.begin());
  }
}

JXSocialPictureCache::HandlePtr JXSocialPictureCache::GetHandle(const std::string& url, int32_t size) {
  if (url.empty()) return nullptr;
  readFolder();
  const std::string path = UrlToFullPath("profile/" + url, size, size);
  Holder& holder = holders_[size];
  for (const HandlePtr& handle : holder.kept) {
    if (handle->Filename == path) return handle;
  }
  auto& resident = holder.resident;
  const auto found = std::find_if(resident.begin(), resident.end(), [&](const auto& h) { return h->Filename == path; });
  if (found != resident.end()) {
    // Moves the hit to the back: A in [A, B, C] gives [B, C, A]. The front is thus the least
    // recently used handle, the first to go.
    std::rotate(found, found + 1, resident.end());
    return resident.back();
  }
  resident.push_back(std::make_shared<Handle>(*this, url, path));
  // Kept pictures use up the same limit: with 10 kept at size 64, 54 others stay. The new handle
  // remains in any case, and a removed one lives on while somebody holds it.
  while (resident.size() > 1 && resident.size() + holder.kept.size() > maxResidentPictures(size))
    resident.erase(resident.begin());
  return resident.back();
}

void JXSocialPictureCache::Cache(const std::string& url, Picture picture, int32_t size) {
  auto& kept = holders_[size].kept;
  if (url.empty() || !picture || kept.size() >= kImagesToKeepInMemory) return;
  // Named by the picture's real edges, while GetHandle searches by the requested size, so it is
  // found there only if both edges equal that size.
  const std::string path = UrlToFullPath("profile/" + url, picture->width, picture->height);
  if (std::any_of(kept.begin(), kept.end(), [&](const auto& handle) { return handle->Filename == path; })) return;
  const auto handle = std::make_shared<Handle>(*this, url, path);
  handle->Texture = std::move(picture);
  // Marked complete, so LoadTexture calls back at once and reads neither file nor web.
  handle->hasStarted_ = handle->isComplete_ = true;
  kept.push_back(handle);
}

// ---- one picture ---------------------------------------------------------------------------------------------------

void JXSocialPictureCache::Handle::end(Loading loading) {
  isComplete_ = loading == Loading::Done;
  // A failure clears the start mark, so a later LoadTexture tries again. Both flags are settled
  // before the callbacks, which may call it themselves.
  hasStarted_ = hasStarted_ && isComplete_;
  RaisePendingCallbacks();
}
void JXSocialPictureCache::Handle::RaisePendingCallbacks() {
  // The list is emptied first, so a callback can add new ones without disturbing this loop.
  for (const auto& callback : std::exchange(textureCallbacks_, {})) callback();
}
void JXSocialPictureCache::Handle::SaveTexture() {
  // The cache may have ended during the download; the picture still reaches those who wait.
  if (Texture && cacheLife_) cache_->save(*this);
  end(Texture ? Loading::Done : Loading::Failed);
}

void JXSocialPictureCache::Handle::LoadTexture(std::function<void()> done) {
  if (isComplete_) {
    if (done) done();
    return;
  }
  if (done) textureCallbacks_.push_back(std::move(done));
  // Later callers just join the queue of the load in progress.
  if (std::exchange(hasStarted_, true)) return;
  if (Texture) return end(Loading::Done);
  try {
    if (base::fileExists(Filename)) Texture = pictureIn(base::readFile(Filename));
  } catch (const base::Error&) {  // it is downloaded again
  }
  if (Texture) return end(Loading::Done);
  // An address starting with a slash names no host to ask, and download needs the cache's web
  // client.
  if (Url.empty() || Url.starts_with('/') || !cacheLife_) return end(Loading::Failed);
  download();
}

void JXSocialPictureCache::Handle::download() {
  const sdk::WebRequestPtr request = cache_->web_->CreateRequest(sdk::WebMethod::Get, Url, std::nullopt);
  if (!request) return end(Loading::Failed);
  const auto sendTask = request->Send();
  // Holding self keeps the handle alive until the answer, even if the cache has dropped it.
  sendTask.onEnd([self = shared_from_this(), sendTask] {
    if (!sendTask.succeeded()) {
      JXDebugLog::SplunkLog("JXSocialPictureCache:LoadTexture request failed due to task fault or cancel.", "TaskError",
                            "", JXDebugLog::LogLevel::DEBUG);
      return self->end(Loading::Failed);
    }
    const sdk::WebResult& result = sendTask.value();
    if (result.IsSuccessful() && result.Response) self->Texture = pictureIn(result.Response->Text.value_or(""));
    self->SaveTexture();
  });
}

void JXSocialPictureCache::save(const Handle& handle) {
  try {
    const std::string bytes = engine::encodeJpeg(*handle.Texture, kJpegQuality);
    base::writeFile(handle.Filename, bytes);
    // Added at the back as the newest file, which keeps the order the purge relies on.
    files_.push_back({handle.Filename, static_cast<int64_t>(bytes.size())});
    PurgeUnwantedFiles();
  } catch (const base::Error&) {  // still shown, and downloaded again next time
  }
}

}  // namespace game
