// Reports how the game ran in each mode when that ends, and the settings of a new device level.
#include <cmath>

#include "engine/device/platform.h"
#include "engine/device/screen.h"
#include "game/performance/performance_system.h"
#include "game/shell/crash_reporting.h"
#include "game/shell/statistics.h"

namespace game {

// A mode with fewer frames than this is not reported. At 60 frames per second that is half a
// second, too short for a useful average.
static constexpr int32_t kMinFrames = 30;

// Sets the name and the counter together. OnStateChangedTrackStat takes the frame count from the
// current counter, but processStats looks a counter up by mode name, so both must mean the same
// mode.
void PerformanceSystem::startMeasuring(const std::string& mode) {
  mode_ = mode;
  frames_.SetTrackingFPS(mode, db_.SettingAsFloat("performance_tiers_menu_recalibration_secs"));
}

void PerformanceSystem::StartFpsTrackingMode(const std::string& mode) {
  // Report first: the next call replaces both mode_ and the current counter, and the old mode's
  // figures would then be missed.
  OnStateChangedTrackStat();
  startMeasuring(mode);
}

void PerformanceSystem::StopFpsTrackingMode(const std::string& mode) {
  // A stop that arrives after another mode has begun is ignored, so it cannot end the newer
  // measurement.
  if (mode == mode_) StartFpsTrackingMode("play_panel");
}

// The `phylum` stays null outside of a rack, and is not replaced by an empty text.
void PerformanceSystem::TrackStat(std::string kingdom, base::OptText phylum, float value, base::OptText milestone) {
  // Statistics are whole numbers. The cast alone would cut 59.9 to 59; rounded first, it is sent
  // as 60.
  TrackPerformance(std::move(kingdom), std::move(phylum), static_cast<int64_t>(std::nearbyint(value)),
                   std::move(milestone));
}

void PerformanceSystem::OnStateChangedTrackStat() {
  const FrameRateCounter* counter = frames_.Current();
  // The frame count marks what has been sent. Without the last check, a second call before the
  // next frame would send the same figures again.
  if (!counter || counter->FrameCount() < kMinFrames || counter->FrameCount() == reportedFrames_) return;
  reportedFrames_ = counter->FrameCount();
  if (isInRack()) {
    TrackInLevelStats(counter->GetFPS());
  } else if (!mode_.empty()) {
    // The target goes along as the milestone, so that the rate can be judged against it: 58.6 in
    // "play_panel" is sent as "fps_play_panel", 59, with "60".
    TrackStat("fps_" + mode_, std::nullopt, counter->GetFPS(), std::to_string(targetFrameRate_));
    TrackOutOfLevelStats();
    if (mode_.find("vignette") != std::string::npos)  // also mark the end of a story after its figures
      JXCrashReportingManager::LeaveBreadcrumb(" Leaving " + mode_);
  }
  // Sends the enum's own number, so DPL_High is 4 here, while reportLevel maps it to 3 under the
  // same name.
  TrackStat("dpl", base::nameOf(CurrentDevicePerfLevel), static_cast<float>(CurrentDevicePerfLevel), mode_);
}

void PerformanceSystem::TrackInLevelStats(float fps) const {
  JXCrashReportingManager::LeaveBreadcrumb(" Leaving " + mode_);
  ProcessInLevelStats(fps, mode_, [](const std::string& kingdom, const base::OptText& phylum, float value, auto) {
    // processStats passes a constant 0 as the load time, which is kept out of the rack statistics.
    if (kingdom != "levelLoadTime") TrackStat(kingdom, phylum, value, "in_rack");
  });
}

void PerformanceSystem::TrackOutOfLevelStats() const {
  JXCrashReportingManager::LeaveBreadcrumb(" Leaving " + mode_);
  ProcessFactoryStats(mode_, [](const std::string& kingdom, const base::OptText& phylum, float value, auto) {
    TrackStat(kingdom, phylum, value, "out_rack");
  });
}

void PerformanceSystem::ProcessInLevelStats(float fps, const std::string& mode, const StatHandler& handler) const {
  // The first six characters are cut off, so "level_12" is reported as "12". A mode no longer than
  // the prefix gives an empty text; substr would throw if it started beyond the end.
  const size_t name = std::string_view("level_").size();
  if (mode.find("level") != std::string::npos)
    handler("fps_level", mode.size() > name ? mode.substr(name) : "", fps, "fps");
  // The empty text is not null, and this is how processStats knows that it must add the bands.
  processStats(mode, "", handler);
}

void PerformanceSystem::ProcessFactoryStats(const std::string& mode, const StatHandler& handler) const {
  processStats(mode, std::nullopt, handler);
}

void PerformanceSystem::processStats(const std::string& mode, const base::OptText& phylum,
                                     const StatHandler& handler) const {
  // Found by name, so a mode other than the current one can be asked for. Without a counter, the
  // handler is not called from here.
  const FrameRateCounter* counter = frames_.FrameCounter(mode);
  if (!counter) return;
  handler("fps_interactive", phylum, counter->GetInteractiveFPS(), "fps");
  handler("fps_non_interactive", phylum, counter->GetNonInteractiveFPS(), "fps");
  handler("dropped_frames", phylum, counter->GetDroppedFramePercentage(), "percent");
  // The shortest frame gives the best rate: 0.0125 seconds become 80 fps. A time of 0 is left out,
  // as it would divide by zero.
  if (counter->LowestDeltaTime > 0) handler("best_fps", phylum, 1 / counter->LowestDeltaTime, "fps");
  if (counter->HighestDeltaTime > 0) handler("worst_fps", phylum, 1 / counter->HighestDeltaTime, "fps");
  if (phylum && counter->FrameCount() > 0) {  // only in racks
    // The names follow the order of counter->Bands, as both are read with the same index.
    constexpr const char* kBandNames[] = {"poor_band", "low_band", "medium_band", "high_band", "best_band"};
    for (size_t i = 0; i < std::size(kBandNames); ++i)
      handler(kBandNames[i], phylum, counter->PercentOf(counter->Bands[i]), "percent");
  }
  handler("consec_dropped", phylum, static_cast<float>(counter->HighestConsecutiveDroppedFrameCount), "frames");
  handler("levelLoadTime", phylum, 0, "seconds");
}

// Reports the settings of a new device level.
void PerformanceSystem::reportLevel() const {
  using enum DevicePerformanceLevel;
  // Indexed by the enum, so a new level needs an entry at its place. DPL_LowMediumHybrid and
  // DPL_Medium share the value 2.
  constexpr int32_t kQualityByLevel[] = {0, 1, 2, 2, 3, 4};
  const auto text = [](const auto& value) { return base::Any(value).text(); };
  // Sent as a rate, since TrackStat rounds: 1/60 of a second would become 0, but its inverse is
  // 60.
  const float longest = 1 / maxFrameSeconds_;
  TrackStat("dpl", base::nameOf(CurrentDevicePerfLevel),
            static_cast<float>(kQualityByLevel[static_cast<size_t>(CurrentDevicePerfLevel)]));
  // The number is the opposite of the flag: 0 with reduced audio, 1 with full audio.
  TrackStat("reducedAudio", text(device_.ReducedAudio), device_.ReducedAudio ? 0 : 1);
  TrackStat("dpiCap", text(wantedDpi_), wantedDpi_);
  TrackStat("targetFps", text(targetFrameRate_), static_cast<float>(targetFrameRate_));
  TrackStat("maxDeltaTimeInv", text(longest), longest);
}

// Only the formats in the publisher's statistics. Uncompressed ones are supported everywhere.
std::string PerformanceSystem::GetSupportedTexFormatsAsString() {
  const auto& packed = engine::platform().compressedTextureFormats;
  std::string formats;
  for (const char* format : {"RGB24", "ARGB4444", "RGBA4444", "RGB565", "Alpha8", "ETC_RGB4", "ETC2_RGBA8", "DXT1",
                             "DXT5", "ASTC_RGBA_4x4", "ASTC_RGBA_5x5", "ETC_RGB4", "ETC2_RGBA8"}) {
    // Names without an underscore count as uncompressed, such as "RGB565". "DXT1" has none either,
    // so the first letter rules it out and it is looked up.
    const bool isPlain = std::string_view(format).find('_') == std::string_view::npos && *format != 'D';
    if (isPlain || std::ranges::find(packed, format) != packed.end()) formats += std::string(format) + " ";
  }
  return formats;
}

// True if the safe area leaves out more than a thin margin.
bool PerformanceSystem::HasAutoDetectedNotch() {
  const engine::Screen& screen = engine::screen();
  const glm::vec4 safe = screen.safeArea();
  // One direction is enough. With a screen 1000 wide, a safe width of 996 is still no notch, but
  // 995 is.
  return safe.z + 4 < static_cast<float>(screen.size().x) || safe.w + 4 < static_cast<float>(screen.size().y);
}

}  // namespace game
