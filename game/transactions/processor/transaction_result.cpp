/*
 * Turns results into text for logs and supplies the tables that give result types their names and
 * result fields their wire numbers. Both ToString methods take the type's name from the name table
 * through base::nameOf, and the nested one calls the virtual ToString of its inner result. A new
 * result type therefore needs an entry in the enum and another in kNames.
 */
#include "game/transactions/processor/transaction_result.h"

namespace game {

std::string TransactionResult::ToString() const {
  // A missing message is left out together with its comma. InCooldown with the message "wait"
  // gives "TransactionResult(TransactionResultType.InCooldown, wait)", and without one
  // "TransactionResult(TransactionResultType.InCooldown)".
  return "TransactionResult(TransactionResultType." + base::nameOf(ResultType) + (Message ? ", " + *Message : "") + ")";
}

std::string NestedTransactionResult::ToString() const {
  // Unlike the base class, this prints "null" for a missing message or inner result, so the text
  // has three parts in each case. The inner call is virtual: an inner result that is itself nested
  // prints its own inner result too, and a chain must not lead back to itself, or the recursion
  // would not end.
  return "NestedTransactionResult(TransactionResultType." + base::nameOf(ResultType) + ", " + Message.value_or("null") +
         ", " + (InnerResult ? InnerResult->ToString() : "null") + ")";
}

}  // namespace game

namespace {
using enum game::TransactionResultType;
// Makes the text and the value from one word, so the two cannot differ: NAME(Timeout) becomes {
// "Timeout", Timeout }. The bare enumerator is found through the using declaration above. Renaming
// an enumerator also changes its text in the logs.
#define NAME(name) \
  { #name, name }
// Lists the enumerators in the order of the enum, one entry for each. The compiler reports an
// entry whose enumerator is gone, but not an enumerator that has no entry here, so compare both
// lists after a change. The numbers come from the enum and are not repeated.
constexpr base::EnumName kNames[] = {NAME(Success),
                                     NAME(Timeout),
                                     NAME(Exception),
                                     NAME(MissingPrimaryBlob),
                                     NAME(ProtoDBNotLoaded),
                                     NAME(UnknownProtoDataID),
                                     NAME(CheatsNotAllowed),
                                     NAME(RewardAlreadyClaimed),
                                     NAME(BadLootTableRoll),
                                     NAME(MessageMissing),
                                     NAME(AppendBlobMissing),
                                     NAME(XPInvalidLevel),
                                     NAME(FeatureDisabled),
                                     NAME(XPMaxLevel),
                                     NAME(NotEnoughCurrency),
                                     NAME(InvalidProtoData),
                                     NAME(InvalidQuantity),
                                     NAME(AlreadyJoinedGuild),
                                     NAME(NotGuildCreator),
                                     NAME(InCooldown),
                                     NAME(QuestTaskInProgress),
                                     NAME(InvalidQuestId),
                                     NAME(GoodsAlreadyGranted),
                                     NAME(InvalidPurchase),
                                     NAME(StarterPackAlreadyPurchased),
                                     NAME(NotEligibleForStarterPackReminder),
                                     NAME(BlobModifiedOutsideOfTransactionSystem),
                                     NAME(NotProcessed),
                                     NAME(ObsoleteTransactionVersion),
                                     NAME(BlobModifiedByUnsuccessfulTransaction),
                                     NAME(VerifyAboveModifyBelowCheckpointViolation),
                                     NAME(TransactionWasNull),
                                     NAME(InvalidPlatformIdentifier),
                                     NAME(BlobAlreadyInitialized),
                                     NAME(NameContainsProfanity),
                                     NAME(NameContainsBlacklistedText),
                                     NAME(QuestCooldownInProgress),
                                     NAME(QuestNotFailed),
                                     NAME(QuestNotStarted),
                                     NAME(InvalidLocale),
                                     NAME(InvalidTimestampDeviceIdIsZero),
                                     NAME(InvalidTimestampBeforeEarliestPossibleTime),
                                     NAME(InvalidTimestampNotAfterMostRecentTimestamp),
                                     NAME(InvalidTimestampAfterGraceWindow),
                                     NAME(UnrecoverableError),
                                     NAME(ServiceNotResponding),
                                     NAME(InternalServerError),
                                     NAME(ImpersonationFailed),
                                     NAME(InvalidMilestoneFlagId),
                                     NAME(MilestoneFlagIdAlreadyExists),
                                     NAME(ConversationMissing),
                                     NAME(MobileAdsCreditSignatureNotValid),
                                     NAME(MobileAdsPlayerDoesNotMatch),
                                     NAME(MobileAdsSignatureAlreadyUsed),
                                     NAME(MobileAdsSignatureTooOld),
                                     NAME(RewardedAdSurfacingPointNotEnabled),
                                     NAME(ChestValidationFailed),
                                     NAME(InvalidAnswerId),
                                     NAME(UnknownCity),
                                     NAME(InvalidCityModification),
                                     NAME(InvalidEnhancementIndex),
                                     NAME(InvalidVisitAction),
                                     NAME(QuestNotComplete),
                                     NAME(NotEnoughCityScore),
                                     NAME(EnhancementActive),
                                     NAME(EnhancementNotActive),
                                     NAME(DailyTaskIndexInvalid),
                                     NAME(DailyTaskNotReady),
                                     NAME(UnknownCritter),
                                     NAME(UnknownTileId),
                                     NAME(InvalidTileId),
                                     NAME(MissingCitizen),
                                     NAME(MissingCitizens),
                                     NAME(InvalidCitizen),
                                     NAME(IncompatibleCitizen),
                                     NAME(MissingCitizenAction),
                                     NAME(InvalidCitizenAction),
                                     NAME(CitizenBusy)};
#undef NAME
}  // namespace

// constinit makes the compiler reject a table that would need code at startup. Names can therefore
// be looked up even while other static objects are still being constructed, in whatever order that
// happens.
constinit const base::EnumTable base::Names<game::TransactionResultType>::list = kNames;
// The message has number 3, and 2 is not used. Both sides must agree on these numbers, so a new
// field needs a new number and an existing one keeps its own.
CITY_TABLE(TransactionResult, field<&T::ResultType>("ResultType").wire(1), field<&T::Message>("Message").wire(3));
// Lists only the field that this class adds. Its number 1 is also that of ResultType in the base
// class, so numbers have to be unique within one table, not across the two.
CITY_TABLE(NestedTransactionResult, field<&T::InnerResult>("InnerResult").wire(1));
