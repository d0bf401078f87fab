#include "sdk/services/track/call_words.h"

namespace sdk::track {

namespace {
struct Told {
  static constexpr std::string_view FullName = "Qorvane.Qdk.Services.Track.TrackServiceBase";
};
using ToldLog = Log<Told>;
}  // namespace

void trace(const Kind& kind) {
  ToldLog::Trace("Log{0}{1} called.", std::string(1, static_cast<char>(std::toupper(kind.Name.front()))),
                 kind.Name.substr(1));
}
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
