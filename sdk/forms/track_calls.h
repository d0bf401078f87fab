// Each call of the tracking service under three names: `LogCount` sends it, `CreateCountTrack` creates it for later,
// and `WriteCount` writes its members.
#pragma once

#include "base/tasks/task.h"
#include "sdk/core/result.h"
#include "sdk/services/track/direct.h"

namespace sdk::forms {

// The name of the call, and its spelling in the writer.
#define SDK_TRACK_CALLS(ROW)                            \
  ROW(Count, Count)                                     \
  ROW(CountDetail, CountDetail)                         \
  ROW(Perf, Perf)                                       \
  ROW(Language, Language)                               \
  ROW(NumFriends, NumFriends)                           \
  ROW(AppFriend, AppFriend)                             \
  ROW(Demographic, Demographic)                         \
  ROW(Auth, Auth)                                       \
  ROW(Visit, Visit)                                     \
  ROW(VisitSendKey, VisitSendKey)                       \
  ROW(Session, Session)                                 \
  ROW(Install, Install)                                 \
  ROW(InstallSendKey, InstallSendKey)                   \
  ROW(PreInstall, Preinstall)                           \
  ROW(PreinstallSendkey, PreinstallSendKey)             \
  ROW(Uninstall, Uninstall)                             \
  ROW(Associate, Associate)                             \
  ROW(EncryptAssociate, EncryptAssociate)               \
  ROW(SocialNetworkTransition, SocialNetworkTransition) \
  ROW(Milestone, Milestone)                             \
  ROW(Level, Level)                                     \
  ROW(MessageSendKey, MessageSendKey)                   \
  ROW(Message, Message)                                 \
  ROW(MessageClickSendKey, MessageClickSendKey)         \
  ROW(MessageClick, MessageClick)                       \
  ROW(Social, Social)                                   \
  ROW(GoodsPurchase, GoodsPurchase)                     \
  ROW(GoodsUse, GoodsUse)                               \
  ROW(Economy, Economy)                                 \
  ROW(Payment, Payment)                                 \
  ROW(UserAgent, UserAgent)

// `LogCount({.Counter = "tap"})` is `Log(Count{…})`.
template <class Service>
class NamedTrackCalls {
 public:
// The row for Count becomes `LogCount(track::Count what, at)`. The cast requires `Service` to
// derive from `NamedTrackCalls<Service>` and to have a `Log` that accepts each listed call type
// with an optional date.
#define TRACK_CALL(Call, Writer)                                                  \
  Task<Result<>> Log##Call(track::Call what, std::optional<base::Date> at = {}) { \
    return static_cast<Service*>(this)->Log(std::move(what), at);                 \
  }
  // Each row needs a type of the same name in `track`. A new row also adds a Create function and a
  // Write function below, because all three expansions read the same list.
  SDK_TRACK_CALLS(TRACK_CALL)
#undef TRACK_CALL
};

// Null for an incomplete call. Send them with `LogMulti`.
struct JsonTrackCallFactory {
// The row for PreInstall becomes `CreatePreInstallTrack`. The call is taken by const reference and
// stays with the caller, whereas the Log functions take it by value and move it on.
#define TRACK_CALL(Call, Writer)                                                                           \
  static track::EventPtr Create##Call##Track(const track::Call& what, std::optional<base::Date> at = {}) { \
    return track::MakeEvent(what, at);                                                                     \
  }
  // The macro name is free again here because the class above undefines it after its own
  // expansion.
  SDK_TRACK_CALLS(TRACK_CALL)
#undef TRACK_CALL
  // From members that are already written as JSON.
  static track::EventPtr FromString(std::string source, std::string type, bool isHeartbeat = false,
                                    std::string batchUuid = {}, int32_t batchIndex = -1) {
    // Must be worked out before `type` is moved into the event below; afterwards the string could
    // no longer be relied on.
    const bool highPriority = track::isHighPriority(type);
    // Nothing here checks the members, so unlike the Create functions this one does not return
    // null for an incomplete call. Without batch arguments the event gets an empty uuid and index
    // -1. The initializers must keep the order in which Event declares its members.
    return std::make_shared<track::Event>(track::Event{.Name = std::move(type),
                                                       .Data = std::move(source),
                                                       .HighPriority = highPriority,
                                                       .IsHeartbeat = isHeartbeat,
                                                       .BatchUuid = std::move(batchUuid),
                                                       .BatchIndex = batchIndex});
  }
};
using TrackCallFactoryBase = JsonTrackCallFactory;

// Writes the members of a call into data that the caller owns, without making or sending an event.
// All of it is static, so no service object is needed.
struct TrackUtils {
  // Whether the call is complete.
#define TRACK_CALL(Call, Writer) \
  static bool Write##Writer(track::Data& data, const track::Call& what) { return write(data, what); }
  // Here the second column gives the name and the first the type: the row (PreInstall, Preinstall)
  // becomes `WritePreinstall`, which takes a `track::PreInstall`.
  SDK_TRACK_CALLS(TRACK_CALL)
#undef TRACK_CALL
  static bool WriteBuildSendKey(track::Data& data, const track::SendKeyOrder& what) { return write(data, what); }
  // Written by hand, like the one before it: a row in the list would also create a Log and a
  // Create function for this type.
  static bool WriteRebuildSendKey(track::Data& data, const track::SendKeyChange& what) { return write(data, what); }
  static int64_t GenerateAppLoadId(bool isServer = false) { return track::AppLoadIds::Generate(isServer); }
  static int64_t ComputeServerLoadId(int64_t id) { return track::AppLoadIds::ServerForm(id); }

 private:
  // Works for any type whose const `Write` accepts a `track::Data&`, which is why the listed calls
  // and the two send key types can share it.
  template <class T>
  static bool write(track::Data& data, const T& what) {
    what.Write(data);
    // Asked after writing, since the answer comes from `data` and not from `what`. On false, the
    // members already written stay in `data`; nothing is undone here.
    return data.IsComplete();
  }
};
#undef SDK_TRACK_CALLS

}  // namespace sdk::forms
