// Describes the save files: which save they belong to, how often it was saved, and the checksum of each.
//
// It is written when all temporary files of a save are complete and none has been moved into place. From that moment on
// the new state counts: if the save is interrupted after that, the next start completes it.
#pragma once

#include <optional>
#include <string>

#include "base/data/hash.h"
#include "base/data/ordered.h"
#include "game/transactions/saving/save_files.h"

namespace game {

struct SaveSeal {
  static constexpr const char* kFileName = "Seal.bin";

  std::string Save;    // unique for each save
  int64_t Number = 0;  // rises with every save
  int64_t Owner = 0;   // id of the player whose city this is; 0: not on the server yet, or from an older version
  // Checksums by file name: of the current content, and of that before the last save; empty for no file.
  base::OrderedMap<std::string, std::string> Sums, Before;
  // Valid bytes of each file; anything after them is from an unfinished save.
  base::OrderedMap<std::string, int64_t> Lengths;

  static SaveSeal New();
  static std::string ChecksumOf(const std::optional<std::string>& bytes);
  static std::string ChecksumOf(const base::RunningHash& bytes);
  // Reads the folder's seal and completes an interrupted save. Null for files older than seals, for a damaged seal, and
  // for one that fits no file, as it belongs to another save.
  static std::optional<SaveSeal> Open(SaveFiles& files, const std::string& folder);
  static std::optional<SaveSeal> Parse(const std::string& bytes);
  std::string Bytes() const;
  void Write(SaveFiles& files, const std::string& folder) const;  // replaces the file in one step

  // Cuts the bytes to the valid length.
  std::optional<std::string> CutToValidLength(const std::string& name, std::optional<std::string> bytes) const;
  bool Fits(const std::string& name, const std::optional<std::string>& bytes) const;
  std::vector<std::string> FindMismatches(SaveFiles& files, const std::string& folder) const;

 private:
  void finishCommit(SaveFiles& files, const std::string& folder) const;
};

// The file's bytes, null without a file. Retries once if the disk fails.
std::optional<std::string> ReadIfThere(SaveFiles& files, const std::string& path);

}  // namespace game
