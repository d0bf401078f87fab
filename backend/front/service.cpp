#include "backend/front/service.h"

#include "backend/front/backend.h"
#include "base/data/json.h"
#include "base/text/text.h"

namespace backend {
namespace {

using Parts = std::vector<std::pair<std::string_view, std::string>>;

// "blob/{name}/user/{player}" against "blob/summary/user/2001"
bool fits(std::string_view pattern, std::string_view path, Parts* parts) {
  if (pattern.starts_with("{*}/")) {  // any beginning, but as short as will do
    for (size_t at = 0; at != std::string_view::npos; at = path.find('/', at + 1)) {
      const std::string_view rest = path.substr(at == 0 ? 0 : at + 1);
      if (fits(pattern.substr(4), rest, nullptr)) return fits(pattern.substr(4), rest, parts);
    }
    return false;
  }
  while (!pattern.empty()) {
    const size_t end = std::min(pattern.find('/'), pattern.size());
    const std::string_view wanted = pattern.substr(0, end);
    if (wanted == "{rest}") {
      if (parts) parts->emplace_back("rest", path);
      return !path.empty();
    }
    const size_t given = std::min(path.find('/'), path.size());
    const std::string piece = decodeUrl(path.substr(0, given));  // a part may hold a slash of its own
    if (wanted.starts_with('{')) {
      if (piece.empty()) return false;
      if (parts) parts->emplace_back(wanted.substr(1, wanted.size() - 2), piece);
    } else if (piece != wanted) {
      return false;
    }
    if ((end == pattern.size()) != (given == path.size())) return false;
    pattern.remove_prefix(std::min(end + 1, pattern.size()));
    path.remove_prefix(std::min(given + 1, path.size()));
  }
  return path.empty();
}

}  // namespace

std::string_view Call::operator[](std::string_view name) const {
  for (const auto& [known, value] : parts_) {
    if (known == name) return value;
  }
  throw base::BadArgument("The path has no part " + std::string(name) + ".");
}

const base::Value& Call::json() const {
  if (!json_) json_ = base::parseJson(request.body);
  return *json_;
}

const std::string& Call::player() const {
  if (player_.empty()) {
    std::string_view token = request.header("Authorization");
    const bool given = token.starts_with("token ");
    const std::string* player = given ? backend_.tokens().playerOf(std::string(token.substr(6))) : nullptr;
    if (!player) throw Refusal(authError(Auth::NetworkTokenInvalid));
    player_ = *player;
  }
  return player_;
}

void Service::on(std::string method, std::string path, Handler handler) {
  routes_.push_back({std::move(method), std::move(path), std::move(handler)});
}

bool Service::takes(const Request& request) const {
  for (const auto& route : routes_) {
    if (fits(route.path, request.path, nullptr)) return true;
  }
  return false;
}

std::optional<Reply> Service::answer(Call& call) const {
  bool known = false;
  for (const auto& route : routes_) {
    call.parts_.clear();
    if (!fits(route.path, call.request.path, &call.parts_)) continue;
    known = true;
    if (route.method == call.request.method) return route.handler(call);
  }
  if (known) return Reply{405, "", "text/plain"};
  return std::nullopt;
}

}  // namespace backend
