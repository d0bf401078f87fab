// The calls of the older interface, which the game uses for most events. For the members of each, with order and
// format, see calls.cpp.
#pragma once

#include "sdk/services/track/event.h"

namespace sdk::track {

// The server gets the words listed under Names at the end of the file, not these numbers, so a new
// metric needs an entry there too. The fixed int32_t base lets a value hold a number outside the
// list, which StringValue logs.
enum class PerfMetric : int32_t { Api, Fps, Bandwidth, MemUsage, Transition, Request, Load, Error, Timing };
enum class NumFriendsMetric : int32_t { NumNeighbor, NumSnFriends, NumFriendsWithApp, NumNonFriendNeighbors };
enum class AppFriendAction : int32_t { Add, Remove };
// Unknown has to be chosen explicitly, as Demographic does: Gender{} is the value 0 and so means
// Male.
enum class Gender : int32_t { Male, Female, Unknown };
enum class Provider : int32_t {
  Android,
  Att,
  FbCredits,
  GameCard,
  GlobalCollect,
  Itunes,
  Offerpal,
  Paymentech,
  PaypalEco,
  Sprint,
  Tmobile
};
enum class GoodsType : int32_t { Consumable, Durable };
// Null is an ordinary value with a word of its own, and the default in Goods.
enum class GoodsSubtype : int32_t { Perpetual, Null };

// StringValue uses these words in the log, so a PerfMetric of 42 is reported as "perf metric not
// defined: 42". The argument only selects the overload; its value is ignored. The overloads have
// to stay in the namespace of the enums, where StringValue finds them through the type of its
// argument. An enum passed to StringValue without one does not compile.
constexpr const char* WordFor(Gender) { return "gender"; }
constexpr const char* WordFor(NumFriendsMetric) { return "num friends metric"; }
constexpr const char* WordFor(AppFriendAction) { return "app friend action"; }
constexpr const char* WordFor(PerfMetric) { return "perf metric"; }
constexpr const char* WordFor(Provider) { return "provider"; }
constexpr const char* WordFor(GoodsType) { return "goods type"; }
constexpr const char* WordFor(GoodsSubtype) { return "goods subtype"; }

// The server's names for the types of calls; the index is their number. "unknown" is used for all others.
extern const std::array<std::string_view, 33> kCallTypes;
size_t NumberOfCall(std::string_view type);

using base::OptText;
using OptInt = std::optional<int64_t>;
using OptDouble = std::optional<double>;
using OptBool = std::optional<bool>;
using OptDate = std::optional<base::Date>;
using OptPids = std::optional<std::vector<Pid>>;
using OptQids = std::optional<std::vector<Qid>>;

// Like the other events, this is an aggregate without constructors, filled in the order of
// declaration. That is not the order of the JSON: Levels come third here but are written last.
// Moving a field would change the meaning of values given by position.
struct Count {
  // The text has to be spelled exactly as in kCallTypes. NumberOfCall gives 4 for this one, and 0
  // for a text that is not listed.
  static constexpr Kind kind{"count"};
  std::string Counter;
  OptInt Value = {};
  Taxonomy Levels = {};
  OptText Attribute = {};
  OptBool SampleByUser = {};
  OptDouble SampleRate = {};
  OptText OverrideAppId = {};
  void Write(Data& data) const;
};

struct CountDetail {
  static constexpr Kind kind{"countDetail"};
  std::vector<OptText> StringValues = {};  // at most 8 of each
  // Plain numbers, so there can be no gap among them, whereas a missing text is written as null
  // and keeps its number.
  std::vector<int32_t> NumberValues = {};
  OptBool SampleByUser = {};
  OptDouble SampleRate = {};
  void Write(Data& data) const;
};

struct Perf {
  static constexpr Kind kind{"perf"};
  // Without a default: Perf{} gives Api, the value 0, while a local variable declared without
  // braces leaves it unset.
  PerfMetric Metric;
  OptInt Value = {};
  Taxonomy Levels = {};
  OptBool SampleByUser = {};
  OptDouble SampleRate = {};
  void Write(Data& data) const;
};

struct Language {
  static constexpr Kind kind{"language"};
  // Must not be empty. It is written under the key "language".
  std::string Code;
  OptInt Value1 = {}, Value2 = {};
  Taxonomy Levels = {};
  OptBool IsChanged = {};
  void Write(Data& data) const;
};

struct NumFriends {
  static constexpr Kind kind{"numFriends"};
  NumFriendsMetric Metric;
  // Always written, so 0 is sent if the caller sets nothing.
  int32_t Friends = 0;
  OptText ExperimentName = {};
  void Write(Data& data) const;
};

struct AppFriend {
  static constexpr Kind kind{"appFriend"};
  AppFriendAction Action;
  Taxonomy Levels = {};
  // Ids may be given in this list, in FriendPlayerIds or in both, but at least one of the two
  // needs entries.
  OptQids FriendQidList = {};
  OptInt FriendGameId = {};
  OptPids FriendPlayerIds = {};
  void Write(Data& data) const;
};

struct Demographic {
  static constexpr Kind kind{"demographic"};
  // Not optional, so an age that is not given goes out as 0, not as null.
  int32_t Age = 0;
  OptText FirstName = {}, LastName = {}, UserName = {};
  // The member hides the type of the same name, so the type needs its namespace in front.
  track::Gender Gender = track::Gender::Unknown;
  OptText Email = {}, Locale = {}, Timezone = {};
  OptInt AgeMax = {}, AgeMin = {};
  // Written as a day, such as "2024-02-29", while the dates in Auth, Visit and Session become
  // timestamps.
  OptDate Birthdate = {};
  OptText City = {}, State = {}, Country = {}, Zip = {}, Ip = {}, IpCountry = {}, Phone = {}, PictureUrl = {};
  OptBool EmailStatus = {};
  OptText Education = {};
  void Write(Data& data) const;
};

struct Auth {
  static constexpr Kind kind{"auth", {}, true, SenderIds::Auth};
  OptText AuthFlow = {};
  OptDate AuthTime = {};
  OptText Ip = {};
  // Has three states: unset is left out of the JSON, so it stays distinct from false.
  OptBool SsoStatus = {};
  std::optional<Snuid> ConnectedSnUid = {};
  std::optional<Snid> ConnectedSnid = {};
  std::optional<Qid> ConnectedQid = {};
  OptText SessionId = {};
  void Write(Data& data) const;
};

struct Associate {
  static constexpr Kind kind{"associate", {}, true, SenderIds::OwnIds};
  std::string Attribute;
  OptText Value1 = {};
  Taxonomy Levels = {};
  OptInt Value2 = {}, Value3 = {};
  OptText Value4 = {};
  std::optional<Snid> OverrideSnid = {};
  // The type needs sdk:: in front because the member has the same name.
  std::optional<sdk::Qid> Qid = {};
  void Write(Data& data) const;
};

struct EncryptAssociate {
  static constexpr Kind kind{"encryptAssociate", {}, true, SenderIds::OwnIds};
  // At least one name is required. A name given twice passes the check and is written twice.
  std::vector<std::string> EncryptFields;  // any of "value", "kingdom", "class", "family", "genus", "value4"
  // Neither may be empty, or the event is incomplete.
  std::string Key, Value;
  Taxonomy Levels = {};
  OptInt Value3 = {};
  OptText Value4 = {};
  std::optional<Snid> OverrideSnid = {};
  std::optional<sdk::Qid> Qid = {};
  void Write(Data& data) const;
};

struct SocialNetworkTransition {
  static constexpr Kind kind{"socialNetworkTransition", {}, true, SenderIds::Transition};
  // Neither this nor PriorQid is optional, so the caller has to supply both.
  Snid PriorSnid;
  Qid PriorQid;
  void Write(Data& data) const;
};

// Every field may stay unset, and then only the time is written.
struct Visit {
  static constexpr Kind kind{"visit"};
  OptBool IsActive = {};
  Taxonomy Levels = {};
  OptText Channel = {};
  std::optional<Qid> FromQid = {};
  std::optional<Snid> FromSnid = {};
  OptDate FromTs = {};
  OptInt ExternalSendId = {};
  std::optional<Pid> FromPlayerId = {};
  void Write(Data& data) const;
};

struct VisitSendKey {
  static constexpr Kind kind{"visitSendKey"};
  // Unlike the key in InstallSendKey this one is optional: if empty, it is left out and the event
  // stays complete.
  OptText SendKey = {};
  OptBool IsActive = {};
  OptText OverrideAppId = {};
  void Write(Data& data) const;
};

struct Session {
  static constexpr Kind kind{"session"};
  base::Date StartTs, EndTs;
  OptDate ActiveTime = {};
  Taxonomy Levels = {};
  OptText Attribute1 = {};
  void Write(Data& data) const;
};

struct Install {
  static constexpr Kind kind{"install"};
  // A missing Channel is written as null, while a missing SendKey is left out.
  OptText Channel = {}, SendKey = {};
  Taxonomy Levels = {};
  OptInt ExternalSendId = {};
  std::optional<Pid> FromPlayerId = {};
  void Write(Data& data) const;
};

struct InstallSendKey {
  static constexpr Kind kind{"installSendKey"};
  std::string SendKey;
  OptInt ExternalSendId = {};
  void Write(Data& data) const;
};

struct PreInstall {
  static constexpr Kind kind{"preInstall"};
  Taxonomy Levels = {};
  std::optional<Pid> FromPlayerId = {};
  void Write(Data& data) const;
};

struct PreinstallSendkey {
  // The "i" and the last "k" are lower-case, in contrast to "preInstall" and "installSendKey". The
  // lookup heeds case, so the spelling has to stay the same as in kCallTypes.
  static constexpr Kind kind{"preinstallSendkey"};
  std::string SendKey;
  OptInt ExternalSendId = {};
  void Write(Data& data) const;
};

struct Uninstall {
  static constexpr Kind kind{"uninstall"};
  void Write(Data& data) const { data.PutTime(); }
};

struct Milestone {
  static constexpr Kind kind{"milestone"};
  // Must not be empty. A missing Value, in contrast, is accepted and written as null.
  std::string Name;
  OptText Value = {};
  void Write(Data& data) const;
};

struct Level {
  static constexpr Kind kind{"level", {}, true, SenderIds::WithoutPlayerId};
  // Written even if it is 0.
  int32_t Reached = 0;
  void Write(Data& data) const { data.Put("level", Reached).PutTime(); }
};

struct Social {
  static constexpr Kind kind{"social", {}, false};
  std::string Action;
  // As in AppFriend, this list or TargetPlayerIds needs entries; if both are set, their lengths
  // have to agree.
  OptQids TargetQidList = {};
  Taxonomy Levels = {};
  OptText ActionObject = {};
  OptInt Amount = {};
  OptText Attribute1 = {};
  OptBool SampleByUser = {};
  OptDouble SampleRate = {};
  std::optional<ClientId> TargetClientId = {};
  OptInt TargetGameId = {};
  std::optional<Snid> TargetSnid = {};
  OptPids TargetPlayerIds = {};
  void Write(Data& data) const;
};

// Has no kind, since it is not an event itself but the common part of GoodsPurchase and GoodsUse.
struct Goods {
  std::string GoodsName;
  track::GoodsType GoodsType = track::GoodsType::Consumable;
  track::GoodsSubtype GoodsSubtype = track::GoodsSubtype::Null;
  Taxonomy Levels = {};
  OptDouble Amount1 = {}, TotalAmount = {};
  OptText Currency1 = {}, Currency2 = {}, Currency3 = {}, Currency4 = {}, CurrencyFlow = {};
  OptDouble Value1 = {}, Value2 = {}, Value3 = {}, Value4 = {}, PaidAmount = {}, PaidBalance = {}, FreeAmount = {},
            FreeBalance = {}, SampleRate = {};
  void Write(Data& data) const;
};
struct GoodsPurchase {
  static constexpr Kind kind{"goodsPurchase"};
  // Writes into the same Data as the event around it, so an empty GoodsName makes the whole event
  // incomplete.
  Goods What;
  OptText ItemCode = {}, ImageUrl = {};
  void Write(Data& data) const;
};
struct GoodsUse {
  static constexpr Kind kind{"goodsUse"};
  Goods What;
  OptText UseType = {};
  void Write(Data& data) const;
};

struct Economy {
  static constexpr Kind kind{"economy"};
  // A fraction is allowed here, while Amount1 in Payment is a whole number.
  double Amount1 = 0;
  std::string Currency1;
  Taxonomy Levels = {};
  OptText Currency2 = {}, Currency3 = {}, Currency4 = {}, CurrencyFlow = {};
  OptDouble Amount2 = {}, Amount3 = {}, Amount4 = {}, TotalAmount = {};
  void Write(Data& data) const;
};

struct Payment {
  static constexpr Kind kind{"payment"};
  // Holds at most 2147483647, whereas Amount2 has 64 bits.
  int32_t Amount1 = 0;
  std::string Currency1;
  track::Provider Provider = track::Provider::Android;
  OptText TransId = {}, Status = {}, Kingdom = {}, Phylum = {};
  OptInt Amount2 = {};
  void Write(Data& data) const;
};

struct UserAgent {
  static constexpr Kind kind{"userAgent"};
  std::string Agent;
  OptText Browser = {}, Version = {}, Os = {}, Locale = {};
  void Write(Data& data) const;
};

// Messages between players, and their results. Without the sender's id they wait for the login, which supplies it.
struct Message {
  static constexpr Kind kind{"message", {}, false, SenderIds::Message};
  OptQids ToQidList = {};
  OptText Channel = {}, SendKey = {};
  // Sent as overrideKey1 to overrideKey5. putNumbered takes the count from the array's size, so a
  // larger array adds keys without further changes.
  std::array<OptText, 5> OverrideKeys = {};
  OptInt OverrideExternalSendId = {};
  // Goes through PutOverrides, so Kingdom is written as overrideKingdom.
  Taxonomy Overrides = {};
  std::optional<ClientId> OverrideToClientId = {};
  OptInt OverrideToGameId = {};
  std::optional<Snid> OverrideToSnid = {};
  OptText Status = {};
  std::optional<Pid> FromPlayerId = {};
  OptPids TargetPlayerIds = {};
  void Write(Data& data) const;
  // Returns a reference so that the caller can fill in the id, which has to happen before Write
  // reads the field. For a message it is the sender's id.
  std::optional<Pid>& OwnPlayerId() { return FromPlayerId; }
};

struct MessageSendKey {
  static constexpr Kind kind{"messageSendKey", {}, false, SenderIds::MessageSendKey};
  std::string SendKey;
  OptText Status = {};
  OptQids ToQidList = {};
  // Written as "targetPlayerIds". It may be missing or empty, but if both lists have entries,
  // their lengths have to agree.
  OptPids ToPidList = {};
  void Write(Data& data) const;
};

struct MessageClickSendKey {
  static constexpr Kind kind{"messageClickSendKey", {}, false, SenderIds::ClickSendKey};
  std::string SendKey;
  // Sent as clickType1 to clickType3, each only if it has a text.
  std::array<OptText, 3> ClickTypes = {};
  std::optional<Snid> SendPrimarySnid = {};
  std::optional<Qid> SendPrimaryQid = {};
  void Write(Data& data) const;
};

struct MessageClick {
  static constexpr Kind kind{"messageClick", {}, false, SenderIds::Click};
  OptText SendKey = {}, OverrideChannel = {};
  std::array<OptText, 5> OverrideKeys = {};
  std::array<OptText, 3> ClickTypes = {};
  Taxonomy Overrides = {};
  OptInt OverrideExternalSendId = {};
  std::optional<Snid> OverrideFromSnid = {};
  std::optional<Qid> OverrideFromQid = {};
  std::optional<Snid> SendPrimarySnid = {};
  std::optional<Qid> SendPrimaryQid = {};
  std::optional<Pid> TargetPlayerId = {}, SendPlayerId = {};
  void Write(Data& data) const;
  // For a click the field to fill in is the target's, not SendPlayerId.
  std::optional<Pid>& OwnPlayerId() { return TargetPlayerId; }
};

}  // namespace sdk::track

// Opens a specialization of base::Names for one enum. It has to stand outside sdk::track, as a
// template can only be specialized in a namespace that encloses it. The macro is undefined at the
// end so that files including this header do not see it.
#define TRACK_NAMES(Type) \
  template <>             \
  struct base::Names<sdk::track::Type>
TRACK_NAMES(PerfMetric) {
  using enum sdk::track::PerfMetric;
  // Pairs the server's word with the value. The two are independent, so an enumerator can be
  // renamed without changing what is sent.
  static constexpr EnumName list[] = {{"api", Api},
                                      {"fps", Fps},
                                      {"bandwidth", Bandwidth},
                                      {"mem_usage", MemUsage},
                                      {"transition", Transition},
                                      {"request", Request},
                                      {"load", Load},
                                      {"error", Error},
                                      {"timing", Timing}};
};
TRACK_NAMES(NumFriendsMetric) {
  using enum sdk::track::NumFriendsMetric;
  static constexpr EnumName list[] = {{"num_neighbor", NumNeighbor},
                                      {"num_sn_friends", NumSnFriends},
                                      {"num_friends_with_app", NumFriendsWithApp},
                                      {"num_non_friend_neighbors", NumNonFriendNeighbors}};
};
TRACK_NAMES(AppFriendAction) {
  using enum sdk::track::AppFriendAction;
  static constexpr EnumName list[] = {{"add", Add}, {"remove", Remove}};
};
TRACK_NAMES(Gender) {
  using enum sdk::track::Gender;
  // "unknown" is sent like the other words, so a Demographic with no gender given has
  // "gender":"unknown".
  static constexpr EnumName list[] = {{"male", Male}, {"female", Female}, {"unknown", Unknown}};
};
TRACK_NAMES(Provider) {
  using enum sdk::track::Provider;
  // The words are part of what the server receives: FbCredits goes out as "fb_credits", with the
  // underscore.
  static constexpr EnumName list[] = {{"android", Android},
                                      {"att", Att},
                                      {"fb_credits", FbCredits},
                                      {"game_card", GameCard},
                                      {"global_collect", GlobalCollect},
                                      {"itunes", Itunes},
                                      {"offerpal", Offerpal},
                                      {"paymentech", Paymentech},
                                      {"paypal_eco", PaypalEco},
                                      {"sprint", Sprint},
                                      {"tmobile", Tmobile}};
};
TRACK_NAMES(GoodsType) {
  using enum sdk::track::GoodsType;
  static constexpr EnumName list[] = {{"consumable", Consumable}, {"durable", Durable}};
};
TRACK_NAMES(GoodsSubtype) {
  using enum sdk::track::GoodsSubtype;
  // A word like the others, so it is written in quotes.
  static constexpr EnumName list[] = {{"perpetual", Perpetual}, {"null", Null}};
};
#undef TRACK_NAMES
