// A web socket instead of a plain connection, for whoever hears the same lines there: one message is one line.
#pragma once

#include <boost/asio/ip/tcp.hpp>
#include <boost/beast/http/message.hpp>
#include <boost/beast/http/string_body.hpp>

#include "backend/front/peer.h"

namespace backend {

// `request` asked for the change.
void talkOverWebSocket(boost::asio::ip::tcp::socket socket,
                       boost::beast::http::request<boost::beast::http::string_body> request,
                       std::shared_ptr<const TcpHandlers> handlers);

}  // namespace backend
