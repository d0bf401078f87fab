#include "sdk/services/track/calls.h"

namespace sdk::track {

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

size_t numberOfCall(std::string_view type) {
  const auto found = std::find(kCallTypes.begin(), kCallTypes.end(), type);
  return found == kCallTypes.end() ? 0 : found - kCallTypes.begin();
}

bool isHighPriority(std::string_view type) {
  static constexpr std::string_view list[] = {"installSendKey", "milestone", "demographic", "socialNetworkTransition",
                                              "install",        "level",     "payment",     "economy",
                                              "language",       "session",   "uninstall"};
  return std::find(std::begin(list), std::end(list), type) != std::end(list);
}

namespace {

template <size_t N>
void putNumbered(Data& data, const char* name, const std::array<OptText, N>& values) {
  for (size_t i = 0; i < N; ++i) data.ifSet(name + std::to_string(i + 1), values[i]);
}

template <class A, class B>
bool oneForEach(const A& a, const B& b) {
  return !a || !b || a->size() == b->size();
}
template <class A, class B>
bool isAnyGiven(const A& a, const B& b) {
  return (a && !a->empty()) || (b && !b->empty());
}
bool oneForEachGiven(const OptQids& a, const OptPids& b) {
  return !a || !b || a->empty() || b->empty() || a->size() == b->size();
}

}  // namespace

void Count::Write(Data& data) const {
  data.needs(!Counter.empty(), "!string.IsNullOrEmpty(counter)")
      .put("counter", Counter)
      .time()
      .put("value", Value)
      .ifSet("attribute", Attribute)
      .ifSet("sampleByUser", SampleByUser)
      .ifSet("sampleRate", SampleRate)
      .ifSet("overrideAppId", OverrideAppId)
      .levels(Levels);
}

void CountDetail::Write(Data& data) const {
  data.needs(StringValues.size() <= 8, "stringValues length should not exceed 8 if set")
      .needs(NumberValues.size() <= 8, "numberValues length should not exceed 8 if set")
      .time()
      .ifSet("sampleByUser", SampleByUser)
      .ifSet("sampleRate", SampleRate);
  for (size_t i = 0; i < StringValues.size(); ++i) data.put("string" + std::to_string(i + 1), StringValues[i]);
  for (size_t i = 0; i < NumberValues.size(); ++i) data.put("number" + std::to_string(i + 1), NumberValues[i]);
}

void Perf::Write(Data& data) const {
  data.time()
      .put("metric", Metric)
      .ifSet("value", Value)
      .ifSet("sampleByUser", SampleByUser)
      .ifSet("sampleRate", SampleRate)
      .levels(Levels);
}

void Language::Write(Data& data) const {
  data.needs(!Code.empty(), "!string.IsNullOrEmpty(language)")
      .put("language", Code)
      .time()
      .ifSet("value1", Value1)
      .ifSet("value2", Value2)
      .ifSet("isChanged", IsChanged)
      .levels(Levels);
}

void NumFriends::Write(Data& data) const {
  data.put("metric", Metric).put("numFriends", Friends).time().ifSet("experimentName", ExperimentName);
}

void AppFriend::Write(Data& data) const {
  data.needs(isAnyGiven(FriendQidList, FriendPlayerIds), "friendQidList and friendPlayerIds cannot both be null")
      .needs(oneForEach(FriendQidList, FriendPlayerIds),
             "Length of friendQidList and friendPlayerIds arrays should be the same")
      .put("action", Action)
      .time()
      .ifSet("friendGameId", FriendGameId)
      .ifSet("friendPlayerIds", FriendPlayerIds)
      .ifSet("friendQidList", FriendQidList)
      .levels(Levels);
}

void Demographic::Write(Data& data) const {
  data.needs(!Education || base::utf16Length(*Education) <= 45, "education == null || education.Length <= 45")
      .put("age", Age)
      .put("firstName", FirstName)
      .put("lastName", LastName)
      .put("userName", UserName)
      .put("gender", Gender)
      .put("email", Email)
      .put("locale", Locale)
      .put("timezone", Timezone)
      .time()
      .ifSet("ageMax", toOptText(AgeMax))
      .ifSet("ageMin", toOptText(AgeMin))
      .ifSet("city", City)
      .ifSet("state", State)
      .ifSet("country", Country)
      .ifSet("zip", Zip)
      .ifSet("ip", Ip)
      .ifSet("ipCountry", IpCountry)
      .ifSet("phone", Phone)
      .ifSet("pictureUrl", PictureUrl)
      .ifSet("emailStatus", EmailStatus)
      .ifSet("education", Education)
      .ifSet("birthdate", dayOf(Birthdate));
}

void Auth::Write(Data& data) const {
  data.time()
      .ifSet("authFlow", AuthFlow)
      .ifSet("authTime", AuthTime)
      .ifSet("ssoStatus", SsoStatus ? OptText(*SsoStatus ? "true" : "false") : OptText())
      .ifSet("ip", Ip)
      .ifSet("connectedSnUid", toOptText(ConnectedSnUid))
      .ifSet("connectedSnid", ConnectedSnid)
      .ifSet("connectedQid", toOptText(ConnectedQid))
      .ifSet("sessionId", SessionId);
}

void Associate::Write(Data& data) const {
  data.needs(!Attribute.empty(), "!string.IsNullOrEmpty(attribute)")
      .put("attribute", Attribute)
      .put("value1", Value1)
      .time()
      .levels(Levels)
      .ifSet("value2", Value2)
      .ifSet("value3", Value3)
      .ifSet("value4", Value4)
      .ifSet("overrideSnid", toOptText(OverrideSnid))
      .ifSet("qid", Qid);
}

void EncryptAssociate::Write(Data& data) const {
  static constexpr std::string_view allowed[] = {"value", "kingdom", "class", "family", "genus", "value4"};
  const bool areKnown = std::all_of(EncryptFields.begin(), EncryptFields.end(), [](const std::string& name) {
    return std::find(std::begin(allowed), std::end(allowed), name) != std::end(allowed);
  });
  data.needs(areKnown && !EncryptFields.empty(), "invalid encryptFields array")
      .needs(!Key.empty(), "!string.IsNullOrEmpty(key)")
      .needs(!Value.empty(), "!string.IsNullOrEmpty(value)")
      .put("encryptFields", EncryptFields)
      .put("key", Key)
      .put("value", Value)
      .time()
      .levels(Levels)
      .ifSet("value3", Value3)
      .ifSet("value4", Value4)
      .ifSet("overrideSnid", toOptText(OverrideSnid))
      .ifSet("qid", Qid);
}

void SocialNetworkTransition::Write(Data& data) const {
  data.time().put("value2", PriorSnid).put("value3", PriorQid.ToString());
}

void Visit::Write(Data& data) const {
  data.time()
      .ifSet("channel", Channel)
      .ifSet("isActive", IsActive)
      .ifSet("fromQid", toOptText(FromQid))
      .ifSet("fromSnid", FromSnid)
      .ifSet("fromTs", FromTs)
      .ifSet("externalSendId", ExternalSendId)
      .ifSet("fromPlayerId", FromPlayerId)
      .levels(Levels);
}

void VisitSendKey::Write(Data& data) const {
  data.time().ifSet("sendKey", SendKey).ifSet("isActive", IsActive).ifSet("overrideAppId", OverrideAppId);
}

void Session::Write(Data& data) const {
  data.put("startTs", StartTs)
      .put("endTs", EndTs)
      .time()
      .ifSet("attribute1", Attribute1)
      .ifSet("activeTime", ActiveTime)
      .levels(Levels);
}

void Install::Write(Data& data) const {
  data.put("channel", Channel)
      .time()
      .levels(Levels)
      .ifSet("externalSendId", ExternalSendId)
      .ifSet("sendKey", SendKey)
      .ifSet("fromPlayerId", FromPlayerId);
}

static void writeInstallKey(Data& data, const std::string& sendKey, const OptInt& externalSendId) {
  data.needs(!sendKey.empty(), "!string.IsNullOrEmpty(sendKey)")
      .put("sendKey", sendKey)
      .time()
      .ifSet("externalSendId", externalSendId);
}
void InstallSendKey::Write(Data& data) const { writeInstallKey(data, SendKey, ExternalSendId); }
void PreinstallSendkey::Write(Data& data) const { writeInstallKey(data, SendKey, ExternalSendId); }

void PreInstall::Write(Data& data) const { data.time().ifSet("fromPlayerId", FromPlayerId).levels(Levels); }

void Milestone::Write(Data& data) const {
  data.needs(!Name.empty(), "!string.IsNullOrEmpty(milestone)").put("milestone", Name).put("value", Value).time();
}

void Social::Write(Data& data) const {
  data.needs(!Action.empty(), "NotNullOrEmpty(action)")
      .needs(isAnyGiven(TargetQidList, TargetPlayerIds), "targetQidList and targetPlayerIds cannot both be null")
      .needs(oneForEach(TargetQidList, TargetPlayerIds),
             "Length of targetQidList and targetPlayerIds arrays should be the same")
      .put("action", Action)
      .time()
      .ifSet("amount", Amount)
      .ifSet("actionObject", ActionObject)
      .ifSet("attribute1", Attribute1)
      .ifSet("sampleByUser", SampleByUser)
      .ifSet("sampleRate", SampleRate)
      .ifSet("targetClientId", TargetClientId)
      .ifSet("targetGameId", TargetGameId)
      .ifSet("targetSnid", TargetSnid)
      .ifSet("targetPlayerIds", TargetPlayerIds)
      .ifSet("targetQidList", TargetQidList)
      .levels(Levels);
}

void Goods::Write(Data& data) const {
  data.needs(!GoodsName.empty(), "!string.IsNullOrEmpty(goodsName)")
      .put("goodsName", GoodsName)
      .put("goodsType", GoodsType)
      .put("goodsSubType", GoodsSubtype)
      .time()
      .ifSet("amount1", Amount1)
      .ifSet("totalAmount", TotalAmount)
      .ifSet("currency1", Currency1)
      .ifSet("currency2", Currency2)
      .ifSet("currency3", Currency3)
      .ifSet("currency4", Currency4)
      .ifSet("currencyFlow", CurrencyFlow)
      .ifSet("sampleRate", SampleRate)
      .ifSet("value1", Value1)
      .ifSet("value2", Value2)
      .ifSet("value3", Value3)
      .ifSet("value4", Value4)
      .ifSet("paidAmount", PaidAmount)
      .ifSet("paidBalance", PaidBalance)
      .ifSet("freeAmount", FreeAmount)
      .ifSet("freeBalance", FreeBalance)
      .levels(Levels);
}
void GoodsPurchase::Write(Data& data) const {
  What.Write(data);
  data.ifSet("itemCode", ItemCode).ifSet("image_url", ImageUrl);
}
void GoodsUse::Write(Data& data) const {
  What.Write(data);
  data.ifSet("useType", UseType);
}

void Economy::Write(Data& data) const {
  data.needs(!Currency1.empty(), "!string.IsNullOrEmpty(currency1)")
      .put("amount1", Amount1)
      .put("currency1", Currency1)
      .time()
      .ifSet("totalAmount", TotalAmount)
      .ifSet("currency2", Currency2)
      .ifSet("currency3", Currency3)
      .ifSet("currency4", Currency4)
      .ifSet("currencyFlow", CurrencyFlow)
      .ifSet("amount2", Amount2)
      .ifSet("amount3", Amount3)
      .ifSet("amount4", Amount4)
      .levels(Levels);
}

void Payment::Write(Data& data) const {
  data.needs(!Currency1.empty(), "!string.IsNullOrEmpty(currency1)")
      .put("amount1", Amount1)
      .put("currency1", Currency1)
      .put("provider", Provider)
      .time()
      .ifSet("transId", TransId)
      .ifSet("status", Status)
      .ifSet("kingdom", Kingdom)
      .ifSet("phylum", Phylum)
      .ifSet("amount2", Amount2);
}

void UserAgent::Write(Data& data) const {
  data.needs(!Agent.empty(), "!string.IsNullOrEmpty(userAgent)")
      .put("userAgent", Agent)
      .time()
      .ifSet("browser", Browser)
      .ifSet("version", Version)
      .ifSet("os", Os)
      .ifSet("locale", Locale);
}

void Message::Write(Data& data) const {
  data.needs(oneForEachGiven(ToQidList, TargetPlayerIds),
             "Length of toQidList and targetPlayerIds arrays should be the same")
      .put("channel", Channel)
      .time()
      .ifSet("sendKey", SendKey);
  putNumbered(data, "overrideKey", OverrideKeys);
  data.ifSet("overrideExternalSendId", OverrideExternalSendId)
      .ifSet("overrideToClientId", OverrideToClientId)
      .ifSet("overrideToGameId", OverrideToGameId)
      .ifSet("overrideToSnid", OverrideToSnid)
      .ifSet("status", Status)
      .ifSet("fromPlayerId", FromPlayerId)
      .ifSet("targetPlayerIds", TargetPlayerIds)
      .ifSet("toQidList", ToQidList)
      .overrides(Overrides);
}

void MessageSendKey::Write(Data& data) const {
  data.needs(!SendKey.empty(), "NotNullOrEmpty(sendKey)")
      .needs(oneForEachGiven(ToQidList, ToPidList), "Length of Pid and Qid arrays should be the same")
      .put("sendKey", SendKey)
      .put("status", Status)
      .time()
      .ifSet("toQidList", ToQidList)
      .ifSet("targetPlayerIds", ToPidList);
}

void MessageClickSendKey::Write(Data& data) const {
  data.needs(!SendKey.empty(), "!string.IsNullOrEmpty(sendKey)").put("sendKey", SendKey).time();
  putNumbered(data, "clickType", ClickTypes);
  data.ifSet("sendPrimarySn", SendPrimarySnid).ifSet("sendPrimaryQid", SendPrimaryQid);
}

void MessageClick::Write(Data& data) const {
  data.time().ifSet("sendKey", SendKey).ifSet("overrideChannel", OverrideChannel);
  putNumbered(data, "overrideKey", OverrideKeys);
  putNumbered(data, "clickType", ClickTypes);
  data.ifSet("overrideExternalSendId", OverrideExternalSendId)
      .ifSet("overrideFromSnid", OverrideFromSnid)
      .ifSet("overrideFromQid", OverrideFromQid)
      .ifSet("sendPrimarySn", SendPrimarySnid)
      .ifSet("sendPrimaryQid", SendPrimaryQid)
      .ifSet("targetPlayerId", TargetPlayerId)
      .ifSet("sendPlayerId", SendPlayerId)
      .overrides(Overrides);
}

}  // namespace sdk::track
