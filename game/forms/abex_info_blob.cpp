/*
 * Turns the lists of experiment hashes, one for each device, into JSON and back. Reading also
 * accepts an older plain text without a device id, whose hashes go to the device that the caller
 * names.
 */
#include "game/forms/abex_info_blob.h"

#include "base/error/error.h"
#include "base/text/number.h"
#include "sdk/core/json.h"

namespace game {

// The result of add is ignored: it is false for a known id, whose list is then found.
AbexInfoBlob::Hashes& AbexInfoBlob::GetOrCreateListForDeviceId(int64_t deviceId) {
  DeviceIdToActiveVariantHashMap.add(deviceId, Hashes());
  return *DeviceIdToActiveVariantHashMap.find(deviceId);
}

void AbexInfoBlob::Deserialize(int64_t deviceId, const std::string& blobContents) {
  // An empty text counts as the old format too and leaves the device with an empty list.
  PerformedFormatUpdate = !blobContents.starts_with('{');
  DeviceIdToActiveVariantHashMap.clear();
  if (PerformedFormatUpdate) {
    Hashes& hashes = GetOrCreateListForDeviceId(deviceId);
    // "a;;b" gives a and b. After the last ";" find returns npos, which min cuts to the text's
    // size.
    for (size_t from = 0; from < blobContents.size();) {
      const size_t to = std::min(blobContents.find(';', from), blobContents.size());
      if (to > from) hashes.push_back(blobContents.substr(from, to - from));
      from = to + 1;
    }
    return;
  }
  const base::Value devices = sdk::Json::Deserialize(blobContents);
  if (!devices.isMap()) throw base::BadFormat("The list of experiments is not an object.");
  for (const auto& [name, items] : devices.asMap()) {
    int64_t id;
    // Entries skipped here are missing from the next Serialize.
    if (!items.isList() || base::parse(name.view(), id) != base::Parse::Ok) continue;
    Hashes hashes;
    for (const base::Value& item : items.asList()) {
      if (item.isText()) hashes.emplace_back(item.asText());
    }
    if (!DeviceIdToActiveVariantHashMap.add(id, std::move(hashes)))
      throw base::BadArgument("A device is listed twice.");
  }
}

std::string AbexInfoBlob::Serialize() const { return sdk::Json::Serialize(DeviceIdToActiveVariantHashMap); }

}  // namespace game
