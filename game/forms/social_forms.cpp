/*
 * Turns picture paths into URLs, lets a routine wait for a picture, and serves visits to other
 * cities.
 */
#include "game/forms/social_forms.h"

#include <filesystem>

#include "game/play/hud/hud_root.h"

namespace game {

std::string ToUri(const std::string& path) {
  return path.find("://") != std::string::npos ? path : "file://" + std::filesystem::absolute(path).string();
}

engine::Routine LoadTexture(JXSocialPictureCache::HandlePtr picture) {
  // Shared with the callback, which may outlive this routine.
  const auto ended = std::make_shared<bool>(false);
  picture->LoadTexture([ended] { *ended = true; });
  while (!*ended) co_yield engine::NextFrame{};
}

void forms::VisitController::TryExit() {
  if (UIRootViewModel* hud = UIRootViewModel::Instance()) hud->ExitVisit();
}

bool forms::VisitController::IsBuilding(const GameboardModel& board, TileCoordinates tile) {
  // Checked first, so that a zone is read only for tiles the board has.
  if (!board.Has(tile.index)) return false;
  const ZoneType zone = board.ZoneAt(tile.index);
  return zone != ZoneType::EMPTY && zone != ZoneType::ROAD && zone != ZoneType::HOLE;
}

}  // namespace game
