/*
 * Gives files a common form: a FileRef joins a file system with a path and passes its work on to
 * that file system. StandardFileSystem reaches the disk below one root, StreamingAssetsFileSystem
 * reads from a folder or an archive through an inner file system, and NonFunctionalFileSystem has
 * no files. Copying goes through StreamUtil, in pieces, so that it can be interrupted.
 */
#include "sdk/content/file_system.h"

#include <filesystem>

#include "base/io/files.h"
#include "base/text/text.h"
#include "sdk/content/zip_file_system.h"

namespace sdk::content {

// Defaults for file systems without these abilities: they throw instead of reporting an empty
// result.
void FileSystem::DeleteFile(const std::string&) { throw base::BadOperation("This file system cannot delete files."); }
std::vector<FileRef> FileSystem::ListAllFiles() { throw base::BadOperation("This file system cannot list files."); }
int64_t FileSystem::GetFreeDiskSpace() { throw base::BadOperation("This file system does not know the free space."); }

void FileSystem::ReplaceFile(const std::string& path, std::string_view bytes, base::Flush) {
  Open(path, FileMode::Create, FileAccess::Write, FileShare::None)->write(bytes);
}

// The full path is built once, here. With a StandardFileSystem this also rejects paths that leave
// the root, so no such FileRef can exist.
FileRef::FileRef(FileSystemPtr fileSystem, std::string path)
    : fileSystem_(std::move(fileSystem)), path_(std::move(path)) {
  if (!fileSystem_) throw base::BadArgument("fileSystem");
  fullPath_ = fileSystem_->GetFullPath(path_);
}

std::string FileRef::ReadAll(size_t limit) const {
  return base::readAll(*Open(FileMode::Open, FileAccess::Read, FileShare::None), limit);
}

void FileRef::CopyTo(const FileRef& destination, const StreamCopyArgs& args) const {
  const StreamPtr source = Open(FileMode::Open, FileAccess::Read, FileShare::None);
  // Opened after the source, so a missing source leaves the destination untouched.
  const StreamPtr target = destination.Open(FileMode::Create, FileAccess::Write, FileShare::None);
  StreamUtil::Copy(*source, *target, args);
}

void FileRef::CopyTo(base::Stream& destination, const StreamCopyArgs& args) const {
  StreamUtil::Copy(*Open(FileMode::Open, FileAccess::Read, FileShare::None), destination, args);
}

// The state is checked between reading and writing: a stopped copy drops the piece just read, and
// the destination ends with the piece before it. PieceCopied runs after the write, so progress
// counts only what was handed on. A larger buffer delays the reaction to a stop.
void StreamUtil::Copy(base::Stream& source, base::Stream& destination, const StreamCopyArgs& args) {
  if (!source.canRead()) throw base::BadOperation("Source stream must support reading.");
  if (!destination.canWrite()) throw base::BadOperation("Destination stream must support writing.");
  std::string ownBuffer(args.Buffer.empty() ? 1024 : 0, '\0');
  const std::span<char> buffer = args.Buffer.empty() ? std::span(ownBuffer) : args.Buffer;
  while (const size_t count = source.read(buffer.data(), buffer.size())) {
    const auto state = args.Control ? args.Control->State.load(std::memory_order_acquire) : AsyncControlState::Run;
    if (state != AsyncControlState::Run) throw AsyncControlException(state);
    destination.write({buffer.data(), count});
    if (args.PieceCopied) (*args.PieceCopied)();
  }
}

// Moves the bytes from front to back, so no write hits bytes that are still to be read. With
// offset 100, count 2500 and full reads of 1024 bytes, the pieces at 100, 1124 and 2148 go to 0,
// 1024 and 2048, the last one being 452 bytes long. An early end throws with the stream partly
// moved and not yet cut.
void StreamUtil::ShiftAndTruncate(base::Stream& stream, int64_t offset, int64_t count, std::span<char> givenBuffer) {
  if (!stream.canRead()) throw base::BadOperation("Stream must support reading.");
  if (!stream.canWrite()) throw base::BadOperation("Stream must support writing.");
  if (!stream.canSeek()) throw base::BadOperation("Stream must support seeking.");
  std::string ownBuffer(givenBuffer.empty() ? 1024 : 0, '\0');
  const std::span<char> buffer = givenBuffer.empty() ? std::span(ownBuffer) : givenBuffer;
  for (int64_t position = 0; position < count;) {
    stream.seek(offset + position);
    const size_t bytesRead =
        stream.read(buffer.data(), std::min<size_t>(buffer.size(), static_cast<size_t>(count - position)));
    if (bytesRead == 0) throw base::BadFormat("Unexpected end of stream.");
    stream.seek(position);
    stream.write({buffer.data(), bytesRead});
    position += static_cast<int64_t>(bytesRead);
  }
  stream.truncate(count);
}

std::string PathUtil::Combine(std::span<const std::string> paths) {
  std::string path = paths.empty() ? "" : paths.front();
  for (size_t i = 1; i < paths.size(); ++i) {
    if (!paths[i].empty()) path = base::joinPath(path, paths[i]);
  }
  return path;
}

// Later empty parts are skipped, but the first one counts even if empty: with '/', "" and "a" give
// "/a". Separators already there are not merged: "a/" and "b" give "a//b".
std::string PathUtil::CombineWithExplicitSeparator(char separator, std::span<const std::string> paths) {
  if (paths.empty()) return {};
  std::string path = paths.front();
  for (const std::string& part : paths.subspan(1)) {
    if (!part.empty()) path.append(1, separator).append(part);
  }
  return path;
}

// Judges the text alone. Both kinds of slash separate parts, and a ".." part is refused even in
// "a/../b", while "a..b" passes. A colon in second place marks a drive letter, and a zero byte
// would cut the path short in system calls.
bool PathUtil::StaysInside(std::string_view path) {
  if (path.empty() || path.front() == '/' || path.front() == '\\') return false;
  if (path.find('\0') != std::string_view::npos || (path.size() > 1 && path[1] == ':')) return false;
  for (const std::string& part : base::split(base::replaceAll(path, "\\", "/"), "/")) {
    if (part == "..") return false;
  }
  return true;
}

// An empty root is replaced by the current folder at once, so later changes of the current folder
// have no effect.
StandardFileSystem::StandardFileSystem(std::string rootPath, bool allowCreatingFolders)
    : root_(rootPath.empty() ? std::filesystem::current_path().string() : std::move(rootPath)),
      makesFolders_(allowCreatingFolders) {}

std::string StandardFileSystem::GetFullPath(const std::string& path) const {
  if (!PathUtil::StaysInside(path)) throw base::BadArgument("The path \"" + path + "\" is outside " + root_ + ".");
  return base::joinPath(root_, path);
}

bool StandardFileSystem::FileExists(const std::string& path) { return base::fileExists(GetFullPath(path)); }
int64_t StandardFileSystem::GetFileLength(const std::string& path) { return base::fileSize(GetFullPath(path)); }
void StandardFileSystem::DeleteFile(const std::string& path) { base::removeFile(GetFullPath(path)); }

// A file in place of a folder, or a folder or device in place of a file, would keep the game from ever getting that
// file.
void StandardFileSystem::makeWayFor(const std::string& fullPath) const {
  if (!makesFolders_) return;
  // Starts behind the root, which is left alone. For the root /data/dlc and the file
  // /data/dlc/a/b/c.bin, it looks at /data/dlc/a and then at /data/dlc/a/b. This comes before
  // makeFolder, which cannot make a folder where a file stands.
  for (size_t end = root_.size(); (end = fullPath.find('/', end + 1)) != std::string::npos;) {
    const std::string folder = fullPath.substr(0, end);
    if (!base::folderExists(folder)) base::removeFile(folder);
  }
  base::makeFolder(std::string(base::folderOf(fullPath)));
  if (base::fileExists(fullPath)) return;
  try {
    base::removeFile(fullPath);
  } catch (const base::IoError&) {
    base::removeFolder(fullPath);
  }
}

StreamPtr StandardFileSystem::Open(const std::string& path, FileMode mode, FileAccess access, FileShare) {
  const std::string full = GetFullPath(path);
  const bool createsFile = mode == FileMode::CreateNew || mode == FileMode::Create || mode == FileMode::OpenOrCreate;
  // The modes Change and Create below can make a new file, so Open and Truncate first check that
  // the file exists.
  if (createsFile) {
    makeWayFor(full);
  } else if (mode != FileMode::Append && !base::fileExists(full)) {
    throw base::IoError(base::IoKind::NotFound, "There is no file " + full + ".");
  }
  const base::FileOpen openMode = mode == FileMode::CreateNew                              ? base::FileOpen::CreateNew
                                  : mode == FileMode::Create || mode == FileMode::Truncate ? base::FileOpen::Create
                                  : mode == FileMode::Open && access == FileAccess::Read   ? base::FileOpen::Read
                                                                                           : base::FileOpen::Change;
  auto stream = std::make_shared<base::FileStream>(full, openMode, access);
  if (mode == FileMode::Append) stream->seek(stream->length());
  return stream;
}

std::vector<FileRef> StandardFileSystem::ListAllFiles() {
  std::vector<FileRef> files;
  const auto self = shared_from_this();
  std::vector<std::string> folders{""};
  for (size_t i = 0; i < folders.size(); ++i) {
    // The list grows while it is walked, so it is read by index and the entry is copied; a
    // reference could dangle after push_back. The slash at the end lets names be appended: ""
    // leads to "a/", and that to "a/b/".
    const std::string relativePath = folders[i], folder = base::joinPath(root_, relativePath);
    for (const std::string& name : base::listFiles(folder)) files.emplace_back(self, relativePath + name);
    for (const std::string& name : base::listFolders(folder)) folders.push_back(relativePath + name + "/");
  }
  return files;
}

int64_t StandardFileSystem::GetFreeDiskSpace() {
  std::string folder = root_;  // if the folder does not exist yet, its parent is on the same volume
  while (!base::folderExists(folder) && !base::folderOf(folder).empty()) folder = std::string(base::folderOf(folder));
  // A relative root without an existing parent ends up here, and the current folder stands in for
  // it.
  return base::freeSpace(base::folderExists(folder) ? folder : ".");
}

void StandardFileSystem::ReplaceFile(const std::string& path, std::string_view bytes, base::Flush flush) {
  const std::string full = GetFullPath(path);
  makeWayFor(full);
  base::replaceFile(full, bytes, flush);
}

// On Android the root can name a place inside an archive. If /data/app/x/split.apk!/assets follows
// the archive prefix, only the folder of that archive is used: /data/app/x/base.apk is opened, and
// prefix_ becomes "assets/". Any other root is treated as a plain folder, with an empty prefix_.
StreamingAssetsFileSystem::StreamingAssetsFileSystem(std::string rootPath) : root_(std::move(rootPath)) {
  constexpr std::string_view kArchivePrefix = "jar:file://";
  const size_t separator = root_.find("!/");
  if (!root_.starts_with(kArchivePrefix) || separator == std::string::npos) {
    inner_ = std::make_shared<StandardFileSystem>(root_);
    return;
  }
  const std::string archive = root_.substr(kArchivePrefix.size(), separator - kArchivePrefix.size());
  inner_ = std::make_shared<ZipFileSystem_Path>(std::string(base::folderOf(archive)) + "/base.apk");
  prefix_ = root_.substr(separator + 2) + "/";
}

std::string StreamingAssetsFileSystem::GetFullPath(const std::string& path) const {
  return base::joinPath(root_, path);
}

StreamPtr StreamingAssetsFileSystem::Open(const std::string& path, FileMode mode, FileAccess access, FileShare share) {
  if (mode != FileMode::Open || access != FileAccess::Read) {
    throw base::BadOperation("StreamingAssetsFileSystem only supports FileMode.Open, FileAccess.Read.");
  }
  return inner_->Open(prefix_ + path, mode, access, share);
}

// Paths can still be built, so a FileRef to this file system can be made, but opening it throws.
std::string NonFunctionalFileSystem::GetFullPath(const std::string& path) const { return base::joinPath(root_, path); }
int64_t NonFunctionalFileSystem::GetFileLength(const std::string&) {
  throw base::BadOperation("This file system has no files.");
}
StreamPtr NonFunctionalFileSystem::Open(const std::string&, FileMode, FileAccess, FileShare) {
  throw base::BadOperation("This file system has no files.");
}

}  // namespace sdk::content
