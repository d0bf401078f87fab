// A Peer with a send queue; closes the connection if the other side does not read.
#pragma once

#include <deque>

#include "backend/front/peer.h"

namespace backend {

class QueuedPeer : public Peer {
 public:
  void send(std::string bytes) override {
    if (!open() || closing_) return;
    unsent_ += bytes.size();
    out_.push_back(std::move(bytes));
    if (unsent_ > kMostUnsent) return end();
    if (out_.size() == 1) write(out_.front());
  }
  void close() override {
    closing_ = true;
    if (out_.empty()) end();
  }
  void cut() override { end(); }

 protected:
  virtual void write(const std::string& bytes) = 0;  // must call `written` when done; `bytes` stay valid until then
  virtual void end() = 0;
  void written(bool failed) {
    unsent_ -= out_.front().size();
    out_.pop_front();
    if (failed || (out_.empty() && closing_)) return end();
    if (!out_.empty()) write(out_.front());
  }

 private:
  std::deque<std::string> out_;
  size_t unsent_ = 0;
  bool closing_ = false;
};

}  // namespace backend
