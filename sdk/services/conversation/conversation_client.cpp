#include "sdk/services/conversation/conversation_client.h"

#include "sdk/core/collections_util.h"
#include "sdk/services/conversation/responses.h"
#include "sdk/services/conversation/wire_names.h"
#include "sdk/tasks/remote_log/package_info.h"

// Maps the server's error names.
#define ERRORS(Type, ...)                                                  \
  template <>                                                              \
  struct sdk::ServiceErrors<sdk::Type> : sdk::UsualErrors<sdk::Type> {     \
    using E = sdk::Type;                                                   \
    static constexpr sdk::ServiceError<sdk::Type> table[] = {__VA_ARGS__}; \
  }
ERRORS(CreateConversationError, {"conversation.error.objectExists", E::ConversationAlreadyExists});
ERRORS(ConversationReadError, {"conversation.error.objectDoesNotExist", E::ConversationDoesNotExist},
       {"conversation.error.accessDenied", E::ReadAccessDenied});
ERRORS(ConversationRemoveError, {"conversation.error.objectDoesNotExist", E::ConversationDoesNotExist},
       {"conversation.error.accessDenied", E::AccessDenied});
ERRORS(JoinConversationError, {"conversation.error.accessDenied", E::ReadAccessDenied},
       {"conversation.error.userIgnored", E::UserIgnored});
ERRORS(ConversationMessageError,
       {"conversation.error.objectDoesNotExist|The Conversation", E::ConversationDoesNotExist},
       {"conversation.error.objectDoesNotExist|The Message", E::MessageDoesNotExist},
       {"conversation.error.accessDenied|Access Denied. The actor qid does not have the 'read' permission.",
        E::ReadAccessDenied},
       {"conversation.error.accessDenied|Access Denied. The actor qid does not have the 'write' permission.",
        E::WriteAccessDenied});
ERRORS(InviteError, {"conversation.error.accessDenied", E::InviteAccessDenied},
       {"conversation.error.objectDoesNotExist", E::ConversationDoesNotExist});
ERRORS(RespondToInviteError, {"conversation.error.badInput|no pending invite available", E::NoInvite});
ERRORS(UserLanguageError, {"conversation.error.badInput", E::BadInput});
#undef ERRORS

namespace sdk {

using namespace conversation::responses;
using base::Value;
using conversation::Message;
using conversation::namesOf;
using conversation::positionsOf;
using conversation::SubscribedConversation;
using Util = CollectionsUtil;

namespace {

constexpr int32_t GET_SUBSCRIBER_MAX_COUNT = 50;

// ---- requests -------------------------------------------------------------------------------------------------------

Value filtersOf(const std::vector<Pid>& players, const std::optional<conversation::Range>& range, const Value& names) {
  Value filters = Value::map();
  if (!players.empty()) filters.asMap().set("qids", ToJson(players));
  if (range) filters.asMap().set("range", conversation::objectOf(*range));
  if (!names.asList().empty()) filters.asMap().set("attrs", names);
  return filters;
}

template <class TError>
void addSharedFields(ServiceOperation<TError>& call, const auto& parameters) {
  if (!parameters.MetaData.isNull()) call.with("meta", parameters.MetaData);
  std::string access = base::nameOf(parameters.AccessType);
  access[0] |= 0x20;
  call.with("accessType", access).with("ttl", parameters.TimeToLive.totalSeconds());
  call.withNonEmpty("subscribers", parameters.Subscribers).actingFor(parameters.AppAuthTarget);
}

auto asConversation(ServiceClientPtr client) {
  return [client = std::move(client)](const Value& response) { return conversationIn(client, response); };
}

// The filter only knows languages, without country or script.
std::string filterLanguage(std::string code) {
  static constexpr std::string_view known[] = {"ar", "da", "de", "en", "es", "fr", "id", "it", "ja", "ko", "ms",
                                               "nl", "no", "pl", "pt", "ru", "sv", "th", "tr", "zh", "all"};
  if (code == "zh-chs" || code == "zh-cht") code = "zh";
  return std::ranges::find(known, code) == std::end(known) ? "" : code;
}

}  // namespace

// ---- operations -----------------------------------------------------------------------------------------------------

ConversationService::ConversationService(ServiceClientPtr serviceClient) : client_(std::move(serviceClient)) {
  PackageInfo::Register("Qorvane.Qdk.Services.Conversation", "2.2.2");
  PackageInfo::Register("Qorvane.Qdk.Services.Conversation.Tessel", "2.1.1");
}

// Always sends a JSON object, even an empty one.
template <class TError>
ServiceOperation<TError> ConversationService::newRequest(std::string_view operation) const {
  ServiceOperation<TError> call(client_, WebMethod::Post, "conversation/" + std::string(operation));
  return call.body(Value::map());
}

auto ConversationService::Create(conversation::CreateParameters parameters)
    -> ResultTask<ConversationPtr, CreateConversationError> {
  auto call = newRequest<CreateConversationError>("create");
  call.withNonEmpty("id", parameters.ConversationId);
  addSharedFields(call, parameters);
  if (parameters.Audience != Audience::Unspecified)
    call.with("audience", parameters.Audience == Audience::OneToOne ? "1:1" : "1:Many");
  Value permissions = Value::map();
  for (const auto& [player, granted] : parameters.Permissions) {
    const Value grantedNames = namesOf(granted);
    Value names = Value::map();
    for (const Value& name : grantedNames.asList()) names.asMap().set(name.asText(), true);
    if (!names.asMap().empty()) permissions.asMap().set(player.ToString(), names);
  }
  if (!permissions.asMap().empty()) call.with("permissions", permissions);
  return call.read(asConversation(client_));
}

auto ConversationService::Get(conversation::GetParameters parameters) -> Read {
  auto call = newRequest<ConversationReadError>("get");
  call.with("ids", parameters.ConversationId).actingFor(parameters.AppAuthTarget);
  const Value filters = filtersOf(parameters.FilterPids, parameters.FilterRange, namesOf(parameters.FilterAttributes));
  if (!filters.asMap().empty()) call.with("filters", filters);
  return call.read(asConversation(client_));
}

base::Task<ConversationsResult> ConversationService::Get(std::vector<std::string> conversationIds,
                                                         FilterAttribute filters, std::vector<Pid> filterPids,
                                                         std::optional<conversation::Range> range,
                                                         Target appAuthTarget) {
  auto call = newRequest<ConversationReadError>("get");
  call.with("ids", conversationIds).actingFor(appAuthTarget);
  const Value combinedFilters = filtersOf(filterPids, range, namesOf(filters));
  if (!combinedFilters.asMap().empty()) call.with("filters", combinedFilters);
  return call.read([client = client_](const Value& response) {
    Conversations conversations;
    for (const auto& [id, object] : response.asMap())
      conversations.set(std::string(std::string_view(id)), conversationIn(client, object));
    return conversations;
  });
}

auto ConversationService::Join(conversation::JoinParameters parameters)
    -> ResultTask<ConversationPtr, JoinConversationError> {
  auto call = newRequest<JoinConversationError>("join");
  call.needs(parameters.ConversationId, "parameters.conversationId").with("id", parameters.ConversationId);
  addSharedFields(call, parameters);
  const Value filters = filtersOf(parameters.FilterPids, parameters.FilterRange, namesOf(parameters.JoinAttributes));
  if (!filters.asMap().empty()) call.with("filters", filters);
  return call.withNonEmpty("retentionPolicy", parameters.RetentionPolicy).read(asConversation(client_));
}

auto ConversationService::Subscribe(std::string conversationId, Target appAuthTarget) -> Read {
  return newRequest<ConversationReadError>("subscribe")
      .needs(conversationId, "conversationId")
      .actingFor(appAuthTarget)
      .with("id", conversationId)
      .read(asConversation(client_));
}
auto ConversationService::Unsubscribe(std::string conversationId, Target appAuthTarget) -> Read {
  return newRequest<ConversationReadError>("unsubscribe")
      .needs(conversationId, "conversationId")
      .actingFor(appAuthTarget)
      .with("id", conversationId)
      .read(asConversation(client_));
}

base::Task<Result<ConversationRemoveError>> ConversationService::RemoveConversation(std::string conversationId,
                                                                                    Pid appAuthTarget) {
  auto call = newRequest<ConversationRemoveError>("remove");
  call.needs(conversationId, "conversationId").Checks.HasInternalAuth(client_.get());
  return call.with("id", conversationId).with("qid", appAuthTarget).check();
}

auto ConversationService::usersAction(std::string_view operation, const std::string& id,
                                      const std::vector<Pid>& players, Target target) -> Read {
  return newRequest<ConversationReadError>(operation)
      .needs(id, "conversationId")
      .actingFor(target)
      .needs(!players.empty(), "Must provide at least one user.")
      .with("id", id)
      .with("offensiveQIDs", players)
      .read(asConversation(client_));
}
auto ConversationService::HideUsers(std::string conversationId, std::vector<Pid> offensivePids, Target appAuthTarget)
    -> Read {
  return usersAction("hideUsers", conversationId, offensivePids, appAuthTarget);
}
auto ConversationService::ShowUsers(std::string conversationId, std::vector<Pid> offensivePids, Target appAuthTarget)
    -> Read {
  return usersAction("showUsers", conversationId, offensivePids, appAuthTarget);
}
auto ConversationService::BlockUsers(std::string conversationId, std::vector<Pid> offensivePids, Pid appAuthTarget)
    -> Read {
  return usersAction("blockUsers", conversationId, offensivePids, appAuthTarget);
}
auto ConversationService::UnblockUsers(std::string conversationId, std::vector<Pid> offensivePids, Pid appAuthTarget)
    -> Read {
  return usersAction("unblockUsers", conversationId, offensivePids, appAuthTarget);
}

auto ConversationService::IgnoreUsers(std::vector<Pid> offensivePids, Target appAuthTarget) -> Done {
  return newRequest<ConversationReadError>("ignoreUsers")
      .actingFor(appAuthTarget)
      .needs(!offensivePids.empty(), "Must provide at least one user.")
      .with("offensiveQIDs", offensivePids)
      .check();
}
auto ConversationService::AcknowledgeUsers(std::vector<Pid> offensivePids, Target appAuthTarget) -> Done {
  return newRequest<ConversationReadError>("acknowledgeUsers")
      .actingFor(appAuthTarget)
      .needs(!offensivePids.empty(), "Must provide at least one user.")
      .with("offensiveQIDs", offensivePids)
      .check();
}

auto ConversationService::RemoveUsers(std::string conversationId, std::vector<Pid> offensivePids, Target appAuthTarget)
    -> ResultTask<conversation::ConversationRemoveUsersData, ConversationReadError> {
  return newRequest<ConversationReadError>("removePlayers")
      .actingFor(appAuthTarget)
      .needs(!offensivePids.empty(), "Must provide at least one user.")
      .with("id", conversationId)
      .with("qids", offensivePids)
      .read([](const Value& response) {
        return conversation::ConversationRemoveUsersData{Util::GetString(response, "conversationID"),
                                                         removedIn(response)};
      });
}

auto ConversationService::ReportUsers(conversation::ReportUsersParameters parameters) -> Read {
  return newRequest<ConversationReadError>("reportUsers")
      .actingFor(parameters.AppAuthTarget)
      .needs(!parameters.OffensivePids.empty(), "Must provide at least one user.")
      .with("id", parameters.ConversationId)
      .with("offensiveQIDs", parameters.OffensivePids)
      .withNonEmpty("categoryCodes", positionsOf(parameters.CategoryCodes))
      .withNonEmpty("reason", parameters.Reason)
      .read(asConversation(client_));
}

auto ConversationService::Message(conversation::MessageParameters parameters) -> base::Task<MessageResult> {
  auto call = newRequest<ConversationMessageError>("message");
  call.needs(parameters.ConversationId, "parameters").actingFor(parameters.AppAuthTarget);
  call.with("filters", Value::map({{"attrs", Value::list({"messages"})}})).with("id", parameters.ConversationId);
  call.with("text", parameters.Text);
  call.withNonEmpty("profanityFilterLocales", filterLanguage(parameters.ProfanityFilterLanguage));
  if (!parameters.MetaData.isNull()) call.with("meta", parameters.MetaData);
  if (parameters.IgnorePermissionChecks) call.with("ignorePermissionChecks", true);
  return call.read(firstMessage);
}

auto ConversationService::RemoveMessage(std::string conversationId, int64_t messageId, Pid appAuthTarget)
    -> base::Task<MessageResult> {
  auto call = newRequest<ConversationMessageError>("removeMessage");
  call.needs(conversationId, "conversationId").Checks.HasInternalAuth(client_.get());
  return call.needs(messageId > 0, "Must be higher then zero.")
      .with("id", conversationId)
      .with("messageID", messageId)
      .with("qid", appAuthTarget)
      .read(firstMessage);
}
auto ConversationService::EditMessage(std::string conversationId, int64_t messageId, conversation::Metadata metadata,
                                      Target appAuthTarget) -> base::Task<MessageResult> {
  return newRequest<ConversationMessageError>("editMessage")
      .needs(!metadata.isNull(), "metadata")
      .needs(conversationId, "conversationId")
      .actingFor(appAuthTarget)
      .needs(messageId > 0, "Must be higher then zero.")
      .with("id", conversationId)
      .with("messageID", messageId)
      .with("meta", metadata)
      .read(firstMessage);
}
auto ConversationService::MarkRead(std::string conversationId, int64_t messageId, FilterAttribute filters,
                                   Target appAuthTarget) -> Done {
  return newRequest<ConversationReadError>("markRead")
      .needs(conversationId, "conversationId")
      .actingFor(appAuthTarget)
      .needs(messageId > 0, "Must be higher then zero.")
      .with("filters", Value::map({{"attrs", namesOf(filters)}}))
      .with("id", conversationId)
      .with("messageID", messageId)
      .check();
}
auto ConversationService::ReportMessage(conversation::ReportMessageParameters parameters) -> base::Task<MessageResult> {
  return newRequest<ConversationMessageError>("reportMessage")
      .actingFor(parameters.AppAuthTarget)
      .needs(parameters.MessageId > 0, "Must be higher then zero.")
      .needs(parameters.CategoryCodes != ReportCategoryCode{}, "CategoryCodes must be set.")
      .with("id", parameters.ConversationId)
      .with("messageID", parameters.MessageId)
      .withNonEmpty("categoryCodes", positionsOf(parameters.CategoryCodes))
      .withNonEmpty("reason", parameters.Reason)
      .read(firstMessage);
}

auto ConversationService::GetSubscribedConversations(conversation::GetSubscribedConversationsParameters parameters)
    -> ResultTask<base::OrderedMap<std::string, SubscribedConversation>, SubscribedConversationsError> {
  Value filters = filtersOf({}, std::nullopt, namesOf(parameters.FilterAttributes));
  filters.asMap().set("pageNumber", parameters.PageNumber);
  filters.asMap().set("pageSize", parameters.PageSize);
  filters.asMap().set("size", GET_SUBSCRIBER_MAX_COUNT);
  using Subscribed = base::OrderedMap<std::string, SubscribedConversation>;
  return newRequest<SubscribedConversationsError>("getSubscribedConversations")
      .actingFor(parameters.AppAuthTarget)
      .with("filters", filters)
      .read([](const Value& response) {
        Subscribed subscribed;
        if (!response["info"].isList()) return subscribed;
        for (const Value& object : response["info"].asList()) {
          SubscribedConversation conversation = subscribedIn(object);
          const std::string id = conversation.ConversationId;
          subscribed.set(id, std::move(conversation));
        }
        return subscribed;
      });
}

auto ConversationService::EditMeta(conversation::EditMetaParameters parameters)
    -> ResultTask<conversation::EditConversationData, ConversationReadError> {
  return newRequest<ConversationReadError>("editConversationMeta")
      .needs(parameters.ConversationId, "parameters.ConversationId")
      .actingFor(parameters.AppAuthTarget)
      .with("id", parameters.ConversationId)
      .with("meta", parameters.MetaData)
      .read([](const Value& response) {
        return conversation::EditConversationData{Util::GetString(response, "conversationID"), audienceIn(response),
                                                  timeOrNow(response, "creationTime"),
                                                  timeOrNow(response, "modifiedTime")};
      });
}

auto ConversationService::Invite(std::string conversationId, std::vector<Pid> players, Target appAuthTarget)
    -> ResultTask<conversation::InviteData, InviteError> {
  return newRequest<InviteError>("invite")
      .actingFor(appAuthTarget)
      .with("id", conversationId)
      .with("qids", players)
      .read([conversationId](const Value& response) {
        return conversation::InviteData{playersIn(response, "invitedQIDs"),
                                        playersIn(response, "failedInvites"),
                                        playersIn(response, "blockedByUsers"),
                                        playersIn(response, "blockedUsers"),
                                        playersIn(response, "existingInvites"),
                                        playersIn(response, "subscribedUsers"),
                                        Util::GetString(response, "conversationID", conversationId),
                                        timeOrNow(response, "timestamp")};
      });
}
auto ConversationService::CancelInvite(std::string conversationId, std::vector<Pid> players, Target appAuthTarget)
    -> ResultTask<conversation::CancelInviteData, CancelInviteError> {
  return newRequest<CancelInviteError>("cancelInvite")
      .actingFor(appAuthTarget)
      .with("id", conversationId)
      .with("qids", players)
      .read([conversationId](const Value& response) {
        return conversation::CancelInviteData{
            playersIn(response, "cancelledInvites"), playersIn(response, "failedInvites"),
            playersIn(response, "unavailableInvites"), Util::GetString(response, "conversationID", conversationId),
            timeOrNow(response, "timestamp")};
      });
}
base::Task<Result<RespondToInviteError>> ConversationService::AcceptInvite(std::string conversationId,
                                                                           Target appAuthTarget) {
  return newRequest<RespondToInviteError>("accept").actingFor(appAuthTarget).with("id", conversationId).check();
}
base::Task<Result<RespondToInviteError>> ConversationService::DeclineInvite(std::string conversationId,
                                                                            Target appAuthTarget) {
  return newRequest<RespondToInviteError>("decline").actingFor(appAuthTarget).with("id", conversationId).check();
}
auto ConversationService::GetIncomingPendingInvites(Target appAuthTarget)
    -> ResultTask<std::vector<conversation::IncomingInvitation>, PendingInvitesError> {
  return newRequest<PendingInvitesError>("getIncomingPendingInvites")
      .actingFor(appAuthTarget)
      .readUnnamed(
          [](const Value& response) { return invitationsIn(response, &conversation::IncomingInvitation::Sender); });
}
auto ConversationService::GetOutgoingPendingInvites(Target appAuthTarget)
    -> ResultTask<std::vector<conversation::OutgoingInvitation>, PendingInvitesError> {
  return newRequest<PendingInvitesError>("getOutgoingPendingInvites")
      .actingFor(appAuthTarget)
      .readUnnamed(
          [](const Value& response) { return invitationsIn(response, &conversation::OutgoingInvitation::Receiver); });
}

// Acknowledging an empty list returns the ignored players.
auto ConversationService::GetIgnoredUsers(Target appAuthTarget) -> ResultTask<std::vector<Pid>, ConversationReadError> {
  return newRequest<ConversationReadError>("acknowledgeUsers")
      .actingFor(appAuthTarget)
      .with("offensiveQIDs", "0")
      .read([client = client_, appAuthTarget](const Value& response) {
        std::vector<Pid> ignored;
        const std::string ownId = appAuthTarget ? appAuthTarget->ToString() : ownKey(client);
        const Value players = Util::GetDictionaryOrDefault(response, ownId);
        for (const auto& [player, since] : players.asMap()) ignored.emplace_back(std::string_view(player));
        return ignored;
      });
}

auto ConversationService::GetSupportedLanguages(Target appAuthTarget)
    -> ResultTask<base::OrderedSet<std::string>, SupportedLanguagesError> {
  return newRequest<SupportedLanguagesError>("listSupportedLanguages")
      .actingFor(appAuthTarget)
      .read([](const Value& response) {
        base::OrderedSet<std::string> languages;
        for (const auto& [language, name] : response.asMap()) languages.add(std::string(std::string_view(language)));
        return languages;
      });
}
auto ConversationService::GetUserLanguage(Target appAuthTarget) -> ResultTask<base::OptText, UserLanguageError> {
  return newRequest<UserLanguageError>("getUserLanguage")
      .actingFor(appAuthTarget)
      .read([client = client_](const Value& response) {
        return Util::GetNullableString(ownEntry(client, response), "language");
      });
}
auto ConversationService::SetUserLanguage(base::OptText language, Target appAuthTarget)
    -> ResultTask<base::OptText, UserLanguageError> {
  return newRequest<UserLanguageError>("setUserLanguage")
      .actingFor(appAuthTarget)
      .with("language", Value(language))
      .read([client = client_](const Value& response) {
        return Util::GetNullableString(ownEntry(client, response), "language");
      });
}
auto ConversationService::SetUserTranslationStatus(bool realtime, Target appAuthTarget)
    -> ResultTask<bool, TranslationStatusError> {
  return newRequest<TranslationStatusError>("setUserTranslationStatus")
      .actingFor(appAuthTarget)
      .with("translationEnabled", realtime)
      .read([client = client_](const Value& response) {
        return Util::GetBool(ownEntry(client, response), "translationEnabled");
      });
}
auto ConversationService::GetUserTranslationStatus(Target appAuthTarget) -> ResultTask<bool, TranslationStatusError> {
  return newRequest<TranslationStatusError>("getUserTranslationStatus")
      .actingFor(appAuthTarget)
      .read([client = client_](const Value& response) {
        return Util::GetBool(ownEntry(client, response), "translationEnabled");
      });
}

}  // namespace sdk
