#include "sdk/services/track/call_words.h"

namespace sdk::track {

namespace {
struct Told {
  static constexpr std::string_view FullName = "Qorvane.Qdk.Services.Track.TrackServiceBase";
};
using ToldLog = Log<Told>;

auto capital(std::string_view word) {  // made only when somebody reads it
  return [word] { return static_cast<char>(std::toupper(word.front())) + std::string(word.substr(1)); };
}
}  // namespace

void traceOperation(std::string_view path) { ToldLog::Trace("{0} called.", capital(path)); }
void traceOperation(std::string_view path, size_t calls) {
  ToldLog::Trace("{0} called with {1} calls.", capital(path), calls);
}

void trace(const Kind& kind) { ToldLog::Trace("Log{0} called.", capital(kind.Name)); }
void trace(const PreinstallSendkey&) { ToldLog::Trace("LogPreInstallSendkey called."); }
void trace(const Count& call) { ToldLog::Trace("LogCount called for counter {0}.", call.Counter); }
void trace(const Perf& call) {
  ToldLog::Trace("LogPerf called with metric: {0}, value: {1}.", base::nameOf(call.Metric), call.Value);
}
void trace(const Language& call) { ToldLog::Trace("LogLanguage called with language {0}.", call.Code); }
void trace(const NumFriends& call) {
  ToldLog::Trace("LogNumFriends called with metric {0}, numFriends {1}.", base::nameOf(call.Metric), call.Friends);
}
void trace(const AppFriend& call) { ToldLog::Trace("LogAppFriend called with action {0}.", base::nameOf(call.Action)); }
void trace(const Milestone& call) {
  ToldLog::Trace("LogMilestone called with milestone: {0}, value: {1}", call.Name, call.Value);
}
void trace(const Level& call) { ToldLog::Trace("LogLevel called with level: {0}", call.Reached); }

Gender StringToGender(const base::OptText& text) {
  const std::string word = text ? base::lowerInvariant(*text) : std::string();
  return word == "male" ? Gender::Male : word == "female" ? Gender::Female : Gender::Unknown;
}

}  // namespace sdk::track
