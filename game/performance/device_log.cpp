/*
 * Sends one debug log entry that describes the device, if the device falls into the sample. The
 * sample is checked first and the facts are collected afterwards: hardware, screen sizes and, if a
 * table record was matched, the settings of that record. The entry is a flat list of text pairs,
 * so numbers and booleans are converted on the way in. A standard exception while collecting or
 * sending becomes a log entry of its own instead of reaching the caller.
 */
#include "game/performance/device_log.h"

#include "engine/device/facts.h"
#include "engine/device/screen.h"
#include "engine/draw/coarse_world.h"
#include "game/data/records/device.h"
#include "game/performance/performance_system.h"
#include "game/reports/debug_log.h"
#include "game/shell/translate.h"
#include "game/ui/widgets/screen_metrics.h"
#include "sdk/core/device_info.h"

namespace game {

// `record` may be null. `fullResolution` is the native size as the performance system remembers
// it; it can differ from the current size, which is read from the screen here.
static JXDebugLog::Fields deviceFields(const ProtoDevicePerformance* record, glm::ivec2 fullResolution) {
  const engine::DeviceFacts& device = engine::deviceFacts();
  const engine::Screen& screen = engine::screen();
  // The third and fourth components are reported as the width and height of the safe area; its
  // position is left out.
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
                           {"texFormats", PerformanceSystem::GetSupportedTexFormatsAsString()},
                           {"nativeWidth", text(screen.native().x)},
                           {"nativeHeight", text(screen.native().y)},
                           {"nativeSafeWidth", text(safe.z)},
                           {"nativeSafeHeight", text(safe.w)},
                           {"pmInitialWidth", text(fullResolution.x)},
                           {"pmInitialHeight", text(fullResolution.y)},
                           {"currentWidth", text(screen.size().x)},
                           {"currentHeight", text(screen.size().y)},
                           {"autoNotch", text(PerformanceSystem::HasAutoDetectedNotch())},
                           {"nativeDpi", text(screen.dpi())},
                           {"screenUtilDpi", text(GetScreenDPI())},
                           {"rtResolutionScale", text(engine::worldScale(screen.size()))},
                           {"qcDeviceMem", text(device.memoryMb)},
                           {"qcDpi", text(screen.dpi())},
                           {"qlocLocale", Localization() ? Localization()->LocaleSelector().DefaultLocale()->Code : ""},
                           {"cultureLocale", device.locale},
                           {"dbMatched", text(record != nullptr)}};
  // Without a record these keys are absent rather than empty, so a reader of the log has to look
  // at `dbMatched` first.
  if (record) {
    facts.set("dbId", record->id);
    facts.set("dbModel", record->model);
    facts.set("dbDpiCap", text(record->DPICap));
    facts.set("dbNoShadow", text(record->forceNoShadow));
    facts.set("dbHasNotch", text(record->hasNotch));
    facts.set("dbRTT", text(record->renderToTexture));
    facts.set("dbDeviceDpl", text(record->devicePerformanceLevel));
    facts.set("dbReducedAudio", text(record->useReducedAudio));
  }
  return facts;
}

// With performance tiers enabled, `Initialize` does not search the device table and passes null.
// `dbMatched` is then false even for a device that the table lists.
void LogDevice(const IProtoDatabase& db, const ProtoDevicePerformance* record, glm::ivec2 fullResolution) {
  // Comes before `deviceFields`, so devices outside the sample skip the work of collecting.
  if (!JXDebugLog::GetSplunkQRTSample(db, "SplunkPerfInfoSampleRate", 0)) return;
  // `Initialize` has steps left after this call, among them the first `OnMainMenuState`, and a
  // failed report must not keep them from running.
  try {
    JXDebugLog::SplunkLog("DevicePerfInfo.v01", "", "", JXDebugLog::LogLevel::DEBUG,
                          deviceFields(record, fullResolution));
  } catch (const std::exception& error) {
    // Carries just the message, without the device fields, because building those may be what
    // failed.
    JXDebugLog::SplunkLog("LogPerfInfoToSplunkException", error.what(), "", JXDebugLog::LogLevel::DEBUG);
  }
}

}  // namespace game
