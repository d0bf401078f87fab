// The services that the game talks to, on the player's own machine. Runs as a program of its own (backend/main.cpp) or
// inside a test:
//
//   backend::Backend backend({.folder = folder.path()}, backend::allServices());
//   connectTo(backend.url());
#pragma once

#include <deque>
#include <limits>
#include <map>
#include <memory>
#include <set>
#include <string>
#include <vector>

#include "backend/front/faults.h"
#include "backend/front/gate.h"
#include "backend/front/http_server.h"
#include "backend/front/service.h"
#include "base/io/local_address.h"

namespace backend {

struct Options {
  base::LocalAddress address;  // without a port, any free one; without a secret, a new one
  std::string folder;          // where players and their cities are kept; empty: in memory only
  std::string definitions;     // the definitions file, the same as the game's
  std::string content;         // packaged content to serve
  bool seedCitizens = true;    // a new city gets its first citizens
  bool allowCheats = false;
  // The folder is from a backup, or has lost files: devices may bring back newer saves. Also set by a game for its own
  // services, as players may delete or restore their folder.
  bool restored = false;
  std::string experiments;  // the file that defines them, see backend/services/experiments.h
  std::string storeKey;     // the key with which app stores sign their receipts; empty: all are invalid
  bool faults = false;      // enables the control path, through which tests cause faults
};

// Access tokens with their players and expiry times. The identity service adds them; all others only read.
class Tokens {
 public:
  void allow(const std::string& token, const std::string& player,
             int64_t until = std::numeric_limits<int64_t>::max());  // seconds since 1970
  void expireBy(const std::string& token, int64_t until);           // only shortens its life
  // For a deleted player: only `ownerOf` still knows the tokens, old and new, so that the devices can be told.
  void close(const std::string& player) { closed_.insert(player); }
  void reopen(const std::string& player) { closed_.erase(player); }
  const std::string* playerOf(const std::string& token) const;
  const std::string* ownerOf(const std::string& token) const;

 private:
  struct TokenEntry {
    std::string player;
    int64_t until;
  };
  std::map<std::string, TokenEntry> entriesByToken_;
  std::set<std::string> closed_;
};

class Backend {
 public:
  using MakeService = std::unique_ptr<Service> (*)(Backend&);
  // The services come from backend/services/table.h; tests may give their own.
  Backend(Options options, const std::vector<MakeService>& services);
  ~Backend();
  Backend(const Backend&) = delete;

  const Options& options() const { return options_; }
  base::LocalAddress address() const { return {server_->port(), secret_}; }
  std::string url() const { return address().url(); }  // service paths are appended to it
  void setUnreachable(bool isUnreachable) { server_->setUnreachable(isUnreachable); }  // all connections

  // On the backend's thread only; from elsewhere through `loop().call`.
  Tokens& tokens() { return tokens_; }
  // By the request's token; null without a valid one.
  const std::string* playerOf(const Request& request, Deleted deleted = Deleted::Excluded) const;
  Faults& faults() { return faults_; }
  // Services call this only in their constructors, so they find only earlier ones.
  template <class T>
  T* find() const {
    for (const auto& service : services_) {
      if (auto* found = dynamic_cast<T*>(service.get())) return found;
    }
    return nullptr;
  }
  // Deletes a player's data from every service. If the backend stops midway, the account still exists, so the player
  // can ask again.
  void forgetPlayer(const std::string& player);
  // Call it only in a service's constructor.
  void acceptPeers(HttpServer::PeerHandlersPtr handlers) { peerHandlers_ = std::move(handlers); }
  // Stores what a service received, for tests only; the newest is last.
  void recordReceived(const std::string& service, const base::Value& record);
  Loop& loop() { return loop_; }

  // Causes faults in a service, or those of faults.h in "all", like the control path. Any thread.
  void fault(const std::string& service, const std::string& name, int times = 1, const base::Value& detail = {});
  std::vector<base::Value> received(const std::string& service);
  // For tests: `answer` responds to the next matching call, in place of the service, which it can ask through
  // `respond`.
  using Respond = std::function<Response(const Request& request)>;
  using Answer = std::function<Response(const Request& request, const Respond& respond)>;
  void interceptNext(std::function<bool(const Request& request)> matches, Answer answer);

 private:
  explicit Backend(Options options);
  static constexpr size_t kMaxReceivedBytes = 1 << 20;  // per service, as the game may run for days
  struct RecentRecords {
    std::deque<std::string> records;
    size_t bytes = 0;
  };
  struct Interception {
    std::function<bool(const Request& request)> matches;
    Answer answer;
  };

  Response respond(const Request& request);
  Response respondByService(const Request& request);
  Response respondSafely(const std::string& name, const std::function<Response()>& work) const;
  Response controlFaults(const Call& call);

  const Options options_;
  const std::string secret_;
  Tokens tokens_;
  Faults faults_;
  std::vector<Interception> interceptions_;
  std::map<std::string, RecentRecords> recordsByService_;
  HttpServer::PeerHandlersPtr peerHandlers_;
  std::vector<std::unique_ptr<Service>> services_;
  Loop loop_;
  std::unique_ptr<HttpServer> server_;
};

}  // namespace backend
