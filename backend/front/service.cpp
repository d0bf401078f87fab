#include "backend/front/service.h"

#include "backend/front/backend.h"
#include "base/data/json.h"
#include "base/text/text.h"

namespace backend {
namespace {

using Parts = std::vector<std::pair<std::string_view, std::string>>;

// Matches patterns such as "blob/{name}/user/{player}" against "blob/summary/user/2001".
bool matches(std::string_view pattern, std::string_view path, Parts* parts) {
  // Each request is compared with more than a hundred patterns. Most of them begin differently.
  const std::string_view begin = pattern.substr(0, pattern.find('{'));
  if (!path.starts_with(begin) && path.find('%') == std::string_view::npos) return false;
  while (!pattern.empty()) {
    const size_t end = std::min(pattern.find('/'), pattern.size());
    const std::string_view patternPart = pattern.substr(0, end);
    if (patternPart == "{rest}") {
      if (parts) parts->emplace_back("rest", path);
      return !path.empty();
    }
    const size_t pathEnd = std::min(path.find('/'), path.size());
    const std::string_view pathPart = path.substr(0, pathEnd);
    const size_t nameStart = patternPart.find('{');
    // This runs for every route, so text that can't match even when decoded is not decoded.
    const bool mayMatchDecoded = pathPart.find('%') != std::string_view::npos && pathEnd <= 3 * patternPart.size();
    if (nameStart == std::string_view::npos && pathPart != patternPart && !mayMatchDecoded) return false;
    const std::string piece = decodeUrl(pathPart);  // it may contain an escaped slash
    if (nameStart != std::string_view::npos) {      // also "game:{label}"
      const bool canBeEmpty = patternPart == "{names}";
      if ((piece.size() <= nameStart && !canBeEmpty) || !piece.starts_with(patternPart.substr(0, nameStart)))
        return false;
      if (parts)
        parts->emplace_back(patternPart.substr(nameStart + 1, patternPart.size() - nameStart - 2),
                            piece.substr(nameStart));
    } else if (piece != patternPart) {
      return false;
    }
    if ((end == pattern.size()) != (pathEnd == path.size())) return false;
    pattern.remove_prefix(std::min(end + 1, pattern.size()));
    path.remove_prefix(std::min(pathEnd + 1, path.size()));
  }
  return path.empty();
}

}  // namespace

std::string_view Call::operator[](std::string_view name) const {
  for (const auto& [partName, value] : parts_) {
    if (partName == name) return value;
  }
  throw base::BadArgument("The path lacks the part " + std::string(name) + ".");
}

bool Call::has(std::string_view name) const {
  return std::ranges::any_of(parts_, [&](const auto& part) { return part.first == name; });
}

const base::Value& Call::json() const {
  const std::string& body = request.body;
  // Malformed text would reach other players, and break messages of one line each.
  if (!json_)
    json_ = base::parseJson(base::isWellFormed(body) ? body : base::toValidUtf8(body), {.depth = kMaxJsonLevels});
  return *json_;
}

const std::string& Call::player() const { return requirePlayer(Deleted::Excluded); }
const std::string& Call::playerOrDeleted() const { return requirePlayer(Deleted::Included); }
const std::string& Call::requirePlayer(Deleted deleted) const {
  if (player_.empty()) {
    const std::string* player = backend_.playerOf(request, deleted);
    // Their games must not log in again and again, but wait for the next pull, which tells them.
    if (!player && backend_.playerOf(request, Deleted::Included))
      throw Refusal(plainError(410, "account.deleted", "This account has been deleted."));
    if (!player) throw Refusal(authError(Auth::NetworkTokenInvalid));
    player_ = *player;
  }
  return player_;
}

void Service::on(std::string method, std::string path, Handler handler) {
  routes_.push_back({std::move(method), std::move(path), std::move(handler)});
}

bool Service::handles(const Request& request) const {
  for (const auto& route : routes_) {
    if (matches(route.path, request.path, nullptr)) return true;
  }
  return false;
}

Response Service::respond(Call& call) const {
  for (const auto& route : routes_) {
    call.parts_.clear();
    if (!matches(route.path, call.request.path, &call.parts_)) continue;
    if (route.method == call.request.method) return route.handler(call);
  }
  return {405, "", "text/plain"};
}

}  // namespace backend
