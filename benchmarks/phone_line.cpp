/*
 * Relays bytes between a local client and the services' port, and holds back requests to imitate a
 * slow line. The constructor starts one thread that runs the whole relay: it accepts a connection,
 * opens a second one to the services and starts two coroutines, one for each direction. The two
 * share the connection's state, and a login answered on one connection can release requests that
 * wait on another. As the coroutines run on that single thread, their flags need no lock; the
 * waiting time is atomic because other threads may read it.
 */
#include "benchmarks/phone_line.h"

#include <atomic>
#include <boost/asio.hpp>
#include <chrono>
#include <string>
#include <thread>

namespace bench {

namespace asio = boost::asio;
using asio::ip::tcp;

struct PhoneLine::State {
  struct Connection {
    tcp::socket phone, services;
    // Describes the latest request on this connection: ask() sets it, and answer() reads it when
    // bytes come back.
    bool asksToLogIn = false;
  };
  using ConnectionPtr = std::shared_ptr<Connection>;

  asio::io_context context{1};
  // Port 0 lets the system choose a free one, which port() reports.
  tcp::acceptor acceptor{context, {asio::ip::address_v4::loopback(), 0}};
  tcp::endpoint services;
  Behaviour behaviour;
  bool hasLoggedIn = false;
  std::atomic<double> contentWaited = 0;
  std::thread thread;

  asio::awaitable<void> pause(double seconds) {
    // Whole microseconds: 0.2 seconds become 200,000.
    asio::steady_timer timer(context, std::chrono::microseconds(static_cast<int64_t>(seconds * 1e6)));
    co_await timer.async_wait(asio::use_awaitable);
  }

  asio::awaitable<void> listen() {
    for (;;) {
      auto line =
          std::make_shared<Connection>(co_await acceptor.async_accept(asio::use_awaitable), tcp::socket(context));
      co_await line->services.async_connect(services, asio::use_awaitable);
      // Otherwise the system could hold back small writes to join them, which would add a delay
      // that nobody has set.
      for (tcp::socket* socket : {&line->phone, &line->services}) socket->set_option(tcp::no_delay(true));
      asio::co_spawn(context, ask(line), asio::detached);
      asio::co_spawn(context, answer(line), asio::detached);
    }
  }

  asio::awaitable<void> ask(ConnectionPtr line) try {
    std::string bytes(64 << 10, '\0');
    for (bool isNew = true;; isNew = false) {
      const size_t count = co_await line->phone.async_read_some(asio::buffer(bytes), asio::use_awaitable);
      // Only the first line, which holds the path. The buffer may still contain older bytes after
      // count, so the smaller value wins; without any '\r', find() gives npos and count is used.
      const std::string_view request(bytes.data(), std::min(count, bytes.find('\r')));
      line->asksToLogIn = request.find("/token/") != std::string_view::npos;
      const bool later = behaviour.inTurn && request.find("/content/") != std::string_view::npos;
      if (behaviour.silent) {
        const auto start = std::chrono::steady_clock::now();
        // Waits without reading. After a disconnect the read at the top of the loop throws, and
        // the handler closes the other side.
        co_await line->phone.async_wait(tcp::socket::wait_read, asio::use_awaitable);  // until it disconnects
        const std::chrono::duration<double> waited = std::chrono::steady_clock::now() - start;
        if (request.find("/content/") != std::string_view::npos)
          contentWaited = std::max(contentWaited.load(), waited.count());
        continue;
      }
      while (later && !hasLoggedIn) co_await pause(0.001);
      // With the default times, the first request on a connection waits 0.3 seconds and a later
      // one 0.1. With inTurn, a content request waits 0.3 each time, as if its connection were
      // new.
      co_await pause(behaviour.answerSeconds + (isNew || later ? behaviour.connectSeconds : 0));
      co_await write(line->services, std::string_view(bytes.data(), count));
    }
  } catch (const boost::system::system_error&) {  // one side has disconnected
    line->services.close();
  }

  asio::awaitable<void> answer(ConnectionPtr line) try {
    std::string bytes(64 << 10, '\0');
    for (;;) {
      const size_t count = co_await line->services.async_read_some(asio::buffer(bytes), asio::use_awaitable);
      co_await write(line->phone, std::string_view(bytes.data(), count));
      // Set after the answer has been passed on, and never reset, so content requests on all
      // connections may go on from then.
      hasLoggedIn |= line->asksToLogIn;
    }
  } catch (const boost::system::system_error&) {
    line->phone.close();
  }

  static asio::awaitable<void> write(tcp::socket& socket, std::string_view bytes) {
    co_await asio::async_write(socket, asio::buffer(bytes), asio::use_awaitable);
  }
};

PhoneLine::PhoneLine(int servicesPort, Behaviour behaviour) : state_(std::make_unique<State>()) {
  state_->services = {asio::ip::address_v4::loopback(), static_cast<unsigned short>(servicesPort)};
  state_->behaviour = behaviour;
  asio::co_spawn(state_->context, state_->listen(), asio::detached);
  // Starts last, because listen() reads the port and the behaviour as soon as the context runs.
  state_->thread = std::thread([this] { state_->context.run(); });
}

PhoneLine::~PhoneLine() {
  state_->context.stop();
  // The thread uses the state, so it has to end before the state is destroyed.
  state_->thread.join();
}

double PhoneLine::contentWaited() const { return state_->contentWaited; }

int PhoneLine::port() const { return state_->acceptor.local_endpoint().port(); }

}  // namespace bench
