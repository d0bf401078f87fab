/*
 * Gives access to the device's files and folders by handing calls on to the base IO functions and
 * the standard library. One file system object owns the directory and the file part and hands out
 * references to them, which are valid only while it lives. The checks added in front turn a
 * missing source or an occupied target into an IoError of a fitting kind. The recursive walk runs
 * on top of the same object, but reports exceptions as a failed Result.
 */
#include "sdk/forms/file_system.h"

#include <filesystem>
#include <fstream>

#include "base/io/files.h"
#include "base/text/pattern.h"
#include "base/text/text.h"

namespace sdk {
namespace {

using base::IoError;
using base::IoKind;

class DeviceDirectories : public IFileSystemDirectory {
  static std::vector<std::string> joined(const std::string& path, std::vector<std::string> names) {
    // The names are listed before this check runs, because they arrive as an argument. The check
    // keeps a missing folder from passing as an empty one.
    if (!base::folderExists(path)) throw IoError(IoKind::NotFound, "There is no folder " + path);
    for (std::string& name : names) name = base::joinPath(path, name);
    return names;
  }
  std::vector<std::string> GetDirectories(const std::string& path) override {
    return joined(path, base::listFolders(path));
  }
  std::vector<std::string> GetFiles(const std::string& path) override { return joined(path, base::listFiles(path)); }
  void CreateDirectory(const std::string& path) override { base::makeFolder(path); }
  bool Exists(const std::string& path) override { return base::folderExists(path); }
  void Delete(const std::string& path, bool recursive) override {
    if (recursive) return base::removeFolder(path);
    std::error_code error;
    // With an error code passed in, this is false for a missing path as well as for a file, so
    // both end in NotFound.
    if (!std::filesystem::is_directory(path, error)) throw IoError(IoKind::NotFound, "There is no folder " + path);
    // Removes the folder only if it is empty; entries left inside make it fail, and the error is
    // thrown below.
    std::filesystem::remove(path, error);
    if (error) throw IoError::fromErrno(error.value(), "Cannot remove " + path);
  }
  void Move(const std::string& from, const std::string& to) override {
    // A rename can replace an empty folder on some systems, so an existing target is refused
    // first.
    if (base::folderExists(to)) throw IoError(IoKind::Exists, "There is a folder " + to + " already");
    std::error_code error;
    std::filesystem::rename(from, to, error);
    if (error) throw IoError::fromErrno(error.value(), "Cannot move " + from);
  }
};

class DeviceFiles : public IFileSystemFile {
  void WriteAllText(const std::string& path, std::string_view contents) override {
    base::writeFile(path, base::toValidUtf8(contents));
  }
  void WriteAllBytes(const std::string& path, std::string_view bytes) override { base::writeFile(path, bytes); }
  std::string ReadAllText(const std::string& path) override { return base::readText(path); }
  std::string ReadAllBytes(const std::string& path) override { return base::readFile(path); }
  bool Exists(const std::string& path) override { return base::fileExists(path); }
  void Move(const std::string& from, const std::string& to) override {
    if (base::fileExists(to)) throw IoError(IoKind::Exists, "There is a file " + to + " already");
    base::moveFile(from, to);
  }
  void Delete(const std::string& path) override { base::removeFile(path); }

  std::unique_ptr<std::iostream> FileStream(const std::string& path, FileMode mode) override {
    const bool exists = base::fileExists(path);
    if (exists && mode == FileMode::CreateNew) throw IoError(IoKind::Exists, "There is a file " + path + " already");
    if (!exists && (mode == FileMode::Open || mode == FileMode::Truncate))
      throw IoError(IoKind::NotFound, "There is no file " + path);
    auto flags = std::ios::binary | std::ios::out;
    if (mode == FileMode::Append) {
      flags |= std::ios::app;
    } else {
      flags |= std::ios::in;
      // Opening for both reading and writing fails on a missing file unless trunc is set, so trunc
      // also serves to create it. With Open, an existing file keeps its contents.
      if (!exists || mode == FileMode::Create || mode == FileMode::Truncate) flags |= std::ios::trunc;
    }
    auto stream = std::make_unique<std::fstream>(path, flags);
    if (!*stream) throw IoError::fromErrno(errno, "Cannot open " + path);
    return stream;
  }
};

class DeviceFileSystem : public IFileSystem {
 public:
  IFileSystemDirectory& Directory() override { return directories_; }
  IFileSystemFile& File() override { return files_; }

 private:
  DeviceDirectories directories_;
  DeviceFiles files_;
};

}  // namespace

std::unique_ptr<IFileSystem> deviceFileSystem() { return std::make_unique<DeviceFileSystem>(); }

Result<std::string> FileUtil::RecurseFiles(const std::string& folderPath, const base::OptText& pattern,
                                           const std::function<void(const std::string&)>& action) {
  try {
    const auto wanted = pattern ? std::optional(base::Pattern(*pattern)) : std::nullopt;
    const auto files = deviceFileSystem();
    // Held in a std::function so that the lambda can call itself. The files of a folder come
    // before those of its subfolders: a/x, then a/b/y.
    const std::function<void(const std::string&)> walk = [&](const std::string& folder) {
      for (const std::string& file : files->Directory().GetFiles(folder)) {
        // The pattern sees the path as listed, folder part included, while the action gets it with
        // forward slashes.
        if (!wanted || wanted->isFoundIn(file)) action(base::replaceAll(file, "\\", "/"));
      }
      for (const std::string& inner : files->Directory().GetDirectories(folder)) walk(inner);
    };
    walk(folderPath);
    return Result<std::string>::Success();
  } catch (...) {
    // An exception from the action ends the walk here too; the files before it have already been
    // handled.
    return Result<std::string>::Error("Could not recurse files.", {}, nullptr, std::current_exception());
  }
}

}  // namespace sdk
