/*
 * Makes the responses of a service fail on request, with a separate list of pending faults for
 * each service. `set` adds or removes a fault, and `takeFault` finds one by name and uses it up.
 * `responseInstead` gives a response that replaces the normal one, while `damageResponse` changes
 * the body or delivery of an existing one.
 */
#include "backend/front/faults.h"

#include <algorithm>
#include <functional>

#include "backend/front/responses.h"
#include "base/data/json.h"

namespace backend {
namespace {

// Each name must match the string in a `takeFault` call below, letter for letter.
constexpr std::string_view kNames[] = {"delay",           "silent", "503",    "cut", "expired", "networkTokenInvalid",
                                       "accountNotFound", "noData", "damaged"};

// Damages one random value of a response: removes it, or replaces it with null, another type, or another value.
void damage(base::Value& body, base::Random& random) {
  struct Place {
    base::Value* value;
    base::ValueMap* map;  // the map that contains it, or null
    std::string key;
  };
  std::vector<Place> places;
  const std::function<void(base::Value&)> collectPlaces = [&](base::Value& within) {
    if (within.isList()) {
      for (base::Value& item : within.asList()) {
        places.push_back({&item, nullptr, {}});
        collectPlaces(item);
      }
    } else if (within.isMap()) {
      for (auto& [key, item] : within.asMap()) {
        places.push_back({&item, &within.asMap(), key.str()});
        collectPlaces(item);
      }
    }
  };
  // All places are collected before anything changes, so the pointers are still valid when one is
  // used. The body itself is not among them: an empty map or a single number stays as it is.
  collectPlaces(body);
  if (places.empty()) return;
  const auto randomPlace = [&]() -> Place& { return places[random.next() % places.size()]; };
  const Place& place = randomPlace();
  static const base::Value kOdd[] = {
      {}, -1, 1e300, true, "", "odd", base::Value::list({base::Value()}), base::Value::map()};
  switch (random.between(0, 3)) {
    case 0:
      if (place.map) {
        place.map->remove(place.key);
        return;
      }
      // An item of a list has no map to be removed from, so it is replaced instead.
      [[fallthrough]];
    case 1:
      *place.value = kOdd[random.next() % std::size(kOdd)];
      return;
    default:
      *place.value = *randomPlace().value;
  }
}

}  // namespace

bool Faults::isKnown(const std::string& name) {
  return std::find(std::begin(kNames), std::end(kNames), name) != std::end(kNames);
}

void Faults::set(const std::string& service, const std::string& name, int times, const base::Value& detail) {
  auto& list = faults_[service];
  // A fault set again replaces the earlier one with its count and detail. With `times` 0, it is
  // only removed.
  std::erase_if(list, [&](const Fault& fault) { return fault.name == name; });
  if (times != 0) list.push_back({name, times, detail});
}

bool Faults::takeFault(const std::string& service, std::string_view name, base::Value* detail) {
  auto& list = faults_[service];
  const auto found = std::find_if(list.begin(), list.end(), [&](const Fault& fault) { return fault.name == name; });
  if (found == list.end()) return false;
  // Must come before the count, which may erase the fault.
  if (detail) *detail = found->detail;
  // With `times` 2, the first call leaves 1 and the second erases the fault. A negative count
  // never changes, so the fault stays until `set` replaces or removes it.
  if (found->times > 0 && --found->times == 0) list.erase(found);
  return true;
}

// The first match wins, and the faults after it keep their counts for later calls.
std::optional<Response> Faults::responseInstead(const std::string& service) {
  if (takeFault(service, "503")) return Response{503, "", "text/plain"};
  if (takeFault(service, "silent")) return Response{.delivery = {.neverResponds = true}};
  if (takeFault(service, "expired")) return authError(Auth::Expired);
  if (takeFault(service, "networkTokenInvalid")) return authError(Auth::NetworkTokenInvalid);
  if (takeFault(service, "accountNotFound")) return authError(Auth::AccountNotFound);
  return std::nullopt;
}

// Unlike in `responseInstead`, several faults can apply to one response.
void Faults::damageResponse(const std::string& service, Response& response) {
  base::Value detail;
  if (takeFault(service, "delay", &detail)) response.delivery.delaySeconds = detail.isNumber() ? detail.asDouble() : 12;
  if (takeFault(service, "noData")) {
    base::Value body = base::parseJson(response.body);
    if (body.isMap()) body.asMap().remove("data");
    response.body = base::writeJson(body);
  }
  if (takeFault(service, "damaged")) {
    try {
      base::Value body = base::parseJson(response.body);
      damage(body, random_);
      response.body = base::writeJson(body);
    } catch (const base::BadFormat&) {  // not JSON
    }
  }
  // Comes last, so that half is measured after the body has changed.
  if (takeFault(service, "cut")) response.delivery.cutAfter = response.size() / 2;
}

}  // namespace backend
