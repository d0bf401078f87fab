/*
 * Builds the table through which a player's save is written, read, copied, summed and cleared of
 * times in the future, field by field. A row made by `field` binds one member of `PlayerBlob` to
 * its JSON key, and its functions pick the overload of `write`, `read`, `copy` or `removeFuture`
 * that suits the member's type. Wrappers such as `withBank` and `afterTasks` then replace single
 * functions of a row where a field depends on others. `BlobFields` hands out the finished rows. A
 * member of a new type mostly needs suitable overloads here, plus its row.
 */
#include "game/data/save/blob_fields.h"

#include "base/tasks/clock.h"
#include "base/text/number.h"
#include "game/data/records/city.h"
#include "game/data/records/i_proto_database.h"
#include "game/data/save/paid_tasks.h"
#include "game/data/save/save_values.h"
#include "game/data/save/unpaid_hours.h"

namespace game {
namespace {

using base::OffsetDate;
using base::OptText;
using base::Value;

// ---- writing ------------------------------------------------------------------------------------------------------

template <class T>
void write(sdk::JsonObject& out, std::string_view key, const T& value) {
  out.Member(key, value);
}
void write(sdk::JsonObject& out, std::string_view key, const OffsetDate& value) { out.Member(key, DateText(value)); }
template <class T>
void write(sdk::JsonObject& out, std::string_view key, const Observable<T>& value) {
  // Goes through the overloads again with the inner value, so an observable date is written as
  // date text too.
  write(out, key, value.Value());
}
template <class Map>
requires std::is_same_v<typename Map::mapped_type, OffsetDate>
void write(sdk::JsonObject& out, std::string_view key, const Map& value) {
  // Gives `Member` an object to serialize, so that the dates become a nested JSON object. Number
  // keys are turned into text, as JSON names must be.
  struct Dates {
    const Map& map;
    void Serialize(sdk::JsonObject& dates) const {
      for (const auto& [name, date] : map) {
        if constexpr (std::is_integral_v<typename Map::key_type>)
          dates.Member(std::to_string(name), DateText(date));
        else
          dates.Member(name, DateText(date));
      }
    }
  };
  out.Member(key, Dates{value});
}
void write(sdk::JsonObject& out, std::string_view key, const Observable<TimestampCheckingMode>& mode) {
  // The default mode is left out of the save. The reader sets the same mode before it looks at the
  // text, so change both together.
  if (mode.Value() == TimestampCheckingMode::EnableAll) return;
  out.Member(key, base::flagsText(base::Names<TimestampCheckingMode>::list, static_cast<int64_t>(mode.Value())));
}
// The key is ignored: the session writes its members directly into the object of the player, and
// reading likewise hands it the whole object. The key in its row thus names no nested object.
void write(sdk::JsonObject& out, std::string_view, const SessionInfo& value) { value.Serialize(out); }

// ---- reading ------------------------------------------------------------------------------------------------------

template <class K>
K keyOf(std::string_view text) {
  // JSON names are text, so a map with number keys has to parse them: "12" becomes 12, and "x"
  // throws.
  if constexpr (std::is_same_v<K, std::string>) {
    return std::string(text);
  } else {
    K key = 0;
    if (base::parse(text, key) != base::Parse::Ok) throw base::BadFormat("The key is not a number.");
    return key;
  }
}

// One value of a map or list, by its type.
template <class T>
struct Element {
  static T read(const Value& value, const PlayerBlob&, const std::string&) { return SaveValues::ChangeType<T>(value); }
};
// Records that can be built from a JSON value read themselves. A record that needs more than the
// value, as a city does, has its own specialization below.
template <class T>
requires std::is_constructible_v<T, const Value&>
struct Element<std::shared_ptr<T>> {
  static std::shared_ptr<T> read(const Value& value, const PlayerBlob&, const std::string&) {
    return std::make_shared<T>(value);
  }
};
template <>
struct Element<AppRatingData> {
  static AppRatingData read(const Value& value, const PlayerBlob&, const std::string&) { return AppRatingData(value); }
};
template <>
struct Element<std::shared_ptr<CityData>> {
  static std::shared_ptr<CityData> read(const Value& value, const PlayerBlob& blob, const std::string& cityId) {
    // The record of a city is looked up by an id derived from the city's key in the map, which is
    // why the blob and the key are passed to every element. Without a database the city is built
    // with a null record.
    const auto* cityRecord =
        blob.ProtoDB() ? blob.ProtoDB()->GetDataByTypeAndId<ProtoCity>(CityData::GetCityProtoDataIdFromCityId(cityId))
                       : nullptr;
    return std::make_shared<CityData>(value, cityRecord);
  }
};
template <>
struct Element<std::shared_ptr<MinigameWinnings>> {
  static std::shared_ptr<MinigameWinnings> read(const Value& value, const PlayerBlob&, const std::string&) {
    auto winnings = std::make_shared<MinigameWinnings>();
    // Anything but a map gives empty winnings, not a null pointer.
    if (value.isMap()) {
      for (const auto& [name, count] : value.asMap())
        winnings->set(name.str(), Observable<int32_t>(sdk::Convert<int32_t>(count)));
    }
    return winnings;
  }
};

enum class Nulls { Fail, Zero };  // how to read null as a number

// Reads a collection: a type with `mapped_type` as a dictionary, any other as a list. Dates have
// their own branch, which comes first, so `nulls` has no effect on them. With `Nulls::Zero` the
// numbers bypass `Element` and go through `sdk::Convert`.
template <Nulls nulls = Nulls::Fail, class T>
void read(PlayerBlob& blob, const Value& json, std::string_view key, T& value) {
  if constexpr (requires { typename T::mapped_type; }) {
    using K = typename T::key_type;
    using V = typename T::mapped_type;
    if constexpr (std::is_same_v<V, OffsetDate>) {
      // A bad entry does not affect the others.
      SaveValues::PopulateDictionary(
          json, value, key, keyOf<K>,
          [&](const Value& date, const K&) {
            // A date that cannot be read becomes the default date.
            return SaveValues::ObjectToDateTimeOffset(key, date).value_or(OffsetDate());
          },
          true);
    } else if constexpr (nulls == Nulls::Zero) {
      SaveValues::PopulateDictionary(json, value, key, keyOf<K>,
                                     [](const Value& item, const K&) { return sdk::Convert<V>(item); });
    } else {
      // Only cities use the name of the element, and their keys are text, so number keys pass an
      // empty one.
      SaveValues::PopulateDictionary(json, value, key, keyOf<K>, [&](const Value& item, const K& name) {
        if constexpr (std::is_same_v<K, std::string>)
          return Element<V>::read(item, blob, name);
        else
          return Element<V>::read(item, blob, std::string());
      });
    }
  } else {
    using V = typename T::value_type;
    SaveValues::PopulateList(json, value, key, [&](const Value& item) {
      if constexpr (nulls == Nulls::Zero)
        return sdk::Convert<V>(item);
      else
        return Element<V>::read(item, blob, std::string());
    });
  }
}
// Like the three overloads after it, this assigns even if the JSON has no value, so nothing from
// before the read stays in the member.
void read(PlayerBlob&, const Value& json, std::string_view key, bool& value) {
  value = SaveValues::ExtractBool(json, key).value_or(false);
}
void read(PlayerBlob&, const Value& json, std::string_view key, int32_t& value) {
  value = SaveValues::ExtractInt(json, key).value_or(0);
}
void read(PlayerBlob&, const Value& json, std::string_view key, OptText& value) {
  value = SaveValues::ExtractString(json, key);
}
void read(PlayerBlob&, const Value& json, std::string_view key, OffsetDate& value) {
  value = SaveValues::ExtractDateTimeOffset(json, key).value_or(OffsetDate());
}
void read(PlayerBlob&, const Value& json, std::string_view key, TimestampCheckingMode& value) {
  // Stays in force if any name below is unknown: the function then returns without using the bits
  // gathered so far.
  value = TimestampCheckingMode::EnableAll;
  const std::string text = SaveValues::ExtractString(json, key).value_or("");
  int32_t bits = 0;
  // The text may be a number, where "3" sets the bits 1 and 2, or a list of names separated by
  // commas, whose bits are joined.
  if (base::parse(text, bits) != base::Parse::Ok) {
    for (const std::string& name : base::split(text, ",")) {
      const auto mode = base::parseName<TimestampCheckingMode>(base::trim(name));
      if (!mode) return;
      bits |= static_cast<int32_t>(*mode);
    }
  }
  value = static_cast<TimestampCheckingMode>(bits);
}
template <class T>
void read(PlayerBlob& blob, const Value& json, std::string_view key, Observable<T>& value) {
  // Filled apart from the observable, which then changes once, from the old value to the finished
  // one. If reading throws, it keeps the old value.
  T loaded{};
  read(blob, json, key, loaded);
  value.SetValue(std::move(loaded));
}
void read(PlayerBlob&, const Value& json, std::string_view, SessionInfo& value) { value.Deserialize(json); }

// ---- copying ------------------------------------------------------------------------------------------------------

template <class T>
void copy(T& to, const T& from) {
  to = from;
}
template <class T>
void copy(Observable<T>& to, const Observable<T>& from) {
  // Only the value is passed on; `to` remains the same observable, together with its subscribers.
  to.SetValue(from.Value());
}
template <class T>
requires requires(T& t) { t.Clear(); }
// Refills the collection in place, entry by entry. The two must be different objects, because
// clearing `to` would otherwise empty the source as well.
void copy(T& to, const T& from) {
  to.Clear();
  for (const auto& item : from) {
    if constexpr (requires { typename T::mapped_type; })
      to.Add(item.first, item.second);
    else
      to.Add(item);
  }
}
// Replaces all cities in one step, so that subscribers never see a player without any.
void copy(ObservableDictionary<std::string, std::shared_ptr<CityData>>& to,
          const ObservableDictionary<std::string, std::shared_ptr<CityData>>& from) {
  to.ReplaceWith(from);
}
void copy(SessionInfo& to, const SessionInfo& from) { to.CopyFrom(from); }

// ---- removing times in the future -----------------------------------------------------------------------------------

template <class T>
bool removeFuture(T&, const OffsetDate&) {
  // This fallback also accepts types it knows nothing about. A new type that holds a time needs an
  // overload of its own, or its future times stay unnoticed.
  return false;  // no time in it
}
// The result tells whether anything was changed, here and in the overloads below. A moment equal
// to `latest` stays: with a limit of 12:00, 12:00 is kept and 12:01 is reset to the default date.
bool removeFuture(OffsetDate& moment, const OffsetDate& latest) {
  if (moment <= latest) return false;
  moment = {};
  return true;
}
bool removeFuture(Observable<OffsetDate>& moment, const OffsetDate& latest) {
  if (moment.Value() <= latest) return false;
  moment.SetValue({});
  return true;
}
template <class K>
bool removeFuture(base::OrderedMap<K, OffsetDate>& moments, const OffsetDate& latest) {
  bool hasChanged = false;
  // The call stands left of the || so that it runs for every key. The other way round, the loop
  // would stop resetting dates after the first change.
  for (const K& key : moments.keys()) hasChanged = removeFuture(moments.at(key), latest) || hasChanged;
  return hasChanged;
}
// Unlike the ordered map above, this removes the whole entry instead of resetting its date, so a
// smaller count shows that something changed.
bool removeFuture(ObservableDictionary<int64_t, OffsetDate>& moments, const OffsetDate& latest) {
  const int32_t before = moments.Count();
  for (const int64_t key : moments.Keys()) {
    if (moments[key] > latest) moments.Remove(key);
  }
  return moments.Count() < before;
}
bool removeFuture(SessionInfo& session, const OffsetDate& latest) {
  return removeFuture(session.SessionTimestamp, latest);
}
bool removeFuture(ObservableDictionary<std::string, AppRatingData>& ratings, const OffsetDate& latest) {
  bool hasChanged = false;
  for (const std::string& platform : ratings.Keys()) {
    // Works on a copy and puts it back with `Set`, so the dictionary itself carries out the
    // change. Ratings without a future date are not set again.
    AppRatingData rating = ratings[platform];
    if (!removeFuture(rating.LastRating, latest)) continue;
    ratings.Set(platform, std::move(rating));
    hasChanged = true;
  }
  return hasChanged;
}
bool removeFuture(ObservableList<std::shared_ptr<CitizenActionData>>& errands, const OffsetDate& latest) {
  bool hasChanged = false;
  // An errand that is still running rightly ends in the future, so its end is compared with the
  // latest time plus the longest wait. Null errands are skipped, and the call again comes before
  // the || to reach all of them.
  for (const auto& errand : errands)
    hasChanged = (errand && removeFuture(errand->EndTime, latest.plus(kLongestWait))) || hasChanged;
  return hasChanged;
}
bool removeFuture(ObservableDictionary<std::string, std::shared_ptr<CityData>>& cities, const OffsetDate& latest) {
  bool hasChanged = false;
  // Construction may rightly end after `latest`, so only times beyond the longest wait are treated
  // as wrong.
  const OffsetDate latestEnd = latest.plus(kLongestWait);
  for (const auto& [id, city] : cities) {
    // The sites are gathered first and changed afterwards, so that the tiles are not altered while
    // the loop walks through them.
    std::vector<int32_t> sites;
    for (const auto& [tileIndex, tileData] : city->TileDict) {
      if (tileData && tileData->ConstructionTime > latestEnd) sites.push_back(tileIndex);
    }
    // A site with an impossible time becomes ready to unwrap, so the player does not have to wait
    // for it.
    for (const int32_t tileIndex : sites)
      ChangeTile(*city, tileIndex, [](TileData& site) { site.ConstructionTime = TileData::kReadyToUnwrap; });
    hasChanged = hasChanged || !sites.empty();
  }
  return hasChanged;
}

// ---- the table ----------------------------------------------------------------------------------------------------

template <auto member, Nulls nulls = Nulls::Fail, bool isInChecksum = true>
constexpr BlobField field(std::string_view key, std::string_view name) {
  // The member is a template argument, so the lambdas need no captures and the whole table can be
  // a compile-time constant. A row with `isInChecksum` false is given no `sum`.
  BlobField row{key, name};
  row.write = [](const PlayerBlob& blob, sdk::JsonObject& out, std::string_view key) { write(out, key, blob.*member); };
  row.read = [](PlayerBlob& blob, const Value& json, std::string_view key) {
    if constexpr (nulls == Nulls::Zero)
      read<Nulls::Zero>(blob, json, key, blob.*member);
    else
      read(blob, json, key, blob.*member);
  };
  row.copy = [](PlayerBlob& to, const PlayerBlob& from) { copy(to.*member, from.*member); };
  if constexpr (isInChecksum)
    row.sum = [](const PlayerBlob& blob, std::string_view name, OperationLog* log) {
      const auto& value = blob.*member;
      // For most fields only the value is summed; only a bool also has a checksum line of its own.
      using Type = std::decay_t<decltype(value)>;
      if constexpr (requires { value.Value(); } && !std::is_same_v<Type, Observable<bool>>)
        return ChecksumHelper::GetChecksum(value.Value(), name, log);
      else
        return ChecksumHelper::GetChecksum(value, name, log);
    };
  row.removeFuture = [](PlayerBlob& blob, const OffsetDate& latest) { return removeFuture(blob.*member, latest); };
  return row;
}
constexpr BlobField alsoInSummary(BlobField row) {
  row.isInSummary = true;
  return row;
}
// An old name for a field that has another row: still written and read.
constexpr BlobField underOldName(BlobField row) {
  // The member has a second row that copies and sums it; doing so here too would handle it twice.
  row.copy = nullptr;
  row.sum = nullptr;
  return row;
}

using B = PlayerBlob;
constexpr Nulls kZero = Nulls::Zero;
template <auto member>
constexpr BlobField withoutChecksum(std::string_view key, std::string_view name) {
  return field<member, Nulls::Fail, false>(key, name);
}

// The city earns again from now on. Without a time, a late action could set an old one.
constexpr BlobField withBank(BlobField row) {
  // Replaces the row's own function, so the construction times in the cities must be handled here
  // as well, by the call that follows.
  row.removeFuture = [](PlayerBlob& blob, const OffsetDate& latest) {
    const bool hasChanged = removeFuture(blob.Cities, latest);
    OffsetDate until = latest;
    const OffsetDate now = base::offsetNow();
    for (const auto& [id, city] : blob.Cities) {
      const OffsetDate banked = city->LastBankTime.Value();
      if (banked <= latest) continue;
      // Finds the latest bank time of all cities. With `latest` at 12:00 and cities banked at
      // 11:00, 15:00 and 18:00, `until` becomes 18:00; the first city keeps its time and the other
      // two get `now`.
      until = std::max(until, banked);
      city->LastBankTime.SetValue(now);
    }
    // No city was banked after `latest`, so only the construction times can have changed anything.
    // Otherwise the unpaid hours are told of the span from `now` to `until`.
    if (until == latest) return hasChanged;
    UnpaidHours::OnClockSetBack(blob, until, now);
    return true;
  };
  return row;
}

// Subscribers to the daily tasks recognise new ones by their date, so copy the tasks first and report the date even if
// it is unchanged.
constexpr BlobField afterTasks(BlobField row) {
  row.copy = [](PlayerBlob& to, const PlayerBlob& from) {
    // Must be taken before the copy, which makes the two dates equal.
    const bool isSame = SameValue()(to.DailyTaskStartTime.Value(), from.DailyTaskStartTime.Value());
    to.DailyTasks = from.DailyTasks;
    copy(to.DailyTaskStartTime, from.DailyTaskStartTime);
    // Raised by hand only for equal dates, where the copy brings no new value to report.
    if (isSame) to.DailyTaskStartTime.Changed.raise();
  };
  row.removeFuture = [](PlayerBlob& blob, const OffsetDate& latest) {
    // The start may lie ahead by up to the longest wait. Beyond that, `PaidTasks` forgets it,
    // instead of this row just clearing the date.
    if (blob.DailyTaskStartTime.Value() <= latest.plus(kLongestWait)) return false;
    PaidTasks::ForgetStart(blob);
    return true;
  };
  return row;
}

// A new field, here or in one of its records, needs a higher `PlayerBlob::kVersion`: an older game would drop it.
constexpr BlobField kFields[] = {
    alsoInSummary(field<&B::Initialized>("Initialized", "Initialized")),
    alsoInSummary(field<&B::PlayerName>("PlayerName", "PlayerName")),
    alsoInSummary(field<&B::Locale>("Loc", "Locale")),
    alsoInSummary(field<&B::PlayerStats, kZero>("ProfileStats", "PlayerStats")),
    field<&B::CompletedFTUEs>("CompletedFTUEs", "CompletedFTUEs"),
    field<&B::DiscoveredIds>("Discovered", "DiscoveredIds"),
    underOldName(field<&B::Inventory>("Inventory", "Inventory")),  // "inventory" below is the one in use
    field<&B::PaidInventory>("PaidInventory", "PaidInventory"),
    field<&B::MostRecentTransactionMap>("MostRecentTransactionMap", "MostRecentTransactionMap"),
    field<&B::ChestTypeOpenCounts, kZero>("ChestTypeOpenCounts", "ChestTypeOpenCounts"),
    field<&B::ChestSeed>("ChestSeed", "ChestSeed"),
    field<&B::GrantedChests>("ChestGrant", "GrantedChests"),
    field<&B::AppRatingHistory>("AppRatingHistory", "AppRatingHistory"),
    field<&B::Flags, kZero>("Flags", "Flags"),
    field<&B::PurchaseHistory>("PurchaseHistory", "PurchaseHistory"),
    field<&B::GDPRFlag>("GDPRFlag", "GDPRFlag"),
    field<&B::SessionInfo>("SessionCount", "SessionInfo"),
    withoutChecksum<&B::TimestampCheckingMode>("TimestampCheckingMode", "TimestampCheckingMode"),
    withBank(field<&B::Cities>("Cities", "Cities")),
    field<&B::Storage>("Storage", "Storage"),
    field<&B::Minigames>("minigames", "Minigames"),
    field<&B::LastMinigameTimes>("minigametimes", "LastMinigameTimes"),
    field<&B::ProjectScheduleProgress>("projects", "ProjectScheduleProgress"),
    field<&B::ProjectChoiceNext>("projectsc", "ProjectChoiceNext"),
    field<&B::NewProjects>("projectsn", "NewProjects"),
    field<&B::CompletedQuest>("CompletedQuest", "CompletedQuest"),
    field<&B::QuestProgress>("QuestProgress", "QuestProgress"),
    field<&B::PopulationMilestoneIndex>("popmile", "PopulationMilestoneIndex"),
    afterTasks(field<&B::DailyTaskStartTime>("dtst", "DailyTaskStartTime")),
    field<&B::DailyTasks>("dt", "DailyTasks"),
    field<&B::DailyTasksRewardCollected>("dtrc", "DailyTasksRewardCollected"),
    field<&B::MaxPlaced, kZero>("maxused", "MaxPlaced"),
    field<&B::Inventory>("inventory", "Inventory"),
    field<&B::DynamicQuestInventory>("dqprogress", "DynamicQuestInventory"),
    field<&B::DynamicQuestId>("dqid", "DynamicQuestId"),
    field<&B::CompletedDynamicQuests>("dqcomplete", "CompletedDynamicQuests"),
    field<&B::DynamicQuestSeed>("dqseed", "DynamicQuestSeed"),
    field<&B::Rep>("test3_rep", "Rep"),
    field<&B::LastSeenRank>("test3_rank", "LastSeenRank"),
    field<&B::ContestAck>("test3_contestAck", "ContestAck"),
    field<&B::Citizens>("citizens", "Citizens"),
    field<&B::CitizenNumberHoles, kZero>("citizenHoles", "CitizenNumberHoles"),
    field<&B::CitizenActions>("citizenActions", "CitizenActions"),
    field<&B::CitizenActionNumber>("citizenActionNumber", "CitizenActionNumber"),
    field<&B::VisitWeek>("VisitWeek", "VisitWeek"),
    field<&B::VisitNum>("VisitNum", "VisitNum"),
    field<&B::LastVisitTimes>("LastVisitTimes", "LastVisitTimes"),
    alsoInSummary(field<&B::UsedValiditySignatures>("UsedValiditySignatures", "UsedValiditySignatures")),
    alsoInSummary(field<&B::UsedValiditySignatureTimestamps>("UsedValiditySignatureTimestamps",
                                                             "UsedValiditySignatureTimestamps")),
};
// The count includes the row under an old name, so 49 rows stand for 48 members. A field added
// inside one of the records does not change the count and is not caught here; raise the version by
// hand then.
static_assert(std::size(kFields) == 49 && PlayerBlob::kVersion == 4,
              "An older game would drop the new field: raise `kVersion`, then both numbers here.");

}  // namespace

// The table is a constant that lives as long as the program, so the span can be kept.
std::span<const BlobField> BlobFields() { return kFields; }

}  // namespace game
