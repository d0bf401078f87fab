/*
 * Calculates a 32-bit sum for each kind of value in a save, building the sum of a record from
 * those of its fields. Numbers count as themselves or folded, texts by their SHA-1 hash, and
 * records mostly by the xor of their terms. Every overload returns its sum whether or not there is
 * a log. With a log, the terms write their lines first and the record's own line follows, so two
 * logs can be compared down to the first field that differs.
 */
#include "game/data/save/checksum.h"

#include <unordered_map>

#include "base/data/hash.h"
#include "game/data/schedule/time_based_int64.h"

namespace game {
namespace {

using sdk::LogLevel;

// `is_transparent`, together with `std::equal_to<>`, lets the cache be searched by a string_view
// without building a std::string first.
struct TextHash {
  using is_transparent = void;
  size_t operator()(std::string_view text) const { return std::hash<std::string_view>()(text); }
};

// Cached, as every tile has two texts, and only a few different ones exist.
int32_t hashOf(std::string_view text) {
  // Each thread has its own cache and hasher, so no lock is needed. The hasher is used again for
  // the next text, which relies on finish() leaving it ready for that.
  thread_local std::unordered_map<std::string, int32_t, TextHash, std::equal_to<>> hashes;
  thread_local base::RunningHash sha(base::RunningHash::Kind::Sha1);
  if (const auto found = hashes.find(text); found != hashes.end()) return found->second;

  bool mayHoldSurrogates = false;
  // In UTF-8, characters that need a surrogate pair in UTF-16 start with byte F0 or higher, and
  // lone surrogates with ED. Other characters can match too, such as U+FF01 (EF BC 81); they take
  // the slower path but give the same bytes.
  for (const char c : text) mayHoldSurrogates |= static_cast<unsigned char>(c) >= 0xED;
  if (!mayHoldSurrogates) {
    sha.add(text);
  } else {
    // Encode 16 units at a time: a surrogate pair split between two runs becomes two replacement characters.
    const std::u16string units = base::toUtf16(text);
    size_t start = 0;
    // The strict comparison leaves 1 to 16 units for the last run: 16 units make one run, 17 make
    // runs of 16 and 1. A pair at units 15 and 16, counted from 0, is split; one at 14 and 15 is
    // not.
    for (; start + 16 < units.size(); start += 16)
      sha.add(base::toValidUtf8(base::fromUtf16(std::u16string_view(units).substr(start, 16))));
    sha.add(base::toValidUtf8(base::fromUtf16(std::u16string_view(units).substr(start))));
  }
  const std::string digest = sha.finish();
  int32_t sum;
  // The sum is the first four bytes of the digest in the machine's byte order: on a little-endian
  // device, 01 00 00 00 gives 1.
  std::memcpy(&sum, digest.data(), sizeof sum);
  if (text.size() <= 64) {
    // Keeps memory bounded: the cache holds at most 4097 short texts before it starts again from
    // empty. Clearing it costs time but changes no sum.
    if (hashes.size() > 4096) hashes.clear();
    hashes.emplace(text, sum);
  }
  return sum;
}

// The value serves the log line alone. The sum is already calculated, so the two may differ in
// form, as with "null" and 0.
template <class T>
int32_t logAndReturn(std::string_view field, T value, int32_t sum, OperationLog* log) {
  if (log) log->AppendLineFormat(LogLevel::Info, "Checksum: {0}: {1} = {2}", std::string(field), std::move(value), sum);
  return sum;
}

// An initializer list, to keep this order: each term may write lines.
int32_t xorOf(std::initializer_list<int32_t> terms) {
  // Xor makes the order matter for the log lines but not for the sum: 5 ^ 3 and 3 ^ 5 are both 6.
  int32_t sum = 0;
  for (const int32_t term : terms) sum ^= term;
  return sum;
}

int32_t logRecord(std::string_view field, const char* name, int32_t sum, OperationLog* log) {
  return logAndReturn(field, std::string(name), sum, log);
}

}  // namespace

// Works on unsigned bits so that the right shift brings in zeros, not copies of the sign:
// 0x80000001 rotated by 1 gives 0x00000003. The mask maps any count to 0 to 31, so 33 acts as 1.
int32_t ChecksumHelper::RotateLeft(int32_t value, int32_t count) {
  const auto bits = static_cast<uint32_t>(value);
  count &= 31;
  // A count of 0 is handled apart, because shifting 32 bits by 32 is undefined.
  return static_cast<int32_t>(count == 0 ? bits : bits << count | bits >> (32 - count));
}

// The shift binds tighter than the xor, so the upper half is mixed into the lower: 4294967298 has
// halves 1 and 2 and gives 3. A negative number does not keep its value: -1 gives 0, while as an
// int32_t it would count as -1. Changing the width of a field can therefore change its checksum.
int32_t ChecksumHelper::Fold(int64_t value) { return static_cast<int32_t>(value ^ value >> 32); }

void ChecksumHelper::logTotal(std::string_view field, int32_t sum, Log log) {
  if (log) log->AppendLineFormat(LogLevel::Info, "Checksum: {0}: {1}", std::string(field), sum);
}

int32_t ChecksumHelper::GetChecksum(bool value, std::string_view field, Log log) {
  return logAndReturn(field, value, value ? 1 : 0, log);
}
int32_t ChecksumHelper::GetChecksum(int32_t value, std::string_view field, Log log) {
  return logAndReturn(field, value, value, log);
}
int32_t ChecksumHelper::GetChecksum(int64_t value, std::string_view field, Log log) {
  return logAndReturn(field, value, Fold(value), log);
}
int32_t ChecksumHelper::GetChecksum(const std::string& value, std::string_view field, Log log) {
  return logAndReturn(field, value, hashOf(value), log);
}

// A missing text counts as 0 and is not hashed.
int32_t ChecksumHelper::GetChecksum(const base::OptText& value, std::string_view field, Log log) {
  return value ? GetChecksum(*value, field, log) : logAndReturn(field, std::string("null"), 0, log);
}

int32_t ChecksumHelper::GetChecksum(const base::OffsetDate& value, std::string_view field, Log log) {
  // The offset is scaled by kMinute and is a term of its own beside the ticks.
  const int32_t sum = xorOf(
      {GetChecksum(value.ticks, "Ticks", log), GetChecksum(value.offset * base::TimeSpan::kMinute, "Offset", log)});
  return logAndReturn(field, value, sum, log);
}

int32_t ChecksumHelper::GetChecksum(const std::optional<base::OffsetDate>& value, std::string_view field, Log log) {
  return value ? GetChecksum(*value, field, log) : logAndReturn(field, std::string("null"), 0, log);
}

int32_t ChecksumHelper::GetChecksum(const TileCoordinates& value, std::string_view field, Log log) {
  // The result is dropped on purpose: this call just writes the "Coords" line, and the index
  // itself is the sum.
  GetChecksum(value.index, "Coords", log);
  return logAndReturn(field, "(" + value.ToString() + ")", value.index, log);
}

int32_t ChecksumHelper::GetChecksum(const TimeBasedInt64& value, std::string_view field, Log log) {
  // InternalValue is cast, not folded, so of a number beyond 32 bits the low half alone counts:
  // 4294967298 would give 2 here, not 3. It also gets no line of its own.
  const int32_t sum = static_cast<int32_t>(value.InternalValue) ^ GetChecksum(value.InternalLastModification, "", log);
  logTotal(field, sum, log);
  return sum;
}

int32_t ChecksumHelper::GetChecksum(const TileData& value, std::string_view field, Log log) {
  // The enum counts by its name, so renaming an enumerator changes the checksum, while renumbering
  // it does not.
  const int32_t sum = xorOf({GetChecksum(base::nameOf(value.Offset), "Offset", log), GetChecksum(value.Id, "Id", log),
                             GetChecksum(value.Seed, "Seed", log), GetChecksum(value.Rotation, "Rotation", log),
                             GetChecksum(value.ConstructionTime, "ConstructionTime", log)});
  return logRecord(field, "TileData", sum, log);
}

int32_t ChecksumHelper::GetChecksum(const TileVisit& value, std::string_view field, Log log) {
  return logRecord(field, "TileVisit",
                   xorOf({GetChecksum(value.Visitor, "Visitor", log), GetChecksum(value.Data, "Data", log)}), log);
}

int32_t ChecksumHelper::GetChecksum(const TapToCollectData& value, std::string_view field, Log log) {
  // The payload's sum is the whole sum, so an empty payload gives 0.
  return logRecord(field, "TapToCollectData", GetChecksum(value.Payload, "Payload", log), log);
}

int32_t ChecksumHelper::GetChecksum(const CitizenData& value, std::string_view field, Log log) {
  const int32_t sum = xorOf({GetChecksum(value.Number, "Number", log), GetChecksum(value.Id, "Id", log),
                             GetChecksum(value.Name, "Name", log), GetChecksum(value.Level, "Level", log)});
  return logRecord(field, "CitizenData", sum, log);
}

int32_t ChecksumHelper::GetChecksum(const CitizenActionData& value, std::string_view field, Log log) {
  // Both numbers are logged but not part of the sum.
  GetChecksum(value.ActionNumber, "ActionNumber", log);
  GetChecksum(value.Number, "Number", log);
  // Two actions that differ in nothing but those numbers have equal sums.
  const int32_t sum = xorOf({GetChecksum(value.Level, "Level", log), GetChecksum(value.Id, "Id", log),
                             GetChecksum(value.Tile, "Tile", log), GetChecksum(value.EndTime, "EndTime", log)});
  return logRecord(field, "CitizenActionData", sum, log);
}

int32_t ChecksumHelper::GetChecksum(const DailyTaskData& value, std::string_view field, Log log) {
  const int32_t sum =
      xorOf({GetChecksum(value.GoalId, "GoalId", log), GetChecksum(value.StartAmount, "StartAmount", log),
             GetChecksum(value.Requirement, "Requirement", log), GetChecksum(value.Progress, "Progress", log),
             GetChecksum(value.RewardId, "RewardId", log), GetChecksum(value.Collected, "Collected", log)});
  return logRecord(field, "DailyTaskData", sum, log);
}

int32_t ChecksumHelper::GetChecksum(const CityData& value, std::string_view field, Log log) {
  int32_t tiles = 0;
  if (!log) {
    // Without a log, the sum comes from the stored tiles, while the other branch visits each tile
    // to write its lines. Both must give the same number, or switching the log on would change the
    // checksum.
    tiles = value.StoredTiles().Checksum();
  } else {
    for (const auto& [tileIndex, tileData] : value.TileDict) {
      // Empty plots are left out because loading a city fills them in from its bounds; they are
      // not news about the save. The tile pointer is used unchecked, so TileDict must hold no
      // null.
      if (!tileData->IsEmptyPlot()) tiles += PairChecksum(tileIndex, tileData, log);
    }
  }
  logTotal("Tiles", tiles, log);
  // UnlockedSubdivisions is stored but is not a term here. Adding or removing a term on one side
  // alone would make device and server disagree.
  const int32_t sum =
      xorOf({tiles, GetChecksum(value.Placed, "Placed", log),
             GetChecksum(value.AverageCurrencyPerHour, "AverageCurrencyPerHour", log),
             GetChecksum(value.LastBankTime.Value(), "LastBankTime", log),
             GetChecksum(value.MinigameHosts, "MinigameHosts", log), GetChecksum(value.Salt, "Salt", log),
             GetChecksum(value.VisitData, "VisitData", log), GetChecksum(value.VisitWeek, "VisitWeek", log),
             GetChecksum(value.VisitIndex, "VisitIndex", log), GetChecksum(value.TapToCollect, "TapToCollect", log)});
  return logRecord(field, "CityData", sum, log);
}

int32_t ChecksumHelper::GetChecksum(const AppRatingData& value, std::string_view field, Log log) {
  // The terms get a null log, so the record shows up as a single line with its total.
  const int32_t sum = xorOf({GetChecksum(value.ReleaseVersion, "ReleaseVersion", nullptr),
                             GetChecksum(value.LastRating, "LastRating", nullptr)});
  logTotal(field, sum, log);
  return sum;
}

int32_t ChecksumHelper::GetChecksum(const SessionInfo& value, std::string_view field, Log log) {
  const int32_t sum = xorOf({GetChecksum(value.SessionCount, "SessionCount", nullptr),
                             GetChecksum(value.SessionTimestamp, "SessionTimestamp", nullptr)});
  logTotal(field, sum, log);
  return sum;
}

}  // namespace game
