// How this server reads HTTP requests.
#pragma once

#include <boost/beast/http.hpp>

#include "backend/front/message.h"

namespace backend {

// Reserves no memory for the size that a client announces.
struct GrowingBody : boost::beast::http::string_body {
  struct reader : boost::beast::http::string_body::reader {
    using boost::beast::http::string_body::reader::reader;
    void init(const boost::optional<uint64_t>&, boost::system::error_code& code) {
      boost::beast::http::string_body::reader::init(boost::none, code);
    }
  };
};
using HttpParser = boost::beast::http::request_parser<GrowingBody>;

constexpr size_t kLongestHead = 8u << 10;   // each of hundreds of clients may send this much
constexpr std::ptrdiff_t kMostFields = 64;  // in a request's head; short fields use ten times the memory of their text

Request requestOf(const HttpParser::value_type& head);  // without its body

}  // namespace backend
