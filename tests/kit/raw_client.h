// A client on this machine that sends anything to a server, and disconnects when it is destroyed.
#pragma once

#include <netinet/in.h>
#include <poll.h>
#include <sys/socket.h>
#include <unistd.h>

#include <algorithm>
#include <string>
#include <string_view>

namespace kit {

class RawClient {
 public:
  explicit RawClient(int port, std::string_view bytes = {}) : socket_(::socket(AF_INET, SOCK_STREAM, 0)) {
    sockaddr_in address{};
    address.sin_family = AF_INET;
    address.sin_port = htons(static_cast<uint16_t>(port));
    address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
    connected_ = ::connect(socket_, reinterpret_cast<sockaddr*>(&address), sizeof address) == 0;
    if (!bytes.empty()) send(bytes);
  }
  RawClient(const RawClient&) = delete;
  ~RawClient() { ::close(socket_); }
  void send(std::string_view bytes) { connected_ = ::send(socket_, bytes.data(), bytes.size(), MSG_NOSIGNAL) > 0; }
  void endSending() { ::shutdown(socket_, SHUT_WR); }  // it can still receive
  // Repeats the bytes and reads nothing, until the server closes the connection or stops reading, too.
  void flood(std::string_view bytes) {
    pollfd ready{socket_, POLLOUT, 0};
    for (size_t offset = 0; ::poll(&ready, 1, 200) == 1;) {
      const ssize_t count = ::send(socket_, bytes.data() + offset, bytes.size() - offset, MSG_NOSIGNAL | MSG_DONTWAIT);
      if (count < 0) return;
      offset = (offset + static_cast<size_t>(count)) % bytes.size();
    }
  }
  std::string receiveSome() {
    char part[512];
    const ssize_t count = ::recv(socket_, part, sizeof part, 0);
    return {part, static_cast<size_t>(std::max<ssize_t>(count, 0))};
  }
  bool isDisconnected() const {
    char next;
    const ssize_t count = ::recv(socket_, &next, 1, MSG_PEEK | MSG_DONTWAIT);
    return count == 0 || (count < 0 && errno != EAGAIN);
  }
  // Waits until the server closes the connection, and returns what it sent.
  std::string receiveAll() {
    std::string received;
    for (std::string part; !(part = receiveSome()).empty();) received += part;
    return received;
  }

 private:
  int socket_;
  bool connected_ = false;
};

}  // namespace kit
