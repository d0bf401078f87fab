/*
 * Turns crashes and other faults into entries of the debug log. The constructor takes the text
 * that the last run left, and ReportLastCrash sends it later, when somebody listens. During the
 * run, Follow hands the current trail to the crash file, and Notify reports faults directly.
 */
#include "game/reports/local_crash_reporter.h"

#include "base/io/files.h"
#include "game/reports/debug_log.h"
#include "sdk/tasks/logging/log.h"

namespace game {

LocalCrashReporter::LocalCrashReporter(std::string apiKey, const std::string& folder) : apiKey_(std::move(apiKey)) {
  if (folder.empty()) return;
  const std::string file = base::joinPath(folder, kFile);
  try {
    // The last run's text is taken before this run opens its own crash file on the same path. If
    // that fails, the new file is set up all the same.
    lastCrashText_ = base::CrashFile::take(file);
  } catch (const base::Error& error) {
    sdk::Log<LocalCrashReporter>::Warn("The report of the last crash cannot be read: {0}", error.message());
  }
  crashFile_.emplace(file);
}

void LocalCrashReporter::ReportLastCrash() {
  // Emptied here, so a second call reports nothing.
  const auto words = std::exchange(lastCrashText_, std::nullopt);
  if (!words) return;
  // The first line is the cause and the rest the trail. In "Out of memory\nshop" the cause has 13
  // characters; without a line break, the whole text is the cause.
  const size_t causeLength = std::min(words->find('\n'), words->size());
  CrashReport report{.Exceptions = {{"Crash", words->substr(0, causeLength)}}, .Unhandled = true};
  JXCrashReportingManager::Filter(report);
  logReport("The game has crashed: " + words->substr(0, causeLength), "crash", words->substr(causeLength), {});
  cause_ = words->substr(0, causeLength);
}

void LocalCrashReporter::Notify(const CrashReport& report, const Trail& trail) {
  // One line for each exception. If there are none, the message is empty and the entry has no
  // "msg" field.
  std::string message;
  for (const CrashReport::Exception& exception : report.Exceptions)
    message += (message.empty() ? "" : "\n") + exception.ErrorClass + ": " + exception.Message;
  logReport(message, report.Unhandled ? "unhandled" : "handled", trail.ToString(), report.Stack, report.GroupingHash);
}

void LocalCrashReporter::Follow(const Trail& trail) {
  if (crashFile_) crashFile_->remember(trail.ToString());
}

void LocalCrashReporter::logReport(const std::string& message, const char* kind, const std::string& trail,
                                   const std::string& stack, const std::string& group) const {
  JXDebugLog::Fields fields{
      {"kind", kind}, {"trail", trail}, {"releaseStage", "production"}, {"crashReporter", apiKey_}};
  if (!stack.empty()) fields.set("stackTrace", stack);
  if (!group.empty()) fields.set("groupingHash", group);
  JXDebugLog::SplunkLog(message, "crashReport", "", JXDebugLog::LogLevel::ERROR, fields);
}

}  // namespace game
