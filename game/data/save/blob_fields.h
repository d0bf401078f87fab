#pragma once

#include <span>

#include "game/data/save/checksum.h"
#include "sdk/core/json.h"

namespace game {

// One field of the save and everything that is done with it.
struct BlobField {
  const char* key;   // in the stored text
  const char* name;  // in the program, in checksum lines
  void (*write)(const PlayerBlob& blob, sdk::JsonObject& out, const char* key);
  void (*read)(PlayerBlob& blob, const base::Value& saved, const char* key);
  void (*copy)(PlayerBlob& to, const PlayerBlob& from);                         // null: another row does it
  int32_t (*sum)(const PlayerBlob& blob, const char* name, OperationLog* log);  // null: not part of the checksum
  bool (*forget)(PlayerBlob& blob, const base::OffsetDate& latest);             // see ForgetTimesAhead
  bool inSummary = false;                                                       // also part of what other players read
};

// Building sites, citizens' tasks and the day of the daily tasks end in time. None takes longer.
inline constexpr base::TimeSpan kLongestWait{base::TimeSpan::kDay};

// In the order of the stored text.
std::span<const BlobField> blobFields();

}  // namespace game
