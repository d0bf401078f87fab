/*
 * Runs a TCP connection whose socket is touched on one shared thread only. The public methods
 * create a task, post the work to that thread and return at once; the handlers there end the task.
 * Closing is the exception: it sets `isClosed` on the caller's thread, so later calls see it
 * immediately, and then posts the rest. Writes wait in a queue and go out one after another, and
 * those accepted before the close are still sent. Once closed, tasks end without an error, so
 * success alone does not prove that bytes were moved.
 */
#include "base/io/tcp.h"

#include <atomic>
#include <boost/asio/connect.hpp>
#include <boost/asio/ip/tcp.hpp>
#include <boost/asio/post.hpp>
#include <boost/asio/write.hpp>
#include <deque>

#include "base/io/host.h"
#include "base/io/socket_loop.h"

namespace base {

namespace asio = boost::asio;
using asio::ip::tcp;

// Everything but the two flags is touched on the socket thread only.
struct TcpClient::State : std::enable_shared_from_this<State> {
  explicit State(Send send) : socket(SocketLoop::get()), send(send) {}

  struct Piece {
    std::string bytes;
    TaskSource<> written;
  };
  tcp::socket socket;
  const Send send;
  bool hasEnded = false;   // the other side has sent everything; the socket reports that only once
  bool isClosing = false;  // once the queue is empty
  std::atomic<bool> isConnected{false}, isClosed{false};
  // The front piece is the one being sent. Its bytes are read in place, which works because adding
  // to the back of a deque does not move the other elements.
  std::deque<Piece> queue;
  // Kept so that `close` can end a connect that is still waiting.
  std::optional<TaskSource<>> connecting;

  // Runs work on the socket thread and keeps the connection alive until then.
  template <class F>
  void run(F work) {
    // Posted even when already on the socket thread, so work does not run in the middle of a
    // handler.
    asio::post(SocketLoop::get(), [self = shared_from_this(), work = std::move(work)]() mutable { work(*self); });
  }

  void connect(const std::vector<Address>& addresses, int port, const TaskSource<>& source) {
    // The client may have been closed during the look-up; no connection is started then.
    if (isClosed) return (void)source.tryDone();
    auto endpoints = std::make_shared<std::vector<tcp::endpoint>>();
    for (const auto& address : addresses) {
      boost::system::error_code bad;
      const auto parsed = asio::ip::make_address(address.text, bad);
      // Addresses that cannot be parsed are skipped. If none remains, async_connect reports an
      // error. The cast loses nothing, as the port was checked before the look-up.
      if (!bad) endpoints->emplace_back(parsed, static_cast<unsigned short>(port));
    }
    asio::async_connect(socket, *endpoints,
                        [self = shared_from_this(), endpoints, source](const auto& code, const tcp::endpoint&) {
                          if (self->isClosed) return (void)source.tryDone();
                          if (code) return (void)source.tryFault(socketError("Cannot connect", code));
                          boost::system::error_code ignored;
                          if (self->send == Send::AtOnce) self->socket.set_option(tcp::no_delay(true), ignored);
                          self->isConnected = true;
                          source.tryDone();
                        });
  }

  void read(size_t maxBytes, const TaskSource<std::string>& source) {
    // Without `hasEnded`, a read after the end would ask the socket again.
    if (isClosed || hasEnded) return (void)source.tryDone();
    // Shared with the handler, since the buffer must live until the read completes.
    auto room = std::make_shared<std::string>(maxBytes, '\0');
    socket.async_read_some(asio::buffer(*room),
                           [self = shared_from_this(), room, source](const auto& code, size_t count) {
                             // An end without bytes tells the reader that nothing more will come.
                             // Writing remains possible, as `write` checks `isClosed` only.
                             if (self->isClosed || code == asio::error::eof) {
                               self->hasEnded = true;
                               self->isConnected = false;
                               return (void)source.tryDone();
                             }
                             if (code) {
                               self->isConnected = false;
                               return (void)source.tryFault(socketError("Cannot read", code));
                             }
                             room->resize(count);
                             source.tryDone(std::move(*room));
                           });
  }

  void write(Piece piece) {
    queue.push_back(std::move(piece));
    // With more than one piece, a write is already running, and its handler starts the next. Two
    // async_write calls at once could mix their bytes.
    if (queue.size() == 1) writeFirst();
  }

  void writeFirst() {
    asio::async_write(socket, asio::buffer(queue.front().bytes), [self = shared_from_this()](const auto& code, size_t) {
      // Taken out first, because removing the piece destroys it.
      const auto source = std::move(self->queue.front().written);
      self->queue.pop_front();
      // Goes on even after an error, so that each queued piece gets its own end and the queue
      // empties, which `close` relies on.
      if (!self->queue.empty())
        self->writeFirst();
      else if (self->isClosing)
        self->abort();
      if (code && !self->isClosed) {
        self->isConnected = false;
        source.tryFault(socketError("Cannot write", code));
      } else {
        source.tryDone();
      }
    });
  }

  void close() {
    isClosing = true;
    if (connecting) connecting->tryDone();  // even during a DNS look-up
    if (queue.empty()) return abort();
    boost::system::error_code ignored;
    // Only receiving stops here, as queued pieces still have to go out. The last one's handler
    // then aborts, or the timer does if the other side stalls.
    socket.shutdown(tcp::socket::shutdown_receive, ignored);  // ends pending reads
    limitClosing(shared_from_this());
  }
  void abort() {
    boost::system::error_code ignored;
    socket.shutdown(tcp::socket::shutdown_both, ignored);
    socket.close(ignored);
  }
};

TcpClient::TcpClient(Send send) : state_(std::make_shared<State>(send)) {}
// Does not wait: posted work and handlers share the state and keep it alive until they are done.
TcpClient::~TcpClient() { close(); }

Task<> TcpClient::connect(std::string host, int port) {
  TaskSource<> source;
  if (!isPort(port)) {
    source.tryFault(std::make_exception_ptr(OutOfRange("There is no port " + std::to_string(port) + ".")));
    return source.task();
  }
  // Posted before the look-up starts, so a `close` that comes later finds the source and can end
  // it.
  state_->run([source](State& self) { self.connecting = source; });
  const auto addresses = resolveHost(std::move(host));
  addresses.onEnd([addresses, state = state_, port, source] {
    if (!addresses.succeeded()) {
      const auto errors = addresses.errors();
      // A failed look-up no longer matters to a client that was closed meanwhile.
      if (state->isClosed) return (void)source.tryDone();
      return (void)source.tryFault(std::vector(errors.begin(), errors.end()));
    }
    state->run([addresses, port, source](State& self) { self.connect(addresses.value(), port, source); });
  });
  return source.task();
}

Task<std::string> TcpClient::read(size_t maxBytes) {
  TaskSource<std::string> source;
  state_->run([maxBytes, source](State& self) { self.read(maxBytes, source); });
  return source.task();
}

Task<> TcpClient::write(std::string bytes) {
  State::Piece piece{std::move(bytes), {}};
  // Taken now, because the piece is moved away below.
  const auto task = piece.written.task();
  // Checked here, not on the socket thread, or a write just before `close` could be dropped.
  if (state_->isClosed) {
    piece.written.tryDone();
    return task;
  }
  state_->run([piece = std::move(piece)](State& self) mutable { self.write(std::move(piece)); });
  return task;
}

bool TcpClient::connected() const { return state_->isConnected && !state_->isClosed; }

void TcpClient::close() {
  // The exchange lets only the first of several calls go on, also when they come from different
  // threads or from the destructor.
  if (state_->isClosed.exchange(true)) return;
  state_->run([](State& self) { self.close(); });
}

}  // namespace base
