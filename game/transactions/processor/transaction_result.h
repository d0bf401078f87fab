// How an action ended. The numbers travel between device and server.
#pragma once

#include <memory>
#include <string>

#include "base/data/names.h"
#include "base/error/error.h"
#include "base/text/text.h"
#include "game/data/wire/message.h"

namespace game {

// What the server may answer. No action of this game returns some of these.
enum class TransactionResultType : int32_t {
  // Also the type of a default-constructed result, so code that creates one without a type reports
  // success.
  Success = 0,
  Timeout = 1,
  Exception = 2,  // something other than a result was thrown
  // The numbers have gaps, here 3 and 4. Closing a gap or reordering would make the other side
  // read a different result; a new type needs a number of its own and an entry in kNames.
  MissingPrimaryBlob = 5,
  ProtoDBNotLoaded = 6,
  UnknownProtoDataID = 7,
  CheatsNotAllowed = 8,
  RewardAlreadyClaimed = 15,
  BadLootTableRoll = 16,
  MessageMissing = 25,
  AppendBlobMissing = 26,
  XPInvalidLevel = 28,
  FeatureDisabled = 29,
  XPMaxLevel = 32,
  NotEnoughCurrency = 33,
  InvalidProtoData = 35,
  InvalidQuantity = 36,
  AlreadyJoinedGuild = 39,
  NotGuildCreator = 40,
  InCooldown = 41,
  QuestTaskInProgress = 46,
  InvalidQuestId = 47,
  GoodsAlreadyGranted = 49,
  InvalidPurchase = 50,
  StarterPackAlreadyPurchased = 51,
  NotEligibleForStarterPackReminder = 52,
  BlobModifiedOutsideOfTransactionSystem = 53,
  NotProcessed = 54,  // the server's answer has no result for it
  ObsoleteTransactionVersion = 55,
  BlobModifiedByUnsuccessfulTransaction = 56,
  VerifyAboveModifyBelowCheckpointViolation = 57,
  TransactionWasNull = 61,
  InvalidPlatformIdentifier = 63,
  BlobAlreadyInitialized = 64,
  NameContainsProfanity = 70,
  NameContainsBlacklistedText = 71,
  QuestCooldownInProgress = 72,
  QuestNotFailed = 73,
  QuestNotStarted = 74,
  InvalidLocale = 76,
  InvalidTimestampDeviceIdIsZero = 80,
  InvalidTimestampBeforeEarliestPossibleTime = 81,
  InvalidTimestampNotAfterMostRecentTimestamp = 82,
  InvalidTimestampAfterGraceWindow = 83,
  UnrecoverableError = 86,
  ServiceNotResponding = 87,
  InternalServerError = 88,
  ImpersonationFailed = 89,
  InvalidMilestoneFlagId = 90,
  MilestoneFlagIdAlreadyExists = 91,
  ConversationMissing = 99,
  MobileAdsCreditSignatureNotValid = 100,
  MobileAdsPlayerDoesNotMatch = 101,
  MobileAdsSignatureAlreadyUsed = 102,
  MobileAdsSignatureTooOld = 103,
  RewardedAdSurfacingPointNotEnabled = 104,
  ChestValidationFailed = 105,
  InvalidAnswerId = 106,
  UnknownCity = 107,
  InvalidCityModification = 108,
  InvalidEnhancementIndex = 109,
  InvalidVisitAction = 110,
  QuestNotComplete = 111,
  NotEnoughCityScore = 112,
  EnhancementActive = 113,
  EnhancementNotActive = 114,
  DailyTaskIndexInvalid = 115,
  DailyTaskNotReady = 116,
  UnknownCritter = 117,
  UnknownTileId = 118,
  InvalidTileId = 119,
  MissingCitizen = 120,
  MissingCitizens = 121,
  InvalidCitizen = 122,
  IncompatibleCitizen = 123,
  MissingCitizenAction = 124,
  InvalidCitizenAction = 125,
  CitizenBusy = 126
};

// Base class for results with more data.
class TransactionResult {
 public:
  // Success until a constructor or the reader of a message sets something else.
  TransactionResultType ResultType = TransactionResultType::Success;
  base::OptText Message;  // for logs

  TransactionResult() = default;
  explicit TransactionResult(TransactionResultType type, base::OptText message = {})
      : ResultType(type), Message(std::move(message)) {}
  // Results are passed around as TransactionResultPtr, and the virtual functions let such a
  // pointer reach the behaviour of the derived class.
  virtual ~TransactionResult() = default;
  // Everything but Success counts as a failure, including Timeout and NotProcessed, which do not
  // say that the action itself was refused.
  bool IsSuccess() const { return ResultType == TransactionResultType::Success; }
  virtual std::string ToString() const;
};
using TransactionResultPtr = std::shared_ptr<TransactionResult>;

// An outcome that the processor had to correct.
class NestedTransactionResult final : public TransactionResult {
 public:
  // The outcome before the correction. It may be null, which ToString allows for.
  TransactionResultPtr InnerResult;

  NestedTransactionResult() = default;
  // The type and message describe the correction; IsSuccess looks only at this outer type, even if
  // the inner result was a success.
  NestedTransactionResult(TransactionResultType type, base::OptText message, TransactionResultPtr innerResult)
      : TransactionResult(type, std::move(message)), InnerResult(std::move(innerResult)) {}
  std::string ToString() const override;
};

// Thrown by an action to end it with this result.
class TransactionResultException : public base::Error {
 public:
  // The base class is initialised before the members, so it copies the text before the message is
  // moved away. A missing message becomes an empty text there but stays missing in Message.
  explicit TransactionResultException(TransactionResultType type, base::OptText message = {})
      : Error(message.value_or("")), ResultType(type), Message(std::move(message)) {}
  std::string_view name() const noexcept override { return "TransactionResultException"; }
  // Kept beside the text so that whoever catches the exception can build a TransactionResult from
  // it.
  TransactionResultType ResultType;
  base::OptText Message;
};

}  // namespace game

// Has to be visible wherever base::nameOf is used for this enum.
template <>
struct base::Names<game::TransactionResultType> {
  // Only declared here; the definition with its list of names exists once, in the source file.
  static const EnumTable list;
};
CITY_FIELDS(TransactionResult);
CITY_FIELDS_DERIVED(NestedTransactionResult, TransactionResult, 101);
