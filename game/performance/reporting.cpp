// What is told of the device, and of how the game ran in each mode once that ends.
#include <cmath>

#include "base/data/random.h"
#include "engine/device/facts.h"
#include "engine/device/screen.h"
#include "engine/draw/coarse_world.h"
#include "game/data/records/setting.h"
#include "game/performance/performance_system.h"
#include "game/reports/debug_log.h"
#include "game/shell/crash_reporting.h"
#include "game/shell/statistics.h"
#include "game/ui/widgets/screen_metrics.h"
#include "sdk/core/device_info.h"

namespace game {

static constexpr int32_t kLeastFrames = 30;

void PerformanceSystem::track(const std::string& mode) {
  mode_ = mode;
  frames_.SetTrackingFPS(mode, AsFloat(db_.GetSetting("performance_tiers_menu_recalibration_secs")));
}

void PerformanceSystem::StartFpsTrackingMode(const std::string& mode) {
  report();
  track(mode);
}

void PerformanceSystem::StopFpsTrackingMode(const std::string& mode) {
  if (mode == mode_) StartFpsTrackingMode("play_panel");
}

static int32_t nearest(float value) { return static_cast<int32_t>(std::nearbyint(value)); }

void PerformanceSystem::report() {
  const FrameRateCounter* counter = frames_.Current();
  if (!counter || counter->FrameCount() < kLeastFrames || counter->FrameCount() == reportedFrames_) return;
  reportedFrames_ = counter->FrameCount();
  if (!inLevel() && !mode_.empty())
    TrackPerformance("fps_" + mode_, "", nearest(counter->GetFPS()), std::to_string(targetFrameRate_));
  if (!mode_.empty()) {
    JXCrashReportingManager::LeaveBreadcrumb(" Leaving " + mode_);
    reportMode(*counter);
  }
  TrackPerformance("dpl", base::Any(CurrentDevicePerfLevel).text(), static_cast<int32_t>(CurrentDevicePerfLevel),
                   mode_);
}

void PerformanceSystem::reportMode(const FrameRateCounter& counter) const {
  const char* where = inLevel() ? "in_rack" : "out_rack";
  const auto tell = [&](const char* what, float value) { TrackPerformance(what, "", nearest(value), where); };
  if (inLevel()) {
    const size_t name = std::string_view("level_").size();
    TrackPerformance("fps_level", mode_.size() > name ? mode_.substr(name) : "", nearest(counter.GetFPS()), where);
  }
  tell("fps_interactive", counter.GetInteractiveFPS());
  tell("fps_non_interactive", counter.GetNonInteractiveFPS());
  tell("dropped_frames", counter.GetDroppedFramePercentage());
  if (counter.LowestDeltaTime > 0) tell("best_fps", 1 / counter.LowestDeltaTime);
  if (counter.HighestDeltaTime > 0) tell("worst_fps", 1 / counter.HighestDeltaTime);
  if (inLevel()) {
    constexpr const char* kBands[] = {"poor_band", "low_band", "medium_band", "high_band", "best_band"};
    for (size_t i = 0; i < std::size(kBands); ++i) tell(kBands[i], counter.share(counter.Bands[i]));
  }
  tell("consec_dropped", static_cast<float>(counter.HighestConsecutiveDroppedFrameCount));
  if (!inLevel()) tell("levelLoadTime", 0);
}

// One device in so many tells what it is.
void PerformanceSystem::logDevice() const {
  if (!JXDebugLog::GetSplunkQRTSample(db_, "SplunkPerfInfoSampleRate", 0)) return;
  const engine::DeviceFacts& device = engine::deviceFacts();
  const engine::Screen& screen = engine::screen();
  const glm::vec4 safe = screen.safeArea();
  const auto text = [](const auto& value) { return base::Any(value).text(); };
  JXDebugLog::Fields facts{{"deviceUID", device.uniqueId},
                           {"deviceNameSys", sdk::DeviceInfo::DeviceModel()},
                           {"os", device.system},
                           {"sysMem", text(device.memoryMb)},
                           {"cpuCount", text(device.processors)},
                           {"cpuType", device.processor},
                           {"cpuFreq", text(device.processorMhz)},
                           {"gpuName", device.graphics},
                           {"gpuMem", text(device.graphicsMemoryMb)},
                           {"gpuType", device.graphicsKind},
                           {"gpuVersion", device.graphicsVersion},
                           {"gpuVendor", device.graphicsVendor},
                           {"gpuShaderLevel", text(device.shaderLevel)},
                           {"gpuMT", text(false)},
                           {"gpuMaxTSize", text(device.largestTexture)},
                           {"texFormats", std::string("RGB24 RGBA4444 RGB565 Alpha8 ETC2_RGBA8 ETC2_RGBA8 ")},
                           {"nativeWidth", text(screen.native().x)},
                           {"nativeHeight", text(screen.native().y)},
                           {"nativeSafeWidth", text(safe.z)},
                           {"nativeSafeHeight", text(safe.w)},
                           {"pmInitialWidth", text(screen_.x)},
                           {"pmInitialHeight", text(screen_.y)},
                           {"currentWidth", text(screen.size().x)},
                           {"currentHeight", text(screen.size().y)},
                           {"autoNotch", text(safe.z + 4 < static_cast<float>(screen.size().x) ||
                                              safe.w + 4 < static_cast<float>(screen.size().y))},
                           {"nativeDpi", text(screen.dpi())},
                           {"screenUtilDpi", text(GetScreenDPI())},
                           {"rtResolutionScale", text(engine::worldScale(screen.size()))},
                           {"qcDeviceMem", text(device.memoryMb)},
                           {"qcDpi", text(screen.dpi())},
                           {"qlocLocale", device.locale},
                           {"cultureLocale", device.locale},
                           {"dbMatched", text(matched_ != nullptr)}};
  if (matched_) {
    facts.set("dbId", matched_->id);
    facts.set("dbModel", matched_->model);
    facts.set("dbDpiCap", text(matched_->DPICap));
    facts.set("dbNoShadow", text(matched_->forceNoShadow));
    facts.set("dbHasNotch", text(matched_->hasNotch));
    facts.set("dbRTT", text(matched_->renderToTexture));
    facts.set("dbDeviceDpl", text(matched_->devicePerformanceLevel));
    facts.set("dbReducedAudio", text(matched_->useReducedAudio));
  }
  JXDebugLog::SplunkLog("DevicePerfInfo.v01", JXDebugLog::ErrorType::GameEngine, JXDebugLog::LogLevel::DEBUG, facts);
}

}  // namespace game
