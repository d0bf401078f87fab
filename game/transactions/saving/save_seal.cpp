/*
 * Describes which content belongs to a save, by checksum and valid length for each file, and
 * brings a folder in line with it. Opening parses the seal, finishes the moves that an interrupted
 * save left undone, and then accepts the seal only if it fits at least one existing file. Checks
 * go through `Fits`, which first cuts off what was appended after the sealed length.
 */
#include "game/transactions/saving/save_seal.h"

#include "base/data/guid.h"
#include "base/data/hash.h"
#include "base/io/files.h"
#include "base/io/sealed_file.h"
#include "game/data/wire/generated_serializer.h"

CITY_FIELDS(SaveSeal);
CITY_TABLE(SaveSeal, field<&T::Save>("Save").wire(1), field<&T::Number>("Number").wire(2),
           field<&T::Sums>("Sums").wire(3), field<&T::Before>("Before").wire(4), field<&T::Lengths>("Lengths").wire(5),
           field<&T::Owner>("Owner").wire(6));

namespace game {

// Tries a second time after a read error, asking again whether the file exists; a second error
// reaches the caller.
std::optional<std::string> ReadIfThere(SaveFiles& files, const std::string& path) {
  const auto read = [&] { return files.Exists(path) ? std::optional(files.Read(path)) : std::nullopt; };
  try {
    return read();
  } catch (const base::IoError&) {
    return read();
  }
}

SaveSeal SaveSeal::New() {
  SaveSeal seal;
  seal.Save = base::Guid::random().text();
  return seal;
}

static std::string checksumOf(std::string_view digest) { return base::hex(digest).substr(0, 32); }

// An empty string means that there is no file. An empty file has a checksum like any other.
std::string SaveSeal::ChecksumOf(const std::optional<std::string>& bytes) {
  return bytes ? checksumOf(base::sha256(*bytes)) : std::string();
}

std::string SaveSeal::ChecksumOf(const base::RunningHash& bytes) { return checksumOf(bytes.soFar()); }

std::string SaveSeal::Bytes() const { return base::sealed(GeneratedSerializer::Serialize(*this), {Number, Save}); }

std::optional<SaveSeal> SaveSeal::Parse(const std::string& bytes) {
  std::string_view content;
  base::Seal seal;
  if (base::unseal(bytes, content, seal) != base::SealState::Intact) return std::nullopt;
  try {
    return GeneratedSerializer::Deserialize<SaveSeal>(content);
  } catch (const base::Error&) {
    return std::nullopt;
  }
}

void SaveSeal::Write(SaveFiles& files, const std::string& folder) const {
  const std::string path = base::joinPath(folder, kFileName), temporary = path + ".temp", bytes = Bytes();
  // Verified before the rename, so a bad write leaves the current seal in place.
  if (!files.Write(temporary, bytes)) throw base::Error("Data verification failed.");
  files.Rename(temporary, path);
}

// With a sealed length of 100, a file of 130 bytes is cut to 100 if those match the checksum. If
// not, it is returned whole and judged as it is. Each name in `Lengths` must also be in `Sums`,
// whose entry is used unchecked.
std::optional<std::string> SaveSeal::CutToValidLength(const std::string& name, std::optional<std::string> bytes) const {
  const int64_t* length = Lengths.find(name);
  if (!bytes || !length || std::ssize(*bytes) <= *length) return bytes;
  std::optional<std::string> validPart = bytes->substr(0, static_cast<size_t>(*length));
  return ChecksumOf(validPart) == *Sums.find(name) ? validPart : bytes;
}

// A name that the seal does not list fits with any content. The checksum in `Before` is accepted
// as well as the current one.
bool SaveSeal::Fits(const std::string& name, const std::optional<std::string>& bytes) const {
  const std::string sum = ChecksumOf(CutToValidLength(name, bytes));
  const std::string *now = Sums.find(name), *before = Before.find(name);
  return !now || sum == *now || (before && sum == *before);
}

std::vector<std::string> SaveSeal::FindMismatches(SaveFiles& files, const std::string& folder) const {
  std::vector<std::string> names;
  for (const std::string& name : Sums.keys()) {
    if (!Fits(name, ReadIfThere(files, base::joinPath(folder, name)))) names.push_back(name);
  }
  return names;
}

// Can be repeated after an interruption, since files that are already right are skipped. If the
// temporary file does not match either, the main file stays as it is.
void SaveSeal::finishCommit(SaveFiles& files, const std::string& folder) const {
  for (const auto& [name, sum] : Sums) {
    const std::string path = base::joinPath(folder, name), temporary = path + ".temp";
    if (ChecksumOf(CutToValidLength(name, ReadIfThere(files, path))) == sum) continue;
    if (sum.empty())
      files.Remove(path);
    else if (ChecksumOf(ReadIfThere(files, temporary)) == sum)
      files.Rename(temporary, path);
  }
}

std::optional<SaveSeal> SaveSeal::Open(SaveFiles& files, const std::string& folder) {
  const auto bytes = ReadIfThere(files, base::joinPath(folder, kFileName));
  const auto seal = bytes ? Parse(*bytes) : std::nullopt;
  if (!seal) return std::nullopt;
  seal->finishCommit(files, folder);
  // Entries without a checksum do not count: a missing file would fit them, and a seal could then
  // pass in a folder that holds none of its files.
  const bool fitsAnyFile = std::ranges::any_of(seal->Sums, [&](const auto& entry) {
    return !entry.second.empty() && seal->Fits(entry.first, ReadIfThere(files, base::joinPath(folder, entry.first)));
  });
  return fitsAnyFile ? seal : std::nullopt;
}

}  // namespace game
