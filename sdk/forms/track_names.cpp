/*
 * Defines the constants of TrackApi, each pairing a number with the text at that position in
 * `track::kCallTypes`. The table's order and these numbers must therefore stay in step.
 */
#include "sdk/forms/track_names.h"

namespace sdk::forms {

// The server's numbers.
#define API(Name, number) \
  const TrackApi TrackApi::Name { track::kCallTypes[number], number }
// The text is looked up and not written here, so a wrong number would also select the wrong type.
API(Unknown, 0);
API(LogAppFriend, 1);
API(LogAssociate, 2);
API(LogAuth, 3);
API(LogCount, 4);
API(LogCountDetail, 5);
API(LogDemographic, 6);
API(LogEconomy, 7);
API(LogEncryptAssociate, 8);
API(LogGoodsPurchase, 9);
API(LogGoodsUse, 10);
API(LogInstall, 11);
API(LogInstallSendKey, 12);
API(LogLanguage, 13);
API(LogLevel, 14);
API(LogMessage, 15);
API(LogMessageClick, 16);
API(LogMessageClickSendKey, 17);
API(LogMessageSendKey, 18);
API(LogMilestone, 19);
API(LogNumFriends, 20);
API(LogPayment, 21);
API(LogPerf, 22);
API(LogPreInstall, 23);
API(LogPreinstallSendkey, 24);
API(LogSession, 25);
API(LogSocial, 26);
API(LogSocialNetworkTransition, 27);
API(LogUninstall, 28);
API(LogUserAgent, 29);
API(LogVersionTracker, 30);
API(LogVisit, 31);
API(LogVisitSendKey, 32);
#undef API

}  // namespace sdk::forms
