// Tells the remote log of the game's faults; it keeps what cannot be sent yet. Why a game has died stands in a file of
// the player's folder, and the next start tells it.
#pragma once

#include "base/io/last_words.h"
#include "base/text/text.h"
#include "game/shell/crash_reporting.h"

namespace game {

class LocalCrashReporter final : public CrashReporter {
 public:
  static constexpr const char* kFile = "lastCrash.txt";
  LocalCrashReporter(std::string apiKey, const std::string& folder);  // without a folder nothing outlives the game
  void TellOfLastEnd();                                               // once somebody listens to the debug log
  base::OptText TakeCause() { return std::exchange(cause_, std::nullopt); }  // of that end, if it was told

  void Notify(const CrashReport& report, const Trail& trail) override;
  void Follow(const Trail& trail) override;

 private:
  void tell(const std::string& what, const char* kind, const std::string& trail, const std::string& stack,
            const std::string& group = {}) const;
  const std::string apiKey_;  // names the game to those who read the reports
  std::optional<std::string> lastEnd_, cause_;
  std::optional<base::LastWords> lastWords_;
};

}  // namespace game
