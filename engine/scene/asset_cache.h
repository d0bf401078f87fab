// Every asset that was asked for, by the name it was asked by: found at once the next time, also when its bundle has
// been closed meanwhile. What is kept for long stands in a higher tier.
#pragma once

#include <array>
#include <functional>
#include <string>
#include <string_view>
#include <unordered_map>

#include "base/data/ordered.h"
#include "engine/scene/asset.h"

namespace engine {

class AssetCache {
 public:
  static constexpr int kTiers = 3, kNowhere = -1;
  using Accept = std::function<bool(Asset&)>;

  // An asset that has gone, or is not accepted, counts as absent.
  bool find(std::string_view name, const Accept& accept);
  void keep(std::string_view name, Asset& asset, int tier);
  bool contains(std::string_view name) const;
  void forget(int upToTier);  // the assets themselves live on
  void markIdle();            // all of the lowest tier, until somebody asks for it again
  std::vector<std::string> idle() const;
  void each(const std::function<void(Asset&)>& call) const;

 private:
  struct Entry {
    Ref<Asset> asset;
    bool idle = false;
  };
  struct Hash : base::KeyHash<std::string> {
    using is_transparent = void;
  };
  std::array<std::unordered_map<std::string, Entry, Hash, std::equal_to<>>, kTiers> tiers_;
};

}  // namespace engine
