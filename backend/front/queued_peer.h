// A Peer with a send queue; closes the connection if the other side does not read.
#pragma once

#include <boost/asio/ip/tcp.hpp>
#include <boost/asio/post.hpp>
#include <deque>

#include "backend/front/peer.h"

namespace backend {

class QueuedPeer : public Peer, public std::enable_shared_from_this<QueuedPeer> {
 public:
  void send(Text text) final {
    if (!open() || closing_) return;
    unsent_ += text->size();
    out_.push_back(std::move(text));
    if (unsent_ > kMostUnsent) {
      // Closed later, as the caller is still using the connection.
      closing_ = true;
      boost::asio::post(executor_, [self = shared_from_this()] { self->end(); });
    } else if (out_.size() == 1) {
      write(*out_.front());
    }
  }
  void close() override {
    closing_ = true;
    if (out_.empty()) end();
  }
  void cut() override { end(); }

 protected:
  using Handlers = std::shared_ptr<const TcpHandlers>;
  QueuedPeer(boost::asio::ip::tcp::socket::executor_type executor, Handlers handlers)
      : handlers_(std::move(handlers)), executor_(std::move(executor)) {}

  virtual void write(const std::string& text) = 0;  // must call `written` when done; `text` stays valid until then
  virtual void end() = 0;
  void written(bool failed) {
    unsent_ -= out_.front()->size();
    out_.pop_front();
    if (failed || (out_.empty() && closing_)) return end();
    if (!out_.empty()) write(*out_.front());
  }

  const Handlers handlers_;

 private:
  static constexpr size_t kMostUnsent = 256u << 10;  // bytes

  const boost::asio::ip::tcp::socket::executor_type executor_;
  std::deque<Text> out_;
  size_t unsent_ = 0;
  bool closing_ = false;
};

}  // namespace backend
