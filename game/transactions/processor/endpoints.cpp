/*
 * Turns the server's replies into typed responses and defines how the exchanged structures are
 * encoded. Both parsers first unwrap the reply, then check that it answers the right request, and
 * only then decode the base64 text in "results". A reply to another request therefore throws
 * before any of its content is used.
 */
#include "game/transactions/processor/endpoints.h"

#include "base/data/hash.h"
#include "game/data/wire/generated_serializer.h"
#include "game/transactions/processor/future_times.h"
#include "sdk/core/convert.h"

namespace game {

namespace {
// The reply may be wrapped in a top-level "payload".
const base::Value& unwrapped(const base::Value& reply) {
  // The returned reference points into `reply`, which has to outlive it. A "payload" that is not a
  // map, such as an error text, is no wrapper and is left for `ParseBatchResponse`.
  const base::Value& inner = reply["payload"];
  return inner.isMap() ? inner : reply;
}

void checkQuestion(const base::Value& answer, std::string_view question) {
  const base::Value& answered = answer["question"];
  // The check is skipped if the caller gives no question or the reply names none.
  if (!question.empty() && answered.isText() && answered.asText() != question)
    throw base::BadFormat("The response belongs to another request.");
}

// Ignores an impossible time: the game's clock follows it, and a city cannot begin before the earliest possible time.
std::optional<base::Date> serverTime(const base::Value& answer) {
  const base::Value& time = answer["time"];
  // Only whole seconds are accepted. A time of 0 would be the start of 1970, which is before June
  // 2018, so it gives no time at all.
  if (time.kind() != base::Kind::Int) return std::nullopt;
  const auto date = base::Date::fromUnixSeconds(static_cast<double>(time.asInt()));
  return base::OffsetDate::utc(date) < EarliestPossible() ? std::nullopt : std::optional(date);
}

template <class T>
std::shared_ptr<T> decoded(const base::Value& text) {
  // Missing results become null, so whoever uses the response has to check the pointer.
  if (!text.isText()) return nullptr;
  return std::make_shared<T>(GeneratedSerializer::Deserialize<T>(base::fromBase64(text.asText())));
}
}  // namespace

InitEndpointResponse EndpointResultParser::ParseInitResponse(std::optional<int32_t> statusCode,
                                                             const base::Value& reply, std::string_view question) {
  const base::Value& answer = unwrapped(reply);
  checkQuestion(answer, question);
  // The values follow the order of the struct's members; the empty braces stand for `Settled`,
  // which is filled below.
  InitEndpointResponse response{statusCode, decoded<InitResult>(answer["results"]), {}, serverTime(answer)};
  // Only a real boolean counts: a 1 or the text "true" leaves the save undamaged.
  response.IsDamaged = answer["damaged"].kind() == base::Kind::Bool && answer["damaged"].asBool();
  if (const base::Value& settled = answer["settled"]; settled.isList()) {
    for (const base::Value& guid : settled.asList()) {
      if (guid.isText()) response.Settled.add(std::string(guid.asText()));
    }
  }
  return response;
}

BatchEndpointResponse EndpointResultParser::ParseBatchResponse(std::optional<int32_t> statusCode,
                                                               const base::Value& reply, std::string_view question) {
  const base::Value& answer = unwrapped(reply);
  checkQuestion(answer, question);
  BatchEndpointResponse response{statusCode, decoded<BatchResult>(answer["results"])};
  // A status inside the answer takes precedence over the one passed in, which stays if the answer
  // has none.
  if (const base::Value& status = answer["statusCode"]; !status.isNull())
    response.StatusCode = sdk::Convert<int32_t>(status);
  const base::Value& error = answer["payload"];
  // An error text replaces whatever was decoded from "results". For example, an answer with
  // "statusCode" 500 and a text as "payload" becomes a result of type Exception with that text,
  // while with 200 the text is ignored.
  if (error.isText() && response.StatusCode && *response.StatusCode != 200) {
    response.BatchResult =
        std::make_shared<BatchResult>(BatchResult{BatchResultType::Exception, std::string(error.asText())});
  }
  return response;
}

}  // namespace game

CITY_TABLE(BatchEndpointArgs, field<&T::Batch>("Batch").wire(1),
           field<&T::SetOfActiveVariantHashes>("SetOfActiveVariantHashes").wire(2), field<&T::Cas>("Cas").wire(3),
           field<&T::DeviceId>("DeviceId").wire(4));
// The wire numbers are independent of the position in the list: here 3 is followed by 5.
CITY_TABLE(BatchResult, field<&T::ResultType>("ResultType").wire(1), field<&T::Exception>("Exception").wire(2),
           field<&T::TransactionResults>("TransactionResults").wire(3), field<&T::Cas>("Cas").wire(5));
CITY_TABLE(InitResult, field<&T::Blob>("Blob").wire(1), field<&T::Cas>("Cas").wire(2),
           field<&T::Variants>("Variants").wire(3), field<&T::VariantHash>("VariantHash").wire(4),
           field<&T::Version>("Version").wire(5), field<&T::TTL>("TTL").wire(6));
CITY_TABLE(SaveGivenBack, field<&T::Blob>("Blob").wire(1), field<&T::Cas>("Cas").wire(2),
           field<&T::Settled>("Settled").wire(3));
