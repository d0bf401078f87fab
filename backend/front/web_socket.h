// A web socket instead of a plain connection, for whoever hears the same lines there: one message is one line.
#pragma once

#include "backend/front/peer.h"
#include "base/io/web_socket_stream.h"

namespace backend {

// `request` asked for the change.
void talkOverWebSocket(boost::asio::ip::tcp::socket socket, base::WebSocketStream::Request request,
                       std::shared_ptr<const TcpHandlers> handlers);

}  // namespace backend
