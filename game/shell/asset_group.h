// Assets that belong together, listed in a file of their own. A lookup in the group always returns the listed asset,
// even if others share its name.
//
//   {"type": "AssetGroup", "Assets": [{"asset": "sounds/bell"}, {"asset": "ui/gear"}]}
#pragma once

#include "base/data/ordered.h"
#include "base/text/text.h"
#include "engine/scene/assets.h"
#include "game/shell/bindable.h"

namespace game {

class AssetGroup final : public engine::Asset {
 public:
  std::vector<engine::Ref<engine::Asset>> Assets;
  engine::Asset* GetAsset(std::string_view assetName);  // the first if two share the name

 private:
  std::optional<base::OrderedMap<std::string, engine::Ref<engine::Asset>>> byName_;
};

// Pictures from one file, by name.
class SpriteAtlas final : public engine::Asset {
 public:
  base::OrderedMap<std::string, std::string> Sprites;  // picture paths by name
  base::OptText GetSprite(std::string_view spriteName) const;
};

}  // namespace game

AUTHORED(AssetGroup, Assets);
AUTHORED(SpriteAtlas, Sprites);
