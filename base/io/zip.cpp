/*
 * Reads and writes ZIP archives with libzip, on top of the program's own streams. When reading,
 * libzip calls back into Source to reach the underlying stream; an exception from there is stored
 * and comes out of `Archive::fail`. Entries are unpacked on demand, and the streams handed out
 * share the Archive, so they work on after the reader is gone but move the same underlying stream.
 * When writing, the entries are collected in memory, and the target gets nothing before the
 * archive is complete.
 */
#include "base/io/zip.h"

#include <zip.h>

#include <cerrno>
#include <cstring>

#include "base/io/files.h"

namespace base {
namespace {

std::string textOf(zip_error_t& error) {
  std::string text = zip_error_strerror(&error);
  zip_error_fini(&error);
  return text;
}

// Lets libzip read from one of our streams. Exceptions must not pass through the library: the first one is kept and
// thrown after the call has returned.
struct Source {
  std::shared_ptr<Stream> stream;
  std::exception_ptr failure;
  zip_error_t error{};

  static zip_int64_t answer(void* self, void* data, zip_uint64_t length, zip_source_cmd_t command) {
    auto& source = *static_cast<Source*>(self);
    try {
      return source.run(data, length, command);
    } catch (...) {
      if (!source.failure) source.failure = std::current_exception();
      zip_error_set(&source.error, ZIP_ER_READ, EIO);
      return -1;
    }
  }

  // Answers one libzip command. A result of -1 makes libzip ask for the cause with
  // ZIP_SOURCE_ERROR, so `error` must be set before.
  zip_int64_t run(void* data, zip_uint64_t length, zip_source_cmd_t command) {
    switch (command) {
      case ZIP_SOURCE_OPEN:
        stream->seek(0);
        return 0;
      case ZIP_SOURCE_READ: {
        zip_uint64_t bytesRead = 0;  // libzip takes a short read for the end
        while (bytesRead < length) {
          const size_t count = stream->read(static_cast<char*>(data) + bytesRead, length - bytesRead);
          if (count == 0) break;
          bytesRead += count;
        }
        return static_cast<zip_int64_t>(bytesRead);
      }
      case ZIP_SOURCE_CLOSE:
        return 0;
      case ZIP_SOURCE_STAT: {
        auto* facts = static_cast<zip_stat_t*>(data);
        zip_stat_init(facts);
        facts->size = static_cast<zip_uint64_t>(stream->length());
        facts->valid |= ZIP_STAT_SIZE;
        return sizeof(zip_stat_t);
      }
      case ZIP_SOURCE_ERROR:
        return zip_error_to_data(&error, data, length);
      case ZIP_SOURCE_FREE:
        return 0;
      case ZIP_SOURCE_SEEK: {
        // Turns an offset from the start, the current position or the end into an absolute one: 22
        // bytes before the end of 1000 gives 978. Targets outside the stream are refused.
        const zip_int64_t to =
            zip_source_seek_compute_offset(static_cast<zip_uint64_t>(stream->position()),
                                           static_cast<zip_uint64_t>(stream->length()), data, length, &error);
        if (to < 0) return -1;
        stream->seek(to);
        return 0;
      }
      case ZIP_SOURCE_TELL:
        return stream->position();
      case ZIP_SOURCE_SUPPORTS:
        return zip_source_make_command_bitmap(ZIP_SOURCE_OPEN, ZIP_SOURCE_READ, ZIP_SOURCE_CLOSE, ZIP_SOURCE_STAT,
                                              ZIP_SOURCE_ERROR, ZIP_SOURCE_FREE, ZIP_SOURCE_SEEK, ZIP_SOURCE_TELL,
                                              ZIP_SOURCE_SUPPORTS, -1);
      default:
        zip_error_set(&error, ZIP_ER_OPNOTSUPP, 0);
        return -1;
    }
  }
};

}  // namespace

// libzip holds a pointer to `source`, so an Archive must not be moved; it lives behind a shared
// pointer.
struct ZipReader::Archive {
  Source source;
  zip_t* zip = nullptr;
  ~Archive() {
    if (zip) zip_discard(zip);
  }
  // The stream's own exception is nearer to the cause than libzip's text and goes first. It is
  // taken out, so that it is thrown once.
  [[noreturn]] void fail(const std::string& message, const std::string& cause) {
    if (source.failure) std::rethrow_exception(std::exchange(source.failure, nullptr));
    throw BadFormat(message + ": " + cause);
  }
};

class ZipReader::EntryStream : public Stream {
 public:
  EntryStream(std::shared_ptr<Archive> archive, zip_uint64_t index, const ZipEntry& entry)
      : archive_(std::move(archive)), index_(index), entry_(entry) {
    reopen();
  }
  ~EntryStream() override {
    if (file_) zip_fclose(file_);
  }

  size_t read(char* to, size_t count) override {
    if (!file_) seek(at_);  // an earlier backward seek failed: try again
    const zip_int64_t bytesRead = zip_fread(file_, to, count);
    if (bytesRead < 0)
      archive_->fail("The entry " + entry_.name + " is damaged", zip_error_strerror(zip_file_get_error(file_)));
    at_ += bytesRead;
    return static_cast<size_t>(bytesRead);
  }
  // Packed data is read forwards only. Going from 5000 back to 2000 reopens the entry and unpacks
  // 2000 bytes again; a target past the end stops at the end.
  void seek(int64_t position) override {
    if (position < 0) throw OutOfRange("The position is before the beginning of " + entry_.name);
    if (position < at_ || !file_) {
      // If reopening throws, the null pointer keeps the destructor from closing the handle twice.
      if (file_) zip_fclose(std::exchange(file_, nullptr));
      reopen();
    }
    for (char skipped[16384]; at_ < position;) {
      if (read(skipped, std::min<size_t>(sizeof skipped, static_cast<size_t>(position - at_))) == 0) break;
    }
  }
  int64_t position() const override { return at_; }
  int64_t length() const override { return entry_.size; }
  bool canSeek() const override { return false; }

 private:
  void reopen() {
    file_ = zip_fopen_index(archive_->zip, index_, 0);
    if (!file_) archive_->fail("Cannot open the entry " + entry_.name, zip_strerror(archive_->zip));
    // Set only after success, so after a failure `read` still knows the place to return to.
    at_ = 0;
  }
  std::shared_ptr<Archive> archive_;
  zip_uint64_t index_;
  ZipEntry entry_;
  zip_file_t* file_ = nullptr;
  int64_t at_ = 0;
};

ZipReader::ZipReader(std::shared_ptr<Stream> stream) : archive_(std::make_shared<Archive>()) {
  archive_->source.stream = std::move(stream);
  zip_error_t error;
  zip_error_init(&error);
  zip_source_t* source = zip_source_function_create(&Source::answer, &archive_->source, &error);
  // Without ZIP_CHECKCONS: many tools leave checksums and sizes out of an entry's header. Each entry is checked when
  // read.
  if (source) archive_->zip = zip_open_from_source(source, ZIP_RDONLY, &error);
  if (!archive_->zip) {
    // An opened archive owns its source; after a failure it is still ours.
    if (source) zip_source_free(source);
    archive_->fail("This is not a ZIP archive", textOf(error));
  }
  const zip_int64_t count = zip_get_num_entries(archive_->zip, 0);
  for (zip_int64_t i = 0; i < count; ++i) {
    zip_stat_t facts;
    if (zip_stat_index(archive_->zip, static_cast<zip_uint64_t>(i), ZIP_FL_ENC_RAW, &facts) != 0) {
      archive_->fail("The archive's index is damaged", zip_strerror(archive_->zip));
    }
    // The order must stay that of the archive: `open` takes an entry's place here as its libzip
    // index.
    entries_.push_back({facts.name, static_cast<int64_t>(facts.size)});
  }
}

ZipReader::~ZipReader() = default;

const ZipEntry* ZipReader::find(std::string_view name) const {
  for (const auto& entry : entries_) {
    if (entry.name == name) return &entry;
  }
  return nullptr;
}

std::unique_ptr<Stream> ZipReader::open(std::string_view name) const {
  const ZipEntry* entry = find(name);
  if (!entry) throw NotFound("The archive has no entry " + std::string(name) + ".");
  return std::make_unique<EntryStream>(archive_, static_cast<zip_uint64_t>(entry - entries_.data()), *entry);
}

std::string ZipReader::read(std::string_view name, size_t limit) const { return readAll(*open(name), limit); }

ZipWriter::ZipWriter() = default;
ZipWriter::~ZipWriter() = default;

void ZipWriter::add(const std::string& name, std::string bytes) { entries_.emplace_back(name, std::move(bytes)); }

void ZipWriter::finish(Stream& target) {
  if (entries_.empty()) {  // the library would write 0 bytes, not a valid archive
    std::string index = "PK\5\6";
    // An archive without entries is just the end record: the 4 bytes of its signature and 18 zero
    // bytes.
    index.resize(22);
    return target.write(index);
  }
  zip_error_t error;
  zip_error_init(&error);
  zip_source_t* buffer = zip_source_buffer_create(nullptr, 0, 0, &error);
  if (!buffer) throw IoError(IoKind::Other, "Cannot make an archive: " + textOf(error));
  zip_source_keep(buffer);  // keeps the result after the archive is closed
  // The archive takes over one reference and releases it when closed or discarded; this releases
  // the other.
  const std::unique_ptr<zip_source_t, void (*)(zip_source_t*)> cleanup(buffer, zip_source_free);
  zip_t* zip = zip_open_from_source(buffer, ZIP_CREATE | ZIP_TRUNCATE, &error);
  if (!zip) {
    // After a failed opening both references are ours: one goes here, the other with `cleanup`.
    zip_source_free(buffer);
    throw IoError(IoKind::Other, "Cannot make an archive: " + textOf(error));
  }
  const auto fail = [&](const std::string& name) {
    // Copied first, since zip_discard frees the archive together with its error text.
    const std::string cause = zip_strerror(zip);
    zip_discard(zip);
    throw IoError(IoKind::Other, "Cannot add " + name + " to the archive: " + cause);
  };
  for (const auto& [name, bytes] : entries_) {
    // libzip only refers to the bytes and reads them in zip_close, so `entries_` must not change
    // until then.
    zip_source_t* source = zip_source_buffer(zip, bytes.data(), bytes.size(), 0);
    const zip_int64_t index = source ? zip_file_add(zip, name.c_str(), source, ZIP_FL_ENC_UTF_8) : -1;
    if (index < 0) {
      if (source) zip_source_free(source);
      fail(name);
    }
    if (extension(name) == ".png")  // packed already; sounds still shrink by 6 %
      zip_set_file_compression(zip, static_cast<zip_uint64_t>(index), ZIP_CM_STORE, 0);
    // A DOS date holds the years since 1980, the month and the day: 0x21 is 1 << 5 | 1, the first
    // of January 1980.
    zip_file_set_dostime(zip, static_cast<zip_uint64_t>(index), 0, 0x21, 0);  // fixed, so that archives are repeatable
  }
  // The packing happens here. If it fails, the archive is still open, and `fail` discards it.
  if (zip_close(zip) != 0) fail("the index");

  if (zip_source_open(buffer) != 0) throw IoError(IoKind::Other, "Cannot read the finished archive.");
  char piece[65536];
  for (zip_int64_t count; (count = zip_source_read(buffer, piece, sizeof piece)) > 0;) {
    target.write({piece, static_cast<size_t>(count)});
  }
  zip_source_close(buffer);
}

}  // namespace base
