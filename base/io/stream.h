// Bytes that are read or written piece by piece. One thread at a time.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "base/error/error.h"

namespace base {

class Stream {
 public:
  virtual ~Stream() = default;
  virtual size_t read(char* to, size_t count) = 0;  // at least one byte; 0: the end
  virtual void write(std::string_view bytes);       // throws BadOperation for read-only streams
  virtual void seek(int64_t position) = 0;
  virtual int64_t position() const = 0;
  virtual int64_t length() const = 0;
  virtual void truncate(int64_t length);  // writable streams only
  virtual void flush() {}
  virtual bool canRead() const { return true; }
  virtual bool canWrite() const { return false; }
  virtual bool canSeek() const { return true; }  // without reading what lies between
};

// From the present position to the end; throws BadFormat above the limit.
std::string readAll(Stream& stream, size_t limit = 256u << 20);

class MemoryStream : public Stream {
 public:
  explicit MemoryStream(std::string bytes = {}) : bytes_(std::move(bytes)) {}
  size_t read(char* to, size_t count) override;
  void write(std::string_view bytes) override;
  void seek(int64_t position) override;
  int64_t position() const override { return static_cast<int64_t>(position_); }
  int64_t length() const override { return static_cast<int64_t>(bytes_.size()); }
  void truncate(int64_t length) override { bytes_.resize(static_cast<size_t>(length)); }
  bool canWrite() const override { return true; }
  const std::string& bytes() const { return bytes_; }

 private:
  std::string bytes_;
  size_t position_ = 0;
};

enum class FileAccess { Read = 1, Write = 2, ReadWrite = 3 };
// Create empties an old file, CreateNew refuses it, Change keeps it.
enum class FileOpen { Read, Create, CreateNew, Change };

class FileStream : public Stream {
 public:
  // FileOpen::Read is always read-only, whatever `access` says. Throws IoError.
  FileStream(const std::string& path, FileOpen open, FileAccess access = FileAccess::ReadWrite);
  ~FileStream() override;
  FileStream(const FileStream&) = delete;
  size_t read(char* to, size_t count) override;
  void write(std::string_view bytes) override;
  void seek(int64_t position) override;
  int64_t position() const override { return position_; }
  int64_t length() const override;
  void truncate(int64_t length) override;
  void flush() override;  // onto the disk
  bool canRead() const override { return access_ != FileAccess::Write; }
  bool canWrite() const override { return access_ != FileAccess::Read; }

 private:
  std::string path_;
  FileAccess access_;
  int id_;
  int64_t position_ = 0;
};

}  // namespace base
