// What the save files say of themselves: which save they belong to, how often it was saved, and the sum of each.
//
// It is written when all twins of a save stand and none is in place yet. From that moment on the new state counts: a
// save that was interrupted behind it is ended at the next start.
#pragma once

#include <optional>
#include <string>

#include "base/data/ordered.h"
#include "base/data/running_hash.h"
#include "game/transactions/saving/save_files.h"

namespace game {

struct SaveSeal {
  static constexpr const char* kFileName = "Seal.bin";

  std::string Save;    // no two saves have the same
  int64_t Number = 0;  // rises with every save
  // By file name: of what the file holds now, and of what it held before the last save; empty for no file.
  base::OrderedMap<std::string, std::string> Sums, Before;
  base::OrderedMap<std::string, int64_t> Lengths;  // of the files: an end may lie behind it that never came to count

  static SaveSeal New();
  static std::string SumOf(const std::optional<std::string>& bytes);
  static std::string SumOf(const base::RunningSha256& bytes);
  // What lies in the folder, after an interrupted save was ended. None for files from before there were seals, for a
  // damaged seal, and for one that fits no file: that one belongs to another save.
  static std::optional<SaveSeal> Open(SaveFiles& files, const std::string& folder);
  static std::optional<SaveSeal> From(const std::string& bytes);
  std::string Bytes() const;
  void Write(SaveFiles& files, const std::string& folder) const;  // in one step

  // Without such an end.
  std::optional<std::string> Counted(const std::string& name, std::optional<std::string> bytes) const;
  bool Fits(const std::string& name, const std::optional<std::string>& bytes) const;
  std::vector<std::string> Misfits(SaveFiles& files, const std::string& folder) const;

 private:
  void finish(SaveFiles& files, const std::string& folder) const;
};

// The file's bytes, none without a file. A disk that fails once is asked again.
std::optional<std::string> ReadIfThere(SaveFiles& files, const std::string& path);

}  // namespace game
