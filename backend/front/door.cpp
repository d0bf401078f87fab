#include "backend/front/door.h"

#include <sys/socket.h>
#include <unistd.h>

#include <array>
#include <deque>
#include <list>
#include <map>
#include <mutex>
#include <set>

#include "backend/front/peer.h"
#include "base/data/hold.h"
#include "base/text/text.h"

namespace backend {

using boost::asio::ip::tcp;
using Code = boost::system::error_code;
using Clock = std::chrono::steady_clock;

static constexpr std::chrono::seconds kLongestSilence{1};  // then callers enter though they have not said who they are
static constexpr double kNextTry = 0.001;                  // seconds until there may be room for more callers
static constexpr double kNextLook = 0.05;  // seconds until silent callers are looked at again, or until there may
                                           // be free descriptors

// Who calls, as the request's head claims. Enough to find a place: whether it is true is checked later.
static std::string callerOf(std::string_view head) {
  static constexpr std::string_view kField = "\nAuthorization:";
  const size_t at = base::findIgnoringCase(head, kField);
  if (at == std::string_view::npos) return {};
  head.remove_prefix(at + kField.size());
  return std::string(head.substr(0, head.find('\r')));
}

// The connections that wait to enter, by caller.
class Door::Lines : public std::enable_shared_from_this<Lines> {
 public:
  Lines(Loop& server, Limits limits, Enter enter) : server_(server), limits_(limits), enter_(std::move(enter)) {}

  Loop& server() { return server_; }
  size_t most() const { return limits_.waiting; }

  void join(const std::string& who, tcp::socket socket) {
    const std::lock_guard lock(mutex_);
    Line& line = who.empty() ? strangers_ : lines_.try_emplace(who, Line{who, ++lastTurn_}).first->second;
    change(line, [&] { line.sockets.push_back(std::move(socket)); });
    while (size_ > limits_.waiting && hasCrowd()) shortenLongest();
    if (calls_ >= limits_.atOnce) return;
    ++calls_;
    server_.post([self = shared_from_this()] { self->letIn(); });
  }

  size_t size() const {
    const std::lock_guard lock(mutex_);
    return size_;
  }

  // False: many wait, and none of them belongs to a crowd that could be shortened. Silent callers may still join them.
  bool hasRoom() const {
    const std::lock_guard lock(mutex_);
    return size_ < limits_.waiting * 3 / 4 || hasCrowd();
  }

  void close() {
    const std::lock_guard lock(mutex_);
    enter_ = nullptr;
    byTurn_.clear();
    bySize_.clear();
    lines_.clear();
    strangers_.sockets.clear();
    size_ = 0;
  }

 private:
  struct Line {
    std::string who;
    uint64_t turn = 0;  // the lower, the longer ago the last one of this line has entered
    std::deque<tcp::socket> sockets;
  };

  template <class Change>
  void change(Line& line, const Change& change) {
    byTurn_.erase({line.turn, &line});
    bySize_.erase({line.sockets.size(), line.turn, &line});
    size_ -= line.sockets.size();
    change();
    size_ += line.sockets.size();
    if (&line == &strangers_) return;
    if (line.sockets.empty()) return void(lines_.erase(lines_.find(line.who)));
    byTurn_.insert({line.turn, &line});
    bySize_.insert({line.sockets.size(), line.turn, &line});
  }

  bool hasCrowd() const { return !bySize_.empty() && std::get<0>(*bySize_.rbegin()) > limits_.ofOne; }

  // The account with the most connections loses the last one.
  void shortenLongest() {
    Line& longest = *std::get<2>(*bySize_.rbegin());
    change(longest, [&] { longest.sockets.pop_back(); });
  }

  // Strangers have every second turn. The others are for the account with the fewest connections and for the one that
  // has waited for longest.
  Line& next() {
    turn_ = (turn_ + 1) % 4;
    if (lines_.empty() || (turn_ % 2 == 0 && !strangers_.sockets.empty())) return strangers_;
    return turn_ == 1 ? *std::get<2>(*bySize_.begin()) : *byTurn_.begin()->second;
  }

  void letIn() {
    std::unique_lock lock(mutex_);
    if (!enter_ || size_ == 0) return void(--calls_);
    std::optional<tcp::socket> first;
    Line& line = next();
    change(line, [&] {
      first = std::move(line.sockets.front());
      line.sockets.pop_front();
      line.turn = ++lastTurn_;
    });
    const Enter enter = enter_;
    lock.unlock();
    const base::Hold after([&] { server_.post([self = shared_from_this()] { self->letIn(); }); });  // even if it throws
    enter(std::move(*first));
  }

  Loop& server_;
  const Limits limits_;
  mutable std::mutex mutex_;
  Enter enter_;  // empty: closed
  Line strangers_;
  std::map<std::string, Line> lines_;  // of callers with a login, never empty; the sets below sort the same lines
  std::set<std::pair<uint64_t, Line*>> byTurn_;
  std::set<std::tuple<size_t, uint64_t, Line*>> bySize_;
  uint64_t lastTurn_ = 0;
  int turn_ = 0;
  size_t size_ = 0;   // of all lines
  size_t calls_ = 0;  // of `letIn` that are pending
};

// What the thread does: it accepts connections, and waits until they have sent their first bytes.
struct Door::Porch {
  explicit Porch(std::shared_ptr<Lines> lines) : lines(std::move(lines)) {}
  ~Porch() { thread.stop(); }

  void open(int port) {
    const tcp::endpoint place(boost::asio::ip::address_v4::loopback(), static_cast<unsigned short>(port));
    acceptor.open(place.protocol());
    acceptor.set_option(tcp::acceptor::reuse_address(true));
    acceptor.bind(place);
    acceptor.listen(4096);
    accept();
  }

  void accept() {
    // The system lets further callers wait. If they were accepted, honest ones would have to be turned away, too.
    if (!lines->hasRoom()) return thread.after(kNextTry, [this] { accept(); });
    acceptor.async_accept([this](const Code& code, tcp::socket socket) {
      if (code) return thread.after(kNextLook, [this] { accept(); });
      // The last descriptors are for files.
      if (socket.native_handle() < highestSocket())
        accept();
      else
        thread.after(kNextTry, [this] { accept(); });
      if (greet(socket, false)) return;
      const auto one = silent.insert(silent.end(), {Clock::now() + kLongestSilence, std::move(socket)});
      one->socket.async_wait(tcp::socket::wait_read, [this, one](const Code&) {
        tcp::socket spoken = std::move(one->socket);
        silent.erase(one);
        greet(spoken, true);
      });
      if (silent.size() > lines->most()) silent.front().socket.cancel();
      if (!std::exchange(looks, true)) look();
    });
  }

  // Finds the caller's line. False: it has said nothing yet, and does not have to enter.
  bool greet(tcp::socket& socket, bool mustEnter) {
    std::array<char, 1024> head;
    const ssize_t size = ::recv(socket.native_handle(), head.data(), head.size(), MSG_PEEK | MSG_DONTWAIT);
    if (size < 0 && !mustEnter) return false;
    const std::string who = callerOf({head.data(), static_cast<size_t>(std::max<ssize_t>(size, 0))});
    tcp::socket entering(lines->server().sockets());
    const int descriptor = socket.release();
    Code code;
    if (entering.assign(tcp::v4(), descriptor, code))
      ::close(descriptor);
    else
      lines->join(who, std::move(entering));
    return true;
  }

  void look() {
    for (Silent& one : silent) {
      if (one.until > Clock::now()) break;
      one.socket.cancel();
    }
    if ((looks = !silent.empty())) thread.after(kNextLook, [this] { look(); });
  }

  struct Silent {
    Clock::time_point until;
    tcp::socket socket;
  };
  const std::shared_ptr<Lines> lines;
  Loop thread;
  tcp::acceptor acceptor{thread.sockets()};
  std::list<Silent> silent;
  bool looks = false;  // a call of `look` is pending
};

Door::Door(Loop& server, int port, Limits limits, Enter enter)
    : lines_(std::make_shared<Lines>(server, limits, std::move(enter))), porch_(std::make_unique<Porch>(lines_)) {
  porch_->thread.call([&] { porch_->open(port); });
}

Door::~Door() {
  porch_.reset();
  lines_->close();
}

size_t Door::waiting() const { return lines_->size(); }
int Door::port() const { return porch_->acceptor.local_endpoint().port(); }

}  // namespace backend
