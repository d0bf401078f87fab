#pragma once

#include "base/data/ordered.h"

namespace game {

// Which experiments' definitions each device of a player still holds work for, as server storage keeps it.
class AbexInfoBlob {
 public:
  static constexpr const char* kBlobName = "abexinfo";
  using Hashes = std::vector<std::string>;

  base::OrderedMap<int64_t, Hashes> DeviceIdToActiveVariantHashMap;
  bool PerformedFormatUpdate =
      false;  // the text read last was in the old form: the hashes of one device, parted by ";"

  Hashes& GetOrCreateListForDeviceId(int64_t deviceId);
  void Deserialize(int64_t deviceId, const std::string& blobContents);  // throws for a broken text or a repeated device
  std::string Serialize() const;
};

}  // namespace game
