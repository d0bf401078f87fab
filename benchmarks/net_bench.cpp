// Calls to the services, over real sockets.
#include <curl/curl.h>

#include <thread>

#include "backend/front/http_server.h"
#include "benchmarks/bench.h"
#include "sdk/net/service_client.h"
#include "sdk/tasks/logging/config.h"

namespace {

using bench::Comparison;

// The label of the comparison below says 1,000, so the two have to change together.
constexpr int kCalls = 1000;

struct Services {
  backend::Loop loop;
  backend::HttpServer server{loop, 0, [](const backend::Request&) { return backend::Response{200, R"({"a":1})"}; }};
  std::shared_ptr<sdk::FrameThreadDispatcher> dispatcher = std::make_shared<sdk::FrameThreadDispatcher>();
  // Members are initialised in the order of their declaration. This initialiser reads server and
  // dispatcher, so both have to stay above it.
  std::shared_ptr<sdk::ServiceClient> client = [this] {
    sdk::ServicesSettings settings;
    settings.QorvaneAppId = "7";
    settings.QorvaneServiceUrl = server.url() + "/";
    settings.ThreadDispatcher = dispatcher;
    return std::make_shared<sdk::ServiceClient>(
        std::make_shared<sdk::KilnWebClient>(std::make_shared<const sdk::NetSettings>(), dispatcher), settings.Build());
  }();

  static Services& get() {
    static Services instance;
    return instance;
  }

  void call() {
    const auto before = sdk::Config::Current();
    // An empty list of rules is in force while the calls run; the former configuration returns
    // once all have ended.
    sdk::Config::SetCurrent(std::make_shared<sdk::Config>(std::vector<sdk::Config::Rule>{}));
    int open = kCalls;
    for (int i = 0; i < kCalls; ++i) {
      // The callback changes a local variable by reference, so call() must not return before the
      // last one has run. The loop below makes sure of that.
      client->RequestString("path", sdk::WebMethod::Post, "{}").onEnd([&open] { --open; });
    }
    while (open > 0) {
      dispatcher->Update();
      std::this_thread::sleep_for(std::chrono::milliseconds(1));
    }
    sdk::Config::SetCurrent(before);
  }

  // The same with only the underlying library.
  void plain() {
    // The multi handle outlives a run, because it holds libcurl's pool of connections: later runs
    // find open ones, as a long-lived client does.
    static CURLM* multi = [] {
      CURLM* handle = curl_multi_init();
      curl_multi_setopt(handle, CURLMOPT_MAX_TOTAL_CONNECTIONS, 128L);
      return handle;
    }();
    const std::string url = server.url() + "/path";
    for (int i = 0; i < kCalls; ++i) {
      CURL* handle = curl_easy_init();
      curl_easy_setopt(handle, CURLOPT_URL, url.c_str());
      curl_easy_setopt(handle, CURLOPT_POSTFIELDS, "{}");
      curl_easy_setopt(handle, CURLOPT_NOPROXY, "*");
      // Returning the full size tells libcurl that the bytes were taken. Without this callback it
      // would print every answer to stdout, among the figures.
      curl_easy_setopt(
          handle, CURLOPT_WRITEFUNCTION, +[](char*, size_t size, size_t count, void*) { return size * count; });
      curl_multi_add_handle(multi, handle);
    }
    // Starts at 1 only to enter the loop; curl_multi_perform then sets the real number of
    // unfinished transfers.
    for (int running = 1; running > 0;) {
      curl_multi_perform(multi, &running);
      int left = 0;
      while (const CURLMsg* message = curl_multi_info_read(multi, &left)) {
        // The message is no longer valid once its handle is removed, so the handle is read from it
        // first.
        CURL* handle = message->easy_handle;
        curl_multi_remove_handle(multi, handle);
        curl_easy_cleanup(handle);
      }
      // Sleeps until a socket is ready, 100 ms at most, instead of spinning. After the last
      // transfer there is nothing to wait for.
      if (running > 0) curl_multi_poll(multi, nullptr, 0, 100, nullptr);
    }
  }
};

const Comparison calls(
    "1,000 services calls at once", "libcurl alone", 1, [] { Services::get().call(); },
    [] { Services::get().plain(); });

}  // namespace
