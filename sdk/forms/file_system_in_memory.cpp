/*
 * Keeps a file system as a tree of shared folder nodes, where an entry is either a file's bytes or
 * another folder. The directory and the file part share one tree: a path is made absolute and then
 * walked from the root, either to the folder itself or to its parent plus the last name. A stream
 * opened for creation shares the tree too, but stores its text only when it is destroyed, so
 * nothing written can be read from the tree before that.
 */
#include <sstream>

#include "base/io/files.h"
#include "base/text/text.h"
#include "sdk/forms/file_system.h"

namespace sdk {
namespace {

using base::IoError;
using base::IoKind;

constexpr char kSeparator = FileSystemInMemory::Separator;

}  // namespace

struct FileSystemInMemory::Tree {
  std::shared_ptr<Folder> root;
  std::string cwd;

  std::string absolute(const std::string& path) const {
    // A leading separator means absolute. Otherwise the working folder goes in front: with cwd
    // "/home", "a" gives "/home/a".
    if (path.starts_with(kSeparator)) return path;
    return cwd.ends_with(kSeparator) ? cwd + path : cwd + kSeparator + path;
  }

  // Null if it does not exist. Throws if a file is in the way.
  std::shared_ptr<Folder> folder(const std::string& path, bool creating = false) const {
    auto at = root;
    for (const std::string& name : base::split(absolute(path), "/", base::EmptyParts::Drop)) {
      Entry* entry = at->entries.find(name);
      if (!entry) {
        // Without creating, a gap ends the walk with null. With it, folders are added from here
        // down; they are new and empty, so a file in the way is met before anything is created.
        if (!creating) return nullptr;
        at->entries.set(name, std::make_shared<Folder>());
        entry = at->entries.find(name);
      }
      if (std::holds_alternative<std::string>(*entry))
        throw IoError(IoKind::Other, "The directory specified by path is a file");
      at = std::get<std::shared_ptr<Folder>>(*entry);
    }
    return at;
  }

  // The parent folder of a path and its last name; the folder is null if missing.
  struct Place {
    std::shared_ptr<Folder> folder;
    std::string name;
    Entry* entry() const { return folder ? folder->entries.find(name) : nullptr; }
  };
  Place place(const std::string& path) const {
    std::string whole = absolute(path);
    // Drops trailing separators, so "/a/b/" counts as "/a/b". If nothing else is left, npos + 1
    // wraps to 0 and the whole text goes, which leaves the root without a parent or an entry.
    whole.erase(whole.find_last_not_of(kSeparator) + 1);
    const size_t cut = whole.rfind(kSeparator);
    if (cut == std::string::npos) return {nullptr, {}};
    // The separator stays on the parent path: "/a" becomes the folder "/" and the name "a". Cut
    // down to an empty text, the parent would resolve to the working folder instead.
    return {folder(whole.substr(0, cut + 1)), whole.substr(cut + 1)};
  }
};

class FileSystemInMemory::Directories : public IFileSystemDirectory {
 public:
  explicit Directories(std::shared_ptr<Tree> tree) : tree_(std::move(tree)) {}

  std::vector<std::string> GetDirectories(const std::string& path) override { return listed(path, path, true); }
  std::vector<std::string> GetFiles(const std::string& path) override {
    // Files are shown under the absolute path, folders under the path as given: with cwd "/home",
    // "a" lists a file x as "/home/a/x" but a folder b as "a/b".
    return listed(path, tree_->absolute(path), false);
  }
  void CreateDirectory(const std::string& path) override { tree_->folder(path, true); }
  bool Exists(const std::string& path) override { return tree_->folder(path) != nullptr; }

  void Delete(const std::string& path, bool recursive) override {
    const auto place = tree_->place(path);
    Entry* entry = place.entry();
    // The root has no entry in a parent, so it ends here and cannot be deleted.
    if (!entry) throw IoError(IoKind::NotFound, "There is no folder " + path);
    const auto* folder = std::get_if<std::shared_ptr<Folder>>(entry);
    if (!folder) throw IoError(IoKind::Other, "A file with the same name and location specified by path exists.");
    if (!recursive && !(*folder)->entries.empty())
      throw IoError(IoKind::Other, "The directory specified by path is not empty.");
    place.folder->entries.remove(place.name);
  }

  void Move(const std::string& sourceDirName, const std::string& destDirName) override {
    constexpr const char* invalid =
        "The path specified by sourceDirName is invalid (for example, it is on an unmapped drive)";
    const auto moved = tree_->folder(sourceDirName);
    if (!moved) throw IoError(IoKind::NotFound, std::string(invalid) + ".");
    // The lookup throws if the target is a file, so past this point the target name is free and
    // the insertion below replaces nothing.
    if (tree_->folder(destDirName))
      throw IoError(IoKind::Exists, "destDirName already exists. See the Note in the Remarks section.");
    const auto source = tree_->place(sourceDirName), dest = tree_->place(destDirName);
    if (!dest.folder) throw IoError(IoKind::NotFound, invalid);
    // Moved into itself, the folder would be cut off from the tree.
    const std::string from = trimmed(sourceDirName) + kSeparator, to = trimmed(destDirName) + kSeparator;
    // The closing separators make this compare whole names: "/a" to "/a/b" is refused, "/a" to
    // "/ab" is not.
    if (!source.folder || to.starts_with(from))
      throw IoError(IoKind::Other, "A directory cannot be moved into itself.");
    dest.folder->entries.set(dest.name, moved);
    source.folder->entries.remove(source.name);
  }

 private:
  // With one separator between the names and none at the end.
  std::string trimmed(const std::string& path) const {
    std::string result;
    for (const std::string& name : base::split(tree_->absolute(path), "/", base::EmptyParts::Drop))
      result += kSeparator + name;
    return result;
  }
  std::vector<std::string> listed(const std::string& path, const std::string& shown, bool folders) const {
    const auto folder = tree_->folder(path);
    if (!folder)
      throw IoError(IoKind::NotFound,
                    "The specified path is not found or is invalid (for example, it is on an unmapped drive).");
    std::vector<std::string> paths;
    for (const auto& [name, entry] : folder->entries) {
      // The left side is true for a file, so this skips files when folders are wanted and folders
      // when files are.
      if (std::holds_alternative<std::string>(entry) == folders) continue;
      // An empty path gives bare names; a separator in front would turn them into absolute paths.
      paths.push_back(shown.empty() || shown.ends_with(kSeparator) ? shown + name : shown + kSeparator + name);
    }
    return paths;
  }
  std::shared_ptr<Tree> tree_;
};

class FileSystemInMemory::Files : public IFileSystemFile {
 public:
  explicit Files(std::shared_ptr<Tree> tree) : tree_(std::move(tree)) {}

  void WriteAllText(const std::string& path, std::string_view contents) override {
    WriteAllBytes(path, base::toValidUtf8(contents));
  }
  void WriteAllBytes(const std::string& path, std::string_view bytes) override { store(*tree_, path, bytes); }
  std::string ReadAllText(const std::string& path) override { return ReadAllBytes(path); }

  std::string ReadAllBytes(const std::string& path) override {
    const auto place = tree_->place(path);
    const Entry* entry = place.entry();
    if (!entry) throw IoError(IoKind::NotFound, "There is no file " + path);
    if (!std::holds_alternative<std::string>(*entry)) throw IoError(IoKind::Denied, "path specified a directory.");
    return std::get<std::string>(*entry);
  }

  bool Exists(const std::string& path) override {
    try {
      // Reading does the checks: a missing file, a folder at the path or a file among its parents
      // throws and counts as no file.
      ReadAllBytes(path);
      return true;
    } catch (const IoError&) {
      return false;
    }
  }

  void Move(const std::string& sourceFileName, const std::string& destFileName) override {
    if (!Exists(sourceFileName)) throw IoError(IoKind::NotFound, "sourceFileName was not found.");
    // A folder at the target passes this check, but the write then throws and the source stays.
    if (Exists(destFileName)) throw IoError(IoKind::Exists, "destFileName already exists.");
    WriteAllBytes(destFileName, ReadAllBytes(sourceFileName));  // first, so that a failure loses nothing
    Delete(sourceFileName);
  }

  void Delete(const std::string& path) override {
    const auto place = tree_->place(path);
    if (!place.folder) throw IoError(IoKind::NotFound, "There is no folder for " + path);
    const Entry* entry = place.entry();
    // A missing file is accepted, whereas a missing parent folder has thrown above.
    if (!entry) return;
    if (!std::holds_alternative<std::string>(*entry)) throw IoError(IoKind::Denied, "path specified a directory.");
    place.folder->entries.remove(place.name);
  }

  std::unique_ptr<std::iostream> FileStream(const std::string& path, FileMode mode) override {
    if (mode == FileMode::Open)
      return std::make_unique<std::stringstream>(ReadAllBytes(path), std::ios::in | std::ios::binary);
    if (mode != FileMode::Create) throw base::BadOperation("Files in memory are only opened or created.");
    // The path is not checked here; a missing parent folder shows only when the stream is
    // destroyed, and then as a log entry instead of an exception.
    return std::make_unique<Created>(tree_, path);
  }

 private:
  // Stores the written text when it is destroyed.
  class Created : public std::stringstream {
   public:
    Created(std::shared_ptr<Tree> tree, std::string path) : tree_(std::move(tree)), path_(std::move(path)) {}
    // The stringstream base still exists while this body runs, so its text can be read. An
    // exception leaving a destructor would end the program, hence the catch.
    ~Created() override {
      try {
        store(*tree_, path_, str());
      } catch (...) {
        Log<FileSystemInMemory>::Error(std::current_exception(), "Could not store {0}", path_);
      }
    }

   private:
    // Keeps the tree alive if the stream outlives its file system.
    std::shared_ptr<Tree> tree_;
    std::string path_;
  };

  static void store(const Tree& tree, const std::string& path, std::string_view bytes) {
    const auto place = tree.place(path);
    if (!place.folder || place.name.empty()) throw IoError(IoKind::NotFound, "There is no folder for " + path);
    const Entry* entry = place.entry();
    if (entry && !std::holds_alternative<std::string>(*entry)) throw IoError(IoKind::Denied, path + " is a folder");
    place.folder->entries.set(place.name, std::string(bytes));
  }
  std::shared_ptr<Tree> tree_;
};

// A root passed in is shared, not copied, so its other owners see the changes. The tree must be
// declared before the two parts, since members are initialised in that order and both parts take
// the pointer.
FileSystemInMemory::FileSystemInMemory(std::shared_ptr<Folder> root, std::string cwd)
    : tree_(std::make_shared<Tree>(Tree{root ? std::move(root) : std::make_shared<Folder>(), std::move(cwd)})),
      directories_(std::make_unique<Directories>(tree_)),
      files_(std::make_unique<Files>(tree_)) {}
// Defined here because the header only declares the nested classes, and unique_ptr needs them
// complete to delete them.
FileSystemInMemory::~FileSystemInMemory() = default;
IFileSystemDirectory& FileSystemInMemory::Directory() { return *directories_; }
IFileSystemFile& FileSystemInMemory::File() { return *files_; }

}  // namespace sdk
