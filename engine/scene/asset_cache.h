// All assets loaded so far, under the name they were requested by, so that the next request is fast and works even
// after their bundle was closed. Higher tiers are kept longer.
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
  static constexpr int kTiers = 3;
  using Accept = std::function<bool(Asset&)>;

  // False if the asset is gone, or not accepted.
  bool find(std::string_view name, const Accept& accept);
  void keep(std::string_view name, Asset& asset, int tier);
  bool contains(std::string_view name) const;
  void forget(int upToTier);  // removes the entries, not the assets
  void markIdle();            // marks the lowest tier as idle until it is requested again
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
