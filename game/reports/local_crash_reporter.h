// Reports the game's faults to the remote log, which keeps what cannot be sent yet. The cause of a crash is written to
// a file in the player's folder, and the next start reports it.
#pragma once

#include "base/io/crash_file.h"
#include "base/text/text.h"
#include "game/shell/crash_reporting.h"

namespace game {

class LocalCrashReporter final : public CrashReporter {
 public:
  static constexpr const char* kFile = "lastCrash.txt";
  LocalCrashReporter(std::string apiKey, const std::string& folder);  // without a folder nothing survives a crash
  void ReportLastCrash();                                             // call once the debug log has a subscriber
  // Cause of the last crash, if it was reported.
  base::OptText TakeLastCrash() { return std::exchange(cause_, std::nullopt); }

  void Notify(const CrashReport& report, const Trail& trail) override;
  void Follow(const Trail& trail) override;

 private:
  void logReport(const std::string& message, const char* kind, const std::string& trail, const std::string& stack,
                 const std::string& group = {}) const;
  const std::string apiKey_;  // identifies the game in the reports
  std::optional<std::string> lastCrashText_, cause_;
  std::optional<base::CrashFile> crashFile_;
};

}  // namespace game
