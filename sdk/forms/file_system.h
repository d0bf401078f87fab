// Files and folders behind interfaces: on the device or, for tests, in memory. Failures are thrown as base::IoError.
#pragma once

#include <functional>
#include <iosfwd>
#include <memory>
#include <string>
#include <string_view>
#include <variant>
#include <vector>

#include "base/data/ordered.h"
#include "base/io/files.h"
#include "sdk/content/file_system.h"
#include "sdk/core/result.h"

namespace sdk {

class IFileSystemDirectory {
 public:
  virtual ~IFileSystemDirectory() = default;
  // The direct entries of the folder, each as the given path plus the name.
  virtual std::vector<std::string> GetDirectories(const std::string& path) = 0;
  virtual std::vector<std::string> GetFiles(const std::string& path) = 0;
  virtual void CreateDirectory(const std::string& path) = 0;  // also creates missing parents
  virtual bool Exists(const std::string& path) = 0;
  virtual void Delete(const std::string& path, bool recursive = false) = 0;
  virtual void Move(const std::string& sourceDirName, const std::string& destDirName) = 0;
};

class IFileSystemFile {
 public:
  virtual ~IFileSystemFile() = default;
  virtual void WriteAllText(const std::string& path, std::string_view contents) = 0;
  virtual void WriteAllBytes(const std::string& path, std::string_view bytes) = 0;
  virtual std::string ReadAllText(const std::string& path) = 0;
  virtual std::string ReadAllBytes(const std::string& path) = 0;
  virtual bool Exists(const std::string& path) = 0;
  virtual void Move(const std::string& sourceFileName, const std::string& destFileName) = 0;
  virtual void Delete(const std::string& path) = 0;  // no error if it does not exist
  virtual std::unique_ptr<std::iostream> FileStream(const std::string& path, FileMode mode) = 0;
};

class IFileSystem {
 public:
  virtual ~IFileSystem() = default;
  virtual IFileSystemDirectory& Directory() = 0;
  virtual IFileSystemFile& File() = 0;
};

std::unique_ptr<IFileSystem> deviceFileSystem();

// A tree in memory: "." and ".." are ordinary names, repeated separators count as one, names are case-sensitive. Tests
// may fill the tree beforehand and inspect it afterwards.
class FileSystemInMemory : public IFileSystem {
 public:
  static constexpr std::string_view FullName = "Qorvane.Core.Util.FileSystemInMemory";
  static constexpr char Separator = '/';
  struct Folder;
  using Entry = std::variant<std::string, std::shared_ptr<Folder>>;  // a file's bytes, or a folder
  struct Folder {
    base::OrderedMap<std::string, Entry> entries;
  };

  explicit FileSystemInMemory(std::shared_ptr<Folder> root = nullptr, std::string cwd = "/");
  ~FileSystemInMemory() override;
  IFileSystemDirectory& Directory() override;
  IFileSystemFile& File() override;

 private:
  struct Tree;
  class Directories;
  class Files;
  std::shared_ptr<Tree> tree_;
  std::unique_ptr<Directories> directories_;
  std::unique_ptr<Files> files_;
};

namespace forms {

// The device's file system.
class FileSystem : public IFileSystem {
 public:
  IFileSystemDirectory& Directory() override { return files_->Directory(); }
  IFileSystemFile& File() override { return files_->File(); }

 private:
  const std::unique_ptr<IFileSystem> files_ = deviceFileSystem();
};

}  // namespace forms

struct FileUtil {
  // Calls `action` for every file below the folder whose path contains the pattern; without a pattern, for all.
  static Result<std::string> RecurseFiles(const std::string& folderPath, const base::OptText& pattern,
                                          const std::function<void(const std::string&)>& action);
  static std::string ReadAllBytes(const std::string& path) { return base::readFile(path); }
  static void WriteAllBytes(const std::string& path, std::string_view bytes) { base::writeFile(path, bytes); }
};

}  // namespace sdk
