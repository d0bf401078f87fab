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
using conversation::BitPositionsOf;
using conversation::Message;
using conversation::NamesOf;
using conversation::SubscribedConversation;
using Util = CollectionsUtil;

namespace {

constexpr int32_t GET_SUBSCRIBER_MAX_COUNT = 50;

// ---- requests -------------------------------------------------------------------------------------------------------

Value filtersOf(const std::vector<Pid>& players, const std::optional<conversation::Range>& range, const Value& names) {
  Value filters = Value::map();
  if (!players.empty()) filters.asMap().set("qids", ToJson(players));
  if (range) filters.asMap().set("range", conversation::JsonOf(*range));
  if (!names.asList().empty()) filters.asMap().set("attrs", names);
  return filters;
}

template <class TError>
void addSharedFields(ServiceOperation<TError>& call, const auto& parameters) {
  if (!parameters.MetaData.isNull()) call.With("meta", parameters.MetaData);
  std::string access = base::nameOf(parameters.AccessType);
  access[0] |= 0x20;
  call.With("accessType", access).With("ttl", parameters.TimeToLive.totalSeconds());
  call.WithNonEmpty("subscribers", parameters.Subscribers).ActingFor(parameters.AppAuthTarget);
}

auto asConversation(ServiceClientPtr client) {
  return [client = std::move(client)](const Value& response) { return ConversationIn(client, response); };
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
  return call.Body(Value::map());
}

auto ConversationService::Create(conversation::CreateParameters parameters)
    -> ResultTask<ConversationPtr, CreateConversationError> {
  auto call = newRequest<CreateConversationError>("create");
  call.WithNonEmpty("id", parameters.ConversationId);
  addSharedFields(call, parameters);
  if (parameters.Audience != Audience::Unspecified)
    call.With("audience", parameters.Audience == Audience::OneToOne ? "1:1" : "1:Many");
  Value permissions = Value::map();
  for (const auto& [player, granted] : parameters.Permissions) {
    const Value grantedNames = NamesOf(granted);
    Value names = Value::map();
    for (const Value& name : grantedNames.asList()) names.asMap().set(name.asText(), true);
    if (!names.asMap().empty()) permissions.asMap().set(player.ToString(), names);
  }
  if (!permissions.asMap().empty()) call.With("permissions", permissions);
  return call.Read(asConversation(client_));
}

auto ConversationService::Get(conversation::GetParameters parameters) -> ConversationTask {
  auto call = newRequest<ConversationReadError>("get");
  call.With("ids", parameters.ConversationId).ActingFor(parameters.AppAuthTarget);
  const Value filters = filtersOf(parameters.FilterPids, parameters.FilterRange, NamesOf(parameters.FilterAttributes));
  if (!filters.asMap().empty()) call.With("filters", filters);
  return call.Read(asConversation(client_));
}

base::Task<ConversationsResult> ConversationService::Get(std::vector<std::string> conversationIds,
                                                         FilterAttribute filters, std::vector<Pid> filterPids,
                                                         std::optional<conversation::Range> range,
                                                         Target appAuthTarget) {
  auto call = newRequest<ConversationReadError>("get");
  call.With("ids", conversationIds).ActingFor(appAuthTarget);
  const Value combinedFilters = filtersOf(filterPids, range, NamesOf(filters));
  if (!combinedFilters.asMap().empty()) call.With("filters", combinedFilters);
  return call.Read([client = client_](const Value& response) {
    Conversations conversations;
    for (const auto& [id, object] : response.asMap())
      conversations.set(std::string(std::string_view(id)), ConversationIn(client, object));
    return conversations;
  });
}

auto ConversationService::Join(conversation::JoinParameters parameters)
    -> ResultTask<ConversationPtr, JoinConversationError> {
  auto call = newRequest<JoinConversationError>("join");
  call.Needs(parameters.ConversationId, "parameters.conversationId").With("id", parameters.ConversationId);
  addSharedFields(call, parameters);
  const Value filters = filtersOf(parameters.FilterPids, parameters.FilterRange, NamesOf(parameters.JoinAttributes));
  if (!filters.asMap().empty()) call.With("filters", filters);
  return call.WithNonEmpty("retentionPolicy", parameters.RetentionPolicy).Read(asConversation(client_));
}

auto ConversationService::Subscribe(std::string conversationId, Target appAuthTarget) -> ConversationTask {
  return newRequest<ConversationReadError>("subscribe")
      .Needs(conversationId, "conversationId")
      .ActingFor(appAuthTarget)
      .With("id", conversationId)
      .Read(asConversation(client_));
}
auto ConversationService::Unsubscribe(std::string conversationId, Target appAuthTarget) -> ConversationTask {
  return newRequest<ConversationReadError>("unsubscribe")
      .Needs(conversationId, "conversationId")
      .ActingFor(appAuthTarget)
      .With("id", conversationId)
      .Read(asConversation(client_));
}

base::Task<Result<ConversationRemoveError>> ConversationService::RemoveConversation(std::string conversationId,
                                                                                    Pid appAuthTarget) {
  auto call = newRequest<ConversationRemoveError>("remove");
  call.Needs(conversationId, "conversationId").Checks.HasInternalAuth(client_.get());
  return call.With("id", conversationId).With("qid", appAuthTarget).Send();
}

auto ConversationService::usersAction(std::string_view operation, const std::string& id,
                                      const std::vector<Pid>& players, Target target) -> ConversationTask {
  return newRequest<ConversationReadError>(operation)
      .Needs(id, "conversationId")
      .ActingFor(target)
      .Needs(!players.empty(), "Must provide at least one user.")
      .With("id", id)
      .With("offensiveQIDs", players)
      .Read(asConversation(client_));
}
auto ConversationService::HideUsers(std::string conversationId, std::vector<Pid> offensivePids, Target appAuthTarget)
    -> ConversationTask {
  return usersAction("hideUsers", conversationId, offensivePids, appAuthTarget);
}
auto ConversationService::ShowUsers(std::string conversationId, std::vector<Pid> offensivePids, Target appAuthTarget)
    -> ConversationTask {
  return usersAction("showUsers", conversationId, offensivePids, appAuthTarget);
}
auto ConversationService::BlockUsers(std::string conversationId, std::vector<Pid> offensivePids, Pid appAuthTarget)
    -> ConversationTask {
  return usersAction("blockUsers", conversationId, offensivePids, appAuthTarget);
}
auto ConversationService::UnblockUsers(std::string conversationId, std::vector<Pid> offensivePids, Pid appAuthTarget)
    -> ConversationTask {
  return usersAction("unblockUsers", conversationId, offensivePids, appAuthTarget);
}

auto ConversationService::IgnoreUsers(std::vector<Pid> offensivePids, Target appAuthTarget) -> Done {
  return newRequest<ConversationReadError>("ignoreUsers")
      .ActingFor(appAuthTarget)
      .Needs(!offensivePids.empty(), "Must provide at least one user.")
      .With("offensiveQIDs", offensivePids)
      .Send();
}
auto ConversationService::AcknowledgeUsers(std::vector<Pid> offensivePids, Target appAuthTarget) -> Done {
  return newRequest<ConversationReadError>("acknowledgeUsers")
      .ActingFor(appAuthTarget)
      .Needs(!offensivePids.empty(), "Must provide at least one user.")
      .With("offensiveQIDs", offensivePids)
      .Send();
}

auto ConversationService::RemoveUsers(std::string conversationId, std::vector<Pid> offensivePids, Target appAuthTarget)
    -> ResultTask<conversation::ConversationRemoveUsersData, ConversationReadError> {
  return newRequest<ConversationReadError>("removePlayers")
      .ActingFor(appAuthTarget)
      .Needs(!offensivePids.empty(), "Must provide at least one user.")
      .With("id", conversationId)
      .With("qids", offensivePids)
      .Read([](const Value& response) {
        return conversation::ConversationRemoveUsersData{Util::GetString(response, "conversationID"),
                                                         RemovedPlayersIn(response)};
      });
}

auto ConversationService::ReportUsers(conversation::ReportUsersParameters parameters) -> ConversationTask {
  return newRequest<ConversationReadError>("reportUsers")
      .ActingFor(parameters.AppAuthTarget)
      .Needs(!parameters.OffensivePids.empty(), "Must provide at least one user.")
      .With("id", parameters.ConversationId)
      .With("offensiveQIDs", parameters.OffensivePids)
      .WithNonEmpty("categoryCodes", BitPositionsOf(parameters.CategoryCodes))
      .WithNonEmpty("reason", parameters.Reason)
      .Read(asConversation(client_));
}

auto ConversationService::Message(conversation::MessageParameters parameters) -> base::Task<MessageResult> {
  auto call = newRequest<ConversationMessageError>("message");
  call.Needs(parameters.ConversationId, "parameters").ActingFor(parameters.AppAuthTarget);
  call.With("filters", Value::map({{"attrs", Value::list({"messages"})}})).With("id", parameters.ConversationId);
  call.With("text", parameters.Text);
  call.WithNonEmpty("profanityFilterLocales", filterLanguage(parameters.ProfanityFilterLanguage));
  if (!parameters.MetaData.isNull()) call.With("meta", parameters.MetaData);
  if (parameters.IgnorePermissionChecks) call.With("ignorePermissionChecks", true);
  return call.Read(FirstMessage);
}

auto ConversationService::RemoveMessage(std::string conversationId, int64_t messageId, Pid appAuthTarget)
    -> base::Task<MessageResult> {
  auto call = newRequest<ConversationMessageError>("removeMessage");
  call.Needs(conversationId, "conversationId").Checks.HasInternalAuth(client_.get());
  return call.Needs(messageId > 0, "Must be higher then zero.")
      .With("id", conversationId)
      .With("messageID", messageId)
      .With("qid", appAuthTarget)
      .Read(FirstMessage);
}
auto ConversationService::EditMessage(std::string conversationId, int64_t messageId, conversation::Metadata metadata,
                                      Target appAuthTarget) -> base::Task<MessageResult> {
  return newRequest<ConversationMessageError>("editMessage")
      .Needs(!metadata.isNull(), "metadata")
      .Needs(conversationId, "conversationId")
      .ActingFor(appAuthTarget)
      .Needs(messageId > 0, "Must be higher then zero.")
      .With("id", conversationId)
      .With("messageID", messageId)
      .With("meta", metadata)
      .Read(FirstMessage);
}
auto ConversationService::MarkRead(std::string conversationId, int64_t messageId, FilterAttribute filters,
                                   Target appAuthTarget) -> Done {
  return newRequest<ConversationReadError>("markRead")
      .Needs(conversationId, "conversationId")
      .ActingFor(appAuthTarget)
      .Needs(messageId > 0, "Must be higher then zero.")
      .With("filters", Value::map({{"attrs", NamesOf(filters)}}))
      .With("id", conversationId)
      .With("messageID", messageId)
      .Send();
}
auto ConversationService::ReportMessage(conversation::ReportMessageParameters parameters) -> base::Task<MessageResult> {
  return newRequest<ConversationMessageError>("reportMessage")
      .ActingFor(parameters.AppAuthTarget)
      .Needs(parameters.MessageId > 0, "Must be higher then zero.")
      .Needs(parameters.CategoryCodes != ReportCategoryCode{}, "CategoryCodes must be set.")
      .With("id", parameters.ConversationId)
      .With("messageID", parameters.MessageId)
      .WithNonEmpty("categoryCodes", BitPositionsOf(parameters.CategoryCodes))
      .WithNonEmpty("reason", parameters.Reason)
      .Read(FirstMessage);
}

auto ConversationService::GetSubscribedConversations(conversation::GetSubscribedConversationsParameters parameters)
    -> ResultTask<base::OrderedMap<std::string, SubscribedConversation>, SubscribedConversationsError> {
  Value filters = filtersOf({}, std::nullopt, NamesOf(parameters.FilterAttributes));
  filters.asMap().set("pageNumber", parameters.PageNumber);
  filters.asMap().set("pageSize", parameters.PageSize);
  filters.asMap().set("size", GET_SUBSCRIBER_MAX_COUNT);
  using Subscribed = base::OrderedMap<std::string, SubscribedConversation>;
  return newRequest<SubscribedConversationsError>("getSubscribedConversations")
      .ActingFor(parameters.AppAuthTarget)
      .With("filters", filters)
      .Read([](const Value& response) {
        Subscribed subscribed;
        if (!response["info"].isList()) return subscribed;
        for (const Value& object : response["info"].asList()) {
          SubscribedConversation conversation = SubscribedConversationIn(object);
          const std::string id = conversation.ConversationId;
          subscribed.set(id, std::move(conversation));
        }
        return subscribed;
      });
}

auto ConversationService::EditMeta(conversation::EditMetaParameters parameters)
    -> ResultTask<conversation::EditConversationData, ConversationReadError> {
  return newRequest<ConversationReadError>("editConversationMeta")
      .Needs(parameters.ConversationId, "parameters.ConversationId")
      .ActingFor(parameters.AppAuthTarget)
      .With("id", parameters.ConversationId)
      .With("meta", parameters.MetaData)
      .Read([](const Value& response) {
        return conversation::EditConversationData{Util::GetString(response, "conversationID"), AudienceIn(response),
                                                  TimeOrNow(response, "creationTime"),
                                                  TimeOrNow(response, "modifiedTime")};
      });
}

auto ConversationService::Invite(std::string conversationId, std::vector<Pid> players, Target appAuthTarget)
    -> ResultTask<conversation::InviteData, InviteError> {
  return newRequest<InviteError>("invite")
      .ActingFor(appAuthTarget)
      .With("id", conversationId)
      .With("qids", players)
      .Read([conversationId](const Value& response) {
        return conversation::InviteData{PlayersIn(response, "invitedQIDs"),
                                        PlayersIn(response, "failedInvites"),
                                        PlayersIn(response, "blockedByUsers"),
                                        PlayersIn(response, "blockedUsers"),
                                        PlayersIn(response, "existingInvites"),
                                        PlayersIn(response, "subscribedUsers"),
                                        Util::GetString(response, "conversationID", conversationId),
                                        TimeOrNow(response, "timestamp")};
      });
}
auto ConversationService::CancelInvite(std::string conversationId, std::vector<Pid> players, Target appAuthTarget)
    -> ResultTask<conversation::CancelInviteData, CancelInviteError> {
  return newRequest<CancelInviteError>("cancelInvite")
      .ActingFor(appAuthTarget)
      .With("id", conversationId)
      .With("qids", players)
      .Read([conversationId](const Value& response) {
        return conversation::CancelInviteData{
            PlayersIn(response, "cancelledInvites"), PlayersIn(response, "failedInvites"),
            PlayersIn(response, "unavailableInvites"), Util::GetString(response, "conversationID", conversationId),
            TimeOrNow(response, "timestamp")};
      });
}
base::Task<Result<RespondToInviteError>> ConversationService::AcceptInvite(std::string conversationId,
                                                                           Target appAuthTarget) {
  return newRequest<RespondToInviteError>("accept").ActingFor(appAuthTarget).With("id", conversationId).Send();
}
base::Task<Result<RespondToInviteError>> ConversationService::DeclineInvite(std::string conversationId,
                                                                            Target appAuthTarget) {
  return newRequest<RespondToInviteError>("decline").ActingFor(appAuthTarget).With("id", conversationId).Send();
}
auto ConversationService::GetIncomingPendingInvites(Target appAuthTarget)
    -> ResultTask<std::vector<conversation::IncomingInvitation>, PendingInvitesError> {
  return newRequest<PendingInvitesError>("getIncomingPendingInvites")
      .ActingFor(appAuthTarget)
      .ReadWithoutErrorTable(
          [](const Value& response) { return InvitationsIn(response, &conversation::IncomingInvitation::Sender); });
}
auto ConversationService::GetOutgoingPendingInvites(Target appAuthTarget)
    -> ResultTask<std::vector<conversation::OutgoingInvitation>, PendingInvitesError> {
  return newRequest<PendingInvitesError>("getOutgoingPendingInvites")
      .ActingFor(appAuthTarget)
      .ReadWithoutErrorTable(
          [](const Value& response) { return InvitationsIn(response, &conversation::OutgoingInvitation::Receiver); });
}

// Acknowledging an empty list returns the ignored players.
auto ConversationService::GetIgnoredUsers(Target appAuthTarget) -> ResultTask<std::vector<Pid>, ConversationReadError> {
  return newRequest<ConversationReadError>("acknowledgeUsers")
      .ActingFor(appAuthTarget)
      .With("offensiveQIDs", "0")
      .Read([client = client_, appAuthTarget](const Value& response) {
        std::vector<Pid> ignored;
        const std::string ownId = appAuthTarget ? appAuthTarget->ToString() : OwnKey(client);
        const Value players = Util::GetDictionaryOrDefault(response, ownId);
        for (const auto& [player, since] : players.asMap()) ignored.emplace_back(std::string_view(player));
        return ignored;
      });
}

auto ConversationService::GetSupportedLanguages(Target appAuthTarget)
    -> ResultTask<base::OrderedSet<std::string>, SupportedLanguagesError> {
  return newRequest<SupportedLanguagesError>("listSupportedLanguages")
      .ActingFor(appAuthTarget)
      .Read([](const Value& response) {
        base::OrderedSet<std::string> languages;
        for (const auto& [language, name] : response.asMap()) languages.add(std::string(std::string_view(language)));
        return languages;
      });
}
auto ConversationService::GetUserLanguage(Target appAuthTarget) -> ResultTask<base::OptText, UserLanguageError> {
  return newRequest<UserLanguageError>("getUserLanguage")
      .ActingFor(appAuthTarget)
      .Read([client = client_](const Value& response) {
        return Util::GetNullableString(OwnEntry(client, response), "language");
      });
}
auto ConversationService::SetUserLanguage(base::OptText language, Target appAuthTarget)
    -> ResultTask<base::OptText, UserLanguageError> {
  return newRequest<UserLanguageError>("setUserLanguage")
      .ActingFor(appAuthTarget)
      .With("language", Value(language))
      .Read([client = client_](const Value& response) {
        return Util::GetNullableString(OwnEntry(client, response), "language");
      });
}
auto ConversationService::SetUserTranslationStatus(bool realtime, Target appAuthTarget)
    -> ResultTask<bool, TranslationStatusError> {
  return newRequest<TranslationStatusError>("setUserTranslationStatus")
      .ActingFor(appAuthTarget)
      .With("translationEnabled", realtime)
      .Read([client = client_](const Value& response) {
        return Util::GetBool(OwnEntry(client, response), "translationEnabled");
      });
}
auto ConversationService::GetUserTranslationStatus(Target appAuthTarget) -> ResultTask<bool, TranslationStatusError> {
  return newRequest<TranslationStatusError>("getUserTranslationStatus")
      .ActingFor(appAuthTarget)
      .Read([client = client_](const Value& response) {
        return Util::GetBool(OwnEntry(client, response), "translationEnabled");
      });
}

}  // namespace sdk
