// Connects the handlers to a web socket instead of a plain connection: one message is one line.
#pragma once

#include "backend/front/peer.h"
#include "base/io/web_socket_stream.h"

namespace backend {

// `request` is the client's upgrade request.
void talkOverWebSocket(boost::asio::ip::tcp::socket socket, base::WebSocketStream::Request request,
                       std::shared_ptr<const TcpHandlers> handlers);

}  // namespace backend
