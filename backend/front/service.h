// How a service joins the backend. One service is one file in backend/services; it says which calls it takes and
// answers them, one after another on the backend's thread:
//
//   class Tracking : public backend::Service {
//    public:
//     explicit Tracking(Backend& backend) : Service("tracking") {
//       on("POST", "track/events", [this](const Call& call) { return events(call.json()); });
//       on("GET", "blob/{name}/user/{player}", [this](const Call& call) { return blob(call["name"]); });
//     }
//   };
//   std::unique_ptr<Service> makeTracking(Backend& backend) { return std::make_unique<Tracking>(backend); }
//
// and one line in the table of backend/services/table.cpp. A path may begin with anything in front of its first fixed
// part only when it says so: "{*}/manifest.zip"; "{rest}" takes all that follows. What a handler throws as a Refusal is
// its answer; a bad field in the request (any other base::Error of reading) is a 400, and everything else a 503 with
// the cause on the console.
//
// `call.player()` tells who asks: the token decides, never an id in path or body.
#pragma once

#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "backend/front/answers.h"
#include "backend/front/steps.h"

namespace backend {

class Backend;

class Call {
 public:
  Call(Backend& backend, const Request& request) : request(request), backend_(backend) {}
  const Request& request;

  std::string_view operator[](std::string_view name) const;  // a part of the path, by its name in braces
  const base::Value& json() const;                           // the body; a 400 when it is none
  const std::string& player() const;                         // the asking player's id; a 403 without a valid token

 private:
  friend class Service;
  Backend& backend_;
  std::vector<std::pair<std::string_view, std::string>> parts_;
  mutable std::optional<base::Value> json_;
  mutable std::string player_;
};

class Service {
 public:
  using Handler = std::function<Reply(const Call&)>;
  explicit Service(std::string name) : name_(std::move(name)) {}
  virtual ~Service() = default;
  Service(const Service&) = delete;

  const std::string& name() const { return name_; }  // under which its faults are switched
  std::optional<Reply> answer(Call& call) const;     // nothing when the call is not for this service
  bool takes(const Request& request) const;
  bool takesLarge(const Request& request) const;
  // For calls whose body tells who asks, in place of a token: see BodyLimits::sender.
  virtual std::function<std::string(const Request& whole)> senderOf(const Request& /*head*/) const { return {}; }

  // A player wants nothing to be kept of him. Whatever may take long of that is done beforehand, in steps.
  virtual void forgetPlayer(const std::string& /*player*/) {}
  virtual Steps forgetting(const std::string& /*player*/) { return {}; }

  // Faults that only this service knows, by name: "codeInvalid", "damaged blob". False: unknown.
  virtual bool setFault(const std::string&, const base::Value& /*detail*/) { return false; }

 protected:
  enum class Body { Usual, Large };  // up to 1 MB, or work of weeks
  void on(std::string method, std::string path, Handler handler, Body body = Body::Usual);

 private:
  struct Route {
    std::string method, path;
    Handler handler;
    Body body;
  };
  std::string name_;
  std::vector<Route> routes_;
};

}  // namespace backend
