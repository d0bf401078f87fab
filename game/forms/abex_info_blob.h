#pragma once

#include "base/data/ordered.h"

namespace game {

// The experiments for which each of a player's devices still has pending work, as stored on the server.
class AbexInfoBlob {
 public:
  static constexpr const char* kBlobName = "abexinfo";
  using Hashes = std::vector<std::string>;

  base::OrderedMap<int64_t, Hashes> DeviceIdToActiveVariantHashMap;
  bool PerformedFormatUpdate =
      false;  // the last text read was in the old format: the hashes of one device, separated by ";"

  Hashes& GetOrCreateListForDeviceId(int64_t deviceId);
  void Deserialize(int64_t deviceId, const std::string& blobContents);  // throws for a broken text or a repeated device
  std::string Serialize() const;
};

}  // namespace game
