#include "backend/front/door.h"

#include <fcntl.h>
#include <netinet/tcp.h>
#include <poll.h>
#include <sys/ioctl.h>
#include <sys/socket.h>
#include <unistd.h>

#include <array>
#include <atomic>
#include <deque>
#include <limits>
#include <list>
#include <mutex>

#include "backend/front/fair_lines.h"
#include "backend/front/greeting.h"
#include "backend/front/peer.h"
#include "base/data/hold.h"

namespace backend {

using boost::asio::ip::tcp;
using Code = boost::system::error_code;
using Clock = std::chrono::steady_clock;

static constexpr double kNextTry = 0.001;                 // seconds until there may be room for more callers
static constexpr double kNextLook = 0.05;                 // seconds until silent callers are looked at again
static constexpr size_t kNamedAtOnce = 1000;              // callers between two steps of the server's other work
static constexpr std::chrono::seconds kBetweenRushes{1};  // without too many callers
static constexpr int kAcceptedAtOnce = 5000;              // more than the system's queue holds
static constexpr int kLongestSystemQueue = 4096;
static constexpr int kSpared = 50;  // descriptors below and above the highest socket: there, callers come one by one

// An open connection that no loop knows.
class Descriptor {
 public:
  explicit Descriptor(int id) : id_(id) {}
  Descriptor(Descriptor&& other) noexcept : id_(other.release()) {}
  ~Descriptor() {
    if (id_ >= 0) ::close(id_);
  }
  int id() const { return id_; }
  int release() { return std::exchange(id_, -1); }
  size_t unread() const {
    int bytes = 0;
    ::ioctl(id_, FIONREAD, &bytes);
    return static_cast<size_t>(bytes);
  }
  bool isBroken() const {  // the caller has disconnected and cannot read a response
    pollfd state{id_, 0, 0};
    return ::poll(&state, 1, 0) > 0;
  }

  // Empty if the system has no memory to watch it.
  std::optional<tcp::socket> on(Loop& loop) && {
    tcp::socket socket(loop.sockets());
    Code code;
    if (socket.assign(tcp::v4(), id_, code)) return std::nullopt;
    release();
    return socket;
  }

 private:
  int id_;
};

// Those who have said who they are, or will not say it, and wait to enter.
class Door::Queue : public std::enable_shared_from_this<Queue> {
 public:
  Queue(Server server, Limits limits) : limits(limits), server_(std::move(server)) {}

  const Limits limits;

  // From any thread.
  void join(Descriptor caller, std::string greeting) {
    const std::lock_guard lock(mutex_);
    arrived_.push_back({std::move(caller), std::move(greeting)});
    if (!std::exchange(takesTurns_, true)) server_.loop.post([self = shared_from_this()] { self->takeTurn(); });
  }
  bool hasRoom() const {
    const std::lock_guard lock(mutex_);
    return arrived_.size() < 3 * limits.waiting;
  }
  void endShortRush() { isShortRush_ = false; }
  // Callers who enter make room themselves. This is for when nobody can enter, and those inside have all descriptors.
  void askForRoom() {
    if (asksForRoom_.exchange(true)) return;
    server_.loop.post([self = shared_from_this()] {
      self->asksForRoom_ = false;
      if (self->exit_ && !self->canLetIn() && self->hasNamedAll()) self->server_.makeRoom();
    });
  }

  // On the server's thread, like all that follows. `exit` closes connections: that takes a while.
  void open(Loop& exit) { exit_ = &exit; }
  void close() {
    exit_ = nullptr;
    lines_.clear();
    const std::lock_guard lock(mutex_);
    arrived_.clear();
  }
  bool hasStrangers() const { return lines_.strangers() > 0; }
  bool hasManyPlayers() const { return lines_.size() - lines_.strangers() > 4 * limits.atOnce; }

 private:
  struct Arrival {
    Descriptor caller;
    std::string greeting;
  };

  void takeTurn() {
    if (!exit_) return;
    const base::Hold after([this] {  // even if something throws
      const bool canGoOn = canLetIn();
      const std::lock_guard lock(mutex_);
      if (!(takesTurns_ = lines_.size() > 0 || !arrived_.empty())) return;
      base::Job next = [self = shared_from_this()] { self->takeTurn(); };
      canGoOn || !arrived_.empty() ? server_.loop.post(std::move(next)) : server_.loop.after(kNextTry, std::move(next));
    });
    nameSome();
    for (size_t i = 0, looks = 0; i < limits.atOnce && looks < kNamedAtOnce; ++looks) {
      std::optional<Descriptor> caller = lines_.next(server_.takesStrangers());
      if (!caller) break;
      if (caller->isBroken()) {
        exit_->post([gone = std::move(caller)] {});
        continue;
      }
      ++i;
      if (auto socket = std::move(*caller).on(server_.loop)) server_.enter(std::move(*socket));
    }
  }

  bool canLetIn() const { return lines_.size() > lines_.strangers() || (hasStrangers() && server_.takesStrangers()); }
  bool hasNamedAll() const {
    const std::lock_guard lock(mutex_);
    return arrived_.empty();
  }

  void nameSome() {
    if (lines_.size() == 0) lastFull_ = {};
    for (size_t i = 0; i < kNamedAtOnce; ++i) {
      std::unique_lock lock(mutex_);
      if (arrived_.empty()) break;
      Arrival next = std::move(arrived_.front());
      arrived_.pop_front();
      lock.unlock();
      lines_.join(server_.callerOf(next.greeting), std::move(next.caller));
    }
    if (lines_.size() <= limits.waiting) return;
    const Clock::time_point now = Clock::now();
    if (now - std::exchange(lastFull_, now) > kBetweenRushes) {
      rushSince_ = now;
      isShortRush_ = true;
    }
    if (now - rushSince_ > limits.shortRush) isShortRush_ = false;
    // Players with few calls stay: anyone can have hundreds of accounts, and a new player would never get in.
    for (size_t i = 0; i < 2 * kNamedAtOnce && !isShortRush_; ++i) {
      if (lines_.size() <= limits.waiting || !lines_.canTurnAway()) return;
      exit_->post([gone = lines_.turnAway()] {});
    }
  }

  const Server server_;
  Loop* exit_ = nullptr;                    // null: closed
  Clock::time_point rushSince_, lastFull_;  // when too many began to wait, and when there were last too many
  std::atomic<bool> isShortRush_ = true;    // then nobody is turned away, as all may soon enter
  std::atomic<bool> asksForRoom_ = false;   // a call of `makeRoom` is pending
  FairLines<Descriptor> lines_{limits.ofOne, limits.waiting / 4};
  mutable std::mutex mutex_;     // guards the members below
  std::deque<Arrival> arrived_;  // it is not known yet who they are
  bool takesTurns_ = false;      // a call of `takeTurn` is pending
};

// `gate` only accepts connections, so that the system's queue is never full. `porch` waits until callers have said who
// they are.
struct Door::Threads {
  explicit Threads(std::shared_ptr<Queue> queue) : queue(std::move(queue)) {}
  ~Threads() {
    for (Loop* one : {&gate, &porch, &exit}) one->stop();
  }

  void open(int port) {
    const tcp::endpoint place(boost::asio::ip::address_v4::loopback(), static_cast<unsigned short>(port));
    acceptor.open(place.protocol());
    acceptor.set_option(tcp::acceptor::reuse_address(true));
    acceptor.bind(place);
    acceptor.listen(kLongestSystemQueue);
    acceptor.native_non_blocking(true);
    accept();
  }

  void accept() {
    acceptor.async_wait(tcp::acceptor::wait_read, [this](const Code&) {
      const int highest = highestSocket();  // the next descriptors are for files
      std::vector<Descriptor> all;
      bool hasRoom = true;
      for (int i = 0; i < kAcceptedAtOnce && hasRoom; ++i) {
        const int next = nextDescriptor();
        hasRoom = next < highest - kSpared && queue->hasRoom();
        if (next >= highest + kSpared) {
          queue->askForRoom();
          break;
        }
        Descriptor one(::accept4(acceptor.native_handle(), nullptr, nullptr, SOCK_NONBLOCK | SOCK_CLOEXEC));
        if (one.id() < 0) {
          hasRoom = hasRoom && errno == EAGAIN;
          break;
        }
        all.push_back(std::move(one));
      }
      if (!all.empty())
        porch.post([this, all = std::move(all)]() mutable {
          const auto until = Clock::now() + queue->limits.patience;
          for (Descriptor& one : all) greet(std::move(one), until);
        });
      if (!hasRoom && isFilling()) queue->endShortRush();
      hasRoom ? accept() : gate.after(kNextTry, [this] { accept(); });
    });
  }

  int nextDescriptor() {
    const Descriptor next(::fcntl(acceptor.native_handle(), F_DUPFD_CLOEXEC, 0));
    return next.id() >= 0 ? next.id() : std::numeric_limits<int>::max();
  }

  bool isFilling() {
    tcp_info info{};  // of an acceptor: `unacked` callers are waiting, and `sacked` is the most
    socklen_t size = sizeof info;
    ::getsockopt(acceptor.native_handle(), IPPROTO_TCP, TCP_INFO, &info, &size);
    return info.tcpi_unacked > info.tcpi_sacked / 4;
  }

  // Lets callers into the queue when they have said who they are, or will not say more. `awaited`: bytes that they
  // should have sent by now.
  void greet(Descriptor caller, Clock::time_point until, size_t awaited = 0) {
    std::array<char, kLongestGreeting> bytes;
    const ssize_t count = ::recv(caller.id(), bytes.data(), bytes.size(), MSG_PEEK | MSG_DONTWAIT);
    if (count == 0 || (count < 0 && errno != EAGAIN)) return;  // the connection has ended
    const std::string_view greeting(bytes.data(), static_cast<size_t>(std::max<ssize_t>(count, 0)));
    const size_t missing = missingIn(greeting);
    if (missing == 0 || greeting.size() < awaited || until <= Clock::now())
      queue->join(std::move(caller), std::string(greeting));
    else
      listen(std::move(caller), until, greeting.size() + missing);
  }

  void listen(Descriptor caller, Clock::time_point until, size_t awaited) {
    if (awaited > 1) reportFrom(caller, awaited);
    std::optional<tcp::socket> socket = std::move(caller).on(porch);
    if (!socket) return;
    const auto one = silent.insert(silent.end(), {std::move(*socket), until});
    one->socket.async_wait(tcp::socket::wait_read, [this, one, awaited](const Code&) {
      Descriptor caller(one->socket.release());
      const Clock::time_point until = one->until;
      const bool isTurnedAway = one->isTurnedAway;
      (isTurnedAway ? turnedAway : silent).erase(one);
      if (isTurnedAway && caller.unread() < awaited) return;  // the others have sent the rest by now
      if (awaited > 1) reportFrom(caller, 1);
      greet(std::move(caller), until, awaited);
    });
    if (silent.size() > queue->limits.silent) {
      silent.front().isTurnedAway = true;
      silent.front().socket.cancel();
      turnedAway.splice(turnedAway.end(), silent, silent.begin());
    }
    if (!std::exchange(looks, true)) look();
  }

  // The system reports the connection as readable when so many bytes have arrived.
  static void reportFrom(const Descriptor& caller, size_t bytes) {
    const int least = static_cast<int>(bytes);
    ::setsockopt(caller.id(), SOL_SOCKET, SO_RCVLOWAT, &least, sizeof least);
  }

  void look() {
    for (Silent& one : silent) {
      if (one.until <= Clock::now()) one.socket.cancel();
    }
    if ((looks = !silent.empty())) porch.after(kNextLook, [this] { look(); });
  }

  struct Silent {
    tcp::socket socket;
    Clock::time_point until;
    bool isTurnedAway = false;
  };
  const std::shared_ptr<Queue> queue;
  Loop gate, porch, exit;
  tcp::acceptor acceptor{gate.sockets()};
  std::list<Silent> silent, turnedAway;  // the others are closed when the loop reports them
  bool looks = false;                    // a call of `look` is pending
};

Door::Door(Server server, int port, Limits limits)
    : queue_(std::make_shared<Queue>(std::move(server), limits)), threads_(std::make_unique<Threads>(queue_)) {
  queue_->open(threads_->exit);
  threads_->gate.call([&] { threads_->open(port); });
}

Door::~Door() {
  threads_.reset();
  queue_->close();
}

int Door::port() const { return threads_->acceptor.local_endpoint().port(); }
bool Door::hasStrangers() const { return queue_->hasStrangers(); }
bool Door::hasManyPlayers() const { return queue_->hasManyPlayers(); }

}  // namespace backend
