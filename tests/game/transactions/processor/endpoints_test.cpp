/*
 * Checks how a reply's HTTP status and decoded body become a batch or init result. Each test
 * builds the body by hand and gives it to the parser, with no server involved. A body that names a
 * different question from the one asked is refused with base::BadFormat.
 */
#include "game/transactions/processor/endpoints.h"

#include <gtest/gtest.h>

#include "base/data/hash.h"
#include "base/data/value.h"
#include "game/data/wire/generated_serializer.h"

namespace game {
namespace {

TEST(Endpoints, ReadTheServersReplies) {
  const std::string results = base::base64(GeneratedSerializer::Serialize(BatchResult{.Exception = "decoded"}));
  const auto reply = [&](int status, const char* payload) {
    return base::Value::map({{"statusCode", status}, {"results", results}, {"payload", payload}});
  };
  // HTTP says 200 but the body says 500, and the body wins: its payload becomes the exception
  // text, even though results would decode to "decoded".
  const auto failed = EndpointResultParser::ParseBatchResponse(200, reply(500, "out of order"));
  EXPECT_EQ(failed.StatusCode, 500);
  EXPECT_EQ(failed.BatchResult->ResultType, BatchResultType::Exception);
  EXPECT_EQ(failed.BatchResult->Exception, "out of order");
  EXPECT_EQ(EndpointResultParser::ParseBatchResponse(200, reply(200, "")).BatchResult->Exception, "decoded");
  const base::Value wrapped =
      base::Value::map({{"payload", base::Value::map({{"settled", base::Value::list({"a", 5})}})}});
  // The answer sits one level down, under payload, and only strings survive from the settled list:
  // {"a", 5} yields just "a".
  const auto init = EndpointResultParser::ParseInitResponse(200, wrapped);
  EXPECT_EQ(init.InitResult, nullptr);
  EXPECT_EQ(init.Settled, (base::OrderedSet<std::string>{"a"}));
}

TEST(Endpoints, IgnoreAnswersToOtherRequests) {
  const base::Value named = base::Value::map({{"question", "b"}, {"time", 1'700'000'000}}),
                    unnamed = base::Value::map();
  EXPECT_THROW(EndpointResultParser::ParseInitResponse(200, named, "a"), base::BadFormat);
  EXPECT_THROW(EndpointResultParser::ParseBatchResponse(200, named, "a"), base::BadFormat);
  EXPECT_EQ(EndpointResultParser::ParseInitResponse(200, named, "b").ServerTime->unixSeconds(), 1'700'000'000);
  EXPECT_NO_THROW(EndpointResultParser::ParseBatchResponse(200, unnamed, "a"));  // older servers
  // A time of 0 counts as no time, so ServerTime can be empty even when the field is present.
  const base::Value senseless = base::Value::map({{"time", 0}});
  EXPECT_EQ(EndpointResultParser::ParseInitResponse(200, senseless).ServerTime, std::nullopt);
}

}  // namespace
}  // namespace game
