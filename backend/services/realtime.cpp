/*
 * Keeps connections to players open and pushes messages to them over a protocol of text lines. A
 * peer starts without a player in connections_; its "session" line leads to openSession, which
 * checks the token and enters the peer in peersOf_, where push looks for receivers. Sent messages
 * are remembered for a while per player, and the time a closed connection was last heard is kept
 * per token, so a returning device gets again what it may have missed. Since abort() can lead back
 * to onDisconnected, loops that call it run over copies.
 */
#include "backend/services/realtime.h"

#include "backend/players/records.h"
#include "base/data/json.h"
#include "base/tasks/clock.h"
#include "base/text/text.h"

namespace backend {

using base::TimeSpan;
using base::Value;

namespace {

constexpr TimeSpan seconds(int64_t count) { return {count * TimeSpan::kSecond}; }

// Limits what may be waiting for its line end, 4096 bytes.
constexpr size_t kMaxLineBytes = 4 << 10;
constexpr TimeSpan kLoginTime = seconds(10), kMaxSilence = seconds(60);
// A connection counts as dead after 30 s. Messages sent shortly before it was last heard may not have arrived.
constexpr TimeSpan kRepeatedTime = seconds(30);
// Whichever limit is reached first counts; the second is 32768 bytes.
constexpr size_t kRememberedMessages = 100, kRememberedBytes = 32 << 10;  // of each player

// Reads up to the next space or the end: with the key " cid:", "5 session cid:9 x" gives "9". A
// missing key and an empty value both give empty text.
std::string_view valueAfter(std::string_view text, std::string_view key) {
  const size_t found = text.find(key);
  if (found == std::string_view::npos) return {};
  const size_t begin = found + key.size();
  return text.substr(begin, std::min(text.find(' ', begin), text.size()) - begin);
}

// "nat|47|7|token": network, app and the token of the services.
std::string_view accessIn(std::string_view text) { return valueAfter(text, "access_token:"); }
// Without a '|', rfind gives npos, and npos + 1 is 0, so the whole text is taken as the token.
std::string tokenIn(std::string_view access) { return std::string(access.substr(access.rfind('|') + 1)); }

}  // namespace

Realtime::Realtime(Backend& backend) : Service("realtime"), backend_(backend) {
  // Plain connections and web sockets share these handlers, so both kinds end up in the same
  // connections_.
  const auto peers = std::make_shared<const PeerHandlers>(handlers());
  backend.acceptPeers(peers);
  on("GET", "tessel", [peers](const Call&) { return Response{.webSocket = peers}; });
  // Only the app itself may push, and it does so in this process.
  for (const char* path : {"tessel/publish-to-app", "tessel/sendSorrelMessage"}) {
    on("POST", path, [](const Call& call) {
      call.player();
      return plainError(400, "tessel.denied", "Players may not push messages.");
    });
  }
  closeSilentConnections();
}

Realtime::~Realtime() {
  // Emptied before the loop, so that an onDisconnected caused by abort() finds no entry and does
  // nothing.
  const Connections connections = std::exchange(connections_, {});
  for (const auto& [peer, connection] : connections) peer->abort();
}

// Connections may briefly outlive this service.
PeerHandlers Realtime::handlers() {
  // The handlers hold a bare this, so each must test alive before using it.
  const auto alive = life_.ref();
  return {[this, alive](const auto& peer) {
            if (alive) onConnected(peer);
          },
          [this, alive](const auto& peer, std::string_view bytes) {
            if (alive) onReceived(peer, bytes);
          },
          [this, alive](const auto& peer) {
            if (alive) onDisconnected(peer);
          }};
}

bool Realtime::setFault(const std::string& name, const Value& detail) {
  if (name == "drop") {
    const Connections connections = connections_;
    for (const auto& [peer, connection] : connections) peer->abort();
  } else if (name == "noPong") {
    // Counts pings left unanswered, one if no detail is given.
    pingsToIgnore_ = detail.isNull() ? 1 : detail.asInt();
  } else if (name == "refuseSession") {
    // Kept until the next session line, which uses it up; 0 means no refusal. The default, 1100,
    // is the code openSession sends for an invalid token.
    nextRefusalCode_ = detail.isNull() ? 1100 : detail.asInt();
  } else {
    return false;
  }
  return true;
}

// ---- connections ----------------------------------------------------------------------------------------------------

void Realtime::onConnected(const std::shared_ptr<Peer>& peer) {
  const TimeSpan now = base::steadyNow();
  // The player stays empty until a session is opened; the rest of the code takes that as "not
  // logged in".
  connections_[peer] = {.connectedAt = now, .heardAt = now};
}

void Realtime::onReceived(const std::shared_ptr<Peer>& peer, std::string_view bytes) {
  const auto found = connections_.find(peer);
  if (found == connections_.end()) return;
  Connection& connection = found->second;
  connection.heardAt = base::steadyNow();
  // Bytes arrive in any portions: "5 pi" followed by "ng\n5 ping\n" makes two lines. What follows
  // the last line end waits here for more.
  connection.unread += bytes;
  for (size_t end; (end = connection.unread.find('\n')) != std::string::npos;) {
    std::string text = connection.unread.substr(0, end);
    connection.unread.erase(0, end + 1);
    if (text.ends_with('\r')) text.pop_back();
    answer(peer, connection, text);
    // answer can close the peer. If its entry is gone by then, connection no longer refers to
    // anything and the loop must not touch it.
    if (!connections_.contains(peer)) return;
  }
  // Complete lines are already removed, so only an unfinished one is measured.
  if (connection.unread.size() > kMaxLineBytes) peer->close();
}

void Realtime::answer(const std::shared_ptr<Peer>& peer, Connection& connection, std::string_view text) {
  if (text.starts_with("5 session ")) return openSession(peer, connection, text);
  // A ping is valid only after a session was opened.
  if (text != "5 ping" || connection.player.empty()) return peer->close();  // not a valid client of this protocol
  // An ignored ping has still renewed heardAt in onReceived, so the server keeps the connection
  // while the client misses its answer.
  if (pingsToIgnore_ > 0)
    --pingsToIgnore_;
  else
    peer->send("pong\n");
}

void Realtime::openSession(const std::shared_ptr<Peer>& peer, Connection& connection, std::string_view text) {
  // Only sends the error and leaves the connection open. A peer without a player can try again
  // until kLoginTime runs out.
  const auto refuse = [&](int64_t code, const char* message) {
    const Value error = Value::map({{"cmd", "session"}, {"errorCode", code}, {"errorMessage", message}});
    peer->send("isys close:0 error:" + base::writeJson(error) + "\n");
  };
  if (const int64_t code = std::exchange(nextRefusalCode_, 0)) return refuse(code, "refused");
  const std::string_view access = accessIn(text);
  if (access.empty()) return refuse(1001, "There is no access token.");
  if (!numberIn(valueAfter(text, " cid:"))) return refuse(1002, "There is no client id.");
  const std::string token = tokenIn(access);
  const std::string* player = backend_.tokens().ownerOf(token);  // a deleted player may listen, but hears nothing
  if (!player) return refuse(1100, "The token is not valid.");
  // For "nat|47|7|token" front is "nat|47|7", and the part after its last '|' gives app 7. If that
  // is no number, the reply says 0.
  const std::string_view front = access.substr(0, std::min(access.rfind('|'), access.size()));
  const auto app = numberIn(front.substr(front.rfind('|') + 1));

  std::optional<TimeSpan> lastHeardAt;  // when this device was heard last
  // Taken out when used, so each closing leads to one resend at most.
  if (const auto closed = lastHeardTimes_.find(token); closed != lastHeardTimes_.end()) {
    lastHeardAt = closed->second;
    lastHeardTimes_.erase(closed);
  }
  // Copied, because abort() can end in leave, which changes this set.
  for (const auto& other : std::set(peersOf_[*player])) {  // an earlier connection of this device, broken unnoticed
    if (other == peer || connections_[other].token != token) continue;
    lastHeardAt = std::max(lastHeardAt.value_or(TimeSpan()), connections_[other].heardAt);
    other->abort();
    // The abort may just have stored a time for this token; it is already covered by lastHeardAt.
    lastHeardTimes_.erase(token);
  }
  // Must come before the player is overwritten, or the peer would stay among the old player's
  // peers and keep getting their messages.
  if (!connection.player.empty()) leave(peer, connection.player);  // the connection changes to another player
  connection.token = token;
  connection.player = latestPlayer_ = *player;
  peersOf_[connection.player].insert(peer);
  // Leaves existing messages alone. The entry also marks the player as connected once, without
  // which keepForResending stores nothing.
  recentMessages_.try_emplace(connection.player);
  peer->send("session gid:" + std::to_string(app.value_or(0)) + " uid:" + connection.player + "\n");
  // Sent after the session line. A device last heard at 100 s gets everything sent since 70 s, so
  // some messages can arrive twice; a token not heard before gets none.
  if (lastHeardAt) resendSince(peer, connection.player, *lastHeardAt - kRepeatedTime);
}

void Realtime::leave(const std::shared_ptr<Peer>& peer, const std::string& player) {
  auto& peers = peersOf_[player];
  peers.erase(peer);
  // Players without a connection have no entry, so the map does not grow with everyone who ever
  // connected.
  if (peers.empty()) peersOf_.erase(player);
}

void Realtime::onDisconnected(const std::shared_ptr<Peer>& peer) {
  const auto found = connections_.find(peer);
  if (found == connections_.end()) return;
  // Moved out before the entry is erased, as the player and token are still needed below.
  const Connection connection = std::move(found->second);
  connections_.erase(found);
  if (connection.player.empty()) return;
  leave(peer, connection.player);
  // The time of the last bytes counts, not that of the closing, since a broken connection can go
  // unnoticed for long.
  lastHeardTimes_[connection.token] = connection.heardAt;
}

void Realtime::forgetPlayer(const std::string& player) {
  if (const auto found = peersOf_.find(player); found != peersOf_.end()) {
    for (const auto& peer : std::set(found->second)) peer->abort();
  }
  // With the entry gone, push keeps nothing more for this player unless a session is opened again.
  recentMessages_.erase(player);
}

// Closes silent connections, once a second.
void Realtime::closeSilentConnections() {
  // Each run schedules the next one, and the chain ends when the service is gone.
  backend_.loop().after(1, [this, alive = life_.ref()] {
    if (!alive) return;
    const TimeSpan now = base::steadyNow();
    std::vector<std::shared_ptr<Peer>> silent;
    for (const auto& [peer, connection] : connections_) {
      // Without a player, the 10 s run from connecting, whatever is sent meanwhile; with one, the
      // 60 s run from the last bytes received.
      if (connection.player.empty() ? now - connection.connectedAt > kLoginTime
                                    : now - connection.heardAt > kMaxSilence)
        silent.push_back(peer);
    }
    for (const auto& peer : silent) peer->abort();
    closeSilentConnections();
  });
}

// ---- messages -------------------------------------------------------------------------------------------------------

void Realtime::push(const std::vector<std::string>& players, const std::string& type, const Value& message) {
  Response response{.body = base::writeJson(message)};
  // Comes before the line is built, so that a fault set for this service shows in the text that is
  // sent.
  backend_.faults().damageResponse(name(), response);
  // Web sockets break at malformed text.
  const auto text =
      std::make_shared<const std::string>(base::toValidUtf8("ipub type:" + type + " msg:" + response.body + "\n"));
  for (const std::string& player : players) {
    // Done before looking for peers, so that messages to a player who is offline just now are kept
    // too. All queues and peers share one copy of the text.
    keepForResending(player, text);
    const auto found = peersOf_.find(player);
    if (found == peersOf_.end()) continue;
    for (const auto& peer : std::set(found->second)) peer->send(text);
  }
}

void Realtime::keepForResending(const std::string& player, const Text& text) {
  const auto found = recentMessages_.find(player);
  if (found == recentMessages_.end()) return;  // never connected, so nothing can have been lost
  RecentMessages& recent = found->second;
  recent.sent.push_back({base::steadyNow(), text});
  recent.bytes += text->size();
  // Drops the oldest first. A single text above the byte limit empties the queue, itself included;
  // bytes is then 0, which ends the loop before front() could meet an empty queue.
  while (recent.sent.size() > kRememberedMessages || recent.bytes > kRememberedBytes) {
    recent.bytes -= recent.sent.front().text->size();
    recent.sent.pop_front();
  }
}

// Goes from old to new, so the messages arrive in their first order. They stay in the queue for
// other devices of the player.
void Realtime::resendSince(const std::shared_ptr<Peer>& peer, const std::string& player, TimeSpan since) {
  for (const SentMessage& message : recentMessages_[player].sent) {
    if (message.sentAt >= since) peer->send(message.text);
  }
}

std::unique_ptr<Service> makeRealtime(Backend& backend) { return std::make_unique<Realtime>(backend); }

}  // namespace backend
