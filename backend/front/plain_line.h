// Bytes as they come, for whoever hears the same lines over a web socket.
#pragma once

#include <boost/asio/ip/tcp.hpp>

#include "backend/front/peer.h"

namespace backend {

void talkOverTcp(boost::asio::ip::tcp::socket socket, std::shared_ptr<const TcpHandlers> handlers);

}  // namespace backend
