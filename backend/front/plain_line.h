// Connects the handlers to a plain TCP connection; see web_socket.h for web sockets.
#pragma once

#include <boost/asio/ip/tcp.hpp>

#include "backend/front/peer.h"

namespace backend {

// `begin` was read already.
void talkOverTcp(boost::asio::ip::tcp::socket socket, std::shared_ptr<const TcpHandlers> handlers,
                 std::string_view begin = {});

}  // namespace backend
