#include "game/forms/social_forms.h"

#include <filesystem>

namespace game {

std::string ToUri(const std::string& path) {
  return path.find("://") != std::string::npos ? path : "file://" + std::filesystem::absolute(path).string();
}

engine::Routine LoadTexture(JXSocialPictureCache::HandlePtr picture) {
  const auto ended = std::make_shared<bool>(false);
  picture->LoadTexture([ended] { *ended = true; });
  while (!*ended) co_yield engine::NextFrame{};
}

}  // namespace game
