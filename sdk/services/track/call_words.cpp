#include "sdk/services/track/call_words.h"

namespace sdk::track {

namespace {
struct CallLogName {
  static constexpr std::string_view FullName = "Qorvane.Qdk.Services.Track.TrackServiceBase";
};
using CallLog = Log<CallLogName>;

auto capital(std::string_view word) {  // formatted only when logged
  return [word] {
    std::string name(word);
    if (!name.empty()) name[0] = static_cast<char>(std::toupper(static_cast<unsigned char>(name[0])));
    return name;
  };
}

// Calls with their own text for the log, and the members that it shows.
struct Words {
  std::string_view call;
  const char *text, *first = "", *second = "";
};
constexpr Words kWords[] = {
    {"count", "LogCount called for counter {0}.", "counter"},
    {"perf", "LogPerf called with metric: {0}, value: {1}.", "metric", "value"},
    {"language", "LogLanguage called with language {0}.", "language"},
    {"numFriends", "LogNumFriends called with metric {0}, numFriends {1}.", "metric", "numFriends"},
    {"appFriend", "LogAppFriend called with action {0}.", "action"},
    {"milestone", "LogMilestone called with milestone: {0}, value: {1}", "milestone", "value"},
    {"level", "LogLevel called with level: {0}", "level"},
    {"preinstallSendkey", "LogPreInstallSendkey called."}};
}  // namespace

void TraceOperation(std::string_view path) { CallLog::Trace("{0} called.", capital(path)); }
void TraceOperation(std::string_view path, size_t calls) {
  CallLog::Trace("{0} called with {1} calls.", capital(path), calls);
}

void Trace(const Event& event) {
  if (!CallLog::Instance().IsEnabled(LogLevel::Trace)) return;
  if (!event.IsCall())
    return CallLog::Trace("LogEvent called with eventName: {0}, eventVersion: {1}", event.Name, event.Version);
  const auto words = std::ranges::find(kWords, event.Name, &Words::call);
  if (words == std::end(kWords)) return CallLog::Trace("Log{0} called.", capital(event.Name));
  const base::Value data = Json::Deserialize("{" + event.Data + "}");
  CallLog::Trace(words->text, data[words->first], data[words->second]);
}

Gender StringToGender(const base::OptText& text) {
  const std::string word = text ? base::lowerInvariant(*text) : std::string();
  return word == "male" ? Gender::Male : word == "female" ? Gender::Female : Gender::Unknown;
}

}  // namespace sdk::track
