/*
 * Tests the way of log entries to the log service: stored when logged, sent in batches on a
 * heartbeat, held until the player is logged in, and kept for the next start when they fail.
 * LogPackage wires the services to a scripted client and to storages that write into maps of the
 * fixture. Destroying a package and calling start() again therefore acts like a restart with the
 * files still there. Later tests cover the unbatched LogService, the appender that feeds log lines
 * into the service, and performance metrics.
 */
#include <thread>

#include <gmock/gmock-matchers.h>

#include "sdk/core/json.h"
#include "sdk/tasks/remote_log/log_package.h"
#include "sdk/tasks/remote_log/log_service_appender.h"
#include "sdk/tasks/remote_log/package_info.h"
#include "tests/sdk/tasks/logging/log_recorder.h"

using namespace sdk;
using base::Value;

namespace {

using Lines = std::vector<std::string>;

struct Shop {
  static constexpr std::string_view FullName = "Maker.Shop.Cart";
};

// Answers requests as the test says and remembers them as "path body".
struct Client : ILogServiceClient {
  bool HasUserAuth() const override { return loggedIn; }
  bool HasInternalAuth() const override { return false; }
  std::string AppId() const override { return "42"; }
  int Snid() const override { return 7; }
  Task<Response> PostJson(std::string uri, Value body) override {
    sent.push_back(uri + " " + Json::Serialize(body));
    return answer(body);
  }
  void login() {
    loggedIn = true;
    // Raised after loggedIn is set, because held entries are sent from here at once and the login
    // has to be visible by then.
    Ready.raise();
  }
  // Empties the list, so each check sees only what was sent since the last one.
  Lines takeSent() { return std::exchange(sent, {}); }

  bool loggedIn = false;
  Lines sent;
  // Accepts everything: one status 0 for each entry of the request. Results belong to entries by
  // position, so their number has to match.
  std::function<Task<Response>(const Value&)> answer = [](const Value& body) {
    Value data = Value::list();
    for (size_t i = 0; i < body["data"].size(); ++i) data.asList().push_back(Value::map({{"status_code", 0}}));
    return base::finished(Response{true, Value::map({{"data", data}}), nullptr});
  };
};

// Files of an earlier run, kept in a test's own map.
struct Storage : IBatchedJobStorage<LogEntry> {
  explicit Storage(std::map<int, Lines>& files) : files(files) {}
  bool IsDisposed() const override { return disposed; }
  void Init() override {
    // Taken out before raising, since a handler that stores the entry again writes into this same
    // map, which must not change while it is walked through.
    const auto old = std::exchange(files, {});
    for (const auto& [id, lines] : old) {
      for (const std::string& line : lines) {
        // A line is the entry's JSON, a comma and the level. The JSON may hold commas itself, as
        // in {"a":"1, 2"},error, so only the last one separates.
        const size_t comma = line.rfind(',');
        OnJobLoaded.raise(
            serializer.Deserialize(std::string_view(line).substr(0, comma), std::string_view(line).substr(comma + 1)));
      }
    }
  }
  void Store(const LogEntry& job) override { files[batch].push_back(serializer.Serialize(job)); }
  // Closes the current batch and returns its number: the first call gives 0, and later entries are
  // stored under 1 until EndBatch(0) deletes the first.
  int BeginBatch() override { return batch++; }
  void EndBatch(int id) override { files.erase(id); }
  void Dispose() override { disposed = true; }

  // A reference to the test's map, so the entries outlive this object as files outlive a process.
  std::map<int, Lines>& files;
  LogJobSerializer serializer;
  int batch = 0;
  bool disposed = false;
};

class RemoteLog : public testing::Test {
 protected:
  // Each call builds new storages over the same two maps, while client and heartbeat are shared.
  // What an earlier package left behind is loaded again.
  std::unique_ptr<LogPackage> start() {
    return std::make_unique<LogPackage>(LogPackage::Needs{client_, heartBeat_, std::make_shared<Storage>(logCalls_),
                                                          std::make_shared<Storage>(queuedCalls_)});
  }
  void beatAfter(double seconds = 5) {
    // The clock moves first, so that the services see the new time when the beat arrives.
    clock_->advance(seconds);
    heartBeat_->Pump();
  }

  std::shared_ptr<base::ManualClock> clock_ = std::make_shared<base::ManualClock>();
  const base::Hold usesClock_ = base::useClock(clock_);
  LogRecorder log_{LogLevel::Warn};
  std::shared_ptr<Client> client_ = std::make_shared<Client>();
  std::shared_ptr<ManualHeartBeat> heartBeat_ = std::make_shared<ManualHeartBeat>();
  std::map<int, Lines> logCalls_, queuedCalls_;
};

}  // namespace

TEST_F(RemoteLog, WaitsForThePlayerAndSurvivesAKill) {
  auto package = start();
  package->Service()->Log("error", {{"a", "1, 2"}});
  // Stored during the call itself; otherwise the reset that follows would lose the entry.
  EXPECT_EQ(logCalls_.size(), 1u);
  package.reset();  // before any beat
  package = start();
  beatAfter();
  EXPECT_TRUE(client_->takeSent().empty());
  // Without a login the beat moves the entry from the log calls to the queued calls, where it
  // waits.
  EXPECT_EQ(queuedCalls_[0], Lines{R"({"a":"1, 2"},error)"});
  package.reset();  // while it waits for a login
  package = start();
  client_->loggedIn = true;
  beatAfter();
  EXPECT_EQ(client_->takeSent(), Lines{R"(log/v1/app/42/levels {"data":[{"a":"1, 2","level":"error"}]})"});
  package = start();
  beatAfter();
  // A delivered entry is no longer in either storage, so another start does not send it twice.
  EXPECT_TRUE(client_->takeSent().empty());
}

TEST_F(RemoteLog, SendsHeldEntriesAfterTheNextStartWhenTheNetworkFailedAtLogin) {
  auto package = start();
  package->Service()->Log("info", {{"m", "1"}});
  beatAfter();
  const auto goodAnswer =
      std::exchange(client_->answer, [](const Value&) { return base::finished(Client::Response{}); });
  client_->login();
  // The login alone sends the held entry, without a beat. This attempt fails, and the entry has to
  // stay stored.
  EXPECT_EQ(client_->takeSent().size(), 1u);
  package.reset();
  client_->answer = goodAnswer;
  package = start();
  beatAfter();
  EXPECT_EQ(client_->takeSent(), Lines{R"(log/v1/app/42/levels {"data":[{"m":"1","level":"info"}]})"});
  EXPECT_TRUE(queuedCalls_.empty());
}

// A stored batch may contain entries of several requests: the first to arrive must not delete the copies of the others.
TEST_F(RemoteLog, KeepsEntriesUntilTheirOwnSendHasArrived) {
  client_->loggedIn = true;
  const auto package = start();
  // Keeps the answers open, so the test decides when each request completes.
  std::vector<TaskSource<Client::Response>> waiting;
  const auto goodAnswer = client_->answer;
  client_->answer = [&](const Value&) { return waiting.emplace_back().task(); };
  package->Service()->Log(LogEntries(2500, {"info", {{"m", "1"}}}), {});
  beatAfter();
  // 2500 entries are split into requests of 2000 and 500.
  ASSERT_EQ(waiting.size(), 2u);
  const auto arrive = [&](size_t send, size_t entries) {
    // The entries themselves may be empty, since goodAnswer only counts them.
    const Value body = Value::map({{"data", Value(base::ValueList(entries))}});
    waiting[send].tryDone(goodAnswer(body).value());
  };
  arrive(0, 2000);
  // The first request has arrived, but the stored batch also covers the 500 still under way, so
  // nothing is deleted until they arrive too.
  EXPECT_EQ(logCalls_[0].size(), 2500u);
  arrive(1, 500);
  EXPECT_TRUE(logCalls_.empty());
  package->Service()->Log("info", {{"m", "2"}});
  EXPECT_TRUE(logCalls_.contains(1)) << "two sends but only one stored batch: a third batch would replace others";
}

TEST_F(RemoteLog, ModifiersGoOutWithOneBatch) {
  const auto package = start();
  client_->login();
  package->Service()->Log({{"info", {{"m", "1"}}}}, {{"a", "1"}});
  package->Service()->Log({{"info", {{"m", "2"}}}}, {{"a", "2"}, {"b", "3"}});
  beatAfter();
  package->Service()->Log("info", {{"m", "3"}});
  beatAfter();
  // Two calls before one beat share a request. Their modifiers are merged, the later value of "a"
  // replacing the earlier, and the next request starts without any.
  EXPECT_EQ(
      client_->takeSent(),
      (Lines{
          R"(log/v1/app/42/levels {"data":[{"m":"1","level":"info"},{"m":"2","level":"info"}],"modifiers":{"a":"2","b":"3"}})",
          R"(log/v1/app/42/levels {"data":[{"m":"3","level":"info"}]})"}));
  package->Service()->Log("info", {{"m", "4"}});
  package->Service()->Flush();
  EXPECT_EQ(client_->takeSent().size(), 1u) << "without a beat";
}

TEST_F(RemoteLog, RetriesFailedBatchesAndKeepsRefusedEntriesForTheNextStart) {
  client_->loggedIn = true;
  const auto package = start();
  std::vector<LogEntryDroppedCause> dropped;
  const auto subscription = package->Service()->OnCallDropped.on(
      [&](const LogEntryDroppedEventArgs& args) { dropped.push_back(args.Cause); });
  const auto goodAnswer = client_->answer;
  client_->answer = [](const Value&) { return base::finished(Client::Response{}); };
  package->Service()->Log("info", {{"m", "1"}});
  for (int i = 0; i < 6; ++i) beatAfter();
  // The first attempt and three retries; the remaining beats send nothing more.
  EXPECT_EQ(client_->takeSent().size(), 4u);
  EXPECT_EQ(dropped, std::vector{LogEntryDroppedCause::MaxRetriesReached});
  EXPECT_EQ(logCalls_.size(), 1u);  // it is sent after the next start

  // Accepts the first entry of the request and refuses the second, so "0" is done and "2" is kept.
  client_->answer = [](const Value&) {
    const Value data =
        Json::Deserialize(R"({"data":[{"status_code":0},{"status_code":7,"error_data":{"category":"x"}}]})");
    return base::finished(Client::Response{true, data, nullptr});
  };
  package->Service()->Log({{"info", {{"m", "0"}}}, {"info", {{"m", "2"}}}}, {});
  beatAfter();
  ASSERT_EQ(logCalls_.size(), 1u);
  // The refused entry and the one given up earlier now share a single batch.
  EXPECT_EQ(logCalls_.begin()->second, (Lines{R"({"m":"2"},info)", R"({"m":"1"},info)"}));

  // The task itself fails here, unlike the unsuccessful answer above, and such a batch is dropped
  // instead of retried.
  client_->answer = [](const Value&) { return base::faulted<Client::Response>(base::BadOperation("broken")); };
  package->Service()->Log("info", {{"m", "3"}});
  beatAfter();
  client_->answer = goodAnswer;
  package->Service()->Log("info", {{"m", "4"}});
  beatAfter();
  EXPECT_EQ(client_->takeSent().size(), 3u);  // the failed batch is neither repeated nor stored
  ASSERT_EQ(logCalls_.size(), 1u);
  EXPECT_EQ(logCalls_.begin()->second, (Lines{R"({"m":"1"},info)", R"({"m":"2"},info)"}));
}

// Whatever else is sent in the meantime.
TEST_F(RemoteLog, SendsWhatWasRefusedOrGivenUpAfterTheNextStart) {
  client_->loggedIn = true;
  const auto goodAnswer = client_->answer;
  const auto refuse = [](const Value&) {
    return base::finished(Client::Response{true, Json::Deserialize(R"({"data":[{"status_code":7}]})"), nullptr});
  };
  const auto fail = [](const Value&) { return base::finished(Client::Response{}); };
  // The first element spells out the function type, which lets the second be given as a plain
  // {fail}.
  for (const auto& bad : {std::function<Task<Client::Response>(const Value&)>(refuse), {fail}}) {
    auto package = start();
    client_->answer = bad;
    package->Service()->Log("info", {{"m", "waits"}});
    // Enough beats for the retries to run out, so the entry has been given up before the answers
    // turn good.
    for (int i = 0; i < 6; ++i) beatAfter();
    client_->answer = goodAnswer;
    // Successful sends close and delete batches, and the copy of the waiting entry must survive
    // that.
    for (int i = 0; i < 3; ++i) {
      package->Service()->Log("info", {{"m", "goes"}});
      beatAfter();
    }
    client_->takeSent();
    package.reset();
    package = start();
    beatAfter();
    EXPECT_EQ(client_->takeSent(), Lines{R"(log/v1/app/42/levels {"data":[{"m":"waits","level":"info"}]})"});
    package.reset();
    EXPECT_TRUE(logCalls_.empty());
  }
}

TEST_F(RemoteLog, SingleSendsReadTheirErrors) {
  LogService service(client_);
  // At most 256 entries may wait for a login. With 255 queued, a call with two is refused as a
  // whole, one more fits, and the next is refused.
  for (int i = 0; i < 255; ++i) service.Log("info", {{"m", "1"}});
  EXPECT_EQ(service.Log({{"info", {{"m", "1"}}}, {"info", {{"m", "1"}}}}, {}).value().ErrorInfo()->Message,
            "Too many log entries are queued");
  EXPECT_TRUE(service.Log("info", {{"m", "1"}}).value().IsSuccessful());
  EXPECT_FALSE(service.Log("info", {{"m", "1"}}).value().IsSuccessful());
  size_t received = 0;
  const auto subscription =
      service.QueuedLogResultsReceived.on([&](const LogBatchResult& result) { received = result.EntryResults.size(); });
  client_->login();
  // The 256 accepted entries are reported together; the refused ones are not among them.
  EXPECT_EQ(received, 256u);
  client_->takeSent();

  client_->answer = [](const Value&) {
    return base::finished(
        Client::Response{false, Json::Deserialize(R"({"error_data":{"category":"x","message":"m"}})"), nullptr});
  };
  std::string started;
  const auto begin = service.BeginLog.on([&](const LogEventArgs<Result<>>& args) { started = args.MethodName; });
  EXPECT_EQ(service.Log("info", {{"m", "1"}}).value().ErrorInfo()->Message,
            "Error: [ Category = x, Code = 0, Details = <none>, Message = m ]");
  // Raised when a call begins, with the name of the method that was used.
  EXPECT_EQ(started, "LogService.Log(level, entry)");
  service.LogPerformance(std::make_shared<PerformanceMetric>("level_up"));
  // Unset fields of this metric are sent as null, and the 7 in the path is the client's Snid.
  EXPECT_EQ(client_->takeSent(),
            (Lines{R"(log/v1/app/42/level/info {"m":"1"})",
                   R"(log/v1/app/42/perf/sn/7/client/3/metric/level_up {"levelId":null,"timestamp":null})"}));
  EXPECT_FALSE(service.Log("", {}).value().IsSuccessful());
}

TEST_F(RemoteLog, AppenderSendsLinesOfAllThreadsWithoutSecrets) {
  PackageInfo::Register("Maker.Shop", "1.2");
  client_->loggedIn = true;
  const auto package = start();
  // Belongs to the test's thread, so lines logged by the thread below wait until ProcessQueue runs
  // here.
  const auto main = std::make_shared<ManualThreadDispatcher>(true);
  Config::RegisterAppender("splunk", std::make_shared<LogServiceAppender>(nullptr, package->Service(), main));
  Config::Current()->AddLogConfig(
      std::make_shared<Config::LogConfig>(true, LogLevel::Error, "Shop|Services", std::set<std::string>{"splunk"}));
  // Joined before the queue is processed, so all lines have been handed over by then.
  std::thread([&] {
    const auto inner = std::make_exception_ptr(base::NotFound("no \"sessionToken\":\"abc123\""));
    Log<Shop>::Error(std::make_exception_ptr(base::BadOperation("outer", {inner})), "password=hunter2 failed");
    Log<Shop>::Error(std::make_exception_ptr(base::Errors({inner, inner})), "two");
    Log<Shop>::Error("sent to log/v1/app");
    Log<Shop>::Error("Storing job call: the copy of such a line");
    Log<BatchedLogService>::Error("own failure");
    Log<Shop>::Warn("not wanted");
  }).join();
  EXPECT_EQ(package->Service()->IsDisposed(), false);
  main->ProcessQueue();
  beatAfter();
  const Lines lines = client_->takeSent();
  ASSERT_EQ(lines.size(), 1u);
  // The client remembers "path body", and the path has no blank, so the body starts after the
  // first one.
  const Value body = Json::Deserialize(std::string_view(lines[0]).substr(lines[0].find(' ') + 1));
  // Six lines were logged. The Warn is below the rule's level, and lines about the sending itself
  // are held back so that they cannot cause further sends.
  ASSERT_EQ(body["data"].size(), 3u);
  const Value& first = body["data"].asList()[0];
  const auto field = [&](std::string_view key) { return std::string(first[key].asText()); };
  // Three fields are compared in one go, joined without a separator.
  EXPECT_EQ(field("logName") + field("level") + field("occurredAtTime"),
            "Maker.Shop.Carterror2024-01-02 03:04:05+00:00");
  EXPECT_EQ(field("message"), "password=*** failed");
  // The type names the outer and the inner exception, while the message is that of the inner one.
  EXPECT_EQ(field("exceptionType"), "BadOperation-NotFound");
  EXPECT_EQ(field("exceptionMessage"), "no \"sessionToken\":***");
  EXPECT_EQ(field("PackageName") + field("PackageVersion"), "Maker.Shop1.2");
  EXPECT_EQ(body["modifiers"]["DeviceClientId"], Value("AndroidPhone"));
  // Searches the whole request, not just the fields checked above.
  EXPECT_THAT(lines[0], testing::Not(testing::HasSubstr("hunter2")));
  EXPECT_THAT(lines[0], testing::Not(testing::HasSubstr("abc123")));

  // The service belongs to a thread that takes no more work, and no other thread may use it.
  main->Dispose();
  std::thread([] { Log<Shop>::Error("too late"); }).join();
  beatAfter();
  EXPECT_TRUE(client_->takeSent().empty());
}

TEST(PerformanceMetric, WritesItsFieldsInOrder) {
  PerformanceMetric level("level");
  level.Set("LevelId", "5").Set("DeviceSKU", "s");
  const Value json = level.ToJson();
  // All fields of the metric are written, although only two were set.
  EXPECT_EQ(json.size(), 16u);
  EXPECT_EQ(json.asMap().begin()->first, "buildId");
  EXPECT_EQ(json["levelId"], Value("5"));
  PerformanceMetric login("login_funnel");
  // The first pass sees the field unset, the second sees it empty after the Set at the end of the
  // loop. Both times it is left out rather than sent as null.
  for (const char* text : {"never set", "empty"}) {
    const Value fields = login.ToJson();
    EXPECT_FALSE(fields.find("confirmationMethod")) << text;
    login.Set("ConfirmationMethod", "");
  }
  EXPECT_EQ(PerformanceMetric("login_funnel").Set("ConfirmationMethod", "sms").ToJson()["confirmationMethod"],
            Value("sms"));
  EXPECT_THROW(PerformanceMetric("level").Set("Nothing", ""), base::NotFound);
}
