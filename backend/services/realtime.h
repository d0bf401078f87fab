// The connection over which the services notify players. One for each device, open as long as the game runs.
#pragma once

#include <deque>
#include <map>
#include <set>

#include "backend/front/backend.h"
#include "base/tasks/life.h"
#include "base/text/date.h"

namespace backend {

class Realtime : public Service {
 public:
  explicit Realtime(Backend& backend);
  ~Realtime() override;

  bool isOnline(const std::string& player) const { return peersOf_.contains(player); }
  // Whether the player is connected, or was recently.
  bool wasOnlineRecently(const std::string& player) const { return recentMessages_.contains(player); }
  bool isAnybodyOnline() const { return !peersOf_.empty(); }
  const std::string& latestPlayer() const { return latestPlayer_; }  // who connected last; empty: nobody yet
  // Messages that a broken connection may have lost are sent again when the same device returns.
  void push(const std::vector<std::string>& players, const std::string& type, const base::Value& message);

  void forgetPlayer(const std::string& player) override;

  // "drop": all connections break. "noPong": the next pings stay unanswered, as many as the detail says.
  // "refuseSession": the next session is refused with the detail's code.
  bool setFault(const std::string& name, const base::Value& detail) override;

 private:
  using Text = std::shared_ptr<const std::string>;
  struct Connection {
    std::string unread;  // received text without its line end yet
    std::string token, player;
    base::TimeSpan connectedAt, heardAt;
  };
  struct SentMessage {
    base::TimeSpan sentAt;
    Text text;
  };
  struct RecentMessages {
    std::deque<SentMessage> sent;
    size_t bytes = 0;
  };
  using Connections = std::map<std::shared_ptr<Peer>, Connection>;

  PeerHandlers handlers();
  void leave(const std::shared_ptr<Peer>& peer, const std::string& player);
  void onConnected(const std::shared_ptr<Peer>& peer);
  void onReceived(const std::shared_ptr<Peer>& peer, std::string_view bytes);
  void onDisconnected(const std::shared_ptr<Peer>& peer);
  void answer(const std::shared_ptr<Peer>& peer, Connection& connection, std::string_view text);
  void openSession(const std::shared_ptr<Peer>& peer, Connection& connection, std::string_view text);
  void resendSince(const std::shared_ptr<Peer>& peer, const std::string& player, base::TimeSpan since);
  void keepForResending(const std::string& player, const Text& text);
  void closeSilentConnections();

  Backend& backend_;
  Connections connections_;
  std::map<std::string, std::set<std::shared_ptr<Peer>>> peersOf_;
  std::string latestPlayer_;
  std::map<std::string, base::TimeSpan> lastHeardTimes_;  // tokens of closed connections, and when they were last heard
  std::map<std::string, RecentMessages> recentMessages_;  // by player
  int64_t pingsToIgnore_ = 0, nextRefusalCode_ = 0;
  base::Life life_;
};

}  // namespace backend
