// Chat: conversations with subscribers and messages, invitations, and ignored players.
#pragma once

#include <concepts>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "base/data/names.h"
#include "base/data/ordered.h"
#include "base/data/value.h"
#include "base/tasks/task.h"
#include "base/text/date.h"
#include "sdk/core/result.h"
#include "sdk/net/player_ids.h"

namespace sdk {

// ---- attributes of a conversation; the values of each can be combined -----------------------------------------------

enum class FilterAttribute : int32_t {
  // Each value is one bit, so a combination keeps its parts: Subscribers | Messages is 1 | 32 =
  // 33.
  Subscribers = 1,
  Likes = 2,
  Readers = 4,
  BlockedUsers = 8,
  HiddenUsers = 16,
  Messages = 32,
  Unread = 64,
  Meta = 128,
  Creator = 256,
  Translations = 512
};
// Numbered independently of FilterAttribute: Messages is 8 here and 32 there, where 8 means
// BlockedUsers. Casting a mask from one type to the other would therefore ask for different
// things.
enum class JoinFilterAttribute : int32_t {
  Subscribers = 1,
  Likes = 2,
  Readers = 4,
  Messages = 8,
  Unread = 16,
  Meta = 32,
  Creator = 64
};
// A third numbering, used for lists of subscribed conversations. Unread is 4 here, 16 when joining
// and 64 in FilterAttribute.
enum class SubscribersFilterAttribute : int32_t { Subscribers = 1, LastMessage = 2, Unread = 4, Meta = 8 };
// Combined into one mask for each player in CreateParameters::Permissions; Read | Write is 3.
enum class Permission : int32_t { Read = 1, Write = 2, Delete = 4, Grant = 8, Revoke = 16 };
// One report can name several categories: Threatening | Spam is 16 + 32 = 48. No category has the
// value 0.
enum class ReportCategoryCode : int32_t {
  Other = 1,
  Nudity = 2,
  Violence = 4,
  Impersonation = 8,
  Threatening = 16,
  Spam = 32,
  SexuallyExplicit = 64,
  PhotoDNAReject = 128
};
// Admits just the enums whose values are single bits. AccessType, Audience and MessageVisibility
// are counted upwards, so combining them would make no sense: MessageBlocked | UserHidden would be
// 1 | 2 = 3, which is UserBlocked.
template <class E>
concept ConversationMask = std::same_as<E, FilterAttribute> || std::same_as<E, JoinFilterAttribute> ||
    std::same_as<E, SubscribersFilterAttribute> || std::same_as<E, Permission> || std::same_as<E, ReportCategoryCode>;
// Both operands must have the same type, so mixing FilterAttribute with JoinFilterAttribute does
// not compile. The result often has no enumerator of its own, which is valid because the
// underlying type is fixed.
template <ConversationMask E>
constexpr E operator|(E a, E b) {
  return static_cast<E>(static_cast<int32_t>(a) | static_cast<int32_t>(b));
}

// Exactly one of these applies at a time. Zero already means MessageHidden, so "no restriction
// known" needs the optional in Message::Visibility.
enum class MessageVisibility : int32_t { MessageHidden, MessageBlocked, UserHidden, UserBlocked, UserIgnored };
// Public is zero and also the default when creating or joining.
enum class AccessType : int32_t { Public, Private, Moderated };
enum class Audience : int32_t { Unspecified, OneToOne, OneToMany };

// ---- errors ---------------------------------------------------------------------------------------------------------

enum class CreateConversationError : int32_t {
  // The codes are negative, and only -1 and -2 mean the same in all the error enums of this
  // section. PreconditionFailure, for one, is -4 here and -5 in ConversationReadError, so compare
  // enumerators and not raw numbers.
  Unknown = -1,
  InternalError = -2,
  ConversationAlreadyExists = -3,
  PreconditionFailure = -4
};
// Also the error of operations that change something but return a conversation or just success,
// such as Subscribe, HideUsers and MarkRead.
enum class ConversationReadError : int32_t {
  Unknown = -1,
  InternalError = -2,
  ReadAccessDenied = -3,
  ConversationDoesNotExist = -4,
  PreconditionFailure = -5
};
// Same numbers as ConversationReadError, but a separate type, so the two cannot be mixed up in a
// Result.
enum class ConversationRemoveError : int32_t {
  Unknown = -1,
  InternalError = -2,
  AccessDenied = -3,
  ConversationDoesNotExist = -4,
  PreconditionFailure = -5
};
// Here -4 is UserIgnored, while in ConversationReadError it means that the conversation does not
// exist.
enum class JoinConversationError : int32_t {
  Unknown = -1,
  InternalError = -2,
  ReadAccessDenied = -3,
  UserIgnored = -4,
  PreconditionFailure = -5
};
// Tells a missing conversation from a missing message and denied reading from denied writing,
// which moves PreconditionFailure to -7.
enum class ConversationMessageError : int32_t {
  Unknown = -1,
  InternalError = -2,
  ReadAccessDenied = -3,
  ConversationDoesNotExist = -4,
  MessageDoesNotExist = -5,
  WriteAccessDenied = -6,
  PreconditionFailure = -7
};
enum class SubscribedConversationsError : int32_t { Unknown = -1, InternalError = -2, PreconditionFailure = -3 };
enum class InviteError : int32_t {
  Unknown = -1,
  InternalError = -2,
  InviteAccessDenied = -3,
  ConversationDoesNotExist = -4,
  PreconditionFailure = -5
};
enum class CancelInviteError : int32_t { Unknown = -1, InternalError = -2, PreconditionFailure = -3 };
// Shared by accepting and declining; NoInvite exists only here.
enum class RespondToInviteError : int32_t { Unknown = -1, InternalError = -2, NoInvite = -3, PreconditionFailure = -4 };
enum class PendingInvitesError : int32_t { Unknown = -1, InternalError = -2, PreconditionFailure = -3 };
enum class SupportedLanguagesError : int32_t { Unknown = -1, InternalError = -2, PreconditionFailure = -3 };
// Shared by the getter and the setter of the language, so code handling either one meets BadInput
// in the type.
enum class UserLanguageError : int32_t { Unknown = -1, InternalError = -2, BadInput = -3, PreconditionFailure = -4 };
enum class TranslationStatusError : int32_t { Unknown = -1, InternalError = -2, PreconditionFailure = -3 };

// ---- records --------------------------------------------------------------------------------------------------------

namespace conversation {

// Any map; passed on unchanged and shared by all copies.
using Metadata = base::Value;

// Used both in the results of the service and in the events of the notifier. The notifier leaves
// Visibility unset and uses a negative MessageId if the command has none.
struct Message {
  int64_t MessageId = 0;
  sdk::Pid Pid;
  base::Date CreationTime;
  base::OptText Text;
  Metadata Meta;
  std::optional<MessageVisibility> Visibility;
  base::OptText Language;
  base::OrderedMap<std::string, std::string> Translations;
  friend bool operator==(const Message& a, const Message& b);  // compares the content, not the presentation
};

// A range of message ids; unlimited on a side that is not set.
struct Range {
  std::optional<int64_t> Begin, End;
  int32_t Limit = 0;  // 0: all
};

// LastMessage is a plain member, not an optional. If nothing fills it in, it shows as id 0 with no
// text.
struct SubscribedConversation {
  std::string ConversationId;
  base::Date CreationTime, ModifiedTime;
  int32_t UnreadMessageCount = -1;  // -1: unknown
  Message LastMessage;
  std::vector<Pid> Subscribers;
  Metadata Meta;
};

// The notifier fills in these two fields with the same code for both kinds of invitation, so they
// need the same names in each derived type.
struct InvitationCommon {
  std::string ConversationId;
  base::Date Timestamp;
};
struct IncomingInvitation : InvitationCommon {
  Pid Sender;
};
// In events, the receiver is the player who accepted or declined.
struct OutgoingInvitation : InvitationCommon {
  Pid Receiver;
};

using Pids = base::OrderedSet<Pid>;
// One call can invite several players, and the outcome is sorted into these sets. A successful
// Result can therefore still list players whose invitation failed or was blocked, so look at the
// sets and not only at the success.
struct InviteData {
  Pids InviteSentPids, InviteFailedPids, InviteBlockedPids, ConversationBlockedPids, AlreadyInvitedPids,
      AlreadySubscribedPids;
  std::string ConversationId;
  base::Date Timestamp;
};
// As with InviteData, success of the call does not mean that each invitation was cancelled; the
// sets tell.
struct CancelInviteData {
  Pids CancelledInvitePids, CancelledInviteFailedPids, InviteUnavailablePids;
  std::string ConversationId;
  base::Date Timestamp;
};
struct EditConversationData {
  std::string ConversationId;
  // The type is qualified because the member has the same name, which hides the enum inside the
  // struct. Pid, Snid and AccessType members elsewhere follow the same pattern.
  sdk::Audience Audience = sdk::Audience::Unspecified;
  base::Date CreationTime, ModifiedTime;
};
struct ConversationRemoveUsersData {
  std::string ConversationId;
  // Compare with the pids that were passed in to learn who was actually removed.
  std::vector<Pid> RemovedPids;
};

}  // namespace conversation

// Handed out as ConversationPtr, a shared pointer to const, so holders can share one object
// without copying it and none of them can change it through that pointer.
struct Conversation {
  std::string ConversationId;
  sdk::Snid Snid{};
  base::OptText AppId;
  base::OrderedMap<Pid, base::Date> Subscribers;  // with the time of subscription
  Pid Creator;
  base::Date CreationTime, ModifiedTime;
  std::vector<conversation::Message> Messages;
  int64_t UnreadMessages = 0;                     // for the player
  int64_t MaxUnreadMessagesOtherSubscribers = 0;  // without other subscribers, the last message's id
  conversation::Metadata Meta;
  friend bool operator==(const Conversation& a, const Conversation& b);
};
using ConversationPtr = std::shared_ptr<const Conversation>;

// ---- parameters of the operations -----------------------------------------------------------------------------------

// `AppAuthTarget`: the player for whom the server calls. Empty if a player calls.
namespace conversation {

using Target = std::optional<Pid>;
// 30 days of 86,400 seconds make 2,592,000. Creating and joining share it as the default lifetime.
constexpr base::TimeSpan kThirtyDays{2'592'000 * base::TimeSpan::kSecond};

// The defaults describe a public conversation that lives for thirty days, with no subscribers and
// no extra permissions. The id has no useful default, so the caller sets it.
struct CreateParameters {
  std::string ConversationId;
  Metadata MetaData;
  sdk::AccessType AccessType = sdk::AccessType::Public;
  base::TimeSpan TimeToLive = kThirtyDays;
  std::vector<Pid> Subscribers;
  // One mask per player, for example {pid, Permission::Read | Permission::Write}.
  base::OrderedMap<Pid, Permission> Permissions;
  sdk::Audience Audience = sdk::Audience::Unspecified;
  Target AppAuthTarget;
};
struct GetParameters {
  std::string ConversationId;
  // The braces give 0, a mask with no attribute in it, so the caller has to name the wanted parts.
  FilterAttribute FilterAttributes{};
  std::vector<Pid> FilterPids;
  std::optional<Range> FilterRange;
  Target AppAuthTarget;
};
// Repeats the settings of CreateParameters for metadata, access, lifetime and subscribers, with
// the same defaults, and adds filters as in GetParameters.
struct JoinParameters {
  std::string ConversationId;
  Metadata MetaData;
  sdk::AccessType AccessType = sdk::AccessType::Public;
  base::TimeSpan TimeToLive = kThirtyDays;
  std::vector<Pid> Subscribers;
  // Takes the join numbering; a FilterAttribute is rejected by the compiler.
  JoinFilterAttribute JoinAttributes{};
  std::vector<Pid> FilterPids;
  std::optional<Range> FilterRange;
  std::string RetentionPolicy;
  Target AppAuthTarget;
};
struct MessageParameters {
  std::string ConversationId;
  // Unset and empty are different: a message can be described by its metadata alone, without any
  // text.
  base::OptText Text;
  std::string ProfanityFilterLanguage;
  Metadata MetaData;
  bool IgnorePermissionChecks = false;
  Target AppAuthTarget;
};
struct EditMetaParameters {
  std::string ConversationId;
  Metadata MetaData;
  Target AppAuthTarget;
};
struct ReportMessageParameters {
  std::string ConversationId;
  int64_t MessageId = 0;
  // Starts at 0, which matches no category, since Other is already 1.
  ReportCategoryCode CategoryCodes{};
  std::string Reason;
  Target AppAuthTarget;
};
// The categories and the reason apply to all the listed players together. To give different
// reasons, send separate reports.
struct ReportUsersParameters {
  std::string ConversationId;
  std::vector<Pid> OffensivePids;
  ReportCategoryCode CategoryCodes{};
  std::string Reason;
  Target AppAuthTarget;
};
struct GetSubscribedConversationsParameters {
  SubscribersFilterAttribute FilterAttributes{};
  // The defaults ask for page 0 with ten conversations, so a longer list takes several calls with
  // a rising page number.
  int32_t PageNumber = 0, PageSize = 10;
  Target AppAuthTarget;
};

}  // namespace conversation

// ---- the service ----------------------------------------------------------------------------------------------------

using Conversations = base::OrderedMap<std::string, ConversationPtr>;  // by id; null if it does not exist
using ConversationsResult = Result<Conversations, ConversationReadError>;
using ConversationResult = Result<ConversationPtr, ConversationReadError>;

// The operations that the player's actions need.
class IConversationService {
 public:
  // Virtual, so that a service can be deleted through a pointer to this interface.
  virtual ~IConversationService() = default;
  virtual base::Task<ConversationsResult> Get(std::vector<std::string> conversationIds, FilterAttribute filters,
                                              std::optional<Pid> appAuthTarget) = 0;
};

// The full set of operations, for player and server alike. Each returns a task whose Result holds
// either the value or an error enum specific to the kind of operation. The defaults for the target
// stand here, so they apply to calls made through this type.
class ConversationServiceBase : public IConversationService {
 public:
  using Target = conversation::Target;
  using MessageResult = Result<std::optional<conversation::Message>, ConversationMessageError>;
  // Pairs a value with its error enum. Done, by contrast, has no value: its Result tells only
  // success or a ConversationReadError.
  template <class T, class E>
  using ResultTask = base::Task<Result<T, E>>;
  using ConversationTask = base::Task<ConversationResult>;
  using Done = base::Task<Result<ConversationReadError>>;

  virtual ResultTask<ConversationPtr, CreateConversationError> Create(conversation::CreateParameters parameters) = 0;
  virtual ConversationTask Get(conversation::GetParameters parameters) = 0;
  // The target's default allows calls with four arguments. These cannot clash with the overload
  // below, which takes exactly three.
  virtual base::Task<ConversationsResult> Get(std::vector<std::string> conversationIds, FilterAttribute filters,
                                              std::vector<Pid> filterPids, std::optional<conversation::Range> range,
                                              Target appAuthTarget = {}) = 0;
  // Final, so an implementation supplies only the five-argument version and both always agree.
  // Get(ids, filters, pid) becomes Get(ids, filters, {}, nullopt, pid).
  base::Task<ConversationsResult> Get(std::vector<std::string> conversationIds, FilterAttribute filters,
                                      std::optional<Pid> appAuthTarget) final {
    return Get(std::move(conversationIds), filters, {}, std::nullopt, appAuthTarget);
  }
  virtual ResultTask<ConversationPtr, JoinConversationError> Join(conversation::JoinParameters parameters) = 0;
  virtual ConversationTask Subscribe(std::string conversationId, Target appAuthTarget = {}) = 0;
  virtual ConversationTask Unsubscribe(std::string conversationId, Target appAuthTarget = {}) = 0;
  // An empty target would mean that a player calls, so the required Pid makes this a server's call
  // for a named player.
  virtual base::Task<Result<ConversationRemoveError>> RemoveConversation(std::string conversationId,
                                                                         Pid appAuthTarget) = 0;
  virtual ConversationTask HideUsers(std::string conversationId, std::vector<Pid> offensivePids,
                                     Target appAuthTarget = {}) = 0;
  virtual ConversationTask ShowUsers(std::string conversationId, std::vector<Pid> offensivePids,
                                     Target appAuthTarget = {}) = 0;
  // Needs a named player, unlike HideUsers and ShowUsers, where the target may be empty.
  virtual ConversationTask BlockUsers(std::string conversationId, std::vector<Pid> offensivePids,
                                      Pid appAuthTarget) = 0;
  virtual ConversationTask UnblockUsers(std::string conversationId, std::vector<Pid> offensivePids,
                                        Pid appAuthTarget) = 0;
  // Takes no conversation id, so the effect is not tied to one conversation, and there is none to
  // return.
  virtual Done IgnoreUsers(std::vector<Pid> offensivePids, Target appAuthTarget = {}) = 0;
  // Returns the removed players instead of the conversation, unlike the other operations on a
  // conversation's users.
  virtual ResultTask<conversation::ConversationRemoveUsersData, ConversationReadError> RemoveUsers(
      std::string conversationId, std::vector<Pid> offensivePids, Target appAuthTarget = {}) = 0;
  virtual Done AcknowledgeUsers(std::vector<Pid> offensivePids, Target appAuthTarget = {}) = 0;
  virtual ConversationTask ReportUsers(conversation::ReportUsersParameters parameters) = 0;
  // Because of this method's name, the record has to be written as conversation::Message inside
  // the class.
  virtual base::Task<MessageResult> Message(conversation::MessageParameters parameters) = 0;
  virtual base::Task<MessageResult> RemoveMessage(std::string conversationId, int64_t messageId, Pid appAuthTarget) = 0;
  // Only metadata can be passed, so the text of a message cannot be changed with this.
  virtual base::Task<MessageResult> EditMessage(std::string conversationId, int64_t messageId,
                                                conversation::Metadata metadata, Target appAuthTarget = {}) = 0;
  virtual Done MarkRead(std::string conversationId, int64_t messageId, FilterAttribute filters,
                        Target appAuthTarget = {}) = 0;
  virtual base::Task<MessageResult> ReportMessage(conversation::ReportMessageParameters parameters) = 0;
  // Returns one page, keyed by conversation id. The records are held by value, not through shared
  // pointers as in Get.
  virtual ResultTask<base::OrderedMap<std::string, conversation::SubscribedConversation>, SubscribedConversationsError>
  GetSubscribedConversations(conversation::GetSubscribedConversationsParameters parameters) = 0;
  virtual ResultTask<conversation::EditConversationData, ConversationReadError> EditMeta(
      conversation::EditMetaParameters parameters) = 0;
  // Success covers the call as a whole; the outcome for each player is in InviteData.
  virtual ResultTask<conversation::InviteData, InviteError> Invite(std::string conversationId, std::vector<Pid> players,
                                                                   Target appAuthTarget = {}) = 0;
  virtual ResultTask<conversation::CancelInviteData, CancelInviteError> CancelInvite(std::string conversationId,
                                                                                     std::vector<Pid> players,
                                                                                     Target appAuthTarget = {}) = 0;
  virtual base::Task<Result<RespondToInviteError>> AcceptInvite(std::string conversationId,
                                                                Target appAuthTarget = {}) = 0;
  virtual base::Task<Result<RespondToInviteError>> DeclineInvite(std::string conversationId,
                                                                 Target appAuthTarget = {}) = 0;
  // Delivers the same record as the notifier's InvitationReceived event, so code can treat waiting
  // and newly arriving invitations alike.
  virtual ResultTask<std::vector<conversation::IncomingInvitation>, PendingInvitesError> GetIncomingPendingInvites(
      Target appAuthTarget = {}) = 0;
  // Names the receiver in each record; the sender is the player the call is made for.
  virtual ResultTask<std::vector<conversation::OutgoingInvitation>, PendingInvitesError> GetOutgoingPendingInvites(
      Target appAuthTarget = {}) = 0;
  virtual ResultTask<std::vector<Pid>, ConversationReadError> GetIgnoredUsers(Target appAuthTarget = {}) = 0;
  virtual ResultTask<base::OrderedSet<std::string>, SupportedLanguagesError> GetSupportedLanguages(
      Target appAuthTarget = {}) = 0;
  virtual ResultTask<base::OptText, UserLanguageError> GetUserLanguage(Target appAuthTarget = {}) = 0;
  virtual ResultTask<base::OptText, UserLanguageError> SetUserLanguage(base::OptText language,
                                                                       Target appAuthTarget = {}) = 0;
  // Two separate answers: the Result tells whether the call worked, and the bool is the value. A
  // successful false is not a failure.
  virtual ResultTask<bool, TranslationStatusError> SetUserTranslationStatus(bool realtime,
                                                                            Target appAuthTarget = {}) = 0;
  virtual ResultTask<bool, TranslationStatusError> GetUserTranslationStatus(Target appAuthTarget = {}) = 0;
};

}  // namespace sdk

// Pairs each enumerator with its text. The specialisation stands outside namespace sdk because it
// belongs to base, and it must be visible before the first use of Names for this type. A new
// enumerator needs an entry here too.
template <>
struct base::Names<sdk::FilterAttribute> {
  using enum sdk::FilterAttribute;
  // Holds single bits only. A mask of 33 has no entry; its parts, Subscribers and Messages, do.
  static constexpr EnumName list[] = {{"Subscribers", Subscribers}, {"Likes", Likes},
                                      {"Readers", Readers},         {"BlockedUsers", BlockedUsers},
                                      {"HiddenUsers", HiddenUsers}, {"Messages", Messages},
                                      {"Unread", Unread},           {"Meta", Meta},
                                      {"Creator", Creator},         {"Translations", Translations}};
};
// Needs its own table although the texts match those above, because the values differ: "Messages"
// stands for 8 here.
template <>
struct base::Names<sdk::JoinFilterAttribute> {
  using enum sdk::JoinFilterAttribute;
  static constexpr EnumName list[] = {{"Subscribers", Subscribers}, {"Likes", Likes},   {"Readers", Readers},
                                      {"Messages", Messages},       {"Unread", Unread}, {"Meta", Meta},
                                      {"Creator", Creator}};
};
template <>
struct base::Names<sdk::SubscribersFilterAttribute> {
  using enum sdk::SubscribersFilterAttribute;
  // "LastMessage" occurs only in this table; the other two filter enums have "Messages" instead.
  static constexpr EnumName list[] = {
      {"Subscribers", Subscribers}, {"LastMessage", LastMessage}, {"Unread", Unread}, {"Meta", Meta}};
};
template <>
struct base::Names<sdk::Permission> {
  using enum sdk::Permission;
  static constexpr EnumName list[] = {
      {"Read", Read}, {"Write", Write}, {"Delete", Delete}, {"Grant", Grant}, {"Revoke", Revoke}};
};
// These values are alternatives and not bits, so one value matches at most one entry.
template <>
struct base::Names<sdk::AccessType> {
  using enum sdk::AccessType;
  static constexpr EnumName list[] = {{"Public", Public}, {"Private", Private}, {"Moderated", Moderated}};
};
template <>
struct base::Names<sdk::MessageVisibility> {
  using enum sdk::MessageVisibility;
  // The first entry has the value 0, so zero is a real name here and not an empty mask.
  static constexpr EnumName list[] = {{"MessageHidden", MessageHidden},
                                      {"MessageBlocked", MessageBlocked},
                                      {"UserHidden", UserHidden},
                                      {"UserBlocked", UserBlocked},
                                      {"UserIgnored", UserIgnored}};
};
