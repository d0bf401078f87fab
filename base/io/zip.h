// Zip archives in any stream that can be read, written and seeked.
#pragma once

#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "base/io/stream.h"

namespace base {

struct ZipEntry {
  std::string name;  // exactly as stored
  int64_t size = 0;  // unpacked
};

class ZipReader {
 public:
  explicit ZipReader(std::shared_ptr<Stream> archive);  // throws BadFormat
  ~ZipReader();
  const std::vector<ZipEntry>& entries() const { return entries_; }
  const ZipEntry* find(std::string_view name) const;

  // A stream of the unpacked bytes; seeking back unpacks from the start again. It may outlive the reader. Throws
  // NotFound. A damaged entry ends in BadFormat, not in a short file.
  std::unique_ptr<Stream> open(std::string_view name) const;
  std::string read(std::string_view name, size_t limit = 256u << 20) const;

 private:
  struct Archive;
  class EntryStream;
  std::shared_ptr<Archive> archive_;
  std::vector<ZipEntry> entries_;
};

class ZipWriter {
 public:
  ZipWriter();
  ~ZipWriter();
  void add(const std::string& name, std::string bytes);
  void finish(Stream& target);  // writes the whole archive there; the target stays open

 private:
  std::vector<std::pair<std::string, std::string>> entries_;
};

}  // namespace base
