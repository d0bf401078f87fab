// A file that says by itself whether it is whole, how new it is and whose it is, with a second copy beside it:
//
//   WholeFile file(path, "save of 20000000001");
//   if (const auto held = file.read()) use(held->content);  // nothing only where there has never been one
//   file.write(content);
//
// A copy that was cut, emptied, changed or taken from somebody else is passed over: `trouble()` tells about it, and the
// next write puts it aside as "<path>.damaged". Files from before have no seal and count as they are until then.
//
// What holds: one whole copy is on the disk at any moment, and after `write` no damage to one copy loses anything. When
// it throws, or the program ends in the middle, the version before is there or the new one. Two damaged copies are an
// error, never a missing file. While no copy can be read, as on a device without free file handles, nothing is written
// either: both may be whole.
#pragma once

#include <optional>

#include "base/io/files.h"

namespace base {

// Every copy was read, and none is whole: trying again is of no use.
class DamagedFile : public IoError {
 public:
  explicit DamagedFile(std::string message) : IoError(IoKind::Other, std::move(message)) {}
  std::string_view name() const noexcept override { return "DamagedFile"; }
};

class WholeFile {
 public:
  // The owner is one line that also says what the file is: two files of one player may be confused like any others.
  WholeFile(std::string path, std::string owner, Access access = Access::Usual)
      : path_(std::move(path)), owner_(std::move(owner)), access_(access) {}

  struct Version {
    std::string content;
    int64_t number = 0;  // rises with every write; 0: from before there were seals
  };
  std::optional<Version> read();  // throws DamagedFile, or IoError when no copy can be read now
  void write(std::string_view content, Flush flush = Flush::Data);
  bool remove();  // false when there was none

  const std::string& owner() const { return owner_; }
  const std::string& trouble() const { return trouble_; }  // what was wrong when last looked at; empty: nothing

 private:
  std::optional<Version> newest();

  std::string path_, owner_;
  Access access_;
  std::optional<int64_t> number_;  // of the newest version, once known
  bool twinIsNewest_ = false;      // and has reached the disk, if only one of the two has
  std::vector<std::string> damaged_;
  std::string trouble_;
};

// The seal alone, for who keeps his files in another way.
struct Seal {
  int64_t number = 0;
  std::string owner;
};
enum class SealState { Whole, Missing, Damaged };

std::string sealed(std::string_view content, const Seal& seal);
// The content lies inside `file`: all of it when there is no seal, nothing when it is damaged. Empty files are.
SealState unseal(std::string_view file, std::string_view& content, Seal& seal);
// Takes the first off several that stand behind each other, to be given to `unseal`.
std::string_view takeSealed(std::string_view& files);

}  // namespace base
