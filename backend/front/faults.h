// Misbehaviour on demand, for tests: what a service does wrong with its next calls.
#pragma once

#include <map>
#include <string>
#include <vector>

#include "backend/front/message.h"
#include "base/data/random.h"
#include "base/data/value.h"

namespace backend {

// Known everywhere: "delay" (12 s, or the detail's seconds), "silent", "503", "cut", "expired", "networkTokenInvalid",
// "accountNotFound", "noData" (the response without its member "data"), and "damaged" (one value, anywhere in the
// response, is missing or another).
class Faults {
 public:
  static bool isKnown(const std::string& name);
  // `times` 0 takes the fault back.
  void set(const std::string& service, const std::string& name, int times, const base::Value& detail);
  // Call before the service: may return a response in its place.
  std::optional<Response> responseInstead(const std::string& service);
  // Call after the service: damages its response.
  void damageResponse(const std::string& service, Response& response);

 private:
  struct Fault {
    std::string name;
    int times;  // below 0: until taken back
    base::Value detail;
  };
  bool takeFault(const std::string& service, std::string_view name, base::Value* detail = nullptr);
  std::map<std::string, std::vector<Fault>> faults_;
  base::Random random_{7};
};

}  // namespace backend
