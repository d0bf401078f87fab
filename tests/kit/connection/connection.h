// A device's connection to the services, for the clients that are tested on it:
//
//   kit::Connection connection(backend.url());
//   connection.login("mine", player);
//   const Result<...> read = connection.wait(StorageService(connection.client).GetBlob(…));
#pragma once

#include <thread>

#include "sdk/net/service_client.h"
#include "tests/kit/wait.h"

namespace kit {

struct Connection {
  explicit Connection(const std::string& url, const std::string& appId = "7") {
    queue->adopt();  // an earlier test may have used another one
    sdk::ServicesSettings settings;
    settings.QorvaneAppId = appId;
    settings.QorvaneServiceUrl = url;
    settings.ThreadDispatcher = dispatcher;
    settings.ServiceTimeoutTimeSpan = kTimeout;
    client = std::make_shared<sdk::ServiceClient>(web, settings.Build());
  }
  Connection(const Connection&) = delete;
  ~Connection() { dispatcher->Dispose(); }  // a pending answer in it would keep both it and the client alive

  void login(const std::string& token, sdk::Pid player) {
    const auto session = std::make_shared<sdk::ServiceSession>(std::nullopt, player.ToQid(), sdk::Snid::QisGameAccount,
                                                               sdk::Snuid(player.ToString()));
    session->SetPlayerId(player);
    client->SetSession(session);
    session->SetToken(token, base::Date::fromUnixSeconds(4e9));
  }

  // Steps the main thread until the task has ended.
  template <class T>
  T wait(const sdk::Task<T>& task, Place place = Place::current()) const {
    waitUntil([&] { return task.ended(); }, [&] { step(); }, place);
    return task.value();
  }
  void step() const {
    queue->run();
    dispatcher->Update();
    std::this_thread::yield();
  }

  // Long enough for any response, however busy the machine is.
  static constexpr base::TimeSpan kTimeout{base::TimeSpan::kHour};
  static std::shared_ptr<const sdk::NetSettings> settingsWithLongTimeout() {
    auto settings = std::make_shared<sdk::NetSettings>();
    settings->DefaultTimeoutTimeSpan = kTimeout;
    return settings;
  }

  // Coroutines continue here, for all devices of a test.
  inline static const std::shared_ptr<base::LoopQueue> queue = base::LoopQueue::make();
  std::shared_ptr<sdk::FrameThreadDispatcher> dispatcher = std::make_shared<sdk::FrameThreadDispatcher>();
  std::shared_ptr<sdk::WebClientBase> web = std::make_shared<sdk::KilnWebClient>(settingsWithLongTimeout(), dispatcher);
  sdk::ServiceClientPtr client;
};

}  // namespace kit
