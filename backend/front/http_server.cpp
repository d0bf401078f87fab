#include "backend/front/http_server.h"

#include <sys/resource.h>
#include <sys/socket.h>

#include <bit>
#include <boost/asio/ip/tcp.hpp>
#include <boost/asio/steady_timer.hpp>
#include <boost/asio/write.hpp>
#include <boost/beast/core/flat_buffer.hpp>
#include <boost/beast/core/read_size.hpp>
#include <boost/beast/http.hpp>
#include <boost/beast/websocket/rfc6455.hpp>
#include <deque>
#include <limits>
#include <list>
#include <map>
#include <set>
#include <tuple>

#include "backend/front/door.h"
#include "backend/front/fair_share.h"
#include "backend/front/greeting.h"
#include "backend/front/http_parser.h"
#include "backend/front/plain_line.h"
#include "backend/front/report.h"
#include "backend/front/web_socket.h"
#include "base/error/error.h"
#include "base/io/quiet.h"
#include "base/io/stream.h"
#include "base/tasks/clock.h"
#include "base/text/text.h"

namespace backend {

namespace asio = boost::asio;
namespace http = boost::beast::http;
using asio::ip::tcp;
using Code = boost::system::error_code;

namespace {

constexpr double kAnswerSeconds = 120;  // for callers that do not read the response
constexpr double kFarewellSeconds = 5;
constexpr size_t kOfOneGame = 10;       // calls that a game makes at a time
constexpr size_t kEnteringAtOnce = 64;  // new connections between two steps of work: hundreds may be waiting
constexpr int kClosedAtOnce = 4;        // quiet connections looked at for each new one
constexpr size_t kLarge = 1u << 20;
constexpr base::TimeSpan kLongStep{10 * base::TimeSpan::kMillisecond};  // other callers get some time after it
constexpr double kSilence = 0.002;                                   // seconds without events: no one else is calling
constexpr size_t kBytesPerTick = 2;                                  // speed of reading an unpacked body
constexpr double kGlance = 0.001;                                    // seconds until resting calls are looked at again
constexpr int kLooks = 500;                                          // between two checks of the client's connection
constexpr base::TimeSpan kSimilar{base::TimeSpan::kMillisecond};     // a smaller difference in effort does not count
constexpr base::TimeSpan kShort{3 * base::TimeSpan::kMillisecond};   // hundreds of such calls may run in a row
constexpr base::TimeSpan kQuick{50 * base::TimeSpan::kMillisecond};  // calls that take longer give way to new ones
constexpr base::TimeSpan kRow{3 * base::TimeSpan::kMillisecond};     // for steps that run in a row
constexpr std::ptrdiff_t kMostBegun = 4;                             // quick calls that take turns
constexpr base::TimeSpan kStart{20 * base::TimeSpan::kMillisecond};  // a player who opens the game causes less work
constexpr size_t kMostBuffered = 32u << 10;                          // each of hundreds of clients may send this much
constexpr size_t kUsualHead = 4u << 10, kWeightOfField = 150;        // bytes of memory
constexpr size_t kUsualBody = 8u << 10;                              // or less
constexpr size_t kTrickle = 1u << 10;                                // bytes at a time; slower clients go to the end
constexpr size_t kOfOnePlayer = 4u << 20;
constexpr size_t kReadAtOnce = 8;                                // pieces of larger bodies
constexpr size_t kPiece = 64u << 10;                             // of a response, written at a time
constexpr size_t kLargestProof = 4u << 10;                       // largest body searched for the caller's identity
constexpr size_t kMostAsked = 30, kMostAskedByStrangers = 1000;  // open requests at a time
constexpr size_t kMostStrangers = 100;                           // with more open requests, no further ones may enter

bool isLoopbackHost(std::string_view host) {
  const size_t colon = host.rfind(':');
  if (colon != std::string_view::npos && host.find(']', colon) == std::string_view::npos) host = host.substr(0, colon);
  return host == "127.0.0.1" || host == "[::1]" || base::equalIgnoringCase(host, "localhost");
}

// A web page must not reach us through the player's browser, also when it comes from another port of this machine.
bool isForeign(const Request& request) {
  const std::string_view host = request.header("Host"), origin = request.header("Origin");
  return !isLoopbackHost(host) || (!origin.empty() && origin != "http://" + std::string(host));
}

void unpackBody(Request& request, size_t limit) {
  request.mostUnpacked = limit;
  request.body = request.content();
  request.mostUnpacked = 0;
}

std::string headOf(const Reply& reply, bool keep) {
  std::string out = "HTTP/1.1 " + std::to_string(reply.status) + " ";
  const auto reason = http::obsolete_reason(static_cast<http::status>(reply.status));
  out.append(reason.data(), reason.size());
  out += "\r\nContent-Type: " + reply.type + "\r\nContent-Length: " + std::to_string(reply.size());
  for (const auto& [name, value] : reply.headers) {
    out += "\r\n" + name + ": ";
    for (const char c : value) out += c == '\r' || c == '\n' || c == '\0' ? ' ' : c;  // values may hold players' texts
  }
  // HTTP/1.0 clients need an explicit header, or they wait for the connection to close.
  out += keep ? "\r\nConnection: keep-alive\r\n\r\n" : "\r\nConnection: close\r\n\r\n";
  return out;
}

}  // namespace

int highestSocket() {
  constexpr rlim_t kForFiles = 200;
  rlimit limit{};
  ::getrlimit(RLIMIT_NOFILE, &limit);
  return static_cast<int>(std::min<rlim_t>(limit.rlim_cur - std::min(kForFiles, limit.rlim_cur / 2), 1 << 30));
}

struct HttpServer::State : std::enable_shared_from_this<State> {
  State(Loop& loop, Answer answer, Admit admit, HttpLimits limits, SenderOf senderOf)
      : loop(loop), answer(std::move(answer)), admit(std::move(admit)), limits(limits), senderOf(std::move(senderOf)) {}

  class Session;
  Loop& loop;
  Answer answer;
  const Admit admit;
  const HttpLimits limits;
  const SenderOf senderOf;
  std::unique_ptr<Door> door;  // while the port is open
  int port = 0;
  std::set<std::shared_ptr<Session>> sessions;
  // Those that wait for their clients, the quietest first. Thousands of others may be waiting for answers.
  std::list<Session*> waiting;
  std::shared_ptr<const TcpHandlers> talk;
  struct Held {
    size_t bytes = 0;
    // The lower, the later the caller began to hold something. Callers without a login keep the lowest.
    int64_t order = std::numeric_limits<int64_t>::min();
    std::set<Session*> by;
  };
  // Sessions with large bodies: by the bytes that are still missing, in the order in which the bodies began, and by the
  // age of the account.
  using Place = std::tuple<uint64_t, std::string, Session*>;
  std::array<std::set<Place>, 3> uploads;
  uint64_t lastUpload = 0;
  bool readsUploads = false;           // a call of `readNext` is pending
  size_t held = 0;                     // bytes held by all sessions
  std::map<std::string, Held> heldBy;  // the same by caller, and sorted by bytes
  std::set<std::tuple<size_t, int64_t, const Held*>> byHeld;
  int64_t lastHeld = 0;
  FairShare shares;
  std::map<std::string, std::set<Session*>> asking;  // by caller: those that wait for a response
  std::set<std::string> crowds;                      // callers with a login and more open calls than a game makes
  // One piece of the work for a call. A long call queues its next step when the last one is done.
  struct Step {
    base::Job work;
    base::TimeSpan effort;      // expected computing time of this step; zero: so little that it runs at once
    base::TimeSpan before{};    // computing time of the call's earlier steps
    base::TimeSpan lately{};    // computing time of the caller's other calls in the last seconds before this one
    int64_t order = 0;          // calls are numbered as they arrive
    std::string kind{}, who{};  // see BodyLimits
  };
  // Queued steps by caller. While a caller has a queue, exactly one call of `serveNext` is pending for it.
  std::map<std::string, std::deque<Step>> lines;
  // Steps of long calls and of packed requests that are ready to run, sorted by the effort of the whole call so far. If
  // it is similar, the first comes first: estimates change all the time, and later calls of a kind must not overtake.
  // A packed request of a few kB can cause a tenth of a second of work, and a hundred players may send one at the same
  // time. So these steps run one at a time, and other callers are served in between.
  std::map<std::pair<int64_t, int64_t>, Step> packed;
  // Calls that wait for the disk or for others. Those that have done their work do not wait for their turn again.
  struct Resting {
    std::function<bool()> rests;
    base::Job work;
  };
  std::vector<Resting> resting;
  base::TimeSpan strangersServed;  // when they last had a turn
  size_t turnsOfPlayers = 0;       // since then
  int64_t lastCall = 0, lastPacked = 0, lastServed = 0;
  // What each kind of call has caused lately, by kind and caller; an empty name means all callers. `time` is the
  // longest, `computed` an average: one long call must not make all newcomers wait.
  std::map<std::pair<std::string, std::string>, FairShare::Work> efforts;
  bool servesPacked = false;                  // a call of `servePacked` is pending
  std::array<int, 2> turns{};                 // the second one while only short steps are served
  std::map<std::string, int64_t> lastOfKind;  // number of the last step run from `packed`, by kind of call
  base::TimeSpan longRest;  // after a long step: until this time, no other long one runs while others are calling
  size_t events = 0, eventsBefore = 0;  // of all connections

  void listen() {
    const Door::Limits most{
        // With room for fewer than two such groups, connections would be closed before their first request is read.
        .atOnce = std::clamp<size_t>(limits.connections / 2, 1, kEnteringAtOnce),
        // Those that have entered need descriptors, too.
        .silent = static_cast<size_t>(highestSocket()) / 4,
        .waiting = static_cast<size_t>(highestSocket()) / 8,
        .ofOne = 6};  // a starting game opens as many at once
    door = std::make_unique<Door>(
        Door::Server{.loop = loop,
                     .enter = [this](tcp::socket socket) { enter(std::move(socket)); },
                     .callerOf = [this](std::string_view greeting) { return callerOf(greeting); },
                     .takesStrangers =
                         [this] {
                           const auto strangers = asking.find("");
                           return strangers == asking.end() || strangers->second.size() < kMostStrangers;
                         },
                     .makeRoom = [this] { makeRoom(std::numeric_limits<int>::max()); }},
        port, most);
    if (port == 0) port = door->port();  // other threads may read it when the port is opened again
  }
  void enter(tcp::socket socket);
  std::string callerOf(std::string_view greeting) const;
  std::string senderOfSmall(Request whole) const;
  void close();
  bool makeRoom(int descriptor);
  bool makeRoomFor(Session& growing);
  void readNext();
  void queue(const std::string& who, Step step);
  void serveNext(const std::string& who);
  void serveMoreStrangers();
  void servePacked();
  bool serveOnePacked();
  void rest(Resting call);
  void serveRested();
  void learnEffort(const std::string& kind, const std::string& who, const FairShare::Work& work);
  FairShare::Work expected(const std::string& kind, const std::string& who) const;
  Reply answerTo(Request request, const BodyLimits& limits);
  static std::optional<Reply> guarded(const std::function<std::optional<Reply>()>& make);
};

class HttpServer::State::Session : public std::enable_shared_from_this<Session> {
 public:
  Session(std::shared_ptr<State> server, tcp::socket socket)
      : server_(std::move(server)), socket_(std::move(socket)), patience_(server_->loop.sockets()) {}

  void read() {
    parser_.emplace();
    parser_->header_limit(kLongestHead);
    parser_->body_limit(std::numeric_limits<uint64_t>::max());  // until readBody knows the limit of this request
    buffer_.shrink_to_fit();
    enter(Phase::Idle, server_->limits.idleSeconds);
    if (buffer_.size() > 0) return readHead();
    // Peeks for the first byte: a socket can be reported ready without data, and a blocking read would then stop all
    // callers.
    socket_.async_receive(asio::buffer(&first_, 1), tcp::socket::message_peek,
                          [self = shared_from_this()](Code code, size_t) {
                            if (self->isOver(code)) return self->end();
                            self->speaksHttp() ? self->readHead() : self->talk();
                          });
  }

  void end() {
    if (!socket_.is_open()) return;
    late_.stop();
    hold(0);
    ask(false);
    stopUpload();
    enter(Phase::Ended, 0);
    Code ignored;
    socket_.shutdown(tcp::socket::shutdown_both, ignored);
    socket_.close(ignored);
    server_->sessions.erase(shared_from_this());
  }

  void refuse() { send({503, "", "text/plain"}, false, false); }  // only while no read is pending
  void serve() {
    auto message = parser_->release();
    const bool keep = message.keep_alive(), head = message.method() == http::verb::head;
    Request request = std::exchange(request_, {});
    request.body = std::move(message.body());
    // A body that stays packed is only read in later steps, so this one does not show how long such calls take.
    Reply reply = working([&] { return server_->answerTo(std::move(request), admitted_); }, !admitted_.staysPacked);
    if (admitted_.staysPacked) done_ = {};  // it has not begun
    hold(0);
    if (!reply.talk) return deliver(std::move(reply), keep, head);
    if (!boost::beast::websocket::is_upgrade(message)) return send({426, "", "text/plain"}, false, false);
    ask(false);
    server_->sessions.erase(shared_from_this());
    talkOverWebSocket(std::move(socket_), base::WebSocketStream::Request(std::move(message.base())),
                      std::move(reply.talk));
  }

  // Memory is only used for bytes received, as a client may announce any size.
  void readMore() {
    if (parser_->is_done()) return awaitTurn();
    setWaiting(true);
    buffer_.reserve(std::min(parser_->get().body().size(), kMostBuffered));  // the most that is read at once
    http::async_read_some(socket_, buffer_, *parser_, [self = shared_from_this()](Code code, size_t count) {
      if (code == http::error::body_limit) return self->send({413, "", "text/plain"}, false, false);
      if (self->isOver(code)) return self->end();
      const size_t size = self->parser_->get().body().size();
      self->hold(size);
      if (!self->server_->makeRoomFor(*self)) return self->refuse();
      if (size < kUsualBody) return self->readMore();
      self->setWaiting(false);  // for the server now, not for its client
      self->buffer_.shrink_to_fit();
      self->startUpload(count);
      if (!std::exchange(self->server_->readsUploads, true))
        self->server_->loop.post([server = self->server_] { server->readNext(); });
    });
  }

  void startUpload(size_t justRead) {
    if (upload_ == 0 || justRead < kTrickle) upload_ = ++server_->lastUpload;
    uint64_t missing = parser_->content_length_remaining().value_or(kLarge);
    if (justRead < kTrickle && missing > 0) missing = std::max<uint64_t>(missing, kLarge);
    places_ = {State::Place{missing, "", this}, {upload_, "", this}, {who().empty(), who(), this}};
    for (size_t i = 0; i < places_.size(); ++i) server_->uploads[i].insert(places_[i]);
  }
  void stopUpload() {
    for (size_t i = 0; i < places_.size(); ++i) server_->uploads[i].erase(places_[i]);
  }

  // Whether there is something to read that the server has not read yet.
  bool hasSpoken() {
    char next;
    return parser_ && phase_ != Phase::Sending &&
           ::recv(socket_.native_handle(), &next, 1, MSG_PEEK | MSG_DONTWAIT) > 0;
  }
  void setWaiting(bool waits) {
    std::list<Session*>& from = waits_ ? server_->waiting : apart_;
    std::list<Session*>& to = waits ? server_->waiting : apart_;
    to.splice(to.end(), from, place_);
    waits_ = waits;
    since_ = std::chrono::steady_clock::now();
  }

  bool isOpen() const { return socket_.is_open(); }
  size_t holds() const { return held_; }
  int64_t order() const { return order_; }
  const std::string& who() const { return admitted_.who; }

  bool receives() const { return parser_ && phase_ != Phase::Sending && !parser_->get().body().empty(); }
  std::chrono::steady_clock::time_point since() const { return since_; }  // when it began to wait for the client

 private:
  enum class Phase { Idle, Head, Body, Answer, Sending, Ended };

  void hold(size_t bytes) {
    if (bytes == held_) return;
    Held& ofCaller = server_->heldBy[who()];
    server_->held += bytes - held_;
    if (ofCaller.by.empty() && !who().empty()) ofCaller.order = --server_->lastHeld;
    // Of the accounts that hold no more than one large body, the one that has held something for longest loses a call:
    // strangers can create thousands of accounts, but a game's calls soon end.
    const auto place = [&] {
      return std::tuple(ofCaller.bytes > kOfOnePlayer ? ofCaller.bytes : std::min(ofCaller.bytes, kUsualBody),
                        ofCaller.order, &ofCaller);
    };
    server_->byHeld.erase(place());
    ofCaller.bytes += bytes - held_;
    held_ = bytes;
    bytes > 0 ? void(ofCaller.by.insert(this)) : void(ofCaller.by.erase(this));
    if (ofCaller.by.empty()) return void(server_->heldBy.erase(who()));
    server_->byHeld.insert(place());
  }

  void enter(Phase phase, double seconds) {
    phase_ = phase;
    // A connection may have been closed while its last write was being reported.
    setWaiting(socket_.is_open() && phase != Phase::Answer && phase != Phase::Ended);
    ++server_->events;
    if (seconds <= 0) return void(patience_.expires_at(std::chrono::steady_clock::time_point::max()));
    patience_.expires_at(since_ + std::chrono::microseconds(static_cast<int64_t>(seconds * 1e6)));
    patience_.async_wait([weak = weak_from_this()](Code) {
      const auto self = weak.lock();
      if (self && self->patience_.expiry() <= std::chrono::steady_clock::now()) self->end();
    });
  }

  bool speaksHttp() const { return !server_->talk || std::isalpha(static_cast<unsigned char>(first_)); }
  void talk() {
    enter(Phase::Ended, 0);
    const auto self = shared_from_this();
    server_->sessions.erase(self);
    talkOverTcp(std::move(socket_), server_->talk);
  }

  // Bytes received before the connection was closed to make room may still be reported: ignore them.
  bool isOver(const Code& code) const { return code || !socket_.is_open(); }

  void readHead() {
    enter(Phase::Head, server_->limits.headSeconds);
    parseHead();
  }

  // Counts the fields after each piece: thousands of clients may send heads that never end.
  void parseHead() {
    Code code = http::error::need_more;
    if (buffer_.size() > 0) buffer_.consume(parser_->put(buffer_.data(), code));
    const auto& fields = parser_->get();
    if (code == http::error::header_limit || std::distance(fields.begin(), fields.end()) > kMostFields)
      return send({431, "", "text/plain"}, false, false);
    if (!code) return readBody();
    if (code != http::error::need_more) return end();
    buffer_.reserve(kUsualHead);  // the most that is read at once
    socket_.async_read_some(buffer_.prepare(boost::beast::read_size(buffer_, kMostBuffered)),
                            [self = shared_from_this()](Code code, size_t count) {
                              if (self->isOver(code)) return self->end();
                              self->buffer_.commit(count);
                              self->parseHead();
                            });
  }

  void readBody() {
    const auto& fields = parser_->get();
    if (fields.count(http::field::host) > 1) return send({400, "", "text/plain"}, false, false);
    // The end of such a body is unclear, so what follows could be taken for another request.
    if (fields.count(http::field::transfer_encoding) > 0 && !parser_->chunked())
      return send({501, "", "text/plain"}, false, false);
    request_ = requestOf(fields);
    admitted_ = server_->admit ? server_->admit(request_) : BodyLimits();
    if (parser_->content_length().value_or(0) > admitted_.sent) return send({413, "", "text/plain"}, false, false);
    parser_->body_limit(admitted_.sent);
    enter(Phase::Body, server_->limits.bodySeconds);
    upload_ = 0;
    if (base::equalIgnoringCase(request_.header("Expect"), "100-continue")) {
      static constexpr std::string_view goOn = "HTTP/1.1 100 Continue\r\n\r\n";
      Code full;  // the socket never blocks: a client that does not even read this much is cut off
      if (socket_.write_some(asio::buffer(goOn), full) < goOn.size()) return end();
    }
    readMore();
  }

  void ask(bool asks) {
    if (std::exchange(asks_, asks) == asks) return;
    std::set<Session*>& all = server_->asking[who()];
    asks ? void(all.insert(this)) : void(all.erase(this));
    all.size() > kOfOneGame && !who().empty() ? void(server_->crowds.insert(who()))
                                              : void(server_->crowds.erase(who()));
    if (all.empty()) server_->asking.erase(who());
  }

  template <class Work>
  std::invoke_result_t<Work> working(Work&& work, bool isTypical = true) {
    const FairShare::Work before = FairShare::work();
    auto result = work();
    const FairShare::Work done = FairShare::work() - before;
    server_->shares.used(who(), FairShare::now(), done);
    if (isTypical) server_->learnEffort(admitted_.kind, who(), done);
    done_ = done_ + done.computed;
    return result;
  }

  // Bytes that a call with a long head uses besides its body until it is answered: thousands may be waiting.
  size_t weightOfHead() const {
    size_t weight = buffer_.capacity();
    for (const auto& field : parser_->get())
      weight += kWeightOfField + 2 * (field.name_string().size() + field.value().size());
    return weight < kUsualHead ? 0 : weight;
  }

  void awaitTurn() {
    enter(Phase::Answer, 0);
    buffer_.shrink_to_fit();  // thousands may be waiting
    hold(0);                  // until it is known for whom
    if (who().empty() && server_->senderOf) admitted_.who = working([this] { return sender(); }, false);
    head_ = weightOfHead();
    hold(head_ + parser_->get().body().size());
    if (!server_->makeRoomFor(*this)) return refuse();
    ask(true);
    if (server_->asking[who()].size() > (who().empty() ? kMostAskedByStrangers : kMostAsked)) return refuse();
    const std::string& body = parser_->get().body();
    const bool isPacked = base::equalIgnoringCase(request_.header("Content-Encoding"), "gzip");
    const size_t size = isPacked ? statedSize(body) : body.size();
    if (size > admitted_.unpacked) return send({413, "", "text/plain"}, false, false);
    admitted_.unpacked = std::max<size_t>(size, 1);  // a body that is larger than it states is refused
    const auto serveIfOpen = [weak = weak_from_this()] {
      if (const auto self = weak.lock(); self && self->isOpen()) self->serve();
    };
    // Calls of one kind and about the same size take about as long.
    admitted_.kind += " " + std::to_string(std::bit_width(size));
    const FairShare::Work expected = server_->expected(admitted_.kind, who());
    base::TimeSpan effort = expected.computed;
    if (isPacked || admitted_.staysPacked)
      effort = effort + base::TimeSpan{1 + static_cast<int64_t>(size / kBytesPerTick)};
    else if (expected.time < kShort)
      effort = {};
    done_ = {};
    effort_ = admitted_.staysPacked ? std::exchange(effort, {}) : base::TimeSpan();  // accepting the call takes little
    lately_ = server_->shares.lately(who(), FairShare::now());
    order_ = ++server_->lastCall;
    server_->queue(who(), {serveIfOpen, effort, {}, lately_, order_, admitted_.kind, who()});
  }

  std::string sender() const {
    const std::string& body = parser_->get().body();
    if (body.size() > kLargestProof) return {};
    Request request = request_;
    request.body = body;
    return server_->senderOfSmall(std::move(request));
  }

  // Whether the client is still connected, as far as that can be known.
  bool listens() {
    char next;
    return socket_.is_open() && ::recv(socket_.native_handle(), &next, 1, MSG_PEEK | MSG_DONTWAIT) != 0;
  }

  void deliver(Reply reply, bool keep, bool head) {
    if (reply.more) {
      if (isOpen()) hold(head_ + (reply.keeps ? *reply.keeps : 0));
      if (!server_->makeRoomFor(*this)) end();  // `more` is told that the caller has disconnected
      std::function<bool()> rests = std::exchange(reply.rests, {});
      const bool yields = std::exchange(reply.yields, false);
      auto step = [self = shared_from_this(), unfinished = std::move(reply), isTypical = !rests, keep, head]() mutable {
        const base::TimeSpan before = self->done_;
        auto made = self->working([&] { return guarded([&] { return unfinished.more(self->listens()); }); }, isTypical);
        if (made && !made->rests) return self->deliver(std::move(*made), keep, head);
        if (made) {
          unfinished.rests = std::move(made->rests);
          unfinished.yields = made->yields;
          if (made->yields) self->done_ = before;  // or it would count as begun, and others would wait for it
        }
        self->deliver(std::move(unfinished), keep, head);
      };
      if (rests && !yields) return server_->rest({std::move(rests), std::move(step)});
      auto takeTurn = [self = shared_from_this(), step = std::move(step)]() mutable {
        self->server_->queue(self->who(), {std::move(step), self->effort_, self->done_, self->lately_, self->order_,
                                           self->admitted_.kind, self->who()});
      };
      if (!rests) return takeTurn();
      return server_->rest({[self = shared_from_this(), rests = std::move(rests), looks = 0]() mutable {
                              return self->isOpen() && rests() && (++looks % kLooks != 0 || self->listens());
                            },
                            std::move(takeTurn)});
    }
    if (reply.delivery.never) {  // silence, until the client or the server closes the connection
      ask(false);
      unanswered_ = base::answerLater();
      return discard();
    }
    const double delay = reply.delivery.delaySeconds;
    if (delay <= 0) return send(std::move(reply), keep, head);
    // In the game's time, which a rehearsal moves by hand.
    const auto held = std::make_shared<std::pair<base::Hold, Reply>>(base::answerLater(), std::move(reply));
    late_ = base::Timer::after(base::TimeSpan::exact(delay), [weak = weak_from_this(), held, keep, head] {
      held->first.release();
      const auto self = weak.lock();
      if (self) self->server_->loop.post([self, held, keep, head] { self->send(std::move(held->second), keep, head); });
    });
  }

  void send(Reply reply, bool keep, bool head) {
    if (!socket_.is_open()) return;
    ask(false);
    enter(Phase::Sending, kAnswerSeconds);
    const Delivery how = reply.delivery;
    const Door* door = server_->door.get();
    if (door && (who().empty() ? door->hasStrangers() : door->hasManyPlayers())) keep = false;  // others are waiting
    out_ = headOf(reply, keep);
    at_ = 0;
    file_ = head ? std::nullopt : std::move(reply.file);
    if (head) reply.body.clear();
    if (how.cutAfter) reply.body.resize(std::min(reply.body.size(), *how.cutAfter));
    if (how.cutAfter && file_) file_->size = std::min(file_->size, *how.cutAfter);
    if (reply.body.size() <= kPiece || how.pieceBytes)
      out_ += reply.body, free(body_);
    else
      body_ = std::move(reply.body);
    hold(out_.size() + body_.size());
    if (!server_->makeRoomFor(*this)) return refuse();
    write(how.pieceBytes ? how.pieceBytes : kPiece, how.pieceSeconds, keep && !how.cutAfter);
  }

  void write(size_t piece, double pause, bool keep) {
    const size_t count = std::min(piece, out_.size() - at_);
    asio::async_write(socket_, asio::buffer(out_.data() + at_, count),
                      [=, self = shared_from_this()](Code code, size_t) {
                        self->at_ += count;
                        if (self->isOver(code) || !self->fill()) return self->end();
                        self->setWaiting(true);
                        if (self->at_ < self->out_.size()) {
                          if (pause <= 0) return self->write(piece, pause, keep);
                          return self->server_->loop.after(pause, [=] { self->write(piece, pause, keep); });
                        }
                        free(self->out_);
                        self->hold(0);
                        keep ? self->read() : self->sayFarewell();
                      });
  }

  // A connection stays open, and a string that is cleared or assigned to may keep its memory.
  static void free(std::string& text) { std::string().swap(text); }

  // Continues with what follows the written part. False: the file can no longer be read.
  bool fill() {
    if (at_ < out_.size()) return true;
    if (!body_.empty()) {
      out_ = std::exchange(body_, {});
      at_ = 0;
    } else if (file_ && file_->size > 0) {
      out_.resize(std::min(file_->size, kPiece));
      at_ = 0;
      try {
        base::FileStream stream(file_->path, base::FileOpen::Read);
        stream.seek(static_cast<int64_t>(file_->from));
        for (size_t got = 0, more; got < out_.size(); got += more) {
          if ((more = stream.read(out_.data() + got, out_.size() - got)) == 0) return false;
        }
      } catch (const base::Error&) {
        return false;
      }
      file_->from += out_.size();
      file_->size -= out_.size();
    }
    return true;
  }

  // Closing while the client is still sending would reset the connection, and the error response would be lost.
  void sayFarewell() {
    parser_.reset();
    Code ignored;
    socket_.shutdown(tcp::socket::shutdown_send, ignored);
    enter(Phase::Body, kFarewellSeconds);
    discard();
  }
  void discard() {
    buffer_.clear();
    socket_.async_read_some(buffer_.prepare(16 << 10),
                            [self = shared_from_this()](Code code, size_t) { code ? self->end() : self->discard(); });
  }

  std::shared_ptr<State> server_;  // valid until `end` removes this session from the server
  tcp::socket socket_;
  char first_ = 0;  // first byte of the next request
  boost::beast::flat_buffer buffer_{kMostBuffered};
  std::optional<HttpParser> parser_;
  asio::steady_timer patience_;
  base::Timer late_;  // until a delayed answer is sent
  base::Hold unanswered_;
  Phase phase_ = Phase::Idle;
  std::chrono::steady_clock::time_point since_;
  bool waits_ = false;
  std::list<Session*> apart_{this};  // holds this session while it is not in the server's list
  const std::list<Session*>::iterator place_ = apart_.begin();
  Request request_;  // the head only: fields that follow the body were not admitted
  BodyLimits admitted_;
  size_t held_ = 0;                        // bytes of its request or response
  size_t head_ = 0;                        // see `weightOfHead`
  uint64_t upload_ = 0;                    // large bodies are numbered as they begin; 0: not a large one yet
  std::array<State::Place, 3> places_;     // in `uploads`
  base::TimeSpan effort_, done_, lately_;  // of the current call: `effort`, `before` and `lately` of its next step
  int64_t order_ = 0;
  bool asks_ = false;
  std::string out_;   // being written, from `at_` on
  std::string body_;  // follows `out_`
  std::optional<FilePart> file_;
  size_t at_ = 0;
};

void HttpServer::State::enter(tcp::socket socket) {
  Code ignored;
  socket.set_option(tcp::no_delay(true), ignored);
  socket.non_blocking(true, ignored);  // no call may ever wait for a client: all others would wait, too
  if (!makeRoom(socket.native_handle())) return;
  const auto session = std::make_shared<Session>(shared_from_this(), std::move(socket));
  sessions.insert(session);
  session->read();
}

// For the door, which reads only the beginning of what callers send.
std::string HttpServer::State::callerOf(std::string_view greeting) const {
  if (!speaksHttp(greeting)) return talk && talk->senderOf ? talk->senderOf(greeting) : std::string();
  std::optional<Request> request = senderOf ? requestIn(greeting) : std::nullopt;
  return request ? senderOfSmall(std::move(*request)) : std::string();
}

std::string HttpServer::State::senderOfSmall(Request whole) const {
  whole.mostUnpacked = kLargestProof;
  try {
    return senderOf(whole);
  } catch (const base::Error&) {  // the error will be in the response
    return {};
  }
}

void HttpServer::State::close() {
  door = nullptr;
  const auto all = sessions;
  for (const auto& session : all) session->end();
}

// Makes room for one more connection. False: the new one must be closed.
bool HttpServer::State::makeRoom(int descriptor) {
  // Callers outside may have nearly all descriptors. Then this one enters with its own, and nobody inside has to leave.
  const int highest = highestSocket();
  const bool hasDescriptors = descriptor < highest || (descriptor < std::numeric_limits<int>::max() &&
                                                       sessions.size() < static_cast<size_t>(highest) / 2);
  // Sessions that are being answered do not count: players between two calls must not lose their connection to them.
  const bool isFull = waiting.size() >= limits.connections;
  if ((!hasDescriptors && !isFull) || sessions.size() - waiting.size() - uploads[0].size() >= limits.crowd) {
    // An account with more open calls than a game makes loses the oldest of them. Without free descriptors, anybody may
    // have to: first strangers, then new accounts, as strangers can create thousands.
    const std::string* who = !crowds.empty()       ? &*crowds.rbegin()
                             : hasDescriptors      ? nullptr
                             : asking.contains("") ? &asking.begin()->first
                             : !asking.empty()     ? &asking.rbegin()->first
                                                   : nullptr;
    if (who) {
      (*std::ranges::min_element(asking[*who], {}, &Session::order))->shared_from_this()->end();
      return true;
    }
  }
  if (!hasDescriptors) {
    if (waiting.empty()) return false;
    waiting.front()->shared_from_this()->end();
    return true;
  }
  const std::chrono::duration<double> fresh(limits.freshSeconds);
  for (int looks = 0; looks < kClosedAtOnce && waiting.size() >= limits.connections; ++looks) {
    const auto quietest = waiting.front()->shared_from_this();
    if (std::chrono::steady_clock::now() - quietest->since() < fresh) break;
    quietest->hasSpoken() ? quietest->setWaiting(true) : quietest->end();  // the server may have been busy with others
  }
  // Thousands that send single bytes are never quiet, and each uses memory.
  if (waiting.size() >= limits.unfinished) waiting.front()->shared_from_this()->end();
  return true;
}

// The largest session of the last caller in `byHeld` must go. False: that is the growing one.
bool HttpServer::State::makeRoomFor(Session& growing) {
  if (growing.holds() > kLarge && growing.receives()) {
    const auto& own = heldBy[growing.who()].by;
    const auto earlier = std::ranges::find_if(
        own, [&](const Session* one) { return one != &growing && one->holds() > kLarge && one->receives(); });
    // The same caller lost the connection and sends the body again.
    if (earlier != own.end()) (*earlier)->shared_from_this()->end();
  }
  while (held > limits.held) {
    const Held& most = *std::get<const Held*>(*byHeld.rbegin());
    const auto largest = (*std::ranges::max_element(most.by, {}, &Session::holds))->shared_from_this();
    if (largest.get() == &growing) return false;
    largest->end();
  }
  return true;
}

// Large bodies are read a few pieces at a time, with all other work in between: hundreds may arrive at the same time.
// Half of the pieces are for those of which the least is missing. Smaller bodies may arrive without end, so the others
// are for those that began first and for the oldest accounts.
void HttpServer::State::readNext() {
  std::vector<std::shared_ptr<Session>> next;
  while (!uploads[0].empty() && next.size() < kReadAtOnce) {
    constexpr std::array kTurns{0, 1, 0, 2};
    next.push_back(std::get<Session*>(*uploads[kTurns[next.size() % 4]].begin())->shared_from_this());
    next.back()->stopUpload();
  }
  if ((readsUploads = !uploads[0].empty())) loop.post([self = shared_from_this()] { self->readNext(); });
  for (const auto& session : next) {
    if (session->isOpen()) session->readMore();
  }
}

void HttpServer::State::queue(const std::string& who, Step step) {
  const auto [line, isNew] = lines.try_emplace(who);
  line->second.push_back(std::move(step));
  if (isNew) serveNext(who);
}

// Strangers are many people: they have as many turns as all players together, but no more time. They often wait for the
// disk, as each new account is written.
void HttpServer::State::serveMoreStrangers() {
  const base::TimeSpan begin = FairShare::now(), most = begin - strangersServed;
  for (size_t turns = std::exchange(turnsOfPlayers, 0); turns > 1 && FairShare::now() - begin <= most; --turns) {
    const auto line = lines.find("");
    if (line == lines.end() || line->second.empty() || line->second.front().effort.ticks > 0) break;
    if (shares.wait("", FairShare::now()).ticks > 0) break;
    Step next = std::move(line->second.front());
    line->second.pop_front();
    next.work();
  }
  strangersServed = FairShare::now();
}

void HttpServer::State::serveNext(const std::string& who) {
  const auto line = lines.find(who);
  if (line == lines.end()) return;  // the server has ended
  if (line->second.empty()) return void(lines.erase(line));
  const base::TimeSpan now = FairShare::now();
  const double wait = shares.wait(who, now).totalSeconds();
  base::Job again = [self = shared_from_this(), who] { self->serveNext(who); };
  if (wait > 0) return loop.after(wait, std::move(again));
  Step next = std::move(line->second.front());
  line->second.pop_front();
  if (next.effort.ticks == 0) {
    loop.post(std::move(again));  // lets other callers in between
    next.work();
    return who.empty() ? serveMoreStrangers() : void(++turnsOfPlayers);
  }
  next.work = [this, again = std::move(again), work = std::move(next.work)]() mutable {
    loop.post(std::move(again));
    work();
  };
  packed.emplace(std::pair((next.before + next.effort).ticks / kSimilar.ticks, ++lastPacked), std::move(next));
  if (!std::exchange(servesPacked, true)) loop.post([self = shared_from_this()] { self->servePacked(); });
}

// Runs one step of `packed`. Every second turn is for the call with the least effort so far. Every fourth is for the
// caller that has caused the least work lately: a newcomer's city is then founded before the server reads the batches
// of hundreds who already have one. Every second of these turns is for the oldest account among those that have caused
// hardly any: a player who comes back does not wait until hundreds of new cities are founded. The rest is shared by the
// oldest call and by the kind of call that has not been served for longest: a lost city is taken back while hundreds of
// others send batches.
//
// A call that was chosen is soon finished: if hundreds took turns, all of them would end late, and they would need
// memory for each.
//
// Steps that take next to nothing run in a row: they may be thousands, left by callers who have disconnected.
//
// After a long step, short steps and other calls get up to three times as much time as it took. This includes later
// steps of long calls, or every heavy request that arrives would delay a player who sends many short actions.
void HttpServer::State::servePacked() {
  const base::TimeSpan begin = FairShare::work().computed;
  bool goesOn = true;
  const base::Hold after([&] {  // also after an exception
    if (goesOn) loop.post([self = shared_from_this()] { self->servePacked(); });
  });
  while ((goesOn = serveOnePacked()) && FairShare::work().computed - begin < kRow) {
  }
}

// False: `servePacked` will be called when there is something to do.
bool HttpServer::State::serveOnePacked() {
  static constexpr auto isBrief = [](const auto& entry) { return entry.second.effort < kLongStep; };
  if (packed.empty()) return servesPacked = false;
  const FairShare::Work before = FairShare::work();
  bool rests = before.time < longRest;
  if (rests) {
    const bool isSilent = std::exchange(eventsBefore, events) == events;
    const bool hasBrief = std::ranges::any_of(packed, isBrief);
    if (!hasBrief && !isSilent) {
      loop.after(kSilence, [self = shared_from_this()] { self->servePacked(); });
      return false;
    }
    rests = hasBrief;
  }
  const auto least = [&](const auto& measure) {
    auto found = packed.end();
    for (auto entry = packed.begin(); entry != packed.end(); ++entry) {
      const bool isReady = !rests || isBrief(*entry);
      if (isReady && (found == packed.end() || measure(entry->second) < measure(found->second))) found = entry;
    }
    return found;
  };
  const auto isBegun = [&](const auto& entry) {
    const base::TimeSpan before = entry.second.before;
    return before.ticks > 0 && before < kQuick && (!rests || isBrief(entry));
  };
  const bool isFull = std::ranges::count_if(packed, isBegun) >= kMostBegun;
  const int turn = isFull ? -1 : turns[rests] = (turns[rests] + 1) % 8;
  const auto next = isFull      ? std::ranges::find_if(packed, isBegun)
                    : turn == 1 ? least([](const Step& step) { return step.order; })
                    : turn == 3 ? least([](const Step& step) { return step.lately; })
                    : turn == 5 ? least([this](const Step& step) { return lastOfKind[step.kind]; })
                    : turn == 7 ? least([](const Step& step) {  // accounts are numbered as they are created
                        return std::tuple(std::max(step.lately, kStart), step.who.empty(), std::string_view(step.who));
                      })
                                : least([](const Step&) { return 0; });
  base::Job work = std::move(next->second.work);
  lastOfKind[next->second.kind] = ++lastServed;
  packed.erase(next);
  work();
  const FairShare::Work now = FairShare::work();
  // Waits for the disk do not count: every new city causes some.
  const base::TimeSpan computed = (now - before).computed;
  if (computed < kLongStep) return true;
  longRest = now.time + computed * 3;
  ++events;  // others may have called meanwhile
  return true;
}

void HttpServer::State::rest(Resting call) {
  resting.push_back(std::move(call));
  if (resting.size() == 1) loop.after(kGlance, [self = shared_from_this()] { self->serveRested(); });
}

void HttpServer::State::serveRested() {
  for (Resting& call : std::exchange(resting, {}))
    call.rests() ? rest(std::move(call))
                 : loop.post([self = shared_from_this(), work = std::move(call.work)]() mutable {
                     if (self->answer) work();  // the services may have ended
                   });
}

void HttpServer::State::learnEffort(const std::string& kind, const std::string& who, const FairShare::Work& work) {
  constexpr size_t kMost = 20000;
  if (efforts.size() >= kMost) std::erase_if(efforts, [](const auto& entry) { return !entry.first.second.empty(); });
  for (const std::string& one : {std::string(), who}) {
    const auto [found, isNew] = efforts.try_emplace({kind, one}, work);
    if (isNew) continue;
    auto& [longest, average] = found->second;
    longest = std::max(work.time, longest - longest / 10);
    average = average + (work.computed - average) / (one.empty() ? 64 : 8);
  }
}

// Of one step of such a call.
FairShare::Work HttpServer::State::expected(const std::string& kind, const std::string& who) const {
  const auto own = efforts.find({kind, who}), found = own == efforts.end() ? efforts.find({kind, ""}) : own;
  return found == efforts.end() ? FairShare::Work() : found->second;
}

Reply HttpServer::State::answerTo(Request request, const BodyLimits& limits) {
  const auto made = guarded([&]() -> Reply {
    if (isForeign(request)) return {403, "Only this machine may send requests.", "text/plain"};
    if (const size_t mark = request.target.find('?'); mark != std::string::npos) {
      for (const auto& pair : base::split(std::string_view(request.target).substr(mark + 1), "&", true)) {
        const size_t equals = std::min(pair.find('='), pair.size());
        request.query.emplace_back(decodeUrl(pair.substr(0, equals), true),
                                   equals < pair.size() ? decodeUrl(pair.substr(equals + 1), true) : "");
      }
    }
    try {
      if (limits.staysPacked)
        request.mostUnpacked = limits.unpacked;
      else
        unpackBody(request, limits.unpacked);
    } catch (const base::BadFormat& error) {
      return {400, error.message(), "text/plain"};
    }
    return answer(std::move(request));
  });
  return *made;
}

std::optional<Reply> HttpServer::State::guarded(const std::function<std::optional<Reply>()>& make) {
  try {
    return make();
  } catch (...) {
    report(base::describe(std::current_exception()));
    return Reply{503, "", "text/plain"};
  }
}

HttpServer::HttpServer(Loop& loop, int port, Answer answer, Admit admit, HttpLimits limits, SenderOf senderOf)
    : loop_(loop),
      state_(std::make_shared<State>(loop, std::move(answer), std::move(admit), limits, std::move(senderOf))) {
  state_->port = port;
  loop_.call([this] {
    try {
      state_->listen();
    } catch (const boost::system::system_error& error) {
      throw base::IoError(base::IoKind::Denied,
                          "Cannot listen on port " + std::to_string(state_->port) + ": " + error.code().message());
    }
  });
}

HttpServer::~HttpServer() {
  loop_.call([this] {
    state_->close();
    state_->lines.clear();
    state_->packed.clear();
    state_->resting.clear();
    state_->answer = nullptr;
    state_->talk = nullptr;
  });
}

int HttpServer::port() const { return state_->port; }
std::string HttpServer::url() const { return "http://127.0.0.1:" + std::to_string(state_->port); }

void HttpServer::talk(std::shared_ptr<const TcpHandlers> handlers) {
  loop_.call([&] { state_->talk = std::move(handlers); });
}

void HttpServer::refuse(bool refusing) {
  loop_.call([&] {
    if (refusing && state_->door) state_->close();
    if (!refusing && !state_->door) state_->listen();
  });
}

}  // namespace backend
