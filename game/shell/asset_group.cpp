/*
 * Finds entries by name: a group indexes its assets at the first lookup, an atlas searches its map
 * directly.
 */
#include "game/shell/asset_group.h"

namespace game {

engine::Asset* AssetGroup::GetAsset(std::string_view assetName) {
  // Built once; later changes to Assets are not seen.
  if (!byName_) {
    byName_.emplace();
    for (const auto& asset : Assets) {
      if (asset) byName_->add(std::string(asset->name()), asset);
    }
  }
  const auto* found = byName_->find(assetName);
  return found ? found->get() : nullptr;
}

base::OptText SpriteAtlas::GetSprite(std::string_view spriteName) const {
  const std::string* found = Sprites.find(spriteName);
  return found ? base::OptText(*found) : std::nullopt;
}

}  // namespace game
