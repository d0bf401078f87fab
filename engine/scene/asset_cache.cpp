/*
 * Looks assets up by name through the tiers, lowest first, and holds them by Ref, so the entry of
 * an unloaded asset is empty and gets passed over. Marking the lowest tier as idle and listing it
 * later tells which names were neither found nor kept again in between.
 */
#include "engine/scene/asset_cache.h"

#include <algorithm>

namespace engine {

bool AssetCache::find(std::string_view name, const Accept& accept) {
  for (auto& tier : tiers_) {
    const auto found = tier.find(name);
    if (found == tier.end() || !found->second.asset) continue;
    found->second.idle = false;
    // The first tier with a live asset decides: if it is refused, higher tiers are not tried.
    return accept(*found->second.asset);
  }
  return false;
}

void AssetCache::keep(std::string_view name, Asset& asset, int tier) {
  if (tier < 0 || tier >= kTiers) return;
  tiers_[static_cast<size_t>(tier)].insert_or_assign(std::string(name), Entry{Ref<Asset>(&asset)});
}

bool AssetCache::contains(std::string_view name) const {
  return std::any_of(tiers_.begin(), tiers_.end(), [&](const auto& tier) {
    const auto found = tier.find(name);
    return found != tier.end() && found->second.asset;
  });
}

void AssetCache::forget(int upToTier) {
  // 5 is cut to the last tier, 2; a negative number clears nothing.
  for (int tier = 0; tier <= std::min(upToTier, kTiers - 1); ++tier) tiers_[static_cast<size_t>(tier)].clear();
}

void AssetCache::markIdle() {
  for (auto& [name, entry] : tiers_[0]) entry.idle = true;
}

std::vector<std::string> AssetCache::idle() const {
  std::vector<std::string> names;
  for (const auto& [name, entry] : tiers_[0]) {
    if (entry.idle) names.push_back(name);
  }
  // The map has no defined order, so sorting makes the result repeatable.
  std::sort(names.begin(), names.end());
  return names;
}

void AssetCache::each(const std::function<void(Asset&)>& call) const {
  for (const auto& tier : tiers_) {
    for (const auto& [name, entry] : tier) {
      if (entry.asset) call(*entry.asset);
    }
  }
}

}  // namespace engine
