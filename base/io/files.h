// Files and folders. Failures are IoErrors that tell "not found", "no space" and "denied" apart.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "base/error/error.h"

namespace base {

bool fileExists(const std::string& path);
bool folderExists(const std::string& path);
int64_t fileSize(const std::string& path);  // throws IoError of the kind NotFound, like every other call

std::string readFile(const std::string& path);
std::string readText(const std::string& path);  // without a byte order mark

// Later: another thread flushes the file, so that no frame waits for the disk. A power loss before that can leave the
// file empty.
enum class Flush { Never, Later, Now };
enum class ReadableBy { Anyone, Owner };  // Owner: other users of the device cannot read it

// Writes a new file beside the old one, flushes and renames it: after a crash the old or the new content is there,
// never a mixture.
void replaceFile(const std::string& path, std::string_view bytes, Flush flush = Flush::Now,
                 ReadableBy readers = ReadableBy::Anyone);
// Ends the new file's name until it is renamed: `FolderLock` deletes such files, which a crash has left.
constexpr const char* kUnfinishedEnding = ".unfinished-city";
void flushLater(const std::string& path);
void flushName(const std::string& path);                          // makes a new file name survive a power loss
void writeFile(const std::string& path, std::string_view bytes);  // in place, not crash-safe
void appendFile(const std::string& path, std::string_view bytes);

void moveFile(const std::string& from, const std::string& to);  // replaces an existing file
bool removeFile(const std::string& path);                       // false when there was none
void makeFolder(const std::string& path);  // creates missing parents too; empty: the current folder
std::vector<std::string> listFiles(const std::string& folder);  // names, sorted; an absent folder is empty
std::vector<std::string> listFolders(const std::string& folder);

// Deletes a folder with all it holds. Refuses an empty path, a root and the home folder, and follows no links.
void removeFolder(const std::string& path);

int64_t freeSpace(const std::string& path);

// An absolute second part does not replace the first: names from outside must not leave their folder.
std::string joinPath(std::string_view folder, std::string_view name);
std::string_view fileName(std::string_view path);
std::string_view folderOf(std::string_view path);
std::string_view extension(std::string_view path);  // ".json" or empty
bool isPlainName(std::string_view name);            // no separator, no "..", not empty

// A temporary folder that is deleted with the object.
class TempFolder {
 public:
  TempFolder();
  ~TempFolder();
  TempFolder(const TempFolder&) = delete;
  const std::string& path() const { return path_; }
  std::string file(std::string_view name) const { return joinPath(path_, name); }

 private:
  std::string path_;
};

}  // namespace base
