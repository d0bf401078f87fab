// A file that records whether it is complete, how new it is and whose it is, with a second copy beside it:
//
//   SealedFile file(path, "save of 20000000001");
//   if (const auto save = file.read()) use(save->content);  // empty only if it never existed
//   file.write(content);
//
// A copy that was truncated, emptied, changed or belongs to another owner is skipped: `problem()` says what was wrong,
// and the next write renames it to "<path>.damaged". Older files have no seal and are accepted as they are.
//
// Guarantees: one complete copy is on the disk at any moment, and after `write` no damage to one copy loses anything.
// If `write` throws, or the program ends in the middle, the file holds the old version or the new one. Two damaged
// copies are an error, never a missing file. While no copy can be read, as on a device without free file handles,
// nothing is written either: both may be intact.
#pragma once

#include <optional>

#include "base/io/files.h"

namespace base {

// Every copy was read, and none is intact: do not retry.
class DamagedFile : public IoError {
 public:
  explicit DamagedFile(std::string message) : IoError(IoKind::Other, std::move(message)) {}
  std::string_view name() const noexcept override { return "DamagedFile"; }
};

class SealedFile {
 public:
  // The owner is one line that also says what the file is, so that two files of one player cannot be mixed up either.
  SealedFile(std::string path, std::string owner, ReadableBy readers = ReadableBy::Anyone)
      : path_(std::move(path)), owner_(std::move(owner)), readers_(readers) {}

  struct Version {
    std::string content;
    int64_t number = 0;  // rises with every write; 0: a file without a seal
  };
  std::optional<Version> read();  // throws DamagedFile, or IoError when no copy can be read now
  void write(std::string_view content, Flush flush = Flush::Now);
  bool remove();         // false when there was none
  void removeDamaged();  // the copies that were renamed

  const std::string& owner() const { return owner_; }
  const std::string& problem() const { return problem_; }  // found by the last read; empty: none

 private:
  std::optional<Version> readNewest();

  std::string path_, owner_;
  ReadableBy readers_;
  std::optional<int64_t> newestVersion_;  // its number; empty until it is known
  bool secondCopyIsNewest_ = false;       // the copy that is surely on the disk is the second one
  std::vector<std::string> damagedPaths_;
  std::string problem_;
};

// The seal alone, for code that stores its files in another way.
struct Seal {
  int64_t number = 0;
  std::string owner;
};
enum class SealState { Intact, Missing, Damaged };

std::string sealed(std::string_view content, const Seal& seal);
// `content` refers into `file`: all of it if there is no seal, nothing if it is damaged. Empty files count as damaged.
SealState unseal(std::string_view file, std::string_view& content, Seal& seal);
// Removes the first of several concatenated sealed files and returns it, for `unseal`.
std::string_view takeSealed(std::string_view& files);

}  // namespace base
