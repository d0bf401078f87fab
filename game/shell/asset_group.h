// Assets that belong together, listed in a file of their own: whoever asks for one in the group gets this very one,
// whatever else has its name.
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
  engine::Asset* GetAsset(std::string_view assetName);  // of two with one name the first

 private:
  std::optional<base::OrderedMap<std::string, engine::Ref<engine::Asset>>> byName_;
};

// Pictures that lie in one file, by their names.
class SpriteAtlas final : public engine::Asset {
 public:
  base::OrderedMap<std::string, std::string> Sprites;  // to the paths of their pictures
  base::OptText GetSprite(std::string_view spriteName) const;
};

}  // namespace game

AUTHORED(AssetGroup, Assets);
AUTHORED(SpriteAtlas, Sprites);
