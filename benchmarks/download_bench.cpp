// The size of a player's download, and what it would be with short sounds as WAV.
#include "base/data/compress.h"
#include "base/io/files.h"
#include "base/io/zip.h"
#include "benchmarks/bench.h"
#include "engine/sound/decoder.h"
#include "sdk/content/manifest_json.h"
#include "tests/kit/game_server/link.h"

namespace {

// Adds up what a player downloads, and estimates the same total with each sound up to this length
// stored as compressed samples instead of Vorbis. The files are those named by the release's
// manifest, and sounds are found by opening the bundles among them. Both figures come from one
// pass over the files, whose result is kept.
constexpr float kShortSoundSeconds = 8;  // seconds

// Decodes a sound into 16-bit samples and returns their size after packing, without the header
// that a WAV file would add. Two seconds of stereo at 44,100 Hz, for example, are 88,200 frames,
// 176,400 samples and 352,800 bytes before packing.
size_t packedWave(std::string vorbis) {
  const auto decoder = engine::decodeSound(std::make_shared<const std::string>(std::move(vorbis)));
  const engine::SoundFormat& format = decoder->format();
  std::vector<int16_t> samples(static_cast<size_t>(format.frames * format.channels));
  for (int64_t frame = 0; frame < format.frames;) {
    // The decoder may deliver fewer frames than asked for, so each read continues behind the last
    // one. Frames are multiplied by the channels because the buffer counts single samples.
    const int framesRead =
        decoder->read(samples.data() + frame * format.channels, static_cast<int>(format.frames - frame));
    // Without this, a sound that ends before its stated length would loop forever; the rest stays
    // silent and is still packed.
    if (framesRead == 0) break;
    frame += framesRead;
  }
  const std::string_view bytes(reinterpret_cast<const char*>(samples.data()), samples.size() * sizeof samples[0]);
  return base::pack(bytes, base::Packing::Raw).size();
}

struct Download {
  double now = 0, withWaves = 0;  // MB

  Download() {
    const std::string folder = base::joinPath(base::folderOf(base::folderOf(kit::shippedDefinitions())), "packaged");
    const std::string list = base::joinPath(folder, sdk::content::Manifest::kDefaultOutputFilename);
    // The list is itself part of the download, so it is counted first.
    now = static_cast<double>(base::fileSize(list)) / 1e6;
    // The folder also contains files that only the previous release needs.
    const auto release = sdk::content::ManifestUtil::LoadFromDiskZipped(list);
    for (const sdk::content::ManifestFile* file : release->AllFiles()) {
      const std::string path = base::joinPath(folder, file->HashedPath());
      now += static_cast<double>(base::fileSize(path)) / 1e6;
      if (base::extension(file->Path) != ".bundle") continue;
      const base::ZipReader bundle(std::make_shared<base::FileStream>(path, base::FileOpen::Read));
      for (const base::ZipEntry& entry : bundle.entries()) {
        if (base::extension(entry.name) != ".ogg") continue;
        const std::string vorbis = bundle.read(entry.name);
        // A sound of exactly 8 seconds still counts as short.
        if (engine::decodeSound(std::make_shared<const std::string>(vorbis))->format().seconds() > kShortSoundSeconds)
          continue;
        // Only the difference is collected: a sound of 20 KB that packs to 170 KB adds 0.15 MB.
        // Both sizes become double first, as an unsigned difference would wrap if the samples
        // packed smaller.
        withWaves += (static_cast<double>(packedWave(vorbis)) - static_cast<double>(vorbis.size())) / 1e6;
      }
    }
    // Until here the field held only the differences; now the real total is added.
    withWaves += now;
  }
  static const Download& get() {
    static const Download download;
    return download;
  }
};

const bench::Figure size(
    "download: the game's content", [] { return Download::get().now; }, 10, "MB");
// Lower is better: 7 MB now against 10 MB with waves gives 0.7.
const bench::Figure share(
    "download: beside short sounds as WAV", [] { return Download::get().now / Download::get().withWaves; }, 0.7);

}  // namespace
