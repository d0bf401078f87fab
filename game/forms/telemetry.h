// Promised names for statistics and logs.
#pragma once

#include <tuple>

#include "game/reports/debug_log.h"
#include "game/reports/stat_manager.h"
#include "game/shell/developer_log.h"
#include "game/shell/engine_notices.h"
#include "game/shell/model_root.h"
#include "game/shell/statistics.h"

namespace game::forms {

// Offers several argument lists for the same statistics. Each count ends in WriteTrackCount, which
// puts the levels, milestone and value into a single record.
struct StatManager : game::StatManager {
  using Text = base::OptText;
  using Taxonomy = sdk::track::Taxonomy;
  static constexpr const char *Kingdom = "kingdom", *Phylum = "phylum", *Class = "class", *Family = "family",
                              *Genus = "genus", *Chest = "chest", *kDialog = "dialog";

  static void WriteTrackCount(const std::string& counter, const Text& kingdom, const Text& phylum, const Text& class_,
                              const Text& family, const Text& genus, const Text& milestone, int32_t val) {
    game::TrackCount({counter, kingdom, phylum, class_, family, genus, milestone, val});
  }
  // Takes a counter, one to five levels, after five of them an optional milestone, and the value:
  //
  //   TrackCount("hud_click", "market", "view", 1);
  template <class... Rest>
  static void TrackCount(const std::string& counter, const Text& kingdom, const Rest&... rest) {
    // The last argument is the value, so it is not counted as text: in the example Rest is "view"
    // and 1, and `more` is 1. Without a value the subtraction wraps to a huge number and the
    // assertion below fails.
    constexpr size_t more = sizeof...(Rest) - 1;
    static_assert(more <= 5, "A count has five levels and a milestone.");
    // Holds references only, which is enough as they are used before this call returns.
    const std::tuple<const Rest&...> all(rest...);
    [&]<size_t... i>(std::index_sequence<i...>) {
      // Slots without an argument become empty optionals. Slots 0 to 3 are phylum to genus and
      // slot 4 is the milestone, so a milestone can only follow all five levels.
      const std::array<Text, 5> texts{Text(std::get<i>(all))...};
      WriteTrackCount(counter, kingdom, texts[0], texts[1], texts[2], texts[3], texts[4], std::get<more>(all));
    }
    (std::make_index_sequence<more>());
  }
  static void TrackCount(const std::string& counter, const Taxonomy& levels, int32_t val) {
    // The empty braces become an empty milestone and select the overload below, since a parameter
    // pack cannot be deduced from them.
    TrackCount(counter, levels, {}, val);
  }
  static void TrackCount(const std::string& counter, const Taxonomy& levels, const Text& milestone, int32_t val) {
    WriteTrackCount(counter, levels.Kingdom, levels.Phylum, levels.Class, levels.Family, levels.Genus, milestone, val);
  }
  static base::Task<> TrackMilestone(const std::string& milestone, const std::string& value, const ModelRoot* modelRoot,
                                     bool isRepeatingMilestone) {
    // The model root comes third here but first in the function that is called.
    return game::StatManager::TrackMilestone(modelRoot, milestone, value, isRepeatingMilestone);
  }
  static void TrackMessage(const ClientTransactionProcessor&, std::vector<int64_t> playerIds,
                           const std::string& channel, const std::string& status, const std::string& category,
                           const std::string& subcategory, const std::string& creative, const std::string& genus) {
    // The transaction processor is not used. The list of players is taken by value so that it can
    // be moved into the message.
    game::TrackMessage({std::move(playerIds), channel, status, category, subcategory, creative, genus});
  }
  static void TrackMessageClick(int64_t playerId, const std::string& channel, const std::string& status,
                                const std::string& category, const std::string& subcategory,
                                const std::string& creative, const std::string& genus) {
    // A click belongs to one player, who is passed separately, so the message's own list of
    // players stays empty.
    game::TrackMessageClick(playerId, {{}, channel, status, category, subcategory, creative, genus});
  }
  static void TrackLoadingTime(const std::string& kingdom, const Text& phylum, float seconds, const Text& step) {
    // Converts to whole milliseconds and drops the fraction: 1.2345 seconds become 1234. A missing
    // phylum is sent as empty text.
    TrackPerformance(kingdom, phylum.value_or(""), static_cast<int32_t>(seconds * 1000), step);
  }
  // Coins that the player got for free.
  static void TrackEconomyGrant(int32_t grantAmount, int32_t totalAmount, const std::string& phylum,
                                const std::string& class_, const std::string& family, const std::string& genus) {
    sdk::track::Economy grant{.Amount1 = static_cast<double>(grantAmount), .Currency1 = "Coin"};
    grant.Levels = {"game_grant", phylum, class_, family, genus};
    grant.CurrencyFlow = "free_credit";
    grant.Amount2 = 0;
    // The granted number goes into both Amount1 and Amount3, with Amount2 at 0 between them; a
    // change to one must be made to both.
    grant.Amount3 = grantAmount;
    grant.TotalAmount = totalAmount;
    Track(grant);
  }
  // Joins the reason for a grant: five levels, three more currencies and an amount.
  static std::string econReasonField(const std::array<Text, 9>& parts) {
    std::string all;
    // An empty part still adds its slash, so each part keeps its position: "a", nothing, "c" and
    // six empty parts give "a//c//////". Nine slashes are added, so there is a last one to remove.
    for (const Text& part : parts) all += part.value_or("") + "/";
    all.pop_back();
    return all;
  }
  static void Flush() {}  // does nothing: events are sent automatically
};

// Overloads that only the publisher's own builds used.
struct JXDebugLog : game::JXDebugLog {
  using game::JXDebugLog::SplunkLog;
  static void SplunkLog(const std::string& message, ErrorType errorType, const std::string& extraPayload,
                        LogLevel level, const Fields& extra = {}) {
    // Every type except DLCSystem is reported as "GameEngine". Passing text instead of the enum
    // selects an inherited overload, which the using declaration keeps visible.
    SplunkLog(message, errorType == ErrorType::DLCSystem ? "DLCSystem" : "GameEngine", extraPayload, level, extra);
  }
  static void SplunkLog(const std::string& message, ErrorType errorType, const std::string& stackTrace) {
    // The stack trace travels as an extra field, at debug level.
    SplunkLog(message, errorType, LogLevel::DEBUG, {{"stackTrace", stackTrace}});
  }
  // These accept the calls and write nothing, though the caller still evaluates the arguments.
  static void Log(std::string_view, std::string_view, std::string_view) {}
  static void LogWarning(std::string_view, std::string_view, std::string_view) {}
  static void LogError(std::string_view, std::string_view, std::string_view) {}
  static void DisableJXLogs() {}
};

// Takes text, or anything that can be converted to it. Ignores an empty optional.
struct InGameConsoleDebugLog : game::InGameConsoleDebugLog {
  template <class T>
  static void AddDebugLog(const T& message) {
    add(sdk::LogLevel::Debug, message);
  }
  template <class T>
  static void AddWarningLog(const T& message) {
    add(sdk::LogLevel::Warn, message);
  }
  template <class T>
  static void AddErrorLog(const T& message) {
    add(sdk::LogLevel::Error, message);
  }

 private:
  template <class T>
  static void add(sdk::LogLevel level, const T& message) {
    AddLog(level, base::format("{0}", message));
  }
  // More specialised than the overload above, so optionals come here and an empty one is never
  // formatted. A filled one is unwrapped and passed on, which also handles an optional inside an
  // optional.
  template <class T>
  static void add(sdk::LogLevel level, const std::optional<T>& message) {
    if (message) add(level, *message);
  }
};

struct JXEngineNotifications : game::JXEngineNotifications {
  // Plays by name alone: the position is dropped and the other settings keep their defaults.
  static void RaiseAudio(std::string_view soundId, const glm::vec3& /*position*/) {
    game::JXEngineNotifications::RaiseAudio({.id = soundId});
  }
  static void RaiseAudio(std::string_view soundID, bool stopAudio = false, float delay = 0,
                         engine::SceneObject* position = nullptr, float fadeTime = 0, float freqMultiplier = 1) {
    // The fields are filled by position, and the scene object comes last there although it is the
    // fourth parameter here.
    game::JXEngineNotifications::RaiseAudio({soundID, stopAudio, delay, fadeTime, freqMultiplier, position});
  }
  static void RaiseSwitchedHUD(const engine::SceneObject*) {}
  static void RaiseDLCPerformDataConsistencyCheckOnReload() {}
};

}  // namespace game::forms
