// The stored data of each player, in its file format.
#pragma once

#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "base/data/ordered.h"
#include "base/tasks/clock.h"
#include "base/text/number.h"
#include "game/data/wire/message.h"

namespace backend {

inline std::optional<int64_t> numberIn(std::string_view text) {
  int64_t number;
  return base::parse(text, number) == base::Parse::Ok ? std::optional(number) : std::nullopt;
}

inline int64_t secondsNow() { return base::offsetNow().unixSeconds(); }  // since 1970

// A batch that was judged. If its response was lost, the device sends it again.
struct SettledBatch {
  std::string Guid;
  int64_t DeviceId = 0;
  int32_t Verdict = 0;
  int64_t Cas = 0;
};

// A single file: a crash between two writes would make a batch count twice, or not at all.
struct StoredSave {
  base::OptText BlobText, Summary;  // the player's blob, and what others see of it
  int64_t Cas = 0;
  base::OptText Variants;                                     // the player's experiments now
  base::OrderedMap<std::string, std::string> VariantsByHash;  // and earlier ones: pending work was done under them
  std::vector<std::shared_ptr<SettledBatch>> Settled;         // the newest last
  std::vector<uint8_t> SettledBefore;       // the bare ids of all older ones: a device may come back from an old backup
  base::OrderedSet<std::string> Purchases;  // all that were granted; the save itself lists only the latest
  bool IsForgotten = false;                 // at the player's request; the rest tells their devices to delete the save
};

struct StoredBlob {
  std::string Name, Text;
  int64_t Cas = 0;
  int64_t Expires = 0;  // seconds since 1970; 0: never
};

}  // namespace backend

template <>
struct base::Fields<backend::SettledBatch> {
  using T = backend::SettledBatch;
  static constexpr Entry list[] = {field<&T::Guid>("Guid").wire(1), field<&T::DeviceId>("DeviceId").wire(2),
                                   field<&T::Verdict>("Verdict").wire(3), field<&T::Cas>("Cas").wire(4)};
};
template <>
struct base::Fields<backend::StoredSave> {
  using T = backend::StoredSave;
  static constexpr Entry list[] = {field<&T::BlobText>("BlobText").wire(1),
                                   field<&T::Summary>("Summary").wire(2),
                                   field<&T::Cas>("Cas").wire(3),
                                   field<&T::Variants>("Variants").wire(4),
                                   field<&T::VariantsByHash>("VariantsByHash").wire(5),
                                   field<&T::Settled>("Settled").wire(6),
                                   field<&T::SettledBefore>("SettledBefore").wire(7),
                                   field<&T::IsForgotten>("IsForgotten").wire(8),
                                   field<&T::Purchases>("Purchases").wire(9)};
};
template <>
struct base::Fields<backend::StoredBlob> {
  using T = backend::StoredBlob;
  static constexpr Entry list[] = {field<&T::Name>("Name").wire(1), field<&T::Text>("Text").wire(2),
                                   field<&T::Cas>("Cas").wire(3), field<&T::Expires>("Expires").wire(4)};
};
