// A minimal client, written like all clients of services, against a server that misbehaves.
#include "sdk/services/call.h"

#include <gtest/gtest.h>

#include "sdk/services/package.h"
#include "tests/kit/connection/connection.h"
#include "tests/kit/web_server.h"

namespace {

// The first three errors come back without a row in the table below; a service adds rows for the
// refusals of its own, here NoLeaves and NoWater.
enum class TeaError : int32_t {
  Unknown = -1,
  InternalError = -2,
  PreconditionFailure = -3,
  NoLeaves = -4,
  NoWater = -5
};

}  // namespace

template <>
struct base::Names<TeaError> {
  static constexpr EnumName list[] = {{"Unknown", TeaError::Unknown}, {"NoLeaves", TeaError::NoLeaves}};
};
template <>
struct sdk::ServiceErrors<TeaError> : sdk::UsualErrors<TeaError> {
  // A key is an error category, or a category and a message joined by "|". The category
  // "tea.empty" with the message "Leaves" gives NoLeaves, the same category with any other
  // message, such as "Kettle", falls back to NoWater, and a category without a row, such as
  // "tea.cold", ends as Unknown.
  static constexpr sdk::ServiceError<TeaError> table[] = {{"tea.empty|Leaves", TeaError::NoLeaves},
                                                          {"tea.empty", TeaError::NoWater}};
};

namespace sdk {
namespace {

class TeaService {
 public:
  explicit TeaService(ServiceClientPtr client) : client_(std::move(client)) {}

  // The kind goes both into the path, where it is escaped, and into the body, where it is not. An
  // empty kind, or a guest other than the player who is logged in, ends the operation before a
  // request is made. The {app} part is filled in by the client, the bare {} by the kind.
  Task<Result<int32_t, TeaError>> Brew(std::string kind, std::optional<int32_t> cups, std::optional<Pid> guest) {
    return ServiceOperation<TeaError>(client_, WebMethod::Post, "tea/{app}/{}/brew", kind)
        .Needs(kind, "kind")
        .ActingFor(guest)
        .Query("cups", cups)
        .WithNonEmpty("kind", kind)
        .With("cups", cups)
        .Read([](const base::Value& answer) { return static_cast<int32_t>(answer["minutes"].asInt()); });
  }
  // Ends in Send instead of Read, so there is no value to extract and an empty body with status
  // 200 counts as success.
  Task<Result<TeaError>> Pour() {
    return ServiceOperation<TeaError>(client_, WebMethod::Put, "tea/pour").Headers({{"hot", "yes"}}).Send();
  }

 private:
  ServiceClientPtr client_;
};

// The order of the fields matters: the connection needs the server's address and the service needs
// the connection's client, so each must be declared after what it is built from.
struct ServiceCalls : testing::Test {
  kit::WebServer server;
  kit::Connection connection{server.url()};
  TeaService tea{connection.client};
};

TEST_F(ServiceCalls, SendOnlyWhatMayBeSent) {
  EXPECT_EQ(connection.wait(tea.Brew("green", {}, {})).ErrorValue(), TeaError::PreconditionFailure);  // not logged in
  connection.login("secret-token", Pid(int64_t{12}));
  // The message ends with the name that was given to Needs, which tells the caller which argument
  // was missing.
  EXPECT_TRUE(connection.wait(tea.Brew("", {}, {})).ErrorInfo()->Message.ends_with(" kind"));
  // Player 12 is logged in, so acting for player 5 is refused.
  EXPECT_EQ(connection.wait(tea.Brew("green", {}, Pid(int64_t{5}))).ErrorValue(), TeaError::PreconditionFailure);
  // A service without a client can be built; each call then fails as a result instead of reading
  // through the null pointer.
  EXPECT_EQ(connection.wait(TeaService(nullptr).Brew("green", {}, {})).ErrorValue(), TeaError::PreconditionFailure);
  // None of the four refused calls above may have reached the server.
  EXPECT_EQ(server.count(), 0u);

  // "/" and "?" must arrive as %2F and %3F, or the kind would split the path and start a query.
  server.on("tea/7/green%2F%3F/brew", {200, R"({"minutes":3})"});
  EXPECT_EQ(connection.wait(tea.Brew("green/?", 2, {})).SuccessValue(), 3);
  EXPECT_EQ(server.requests().back().body, R"({"kind":"green/?","cups":2})");
  server.on("tea/pour", {200, ""});
  EXPECT_TRUE(connection.wait(tea.Pour()).IsSuccessful());
  EXPECT_EQ(server.requests().back().header("hot"), "yes");
  EXPECT_EQ(server.requests().back().header("authorization"), "token secret-token");
}

TEST_F(ServiceCalls, NameWhatWentWrong) {
  connection.login("secret-token", Pid(int64_t{12}));
  const auto failed = [](const char* category, const char* message) {
    backend::Response reply{400, ""};
    reply.headers.emplace_back("ERROR-CATEGORY", category);
    reply.headers.emplace_back("ERROR-MESSAGE", message);
    return reply;
  };
  // Beside the table's rows, two replies carry no category: a 500 is an InternalError, and a 200
  // whose body lacks "minutes" is Unknown, not a brew of 0 minutes.
  const struct {
    backend::Response reply;
    TeaError error;
  } cases[] = {{failed("tea.empty", "Leaves"), TeaError::NoLeaves},
               {failed("tea.empty", "Kettle"), TeaError::NoWater},
               {failed("tea.cold", ""), TeaError::Unknown},
               {{500, ""}, TeaError::InternalError},
               {{200, R"({"hours":3})"}, TeaError::Unknown}};
  for (const auto& test : cases) {
    // Each round registers the same path again, so the newest reply has to replace the one before
    // it.
    server.on("tea/7/black/brew", test.reply);
    EXPECT_EQ(connection.wait(tea.Brew("black", {}, {})).ErrorValue(), test.error);
  }
}

TEST_F(ServiceCalls, AreRefusedOnOtherThreads) {
  connection.login("secret-token", Pid(int64_t{12}));
  std::string refusals[2];
  std::thread other([&] {
    // The result is taken with value() and without waiting, so the refusal must be ready as soon
    // as the call returns.
    refusals[0] = tea.Brew("green", {}, {}).value().ErrorInfo()->Message;
    refusals[1] = connection.client->RequestString("tea", WebMethod::Get).value().ErrorInfo()->Message;
  });
  connection.login("next-token", Pid(int64_t{12}));  // the thread sanitizer would report if they read the session
  // The strings are written by the other thread and may be read only after this join.
  other.join();
  for (const std::string& refusal : refusals) EXPECT_NE(refusal.find(ServiceClientBase::OtherThread), refusal.npos);
  EXPECT_EQ(server.count(), 0u);
}

TEST(ServiceSettings, AreBuiltOnlyWhenTheyAreValid) {
  struct KettleSettings : Buildable<KettleSettings> {
    int32_t Litres = 1;
    void Check(MultiPreconditions& checks) const { checks.True(Litres > 0, "Litres"); }
  };
  KettleSettings settings;
  settings.Litres = 2;
  const auto built = settings.Build();
  ASSERT_TRUE(built);
  // Changing a copy must not reach the settings that were built: the copy fails its check and
  // gives null, while the built one keeps its 2 litres.
  auto other = *built;
  other.Litres = 0;
  EXPECT_EQ(other.Build(), nullptr);
  EXPECT_EQ(built->Litres, 2);
}

}  // namespace
}  // namespace sdk
