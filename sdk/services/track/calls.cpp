/*
 * Turns game events into the members of a JSON text, and numbers and ranks the types of calls by
 * name. Where a Write has conditions, it states them first through Needs and then appends its
 * members: Put writes null for a missing value, while IfSet leaves it out. A failed condition does
 * not stop the chain but marks the Data as incomplete, so the caller has to ask IsComplete before
 * using the text. Members appear in the order of the calls, so moving a line changes the output.
 * The events themselves stay unchanged; what builds up is in the Data passed in.
 */
#include "sdk/services/track/calls.h"

namespace sdk::track {

// A name inserted in the middle shifts the numbers of those after it: "appFriend" is 1 and
// "visitSendKey" is 32. A new name also needs a larger size than 33, both here and in the
// declaration.
const std::array<std::string_view, 33> kCallTypes = {"unknown",
                                                     "appFriend",
                                                     "associate",
                                                     "auth",
                                                     "count",
                                                     "countDetail",
                                                     "demographic",
                                                     "economy",
                                                     "encryptAssociate",
                                                     "goodsPurchase",
                                                     "goodsUse",
                                                     "install",
                                                     "installSendKey",
                                                     "language",
                                                     "level",
                                                     "message",
                                                     "messageClick",
                                                     "messageClickSendKey",
                                                     "messageSendKey",
                                                     "milestone",
                                                     "numFriends",
                                                     "payment",
                                                     "perf",
                                                     "preInstall",
                                                     "preinstallSendkey",
                                                     "session",
                                                     "social",
                                                     "socialNetworkTransition",
                                                     "uninstall",
                                                     "userAgent",
                                                     "versionTracker",
                                                     "visit",
                                                     "visitSendKey"};

// Searches from the front for an exact match, including case. A name that is not in the table
// gives 0, the same as "unknown" itself, so the result is a valid index either way. "count" gives
// 4, "Count" gives 0.
size_t NumberOfCall(std::string_view type) {
  const auto found = std::find(kCallTypes.begin(), kCallTypes.end(), type);
  return found == kCallTypes.end() ? 0 : found - kCallTypes.begin();
}

// Compares whole names, so related calls can differ: "install" and "installSendKey" are in the
// list, while "preInstall" and "preinstallSendkey" are not.
bool isHighPriority(std::string_view type) {
  static constexpr std::string_view list[] = {"installSendKey", "milestone", "demographic", "socialNetworkTransition",
                                              "install",        "level",     "payment",     "economy",
                                              "language",       "session",   "uninstall"};
  return std::find(std::begin(list), std::end(list), type) != std::end(list);
}

namespace {

// Numbers the keys from 1 and keeps each value's own position when others are missing: clickType
// with "a", nothing and "c" gives clickType1 and clickType3. IfSet leaves out empty texts as well.
template <size_t N>
void putNumbered(Data& data, const char* name, const std::array<OptText, N>& values) {
  for (size_t i = 0; i < N; ++i) data.IfSet(name + std::to_string(i + 1), values[i]);
}

// A missing list passes, but one that is present and empty counts with length 0, so an empty list
// beside two ids fails.
template <class A, class B>
bool oneForEach(const A& a, const B& b) {
  return !a || !b || a->size() == b->size();
}
// An empty list counts as not given, so two empty lists fail just as two missing ones do.
template <class A, class B>
bool isAnyGiven(const A& a, const B& b) {
  return (a && !a->empty()) || (b && !b->empty());
}
// Looser than oneForEach, as an empty list is treated like a missing one: sizes 0 and 2 pass here,
// sizes 2 and 3 fail.
bool oneForEachGiven(const OptQids& a, const OptPids& b) {
  return !a || !b || a->empty() || b->empty() || a->size() == b->size();
}

}  // namespace

// An unset value goes out as null here, unlike in Perf, where the member is left out.
void Count::Write(Data& data) const {
  data.Needs(!Counter.empty(), "!string.IsNullOrEmpty(counter)")
      .Put("counter", Counter)
      .PutTime()
      .Put("value", Value)
      .IfSet("attribute", Attribute)
      .IfSet("sampleByUser", SampleByUser)
      .IfSet("sampleRate", SampleRate)
      .IfSet("overrideAppId", OverrideAppId)
      .PutLevels(Levels);
}

// Values keep their positions: three texts of which the second is missing give string1, string2 as
// null, and string3. Lists longer than 8 are still written in full, but the event is then
// incomplete.
void CountDetail::Write(Data& data) const {
  data.Needs(StringValues.size() <= 8, "stringValues length should not exceed 8 if set")
      .Needs(NumberValues.size() <= 8, "numberValues length should not exceed 8 if set")
      .PutTime()
      .IfSet("sampleByUser", SampleByUser)
      .IfSet("sampleRate", SampleRate);
  for (size_t i = 0; i < StringValues.size(); ++i) data.Put("string" + std::to_string(i + 1), StringValues[i]);
  for (size_t i = 0; i < NumberValues.size(); ++i) data.Put("number" + std::to_string(i + 1), NumberValues[i]);
}

// The metric is written as its word, such as "mem_usage". A number without a word becomes an empty
// text and is logged.
void Perf::Write(Data& data) const {
  data.PutTime()
      .Put("metric", Metric)
      .IfSet("value", Value)
      .IfSet("sampleByUser", SampleByUser)
      .IfSet("sampleRate", SampleRate)
      .PutLevels(Levels);
}

void Language::Write(Data& data) const {
  data.Needs(!Code.empty(), "!string.IsNullOrEmpty(language)")
      .Put("language", Code)
      .PutTime()
      .IfSet("value1", Value1)
      .IfSet("value2", Value2)
      .IfSet("isChanged", IsChanged)
      .PutLevels(Levels);
}

void NumFriends::Write(Data& data) const {
  data.Put("metric", Metric).Put("numFriends", Friends).PutTime().IfSet("experimentName", ExperimentName);
}

// With two Qids and no player ids both conditions hold. With two Qids and an empty list of player
// ids the first holds, but the second fails, because 2 differs from 0.
void AppFriend::Write(Data& data) const {
  data.Needs(isAnyGiven(FriendQidList, FriendPlayerIds), "friendQidList and friendPlayerIds cannot both be null")
      .Needs(oneForEach(FriendQidList, FriendPlayerIds),
             "Length of friendQidList and friendPlayerIds arrays should be the same")
      .Put("action", Action)
      .PutTime()
      .IfSet("friendGameId", FriendGameId)
      .IfSet("friendPlayerIds", FriendPlayerIds)
      .IfSet("friendQidList", FriendQidList)
      .PutLevels(Levels);
}

// The members before the time are always present, as null if unset; those after it appear only
// with a value. The age limits are turned into texts, so 18 is written as "18", while the age
// itself stays a number. DayOf returns nothing for a birthdate of zero ticks, so that is left out.
void Demographic::Write(Data& data) const {
  // The length is counted in UTF-16 units, so a character outside the Basic Multilingual Plane
  // takes 2 of the 45. A missing education passes.
  data.Needs(!Education || base::utf16Length(*Education) <= 45, "education == null || education.Length <= 45")
      .Put("age", Age)
      .Put("firstName", FirstName)
      .Put("lastName", LastName)
      .Put("userName", UserName)
      .Put("gender", Gender)
      .Put("email", Email)
      .Put("locale", Locale)
      .Put("timezone", Timezone)
      .PutTime()
      .IfSet("ageMax", ToOptText(AgeMax))
      .IfSet("ageMin", ToOptText(AgeMin))
      .IfSet("city", City)
      .IfSet("state", State)
      .IfSet("country", Country)
      .IfSet("zip", Zip)
      .IfSet("ip", Ip)
      .IfSet("ipCountry", IpCountry)
      .IfSet("phone", Phone)
      .IfSet("pictureUrl", PictureUrl)
      .IfSet("emailStatus", EmailStatus)
      .IfSet("education", Education)
      .IfSet("birthdate", DayOf(Birthdate));
}

// The SSO status is sent as the text "true" or "false", not as a JSON boolean. ConnectedSnUid and
// ConnectedQid become texts too, but connectedSnid stays a number.
void Auth::Write(Data& data) const {
  data.PutTime()
      .IfSet("authFlow", AuthFlow)
      .IfSet("authTime", AuthTime)
      .IfSet("ssoStatus", SsoStatus ? OptText(*SsoStatus ? "true" : "false") : OptText())
      .IfSet("ip", Ip)
      .IfSet("connectedSnUid", ToOptText(ConnectedSnUid))
      .IfSet("connectedSnid", ConnectedSnid)
      .IfSet("connectedQid", ToOptText(ConnectedQid))
      .IfSet("sessionId", SessionId);
}

// Only overrideSnid goes through ToOptText, so it is a text while qid is a number.
void Associate::Write(Data& data) const {
  data.Needs(!Attribute.empty(), "!string.IsNullOrEmpty(attribute)")
      .Put("attribute", Attribute)
      .Put("value1", Value1)
      .PutTime()
      .PutLevels(Levels)
      .IfSet("value2", Value2)
      .IfSet("value3", Value3)
      .IfSet("value4", Value4)
      .IfSet("overrideSnid", ToOptText(OverrideSnid))
      .IfSet("qid", Qid);
}

void EncryptAssociate::Write(Data& data) const {
  static constexpr std::string_view allowed[] = {"value", "kingdom", "class", "family", "genus", "value4"};
  // {"value", "genus"} passes and {"value", "phylum"} does not, since phylum is the one level that
  // is not in the list.
  const bool areKnown = std::all_of(EncryptFields.begin(), EncryptFields.end(), [](const std::string& name) {
    return std::find(std::begin(allowed), std::end(allowed), name) != std::end(allowed);
  });
  // all_of is true for an empty list, so emptiness needs its own test.
  data.Needs(areKnown && !EncryptFields.empty(), "invalid encryptFields array")
      .Needs(!Key.empty(), "!string.IsNullOrEmpty(key)")
      .Needs(!Value.empty(), "!string.IsNullOrEmpty(value)")
      .Put("encryptFields", EncryptFields)
      .Put("key", Key)
      .Put("value", Value)
      .PutTime()
      .PutLevels(Levels)
      .IfSet("value3", Value3)
      .IfSet("value4", Value4)
      .IfSet("overrideSnid", ToOptText(OverrideSnid))
      .IfSet("qid", Qid);
}

// The keys are general ones: PriorSnid goes out as value2, a number, and PriorQid as value3, which
// ToString makes a text.
void SocialNetworkTransition::Write(Data& data) const {
  data.PutTime().Put("value2", PriorSnid).Put("value3", PriorQid.ToString());
}

// fromQid is a text and fromSnid a number. fromTs gets the same conversion to a timestamp as the
// event's own time.
void Visit::Write(Data& data) const {
  data.PutTime()
      .IfSet("channel", Channel)
      .IfSet("isActive", IsActive)
      .IfSet("fromQid", ToOptText(FromQid))
      .IfSet("fromSnid", FromSnid)
      .IfSet("fromTs", FromTs)
      .IfSet("externalSendId", ExternalSendId)
      .IfSet("fromPlayerId", FromPlayerId)
      .PutLevels(Levels);
}

void VisitSendKey::Write(Data& data) const {
  data.PutTime().IfSet("sendKey", SendKey).IfSet("isActive", IsActive).IfSet("overrideAppId", OverrideAppId);
}

void Session::Write(Data& data) const {
  data.Put("startTs", StartTs)
      .Put("endTs", EndTs)
      .PutTime()
      .IfSet("attribute1", Attribute1)
      .IfSet("activeTime", ActiveTime)
      .PutLevels(Levels);
}

void Install::Write(Data& data) const {
  data.Put("channel", Channel)
      .PutTime()
      .PutLevels(Levels)
      .IfSet("externalSendId", ExternalSendId)
      .IfSet("sendKey", SendKey)
      .IfSet("fromPlayerId", FromPlayerId);
}

// Shared by InstallSendKey and PreinstallSendkey, whose members are the same, so that only their
// kind tells the two apart. An empty key is still written, as "", but leaves the event incomplete.
static void writeInstallKey(Data& data, const std::string& sendKey, const OptInt& externalSendId) {
  data.Needs(!sendKey.empty(), "!string.IsNullOrEmpty(sendKey)")
      .Put("sendKey", sendKey)
      .PutTime()
      .IfSet("externalSendId", externalSendId);
}
void InstallSendKey::Write(Data& data) const { writeInstallKey(data, SendKey, ExternalSendId); }
void PreinstallSendkey::Write(Data& data) const { writeInstallKey(data, SendKey, ExternalSendId); }

void PreInstall::Write(Data& data) const { data.PutTime().IfSet("fromPlayerId", FromPlayerId).PutLevels(Levels); }

void Milestone::Write(Data& data) const {
  data.Needs(!Name.empty(), "!string.IsNullOrEmpty(milestone)").Put("milestone", Name).Put("value", Value).PutTime();
}

// The lists follow the same two rules as in AppFriend: at least one has entries, and if both are
// set, their lengths agree.
void Social::Write(Data& data) const {
  data.Needs(!Action.empty(), "NotNullOrEmpty(action)")
      .Needs(isAnyGiven(TargetQidList, TargetPlayerIds), "targetQidList and targetPlayerIds cannot both be null")
      .Needs(oneForEach(TargetQidList, TargetPlayerIds),
             "Length of targetQidList and targetPlayerIds arrays should be the same")
      .Put("action", Action)
      .PutTime()
      .IfSet("amount", Amount)
      .IfSet("actionObject", ActionObject)
      .IfSet("attribute1", Attribute1)
      .IfSet("sampleByUser", SampleByUser)
      .IfSet("sampleRate", SampleRate)
      .IfSet("targetClientId", TargetClientId)
      .IfSet("targetGameId", TargetGameId)
      .IfSet("targetSnid", TargetSnid)
      .IfSet("targetPlayerIds", TargetPlayerIds)
      .IfSet("targetQidList", TargetQidList)
      .PutLevels(Levels);
}

// Writes the part that purchase and use have in common, including the check of the name. Type and
// subtype go out as words, so the default subtype gives the text "null" in quotes, not a JSON
// null.
void Goods::Write(Data& data) const {
  data.Needs(!GoodsName.empty(), "!string.IsNullOrEmpty(goodsName)")
      .Put("goodsName", GoodsName)
      .Put("goodsType", GoodsType)
      .Put("goodsSubType", GoodsSubtype)
      .PutTime()
      .IfSet("amount1", Amount1)
      .IfSet("totalAmount", TotalAmount)
      .IfSet("currency1", Currency1)
      .IfSet("currency2", Currency2)
      .IfSet("currency3", Currency3)
      .IfSet("currency4", Currency4)
      .IfSet("currencyFlow", CurrencyFlow)
      .IfSet("sampleRate", SampleRate)
      .IfSet("value1", Value1)
      .IfSet("value2", Value2)
      .IfSet("value3", Value3)
      .IfSet("value4", Value4)
      .IfSet("paidAmount", PaidAmount)
      .IfSet("paidBalance", PaidBalance)
      .IfSet("freeAmount", FreeAmount)
      .IfSet("freeBalance", FreeBalance)
      .PutLevels(Levels);
}
// The common part comes first to keep its members in front. A failed check of the name stays
// recorded in data, so it counts for the purchase as well.
void GoodsPurchase::Write(Data& data) const {
  What.Write(data);
  data.IfSet("itemCode", ItemCode).IfSet("image_url", ImageUrl);
}
void GoodsUse::Write(Data& data) const {
  What.Write(data);
  data.IfSet("useType", UseType);
}

// Only the currency is checked; an amount of 0 is accepted and written.
void Economy::Write(Data& data) const {
  data.Needs(!Currency1.empty(), "!string.IsNullOrEmpty(currency1)")
      .Put("amount1", Amount1)
      .Put("currency1", Currency1)
      .PutTime()
      .IfSet("totalAmount", TotalAmount)
      .IfSet("currency2", Currency2)
      .IfSet("currency3", Currency3)
      .IfSet("currency4", Currency4)
      .IfSet("currencyFlow", CurrencyFlow)
      .IfSet("amount2", Amount2)
      .IfSet("amount3", Amount3)
      .IfSet("amount4", Amount4)
      .PutLevels(Levels);
}

// Kingdom and Phylum are single fields here instead of a Taxonomy, so the three lower levels
// cannot be sent.
void Payment::Write(Data& data) const {
  data.Needs(!Currency1.empty(), "!string.IsNullOrEmpty(currency1)")
      .Put("amount1", Amount1)
      .Put("currency1", Currency1)
      .Put("provider", Provider)
      .PutTime()
      .IfSet("transId", TransId)
      .IfSet("status", Status)
      .IfSet("kingdom", Kingdom)
      .IfSet("phylum", Phylum)
      .IfSet("amount2", Amount2);
}

void UserAgent::Write(Data& data) const {
  data.Needs(!Agent.empty(), "!string.IsNullOrEmpty(userAgent)")
      .Put("userAgent", Agent)
      .PutTime()
      .IfSet("browser", Browser)
      .IfSet("version", Version)
      .IfSet("os", Os)
      .IfSet("locale", Locale);
}

// Both lists may be missing, since isAnyGiven is not asked. Only two lists with entries and
// different lengths fail.
void Message::Write(Data& data) const {
  data.Needs(oneForEachGiven(ToQidList, TargetPlayerIds),
             "Length of toQidList and targetPlayerIds arrays should be the same")
      .Put("channel", Channel)
      .PutTime()
      .IfSet("sendKey", SendKey);
  // putNumbered returns nothing, so the chain breaks here to keep these keys between sendKey and
  // overrideExternalSendId.
  putNumbered(data, "overrideKey", OverrideKeys);
  data.IfSet("overrideExternalSendId", OverrideExternalSendId)
      .IfSet("overrideToClientId", OverrideToClientId)
      .IfSet("overrideToGameId", OverrideToGameId)
      .IfSet("overrideToSnid", OverrideToSnid)
      .IfSet("status", Status)
      .IfSet("fromPlayerId", FromPlayerId)
      .IfSet("targetPlayerIds", TargetPlayerIds)
      .IfSet("toQidList", ToQidList)
      .PutOverrides(Overrides);
}

// ToPidList goes out as targetPlayerIds, the key that Message uses too. The ids in both lists are
// written as quoted texts, and a list that is set but empty as [].
void MessageSendKey::Write(Data& data) const {
  data.Needs(!SendKey.empty(), "NotNullOrEmpty(sendKey)")
      .Needs(oneForEachGiven(ToQidList, ToPidList), "Length of Pid and Qid arrays should be the same")
      .Put("sendKey", SendKey)
      .Put("status", Status)
      .PutTime()
      .IfSet("toQidList", ToQidList)
      .IfSet("targetPlayerIds", ToPidList);
}

void MessageClickSendKey::Write(Data& data) const {
  data.Needs(!SendKey.empty(), "!string.IsNullOrEmpty(sendKey)").Put("sendKey", SendKey).PutTime();
  putNumbered(data, "clickType", ClickTypes);
  data.IfSet("sendPrimarySn", SendPrimarySnid).IfSet("sendPrimaryQid", SendPrimaryQid);
}

// Nothing is required: with no field set, the time is the only member.
void MessageClick::Write(Data& data) const {
  data.PutTime().IfSet("sendKey", SendKey).IfSet("overrideChannel", OverrideChannel);
  putNumbered(data, "overrideKey", OverrideKeys);
  putNumbered(data, "clickType", ClickTypes);
  data.IfSet("overrideExternalSendId", OverrideExternalSendId)
      .IfSet("overrideFromSnid", OverrideFromSnid)
      .IfSet("overrideFromQid", OverrideFromQid)
      .IfSet("sendPrimarySn", SendPrimarySnid)
      .IfSet("sendPrimaryQid", SendPrimaryQid)
      .IfSet("targetPlayerId", TargetPlayerId)
      .IfSet("sendPlayerId", SendPlayerId)
      .PutOverrides(Overrides);
}

}  // namespace sdk::track
