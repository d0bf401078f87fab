/*
 * Wraps system calls and std::filesystem so that failures can reach callers as IoErrors that name
 * the path. Descriptor opens a file in its constructor, closes it in its destructor, and does the
 * writing and flushing in between. replaceFile builds on it: it fills a neighbouring file, renames
 * that over the target through moveFile, and flushes before and after the rename or leaves this to
 * flushLater on another thread. The functions that split and join paths work on text alone and do
 * not touch the disk.
 */
#include "base/io/files.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <atomic>
#include <cerrno>
#include <cstdio>
#include <cstdlib>
#include <filesystem>

#include "base/io/open_file.h"
#include "base/tasks/pool.h"

namespace base {
namespace fs = std::filesystem;
namespace {

class Descriptor {
 public:
  Descriptor(const std::string& path, int flags, const char* verb) : Descriptor(path, flags, verb, 0644, path) {}
  // `name`: the file that errors are about.
  Descriptor(const std::string& path, int flags, const char* verb, mode_t mode, const std::string& name)
      : name_(name), id_(openOwnFile(path, flags, mode)) {
    if (id_ < 0) throw IoError::fromErrno(errno, std::string("Cannot ") + verb + " " + name);
  }
  ~Descriptor() {
    if (id_ >= 0) ::close(id_);
  }
  Descriptor(const Descriptor&) = delete;
  int id() const { return id_; }

  void write(std::string_view bytes) const {
    // The system may take only part of the bytes, so the loop goes on with the rest. A call
    // interrupted by a signal wrote nothing and is repeated.
    while (!bytes.empty()) {
      const ssize_t count = ::write(id_, bytes.data(), bytes.size());
      if (count < 0 && errno == EINTR) continue;
      if (count < 0) throw IoError::fromErrno(errno, "Cannot write " + name_);
      bytes.remove_prefix(static_cast<size_t>(count));
    }
  }
  void flush() const {
    if (::fdatasync(id_) != 0) throw IoError::fromErrno(errno, "Cannot flush " + name_);
  }

 private:
  // A reference, so the string passed in must outlive the Descriptor.
  const std::string& name_;
  int id_;
};

void throwOnError(const std::error_code& error, const std::string& message) {
  if (error) throw IoError::fromErrno(error.value(), message);
}

enum class Entries { Files, Folders };

std::vector<std::string> listEntries(const std::string& folder, Entries kind) {
  std::vector<std::string> names;
  std::error_code error;
  for (fs::directory_iterator it(folder, error), end; !error && it != end; it.increment(error)) {
    std::error_code ignored;
    // is_directory follows links, so a link to a folder is listed with the folders. Whatever is
    // not a folder counts as a file, even a link that leads nowhere.
    if (it->is_directory(ignored) == (kind == Entries::Folders)) names.push_back(it->path().filename().string());
  }
  if (error && error.value() != ENOENT) throwOnError(error, "Cannot list " + folder);
  std::sort(names.begin(), names.end());
  return names;
}

}  // namespace

bool fileExists(const std::string& path) {
  std::error_code error;
  return fs::is_regular_file(path, error);
}

bool folderExists(const std::string& path) {
  std::error_code error;
  return fs::is_directory(path, error);
}

int64_t fileSize(const std::string& path) {
  std::error_code error;
  const auto size = fs::file_size(path, error);
  throwOnError(error, "Cannot read the size of " + path);
  return static_cast<int64_t>(size);
}

std::string readFile(const std::string& path) {
  const Descriptor file(path, O_RDONLY, "open");
  struct stat facts {};
  if (::fstat(file.id(), &facts) == 0 && S_ISDIR(facts.st_mode))
    throw IoError::fromErrno(EISDIR, "Cannot read " + path);
  std::string bytes;
  // The extra byte lets the end be found without growing: a file of 10 bytes gets a buffer of 11,
  // the first read brings 10 and the next returns 0. Files that state no size, such as those in
  // /proc, start with 4096 bytes.
  bytes.resize(facts.st_size > 0 ? static_cast<size_t>(facts.st_size) + 1 : 4096);
  for (size_t length = 0;;) {
    const ssize_t count = ::read(file.id(), bytes.data() + length, bytes.size() - length);
    if (count < 0 && errno == EINTR) continue;
    if (count < 0) throw IoError::fromErrno(errno, "Cannot read " + path);
    if (count == 0) {
      bytes.resize(length);
      return bytes;
    }
    length += static_cast<size_t>(count);
    // A full buffer must grow before the next read: with no room left, read returns 0, which would
    // look like the end of the file.
    if (length == bytes.size()) bytes.resize(bytes.size() * 2);
  }
}

std::string readText(const std::string& path) {
  std::string text = readFile(path);
  if (text.starts_with("\xEF\xBB\xBF")) text.erase(0, 3);
  return text;
}

void replaceFile(const std::string& path, std::string_view bytes, Flush flush, ReadableBy readers) {
  static std::atomic<unsigned> counter{0};
  // The process id and the counter keep threads and processes that write the same path from
  // sharing a file. It lies in the same folder because rename cannot cross file systems.
  const std::string newFile =
      path + "." + std::to_string(::getpid()) + "." + std::to_string(++counter) + kUnfinishedEnding;
  try {
    {
      const Descriptor file(newFile, O_WRONLY | O_CREAT | O_TRUNC, "create", readers == ReadableBy::Owner ? 0600 : 0644,
                            path);
      file.write(bytes);
      // This must come before the rename, or a power loss could leave the final name on a file
      // whose content never reached the disk.
      if (flush == Flush::Now) file.flush();
    }
    moveFile(newFile, path);
  } catch (...) {
    ::unlink(newFile.c_str());
    throw;
  }
  if (flush == Flush::Now) flushName(path);
  if (flush == Flush::Later) flushLater(path);
}

void flushLater(const std::string& path) {
  // The path is captured as a copy, since the caller's string may be gone when this runs. If the
  // file was replaced meanwhile, the newer one is flushed.
  Pool::postOnOwnThread([path] {
    try {
      Descriptor(path, O_RDONLY, "open").flush();
      flushName(path);
    } catch (const IoError&) {  // deleted meanwhile, or the disk fails: the system still tries to write it
    }
  });
}

// A name is stored in its folder, so the folder is what needs the fsync. "a.txt" has no folder
// part and uses ".". Failures are ignored.
void flushName(const std::string& path) {
  const std::string folder(folderOf(path));
  const int id = ::open(folder.empty() ? "." : folder.c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC);
  if (id < 0) return;
  ::fsync(id);
  ::close(id);
}

void writeFile(const std::string& path, std::string_view bytes) {
  // O_TRUNC empties the file on opening, so a write that fails later leaves it without its old
  // content.
  Descriptor(path, O_WRONLY | O_CREAT | O_TRUNC, "create").write(bytes);
}

void appendFile(const std::string& path, std::string_view bytes) {
  Descriptor(path, O_WRONLY | O_CREAT | O_APPEND, "open").write(bytes);
}

void moveFile(const std::string& from, const std::string& to) {
  if (::rename(from.c_str(), to.c_str()) != 0) throw IoError::fromErrno(errno, "Cannot move " + from + " to " + to);
}

bool removeFile(const std::string& path) {
  if (::unlink(path.c_str()) == 0) return true;
  if (errno == ENOENT) return false;
  throw IoError::fromErrno(errno, "Cannot delete " + path);
}

void makeFolder(const std::string& path) {
  if (path.empty()) return;
  std::error_code error;
  fs::create_directories(path, error);
  throwOnError(error, "Cannot create the folder " + path);
}

std::vector<std::string> listFiles(const std::string& folder) { return listEntries(folder, Entries::Files); }
std::vector<std::string> listFolders(const std::string& folder) { return listEntries(folder, Entries::Folders); }

void removeFolder(const std::string& path) {
  if (path.empty()) throw BadArgument("Refusing to delete a folder without a name.");
  std::error_code error;
  if (fs::is_symlink(path, error)) throw BadArgument("Refusing to follow the link " + path);
  // Resolves ".." and links among the parents before the next checks, so "/tmp/.." is refused as
  // "/". A missing folder counts as already deleted.
  const fs::path realPath = fs::canonical(path, error);
  if (error.value() == ENOENT) return;
  throwOnError(error, "Cannot delete " + path);
  const char* home = std::getenv("HOME");
  // fs::equivalent compares the folders themselves, not their spelling, so HOME is recognised even
  // when it is written through a link.
  if (realPath == realPath.root_path() || (home && *home && fs::equivalent(realPath, home, error))) {
    throw BadArgument("Refusing to delete " + realPath.string());
  }
  fs::remove_all(realPath, error);
  throwOnError(error, "Cannot delete " + path);
}

int64_t freeSpace(const std::string& path) {
  std::error_code error;
  const auto space = fs::space(path, error);
  throwOnError(error, "Cannot read the free space of " + path);
  // This is the space open to ordinary users, which can be less than all free blocks.
  return static_cast<int64_t>(space.available);
}

// The folder "saves" and the name "/a/b" give "saves/a/b". An empty folder adds no separator, so
// the result stays relative.
std::string joinPath(std::string_view folder, std::string_view name) {
  while (name.starts_with('/')) name.remove_prefix(1);
  std::string path(folder);
  if (!path.empty() && !path.ends_with('/')) path += '/';
  return path.append(name);
}

// Without a slash rfind returns npos, and npos + 1 wraps to 0, so the whole path is the name.
std::string_view fileName(std::string_view path) { return path.substr(path.rfind('/') + 1); }

// "a/b" gives "a", "/a" gives "/", and "a" gives an empty view. The view points into the caller's
// text.
std::string_view folderOf(std::string_view path) {
  const size_t slash = path.rfind('/');
  return slash == std::string_view::npos ? std::string_view() : path.substr(0, slash == 0 ? 1 : slash);
}

std::string_view extension(std::string_view path) {
  // Only the last part is searched, so "v1.2/notes" has no extension. "a.tar.gz" gives ".gz".
  const std::string_view name = fileName(path);
  const size_t dot = name.rfind('.');
  return dot == std::string_view::npos ? std::string_view() : name.substr(dot);
}

bool isPlainName(std::string_view name) {
  return !name.empty() && name != "." && name != ".." &&
         name.find_first_of(std::string_view("/\\\0", 3)) == std::string_view::npos;
}

TempFolder::TempFolder() {
  std::string pattern = (fs::temp_directory_path() / "city-XXXXXX").string();
  // mkdtemp writes the final name over the X letters in pattern, which is why it needs a buffer it
  // may change.
  if (!::mkdtemp(pattern.data())) throw IoError::fromErrno(errno, "Cannot create a temporary folder");
  path_ = pattern;
}

TempFolder::~TempFolder() {
  std::error_code ignored;
  fs::remove_all(path_, ignored);
}

}  // namespace base
