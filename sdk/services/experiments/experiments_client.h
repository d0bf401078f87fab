// Which variant of an experiment a player has, and events for it. The experiments defined in the game's content come
// with the save (see `ClientTransactionProcessor::Variants`); this client is for all others.
#pragma once

#include "sdk/services/call.h"
#include "sdk/services/package.h"

namespace sdk {

// The service writes the names as WORDS_WITH_UNDERSCORES.
enum class AbexServiceError : int32_t {
  // The numbers are fixed by hand, so reordering the enumerators changes nothing, but a new one
  // also needs a row in the Names list and in the ServiceErrors table below, both of which cover
  // the whole enum.
  Unknown = -1,
  ImplementationError = -2,
  PathNotFound = -100,
  InvalidAuthorization = -101,
  InvalidContentType = -102,
  InvalidPayloadAssign = -103,
  SnidAndUserIdNotFound = -104,
  QidNotFound = -105,
  InvalidPayloadAssignMulti = -106,
  InvalidMessagePayload = -107,
  ExperimentAssignmentFailure = -108,
  ClientTimeout = -109,
  InternalError = -110,
  LookupErrorClientidGroups = -111,
  LookupInvalidClientidGroups = -112,
  LookupErrorAttributeDefinitions = -113,
  BadGateway = -114,
  UnexpectedResult = -115,
  MaxRequestBodySizeExceeded = -116,
  InvalidPayload = -117
};
// Tells why one experiment got no assignment while the call as a whole may have succeeded. The
// numbers overlap with the other two enums but differ in meaning: InternalError is -2 here and
// -110 in AbexServiceError, so a bare number must be kept with its type.
enum class AssignmentError : int32_t {
  Unknown = -1,
  InternalError = -2,
  ChannelAssignmentFailure = -3,
  ChannelNotFound = -4,
  UnableToCreateChannelController = -5,
  ExperimentDoesNotExist = -6,
  RequiredAttributesUnavailable = -7,
  PlatformNotFound = -8,
  ConfigurationNotFound = -9,
  VariantAssignmentFailure = -10,
  VariantNotFound = -11,
  WekaRecommendationFailure = -12,
  UnableToGenerateEventPayloadMessage = -13,
  UnableToGenerateEventPayloadMac = -14
};
// The counterpart of AssignmentError for LogEvents. Don't cast between the two: PlatformNotFound
// is -4 here and -8 there.
enum class LogEventError : int32_t {
  Unknown = -1,
  InternalError = -2,
  ExperimentDoesNotExist = -3,
  PlatformNotFound = -4,
  ConfigurationNotFound = -5,
  NoEventType = -6,
  InvalidAssignEvent = -7,
  InvalidEventPayload = -8,
  InvalidEventPayloadExperiment = -9,
  InvalidEventPayloadEnvironment = -10,
  InvalidEventPayloadMac = -11,
  MissingEventPayload = -12,
  InvalidTrackingId = -13,
  InvalidPayloadEvents = -14,
  InvalidPayloadLogMulti = -15
};
// These values have no fixed numbers; the texts for them are in the Names lists below. Production
// is the default of both operations, so a test build has to name another environment itself.
enum class AbexEnvironment { Production, Staging, Development };
enum class AbexEventType { View, Result };

// What the player gets for one experiment. Payload can be missing, while AbexEvent::Payload is a
// plain string, so a caller has to check for it before it builds an event from the assignment.
struct AbexAssignment {
  std::string Experiment, Variant;
  base::OrderedMap<std::string, std::string> Variables;
  base::OptText Payload;  // to be sent along with events
};
// An aggregate meant to be filled with braces; Attributes may be left out. Type has no initial
// value, so an event declared without braces holds an indeterminate one until it is set.
struct AbexEvent {
  std::string Experiment;
  AbexEventType Type;
  std::string Payload;  // from the assignment
  base::OrderedMap<std::string, std::string> Attributes = {};
};

// Failures come on two levels. The outer Result fails with AbexServiceError if the call as a whole
// failed, and then there is no map; otherwise each entry of the map has its own Result, which can
// still be an error. A caller must check both before it uses a variant.
class AbexServiceBase {
 public:
  using Attributes = base::OrderedMap<std::string, std::string>;
  using Assigned = Result<AbexAssignment, AssignmentError>;
  using Logged = Result<LogEventError>;
  virtual ~AbexServiceBase() = default;
  // Results by experiment. Only a client that acts for the app must name the player.
  virtual Task<Result<base::OrderedMap<std::string, Assigned>, AbexServiceError>> Assignments(
      std::vector<std::string> experiments, Attributes attributes = {}, std::optional<Qid> player = {},
      AbexEnvironment environment = AbexEnvironment::Production, bool includeGamewide = false,
      std::string clientIp = {}) = 0;
  // Logged carries an error but no value, so success of an entry says only that it was accepted.
  // Each event brings the payload of an earlier assignment, so Assignments has to come first.
  virtual Task<Result<base::OrderedMap<std::string, Logged>, AbexServiceError>> LogEvents(
      std::vector<AbexEvent> events, std::optional<Qid> player = {},
      AbexEnvironment environment = AbexEnvironment::Production, std::string clientIp = {}) = 0;
};

// The overrides repeat no default arguments, and C++ takes defaults from the static type of the
// object. A call with just the experiments compiles through AbexServiceBase, but not through a
// variable of type AbexService, which needs all six arguments.
class AbexService final : public AbexServiceBase {
 public:
  explicit AbexService(ServiceClientPtr client) : client_(std::move(client)) {}
  Task<Result<base::OrderedMap<std::string, Assigned>, AbexServiceError>> Assignments(
      std::vector<std::string> experiments, Attributes attributes, std::optional<Qid> player,
      AbexEnvironment environment, bool includeGamewide, std::string clientIp) override;
  Task<Result<base::OrderedMap<std::string, Logged>, AbexServiceError>> LogEvents(std::vector<AbexEvent> events,
                                                                                  std::optional<Qid> player,
                                                                                  AbexEnvironment environment,
                                                                                  std::string clientIp) override;

 private:
  using Operation = ServiceOperation<AbexServiceError>;
  // Takes the three arguments that Assignments and LogEvents have in common, so that both set up
  // the request in one way and add only their own content.
  Operation call(std::string_view path, std::optional<Qid> player, AbexEnvironment environment,
                 const std::string& clientIp) const;
  // Const, so the client is chosen once at construction and the service can't be assigned to.
  const ServiceClientPtr client_;
};

using AbexPackage = ServicePackage<AbexServiceBase, AbexService>;

}  // namespace sdk

// These texts are spelled like the enumerators. They are not the spelling of the service, which is
// in ServiceErrors below: QidNotFound here, QID_NOT_FOUND there.
template <>
struct base::Names<sdk::AbexServiceError> {
  using enum sdk::AbexServiceError;
  static constexpr EnumName list[] = {{"Unknown", Unknown},
                                      {"ImplementationError", ImplementationError},
                                      {"PathNotFound", PathNotFound},
                                      {"InvalidAuthorization", InvalidAuthorization},
                                      {"InvalidContentType", InvalidContentType},
                                      {"InvalidPayloadAssign", InvalidPayloadAssign},
                                      {"SnidAndUserIdNotFound", SnidAndUserIdNotFound},
                                      {"QidNotFound", QidNotFound},
                                      {"InvalidPayloadAssignMulti", InvalidPayloadAssignMulti},
                                      {"InvalidMessagePayload", InvalidMessagePayload},
                                      {"ExperimentAssignmentFailure", ExperimentAssignmentFailure},
                                      {"ClientTimeout", ClientTimeout},
                                      {"InternalError", InternalError},
                                      {"LookupErrorClientidGroups", LookupErrorClientidGroups},
                                      {"LookupInvalidClientidGroups", LookupInvalidClientidGroups},
                                      {"LookupErrorAttributeDefinitions", LookupErrorAttributeDefinitions},
                                      {"BadGateway", BadGateway},
                                      {"UnexpectedResult", UnexpectedResult},
                                      {"MaxRequestBodySizeExceeded", MaxRequestBodySizeExceeded},
                                      {"InvalidPayload", InvalidPayload}};
};
// Lower case, unlike the error names above.
template <>
struct base::Names<sdk::AbexEnvironment> {
  using enum sdk::AbexEnvironment;
  static constexpr EnumName list[] = {{"production", Production}, {"staging", Staging}, {"development", Development}};
};
template <>
struct base::Names<sdk::AbexEventType> {
  using enum sdk::AbexEventType;
  // Result is the enumerator here, brought in by the using enum above, and not the Result template
  // of the sdk namespace.
  static constexpr EnumName list[] = {{"view", View}, {"result", Result}};
};
// A longer name goes before one that it contains.
template <>
struct sdk::ServiceErrors<sdk::AbexServiceError> {
  using enum sdk::AbexServiceError;
  // Don't pair these by similar names: internal is ImplementationError (-2), while InternalError
  // (-110) is what stands for refused.
  static constexpr sdk::AbexServiceError unknown = Unknown, internal = ImplementationError, refused = InternalError;
  // The rows go by falling length, which keeps the rule above without comparing names.
  // INVALID_PAYLOAD_ASSIGN_MULTI contains INVALID_PAYLOAD_ASSIGN, which contains INVALID_PAYLOAD;
  // with the shortest first, a text with the longest would give -117 instead of -106. Put a new
  // row in by its length.
  static constexpr sdk::ServiceError<sdk::AbexServiceError> table[] = {
      {"LOOKUP_ERROR_ATTRIBUTE_DEFINITIONS", LookupErrorAttributeDefinitions},
      {"LOOKUP_INVALID_CLIENTID_GROUPS", LookupInvalidClientidGroups},
      {"MAX_REQUEST_BODY_SIZE_EXCEEDED", MaxRequestBodySizeExceeded},
      {"EXPERIMENT_ASSIGNMENT_FAILURE", ExperimentAssignmentFailure},
      {"INVALID_PAYLOAD_ASSIGN_MULTI", InvalidPayloadAssignMulti},
      {"LOOKUP_ERROR_CLIENTID_GROUPS", LookupErrorClientidGroups},
      {"SNID_AND_USER_ID_NOT_FOUND", SnidAndUserIdNotFound},
      {"INVALID_MESSAGE_PAYLOAD", InvalidMessagePayload},
      {"INVALID_PAYLOAD_ASSIGN", InvalidPayloadAssign},
      {"INVALID_AUTHORIZATION", InvalidAuthorization},
      {"IMPLEMENTATION_ERROR", ImplementationError},
      {"INVALID_CONTENT_TYPE", InvalidContentType},
      {"UNEXPECTED_RESULT", UnexpectedResult},
      {"INVALID_PAYLOAD", InvalidPayload},
      {"PATH_NOT_FOUND", PathNotFound},
      {"CLIENT_TIMEOUT", ClientTimeout},
      {"INTERNAL_ERROR", InternalError},
      {"QID_NOT_FOUND", QidNotFound},
      {"BAD_GATEWAY", BadGateway},
      {"UNKNOWN", Unknown}};
};
