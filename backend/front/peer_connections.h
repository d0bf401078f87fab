// Turns a socket into a Peer, and passes on what it receives.
#pragma once

#include "backend/front/peer.h"
#include "base/io/web_socket_stream.h"

namespace backend {

// `begin`: bytes that were already read from the socket.
void serveTcpPeer(boost::asio::ip::tcp::socket socket, std::shared_ptr<const PeerHandlers> handlers,
                  std::string_view begin = {});

// One message is one line. `request` is the client's upgrade request.
void serveWebSocketPeer(boost::asio::ip::tcp::socket socket, base::WebSocketStream::Request request,
                        std::shared_ptr<const PeerHandlers> handlers);

}  // namespace backend
