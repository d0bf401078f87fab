// One record in its own file. Damage to one of its two copies is reported on the console and repaired at once; if both
// are damaged, reading throws an IoError, so that the record is never taken for a missing one.
#pragma once

#include "base/io/sealed_file.h"
#include "game/data/wire/generated_serializer.h"

namespace backend {

// Reads the file, and repairs a damaged copy. Empty if the file never existed.
std::optional<std::string> readAndRepair(base::SealedFile& file);

// Deletes the damaged copies that were set aside in a folder, as their owners are unknown.
void removeDamagedIn(const std::string& folder);

template <class T>
std::optional<T> readStored(base::SealedFile file) {
  const auto bytes = readAndRepair(file);
  if (!bytes) return std::nullopt;
  try {
    return game::GeneratedSerializer::Deserialize<T>(*bytes);
  } catch (const base::BadFormat& error) {
    throw base::DamagedFile("Cannot read a stored " + file.owner() + ": " + error.message());
  }
}

template <class T>
void writeStored(base::SealedFile file, const T& record, base::Flush flush = base::Flush::Now) {
  file.write(game::GeneratedSerializer::Serialize(record), flush);
}

}  // namespace backend
