// The client of the chat service.
#pragma once

#include "sdk/services/call.h"
#include "sdk/services/conversation/conversation_notifier.h"
#include "sdk/services/conversation/conversation_service.h"
#include "sdk/services/package.h"

namespace sdk {

// Implements the abstract operations of ConversationServiceBase on one service client. The
// overrides leave out the default arguments, and C++ takes those from the static type of the
// object: Subscribe(id) compiles through a ConversationServiceBase pointer, but a call on
// ConversationService itself must pass the target, if only as {}.
class ConversationService final : public ConversationServiceBase {
 public:
  // Written out by hand, so renaming the class or its namespace does not change this text.
  static constexpr std::string_view FullName = "Qorvane.Qdk.Services.Conversation.ConversationService";
  explicit ConversationService(ServiceClientPtr serviceClient);
  using ConversationServiceBase::Get;

  // Parameters come by value, here and in the operations below, so that a task still running after
  // the call returns can own what it works on.
  ResultTask<ConversationPtr, CreateConversationError> Create(conversation::CreateParameters parameters) override;
  // The Get overloads declared in this class would hide the base's three-argument Get, which is
  // final there. The using-declaration above keeps it callable on this type.
  ConversationTask Get(conversation::GetParameters parameters) override;
  // Also serves the three-argument Get, whose body in the base forwards here with no filter pids
  // and no range.
  base::Task<ConversationsResult> Get(std::vector<std::string> conversationIds, FilterAttribute filters,
                                      std::vector<Pid> filterPids, std::optional<conversation::Range> range,
                                      Target appAuthTarget) override;
  ResultTask<ConversationPtr, JoinConversationError> Join(conversation::JoinParameters parameters) override;
  ConversationTask Subscribe(std::string conversationId, Target appAuthTarget) override;
  ConversationTask Unsubscribe(std::string conversationId, Target appAuthTarget) override;
  // Takes a Pid where most operations take a Target, so the caller has to name a player. The same
  // holds for BlockUsers, UnblockUsers and RemoveMessage.
  base::Task<Result<ConversationRemoveError>> RemoveConversation(std::string conversationId,
                                                                 Pid appAuthTarget) override;
  ConversationTask HideUsers(std::string conversationId, std::vector<Pid> offensivePids, Target appAuthTarget) override;
  ConversationTask ShowUsers(std::string conversationId, std::vector<Pid> offensivePids, Target appAuthTarget) override;
  ConversationTask BlockUsers(std::string conversationId, std::vector<Pid> offensivePids, Pid appAuthTarget) override;
  ConversationTask UnblockUsers(std::string conversationId, std::vector<Pid> offensivePids, Pid appAuthTarget) override;
  Done IgnoreUsers(std::vector<Pid> offensivePids, Target appAuthTarget) override;
  ResultTask<conversation::ConversationRemoveUsersData, ConversationReadError> RemoveUsers(
      std::string conversationId, std::vector<Pid> offensivePids, Target appAuthTarget) override;
  Done AcknowledgeUsers(std::vector<Pid> offensivePids, Target appAuthTarget) override;
  ConversationTask ReportUsers(conversation::ReportUsersParameters parameters) override;
  // The message inside a successful result is optional, so check for success first and then for a
  // message.
  base::Task<MessageResult> Message(conversation::MessageParameters parameters) override;
  base::Task<MessageResult> RemoveMessage(std::string conversationId, int64_t messageId, Pid appAuthTarget) override;
  base::Task<MessageResult> EditMessage(std::string conversationId, int64_t messageId, conversation::Metadata metadata,
                                        Target appAuthTarget) override;
  Done MarkRead(std::string conversationId, int64_t messageId, FilterAttribute filters, Target appAuthTarget) override;
  base::Task<MessageResult> ReportMessage(conversation::ReportMessageParameters parameters) override;
  ResultTask<base::OrderedMap<std::string, conversation::SubscribedConversation>, SubscribedConversationsError>
  GetSubscribedConversations(conversation::GetSubscribedConversationsParameters parameters) override;
  ResultTask<conversation::EditConversationData, ConversationReadError> EditMeta(
      conversation::EditMetaParameters parameters) override;
  ResultTask<conversation::InviteData, InviteError> Invite(std::string conversationId, std::vector<Pid> players,
                                                           Target appAuthTarget) override;
  ResultTask<conversation::CancelInviteData, CancelInviteError> CancelInvite(std::string conversationId,
                                                                             std::vector<Pid> players,
                                                                             Target appAuthTarget) override;
  base::Task<Result<RespondToInviteError>> AcceptInvite(std::string conversationId, Target appAuthTarget) override;
  base::Task<Result<RespondToInviteError>> DeclineInvite(std::string conversationId, Target appAuthTarget) override;
  ResultTask<std::vector<conversation::IncomingInvitation>, PendingInvitesError> GetIncomingPendingInvites(
      Target appAuthTarget) override;
  ResultTask<std::vector<conversation::OutgoingInvitation>, PendingInvitesError> GetOutgoingPendingInvites(
      Target appAuthTarget) override;
  ResultTask<std::vector<Pid>, ConversationReadError> GetIgnoredUsers(Target appAuthTarget) override;
  ResultTask<base::OrderedSet<std::string>, SupportedLanguagesError> GetSupportedLanguages(
      Target appAuthTarget) override;
  // A success without a language differs from a failure: the first is an empty OptText, the second
  // a UserLanguageError.
  ResultTask<base::OptText, UserLanguageError> GetUserLanguage(Target appAuthTarget) override;
  ResultTask<base::OptText, UserLanguageError> SetUserLanguage(base::OptText language, Target appAuthTarget) override;
  ResultTask<bool, TranslationStatusError> SetUserTranslationStatus(bool realtime, Target appAuthTarget) override;
  ResultTask<bool, TranslationStatusError> GetUserTranslationStatus(Target appAuthTarget) override;

 private:
  // TError cannot be deduced from the argument, so each call names it, as in
  // newRequest<InviteError>(...). It has to match the error type of the operation's task.
  template <class TError>
  ServiceOperation<TError> newRequest(std::string_view operation) const;
  // Takes the id and the players by reference, so work that outlives the call needs its own
  // copies. A plain Pid, as BlockUsers receives it, converts to Target.
  ConversationTask usersAction(std::string_view operation, const std::string& id, const std::vector<Pid>& players,
                               Target target);

  // Const, so the client is fixed at construction and an object of this class cannot be assigned
  // to.
  const ServiceClientPtr client_;
};

using ConversationPackage = NotifyingPackage<ConversationServiceBase, ConversationService, ConversationNotifierBase>;

}  // namespace sdk
