// The whole path of a log line: from worker threads, through the services' client and a socket, to the backend.
#include "sdk/services/log/remote_log.h"

#include <gmock/gmock-matchers.h>

#include <thread>

#include "backend/services/table.h"
#include "base/io/files.h"
#include "base/tasks/thread_queue.h"
#include "engine/scene/world.h"
#include "sdk/device/kiln_thread_dispatcher.h"
#include "tests/kit/scene/stage.h"
#include "tests/kit/wait.h"
#include "tests/sdk/tasks/logging/log_recorder.h"

using namespace sdk;

namespace {

struct Shop {};

class RemoteLogs : public testing::Test {
 protected:
  RemoteLogs() { queue->adopt(); }
  void login() {
    const auto session =
        std::make_shared<ServiceSession>(std::nullopt, Qid(int64_t{12}), Snid::QisGameAccount, Snuid("12"));
    client->SetSession(session);
    session->SetToken("secret-token", base::utcNow());
  }
  // Steps the main thread until the backend has `count` entries.
  std::vector<base::Value> received(size_t count) {
    kit::waitUntil([&] { return backend.received("logs").size() >= count; },
                   [&] {
                     queue->run();  // large bodies are packed by other threads, and continue here
                     main->Update();
                   });
    return backend.received("logs");
  }

  const std::shared_ptr<base::LoopQueue> queue = base::LoopQueue::make();
  LogRecorder log{LogLevel::Error};
  backend::Backend backend{backend::Options{}, backend::allServices()};
  std::shared_ptr<FrameThreadDispatcher> main = std::make_shared<FrameThreadDispatcher>();
  ServiceClientPtr client = [this] {
    ServicesSettings settings;
    settings.QorvaneAppId = "7";
    settings.QorvaneServiceUrl = backend.url();
    settings.ThreadDispatcher = main;
    return std::make_shared<ServiceClient>(std::make_shared<KilnWebClient>(std::make_shared<const NetSettings>(), main),
                                           settings.Build());
  }();
};

}  // namespace

TEST_F(RemoteLogs, ReachTheBackendOverHttp) {
  RemoteLog remote({.client = client, .mainThread = main});
  std::vector<std::thread> workers;
  for (int t = 0; t < 3; ++t) {
    workers.emplace_back([t] {
      for (int i = 0; i < 50; ++i) Log<Shop>::Error("line {0} of {1}, token=abc123", i, t);
    });
  }
  for (auto& worker : workers) worker.join();
  main->Update();
  EXPECT_TRUE(backend.received("logs").empty());  // not logged in
  login();
  const auto entries = received(150);
  ASSERT_EQ(entries.size(), 150u);
  std::map<std::string, int> next;  // lines of one thread keep their order
  for (const auto& entry : entries) {
    const std::string message(entry["message"].asText());
    EXPECT_THAT(message, testing::Not(testing::HasSubstr("abc123")));
    const std::string thread = message.substr(message.find(" of ") + 4, 1);
    EXPECT_TRUE(message.starts_with("line " + std::to_string(next[thread]++) + " of ")) << message;
    EXPECT_EQ(entry["level"].asText(), "error");
    EXPECT_EQ(entry["logName"].asText(), "Shop");
  }
}

TEST_F(RemoteLogs, SurviveAKill) {
  base::TempFolder before, after;
  const std::string calls = "logCalls/logCalls/LogCalls0.txt";
  {
    RemoteLog remote({.client = client, .mainThread = main, .storagePath = before.path()});
    Log<Shop>::Error("last words");
    kit::waitUntil([&] {
      return base::fileExists(before.file(calls)) &&
             base::readFile(before.file(calls)).find("last words") != std::string::npos;
    });
    // The files as a program killed at this point would leave them.
    base::makeFolder(after.file("logCalls/logCalls"));
    base::writeFile(after.file(calls), base::readFile(before.file(calls)));
  }
  RemoteLog remote({.client = client, .mainThread = main, .storagePath = after.path()});
  login();
  const auto entries = received(1);
  EXPECT_EQ(entries[0]["message"].asText(), "last words");
  EXPECT_EQ(entries[0]["logName"].asText(), "Shop");
}

// A thread that logs holds the main thread's dispatcher for a moment, and may be its last owner.
TEST_F(RemoteLogs, EndWhileWorkersLog) {
  kit::Stage stage;
  std::atomic<bool> hasEnded = false;
  std::thread worker([&] {
    while (!hasEnded) Log<Shop>::Error("in the middle");
  });
  for (int i = 0; i < 100; ++i) {
    const RemoteLog remote({.client = client, .mainThread = KilnThreadDispatcher::Make()});
    stage.frames(2);
  }
  hasEnded = true;
  worker.join();
  Config::ClearAppenders();
  stage.frame();
  EXPECT_FALSE(stage.app->world().find("Kiln Thread Dispatcher"));
}
