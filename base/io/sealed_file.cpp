#include "base/io/sealed_file.h"

#include "base/data/hash.h"
#include "base/io/in_place.h"
#include "base/text/number.h"

namespace base {
namespace {

// "%whole 17 2048 <checksum> save of 20000000001", the content, and the mark again: a truncated file still begins with
// the mark, and one whose first line is damaged still ends with it.
constexpr std::string_view kSealBegin = "%whole ", kSealEnd = "\n%whole";

std::string checksumOf(std::string_view content, const Seal& seal) {
  return hex(sha256(toText(seal.number) + " " + seal.owner + " " + sha256(content)));
}

// Odd versions are written to the main file first, even ones to the second copy: so the number of the newest version
// tells which copy is surely on the disk.
bool beginsWithSecondCopy(int64_t version) { return version % 2 == 0; }

std::string_view takeWord(std::string_view& line) {
  const size_t end = std::min(line.find(' '), line.size());
  const std::string_view found = line.substr(0, end);
  line.remove_prefix(std::min(end + 1, line.size()));
  return found;
}

}  // namespace

std::string sealed(std::string_view content, const Seal& seal) {
  if (seal.owner.find('\n') != std::string::npos) throw BadArgument("The owner of a file must be a single line.");
  std::string file;
  file.reserve(content.size() + seal.owner.size() + 128);
  file.append(kSealBegin).append(toText(seal.number)).append(" ").append(toText(static_cast<int64_t>(content.size())));
  file.append(" ").append(checksumOf(content, seal)).append(" ").append(seal.owner).append("\n");
  return file.append(content).append(kSealEnd);
}

SealState unseal(std::string_view file, std::string_view& content, Seal& seal) {
  content = {};
  if (kSealBegin.starts_with(file)) return SealState::Damaged;  // empty, or cut within the mark
  if (!file.starts_with(kSealBegin) && !file.ends_with(kSealEnd)) {
    content = file;
    seal = {};
    return SealState::Missing;
  }
  if (!file.starts_with(kSealBegin) || !file.ends_with(kSealEnd)) return SealState::Damaged;
  const size_t lineEnd = file.find('\n');
  if (lineEnd + 1 + kSealEnd.size() > file.size()) return SealState::Damaged;
  std::string_view line = file.substr(kSealBegin.size(), lineEnd - kSealBegin.size());
  const std::string_view body = file.substr(lineEnd + 1, file.size() - lineEnd - 1 - kSealEnd.size());
  int64_t size = 0;
  if (parse(takeWord(line), seal.number) != Parse::Ok || parse(takeWord(line), size) != Parse::Ok)
    return SealState::Damaged;
  const std::string_view sum = takeWord(line);
  seal.owner = line;
  if (size != static_cast<int64_t>(body.size()) || sum != checksumOf(body, seal)) return SealState::Damaged;
  content = body;
  return SealState::Intact;
}

std::string_view takeSealed(std::string_view& files) {
  size_t length = files.size();
  const size_t lineEnd = files.find('\n');
  if (files.starts_with(kSealBegin) && lineEnd < files.size()) {
    std::string_view line = files.substr(kSealBegin.size(), lineEnd - kSealBegin.size());
    takeWord(line);
    uint32_t size = 0;
    if (parse(takeWord(line), size) == Parse::Ok) length = std::min(length, lineEnd + 1 + size + kSealEnd.size());
  }
  const std::string_view file = files.substr(0, length);
  files.remove_prefix(length);
  return file;
}

std::optional<SealedFile::Version> SealedFile::readNewest() {
  std::optional<Version> best;
  std::string bestPath;
  bool areEqual = false;
  newestVersion_ = 0;
  damagedPaths_.clear();
  problem_.clear();
  std::optional<IoError> readError;
  std::string missing;
  const auto skipFile = [this](const std::string& path, const std::string& reason) {
    damagedPaths_.push_back(path);
    problem_ += (problem_.empty() ? "" : " ") + path + " " + reason + ".";
  };
  for (const std::string& path : {path_, path_ + ".twin"}) {
    std::string file;
    try {
      file = readFile(path);
    } catch (const IoError& error) {
      if (error.kind() == IoKind::NotFound) {
        missing = path;
        continue;
      }
      skipFile(path, "cannot be read: " + error.message());
      readError = error;
      continue;
    }
    std::string_view content;
    Seal seal;
    const SealState state = unseal(file, content, seal);
    if (state == SealState::Damaged) {
      skipFile(path, file.empty() ? "is empty" : "is damaged");
    } else if (state == SealState::Intact && seal.owner != owner_) {
      skipFile(path, "belongs to another (" + seal.owner + ")");
    } else if (best && best->number > 0 && state == SealState::Missing) {
      skipFile(path, "has lost its seal");
    } else if (best && seal.number == best->number) {
      areEqual = true;
    } else if (!best || seal.number > best->number) {
      if (best && best->number == 0) skipFile(bestPath, "has lost its seal");
      best = Version{std::string(content), seal.number};
      bestPath = path;
    }
  }
  if (!best && readError) {
    newestVersion_.reset();
    throw IoError(readError->kind(), problem_);
  }
  if (best) newestVersion_ = best->number;
  secondCopyIsNewest_ = bestPath != path_ || (areEqual && beginsWithSecondCopy(best->number));
  if (best && best->number > 0 && damagedPaths_.empty() && !missing.empty()) problem_ = missing + " is missing.";
  return best;
}

std::optional<SealedFile::Version> SealedFile::read() {
  auto best = readNewest();
  if (!best && !damagedPaths_.empty()) throw DamagedFile(problem_);
  return best;
}

// Both copies are written in place. The first one is flushed to disk before the second is touched, and they take turns.
// The very first version has no other copy to fall back on, so it is written as a new file and renamed.
// Unless it waits for the disk, a power loss could damage both copies: only one is written then, and always the same.
void SealedFile::write(std::string_view content, Flush flush) {
  if (!newestVersion_) readNewest();
  for (const std::string& path : damagedPaths_) moveFile(path, path + ".damaged");
  damagedPaths_.clear();
  const bool isSecondCopyFirst = !secondCopyIsNewest_;
  int64_t next = *newestVersion_ + 1;
  if (beginsWithSecondCopy(next) != isSecondCopyFirst) ++next;
  const std::string file = sealed(content, {next, owner_}), secondCopy = path_ + ".twin";
  const bool isFirst = !fileExists(path_) && !fileExists(secondCopy);
  const std::string& first = isSecondCopyFirst ? secondCopy : path_;
  if (isFirst)
    replaceFile(first, file, flush, readers_);
  else if (const InPlaceWrite written(first, file, 0, readers_); flush == Flush::Now)
    written.flush();
  else if (flush == Flush::Later)
    flushLater(first);
  newestVersion_ = next;
  if (flush != Flush::Now && !isFirst) return;
  secondCopyIsNewest_ = isSecondCopyFirst;
  try {
    InPlaceWrite(isSecondCopyFirst ? path_ : secondCopy, file, 0, readers_);
  } catch (const IoError&) {  // the next write makes it good
  }
}

void SealedFile::removeDamaged() {
  for (const char* end : {".damaged", ".twin.damaged"}) removeFile(path_ + end);
}

bool SealedFile::remove() {
  removeFile(path_ + ".twin");  // first, or it would be read in place of the main file
  newestVersion_.reset();
  return removeFile(path_);
}

}  // namespace base
