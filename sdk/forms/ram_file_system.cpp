/*
 * Keeps files in memory as entries, each with one stream of bytes that all its open streams share.
 * Open() finds or creates an Entry under lock_, and Entry::open() checks the wanted access and
 * sharing against the streams already listed in files. An OpenFile keeps its own position and
 * works on the shared bytes under the entry's lock. Its destructor takes it off the list, which
 * lifts the limits it set. Deleting a file removes it from the map, while streams still open keep
 * the Entry and its bytes alive.
 */
#include "sdk/forms/ram_file_system.h"

#include <algorithm>

#include "base/text/text.h"

namespace sdk::content {

namespace {
// Binary 10111. shared() starts from this mask, so a file without open streams restricts nothing.
constexpr int kAllSharing = 23;  // all sharing flags

template <class E>
std::string flags(int value) {
  return base::flagsText(base::Names<E>::list, value);
}
base::IoError refused(const std::string& why) { return base::IoError(base::IoKind::Denied, why); }
}  // namespace

// A file and its open streams.
class RamFileSystem::Entry : public std::enable_shared_from_this<Entry> {
 public:
  Entry(std::string name, StreamPtr bytes) : name(std::move(name)), bytes(std::move(bytes)) {}
  StreamPtr open(FileAccess access, FileShare share);
  void closed(const OpenFile* file);
  void end();  // closes it and all open streams
  // For calls that do not go through can(): after end() they get an error here instead of using a
  // null stream.
  base::Stream& held() const {
    if (!bytes) throw refused("The file '" + name + "' is closed.");
    return *bytes;
  }
  int shared() const;
  int used() const;

  const std::string name;
  StreamPtr bytes;  // null once closed
  // Recursive because locked methods call others that lock again: read() holds it while canRead()
  // takes it in can().
  mutable std::recursive_mutex lock;
  // Plain pointers that own nothing. Each OpenFile holds its Entry and removes itself in its
  // destructor, so no pointer here outlives its stream.
  std::vector<const OpenFile*> files;
};

// One open stream, with its own position in the shared bytes.
class RamFileSystem::OpenFile final : public base::Stream {
 public:
  OpenFile(std::shared_ptr<Entry> entry, FileAccess access, FileShare share)
      : access(static_cast<int>(access)), share(static_cast<int>(share)), entry_(std::move(entry)) {}
  ~OpenFile() override { entry_->closed(this); }

  size_t read(char* to, size_t count) override {
    const std::lock_guard guard(entry_->lock);
    if (!canRead()) throw refused("This stream does not support reading.");
    // Other streams move the position of the shared bytes, so it is set anew each time. If one
    // stream has read 10 bytes, another still at 0 must go back to 0 first.
    entry_->bytes->seek(at_);
    const size_t got = entry_->bytes->read(to, count);
    at_ += static_cast<int64_t>(got);
    return got;
  }
  void write(std::string_view bytes) override {
    const std::lock_guard guard(entry_->lock);
    if (!canWrite()) throw refused("This stream does not support writing.");
    entry_->bytes->seek(at_);
    entry_->bytes->write(bytes);
    at_ += static_cast<int64_t>(bytes.size());
  }
  void flush() override {
    const std::lock_guard guard(entry_->lock);
    if (!canWrite()) throw refused("This stream does not support writing.");
    entry_->bytes->flush();
  }
  // Takes effect at the next read or write, which seeks the shared bytes to at_.
  void seek(int64_t position) override { at_ = position; }
  int64_t position() const override { return at_; }
  int64_t length() const override {
    const std::lock_guard guard(entry_->lock);
    return entry_->held().length();
  }
  void truncate(int64_t length) override {
    const std::lock_guard guard(entry_->lock);
    entry_->held().truncate(length);
  }
  bool canRead() const override { return access & static_cast<int>(FileAccess::Read) && can(&Stream::canRead); }
  bool canWrite() const override { return access & static_cast<int>(FileAccess::Write) && can(&Stream::canWrite); }
  bool canSeek() const override { return can(&Stream::canSeek); }

  const int access, share;

 private:
  // False once the entry is closed, so reads and writes are then refused like those of a stream
  // without that ability.
  bool can(bool (Stream::*use)() const) const {
    const std::lock_guard guard(entry_->lock);
    return entry_->bytes && (*entry_->bytes.*use)();
  }
  const std::shared_ptr<Entry> entry_;
  int64_t at_ = 0;
};

// What all open streams allow together. Shares of 3 and 1 give 23 & 3 & 1 = 1. The caller must
// hold the lock, as for used().
int RamFileSystem::Entry::shared() const {
  int mask = kAllSharing;
  for (const OpenFile* file : files) mask &= file->share;
  return mask;
}
int RamFileSystem::Entry::used() const {
  int mask = 0;
  for (const OpenFile* file : files) mask |= file->access;
  return mask;
}

StreamPtr RamFileSystem::Entry::open(FileAccess access, FileShare share) {
  const std::lock_guard guard(lock);
  const int wanted = static_cast<int>(access), given = static_cast<int>(share);
  // Compares access bits with sharing bits directly, so a right must have the same value in both
  // enums. If shared() is 1 and wanted is 2, then 2 & ~1 leaves 2 and the open is refused.
  if (wanted & ~shared()) {
    throw refused("Cannot open the file '" + name + "' with FileAccess." + flags<FileAccess>(wanted) +
                  " because is it currently open with FileShare." + flags<FileShare>(shared()));
  }
  // The reverse check: the new stream must tolerate what is already in use. With used() at 3 and
  // given at 1, 3 & ~1 leaves 2, which refuses it.
  if (used() & ~given) {
    throw refused("Cannot open the file '" + name + "' with Fileshare." + flags<FileShare>(given) +
                  " because is it currently open with FileAccess." + flags<FileAccess>(used()));
  }
  auto file = std::make_shared<OpenFile>(shared_from_this(), access, share);
  files.push_back(file.get());
  return file;
}

void RamFileSystem::Entry::closed(const OpenFile* file) {
  const std::lock_guard guard(lock);
  std::erase(files, file);
}

// Open streams remain as objects but lose their bytes; when they are destroyed later, closed()
// finds nothing to erase.
void RamFileSystem::Entry::end() {
  const std::lock_guard guard(lock);
  files.clear();
  bytes = nullptr;
}

RamFileSystem::RamFileSystem(std::string name)
    : CreateStreamHandler([](const std::string&) { return std::make_shared<base::MemoryStream>(); }),
      name_(std::move(name)) {}
RamFileSystem::~RamFileSystem() {
  for (const auto& [key, entry] : entries_) entry.second->end();
}

// The caller must hold lock_. Paths differing only in case lead to the same entry.
std::shared_ptr<RamFileSystem::Entry> RamFileSystem::find(const std::string& path) const {
  const auto found = entries_.find(base::lowerInvariant(path));
  return found == entries_.end() ? nullptr : found->second.second;
}

bool RamFileSystem::FileExists(const std::string& path) {
  const std::lock_guard guard(lock_);
  return find(path) != nullptr;
}

int64_t RamFileSystem::GetFileLength(const std::string& path) {
  const std::lock_guard guard(lock_);
  const auto entry = find(path);
  if (!entry) throw base::IoError(base::IoKind::NotFound, "File does not exist.");
  const std::lock_guard inner(entry->lock);
  return entry->bytes->length();
}

StreamPtr RamFileSystem::Open(const std::string& path, FileMode mode, FileAccess access, FileShare share) {
  if (mode == FileMode::Append) throw base::BadOperation("RamFileSystem does not support FileMode.Append.");
  const std::lock_guard guard(lock_);
  auto entry = find(path);
  const std::string full = GetFullPath(path);
  if (entry && mode == FileMode::CreateNew) {
    throw base::IoError(base::IoKind::Exists, "Cannot CreateNew file: " + full + "; it already exists.");
  }
  if (!entry) {
    if (mode == FileMode::Open || mode == FileMode::Truncate) {
      const char* verb = mode == FileMode::Open ? "Open" : "Truncate";
      throw base::IoError(base::IoKind::NotFound,
                          std::string("Cannot ") + verb + " file: " + full + "; it does not exist.");
    }
    if (!AllowCreateFiles) throw refused("AllowCreateFiles is false.");
    // The handler runs while lock_ is held and that mutex is not recursive, so it must not call
    // back into methods that take it.
    entry = std::make_shared<Entry>(full, CreateStreamHandler(path));
    entries_[base::lowerInvariant(path)] = {path, entry};
  }
  // Opened before truncating, so an open refused by the sharing rules leaves the contents
  // untouched.
  StreamPtr file = entry->open(access, share);
  if (mode == FileMode::Truncate || mode == FileMode::Create) file->truncate(0);
  return file;
}

void RamFileSystem::DeleteFile(const std::string& path) {
  const std::lock_guard guard(lock_);
  // This reference keeps the entry, and the mutex locked below, alive after the map lets go of it.
  // It is declared before the guard, so the guard unlocks first.
  const auto entry = find(path);
  if (!entry) throw base::IoError(base::IoKind::NotFound, "Cannot delete file; it does not exist.");
  const std::lock_guard inner(entry->lock);
  if (!(entry->shared() & static_cast<int>(FileShare::Delete))) {
    throw refused("Cannot delete file '" + entry->name + "'; it is currently open.");
  }
  entries_.erase(base::lowerInvariant(path));
}

std::vector<FileRef> RamFileSystem::ListAllFiles() {
  const std::lock_guard guard(lock_);
  std::vector<FileRef> files;
  // Lists the path as it was spelled when the file was added, in the order of the lower-case keys.
  for (const auto& [key, entry] : entries_) files.emplace_back(shared_from_this(), entry.first);
  return files;
}

void RamFileSystem::AddCustomStream(const std::string& path, StreamPtr stream) {
  const std::lock_guard guard(lock_);
  if (find(path)) {
    throw base::IoError(base::IoKind::Exists, "Cannot add custom stream; a file already exists at that path.");
  }
  entries_[base::lowerInvariant(path)] = {path, std::make_shared<Entry>(GetFullPath(path), std::move(stream))};
}

// Counts streams of files still in the map; those of a deleted file no longer appear.
int32_t RamFileSystem::GetOpenFileHandleCount() {
  const std::lock_guard guard(lock_);
  size_t count = 0;
  for (const auto& [key, entry] : entries_) {
    const std::lock_guard inner(entry.second->lock);
    count += entry.second->files.size();
  }
  return static_cast<int32_t>(count);
}

}  // namespace sdk::content
