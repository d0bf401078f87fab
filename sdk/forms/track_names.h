// The names of the tracking service as constants, for callers that build their requests themselves. For the members of
// each call see sdk/services/track/calls.cpp.
#pragma once

#include "sdk/services/track/calls.h"

namespace sdk::forms {

// Holds the texts and numbers that a caller needs to build tracking requests by hand: the member
// names, some limits and defaults, and the kinds of call with their server numbers. The names are
// plain compile-time constants. The kinds of call rest on one table, `track::kCallTypes`, in which
// the position of a type is its number; both the lookup by type and the predefined constants take
// their text from there. An entry moved in that table therefore changes what all of them yield.
struct TrackServiceConstants {
  // Use the constant and do not derive the text from its name, because the two can differ:
  // BirthDate is "birthdate", ImageUrl is "image_url" and GoodsSubtype is "goodsSubType". Some
  // constants share a text: OverrideSendKey and SendKeyOld are both "sendKeyOld", and Amount3 and
  // EconomyAmount3 are both "amount3", so one object cannot hold both as separate members. These
  // are C strings, so `==` between two of them compares addresses; compare them as
  // `std::string_view`.
  static constexpr const char *
      Key = "key",
     *Qid = "qid", *ClientDeviceTs = "clientDeviceTs", *SampleRate = "sampleRate", *SampleByUser = "sampleByUser",
     *ExternalSendId = "externalSendId", *Channel = "channel", *SendKey = "sendKey", *TargetGameId = "targetGameId",
     *TargetClientId = "targetClientId", *TargetSnid = "targetSnid", *TargetPlayerId = "targetPlayerId",
     *TargetPlayerIds = "targetPlayerIds", *Action = "action", *Metric = "metric", *Amount = "amount",
     *Amount1 = "amount1", *Amount2 = "amount2", *Amount3 = "amount3", *Amount4 = "amount4",
     *TotalAmount = "totalAmount", *Status = "status", *Locale = "locale", *Logs = "logs",
     *OverrideSnid = "overrideSnid", *PrimarySn = "primarySn", *PrimaryQid = "primaryQid", *AppId = "appId",
     *PlayerId = "playerId", *AppLoadId = "appLoadId", *Data = "data", *QtrackEvent = "qtrackEvent", *Index = "index",
     *Counter = "counter", *Kingdom = "kingdom", *Phylum = "phylum", *Class = "class", *Family = "family",
     *Genus = "genus", *OverrideKingdom = "overrideKingdom", *OverridePhylum = "overridePhylum",
     *OverrideClass = "overrideClass", *OverrideFamily = "overrideFamily", *OverrideGenus = "overrideGenus",
     *Language = "language", *IsChanged = "isChanged", *NumFriends = "numFriends", *FriendQidList = "friendQidList",
     *ExperimentName = "experimentName", *FriendGameId = "friendGameId", *FriendPlayerIds = "friendPlayerIds",
     *Age = "age", *UserName = "userName", *FirstName = "firstName", *LastName = "lastName", *Gender = "gender",
     *Email = "email", *EmailStatus = "emailStatus", *Phone = "phone", *BirthDate = "birthdate", *City = "city",
     *State = "state", *Country = "country", *IP = "ip", *IPCountry = "ipCountry", *Zip = "zip", *Timezone = "timezone",
     *PictureUrl = "pictureUrl", *AgeMax = "ageMax", *AgeMin = "ageMin", *Education = "education",
     *SessionId = "sessionId", *AuthFlow = "authFlow", *AuthTime = "authTime", *SsoStatus = "ssoStatus",
     *ConnectedSnUid = "connectedSnUid", *ConnectedSnid = "connectedSnid", *ConnectedQid = "connectedQid",
     *IsActive = "isActive", *FromQid = "fromQid", *FromSnid = "fromSnid", *FromTs = "fromTs",
     *FromPlayerId = "fromPlayerId", *StartTs = "startTs", *EndTs = "endTs", *ActiveTime = "activeTime",
     *Attribute1 = "attribute1", *Milestone = "milestone", *FromClientID = "fromClientId", *ToClientId = "toClientId",
     *ToGameId = "toGameId", *ToSnid = "toSnid", *ToQid = "toQid", *SendPrimarySn = "sendPrimarySn",
     *SendPrimaryQid = "sendPrimaryQid", *TargetPrimarySn = "targetPrimarySn", *TargetPrimaryQid = "targetPrimaryQid",
     *OverrideFromSnid = "overrideFromSnid", *OverrideFromQid = "overrideFromQid", *OverrideAppId = "overrideAppId",
     *OverrideSendKey = "sendKeyOld", *OverrideChannel = "overrideChannel", *SetNewSendTime = "setNewSendTime",
     *OverrideFromClientId = "overrideFromClientId", *OverrideToGameId = "overrideToGameId",
     *OverrideToClientId = "overrideToClientId", *OverrideToSnid = "overrideToSnid", *OverrideToQid = "overrideToQid",
     *OverrideExternalSendId = "overrideExternalSendId", *OverrideKey1 = "overrideKey1", *OverrideKey2 = "overrideKey2",
     *OverrideKey3 = "overrideKey3", *OverrideKey4 = "overrideKey4", *OverrideKey5 = "overrideKey5",
     *OverrideFromPlayerId = "overrideFromPlayerId", *OverrideTargetPlayerId = "overrideTargetPlayerId",
     *OverrideSendPlayerId = "overrideSendPlayerId", *ToQIDList = "toQidList", *FromPrimarySn = "fromPrimarySn",
     *FromPrimaryQid = "fromPrimaryQid", *SendPlayerId = "sendPlayerId", *ClickType1 = "clickType1",
     *ClickType2 = "clickType2", *ClickType3 = "clickType3", *ActionObject = "actionObject",
     *TargetQidList = "targetQidList", *PaidAmount = "paidAmount", *PaidBalance = "paidBalance",
     *FreeAmount = "freeAmount", *FreeBalance = "freeBalance", *ItemCode = "itemCode", *ImageUrl = "image_url",
     *CurrencyFlow = "currencyFlow", *UseType = "useType", *GoodsName = "goodsName", *GoodsType = "goodsType",
     *GoodsSubtype = "goodsSubType", *Currency1 = "currency1", *Currency2 = "currency2", *Currency3 = "currency3",
     *Currency4 = "currency4", *EconomyAmount3 = "amount3", *EconomyAmount4 = "amount4", *Provider = "provider",
     *TransId = "transId", *UserAgent = "userAgent", *Browser = "browser", *Version = "version", *Os = "os",
     *ClientId = "clientId", *FriendActionAdd = "add", *FriendActionRemove = "remove", *Level = "level",
     *SendKeyOld = "sendKeyOld", *Attribute = "attribute", *Value = "value", *Value1 = "value1", *Value2 = "value2",
     *Value3 = "value3", *Value4 = "value4", *AnalyticsFlow = "analyticsFlow", *IsSandbox = "isSandbox",
     *EncryptFields = "encryptFields";
  // The index starts at 0 but the names at 1: `StringNames[0]` is "string1" and `NumberNames[7]`
  // is "number8".
  static constexpr std::array<std::string_view, 8> StringNames{"string1", "string2", "string3", "string4",
                                                               "string5", "string6", "string7", "string8"},
      NumberNames{"number1", "number2", "number3", "number4", "number5", "number6", "number7", "number8"};
  // Phylum is not in this list, nor are value1 to value3. The array only states the names; a
  // caller that builds its own request has to compare against it.
  static constexpr std::array<std::string_view, 6> EncryptAssociateAllowedEncryptFields{"value",  "kingdom", "class",
                                                                                        "family", "genus",   "value4"};
  // In seconds, so 60 is one minute; convert it before passing it to anything that counts in
  // milliseconds.
  static constexpr int32_t TrackHeartbeatDefaultIntervalSecs = 60;
};

// Pairs a type of call with a count, which is 0 until it is set. It owns its text, so it can be
// kept longer than the string it was filled from.
struct TrackCallsGeneratedEventArgs {
  std::string TrackType;
  int32_t Count = 0;
};

// A kind of call and its number on the server; 0 if the server does not know it.
struct TrackApi {
  // Only a view. The functions and constants here point it at the text of `track::kCallTypes`;
  // anyone who fills a TrackApi directly must keep the text alive as long as the object and its
  // copies.
  std::string_view TrackType;
  int16_t Id = 0;
  // Builds a new list on each call, in the order of the table and including its entry 0, so keep
  // the result if it is needed repeatedly.
  static std::vector<TrackApi> TrackApis() {
    std::vector<TrackApi> all;
    // Goes through the lookup and does not count positions, so these entries agree with what
    // `TrackApiByType` returns for the same text.
    for (const std::string_view type : track::kCallTypes) all.push_back(TrackApiByType(type));
    return all;
  }
  static TrackApi TrackApiByType(std::string_view type) {
    // The result is used as an index without a check, so it must be a valid position in the table
    // for every input, including an unknown or empty type.
    const size_t id = track::NumberOfCall(type);
    // Takes the text from the table and not from `type`, so the result stays valid after the
    // caller's string is gone. For an unknown type, number 0 selects the first entry, the same one
    // as the constant Unknown. The type at position 4 gives Id 4, like LogCount. Braces do not
    // allow the implicit narrowing from `size_t`, hence the cast.
    return {track::kCallTypes[id], static_cast<int16_t>(id)};
  }
  // Only declared here, because TrackApi is still incomplete inside its own body; the definitions
  // are in track_names.cpp. A new constant needs a line in both places, with the number of its
  // entry in the table. The struct has no `operator==`, so compare the Id to tell two kinds apart.
  static const TrackApi Unknown, LogAppFriend, LogAssociate, LogAuth, LogCount, LogCountDetail, LogDemographic,
      LogEconomy, LogEncryptAssociate, LogGoodsPurchase, LogGoodsUse, LogInstall, LogInstallSendKey, LogLanguage,
      LogLevel, LogMessage, LogMessageClick, LogMessageClickSendKey, LogMessageSendKey, LogMilestone, LogNumFriends,
      LogPayment, LogPerf, LogPreInstall, LogPreinstallSendkey, LogSession, LogSocial, LogSocialNetworkTransition,
      LogUninstall, LogUserAgent, LogVersionTracker, LogVisit, LogVisitSendKey;
};

}  // namespace sdk::forms
