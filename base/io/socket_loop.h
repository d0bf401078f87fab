// The one thread that runs all client sockets. Slow to compile: include it only in this folder.
#pragma once

#include <boost/asio/executor_work_guard.hpp>
#include <boost/asio/io_context.hpp>
#include <boost/asio/steady_timer.hpp>
#include <thread>

#include "base/error/error.h"

namespace base {

class SocketLoop {
 public:
  // Never destroyed, since statics may still hold connections; only its thread ends with the program.
  static boost::asio::io_context& get() {
    static auto* loop = new SocketLoop;
    static const struct Stop {
      ~Stop() {
        loop->context_.stop();
        loop->thread_.join();
      }
    } stop;
    return loop->context_;
  }

 private:
  SocketLoop() : work_(context_.get_executor()), thread_([this] { context_.run(); }) {}
  boost::asio::io_context context_{1};
  boost::asio::executor_work_guard<boost::asio::io_context::executor_type> work_;
  std::thread thread_;
};

// Ends a connection that is closing, if the other side no longer reads and what is queued cannot be sent.
template <class Connection>
void limitClosing(const std::shared_ptr<Connection>& connection) {
  constexpr std::chrono::seconds kLongest(30);
  const auto timer = std::make_shared<boost::asio::steady_timer>(SocketLoop::get(), kLongest);
  timer->async_wait([timer, closing = std::weak_ptr(connection)](const auto&) {
    if (const auto open = closing.lock()) open->abort();
  });
}

inline std::exception_ptr socketError(const std::string& message, const boost::system::error_code& code) {
  const bool hasTimedOut = code == boost::system::errc::timed_out;
  return std::make_exception_ptr(
      IoError(hasTimedOut ? IoKind::TimedOut : IoKind::Closed, message + ": " + code.message()));
}

}  // namespace base
