/*
 * Decides how one file of a batch reaches the device and builds the matching pipeline. A
 * compressed source comes first, then shipped content that can be used in place, then a plain
 * copy. CreatePipeline also points entry.loadable_ at the stored or the shipped file. StoredFile
 * lets pipelines be built and asked for sizes without opening their files.
 */
#include "sdk/content/pipeline_factory.h"

namespace sdk::content {

namespace {

// A local file that is opened, or created, only when its bytes are needed: most starts only ask for sizes.
class StoredFile final : public base::Stream {
 public:
  explicit StoredFile(FileRef file) : file_(std::move(file)) {}
  size_t read(char* to, size_t count) override { return open().read(to, count); }
  void write(std::string_view bytes) override { open().write(bytes); }
  void seek(int64_t position) override {
    // Without this test a seek(0) from a pipeline would create a file that does not exist yet.
    // truncate skips an unchanged length for the same reason, so Reset leaves a missing file
    // missing.
    if (position != this->position()) open().seek(position);
  }
  int64_t position() const override { return stream_ ? stream_->position() : 0; }
  int64_t length() const override { return stream_ ? stream_->length() : file_.Exists() ? file_.Length() : 0; }
  void truncate(int64_t length) override {
    if (length != this->length()) open().truncate(length);
  }
  void flush() override {
    if (stream_) stream_->flush();
  }
  bool canWrite() const override { return true; }

 private:
  base::Stream& open() {
    // Even a read creates a missing file. Both directions are needed on one stream: the pipelines
    // read what is stored and then append to it.
    if (!stream_) stream_ = file_.Open(FileMode::OpenOrCreate, FileAccess::ReadWrite, FileShare::Read);
    return *stream_;
  }
  const FileRef file_;
  StreamPtr stream_;
};

ExpectedFile expected(const FileRef& file, const base::OptText& hash, int64_t size) {
  return {std::make_shared<StoredFile>(file), hash.value_or(""), size};
}

}  // namespace

PipelinePtr PipelineFactory::CreatePipeline(BatchEntry& entry) {
  const ManifestFile& file = entry.File;
  const std::string& path = entry.UncompressedFileRef.FullPath();
  entry.loadable_.emplace(entry.UncompressedFileRef);
  ExpectedFile plain = expected(entry.UncompressedFileRef, file.Hash, file.Size);
  // A missing file has length 0 and so passes a check by size as a complete empty one; nothing
  // would then create it. The stream is dropped at once.
  if (file.Size == 0) entry.UncompressedFileRef.Open(FileMode::OpenOrCreate, FileAccess::ReadWrite, FileShare::Read);
  if (entry.CompressedFileRef) {
    Trace(logger_, "Created VerifyDecompressCopyPipeline for: {0}", path);
    return std::make_unique<VerifyDecompressCopyPipeline>(
        logger_, std::move(plain), expected(*entry.CompressedFileRef, file.CompressedHash, file.CompressedSize),
        SkipVerifyIfSizeMatches);
  }
  if (file.LoadableFromStreamingAssets && entry.StreamingAssetsFileRef && entry.StreamingAssetsFileRef->Exists()) {
    Trace(logger_, "Created DoNotCopyPipeline for: {0}", path);
    entry.loadable_.emplace(*entry.StreamingAssetsFileRef);
    return std::make_unique<DoNotCopyPipeline>(entry.StreamingAssetsFileRef->Length());
  }
  Trace(logger_, "Created VerifyCopyPipeline for: {0}", path);
  return std::make_unique<VerifyCopyPipeline>(logger_, std::move(plain), SkipVerifyIfSizeMatches);
}

PipelinePtr PipelineFactoryWebGL::CreatePipeline(BatchEntry& entry) {
  Trace(logger_, "Created DoNotCopyPipeline for: {0}", entry.UncompressedFileRef.FullPath());
  // This factory builds no pipeline that stores anything, so an entry without shipped content
  // cannot be served.
  if (!entry.StreamingAssetsFileRef) throw base::NotFound("No content is shipped for " + toText(entry) + ".");
  entry.loadable_.emplace(*entry.StreamingAssetsFileRef);
  return std::make_unique<DoNotCopyPipeline>(entry.StreamingAssetsFileRef->Length());
}

}  // namespace sdk::content
