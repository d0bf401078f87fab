// Downloaded content, read again from its first byte, as after a crash.
#include <fcntl.h>
#include <openssl/evp.h>
#include <unistd.h>

#include <thread>

#include "base/io/files.h"
#include "benchmarks/bench.h"
#include "sdk/content/batch_prioritization_system.h"
#include "sdk/content/hash_util.h"

namespace {

using namespace sdk::content;
using bench::Comparison;

// Fills a temporary folder with a hundred files of 1 MiB that a manifest lists by name, hash and
// size, then times how long the download system takes to accept them as already present. The
// measure is OpenSSL hashing the same files in a plain loop. Both sides use one cache that is
// built on first use. The members at the end are initialised in their order before the
// constructor's body runs, so the folder must stay ahead of the file system that takes its path.
struct Cache {
  static constexpr int kFiles = 100;
  static constexpr size_t kSize = 1 << 20;

  Cache() {
    config->PersistentDataFileSystem = files;
    config->ActiveFileTable = std::make_shared<ActiveFileTable>(nullptr);
    config->PipelineFactory = std::make_shared<PipelineFactory>(nullptr);
    ManifestGroup& group = manifest->GetOrCreateGroup("Baseline");
    for (int i = 0; i < kFiles; ++i) {
      // Each file repeats its own byte value, 0 to 99, so no two share a hash.
      const std::string bytes(kSize, static_cast<char>(i));
      ManifestFile file;
      file.Path = std::to_string(i) + ".bundle";
      file.Hash = HashUtil::ComputeSHA1HashString(bytes);
      file.Size = kSize;
      // Stored under the path made from name and hash, where the download system looks for a
      // finished file.
      base::writeFile(folder.file(ManifestFile::MakeHashedPath(file.Path, file.Hash)), bytes);
      group.Files.push_back(std::move(file));
    }
    manifest->Groups.push_back(&group);
    config->Manifest = manifest;
  }
  static Cache& get() {
    static Cache cache;
    return cache;
  }

  void verify() const {
    // Thread, system and batch are new in each run, so none of them carries over results from the
    // run before.
    const auto thread = std::make_shared<FetchThread>(nullptr, "FetchThread1", 4096);
    BatchPrioritizationSystem downloads(nullptr, {thread});
    downloads.Start();
    const auto batch = std::make_shared<Batch>(config, "All");
    batch->AddGroup(*manifest->Groups[0]);
    downloads.AddBatch(batch);
    while (!batch->Complete()) std::this_thread::sleep_for(std::chrono::microseconds(100));
    // A run with errors did not verify everything, and its time would mean nothing.
    if (batch->EncounteredErrors()) std::abort();
  }

  void plain() const {
    EVP_MD_CTX* sum = EVP_MD_CTX_new();
    static char buffer[64 << 10];
    for (const std::string& name : base::listFiles(folder.path())) {
      // Starts a new sum for each file while the context itself is reused.
      EVP_DigestInit_ex(sum, EVP_sha1(), nullptr);
      const int file = ::open(folder.file(name).c_str(), O_RDONLY);
      // A read may return less than the buffer holds, so only the bytes received are hashed; zero
      // at the end of the file stops the loop.
      for (ssize_t count; (count = ::read(file, buffer, sizeof buffer)) > 0;) {
        EVP_DigestUpdate(sum, buffer, static_cast<size_t>(count));
      }
      ::close(file);
      unsigned char digest[EVP_MAX_MD_SIZE];
      EVP_DigestFinal_ex(sum, digest, nullptr);
      bench::keep(digest);
    }
    EVP_MD_CTX_free(sum);
  }

  base::TempFolder folder;
  const std::shared_ptr<StandardFileSystem> files = std::make_shared<StandardFileSystem>(folder.path());
  const std::shared_ptr<Manifest> manifest = std::make_shared<Manifest>();
  const std::shared_ptr<DlcFrameworkConfig> config = std::make_shared<DlcFrameworkConfig>();
};

const Comparison verify(
    "verify 100 MB of fetched content", "OpenSSL's SHA-1 of the files", 1.1, [] { Cache::get().verify(); },
    [] { Cache::get().plain(); });

}  // namespace
