// How to add a service to the backend. Each service is one file in backend/services; it registers the calls it handles,
// and answers them one after another on the backend's thread:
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
// and one line in the table of backend/services/table.cpp. "{rest}" matches everything that follows; only "{names}" may
// be empty. A Refusal thrown by a handler is its response; a bad field in the request (any other base::Error of
// reading) is a 400, and everything else a 503 with the cause on the console.
//
// `call.player()` is the calling player, identified by the token, never by an id in path or body.
#pragma once

#include <functional>
#include <string>
#include <vector>

#include "backend/front/responses.h"

namespace backend {

class Backend;

enum class Deleted : uint8_t { Excluded, Included };  // players whose accounts were deleted

class Call {
 public:
  Call(Backend& backend, const Request& request) : request(request), backend_(backend) {}
  const Request& request;

  std::string_view operator[](std::string_view name) const;  // a part of the path, by its name in braces
  bool has(std::string_view name) const;                     // for handlers of several paths
  const base::Value& json() const;                           // the body; responds 400 if it is not JSON
  const std::string& player() const;                         // the asking player's id; a 403 without a valid token
  const std::string& playerOrDeleted() const;                // for calls that tell a device that its player was deleted

 private:
  friend class Service;
  Backend& backend_;
  std::vector<std::pair<std::string_view, std::string>> parts_;
  mutable std::optional<base::Value> json_;
  mutable std::string player_;
  const std::string& requirePlayer(Deleted deleted) const;
};

class Service {
 public:
  using Handler = std::function<Response(const Call&)>;
  explicit Service(std::string name) : name_(std::move(name)) {}
  virtual ~Service() = default;
  Service(const Service&) = delete;

  const std::string& name() const { return name_; }  // used to switch its faults
  bool handles(const Request& request) const;
  Response respond(Call& call) const;  // to a call that it handles

  virtual void forgetPlayer(const std::string& /*player*/) {}  // deletes all data of a player

  // Faults that only this service knows, by name: "codeInvalid", "damaged blob". False: unknown.
  virtual bool setFault(const std::string&, const base::Value& /*detail*/) { return false; }

 protected:
  void on(std::string method, std::string path, Handler handler);

 private:
  struct Route {
    std::string method, path;
    Handler handler;
  };
  std::string name_;
  std::vector<Route> routes_;
};

}  // namespace backend
