// Strangers on the same machine may open connections and send anything; the game is still served.
#include "backend/front/http_server.h"

#include <gtest/gtest.h>
#include <sys/resource.h>

#include <atomic>
#include <thread>

#include "backend/front/fair_share.h"
#include "backend/front/greeting.h"
#include "backend/front/steps.h"
#include "base/io/files.h"
#include "base/tasks/clock.h"
#include "base/text/text.h"
#include "tests/kit/ask.h"
#include "tests/kit/stranger.h"
#include "tests/kit/wait.h"

namespace backend {
namespace {

using kit::Stranger;

std::string ask(const HttpServer& server) {
  base::HttpCall call;
  call.url = server.url() + "/question";
  call.timeoutSeconds = 10;
  return kit::ask(std::move(call)).text;
}

const HttpServer::Answer kAnswer = [](const Request& request) { return Reply{200, request.path}; };

// The caller's name is in a header.
const HttpServer::Admit kByName = [](const Request& head) {
  return BodyLimits{.who = std::string(head.header("Name"))};
};
std::unique_ptr<Stranger> callAs(const std::string& name, const HttpServer& server, const std::string& path = "") {
  return std::make_unique<Stranger>(server.port(),
                                    "GET /" + path + " HTTP/1.0\r\nHost: localhost\r\nName: " + name + "\r\n\r\n");
}

TEST(HttpServer, AnswersThoughOthersOnlyHoldTheLine) {
  Loop loop;
  HttpServer server(loop, 0, kAnswer, {}, {.connections = 20, .freshSeconds = 0});
  std::vector<std::unique_ptr<Stranger>> silent;
  for (int i = 0; i < 300; ++i) {
    silent.push_back(std::make_unique<Stranger>(server.port(), i % 2 ? "" : "GET / HTTP/1.1\r\nHost: "));
  }
  EXPECT_EQ(ask(server), "question");
  EXPECT_EQ(silent.front()->hear(), "") << "the oldest connection must be closed";
}

// To make room, it may close a connection whose answer was written a moment ago.
TEST(HttpServer, MakesRoomWhileItAnswers) {
  Loop loop;
  HttpServer server(loop, 0, kAnswer, {}, {.connections = 1, .freshSeconds = 0});
  std::string calls;
  for (int i = 0; i < 20; ++i) calls += "GET / HTTP/1.1\r\nHost: localhost\r\n\r\n";
  for (int i = 0; i < 20; ++i) {
    std::vector<std::unique_ptr<Stranger>> strangers;
    for (int k = 0; k < 100; ++k) strangers.push_back(std::make_unique<Stranger>(server.port(), calls));
  }
  kit::waitUntil([&] { return ask(server) == "question"; });
}

// A connection that waits for an answer is not idle, so the newest one would have to make room each time.
TEST(HttpServer, HearsOutWhoHasJustComeWhenAllOthersWait) {
  Loop loop;
  std::atomic<int> waiting = 0;
  HttpServer server(loop, 0,
                    [&](const Request& request) {
                      if (request.path == "question") return Reply{200, "answer"};
                      ++waiting;
                      return Reply{.delivery = {.never = true}};
                    },
                    {}, {.connections = 3, .freshSeconds = 600});
  std::vector<std::unique_ptr<Stranger>> strangers;
  const auto come = [&] {
    strangers.push_back(std::make_unique<Stranger>(server.port(), "GET /wait HTTP/1.0\r\nHost: localhost\r\n\r\n"));
    kit::waitUntil([&] { return waiting == static_cast<int>(strangers.size()); });
  };
  for (int i = 0; i < 3; ++i) come();
  Stranger player(server.port(), "GET /question HTTP/1.0\r\n");
  come();
  player.say("Host: localhost\r\n\r\n");
  EXPECT_TRUE(player.hear().ends_with("answer"));
}

TEST(HttpServer, WaitsForNobodyForEver) {
  Loop loop;
  HttpServer server(loop, 0, kAnswer, {}, {.idleSeconds = 0.1, .headSeconds = 0.1, .bodySeconds = 0.1});
  for (const char* words : {"", "GET / HT", "POST / HTTP/1.1\r\nHost: localhost\r\nContent-Length: 5\r\n\r\nab"}) {
    EXPECT_EQ(Stranger(server.port(), words).hear(), "") << words;
  }
}

TEST(HttpServer, KeepsNoCrowdThatNeverStopsSending) {
  Loop loop;
  HttpServer server(loop, 0, kAnswer, {}, {.connections = 3, .unfinished = 5, .headSeconds = 600, .freshSeconds = 600});
  std::vector<std::unique_ptr<Stranger>> talking;
  for (int i = 0; i < 10; ++i) talking.push_back(std::make_unique<Stranger>(server.port(), "GET / HT"));
  EXPECT_EQ(talking.front()->hear(), "");
}

TEST(HttpServer, TakesNoMoreThanItHasRoomFor) {
  Loop loop;
  HttpServer server(loop, 0, kAnswer,
                    [](const Request& head) {
                      return BodyLimits{head.path == "large" ? 1000u : 10u, 1000, {}};
                    },
                    {.held = 1500});
  const auto post = [&](const std::string& path, size_t sent = 0, size_t size = 900) {
    return "POST /" + path + " HTTP/1.0\r\nHost: localhost\r\nContent-Length: " + std::to_string(size) +
           "\r\nExpect: 100-continue\r\n\r\n" + std::string(sent, 'x');
  };
  EXPECT_TRUE(Stranger(server.port(), post("small")).hear().starts_with("HTTP/1.1 413"));
  std::vector<std::unique_ptr<Stranger>> promises;
  for (int i = 0; i < 5; ++i) promises.push_back(std::make_unique<Stranger>(server.port(), post("large")));
  for (const auto& one : promises)
    EXPECT_TRUE(one->hearSome().starts_with("HTTP/1.1 100"))
        << "requests that only announce a body must not use up memory";
  Stranger first(server.port(), post("large", 899));
  EXPECT_TRUE(first.hearSome().starts_with("HTTP/1.1 100"));
  EXPECT_TRUE(Stranger(server.port(), post("large", 700, 700)).hear().ends_with("large"));
  EXPECT_EQ(first.hear(), "") << "the connection that holds the most is closed";
  EXPECT_EQ(ask(server), "question");
}

// Whatever is written to such a connection, the server must not wait until there is room for it.
TEST(HttpServer, WaitsForNobodyWhoDoesNotRead) {
  Loop loop;
  HttpServer server(loop, 0, kAnswer);
  std::string words;
  for (int i = 0; i < 200; ++i)
    words += "GET /a HTTP/1.1\r\nHost: localhost\r\nExpect: 100-continue\r\nContent-Length: 0\r\n\r\n";
  std::vector<std::unique_ptr<Stranger>> deaf;
  for (int i = 0; i < 5; ++i) {
    deaf.push_back(std::make_unique<Stranger>(server.port()));
    deaf.back()->pour(words);
    ASSERT_EQ(ask(server), "question") << i;
  }
}

TEST(HttpServer, KeepsNoMoreThanItHasRoomForOfWhatNobodyReads) {
  constexpr size_t kAnswerSize = 20u << 20;  // more than the system buffers
  Loop loop;
  HttpServer server(loop, 0,
                    [](const Request& request) {
                      return Reply{200, request.path == "large" ? std::string(kAnswerSize, 'x') : request.path};
                    },
                    kByName, {.held = 3 * kAnswerSize});
  const std::string large = "GET /large HTTP/1.0\r\nHost: localhost\r\n";
  Stranger player(server.port(), large + "Name: mina\r\n\r\n");
  EXPECT_TRUE(player.hearSome().starts_with("HTTP/1.1 200"));
  std::vector<std::unique_ptr<Stranger>> deaf;
  for (int i = 0; i < 6; ++i) {
    deaf.push_back(std::make_unique<Stranger>(server.port(), large + "\r\n"));
    EXPECT_EQ(ask(server), "question");
  }
  size_t cut = 0;
  for (const auto& one : deaf) cut += one->hear().size() < kAnswerSize;
  EXPECT_GE(cut, 4u);
  EXPECT_GT(player.hear().size(), kAnswerSize - 1000)
      << "the connection that holds the most is closed, not the first one";
}

TEST(HttpServer, CutsOffPiecesWhoseHeadNeverEnds) {
  Loop loop;
  HttpServer server(loop, 0, kAnswer);
  Stranger one(server.port(), "POST /a HTTP/1.1\r\nHost: localhost\r\nTransfer-Encoding: chunked\r\n\r\n5;");
  one.pour(std::string(100'000, 'a'));
  one.hear();  // until the server closes the connection
}

// A new release may arrive while somebody still reads the old one.
TEST(HttpServer, SendsFilesPieceByPiece) {
  const base::TempFolder folder;
  std::string bytes;
  for (int i = 0; i < 300'000; ++i) bytes += std::to_string(i);
  base::writeFile(folder.file("new"), bytes);
  Loop loop;
  HttpServer server(loop, 0, [&](const Request& request) {
    return ranged({.file = FilePart{folder.file("new"), 0, bytes.size()}}, request);
  });
  const auto get = [&](const std::string& more) {
    const std::string all = Stranger(server.port(), "GET / HTTP/1.0\r\nHost: localhost\r\n" + more + "\r\n").hear();
    return all.substr(std::min(all.size(), all.find("\r\n\r\n") + 4));
  };
  EXPECT_EQ(get(""), bytes);
  EXPECT_EQ(get("Range: bytes=70000-200000\r\n"), bytes.substr(70000, 130001));
  base::writeFile(folder.file("new"), "shorter");
  EXPECT_LT(get("").size(), bytes.size()) << "the connection breaks, so the caller retries";
}

// Bytes may still arrive from a connection that was just dropped: they take up no room.
TEST(HttpServer, HasItsRoomBackWhenAllHaveGone) {
  Loop loop;
  HttpServer server(loop, 0, kAnswer, {}, {.held = 1'000'000});
  const std::string words = "POST / HTTP/1.0\r\nHost: localhost\r\nContent-Length: 900001\r\n\r\n";
  for (int round = 0; round < 10; ++round) {
    std::vector<std::jthread> strangers;
    for (int i = 0; i < 8; ++i) {
      strangers.emplace_back([&] { Stranger(server.port(), words + std::string(900'000, 'x')); });
    }
  }
  kit::waitUntil(  // the last connections may still be open
      [&] { return Stranger(server.port(), words + std::string(900'001, 'x')).hear().starts_with("HTTP/1.1 200"); });
}

// Whatever one caller wants done, the others get ten of eleven seconds.
TEST(FairShare, KeepsOneFromTakingTheTimeOfAll) {
  constexpr base::TimeSpan kMillisecond{base::TimeSpan::kMillisecond};
  for (const int64_t piece : {1, 5, 20, 300}) {
    FairShare shares;
    base::TimeSpan now = kMillisecond, greedy, free;
    while (now < kMillisecond * 60'000) {
      shares.used("others", now, {kMillisecond / 20});
      if (now >= free && (free = now + shares.wait("greedy", now)) == now) {
        now = now + kMillisecond * piece;
        greedy = greedy + kMillisecond * piece;
        shares.used("greedy", now, {kMillisecond * piece});
      }
      now = now + kMillisecond;
    }
    EXPECT_LT(greedy, kMillisecond * (60'000 / 11 + 20 + piece)) << piece;
    EXPECT_GT(greedy, kMillisecond * 4'000) << piece;
    EXPECT_EQ(shares.wait("others", now), base::TimeSpan());
    shares.used("greedy", now, {kMillisecond * 5'000});
    EXPECT_EQ(shares.wait("greedy", now + kMillisecond * 1'001), base::TimeSpan()) << "no one else is waiting";
  }
}

TEST(HttpServer, ServesOthersWhileALongAnswerIsMade) {
  Loop loop;
  bool asked = false;
  HttpServer server(loop, 0, [&](const Request& request) {
    asked = asked || request.path == "question";
    if (request.path == "question") return Reply{200, "short"};
    return Reply{.more = [&](bool) { return asked ? std::optional(Reply{200, "long"}) : std::nullopt; }};
  });
  Stranger patient(server.port(), "GET /long HTTP/1.0\r\nHost: localhost\r\n\r\n");
  EXPECT_EQ(ask(server), "short");
  EXPECT_TRUE(patient.hear().ends_with("long"));
}

// `count` changes on the loop's thread.
void waitFor(Loop& loop, const int& count, int value) {
  kit::waitUntil([&] {
    bool isThere = false;
    loop.call([&] { isThere = count == value; });
    return isThere;
  });
}

// Otherwise sixty small requests for large answers would use 1.4 GB.
TEST(HttpServer, KeepsNoMoreThanItHasRoomForOfUnfinishedAnswers) {
  Loop loop;
  bool isReady = false;
  int begun = 0, dropped = 0;
  HttpServer server(loop, 0,
                    [&](const Request& request) {
                      const auto keeps = std::make_shared<size_t>(0);
                      const auto more = [&, keeps, size = std::stoul(request.path)](bool listens) {
                        if (*keeps == 0) ++begun;
                        *keeps = size;
                        if (!listens) ++dropped;
                        return isReady || !listens ? std::optional(Reply{200, "long"}) : std::nullopt;
                      };
                      return Reply{.more = more, .keeps = keeps};
                    },
                    kByName, {.held = 1000});
  const auto player = callAs("mina", server, "400");
  waitFor(loop, begun, 1);
  std::vector<std::unique_ptr<Stranger>> greedy;
  for (int i = 0; i < 4; ++i) {
    greedy.push_back(callAs("greedy", server, "500"));
    waitFor(loop, begun, i + 2);
  }
  waitFor(loop, dropped, 3);
  loop.call([&] { isReady = true; });
  EXPECT_TRUE(player->hear().ends_with("long"));
  EXPECT_EQ(dropped, 3);
}

// Strangers may have created their accounts before a player begins.
TEST(HttpServer, WhenFullKeepsThePlayerWhoCameLast) {
  Loop loop;
  bool isReady = false;
  int begun = 0;
  HttpServer server(loop, 0,
                    [&](const Request&) {
                      const auto more = [&, isNew = true](bool listens) mutable {
                        begun += std::exchange(isNew, false);
                        return isReady || !listens ? std::optional(Reply{200, "long"}) : std::nullopt;
                      };
                      return Reply{.more = more, .keeps = std::make_shared<size_t>(20'000)};
                    },
                    kByName, {.held = 100'000});
  std::vector<std::unique_ptr<Stranger>> callers;
  for (int i = 1; i <= 6; ++i) {
    callers.push_back(callAs(std::to_string(i), server));
    waitFor(loop, begun, i);
  }
  loop.call([&] { isReady = true; });
  EXPECT_EQ(callers.front()->hear(), "");
  EXPECT_TRUE(callers.back()->hear().ends_with("long"));
}

// A call that waits for another one does nothing until then, or until its client has disconnected.
TEST(HttpServer, LetsCallsWaitForEachOther) {
  Loop loop;
  bool isFree = false;
  int looked = 0, dropped = 0;
  HttpServer server(loop, 0, [&](const Request&) {
    return Reply{.more = [&](bool listens) {
      ++looked;
      if (!listens) ++dropped;
      return isFree || !listens ? Reply{200, "done"} : Reply{.rests = [&] { return !isFree; }, .yields = true};
    }};
  });
  const std::string call = "GET / HTTP/1.0\r\nHost: localhost\r\n\r\n";
  auto leaving = std::make_unique<Stranger>(server.port(), call);
  waitFor(loop, looked, 1);
  leaving.reset();
  waitFor(loop, dropped, 1);
  Stranger patient(server.port(), call);
  waitFor(loop, looked, 3);
  loop.call([&] { isFree = true; });
  EXPECT_TRUE(patient.hear().ends_with("done"));
  EXPECT_EQ(looked, 4);
}

// The services that would have to go on with it may have ended, too.
TEST(HttpServer, GoesOnWithNoCallOnceItHasEnded) {
  Loop loop;
  int late = 0;
  std::atomic<bool> isLookedAt = false;
  auto service = std::make_shared<int>();
  const auto more = [&, service = std::weak_ptr(service)](bool) {
    late += service.expired();
    return Reply{.rests = [&] {
      isLookedAt = true;
      isLookedAt.notify_all();
      std::this_thread::sleep_for(std::chrono::milliseconds(50));  // meanwhile, the server is told to end
      return false;
    }};
  };
  auto server = std::make_unique<HttpServer>(loop, 0, [service, more](const Request&) { return Reply{.more = more}; });
  service.reset();
  const Stranger caller(server->port(), "GET / HTTP/1.0\r\nHost: localhost\r\n\r\n");
  isLookedAt.wait(false);
  server.reset();
  for (int i = 0; i < 5; ++i) loop.call([] {});
  EXPECT_EQ(late, 0);
}

// An ordinary game never loses a call, however many others there are.
TEST(HttpServer, InACrowdEndsTheOldestCallOfWhoeverHasTooMany) {
  Loop loop;
  bool isFree = false;
  int begun = 0;
  HttpServer server(loop, 0,
                    [&](const Request& request) {
                      if (request.path == "question") return Reply{200, "answer"};
                      ++begun;
                      return Reply{.more = [&](bool) {
                        return isFree ? Reply{200, "done"} : Reply{.rests = [&] { return !isFree; }, .yields = true};
                      }};
                    },
                    kByName, {.crowd = 31});
  std::vector<std::unique_ptr<Stranger>> calls;
  const auto open = [&](const std::string& name, int count) {
    for (int i = 0; i < count; ++i) {
      calls.push_back(callAs(name, server, "long"));
      waitFor(loop, begun, static_cast<int>(calls.size()));
    }
  };
  open("1", 10);
  open("2", 11);
  open("3", 10);
  EXPECT_EQ(ask(server), "answer");
  EXPECT_EQ(calls[10]->hear(), "");
  loop.call([&] { isFree = true; });
  for (size_t i = 0; i < calls.size(); ++i) EXPECT_TRUE(i == 10 || calls[i]->hear().ends_with("done")) << "call " << i;
}

// The steps of long answers take turns with new requests.
TEST(HttpServer, MakesNobodyWaitForTheEndOfLongAnswers) {
  const auto clock = std::make_shared<base::ManualClock>();
  const base::Hold usesClock = FairShare::useClock(clock);
  Loop loop;
  constexpr int kLong = 20;
  int steps = 0, before = 0;
  std::atomic<int> begun = 0;
  HttpServer server(
      loop, 0,
      [&](const Request& request) {
        if (request.path == "mina") return Reply{200, ""};
        if (request.path == "question") return Reply{200, std::to_string(steps - before)};
        ++begun;
        return Reply{.more = [&](bool) {
          ++steps;
          clock->advance(0.005);
          return std::optional<Reply>();
        }};
      },
      [&](const Request& head) {
        if (head.path == "question") before = steps;
        return BodyLimits{.who = head.path == "mina" ? "mina" : ""};
      });
  const std::string end = " HTTP/1.0\r\nHost: localhost\r\n\r\n";
  const auto playOn = [&] {  // alone, strangers may use all of the time
    clock->advance(0.001);
    Stranger(server.port(), "GET /mina" + end).hear();
  };
  clock->advance(1.0);
  playOn();
  std::vector<std::unique_ptr<Stranger>> strangers;
  for (int i = 0; i < kLong; ++i) strangers.push_back(std::make_unique<Stranger>(server.port(), "GET /long" + end));
  kit::waitUntil([&] { return begun == kLong; }, playOn);
  base::HttpRequest newcomer({.url = server.url() + "/question"});
  newcomer.send();
  kit::waitUntil([&] { return newcomer.isDone(); }, playOn);
  EXPECT_LE(std::stoi(newcomer.bytes()), kLong);
}

// They could keep all newcomers out, as only so many strangers may be inside.
TEST(HttpServer, LetsNoStrangerAskAgainWhileOthersWaitOutside) {
  std::atomic<int> open = 0;
  std::atomic<bool> isBusy = true;
  Loop loop;
  HttpServer server(loop, 0, [&](const Request& request) {
    if (request.path != "long") return Reply{200, request.path};
    ++open;
    return Reply{.more = [&](bool) { return isBusy ? std::nullopt : std::optional(Reply{200}); }};
  });
  const std::string end = "\r\nHost: localhost\r\n\r\n";
  Stranger greedy(server.port(), "GET /first HTTP/1.1" + end);
  EXPECT_TRUE(greedy.hearSome().ends_with("first"));
  std::vector<std::unique_ptr<Stranger>> busy;
  for (int i = 0; i < 100; ++i) busy.push_back(std::make_unique<Stranger>(server.port(), "GET /long HTTP/1.0" + end));
  kit::waitUntil([&] { return open == 100; });
  Stranger newcomer(server.port(), "GET /hello HTTP/1.0" + end);
  kit::waitUntil([&] {
    greedy.say("GET /more HTTP/1.1" + end);
    return greedy.hearSome().find("Connection: close") != std::string::npos;
  });
  isBusy = false;
  EXPECT_TRUE(newcomer.hear().ends_with("hello"));
}

// Only callers who enter make others leave.
TEST(HttpServer, IsNotShutWhenThoseInsideHaveAllDescriptors) {
  Loop loop;
  HttpServer server(loop, 0, kAnswer);
  std::vector<std::unique_ptr<Stranger>> idle;
  for (int i = 0; i < 140; ++i) {
    idle.push_back(std::make_unique<Stranger>(server.port(), "GET /hello HTTP/1.1\r\nHost: localhost\r\n\r\n"));
    ASSERT_TRUE(idle.back()->hearSome().ends_with("hello"));
  }
  rlimit before{};
  ::getrlimit(RLIMIT_NOFILE, &before);
  rlimit few = before;
  few.rlim_cur = 400;
  ::setrlimit(RLIMIT_NOFILE, &few);
  const base::Hold afterwards([&] { ::setrlimit(RLIMIT_NOFILE, &before); });
  EXPECT_EQ(ask(server), "question");
}

// A few thousand accounts that ask again and again would otherwise never let anybody else in.
TEST(HttpServer, LetsNoPlayerAskAgainWhileManyOthersWaitOutside) {
  Loop loop;
  HttpServer server(loop, 0, kAnswer, kByName, {.connections = 2, .freshSeconds = 600},
                    [](const Request& whole) { return std::string(whole.header("Name")); });
  Stranger greedy(server.port());
  kit::waitUntil([&] {
    std::vector<std::unique_ptr<Stranger>> others;
    for (int i = 0; i < 300; ++i) others.push_back(callAs("player " + std::to_string(i), server));
    greedy.say("GET /more HTTP/1.1\r\nHost: localhost\r\nName: greedy\r\n\r\n");
    return greedy.hearSome().find("Connection: close") != std::string::npos;
  });
}

// A single step of a packed request can be long, and each of a hundred players may have one.
TEST(HttpServer, ServesOthersBetweenAnyTwoPackedRequests) {
  constexpr int kPlayers = 60;
  const base::Hold usesClock = FairShare::useClock(std::make_shared<base::ManualClock>());
  Loop loop;
  int steps = 0, before = 0;
  std::set<std::string> begun;
  HttpServer server(
      loop, 0,
      [&](const Request& request) {
        if (request.path == "question") return Reply{200, std::to_string(steps - before)};
        return Reply{.more = [&, name = request.path](bool) {
          ++steps;
          begun.insert(name);
          return std::optional<Reply>();
        }};
      },
      [&](const Request& head) {
        if (head.path == "question") before = steps;
        return BodyLimits{.who = head.path, .staysPacked = head.path != "question"};
      });
  std::vector<std::unique_ptr<Stranger>> players;
  for (int i = 0; i < kPlayers; ++i) {
    players.push_back(std::make_unique<Stranger>(
        server.port(), "POST /" + std::to_string(i) + " HTTP/1.0\r\nHost: localhost\r\nContent-Length: 1\r\n\r\nx"));
  }
  kit::waitUntil([&] {
    size_t count = 0;
    loop.call([&] { count = begun.size(); });
    return count == kPlayers;
  });
  EXPECT_LT(std::stoi(ask(server)), kPlayers / 2);
}

// A call "who/kind/seconds" keeps this server busy for so long, "who/kind/seconds/steps" several times for so long. The
// answer says how many calls were served before it.
class BusyServer {
 public:
  struct Caller {
    std::unique_ptr<Stranger> line;
    std::string call;
  };

  Caller comes(const std::string& call) {
    Caller caller{std::make_unique<Stranger>(server_.port()), call};
    calls(caller, call);
    return caller;
  }
  void calls(const Caller& caller, const std::string& call) {
    caller.line->say(words(call));
    ASSERT_NE(caller.line->hearSome(), "");
  }
  // All of them call at the same moment, as they said when they came. Returns how many are served before the last one.
  int servedBeforeTheLast(const std::vector<Caller>& callers) {
    loop_.call([&] {
      served_ = 0;
      for (const Caller& caller : callers) caller.line->say(words(caller.call));
    });
    return servedBefore(callers.back());
  }
  static int servedBefore(const Caller& caller) {
    const std::string answer = caller.line->hearSome();
    return std::stoi(answer.substr(answer.rfind('\n') + 1));
  }

  const std::shared_ptr<base::ManualClock> clock = std::make_shared<base::ManualClock>();

 private:
  static std::string words(const std::string& call) { return "GET /" + call + " HTTP/1.1\r\nHost: localhost\r\n\r\n"; }

  const base::Hold usesClock_ = FairShare::useClock(clock);
  Loop loop_;
  int served_ = 0;
  HttpServer server_{loop_, 0,
                     [this](const Request& request) {
                       const auto parts = base::split(request.path, "/");
                       const auto step = [this, seconds = std::stod(parts[2]),
                                          left = parts.size() > 3 ? std::stoi(parts[3]) : 1](bool) mutable {
                         clock->advance(seconds);
                         return --left > 0 ? std::nullopt : std::optional(Reply{200, std::to_string(served_++)});
                       };
                       return parts.size() > 3 ? Reply{.more = step} : *std::function(step)(true);
                     },
                     [](const Request& head) {
                       const auto parts = base::split(head.path, "/");
                       return BodyLimits{.who = parts[0] == "stranger" ? "" : parts[0],
                                         .kind = parts[1],
                                         .staysPacked = parts.size() > 3};
                     }};
};

// Strangers share one line, while thirty players call again as soon as they are answered.
TEST(HttpServer, ServesStrangersAsOftenAsAllPlayers) {
  constexpr int kPlayers = 30, kStrangers = 20, kCalls = 20;
  BusyServer server;
  std::vector<BusyServer::Caller> callers;
  for (int i = 0; i < kPlayers + kStrangers; ++i) {
    const std::string call = i < kPlayers ? std::to_string(i) + "/short/0" : "stranger/short/0";
    callers.push_back(server.comes(call));
    for (int more = 1; more < kCalls && i < kPlayers; ++more)
      callers.back().call += " HTTP/1.1\r\nHost: localhost\r\n\r\nGET /" + call;
  }
  int most = server.servedBeforeTheLast(callers);
  for (int i = kPlayers; i < kPlayers + kStrangers - 1; ++i)
    most = std::max(most, BusyServer::servedBefore(callers[static_cast<size_t>(i)]));
  EXPECT_LT(most, kPlayers * kCalls / 3);
}

// Such a call costs a caller nothing, and hundreds may ask at the same moment.
TEST(HttpServer, ServesOthersBetweenAnyTwoLongCalls) {
  constexpr int kPlayers = 60;
  BusyServer server;
  std::vector<BusyServer::Caller> callers;
  for (int i = 0; i <= kPlayers; ++i) {
    callers.push_back(server.comes(i == 0 ? "first/long/0.05" : "all/question/0"));
    if (i < kPlayers) callers.back().call = std::to_string(i) + "/long/0.05";
  }
  EXPECT_LT(server.servedBeforeTheLast(callers), kPlayers / 4);
}

// Somebody who opens the game meanwhile must not queue behind a hundred callers who have long kept the server busy.
TEST(HttpServer, ServesFirstCallsBeforeThoseOfCallersWhoCauseMuchWork) {
  constexpr int kPlayers = 60;
  BusyServer server;
  std::vector<BusyServer::Caller> callers;
  for (int i = 0; i < kPlayers; ++i) callers.push_back(server.comes(std::to_string(i) + "/long/0.05"));
  callers.push_back(server.comes("hello/hello/0.05"));
  callers.back().call = "newcomer/long/0.05";
  EXPECT_LT(server.servedBeforeTheLast(callers), kPlayers / 4);
}

// Thirty callers have kept the server busy, though their latest calls were short. A newcomer must not wait until each
// of them has had another turn.
TEST(HttpServer, ServesFirstWhoHasCausedTheLeastWork) {
  constexpr int kPlayers = 30;
  BusyServer server;
  std::vector<BusyServer::Caller> callers;
  for (int i = 0; i < kPlayers; ++i) callers.push_back(server.comes(std::to_string(i) + "/batch/0.06"));
  for (int round = 0; round < 8; ++round) {
    server.clock->advance(0.5);
    for (auto& caller : callers) {
      caller.call = caller.call.substr(0, caller.call.rfind('/')) + "/0.005";
      server.calls(caller, caller.call);
    }
  }
  server.clock->advance(0.5);
  callers.push_back(server.comes("other/batch/0.06"));
  callers.back().call = "newcomer/batch/0.005";
  EXPECT_LE(server.servedBeforeTheLast(callers), kPlayers / 4);
}

// Strangers can found hundreds of cities, and then send batches that cause less work than founding the next one.
TEST(HttpServer, ServesNewcomersBeforeCallersWhoHaveJustBegun) {
  constexpr int kPlayers = 60;
  BusyServer server;
  std::vector<BusyServer::Caller> callers;
  server.comes("first/batch/0.005");
  for (int i = 0; i < kPlayers; ++i) {
    callers.push_back(server.comes(std::to_string(i) + "/city/0.006"));
    callers.back().call = std::to_string(i) + "/batch/0.005";
  }
  callers.push_back(server.comes("hello/hello/0"));
  callers.back().call = "newcomer/city/0.006";
  EXPECT_LT(server.servedBeforeTheLast(callers), kPlayers / 4);
}

// Hundreds of new accounts found their cities while a player opens the game again and then sends many actions.
TEST(HttpServer, ServesAnOldPlayerBetweenManyNewOnes) {
  constexpr int kPlayers = 60;
  BusyServer server;
  std::vector<BusyServer::Caller> callers;
  server.comes("300/batch/0.006");
  for (int i = 0; i <= kPlayers; ++i) {
    callers.push_back(server.comes(i < kPlayers ? "hello/hello/0" : "100/start/0.001"));
    callers.back().call = i < kPlayers ? std::to_string(200 + i) + "/batch/0.006" : "100/batch/0.006/3";
  }
  EXPECT_LT(server.servedBeforeTheLast(callers), kPlayers * 3 / 4);
}

// A device gives back a lost city, which takes long, while hundreds of new accounts send batches.
TEST(HttpServer, ServesRareKindsOfCallsBetweenManyOfOneKind) {
  constexpr int kPlayers = 60;
  BusyServer server;
  std::vector<BusyServer::Caller> callers;
  server.comes("first/lost/0.03");
  for (int i = 0; i < kPlayers; ++i) callers.push_back(server.comes(std::to_string(i) + "/batch/0.005"));
  callers.push_back(server.comes("returning/batch/0.02"));
  callers.back().call = "returning/lost/0.03";
  EXPECT_LT(server.servedBeforeTheLast(callers), kPlayers / 4);
}

// An attacker can create an account for each heavy request.
TEST(HttpServer, ServesActivePlayersBeforeNewcomersWithHeavyRequests) {
  constexpr int kPlayers = 60;
  BusyServer server;
  std::vector<BusyServer::Caller> callers;
  for (int i = 0; i < kPlayers; ++i) {
    callers.push_back(server.comes("hello/hello/0"));
    callers.back().call = "new" + std::to_string(i) + "/batch/0.05";
  }
  BusyServer::Caller active = server.comes("active/batch/0.006");
  for (int i = 0; i < 30; ++i) {
    server.clock->advance(0.2);
    server.calls(active, active.call);
    server.comes(std::to_string(i) + "/batch/0.05");
  }
  callers.push_back(std::move(active));
  EXPECT_LT(server.servedBeforeTheLast(callers), kPlayers / 4);
}

// Otherwise each new account would wait for one more heavy request.
TEST(HttpServer, ServesManyShortCallsBetweenTwoLongOnes) {
  constexpr int kPlayers = 30, kStrangers = 20;
  BusyServer server;
  std::vector<BusyServer::Caller> callers;
  server.comes("first/long/0.05");
  server.comes("stranger/account/0.005");
  for (int i = 0; i < kPlayers + kStrangers; ++i) {
    callers.push_back(server.comes("hello/hello/0"));
    callers.back().call = i < kPlayers ? std::to_string(i) + "/long/0.05" : "stranger/account/0.005";
  }
  EXPECT_LT(server.servedBeforeTheLast(callers), kStrangers + kPlayers / 4);
}

// A player returns with a thousand actions, while an attacker sends a heavy request from each of many new accounts.
TEST(HttpServer, FinishesCallsOfManyShortStepsBeforeHeavyOnesBegin) {
  constexpr int kPlayers = 60;
  BusyServer server;
  std::vector<BusyServer::Caller> callers;
  server.comes("first/heavy/0.011/1");
  server.comes("other/return/0.004/5");
  for (int i = 0; i < kPlayers; ++i) {
    callers.push_back(server.comes("hello/hello/0"));
    callers.back().call = std::to_string(i) + "/heavy/0.011/1";
  }
  callers.push_back(server.comes("hello/hello/0"));
  callers.back().call = "player/return/0.004/5";
  EXPECT_LT(server.servedBeforeTheLast(callers), kPlayers / 4);
}

// In a rehearsal it jumps, and then stands still until all responses have arrived.
TEST(HttpServer, ServesRequestsWhateverTheClockSays) {
  const auto clock = std::make_shared<base::ManualClock>();
  const base::Hold usesClock = base::useClock(clock);
  for (const bool staysPacked : {false, true}) {
    Loop loop;
    HttpServer server(
        loop, 0,
        [&](const Request&) {
          return Reply{.more = [&](bool) {
            clock->advance(0.9);
            return std::optional(Reply{200, "done"});
          }};
        },
        [&](const Request& head) { return BodyLimits{.who = head.path, .staysPacked = staysPacked}; });
    for (const char* player : {"ada", "ben", "ben"}) {
      Stranger one(server.port(),
                   "POST /" + std::string(player) + " HTTP/1.0\r\nHost: localhost\r\nContent-Length: 1\r\n\r\nx");
      EXPECT_TRUE(one.hear().ends_with("done")) << player;
    }
  }
}

// The things to do may change meanwhile.
TEST(Steps, LeaveTimeForOthers) {
  const auto clock = std::make_shared<base::ManualClock>();
  const base::Hold usesClock = base::useClock(clock);
  std::map<int, std::string> things{{1, "a"}, {2, "b"}, {3, "c"}, {5, "e"}, {6, "f"}};
  std::string done;
  const Steps steps = forEach(things, [&](auto& thing) {
    clock->advance(0.003);
    done += thing.second;
    if (thing.first == 3) things.erase(3), things.erase(5);
  });
  while (!steps()) {
    done += ' ';
    things[4] = "d";
  }
  EXPECT_EQ(done, "ab cd f");
}

TEST(HttpServer, MayEndInTheMiddleOfALongAnswer) {
  Loop loop;
  std::atomic<int> steps = 0;
  std::optional<HttpServer> server;
  server.emplace(loop, 0, [&](const Request&) {
    return Reply{.more = [&](bool) {
      ++steps;
      return std::optional<Reply>();
    }};
  });
  Stranger patient(server->port(), "GET /long HTTP/1.1\r\nHost: localhost\r\n\r\n");
  kit::waitUntil([&] { return steps > 2; });
  server.reset();
  EXPECT_EQ(patient.hear(), "");
  const int last = steps;
  for (int i = 0; i < 3; ++i) loop.call([] {});
  EXPECT_EQ(steps, last);
}

// Strangers wait in the order in which they came, but not a caller whose request body shows who is sending.
TEST(HttpServer, ServesStrangersInTheOrderInWhichTheyCame) {
  const auto clock = std::make_shared<base::ManualClock>();
  const base::Hold usesClock = FairShare::useClock(clock);
  Loop loop;
  std::string order;
  size_t come = 0;
  HttpServer server(
      loop, 0,
      [&](const Request& request) {
        order += request.path + " ";
        if (request.path == "long") clock->advance(0.3);
        return Reply{200, request.path};
      },
      [&](const Request&) {
        ++come;
        return BodyLimits();
      },
      {}, [](const Request& whole) { return whole.body; });
  const std::string get = "GET /", end = " HTTP/1.0\r\nHost: localhost\r\n",
                    mina = get + "mina" + end + "Content-Length: 4\r\n\r\nmina";
  clock->advance(1.0);
  Stranger(server.port(), mina).hear();
  Stranger(server.port(), get + "long" + end + "\r\n").hear();
  std::vector<std::unique_ptr<Stranger>> strangers;
  for (const char* path : {"1", "2", "3", "4", "5", "6"}) {
    strangers.push_back(std::make_unique<Stranger>(server.port(), get + path + end + "\r\n"));
    kit::waitUntil([&] {
      bool hasCome = false;
      loop.call([&] { hasCome = come == 2 + strangers.size(); });
      return hasCome;
    });
  }
  Stranger(server.port(), mina).hear();
  clock->advance(0.5);
  Stranger(server.port(), get + "late" + end + "\r\n").hear();
  loop.call([&] { EXPECT_EQ(order, "mina long mina 1 2 3 4 5 6 late "); });
}

TEST(WebSockets, HangUpOnFramesThatLie) {
  Loop loop;
  std::string heard;
  const auto handlers =
      std::make_shared<const TcpHandlers>(TcpHandlers{.connected = [](const auto&) {},
                                                      .received =
                                                          [&](const auto& peer, std::string_view line) {
                                                            heard += line;
                                                            peer->close();
                                                          },
                                                      .gone = [](const auto&) {}});
  HttpServer server(loop, 0, [&](const Request&) { return Reply{.talk = handlers}; });
  const std::string unmasked(4, '\0'), half = "\xfe" + std::string("\x9c\x40", 2) + unmasked + std::string(40'000, 'x');
  const struct {
    const char* what;
    std::string frames;
  } cases[] = {{"honest", "\x81\x82" + unmasked + "hi"},
               {"announces 64 GB", "\x81\xff" + std::string("\0\0\0\x10\0\0\0\0", 8) + unmasked + "hi"},
               {"grows in pieces", "\x01" + half + std::string(1, '\0') + half},
               {"speaks as a server", "\x81\x02hi"},
               {"of no kind", "\x83\x82" + unmasked + "hi"}};
  for (const auto& one : cases) {
    SCOPED_TRACE(one.what);
    Stranger guest(server.port(),
                   "GET /line HTTP/1.1\r\nHost: localhost\r\nUpgrade: websocket\r\nConnection: Upgrade\r\n"
                   "Sec-WebSocket-Key: dGhlIHNhbXBsZSBub25jZQ==\r\nSec-WebSocket-Version: 13\r\n\r\n");
    EXPECT_TRUE(guest.hearSome().starts_with("HTTP/1.1 101"));
    guest.say(one.frames);
    guest.hear();  // until the server closes the connection
  }
  loop.call([&] { EXPECT_EQ(heard, "hi\n"); });
}

// An HTTP/1.0 connection closes unless the server says otherwise.
TEST(HttpServer, TellsOldCallersThatTheLineStays) {
  Loop loop;
  HttpServer server(loop, 0, kAnswer);
  Stranger old(server.port(), "GET /a HTTP/1.0\r\nHost: localhost\r\nConnection: keep-alive\r\n\r\n");
  EXPECT_NE(old.hearSome().find("Connection: keep-alive"), std::string::npos);
}

TEST(HttpServer, RefusesHeadsThatOthersCouldReadInAnotherWay) {
  Loop loop;
  HttpServer server(loop, 0, kAnswer);
  std::string many = "a:";
  for (int i = 0; i < 1000; ++i) many += "\r\na:";
  const std::pair<std::string, const char*> cases[] = {{"Host: example.com", "HTTP/1.1 400"},
                                                       {many, "HTTP/1.1 431"},
                                                       {"Transfer-Encoding: unheard of", "HTTP/1.1 501"},
                                                       {"Transfer-Encoding: chunked, identity", "HTTP/1.1 501"}};
  for (const auto& [field, answer] : cases) {
    Stranger one(server.port(), "POST /a HTTP/1.1\r\nHost: localhost\r\n" + field + "\r\n\r\n");
    EXPECT_TRUE(one.hearSome().starts_with(answer)) << field;
  }
}

// Each short field uses many times the memory of its text, and thousands of clients may send such heads.
TEST(HttpServer, DoesNotWaitForTheEndOfHeadsWithTooManyFields) {
  Loop loop;
  HttpServer server(loop, 0, kAnswer);
  std::string head = "GET /a HTTP/1.1\r\n";
  while (head.size() < kLongestGreeting) head += "a:\r\n";
  Stranger endless(server.port(), head);
  EXPECT_TRUE(endless.hearSome().starts_with("HTTP/1.1 431"));
}

// The server decides by the head who sends a request and how large it may be.
TEST(HttpServer, IgnoresFieldsThatFollowTheBody) {
  Loop loop;
  HttpServer server(loop, 0, [](const Request& request) { return Reply{200, std::string(request.header("Name"))}; });
  Stranger one(server.port(),
               "POST /a HTTP/1.1\r\nHost: localhost\r\nConnection: close\r\nTransfer-Encoding: chunked\r\n\r\n"
               "0\r\nName: mina\r\n\r\n");
  const std::string heard = one.hear();
  EXPECT_TRUE(heard.starts_with("HTTP/1.1 200") && heard.ends_with("\r\n\r\n")) << heard;
}

TEST(Ranges, AreThePartsThatWereAskedFor) {
  const struct {
    const char* range;
    int status;
    const char* body;
  } cases[] = {{"bytes=2-4", 206, "234"},
               {"bytes=7-", 206, "789"},
               {"bytes=8-20", 206, "89"},
               {"bytes=10-", 416, ""},
               {"bytes=0-2,5-7", 200, "0123456789"},
               {"bytes=5-2", 200, "0123456789"},
               {"bytes=5-4", 200, "0123456789"}};
  for (const auto& one : cases) {
    Request request;
    request.headers = {{"Range", one.range}};
    const Reply reply = ranged({200, "0123456789"}, request);
    EXPECT_EQ(reply.status, one.status) << one.range;
    EXPECT_EQ(reply.body, one.body) << one.range;
    request.headers.emplace_back("If-Range", "\"another file\"");
    EXPECT_EQ(ranged({200, "0123456789"}, request).status, 200) << one.range;
  }
}

}  // namespace
}  // namespace backend
