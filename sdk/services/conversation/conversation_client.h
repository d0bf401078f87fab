// The client of the chat service.
#pragma once

#include "sdk/services/call.h"
#include "sdk/services/conversation/conversation_notifier.h"
#include "sdk/services/conversation/conversation_service.h"
#include "sdk/services/package.h"

namespace sdk {

class ConversationService final : public ConversationServiceBase {
 public:
  static constexpr std::string_view FullName = "Qorvane.Qdk.Services.Conversation.ConversationService";
  explicit ConversationService(ServiceClientPtr serviceClient);
  using ConversationServiceBase::Get;

  Answer<ConversationPtr, CreateConversationError> Create(conversation::CreateParameters parameters) override;
  Read Get(conversation::GetParameters parameters) override;
  base::Task<ConversationsResult> Get(std::vector<std::string> conversationIds, FilterAttribute filters,
                                      std::vector<Pid> filterPids, std::optional<conversation::Range> range,
                                      Target appAuthTarget) override;
  Answer<ConversationPtr, JoinConversationError> Join(conversation::JoinParameters parameters) override;
  Read Subscribe(std::string conversationId, Target appAuthTarget) override;
  Read Unsubscribe(std::string conversationId, Target appAuthTarget) override;
  base::Task<Result<ConversationRemoveError>> RemoveConversation(std::string conversationId,
                                                                 Pid appAuthTarget) override;
  Read HideUsers(std::string conversationId, std::vector<Pid> offensivePids, Target appAuthTarget) override;
  Read ShowUsers(std::string conversationId, std::vector<Pid> offensivePids, Target appAuthTarget) override;
  Read BlockUsers(std::string conversationId, std::vector<Pid> offensivePids, Pid appAuthTarget) override;
  Read UnblockUsers(std::string conversationId, std::vector<Pid> offensivePids, Pid appAuthTarget) override;
  Done IgnoreUsers(std::vector<Pid> offensivePids, Target appAuthTarget) override;
  Answer<conversation::ConversationRemoveUsersData, ConversationReadError> RemoveUsers(std::string conversationId,
                                                                                       std::vector<Pid> offensivePids,
                                                                                       Target appAuthTarget) override;
  Done AcknowledgeUsers(std::vector<Pid> offensivePids, Target appAuthTarget) override;
  Read ReportUsers(conversation::ReportUsersParameters parameters) override;
  base::Task<MessageResult> Message(conversation::MessageParameters parameters) override;
  base::Task<MessageResult> RemoveMessage(std::string conversationId, int64_t messageId, Pid appAuthTarget) override;
  base::Task<MessageResult> EditMessage(std::string conversationId, int64_t messageId, conversation::Metadata metadata,
                                        Target appAuthTarget) override;
  Done MarkRead(std::string conversationId, int64_t messageId, FilterAttribute filters, Target appAuthTarget) override;
  base::Task<MessageResult> ReportMessage(conversation::ReportMessageParameters parameters) override;
  Answer<base::OrderedMap<std::string, conversation::SubscribedConversation>, SubscribedConversationsError>
  GetSubscribedConversations(conversation::GetSubscribedConversationsParameters parameters) override;
  Answer<conversation::EditConversationData, ConversationReadError> EditMeta(
      conversation::EditMetaParameters parameters) override;
  Answer<conversation::InviteData, InviteError> Invite(std::string conversationId, std::vector<Pid> players,
                                                       Target appAuthTarget) override;
  Answer<conversation::CancelInviteData, CancelInviteError> CancelInvite(std::string conversationId,
                                                                         std::vector<Pid> players,
                                                                         Target appAuthTarget) override;
  base::Task<Result<RespondToInviteError>> AcceptInvite(std::string conversationId, Target appAuthTarget) override;
  base::Task<Result<RespondToInviteError>> DeclineInvite(std::string conversationId, Target appAuthTarget) override;
  Answer<std::vector<conversation::IncomingInvitation>, PendingInvitesError> GetIncomingPendingInvites(
      Target appAuthTarget) override;
  Answer<std::vector<conversation::OutgoingInvitation>, PendingInvitesError> GetOutgoingPendingInvites(
      Target appAuthTarget) override;
  Answer<std::vector<Pid>, ConversationReadError> GetIgnoredUsers(Target appAuthTarget) override;
  Answer<base::OrderedSet<std::string>, SupportedLanguagesError> GetSupportedLanguages(Target appAuthTarget) override;
  Answer<base::OptText, UserLanguageError> GetUserLanguage(Target appAuthTarget) override;
  Answer<base::OptText, UserLanguageError> SetUserLanguage(base::OptText language, Target appAuthTarget) override;
  Answer<bool, TranslationStatusError> SetUserTranslationStatus(bool realtime, Target appAuthTarget) override;
  Answer<bool, TranslationStatusError> GetUserTranslationStatus(Target appAuthTarget) override;

 private:
  template <class TError>
  ServiceOperation<TError> newRequest(std::string_view operation) const;
  Read usersAction(std::string_view operation, const std::string& id, const std::vector<Pid>& players, Target target);

  const ServiceClientPtr client_;
};

using ConversationPackage = NotifyingPackage<ConversationServiceBase, ConversationService, ConversationNotifierBase>;

}  // namespace sdk
