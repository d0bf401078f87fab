#include "backend/front/backend.h"

#include <cstdio>

#include "base/data/json.h"

namespace backend {

Backend::Backend(Options options, const std::vector<Make>& services) : options_(std::move(options)) {
  loop_.call([&] {
    for (const Make make : services) {
      if (auto service = make(*this)) services_.push_back(std::move(service));  // some need what the options lack
    }
  });
  server_ =
      std::make_unique<HttpServer>(loop_, options_.port, [this](const Request& request) { return answer(request); });
}

Backend::~Backend() {
  server_.reset();
  loop_.call([this] { services_.clear(); });
  loop_.stop();
}

Reply Backend::answer(const Request& request) {
  Call call(*this, request);
  if (request.path == "control/fault" && request.method == "POST") {
    return guarded("control", [&] { return control(call); });
  }
  for (const auto& service : services_) {
    if (!service->takes(request)) continue;
    if (auto instead = faults_.instead(service->name())) return *instead;
    Reply reply = guarded(service->name(), [&] { return *service->answer(call); });
    faults_.spoil(service->name(), reply);
    return reply;
  }
  return {404, "", "text/plain"};
}

Reply Backend::guarded(const std::string& name, const std::function<Reply()>& answer) const {
  try {
    return answer();
  } catch (const Refusal& refusal) {
    return refusal.reply;
  } catch (const base::IoError&) {
    throw;  // trouble of our own: a 503, never an answer that makes the game forget something
  } catch (const base::Error& error) {
    std::fprintf(stderr, "backend: %s refused a request: %s\n", name.c_str(), error.what());
    return plainError(400, "request.invalid", error.message());
  }
}

void Backend::keep(const std::string& service, const base::Value& record) {
  Kept& kept = kept_[service];
  kept.records.push_back(base::writeJson(record));
  kept.bytes += kept.records.back().size();
  while (kept.bytes > kKeptBytes) {
    kept.bytes -= kept.records.front().size();
    kept.records.pop_front();
  }
}

std::vector<base::Value> Backend::received(const std::string& service) {
  std::vector<base::Value> records;
  loop_.call([&] {
    for (const auto& record : kept_[service].records) records.push_back(base::parseJson(record));
  });
  return records;
}

// {"service":"tracking","fault":"503","times":2,"detail":…}; times -1: until taken back with 0.
// {"fault":"refuse","detail":5} closes the port to everybody, for so many seconds.
Reply Backend::control(const Call& call) {
  const base::Value& body = call.json();
  if (body["fault"].asText() == "refuse") {
    loop_.after(0.01, [this] { refuse(true); });  // when this answer has left
    loop_.after(body["detail"].asDouble(), [this] { refuse(false); });
    return plain(base::Value::map());
  }
  const base::Value& times = body["times"];
  fault(std::string(body["service"].asText()), std::string(body["fault"].asText()),
        times.isNull() ? 1 : static_cast<int>(times.asInt()), body["detail"]);
  return plain(base::Value::map());
}

void Backend::fault(const std::string& name, const std::string& what, int times, const base::Value& detail) {
  loop_.call([&] {
    for (const auto& service : services_) {
      if (service->name() != name) continue;
      if (service->setFault(what, detail)) return;  // its own meaning of a name goes first
      if (Faults::isKnown(what)) return faults_.set(name, what, times, detail);
      throw base::NotFound("The service " + name + " knows no fault " + what + ".");
    }
    throw base::NotFound("There is no service " + name + ".");
  });
}

}  // namespace backend
