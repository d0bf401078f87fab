/*
 * Routes requests to the first service that handles them and turns its errors into responses. A
 * waiting interception goes first, and switched-on faults can replace or damage what a service
 * says. Services are created, destroyed and given faults on the loop's thread, which is why public
 * methods for other threads go through loop_.call. The server starts after the services and ends
 * before them, so requests find a complete list.
 */
#include "backend/front/backend.h"

#include <algorithm>

#include "backend/front/report.h"
#include "base/data/json.h"
#include "base/tasks/clock.h"

namespace backend {

void Tokens::allow(const std::string& token, const std::string& player, int64_t until) {
  // Expired tokens are cleared out whenever one is added, which keeps the map from growing without
  // end.
  std::erase_if(entriesByToken_,
                [now = base::utcNow().unixSeconds()](const auto& entry) { return entry.second.until < now; });
  entriesByToken_[token] = {player, until};
}

void Tokens::expireBy(const std::string& token, int64_t until) {
  if (const auto found = entriesByToken_.find(token); found != entriesByToken_.end())
    found->second.until = std::min(found->second.until, until);
}

// The result points into the map. It holds only until the entry is removed or replaced, which a
// later allow can do.
const std::string* Tokens::playerOf(const std::string& token) const {
  const std::string* owner = ownerOf(token);
  return owner && !closed_.contains(*owner) ? owner : nullptr;
}

const std::string* Tokens::ownerOf(const std::string& token) const {
  const auto found = entriesByToken_.find(token);
  // The last second still counts: with until at 100, the token is valid at 100 and expired at 101.
  if (found == entriesByToken_.end() || found->second.until < base::utcNow().unixSeconds()) return nullptr;
  return &found->second.player;
}

// The secret is read from options_, as the parameter is already moved from. This needs options_ to
// be declared before secret_.
Backend::Backend(Options options)
    : options_(std::move(options)), secret_(options_.address.secret.empty() ? newSecret() : options_.address.secret) {}

// After the other constructor, the destructor also runs if this one throws, as when the port is taken.
Backend::Backend(Options options, const std::vector<MakeService>& services) : Backend(std::move(options)) {
  loop_.call([&] {
    // Added one by one, so that a constructor that calls find sees the services before it in the
    // table.
    for (const MakeService makeService : services) {
      if (auto service = makeService(*this)) services_.push_back(std::move(service));  // null if options are missing
    }
  });
  // Has to come after the services: their constructors may call acceptPeers, and the handlers are
  // moved out here.
  server_ = std::make_unique<HttpServer>(
      loop_, options_.address.port, [this](const Request& request) { return respond(request); }, HttpLimits(),
      [gate = Gate(secret_)](Request& head) { return gate.admit(head); }, std::move(peerHandlers_));
}

Backend::~Backend() {
  server_.reset();
  loop_.call([this] {
    while (!services_.empty()) services_.pop_back();  // later services may use earlier ones
  });
  // Last, because the call above still needs the loop.
  loop_.stop();
}

Response Backend::respond(const Request& request) {
  const auto found =
      std::ranges::find_if(interceptions_, [&](const Interception& next) { return next.matches(request); });
  if (found == interceptions_.end()) return respondByService(request);
  const Answer answer = std::move(found->answer);
  // Removed before the answer runs, so it serves one request and the answer may register another
  // interception. What the answer asks for goes straight to the services and meets no
  // interception.
  interceptions_.erase(found);
  return answer(request, [this](const Request& original) { return respondByService(original); });
}

Response Backend::respondByService(const Request& request) {
  Call call(*this, request);
  if (options_.faults && request.path == "control/fault" && request.method == "POST") {
    return respondSafely("control", [&] { return controlFaults(call); });
  }
  for (const auto& service : services_) {
    if (!service->handles(request)) continue;
    // The service is not asked at all, so nothing changes in it. With damageResponse below, its
    // work is done and only the response suffers.
    if (auto instead = faults_.responseInstead(service->name())) return *instead;
    Response response = respondSafely(service->name(), [&] { return service->respond(call); });
    faults_.damageResponse(service->name(), response);
    return response;
  }
  return {404, "No service has this path and method.", "text/plain"};
}

const std::string* Backend::playerOf(const Request& request, Deleted deleted) const {
  const std::string_view header = request.header("Authorization");
  if (!header.starts_with("token ")) return nullptr;
  // What follows the six characters of the prefix: "token abc" gives "abc".
  const std::string token(header.substr(6));
  return deleted == Deleted::Included ? tokens_.ownerOf(token) : tokens_.playerOf(token);
}

Response Backend::respondSafely(const std::string& name, const std::function<Response()>& work) const {
  try {
    return work();
  } catch (const Refusal& refusal) {
    // A Refusal is also a base::Error, so it must be caught before the general case, which would
    // replace its response with a 400.
    return refusal.response;
  } catch (const base::IoError&) {
    throw;  // our own fault: a 503, never a response that makes the game drop something
  } catch (const base::Error& error) {
    report(name + " refused a request: " + error.what());
    return plainError(400, "request.invalid", error.message());
  }
}

void Backend::forgetPlayer(const std::string& player) {
  tokens_.close(player);  // first: a game that is still running must not store anything again
  try {
    // Backwards, as later services may use earlier ones.
    for (auto service = services_.rbegin(); service != services_.rend(); ++service) (*service)->forgetPlayer(player);
  } catch (...) {
    // The player can sign in and ask again. What some services have deleted by then stays deleted.
    tokens_.reopen(player);
    throw;
  }
}

void Backend::recordReceived(const std::string& service, const base::Value& record) {
  RecentRecords& recent = recordsByService_[service];
  recent.records.push_back(base::writeJson(record));
  // The string object counts too, so that many tiny records also reach the limit. If it takes 32
  // bytes, 1016 records of 1000 bytes fit.
  recent.bytes += recent.records.back().size() + sizeof(std::string);
  // A record that is larger than the limit removes all the others and then itself, which leaves
  // the list empty.
  while (recent.bytes > kMaxReceivedBytes) {
    recent.bytes -= recent.records.front().size() + sizeof(std::string);
    recent.records.pop_front();
  }
}

std::vector<base::Value> Backend::received(const std::string& service) {
  std::vector<base::Value> records;
  // Copied on the loop's thread. An unknown name gives an empty list.
  loop_.call([&] {
    for (const auto& record : recordsByService_[service].records) records.push_back(base::parseJson(record));
  });
  return records;
}

void Backend::interceptNext(std::function<bool(const Request& request)> matches, Answer answer) {
  loop_.call([&] { interceptions_.push_back({std::move(matches), std::move(answer)}); });
}

// Switches faults on:
//   {"service":"tracking","fault":"503","times":2,"detail":…}   times -1: until reset with 0
//   {"fault":"refuse","detail":5}   closes the port to everyone for that many seconds
Response Backend::controlFaults(const Call& call) {
  const base::Value& body = call.json();
  if (body["fault"].asText() == "refuse") {
    const double seconds = body["detail"].asDouble();
    loop_.after(0.01, [this] { setUnreachable(true); });  // after this response was sent
    // Counted from now, like the line above: with a detail of 5, the port closes after 0.01
    // seconds and opens after 5.02.
    loop_.after(0.02 + seconds, [this] { setUnreachable(false); });
    return plainResponse(base::Value::map());
  }
  const base::Value& times = body["times"];
  // Without a number of times, the fault happens once.
  fault(std::string(body["service"].asText()), std::string(body["fault"].asText()),
        times.isNull() ? 1 : static_cast<int>(times.asInt()), body["detail"]);
  return plainResponse(base::Value::map());
}

void Backend::fault(const std::string& service, const std::string& name, int times, const base::Value& detail) {
  loop_.call([&] {
    for (const auto& candidate : services_) {
      // No service returns early for "all", so the loop reaches every one of them.
      if (service == "all") faults_.set(candidate->name(), name, times, detail);
      if (candidate->name() != service) continue;
      if (candidate->setFault(name, detail)) return;  // a service's own fault of that name takes precedence
      if (Faults::isKnown(name)) return faults_.set(service, name, times, detail);
      throw base::NotFound("The service " + service + " has no fault " + name + ".");
    }
    // A named service that exists has returned or thrown inside the loop, so here the name matched
    // none.
    if (service != "all") throw base::NotFound("Unknown service " + service + ".");
  });
}

}  // namespace backend
