#include "backend/front/faults.h"

#include <algorithm>

#include "backend/front/answers.h"
#include "base/data/json.h"

namespace backend {
namespace {

constexpr std::string_view kNames[] = {"delay",           "silent", "503", "cut", "expired", "networkTokenInvalid",
                                       "accountNotFound", "noData"};

}  // namespace

bool Faults::isKnown(const std::string& name) {
  return std::find(std::begin(kNames), std::end(kNames), name) != std::end(kNames);
}

void Faults::set(const std::string& service, const std::string& name, int times, const base::Value& detail) {
  auto& list = faults_[service];
  std::erase_if(list, [&](const Fault& fault) { return fault.name == name; });
  if (times != 0) list.push_back({name, times, detail});
}

bool Faults::use(const std::string& service, std::string_view name, base::Value* detail) {
  auto& list = faults_[service];
  const auto found = std::find_if(list.begin(), list.end(), [&](const Fault& fault) { return fault.name == name; });
  if (found == list.end()) return false;
  if (detail) *detail = found->detail;
  if (found->times > 0 && --found->times == 0) list.erase(found);
  return true;
}

std::optional<Reply> Faults::instead(const std::string& service) {
  if (use(service, "503")) return Reply{503, "", "text/plain"};
  if (use(service, "silent")) return Reply{.delivery = {.never = true}};
  if (use(service, "expired")) return authError(Auth::Expired);
  if (use(service, "networkTokenInvalid")) return authError(Auth::NetworkTokenInvalid);
  if (use(service, "accountNotFound")) return authError(Auth::AccountNotFound);
  return std::nullopt;
}

void Faults::spoil(const std::string& service, Reply& reply) {
  base::Value detail;
  if (use(service, "delay", &detail)) reply.delivery.delaySeconds = detail.isNumber() ? detail.asDouble() : 12;
  if (use(service, "noData")) {
    const base::Value body = base::parseJson(reply.body);
    if (body.isMap()) body.asMap().remove("data");
    reply.body = base::writeJson(body);
  }
  if (use(service, "cut")) reply.delivery.cutAfter = reply.body.size() / 2;
}

}  // namespace backend
