/*
 * Turns a parsed request head into a Request: the target stays as received, the path loses its
 * query and leading slashes.
 */
#include "backend/front/http_parser.h"

namespace backend {

static std::string text(boost::beast::string_view view) { return {view.data(), view.size()}; }

Request requestOf(const HttpParser::value_type& head) {
  Request request;
  request.method = text(head.method_string());
  request.target = text(head.target());
  for (const auto& field : head) {
    request.headers.emplace_back(text(field.name_string()), text(field.value()));
  }
  const size_t mark = request.target.find('?');
  request.path = request.target.substr(0, mark);
  // For "/" the search gives npos, which erases everything and leaves an empty path.
  request.path.erase(0, request.path.find_first_not_of('/'));
  return request;
}

}  // namespace backend
