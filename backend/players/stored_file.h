// One record in a file of its own. Damage to one of its two copies is told on the console and made good at once; when
// both are damaged, reading throws an IoError: never is such a record taken for a missing one.
#pragma once

#include "base/io/whole_file.h"
#include "game/data/wire/generated_serializer.h"

namespace backend {

// What the file holds, after mending it. Nothing where there has never been one.
std::optional<std::string> readMending(base::WholeFile& file);

template <class T>
std::optional<T> readStored(base::WholeFile file) {
  const auto held = readMending(file);
  if (!held) return std::nullopt;
  try {
    return game::GeneratedSerializer::Deserialize<T>(*held);
  } catch (const base::BadFormat& error) {
    throw base::DamagedFile("Cannot read a stored " + file.owner() + ": " + error.message());
  }
}

template <class T>
void writeStored(base::WholeFile file, const T& record, base::Flush flush = base::Flush::Data) {
  file.write(game::GeneratedSerializer::Serialize(record), flush);
}

}  // namespace backend
