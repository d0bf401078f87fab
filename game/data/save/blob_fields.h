#pragma once

#include <span>

#include "game/data/save/checksum.h"
#include "sdk/core/json.h"

namespace game {

// One field of the save, and how to write, read, copy and check it.
struct BlobField {
  std::string_view key;   // name in the stored text
  std::string_view name;  // name in the code and in checksum lines
  void (*write)(const PlayerBlob& blob, sdk::JsonObject& out, std::string_view key);
  void (*read)(PlayerBlob& blob, const base::Value& json, std::string_view key);
  void (*copy)(PlayerBlob& to, const PlayerBlob& from);                              // null: another row copies it
  int32_t (*sum)(const PlayerBlob& blob, std::string_view name, OperationLog* log);  // null: not part of the checksum
  bool (*removeFuture)(PlayerBlob& blob, const base::OffsetDate& latest);            // see RemoveFutureTimes
  bool isInSummary = false;  // also in the summary for other players
};

// The longest duration of building sites, citizens' errands and the day of the daily tasks.
inline constexpr base::TimeSpan kLongestWait{base::TimeSpan::kDay};

// In the order of the stored text.
std::span<const BlobField> BlobFields();

}  // namespace game
